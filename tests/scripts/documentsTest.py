"""Runs the commands in docs/ as they are written there, and the example in docs/ with an installed QuillMark.

First, the test makes what somebody who tries these commands has: keys, a contract, and a time-stamp server, which
answers for every host. Each block of commands must succeed in sh, or in bash when its first line says so. It must print
nothing to standard error, unless it handles a failure itself. When a block of text follows, the commands must print
exactly this text. Another program must find the signatures valid in the documents that the commands write.
"""
import filecmp
import glob
import hashlib
import http.server
import os
import re
import shutil
import subprocess
import sys
import tempfile
import threading

AUTHORITY = "basicConstraints=critical,CA:TRUE\nkeyUsage=keyCertSign,cRLSign"
SIGNER = "keyUsage=digitalSignature,nonRepudiation"
STAMPER = "extendedKeyUsage=critical,timeStamping"
STAMPER_SETTINGS = """
[tsa]
default_tsa = settings
[settings]
serial = serial
signer_cert = stamper.pem
signer_key = stamper.key
certs = chain.pem
signer_digest = sha256
default_policy = 1.2.3
digests = sha1, sha256, sha512
"""


def run(words, folder, **options):
    return subprocess.run(words, cwd=folder, check=True, capture_output=True, **options).stdout


def write(folder, name, content):
    with open(os.path.join(folder, name), "wb") as file:
        file.write(content if isinstance(content, bytes) else content.encode())


def issue(folder, name, issuer, extensions):
    run(["openssl", "req", "-newkey", "rsa:2048", "-nodes", "-subj", f"/CN={name}", "-keyout", f"{name}.key", "-out",
         "request"], folder)
    write(folder, "extensions", extensions)
    signer = ["-CA", f"{issuer}.pem", "-CAkey", f"{issuer}.key", "-CAcreateserial"] if issuer else \
             ["-signkey", f"{name}.key"]
    run(["openssl", "x509", "-req", "-in", "request", "-days", "9", "-extfile", "extensions", "-out", f"{name}.pem",
         *signer], folder)


def make_keys(folder):
    issue(folder, "root", None, AUTHORITY)
    issue(folder, "authority", "root", AUTHORITY)
    os.rename(os.path.join(folder, "authority.pem"), os.path.join(folder, "chain.pem"))
    shutil.copy(os.path.join(folder, "chain.pem"), os.path.join(folder, "authority.pem"))
    for name, extensions in [("signer", SIGNER), ("customer", SIGNER), ("stamper", STAMPER)]:
        issue(folder, name, "authority", extensions)
    for name in ["signer", "customer"]:
        run(["openssl", "pkcs12", "-export", "-inkey", f"{name}.key", "-in", f"{name}.pem", "-certfile", "chain.pem",
             "-passout", "pass:secret", "-out", f"{name}.p12"], folder)
    for source, target in [("signer.pem", "cert.pem"), ("signer.key", "key.pem"), ("customer.pem", "reader.crt")]:
        shutil.copy(os.path.join(folder, source), os.path.join(folder, target))
    write(folder, "stamper.cnf", STAMPER_SETTINGS)
    write(folder, "serial", "01\n")


class TimeStamps(http.server.BaseHTTPRequestHandler):
    folder = ""

    def do_POST(self):
        write(self.folder, "query", self.rfile.read(int(self.headers["Content-Length"])))
        reply = run(["openssl", "ts", "-reply", "-config", "stamper.cnf", "-queryfile", "query"], self.folder)
        self.send_response(200)
        self.send_header("Content-Length", str(len(reply)))
        self.end_headers()
        self.wfile.write(reply)

    def log_message(self, *_):
        pass


def blocks_of(document):
    """The blocks of commands, each with what it prints, if the document tells that."""
    with open(document) as file:
        text = file.read()
    return re.findall(r"```sh\n(.*?)```\n(?:\n```\n(.*?)```\n)?", text, re.DOTALL)


def pdf_files(folder):
    names = (name for name in os.listdir(folder) if name.endswith(".pdf"))
    return {name: os.stat(os.path.join(folder, name)).st_mtime_ns for name in names}


