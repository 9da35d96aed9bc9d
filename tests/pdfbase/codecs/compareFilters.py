"""Decodes the streams of a folder of PDF files with our filters and with qpdf: compareFilters.py PROGRAM FOLDER

Left out are streams that qpdf cannot decode without a warning, or whose filters we don't have.
"""
import concurrent.futures
import json
import os
import re
import subprocess
import sys
import tempfile

OURS = {"/FlateDecode", "/LZWDecode", "/ASCIIHexDecode", "/ASCII85Decode", "/RunLengthDecode"}

# qpdf ignores a wrong checksum at the end of Flate data. For us it is an error.
WRONG_CHECKSUM = {"pdfjs-issue13316_reduced.pdf obj:12 0 R", "pdfjs-issue13316_reduced.pdf obj:31 0 R"}


def streams(path, folder, level):
    """All objects, and for each stream its dictionary and the file with its bytes. None when qpdf gives up."""
    os.mkdir(folder)
    done = subprocess.run(["qpdf", "--json=2", "--json-key=qpdf", "--json-stream-data=file",
                           f"--json-stream-prefix={folder}/s", f"--decode-level={level}", path],
                          capture_output=True, timeout=120)
    if done.returncode not in (0, 3):
        return None, None
    doubtful = {b"obj:%s R" % found for found in re.findall(rb"for object (\d+ \d+)", done.stderr)}
    try:
        objects = json.loads(done.stdout)["qpdf"][1]
    except ValueError:  # qpdf copies unusual numbers, which may be no JSON
        return None, None
    return objects, {name: (value["stream"]["dict"], value["stream"]["datafile"])
                     for name, value in objects.items()
                     if "stream" in value and name.encode() not in doubtful}


def as_text(value, objects):
    if isinstance(value, str) and value.endswith(" R"):
        return as_text(objects.get("obj:" + value, {}).get("value"), objects)
    if isinstance(value, dict):
        return "<<" + " ".join(f"{key} {as_text(item, objects)}" for key, item in value.items()) + ">>"
    if isinstance(value, list):
        return "[" + " ".join(as_text(item, objects) for item in value) + "]"
    if value is None or isinstance(value, bool):
        return json.dumps(value)
    return str(value)


def compare(program, path):
    """The number of streams that were compared, and what the program says."""
    with tempfile.TemporaryDirectory() as folder:
        objects, encoded = streams(path, folder + "/encoded", "none")
        _, decoded = streams(path, folder + "/decoded", "specialized")
        if not encoded or not decoded:
            return 0, ""
        lines = []
        for name, (dictionary, file) in encoded.items():
            title = os.path.basename(path) + " " + name
            used = {key: dictionary[key] for key in ("/Filter", "/DecodeParms") if key in dictionary}
            names = set(as_text(dictionary.get("/Filter"), objects).strip("[]").split())
            undone = name in decoded and "/Filter" not in decoded[name][0]
            if undone and names and names <= OURS and title not in WRONG_CHECKSUM:
                lines.append("\t".join((title, as_text(used, objects), file, decoded[name][1])))
        done = subprocess.run([program], input="\n".join(lines), capture_output=True, text=True, timeout=120)
        failure = f"{path}: exit code {done.returncode}\n" if done.returncode not in (0, 1) else ""
        return len(lines), done.stdout + failure


def main(program, folder):
    paths = [os.path.join(folder, name) for name in sorted(os.listdir(folder)) if name.endswith(".pdf")]
    with concurrent.futures.ThreadPoolExecutor(4) as pool:
        results = list(pool.map(lambda path: compare(program, path), paths))
    problems = "".join(text for _, text in results)
    total = sum(count for count, _ in results)
    print(f"{problems}{total} streams compared")
    sys.exit(1 if problems or total == 0 else 0)


main(*sys.argv[1:])
