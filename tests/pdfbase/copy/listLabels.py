#!/usr/bin/env python3
"""Prints a line for each PDF file: the labels of its pages as viewers show them, from the rows that qpdf reads.

An empty label is printed as "-". The line is empty when the file has no labels."""

import json
import subprocess
import sys

def roman(number):
    digits = [(10, "x"), (9, "ix"), (5, "v"), (4, "iv"), (1, "i")]
    text = ""
    for value, letters in digits:
        text += letters * (number // value)
        number %= value
    return text


styles = {None: lambda number: "", "/D": str, "/r": roman, "/A": lambda number: chr(64 + number)}

for path in sys.argv[1:]:
    dump = subprocess.run(["qpdf", "--json", "--json-key=pagelabels", "--json-key=pages", path],
                          stdout=subprocess.PIPE, check=True)
    data = json.loads(dump.stdout)
    rows = {row["index"]: row["label"] for row in data["pagelabels"]}
    labels = []
    for page in range(len(data["pages"]) if rows else 0):
        start = max(index for index in rows if index <= page)
        row = rows[start]
        number = row.get("/St", 1) + page - start
        labels.append(row.get("/P", "u:")[2:] + styles[row.get("/S")](number) or "-")
    print(*labels)
