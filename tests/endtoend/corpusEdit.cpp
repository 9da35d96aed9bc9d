// For scripts/corpus: makes three files from the source, the PDF file that the last argument names. The first
// file has only the first pages of the source, each of them twice. The second file has all pages of the
// source, but the first pages are half as wide and half as high. The third file is like the second, but also
// has a text and a rectangle on each of the smaller pages. When one of the files isn't as it should be, the
// program tells why and ends with SIGABRT. Otherwise it prints the size of the source, by which
// scripts/corpus checks that the source hasn't changed. The program skips a source that doesn't open, may not
// be changed, or has faults.

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <sstream>

#include "operations/editing/editItem.h"
#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;

namespace {

constexpr int mostPages = 3;

[[noreturn]] void fail(const std::string& what) {
    std::fprintf(stderr, "%s\n", what.c_str());
    std::abort();
}

std::string output(const std::vector<std::string>& command) {
    return runTool(command, {}, std::chrono::seconds(60)).output;
}

// The text of the first pages. When fields refer to each other in a circle, pdftotext never ends. Then
// pdftotext is stopped after ten seconds, and the text may be incomplete.
std::string textOf(const std::string& path, int pages) {
    return runTool({"pdftotext", "-l", std::to_string(pages), path, "-"}, {}, std::chrono::seconds(10))
        .output;
}

struct Picture {
    int width = 0;
    int height = 0;
    std::string pixels;

    int at(int x, int y) const {  // the colour as 0xRRGGBB
        const auto* const pixel = reinterpret_cast<const unsigned char*>(pixels.data()) + 3 * (y * width + x);
        return pixel[0] << 16 | pixel[1] << 8 | pixel[2];
    }
};

Picture pictureOf(const std::string& path, int page, int resolution) {
    const std::string number = std::to_string(page);
    std::istringstream in(
        output({"pdftoppm", "-cropbox", "-r", std::to_string(resolution), "-f", number, "-l", number, path}));
    Picture picture;
    std::string magic;
    int most = 0;
    in >> magic >> picture.width >> picture.height >> most;
    in.get();
    picture.pixels.assign(std::istreambuf_iterator<char>(in), {});
    return picture;
}

// Returns the share of the pixels whose green parts clearly differ, from 0 to 1. Small differences don't
// count, because edges may differ a little. Returns 1 when the widths or the heights of the pictures differ
// by more than one pixel.
double difference(const Picture& one, const Picture& other) {
    if (std::abs(one.width - other.width) > 1 || std::abs(one.height - other.height) > 1) {
        return 1;
    }
    const int width = std::min(one.width, other.width), height = std::min(one.height, other.height);
    int different = 0;
    for (int y = 0; y < height; ++y) {
        for (int x = 0; x < width; ++x) {
            const int a = one.at(x, y), b = other.at(x, y);
            different += std::abs((a >> 8 & 255) - (b >> 8 & 255)) > 96 ? 1 : 0;
        }
    }
    return static_cast<double>(different) / std::max(1, width * height);
}

void mergeTwice(QmToolkit& toolkit, const std::string& source, int pages, const std::string& target) {
    const std::string selection = "1-" + std::to_string(pages);
    toolkit.appendMergeFile(source, "", selection);
    toolkit.appendMergeFile(source, "", selection);
    toolkit.mergeFile(target, {});
    if (runTool({"qpdf", "--check", target}).exitCode != 0) {
        fail("merged: qpdf complains");
    }
    // When the source asks viewers to draw its fields, merging draws them, and they may look different
    // afterwards. In this case, only the two copies of each page are compared with each other.
    const bool isDrawnByViewers =
        output({"qpdf", "--qdf", "--object-streams=disable", source, "-"}).find("/NeedAppearances true") !=
        std::string::npos;
    const std::string& expected = isDrawnByViewers ? target : source;
    const std::string text = textOf(expected, pages);
    if (!text.empty() && textOf(target, 2 * pages) != text + text) {
        fail("merged: other text");
    }
    for (int page = 1; page <= 2 * pages; ++page) {
        if (pictureOf(expected, (page - 1) % pages + 1, 40).pixels != pictureOf(target, page, 40).pixels) {
            fail("merged: page " + std::to_string(page) + " looks different");
        }
    }
}

void editPages(QmToolkit& toolkit, const std::string& source, int pages, const std::string& target) {
    toolkit.inputOutline(source, "");
    QmEditItem resize, draw;
    QmPDFRect corner;
    corner.setRect(0, 0, 20, 20);
    QmPDFFont font;
    font.setFontSize(5);
    for (int page = 1; page <= pages; ++page) {
        float width = 0, height = 0;
        toolkit.getOutlinePaperSize(page, width, height);
        resize.changePageSize(page, {width / 2, height / 2});
        draw.changePageSize(page, {width / 2, height / 2});
        draw.fillRect(page, corner, {1, 0, 1}, {1, 0, 1});
        draw.writeShortString(page, corner, {}, font, PAGE_ROTATE_NONE, "Written");
    }
    toolkit.editPDF(source, "", target, resize, {});
    for (int page = 1; page <= pages; ++page) {
        const double part = difference(pictureOf(source, page, 40), pictureOf(target, page, 80));
        if (part > 0.02) {
            fail("resized: page " + std::to_string(page) + " differs by " + std::to_string(part));
        }
    }
    toolkit.editPDF(source, "", target, draw, {});
    if (runTool({"qpdf", "--check", target}).exitCode != 0) {
        fail("edited: qpdf complains");
    }
    for (int page = 1; page <= pages; ++page) {
        const Picture picture = pictureOf(target, page, 72);
        if (picture.width < 25 || picture.height < 25) {
            continue;
        }
        // Half of the pixels are enough, because annotations may cover a part of the rectangle. The colour
        // may differ a little, because some documents change what colours mean.
        int filled = 0;
        for (int i = 0; i < 16 * 14; ++i) {
            const int color = picture.at(2 + i % 16, picture.height - 2 - i / 16);
            filled += (color >> 16 & 255) > 0xD0 && (color >> 8 & 255) < 0x60 && (color & 255) > 0xD0 ? 1 : 0;
        }
        if (filled < 16 * 14 / 2) {
            fail("edited: no rectangle on page " + std::to_string(page));
        }
        const std::string number = std::to_string(page);
        if (output({"pdftotext", "-f", number, "-l", number, target, "-"}).find("Written") ==
            std::string::npos) {
            fail("edited: no text on page " + number);
        }
    }
}

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount < 2) {
        std::fputs("usage: corpus_edit FILE\n", stderr);
        return 2;
    }
    const std::string source = arguments[argumentCount - 1];
    const TemporaryFolder folder;
    QmToolkit toolkit;
    QmFileInfo info;
    try {
        toolkit.getFileInfo(source, "", info);
    } catch (const QmToolException&) {
        return 0;  // another test checks which files open
    }
    const int pages = std::min(static_cast<int>(info.getMaxPageNumber()), mostPages);
    const bool isLocked = info.getHaveOwnerPassword() && !info.getHaveOpenOwnerPassword();
    if (pages == 0 || isLocked || runTool({"qpdf", "--check", source}).exitCode != 0) {
        return 0;
    }
    try {
        mergeTwice(toolkit, source, pages, folder.file("merged.pdf"));
        editPages(toolkit, source, pages, folder.file("edited.pdf"));
    } catch (const QmToolException& error) {
        fail("refused: " + std::to_string(error.getErrorCode()));
    }
    std::printf("bytes\t%zu\n", readFile(source).size());
}
