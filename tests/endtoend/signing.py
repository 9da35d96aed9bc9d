"""Signs the files of the corpus with WynCmd."""
import os
import re
import subprocess
import tempfile

PASSWORD = "corpus"


def run(*command, **options):
    return subprocess.run(command, stdout=subprocess.PIPE, stderr=subprocess.PIPE, text=True, errors="replace",
                          **options)


def signer(folder):
    """The path of a PKCS#12 file. The first run makes this file; several runs may do so at the same time."""
    path = os.path.join(folder, "signer.p12")
    if not os.path.exists(path):
        os.makedirs(folder, exist_ok=True)
        with tempfile.TemporaryDirectory(dir=folder) as fresh:
            key, certificate, both = (os.path.join(fresh, name) for name in ("key", "certificate", "both"))
            run("openssl", "req", "-x509", "-newkey", "rsa:2048", "-nodes", "-subj", "/CN=Corpus", "-days", "3650",
                "-keyout", key, "-out", certificate, check=True)
            run("openssl", "pkcs12", "-export", "-inkey", key, "-in", certificate, "-passout", f"pass:{PASSWORD}",
                "-out", both, check=True)
            os.rename(both, path)
    return path


def sign(options, field, source, target, *appearance):
    """None, or why there is no signature. `appearance` has the field's place and more options of WynCmd."""
    home = os.path.join(options.work, "home")
    environment = dict(os.environ, LC_ALL="C", XDG_CONFIG_HOME=home, XDG_DATA_HOME=home, QUILLMARK_STORE=home)
    result = run(options.wyncmd, "-sign", "-addnew", field, "-sf", field, *appearance, "-sign-type", "n256",
                 "-sign-flag", "-p12-file", f"{PASSWORD} {signer(options.work)}", "-in", source, "-out", target,
                 env=environment)
    if result.returncode < 0:
        return f"ended by signal {-result.returncode}"
    if result.returncode == 0:
        return None if os.path.exists(target) else "success without a file"
    if os.path.exists(target):
        return "failure with a file"
    code = re.search(r"Error\((-\d+)\)", result.stderr)
    return f"refused {code[1]}" if code else f"failure without a code: {result.stderr.strip()!r}"
