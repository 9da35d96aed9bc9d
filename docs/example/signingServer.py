#!/usr/bin/env python3
"""A web server whose visitors sign one document, each with a certificate of their own: signingServer.py DOCUMENT.pdf

It is the least that a server has to do, with WynCmd for everything about PDF. docs/browserSigning.md explains it.

The document stays as it is: a copy in the folder signing/documents gets the signatures. When the document is changed,
those who open the page later sign a copy of the new one, and all others still sign what they have read.

Each visitor's session stays in a folder of its own in signing/sessions. Delete those that nobody needs any more, since
they have up to two copies of the document, but keep signing/documents: the signatures are there.
"""
import contextlib
import fcntl
import hashlib
import html
import http.server
import os
import secrets
import subprocess
import sys
import threading
import time
import urllib.parse

PAGE = '<p><a href="{document}" target="_blank">Read the document</a></p><p><a id="sign" href="{link}">Sign it</a></p>'


class Refusal(Exception):
    """Why there is no signature, in a sentence for the visitor."""


def read(path):
    with open(path, "rb") as file:
        return file.read()


def write(path, content):
    """The file gets its name only when it is whole."""
    with open(path + ".new", "wb") as file:
        file.write(content)
    os.replace(path + ".new", path)


@contextlib.contextmanager
def lock(folder):
    """Lets others wait who lock the same folder, also other programs. The lock ends with its program."""
    handle = os.open(folder, os.O_RDONLY)
    try:
        fcntl.flock(handle, fcntl.LOCK_EX)
        yield
    finally:
        os.close(handle)


class SigningServer(http.server.ThreadingHTTPServer):
    """Whoever opens the page gets a session, and the session a folder of its own in `folder`/sessions."""

    request_queue_size = 100  # of more visitors than these at the same moment, some would get no connection

    def __init__(self, wyncmd, document, folder, environment):
        super().__init__(("127.0.0.1", 0), Visit)
        self.address = f"http://127.0.0.1:{self.server_port}"
        # finish() reads verdicts, which must be in English.
        self.wyncmd, self.document, self.environment = wyncmd, document, {**environment, "LC_ALL": "C"}
        self.documents, self.sessions = os.path.abspath(folder + "/documents"), os.path.abspath(folder + "/sessions")
        os.makedirs(self.documents, exist_ok=True)
        os.makedirs(self.sessions, exist_ok=True)
        self.turn, self.signing, self.turn_end = threading.Condition(), None, 0

    def start_session(self):
        content = read(self.document)
        copy = os.path.join(self.documents, hashlib.sha256(content).hexdigest() + ".pdf")
        with lock(self.documents):
            if not os.path.exists(copy):
                write(copy, content)
        # Anybody who knows the session's name can sign, so it must be impossible to guess.
        session = secrets.token_hex(32)
        os.mkdir(os.path.join(self.sessions, session))
        os.symlink(copy, os.path.join(self.sessions, session, "document.pdf"))
        return session

    def folder_of(self, session):
        if session not in os.listdir(self.sessions):
            raise Refusal("Please open the page again.")
        return os.path.join(self.sessions, session)

    def link(self, session):
        return "wynsign:?" + urllib.parse.urlencode({"server": self.address + "/sign", "sid": session},
                                                    quote_via=urllib.parse.quote, safe="")

    def run(self, session, *words, exit_code=0):
        result = subprocess.run([self.wyncmd, *words], cwd=os.path.join(self.sessions, session), env=self.environment,
                                stdout=subprocess.PIPE, stderr=subprocess.PIPE, check=False)
        if result.returncode != exit_code:
            raise RuntimeError(f"WynCmd {' '.join(words)}: {result.returncode} {result.stderr.decode()}")
        return result.stdout

    def take(self, session, kind, body):
        """The reply to a request of a client."""
        step, payload, exit_code = {"cert": (self.prepare, "user.cer", 0), "sign": (self.finish, "p7", 1)}[kind]
        folder = self.folder_of(session)
        with lock(folder):  # the visitor may click twice
            write(folder + "/request.xml", body)
            self.run(session, "-client", "-req-parse", "sid", "-in", "request.xml", "-out", payload,
                     exit_code=exit_code)
            if read(folder + "/sid").decode() != session:
                raise RuntimeError("the request belongs to another session")
            try:
                step(session)
            except Exception:
                self.end_turn(session)
                raise
            return read(folder + "/reply.xml")

    def prepare(self, session):
        """The visitor has sent his certificate, and wants to know what to sign."""
        self.begin_turn(session, 10)  # some visitors never send the second request
        field = "Signature" + secrets.token_hex(4)  # a name that the document doesn't have yet
        self.run(session, "-sign", "-makenew", "7s", field, "-sign-type", "nml", "-encrypt-type", "none",
                 "-ap-type", "none", "-x509-file", "user.cer", "-in", "document.pdf", "-out", "waiting.pdf")
        self.run(session, "-sign", "-target", "sha1", "-in", "waiting.pdf", "-out", "hash")
        self.run(session, "-client", "-res-cert", "hash", "-out", "reply.xml")

    def finish(self, session):
        """The visitor has sent his signature. The document gets it only when it is valid."""
        self.begin_turn(session, 300)  # verifying takes long when the server of an authority is silent
        self.run(session, "-sign", "-embed", "p7", "-x509-file", "user.cer", "-in", "waiting.pdf", "-out", "signed.pdf")
        # A valid signature alone isn't enough: anybody can make himself a certificate in any name. The visitor's
        # signature is the newest, and the last lines have its number, such as "[2]". An earlier signature reads
        # "Valid. But modified after sign.", which is no fault.
        report = self.run(session, "-verify", "-all", "-in", "signed.pdf").decode()
        number = report[report.rfind("["):report.rfind("]") + 1]
        verdicts = [line for line in report.splitlines() if number in line]
        if not verdicts or not all(line.endswith(" : Valid.") for line in verdicts):
            raise RuntimeError(report)
        signed = os.path.join(self.sessions, session, "signed.pdf")
        document = os.path.realpath(os.path.join(self.sessions, session, "document.pdf"))
        with lock(self.documents):
            before, after = read(document), read(signed)
            if after.startswith(before):
                os.replace(signed, document)
            elif not before.startswith(after):  # it does when the same request comes twice
                raise Refusal("Somebody else has signed at the same moment. Please sign again.")
        self.end_turn(session)
        self.run(session, "-client", "-res-sign", self.address + "/done", "-out", "reply.xml")

    def begin_turn(self, session, seconds):
        """Waits until no other visitor is signing, and then lets others wait, but no longer than `seconds`.

        Each signature covers the earlier ones, so of several visitors at the same moment only one can succeed.
        """
        with self.turn:
            while self.signing not in (None, session) and time.monotonic() < self.turn_end:
                self.turn.wait(self.turn_end - time.monotonic())
            self.signing, self.turn_end = session, time.monotonic() + seconds

    def end_turn(self, session):
        with self.turn:
            if self.signing == session:
                self.signing = None
                self.turn.notify_all()