def check_document(name, folder):
    password = ["-upw", "reader"] if name == "protected.pdf" else []
    report = subprocess.run(["pdfsig", "-nocert", *password, name], cwd=folder, capture_output=True, text=True)
    is_copy = filecmp.cmp(os.path.join(folder, name), os.path.join(folder, "contract.pdf"), shallow=False)
    # pdfsig doesn't open documents that are protected for the owner of a certificate.
    if not is_copy and name not in ("waiting.pdf", "fields.pdf") and "'Adobe.PubSec'" not in report.stderr:
        verdicts = re.findall(r"Signature Validation: (.*)", report.stdout)
        assert verdicts and set(verdicts) == {"Signature is Valid."}, f"{name}: {report.stdout}{report.stderr}"


def visit(kind, session, signer, folder, environment):
    """Writes the file BODY: the request that the visitor of a web page sends to the server.

    It holds the visitor's certificate, or his signature of what the server has answered.
    """
    certificate = run(["openssl", "x509", "-in", f"{signer}.pem", "-outform", "DER"], folder)
    if kind == "cert":
        write(folder, "BODY", f'<QmWynClientRequest type="WYNC_CERT_SEND" sid="{session}">'
                              f'<cert>{certificate.hex()}</cert></QmWynClientRequest>')
    else:
        write(folder, "visitor.cer", certificate)
        run(["WynClientCmd", "-cert", "rep", "-repfile", "printed", "-target", "target"], folder, env=environment)
        run(["WynClientCmd", "-sign", "xml", "-sid", session, "-certfile", "visitor.cer", "-type", "attach", "-target",
             "target", "-xmlfile", "BODY"], folder, env=environment)


def separate_keys(commands, folder, environment):
    """Runs the commands that make a file for each key in signer.p12, while it has the customer's key, too."""
    one = os.path.join(folder, "one.p12")
    shutil.copy(os.path.join(folder, "signer.p12"), one)
    run(["keytool", "-importkeystore", "-srckeystore", "customer.p12", "-destkeystore", "signer.p12", "-srcstorepass",
         "secret", "-deststorepass", "secret", "-srcalias", "1", "-destalias", "2"], folder)
    run(["sh", "-euc", commands], folder, env=environment)
    names = [run(["openssl", "pkcs12", "-in", f"key{number}.p12", "-passin", "pass:secret", "-nokeys", "-clcerts"],
                 folder) for number in (1, 2)]
    assert b"CN = signer" in names[0] and b"CN = customer" in names[1], names
    os.rename(one, os.path.join(folder, "signer.p12"))


def run_document(document, folder, environment, program=None):
    """Runs a document's commands. When `program` is given, first writes the document's first program to this file."""
    if program:
        with open(document) as file:
            write(folder, program, re.search(r"```(?:java|cpp)\n(.*?)```", file.read(), re.DOTALL)[1])
    blocks = blocks_of(document)
    assert blocks, document
    for commands, printed in blocks:
        if "BODY" in commands:
            visit("cert" if "-res-cert" in commands else "sign", "4711", "cert", folder, environment)
        if '"key$n.p12"' in commands:
            separate_keys(commands, folder, environment)
        before = pdf_files(folder)
        shell = "bash" if commands.startswith("#!/usr/bin/env bash\n") else "sh"
        script = f"[ ! -f variables ] || . ./variables\n{commands}\nset | grep ^name= >variables || rm variables\n"
        done = subprocess.run([shell, "-euc", script], cwd=folder, env=environment, capture_output=True, text=True)
        write(folder, "printed", done.stdout)
        about = f"{commands}\n{done.stdout}{done.stderr}"
        assert done.returncode == 0, about
        assert "||" in commands or not done.stderr, about
        assert not printed or done.stdout == printed, about
        if '"good"' in commands:
            assert done.stdout == "good\n", about
        for name, time in pdf_files(folder).items():
            if before.get(name) != time:
                check_document(name, folder)


