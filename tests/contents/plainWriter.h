#pragma once

#include <functional>
#include <stdexcept>
#include <string>

#include "contents/contentWriter.h"

// A writer without a document.
class PlainWriter : public PDF_Base::PDFContentByte {
public:
    PlainWriter() : PDFContentByte(nullptr) {}
    PDF_Base::PageResources* getResources() const override { return nullptr; }
    const std::string& text() const { return getInternalBuffer().toString(); }
};

// A call, and the text that the call must write.
struct WriterCase {
    std::function<void(PlainWriter&)> draw;
    std::string written;
};

// The text of the exception that the action throws; empty when it throws none.
template <class Action>
std::string failureOf(Action action) {
    try {
        action();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "";
}