class Visit(http.server.BaseHTTPRequestHandler):
    def answer(self, kind, body):
        self.send_response(200)
        self.send_header("Content-Type", kind)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def values(self):
        return dict(urllib.parse.parse_qsl(urllib.parse.urlsplit(self.path).query))

    def do_GET(self):
        if self.path == "/":
            session = self.server.start_session()
            page = PAGE.format(document=f"/document?sid={session}", link=html.escape(self.server.link(session)))
            self.answer("text/html", page.encode())
        elif self.path.startswith("/document?"):
            try:
                folder = self.server.folder_of(self.values().get("sid"))
                self.answer("application/pdf", read(folder + "/document.pdf"))
            except Refusal as refusal:
                self.answer("text/plain", str(refusal).encode())
        else:
            self.answer("text/html", b"Thank you.")

    def do_POST(self):
        body = self.rfile.read(min(int(self.headers["Content-Length"]), 1 << 20))
        try:
            values = self.values()
            reply = self.server.take(values["sid"], values["type"], body)
        except Refusal as refusal:
            reply = f'<QmWynClientReply result="{html.escape(str(refusal))}"/>'.encode()
        except (KeyError, RuntimeError) as problem:
            reply = b'<QmWynClientReply result="Error: The document was not signed."/>'
            print(f"{self.path}: {problem}", file=sys.stderr)
        self.answer("text/xml", reply)


if __name__ == "__main__":
    with SigningServer("WynCmd", sys.argv[1], "signing", os.environ) as server:
        print(f"Open {server.address} in a browser.", flush=True)
        server.serve_forever()