def check_next_signature(document, program, spoiling, folder, environment):
    """The document's program signs what somebody has signed already, but keeps no result that isn't valid or whole.

    `spoiling` is a statement that changes the result before the program checks it.
    """
    commands = blocks_of(document)[0][0].replace("contract.pdf", "example.pdf")
    output = os.path.join(folder, re.search(r"example\.pdf (\S+)", commands)[1])
    with open(os.path.join(folder, program)) as file:
        text = file.read()
    spoilt = re.sub(r"\n(.* newest = )", rf"\n{spoiling}\n\1", text)
    on_full_disk = re.sub(r"\n(java |\./)", r"\ntrap '' XFSZ\nulimit -f 1\n\1", commands)
    assert spoilt != text and on_full_disk != commands
    for is_good, script, changed in [(True, commands, text), (False, commands, spoilt), (False, on_full_disk, text)]:
        write(folder, program, changed)
        for path in glob.glob(f"{output}*"):
            os.remove(path)
        done = subprocess.run(["bash", "-euc", script], cwd=folder, env=environment, capture_output=True, text=True)
        found = done.returncode == 0, "Valid." in done.stdout, glob.glob(f"{output}*")
        assert found == (is_good, is_good, [output] * is_good), f"{document}: {found} {done}"


def check_server(source, folder, environment):
    """The server for web pages keeps every signature of a visitor whom it knows, and nothing else.

    It signs what somebody has signed already, and what a visitor has seen, also when that is changed meanwhile.
    """
    sys.path.append(os.path.join(source, "docs/example"))
    import signingServer
    issue(folder, "stranger", None, SIGNER)
    name = hashlib.sha1(run(["openssl", "x509", "-in", "stranger.pem", "-outform", "DER"], folder)).hexdigest().upper()
    own = os.path.join(folder, ".local/share/QuillMark/store/MY", name)
    run(["openssl", "x509", "-in", "stranger.pem", "-outform", "DER", "-out", f"{own}.crt"], folder)
    run(["openssl", "pkcs8", "-topk8", "-nocrypt", "-in", "stranger.key", "-outform", "DER", "-out", f"{own}.key"],
        folder)
    shutil.copy(os.path.join(folder, "example.pdf"), os.path.join(folder, "list.pdf"))
    server = signingServer.SigningServer("WynCmd", os.path.join(folder, "list.pdf"), os.path.join(folder, "signing"),
                                         {**environment, "LANG": "ja_JP.UTF-8"})
    replies = {}

    def send(kind, session, signer="cert"):
        """Sends a visitor's request. Returns an empty text, or why the server refuses."""
        write(folder, "printed", replies.get(session, b""))
        visit(kind, session, signer, folder, environment)
        with open(os.path.join(folder, "BODY"), "rb") as body:
            request = body.read()
        server.turn_end = 0  # otherwise a visitor would wait for the one before him
        try:
            replies[session] = server.take(session, kind, request)
            repeat[session] = lambda: server.take(session, kind, request)
        except (RuntimeError, signingServer.Refusal) as refusal:
            return str(refusal)
        return ""

    def signatures():
        return sorted(run(["pdfsig", "-nocert", path], folder).count(b"Signature is Valid.")
                      for path in glob.glob(f"{folder}/signing/documents/*.pdf"))

    repeat = {}
    with server:
        first, second, reader = (server.start_session() for _ in range(3))
        assert [send("cert", first), send("cert", second), send("sign", first)] == [""] * 3
        assert "sign again" in send("sign", second) and signatures() == [2]
        assert [send("cert", second), send("sign", second), signatures()] == ["", "", [3]]
        repeat[first]()
        assert signatures() == [3]
        assert send("cert", first, "stranger") == "" and "Untrusted root" in send("sign", first, "stranger")
        assert signatures() == [3]
        shutil.copy(os.path.join(folder, "contract.pdf"), os.path.join(folder, "list.pdf"))
        late = server.start_session()
        assert [send(kind, session) for session in (reader, late) for kind in ("cert", "sign")] == [""] * 4
        assert signatures() == [1, 4]


def check_verdicts(document, folder, environment):
    """Checks that the script for signed documents prints "good" only for documents that nobody has to check by hand."""
    script = next(commands for commands, _ in blocks_of(document) if "good" in commands)
    with open(os.path.join(folder, "example.pdf"), "rb") as file:
        signed = file.read()
    write(folder, "changed.pdf", signed.replace(b"/MediaBox", b"/MediaBux", 1))
    write(folder, "longer.pdf", signed + b"\n% a remark\n")
    for name, verdict in [("example.pdf", "good"), ("both.pdf", "compare with -getpdf"),
                          ("longer.pdf", "compare with -getpdf"), ("changed.pdf", "not valid"),
                          ("contract.pdf", "not valid"), ("certified.pdf", "good")]:
        said = run(["bash", "-euc", script.replace("signed.pdf", name)], folder, env=environment).decode()
        assert said == verdict + "\n", f"{name}: {said}"


