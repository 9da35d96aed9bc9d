#!/usr/bin/env python3
"""Prints the bookmarks of a PDF file as qpdf reads them: indentation, title, count, target.

Links or counts that contradict each other are printed as "FAULT"."""

import json
import subprocess
import sys

dump = subprocess.run(["qpdf", "--json", "--json-key=qpdf", "--json-key=pages", sys.argv[1]],
                      stdout=subprocess.PIPE)
data = json.loads(dump.stdout)
if dump.returncode != 0:
    print("FAULT qpdf warns")
objects = data["qpdf"][1]
pages = {page["object"]: number for number, page in enumerate(data["pages"], 1)}


def resolve(value):
    while isinstance(value, str) and "obj:" + value in objects:
        value = objects["obj:" + value].get("value")
    return value


def text(value):
    return value[2:] if isinstance(value, str) and value[:2] in ("u:", "b:") else value


def target(item):
    value = resolve(item.get("/A")) or {}
    name = value.get("/S", "")
    place = resolve(value.get("/D", item.get("/Dest")))
    if isinstance(place, list):
        page = place[0]
        place = " ".join([f"page {pages[page]}" if page in pages else str(page)] + [str(x) for x in place[1:]])
    details = [text(resolve(value.get(key))) for key in ("/URI", "/F", "/JS", "/N")]
    return " ".join(str(part) for part in [name, text(place), *details] if part)


catalog = resolve(objects["trailer"]["value"]["/Root"])
root = catalog.get("/Outlines")
if root is None:
    sys.exit("no /Outlines")


def check(condition, what):
    if not condition:
        print("FAULT", what)


# Lists all bookmarks with their depth, and checks the links between them.
rows = []
steps = [(root, 0)]
while steps:
    parent, depth = steps.pop()
    if depth:
        rows.append((parent, depth))
    node = resolve(parent)
    previous, child, children = None, node.get("/First"), []
    while child is not None:
        item = resolve(child)
        check(item.get("/Parent") == parent, f"/Parent of {child}")
        check(item.get("/Prev") == previous, f"/Prev of {child}")
        children.append(child)
        previous, child = child, item.get("/Next")
    check(node.get("/Last") == previous, f"/Last of {parent}")
    steps += [(child, depth + 1) for child in reversed(children)]

# Counts the rows that each bookmark shows when it is open, children before their parents.
shown = {}
for reference, depth in reversed([(root, 0)] + rows):
    count = resolve(reference).get("/Count", 0)
    check(abs(count) == shown.get(reference, 0), f"/Count of {reference}")
    if depth:
        parent = resolve(reference)["/Parent"]
        shown[parent] = shown.get(parent, 0) + 1 + max(count, 0)

for reference, depth in rows:
    item = resolve(reference)
    count = f" ({item['/Count']})" if "/Count" in item else ""
    print("  " * (depth - 1) + str(text(item.get("/Title"))) + count + ": " + target(item))
