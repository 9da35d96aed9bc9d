#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <string>

#include "common/dom/LxDocument.h"
#include "common/values/LxNameTable.h"

// A document for the test. The names that the test makes exist as long as this document.
class Dom : public testing::Test {
protected:
    using UnicodeString = icu::UnicodeString;

    static std::string utf8(const UnicodeString& text) {
        std::string bytes;
        return text.toUTF8String(bytes);
    }
    static TrelCommon::LxName name(const char16_t* text) { return TrelCommon::LxName(text); }

    // Returns the error that the action throws, as "code source: message". Returns "nothing" when it throws
    // no error.
    static std::string errorOf(const std::function<void()>& action) {
        try {
            action();
        } catch (const TrelCommon::LxError& error) {
            return std::to_string(error.getErrorCode()) + " " + utf8(error.getSource()).substr(12) + ": " +
                   utf8(error.getMessage());
        }
        return "nothing";
    }

    std::string xml(TrelCommon::LxNode* node = nullptr) {
        document_.getSerializer()->setGenerator({});
        return utf8(document_.saveXml(node ? node : document_.getDocumentElement()));
    }
    TrelCommon::LxElement& root(const char16_t* text) {
        document_.loadXml(text);
        return *document_.getDocumentElement();
    }

    TrelCommon::LxDocument document_;
};
