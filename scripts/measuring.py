"""Functions for the benchmark scripts: they measure processes, print tables of results, and make PDF files to sign."""
import os
import random
import subprocess
import sys
import tempfile
import time


def run(*command):
    """Runs a command, and returns its milliseconds, its peak memory in bytes and its output."""
    with tempfile.TemporaryFile() as output:
        start = time.perf_counter()
        process = subprocess.Popen(command, stdin=subprocess.DEVNULL, stdout=output, stderr=subprocess.STDOUT)
        _, status, usage = os.wait4(process.pid, 0)
        duration = (time.perf_counter() - start) * 1000
        process.returncode = os.waitstatus_to_exitcode(status)
        output.seek(0)
        text = output.read().decode("utf-8", "replace")
    if process.returncode != 0:
        sys.exit(f"{' '.join(command)}\nended with {process.returncode}: {text}")
    return duration, usage.ru_maxrss * 1024, text


def make_pdf(path, pages, side):
    """Writes a PDF file. Each page has an uncompressed grey picture of random bytes, `side` dots wide and high."""
    offsets = []
    with open(path, "wb") as file:
        def add(body):
            offsets.append(file.tell())
            file.write(b"%d 0 obj\n" % len(offsets) + body + b"\nendobj\n")

        def stream(entries, data):
            return b"<<%s /Length %d>>\nstream\n" % (entries, len(data)) + data + b"\nendstream"

        file.write(b"%PDF-1.7\n%\xe2\xe3\xcf\xd3\n")
        add(b"<</Type /Catalog /Pages 2 0 R>>")
        kids = b" ".join(b"%d 0 R" % (3 + 3 * page) for page in range(pages))
        add(b"<</Type /Pages /Count %d /Kids [%s]>>" % (pages, kids))
        for page in range(pages):
            first = 3 + 3 * page
            add(b"<</Type /Page /Parent 2 0 R /MediaBox [0 0 500 500] /Contents %d 0 R "
                b"/Resources <</XObject <</P %d 0 R>>>>>>" % (first + 1, first + 2))
            add(stream(b"", b"500 0 0 500 0 0 cm /P Do"))
            add(stream(b"/Type /XObject /Subtype /Image /Width %d /Height %d /ColorSpace /DeviceGray "
                       b"/BitsPerComponent 8" % (side, side), random.randbytes(side * side)))
        table = file.tell()
        file.write(b"xref\n0 %d\n0000000000 65535 f \n" % (len(offsets) + 1))
        file.writelines(b"%010d 00000 n \n" % offset for offset in offsets)
        file.write(b"trailer\n<</Size %d /Root 1 0 R>>\nstartxref\n%d\n%%%%EOF\n" % (len(offsets) + 1, table))


def check(path):
    text = run("pdfsig", "-nocert", path)[2]
    if "Signature is Valid." not in text or "Total document signed" not in text:
        sys.exit(f"{path} is not signed validly:\n{text}")


class Table:
    def __init__(self):
        self.missed = False
        print(f"{'what':<44}{'median':>12}{'bound':>12}")

    def row(self, what, value, unit, bound=None):
        missed = bound is not None and value > bound
        self.missed |= missed
        limit = "" if bound is None else f"{bound:.1f} {unit}"
        print(f"{what:<44}{f'{value:.1f} {unit}':>12}{limit:>12}{'  MISSED' if missed else ''}", flush=True)