def check_packages(readme, stage, build):
    """README names the packages of all libraries that an installation uses, also of those that are loaded late."""
    with open(os.path.join(build, "CMakeCache.txt")) as file:
        used = set(re.findall(r"^QUILLMARK_\w+_LIBRARY:FILEPATH=(.*)", file.read(), re.MULTILINE))
    files = [entry.path for folder in ["bin", "lib"] for entry in os.scandir(os.path.join(stage, folder))
             if entry.is_file()]
    needed = set(re.findall(r"\(NEEDED\).*\[(.*)\]", run(["readelf", "-d", *files], stage).decode()))
    found = re.findall(r"^\t(\S+) => (/\S+)", run(["ldd", *files], stage).decode(), re.MULTILINE)
    used.update(path for name, path in found if name in needed and not path.startswith(stage))
    assert len(used) > 10, used
    # dpkg knows a file by the path at which it was installed, which may lead through a link.
    paths = {path for name in map(os.path.realpath, used) for path in (name, name.removeprefix("/usr"))}
    owners = subprocess.run(["dpkg", "-S", *paths], capture_output=True, text=True).stdout
    packages = set(re.findall("^[^:]+", owners, re.MULTILINE))
    for part, whole in [(r"libc\+\+(abi)?1-\d+|libunwind-\d+", "libc++1"), ("libqt6(core|gui)6", "libqt6widgets6")]:
        packages = {re.sub(part, whole, name) for name in packages}
    with open(readme) as file:
        named = set(re.findall(r"[\w.+-]+", file.read()))
    # These four packages are a part of every Debian.
    missing = packages - {"libc6", "libgcc-s1", "libstdc++6", "zlib1g"} - named
    assert not missing, f"README.md doesn't name {missing}"


def run_example(source, build, folder, environment):
    stage, example = os.path.join(folder, "stage"), os.path.join(folder, "example")
    run(["cmake", "--install", build, "--prefix", stage], folder)
    run(["cmake", "-S", os.path.join(source, "docs/example"), "-B", example, "-G", "Ninja",
         f"-DCMAKE_PREFIX_PATH={stage}"], folder)
    run(["cmake", "--build", example], folder)
    printed = run([os.path.join(example, "sign"), "signer.p12", "secret", "contract.pdf", "example.pdf"], folder,
                  env=environment)
    assert printed == b"signed and valid\n", printed
    check_document("example.pdf", folder)
    # When the disk is full, a document that was to be signed in its place stays as it was.
    shutil.copy(os.path.join(folder, "contract.pdf"), os.path.join(folder, "only.pdf"))
    full = subprocess.run(["bash", "-c", "trap '' XFSZ; ulimit -f 1; example/sign signer.p12 secret only.pdf only.pdf"],
                          cwd=folder, env=environment, capture_output=True)
    assert full.returncode == 1 and full.stderr == b"cannot write only.pdf\n", full
    assert filecmp.cmp(os.path.join(folder, "contract.pdf"), os.path.join(folder, "only.pdf"), shallow=False)
    run([os.path.join(example, "editPdf"), "contract.pdf", "example.pdf", "edited.pdf"], folder, env=environment)
    run(["qpdf", "--check", "edited.pdf"], folder)
    edited = run(["qpdf", "--json", "--json-key=outlines", "--json-key=pages", "edited.pdf"], folder)
    assert b'"title": "First page"' in edited, edited

    with_stage = {**environment, "STAGE": stage, "SOURCE": source}
    with open(os.path.join(build, "CMakeCache.txt")) as file:
        left_out = set(re.findall(r"^(QUILLMARK_\w+):BOOL=OFF$", file.read(), re.MULTILINE))
    for page, program, option, spoiling in [
            ("java.md", "Sign.java", "QUILLMARK_JAVA", "document[320] ^= 1;"),
            ("other-compilers.md", "sign.cpp", "QUILLMARK_FACADE", "document.seekp(320).put('?');")]:
        if option not in left_out:
            document = os.path.join(source, "docs", page)
            run_document(document, folder, with_stage, program)
            check_next_signature(document, program, spoiling, folder, with_stage)

    check_packages(os.path.join(source, "README.md"), stage, build)
    # Installed headers include only installed ones, and the installed program has no debug symbols.
    headers = os.path.join(stage, "include/QuillMark")
    for path, _, names in os.walk(headers):
        for name in names:
            with open(os.path.join(path, name)) as file:
                for included in re.findall(r'#include "([^"]+)"', file.read()):
                    assert os.path.exists(os.path.join(headers, included)), f"{name} includes {included}"
    with open(os.path.join(source, "docs/libraries.md")) as file:
        named = re.findall(r"`([a-z]\w*/[\w/]+\.h)`", file.read())
    assert named and all(os.path.exists(os.path.join(headers, name)) for name in named), named
    sections = run(["readelf", "-S", os.path.join(stage, "bin/WynCmd")], folder)
    assert b".debug_info" not in sections


