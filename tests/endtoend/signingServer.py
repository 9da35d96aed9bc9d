"""A web server whose documents are signed by its visitors, each with a certificate of their own.

It is the least that a server has to do, with WynCmd for everything about PDF. docs/browserSigning.md explains it.
"""
import http.server
import os
import secrets
import subprocess
import urllib.parse


class SigningServer(http.server.ThreadingHTTPServer):
    """Signs `document` once for each session; what a session needs is in a folder of its own below `folder`."""

    def __init__(self, wyncmd, document, folder, environment):
        super().__init__(("127.0.0.1", 0), Visit)
        self.wyncmd, self.document, self.folder, self.environment = wyncmd, document, folder, environment
        self.address = f"http://127.0.0.1:{self.server_port}"
        self.requests = []

    def start_session(self):
        # Anybody who knows the session's name can sign, so it must be impossible to guess.
        session = secrets.token_urlsafe(32)
        os.mkdir(os.path.join(self.folder, session))
        return session

    def link(self, session):
        return "wynsign:?" + urllib.parse.urlencode({"server": self.address + "/sign", "sid": session},
                                                    quote_via=urllib.parse.quote, safe="")

    def run(self, session, *words, exit_code=0):
        result = subprocess.run([self.wyncmd, *words], cwd=os.path.join(self.folder, session), env=self.environment,
                                stdout=subprocess.PIPE, stderr=subprocess.PIPE, check=False)
        if result.returncode != exit_code:
            raise RuntimeError(f"WynCmd {' '.join(words)}: {result.returncode} {result.stderr.decode()}")
        return result.stdout

    def take(self, session, kind, body):
        """The reply to a request of a client."""
        path = os.path.join(self.folder, session)
        if session not in os.listdir(self.folder):
            raise RuntimeError("unknown session")
        with open(os.path.join(path, "request.xml"), "wb") as request:
            request.write(body)
        payload, exit_code = {"cert": ("user.cer", 0), "sign": ("p7", 1)}[kind]
        self.run(session, "-client", "-req-parse", "sid", "-in", "request.xml", "-out", payload, exit_code=exit_code)
        with open(os.path.join(path, "sid"), encoding="utf-8") as named:
            if named.read() != session:
                raise RuntimeError("the request belongs to another session")
        if kind == "cert":
            field = "Signature" + secrets.token_hex(4)  # a name that the document doesn't have yet
            self.run(session, "-sign", "-makenew", "7s", field, "-sign-type", "nml", "-encrypt-type", "none",
                     "-ap-type", "none", "-x509-file", "user.cer", "-in", self.document, "-out", "waiting.pdf")
            self.run(session, "-sign", "-target", "sha1", "-in", "waiting.pdf", "-out", "hash")
            self.run(session, "-client", "-res-cert", "hash", "-out", "reply.xml")
        else:
            self.run(session, "-sign", "-embed", "p7", "-x509-file", "user.cer", "-in", "waiting.pdf",
                     "-out", "signed.pdf")
            # A valid signature alone isn't enough: anybody can make himself a certificate in any name. The visitor's
            # signature is the newest, and the last lines have its number, such as "[2]". An earlier signature reads
            # "Valid. But modified after sign.", which is no fault.
            report = self.run(session, "-verify", "-all", "-in", "signed.pdf").decode()
            number = report[report.rfind("["):report.rfind("]") + 1]
            verdicts = [line for line in report.splitlines() if number in line]
            if not verdicts or not all(line.endswith(" : Valid.") for line in verdicts):
                raise RuntimeError(report)
            self.run(session, "-client", "-res-sign", self.address + "/done", "-out", "reply.xml")
        with open(os.path.join(path, "reply.xml"), "rb") as reply:
            return reply.read()


class Visit(http.server.BaseHTTPRequestHandler):
    def answer(self, kind, body):
        self.send_response(200)
        self.send_header("Content-Type", kind)
        self.send_header("Content-Length", str(len(body)))
        self.end_headers()
        self.wfile.write(body)

    def do_GET(self):
        self.server.requests.append(self.path)
        if self.path == "/":
            link = self.server.link(self.server.start_session())
            page = f'<a id="sign" href="{link}">Sign</a><script>document.getElementById("sign").click()</script>'
        else:
            page = "Thank you."
        self.answer("text/html", page.encode())

    def do_POST(self):
        self.server.requests.append(self.path)
        query = urllib.parse.parse_qs(urllib.parse.urlsplit(self.path).query)
        body = self.rfile.read(min(int(self.headers["Content-Length"]), 1 << 20))
        try:
            reply = self.server.take(query["sid"][0], query["type"][0], body)
        except (KeyError, RuntimeError) as problem:
            reply = b'<QmWynClientReply result="Error: The document was not signed."/>'
            print(f"{self.path}: {problem}", flush=True)
        self.answer("text/xml", reply)

    def log_message(self, *_):
        pass
