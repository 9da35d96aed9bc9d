"""The corpus runner over a made-up folder: one file agrees, one differs, one crashes, one hangs."""
import os
import subprocess
import sys
import tempfile

PROGRAM = """
import os, sys, time
name = os.path.basename(sys.argv[1])
print("bytes\\t" + ("8" if name == "different.pdf" else "7"), flush=True)
print("remark\\tno column", flush=True)
if name == "crashing.pdf": os.abort()
if name == "hanging.PDF": time.sleep(60)
"""


def run(runner, folder, *options):
    done = subprocess.run([sys.executable, runner, "--timeout", "2", *options, folder, "--", sys.executable,
                           os.path.join(folder, "program.py")], capture_output=True, text=True)
    return done.returncode, done.stdout.splitlines()


def main(runner):
    with tempfile.TemporaryDirectory() as folder:
        def write(name, text):
            with open(os.path.join(folder, name), "w") as file:
                file.write(text)

        names = ["crashing.pdf", "different.pdf", "equal.pdf", "hanging.PDF"]
        for name in names:
            write(name, "")
        write("program.py", PROGRAM)
        write("expected.tsv", "file\tbytes\n" + "".join(f"{name}\t7\n" for name in names))

        code, lines = run(runner, folder)
        assert code == 1, lines
        assert lines[:3] == ["crashing.pdf: ended by SIGABRT",
                             "different.pdf: bytes is 8, expected 7",
                             "hanging.PDF: still running after 2 s"], lines
        assert lines[3].startswith("4 files, 4 values compared, 1 differences, 0 accepted, 2 failures"), lines

        os.remove(os.path.join(folder, "crashing.pdf"))
        os.remove(os.path.join(folder, "hanging.PDF"))
        write("expected.tsv", "file\tbytes\ndifferent.pdf\t7\nequal.pdf\t7\n")
        accepted = os.path.join(folder, "accepted.tsv")
        write("accepted.tsv", "different.pdf\tbytes\t8\tmade so\n")
        code, lines = run(runner, folder, "--accepted", accepted)
        assert code == 0 and len(lines) == 1, lines

        write("accepted.tsv", "different.pdf\tbytes\t8\tmade so\nequal.pdf\tbytes\t9\tlong gone\n")
        code, lines = run(runner, folder, "--accepted", accepted)
        assert code == 1 and "no longer occurs" in lines[0], lines

        write("stray.pdf", "")
        code, lines = run(runner, folder, "--accepted", accepted)
        assert "stray.pdf: has no row in the table" in lines, lines

        write("accepted.tsv", "different.pdf\tbytes\t8\tmade so\n")
        write("expected.tsv", "file\tbytes\nequal.pdf\t7\n*\t7\n")
        code, lines = run(runner, folder, "--accepted", accepted)
        assert code == 0 and lines[0].startswith("3 files, 3 values compared, 0 differences, 1 accepted"), lines


main(sys.argv[1])
