"""Each English sentence that WynCmd translates must stand in some source file. If somebody changes a sentence only
there, users see it in English again."""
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
