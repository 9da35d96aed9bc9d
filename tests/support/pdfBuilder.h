#pragma once

#include <map>
#include <string>

// Writes small PDF files for tests. The test gives each object as a text. Nothing is checked or compressed.
struct PdfBuilder {
    enum Form {
        TABLE,
        XREF_STREAM,     // a cross-reference stream in place of table and trailer
        OBJECT_STREAMS,  // a cross-reference stream, and an object stream for all objects except streams
        HYBRID,          // a table, and a cross-reference stream for the objects in an object stream
    };

    // Object 1 is the catalog, 2 the page tree, then come the pages with a content stream each.
    static PdfBuilder withPages(int count);

    std::string build(Form form = TABLE) const;
    // Adds `objects` as a new revision to a file that build() or update() made.
    std::string update(const std::string& file, Form form = TABLE) const;

    std::map<int, std::string> objects;   // such as "<</Type/Catalog/Pages 2 0 R>>"; see streamObject()
    std::string trailer = "/Root 1 0 R";  // without /Size, /Prev and the like
    std::string header = "%PDF-1.5";
    std::string preamble;             // in front of the header
    std::string lineEnd = "\n";       // not used inside objects, nor in the rows of the table
    std::map<int, int> wrongOffsets;  // by how much an object's offset is to be wrong

private:
    std::string write(const std::string& before, long previous, Form form) const;
};

// "<<entries/Length n>> stream ... endstream".
std::string streamObject(const std::string& entries, const std::string& data);
