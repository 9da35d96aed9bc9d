/*
 * Builds PDF documents with known text. The constructor loads a file, by default one empty page,
 * show() appends lines to page 1, and save() returns the bytes, which can be loaded into another
 * TextPage.
 */
#pragma once

#include <sstream>
#include <stdexcept>
#include <string>

#include "pdfbase/document/document.h"
#include "pdfbase/fonts/font.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/page/pageResources.h"
#include "platform/hexText.h"
#include "support/pdfBuilder.h"

// A document for tests of text. show() adds lines of text to its first page, one below the other.
class TextPage {
public:
    explicit TextPage(const std::string& file = emptyPage()) : source_(file) {
        if (document_.load(source_) != PDF_Base::LOAD_DONE) {
            throw std::runtime_error("This is no document to put text on");
        }
    }

    PDF_Base::PDFDocument& document() { return document_; }

    static constexpr int left = 40;
    static constexpr int size = 20;

    // Adds a line of text that begins at `left`. The font gets the size `size`.
    void show(PDF_Base::Font& font, const icu::UnicodeString& text) {
        PDF_Base::FontDetails& details = *font.getFontDetail();
        PDF_Base::PDFPage& page = *document_.getPage(1);
        PDF_Base::PageResources resources(&document_, page.getResource());
        const std::string name = resources.addFont("/T", details.getIndirectReference().get()).text();
        PDF_Base::PDFString shown = details.convertToBytes(text);
        // Text in the Unicode encoding begins with a two-byte mark. It is cut off below, since Tj
        // would take it for a character code.
        const bool hasMark = shown.isPDFUnicodeEncoding();
        if (hasMark) {
            shown.getBigEndianUniStr();
        }
        const std::string_view bytes = shown.bytes().substr(hasMark ? 2 : 0);
        // The first baseline is 780 - 40 = 740 and the second 700. The 19th is at 20, and the next
        // would be below the page.
        line_ -= 2 * size;
        // A hexadecimal string needs no escapes for parentheses or backslashes. BT resets the text
        // position, so Td counts from the page's origin for each line.
        const std::string content =
            "BT " + name + " " + std::to_string(size) + " Tf " + std::to_string(left) + " " +
            std::to_string(line_) + " Td <" +
            quillmark::hexText({reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size()},
                               quillmark::HexCase::upper) +
            "> Tj ET\n";
        const auto stream = PDF_Base::makeObject<PDF_Base::PDFStream>(
            new PDF_Base::PDFDictionary, content.data(), static_cast<long>(content.size()));
        page.addPDFContent(document_.addObject(stream.get()).get());
    }

    std::string save(bool incremental = false) {
        std::ostringstream output;
        document_.save(output, incremental);
        return output.str();
    }

private:
    static std::string emptyPage() {
        PdfBuilder builder;
        // The empty Resources dictionary is where show() registers its fonts.
        builder.objects = {{1, "<</Type/Catalog/Pages 2 0 R>>"},
                           {2, "<</Type/Pages/Kids[3 0 R]/Count 1>>"},
                           {3, "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Resources<<>>>>"}};
        return builder.build();
    }

    // Declared before document_, so the stream is made first and outlives the document loaded from
    // it.
    std::istringstream source_;
    PDF_Base::PDFDocument document_;
    int line_ = 780;
};
