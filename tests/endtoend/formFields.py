"""What the fields of a form say, read with Poppler and MuPDF.

Poppler draws fields anew when the form asks for it, as most viewers do. MuPDF shows the looks that they have.
"""
import html
import itertools
import os
import re
import tempfile
import unicodedata
from collections import Counter, namedtuple

import pikepdf
from signing import run

HIDDEN, NO_VIEW = 1 << 1, 1 << 5  # of /F
COMBO = 1 << 17  # of /Ff

Field = namedtuple("Field", "name kind value")


def levels(widget):
    """The widget and the fields above it."""
    found = [widget]
    while "/Parent" in found[-1] and len(found) < 20:
        found.append(found[-1]["/Parent"])
    return found


def inherited(widget, key, default):
    return next((level[key] for level in levels(widget) if key in level), default)


def name_of(widget):
    return ".".join(str(level["/T"]) for level in reversed(levels(widget)) if "/T" in level)


def is_seen(widget):
    left, bottom, right, top = widget.Rect
    return left != right and bottom != top and not int(widget.get("/F", 0)) & (HIDDEN | NO_VIEW)


def widgets(document):
    return [widget for page in document.pages for widget in page.obj.get("/Annots", [])
            if widget.get("/Subtype") == "/Widget" and inherited(widget, "/FT", None) in ("/Tx", "/Ch", "/Btn")
            and is_seen(widget)]


def asks_for_drawing(path):
    """Whether the form asks viewers to draw its fields; None when the file can't be read or has no fields."""
    try:
        with pikepdf.open(path) as document:
            is_form = "/AcroForm" in document.Root and widgets(document)
            return bool(document.Root.AcroForm.get("/NeedAppearances")) if is_form else None
    except (pikepdf.PdfError, pikepdf.PasswordError):
        return None


def text_of(value):
    return value.read_bytes().decode("latin1") if isinstance(value, pikepdf.Stream) else str(value)


# --- filling in

def looks_of(widget):
    """The names of the looks of a button, one for each state."""
    looks = widget.get("/AP", {}).get("/N")
    return set(looks.keys()) if isinstance(looks, pikepdf.Dictionary) else set()


def new_value(widget):
    """An ordinary value, or None when the field keeps the one that it has."""
    kind = inherited(widget, "/FT", None)
    if kind == "/Ch":
        options = inherited(widget, "/Opt", [])
        option = options[min(1, len(options) - 1)] if len(options) else None
        return option[0] if isinstance(option, pikepdf.Array) else option
    if kind == "/Btn":
        return next((pikepdf.Name(state) for state in sorted(looks_of(widget) - {"/Off"})), None)
    script = next((text_of(level.AA.F.JS) for level in levels(widget) if "/F" in level.get("/AA", {})), "")
    if script:
        return "8421.37" if script.startswith("AFNumber_") else "0.84" if script.startswith("AFPercent_") else None
    return "Groß & Co. 12"[:int(inherited(widget, "/MaxLen", 100))]


def fill(source, target):
    """Writes new values below the old looks, and asks viewers to draw the fields. Many programs do so."""
    with pikepdf.open(source) as document:
        values = {}
        for widget in widgets(document):
            value = values.setdefault(name_of(widget), new_value(widget))
            if value is None:
                continue
            field = next((level for level in levels(widget) if "/T" in level), widget)
            for level, key in itertools.product((widget, field), ("/V", "/I")):
                if key in level:
                    del level[key]
            field["/V"] = value
            if isinstance(value, pikepdf.Name):
                widget["/AS"] = value if value in looks_of(widget) else pikepdf.Name.Off
        document.Root.AcroForm.NeedAppearances = True
        document.save(target)


# --- reading

def plain(text):
    """The letters without blanks, and without invisible characters that tell how to join and order them."""
    return "".join(letter for letter in unicodedata.normalize("NFKC", text)
                   if not letter.isspace() and unicodedata.category(letter) != "Cf")


def describe(widget):
    kind, value = inherited(widget, "/FT", None), inherited(widget, "/V", "")
    options = {text_of(option[0]): text_of(option[1]) for option in inherited(widget, "/Opt", [])
               if isinstance(option, pikepdf.Array)}
    texts = [text_of(part) for part in (value if isinstance(value, pikepdf.Array) else [value])]
    is_list = kind == "/Ch" and not int(inherited(widget, "/Ff", 0)) & COMBO
    return Field(name_of(widget), "button" if kind == "/Btn" else "list" if is_list else "text",
                 plain("".join(options.get(text, text) for text in texts)))


