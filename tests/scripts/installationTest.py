"""Installs QuillMark and uses it as other projects do: compiles each header alone, and builds and runs a program.

The program protects a document as docs/libraries.md shows it.
"""
import os
import re
import subprocess
import sys
import tempfile
import zlib


def run(*words):
    done = subprocess.run(words, capture_output=True, text=True, errors="replace")
    assert done.returncode == 0, f"{words}\n{done.stdout}{done.stderr}"
    return done.stdout


def one_page(content):
    packed = zlib.compress(content)
    objects = [b"<</Type/Catalog/Pages 2 0 R>>", b"<</Type/Pages/Kids[3 0 R]/Count 1>>",
               b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources<<>>/Contents 4 0 R>>",
               b"<</Filter/FlateDecode/Length %d>>\nstream\n%s\nendstream" % (len(packed), packed)]
    file, rows = b"%PDF-1.6\n", b"0000000000 65535 f \n"
    for number, text in enumerate(objects, 1):
        rows += b"%010d 00000 n \n" % len(file)
        file += b"%d 0 obj\n%s\nendobj\n" % (number, text)
    return file + b"xref\n0 5\n%strailer\n<</Size 5/Root 1 0 R>>\nstartxref\n%d\n%%%%EOF\n" % (rows, len(file))


def main(build):
    source = os.path.join(os.path.dirname(os.path.abspath(__file__)), "installed")
    with tempfile.TemporaryDirectory() as folder:
        stage, tree = os.path.join(folder, "stage"), os.path.join(folder, "tree")
        run("cmake", "--install", build, "--prefix", stage)
        with open(os.path.join(source, "../../../docs/libraries.md")) as file:
            examples = re.findall(r"```cpp\n(.*?)```", file.read(), re.DOTALL)
        with open(os.path.join(folder, "passwordExample.h"), "w") as file:
            file.write(next(example for example in examples if "passwordBytes" in example))
        run("cmake", "-S", source, "-B", tree, "-G", "Ninja", f"-DCMAKE_PREFIX_PATH={stage}",
            f"-DCMAKE_CXX_FLAGS=-I{folder}")
        run("cmake", "--build", tree)
        plain, protected = os.path.join(folder, "plain.pdf"), os.path.join(folder, "protected.pdf")
        with open(plain, "wb") as file:
            file.write(one_page(b"0 0 9 9 re f"))
        assert run("env", "-u", "LANG", "-u", "PLX_MBCS_ENCODING", os.path.join(tree, "protect"), plain,
                   protected) == "0 0 9 9 re f"
        password = b"--password=Gr\xFC\xDFe"  # as most viewers write it
        assert "AESv2" in run("qpdf", "--password-mode=bytes", password, "--show-encryption", protected)


main(sys.argv[1])
