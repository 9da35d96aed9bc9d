"""Installs QuillMark and uses it as other projects do: compiles each header alone, and builds and runs programs.

The programs protect a document and fill in its form as docs/libraries.md shows it.
"""
import json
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
    objects = [b"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>", b"<</Type/Pages/Kids[3 0 R]/Count 1>>",
               b"<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Resources<<>>/Contents 4 0 R/Annots[5 0 R]>>",
               b"<</Filter/FlateDecode/Length %d>>\nstream\n%s\nendstream" % (len(packed), packed),
               b"<</Type/Annot/Subtype/Widget/FT/Tx/T(Name)/Rect[9 9 90 20]/P 3 0 R>>"]
    file, rows = b"%PDF-1.6\n", b"0000000000 65535 f \n"
    for number, text in enumerate(objects, 1):
        rows += b"%010d 00000 n \n" % len(file)
        file += b"%d 0 obj\n%s\nendobj\n" % (number, text)
    return file + b"xref\n0 6\n%strailer\n<</Size 6/Root 1 0 R>>\nstartxref\n%d\n%%%%EOF\n" % (rows, len(file))


def main(build):
    source = os.path.join(os.path.dirname(os.path.abspath(__file__)), "installed")
    with tempfile.TemporaryDirectory() as folder:
        stage, tree = os.path.join(folder, "stage"), os.path.join(folder, "tree")
        run("cmake", "--install", build, "--prefix", stage)
        with open(os.path.join(source, "../../../docs/libraries.md")) as file:
            examples = re.findall(r"```cpp\n(.*?)```", file.read(), re.DOTALL)
        for name, word in [("passwordExample.h", "passwordBytes"), ("fieldExample.h", "/NeedAppearances")]:
            with open(os.path.join(folder, name), "w") as file:
                file.write(next(example for example in examples if word in example))
        run("cmake", "-S", source, "-B", tree, "-G", "Ninja", f"-DCMAKE_PREFIX_PATH={stage}",
            f"-DCMAKE_CXX_FLAGS=-I{folder}")
        run("cmake", "--build", tree)
        plain, protected = os.path.join(folder, "plain.pdf"), os.path.join(folder, "protected.pdf")
        with open(plain, "wb") as file:
            file.write(one_page(b"0 0 9 9 re f"))
        assert run("env", "-u", "LANG", "-u", "PLX_MBCS_ENCODING", os.path.join(tree, "protect"), plain,
                   protected) == "0 0 9 9 re f"
        outputs = [os.path.join(folder, name) for name in ["opened.pdf", "new.pdf"]]
        run(os.path.join(tree, "fillIn"), plain, *outputs)
        for output in outputs:
            form = json.loads(run("qpdf", "--json", "--json-key=acroform", output))["acroform"]
            assert form["needappearances"] and form["fields"][0]["value"].endswith("Max Neumann"), form
        password = b"--password=Gr\xFC\xDFe"  # as most viewers write it
        assert "AESv2" in run("qpdf", "--password-mode=bytes", password, "--show-encryption", protected)


main(sys.argv[1])
