"""Checks which headers are included where. A library includes only its own headers, and those of the libraries above
it in src/CMakeLists.txt. Headers "for the library's own sources" are included only in their library. Neither these
headers nor those "for the project's own sources" are installed."""
import pathlib
import re
import sys


def main(source, build):
    listed = re.findall(r"^ *add_subdirectory\((.+)\)", (source / "CMakeLists.txt").read_text(), re.MULTILINE)
    order = [folder for folder in listed if folder != "pdfcommon"] + ["bindings/facade"]
    floors = ["pdfbase/syntax", "pdfcommon", "pdfbase/object", "pdfbase/security", "pdfbase/codecs"]  # of one library
    order[order.index("pdfbase"):order.index("pdfbase")] = floors

    def place(name):
        return max((len(folder), index) for index, folder in enumerate(order) if name.startswith(folder + "/"))[1]

    def library(name):
        folder = order[place(name)]
        return "pdfbase" if folder in floors else folder

    installed = "".join(script.read_text() for script in build.rglob("cmake_install.cmake"))
    texts = {path.relative_to(source).as_posix(): path.read_text()
             for path in sorted(source.rglob("*.*")) if path.suffix in (".h", ".cpp")}
    owners = {name: found[1] for name, text in texts.items()
              if (found := re.search(r"for the (project|library)'s own sources", re.sub(r"\s*\n *// *", " ", text), re.I))}
    assert "library" in owners.values() and "project" in owners.values()
    faults = [f"{name} is installed, but for the {owner}'s own sources" for name, owner in owners.items()
              if f"/src/{name}\"" in installed]
    for name, text in texts.items():
        for header in set(re.findall(r'^#include "([^"]+)"', text, re.MULTILINE)) & texts.keys():
            if place(header) > place(name):
                faults.append(f"{name} includes {header}, whose library stands on this one")
            if owners.get(header) == "library" and library(header) != library(name):
                faults.append(f"{name} includes {header}, which is for its library's own sources")
    assert not faults, "\n".join(faults)


main(pathlib.Path(sys.argv[1]) / "src", pathlib.Path(sys.argv[2]))
