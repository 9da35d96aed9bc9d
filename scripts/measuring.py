"""Whole processes, measured and printed beside their bounds: for the benchmark scripts."""
import os
import subprocess
import sys
import tempfile
import time


def run(*command):
    """Milliseconds, peak memory in bytes and output of a whole process."""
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


class Table:
    def __init__(self):
        self.missed = False
        print(f"{'what':<44}{'median':>12}{'bound':>12}")

    def row(self, what, value, unit, bound=None):
        missed = bound is not None and value > bound
        self.missed |= missed
        limit = "" if bound is None else f"{bound:.1f} {unit}"
        print(f"{what:<44}{f'{value:.1f} {unit}':>12}{limit:>12}{'  MISSED' if missed else ''}", flush=True)