def separate(source, target):
    """Puts each field on a page of its own, and returns the fields."""
    with pikepdf.open(source) as document:
        fields, pages = [], len(document.pages)
        for widget in widgets(document):
            fields.append(describe(widget))
            page = pikepdf.Dictionary(Type=pikepdf.Name.Page, MediaBox=widget.Rect, Resources=pikepdf.Dictionary(),
                                      Annots=pikepdf.Array([widget]), Contents=document.make_stream(b" "))
            document.pages.append(pikepdf.Page(document.make_indirect(page)))
        del document.pages[:pages]
        document.save(target)
        return fields


def pictures(path, reader):
    """The rows of dots of each page, a dot for each point; True is a dark dot."""
    with tempfile.TemporaryDirectory() as folder:
        if reader == "MuPDF":
            run("mutool", "draw", "-q", "-r", "72", "-c", "gray", "-o", folder + "/%06d.pgm", path)
        else:
            run("pdftoppm", "-q", "-r", "72", "-gray", path, folder + "/page")
        for name in sorted(os.listdir(folder)):
            with open(os.path.join(folder, name), "rb") as file:
                picture = file.read()
            head = re.match(rb"P5\s+(?:#.*\s+)?(\d+)\s+\d+\s+\d+\s", picture)
            width = int(head[1])
            yield [[dot < 215 for dot in picture[at:at + width]] for at in range(head.end(), len(picture), width)]


def is_marked(rows):
    """Whether a button has a mark in its middle."""
    height, width = len(rows), len(rows[0])
    middle = [dot for row in rows[height // 4:height - height // 4] for dot in row[width // 4:width - width // 4]]
    return sum(middle) > 0.03 * len(middle)


def marked_text(path, page, rows):
    """The text of the rows of a list that are marked."""
    words = run("pdftotext", "-q", "-bbox", "-f", str(page), "-l", str(page), path, "-").stdout
    middles = [(int((float(top) + float(bottom)) / 2), word) for top, bottom, word in
               re.findall(r'yMin="(.*?)" xMax=".*?" yMax="(.*?)">(.*?)</word>', words)]
    is_dark = [2 * sum(row) > len(row) for row in rows]
    return plain(html.unescape("".join(word for middle, word in middles if middle < len(rows) and is_dark[middle])))


def read(path, fields, reader):
    """What each field says: its text, the rows that are marked, or whether the button is."""
    command = ["mutool", "draw", "-q", "-F", "txt", path] if reader == "MuPDF" else ["pdftotext", "-q", path, "-"]
    texts = run(*command).stdout.split("\f")
    return [("marked" if is_marked(rows) else "empty") if field.kind == "button" else
            marked_text(path, at + 1, rows) if field.kind == "list" else plain(texts[at])
            for at, (field, rows) in enumerate(zip(fields, pictures(path, reader)))]


# --- comparing

def shows_number(text, value):
    """Whether a text shows the number, rounded or as a percentage."""
    number = abs(float(value.replace(",", ".")))
    for point in ".,":
        whole, _, decimals = re.sub(rf"[^\d{point}]", "", text).partition(point)
        unit = 10.0 ** -len(decimals)
        if (whole + decimals).isdecimal() and any(
                abs(int(whole + decimals) * unit - number * part) <= 0.501 * unit for part in (1, 100)):
            return True
    return False


def says_same(field, shown, look, now):
    """Whether a field says now what it said before in Poppler (`shown`) and in MuPDF (`look`)."""
    value = field.value
    if field.kind == "button":
        return now == ("marked" if "marked" in (shown, look) else "empty")
    if field.kind == "list":
        return sorted(now) == sorted(value)
    if re.fullmatch(r"-?\d*[.,]?\d+", value):
        is_hidden = not look and float(value.replace(",", ".")) == 0  # as order forms do
        if look != value and shows_number(look, value):
            return now == look
        return shows_number(now, value) or (is_hidden and not now)
    # The look may have a date in another format, with most of its digits.
    is_formatted = value and (Counter(look) & Counter(value)).total() > 0.7 * len(re.sub(r"\W", "", value))
    # Where the text is too long for the field, the end isn't seen. MuPDF gives Arabic letters from left to right.
    is_begin = value.startswith(now) or value == now[::-1]
    return now == shown or (now == look and is_formatted) or (is_begin and len(now) > len(shown))


def differences(before, after):
    """The fields that say something else afterwards."""
    with tempfile.TemporaryDirectory() as folder:
        old, new = os.path.join(folder, "before"), os.path.join(folder, "after")
        fields = separate(before, old)
        separate(after, new)
        shown, looks = read(old, fields, "Poppler"), read(old, fields, "MuPDF")
        return [f"{field.name} in {reader}: {was} or {look}, now {now}" for reader in ("Poppler", "MuPDF")
                for field, was, look, now in zip(fields, shown, looks, read(new, fields, reader), strict=True)
                if not says_same(field, was, look, now)]
