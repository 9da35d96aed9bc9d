"""Each English sentence that WynCmd translates must stand in some source file. If somebody changes a sentence only
there, users see it in English again. And no sentence of a library names an option of WynCmd: Java programs and windows
show these sentences, too."""
import pathlib
import re
import sys

source = pathlib.Path(sys.argv[1]) / "src"
table = source / "apps/cmd/librarySentences.cpp"


def literals(text):
    """The texts in quotes, with those that stand behind each other joined."""
    joined = re.sub(r'(?<!\\)"\s*\n\s*"', "", text)
    return re.findall(r'"((?:[^"\\\n]|\\.)*)"', joined)


written = [literal for path in source.rglob("*.cpp") if path != table for literal in literals(path.read_text())]
translated = [literal for literal in literals(table.read_text()) if " " in literal and literal.isascii()]
assert len(translated) > 10
faults = [sentence for sentence in translated if not any(sentence in literal for literal in written)]
assert not faults, "nobody writes these sentences:\n" + "\n".join(faults)

options = set(re.findall(r'\.name = "([\w-]+)"', (source / "apps/cmd/options.cpp").read_text()))
assert len(options) > 50
faults = [literal for path in source.rglob("*.cpp") if "apps" not in path.parts for literal in literals(path.read_text())
          if "WynCmd" in literal or options.intersection(re.findall(r"(?:^| )-([\w-]+)", literal))]
assert not faults, "these sentences fit only WynCmd:\n" + "\n".join(faults)