def check_paths(source):
    """Files and folders that the documents name exist; the first folders of a path may be left out."""
    paths = "\n".join(run(["git", "ls-files", "src", "tests", "scripts", "docs", "cmake"], source).decode().splitlines())
    for name in sorted(os.listdir(os.path.join(source, "docs"))):
        if name.endswith(".md"):
            with open(os.path.join(source, "docs", name)) as file:
                for path in re.findall(r"`(\w[\w/]*/(?:[\w.-]+\.(?:h|cpp|py|tsv|txt))?)`", file.read()):
                    assert re.search(rf"(^|/){re.escape(path)}{'' if path.endswith('/') else '$'}", paths, re.MULTILINE), \
                        f"{name} names {path}"


def check_oddities(source):
    """The table of odd behaviour in interface.md has a row for each place that says "callers rely on it"."""
    marked = []
    for path in run(["git", "ls-files", "src"], source).decode().splitlines():
        if path.endswith((".h", ".cpp", ".java")):
            with open(os.path.join(source, path)) as file:
                text = re.sub(r"\s*\n\s*(//|\*)?\s*", " ", file.read())
            marked += [path.removeprefix("src/")] * len(re.findall("callers rely on it", text, re.IGNORECASE))
    with open(os.path.join(source, "docs/interface.md")) as file:
        table = file.read().split("## Odd, and meant so")[1]
    named = re.findall(r"^\| .* \| `([\w/]+\.\w+)` \|$", table, re.MULTILINE)
    assert sorted(named) == sorted(marked), set(named) ^ set(marked) or "a file has more rows or fewer than places"


def main(source, build):
    check_paths(source)
    check_oddities(source)
    with tempfile.TemporaryDirectory() as folder:
        make_keys(folder)
        shutil.copy(os.path.join(source, "docs/example/sample.pdf"), os.path.join(folder, "contract.pdf"))
        shutil.copy(os.path.join(folder, "contract.pdf"), os.path.join(folder, "logo.pdf"))
        write(folder, "seal.png", run(["pnmtopng"], folder, input=b"P1 4 4 0110 1001 1001 0110"))
        TimeStamps.folder = folder
        server = http.server.ThreadingHTTPServer(("127.0.0.1", 0), TimeStamps)
        threading.Thread(target=server.serve_forever, daemon=True).start()
        environment = {"PATH": os.path.join(build, "bin") + ":" + os.environ["PATH"], "HOME": folder,
                       "LANG": "en_US.UTF-8", "http_proxy": f"http://127.0.0.1:{server.server_port}"}
        run_document(os.path.join(source, "docs/certificate-stores.md"), folder, environment)
        run(["WynCmd", "-sign", "-addnew", "Signature1", "-sf", "Signature1", "-sign-type", "n256",
             "-encrypt-type", "certs", "-cert-file", "signer.pem", "-p12-file", "secret customer.p12",
             "-in", "contract.pdf", "-out", "received.pdf"], folder, env=environment)
        for name in ["commandLine.md", "browserSigning.md"]:
            run_document(os.path.join(source, "docs", name), folder, environment)
        run_example(source, build, folder, environment)
        check_server(source, folder, environment)
        check_verdicts(os.path.join(source, "docs/commandLine.md"), folder, environment)


main(sys.argv[1], sys.argv[2])
