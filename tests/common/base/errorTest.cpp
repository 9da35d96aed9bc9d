/*
 * Checks how errors get their code, category, message and source. Two tables go through
 * throwLibError and throwIOError, which turn numbers into texts; thrownBy catches the LxError so
 * that the tests can look into it. The other tests build LxError objects themselves, from a code
 * or from a standard exception, and see which ones throwFatalError throws. At the end, the
 * installed new handler is called to see what running out of memory leads to.
 */
#include <gtest/gtest.h>

#include <stdexcept>

#include "common/base/LxError.h"
#include "common/base/sharedTexts.h"
#include "common/base/throwError.h"
#include "common/utf8.h"
#include "support/environmentVariable.h"

using icu::UnicodeString;
using TrelCommon::LxError;
using TrelCommon::LxErrorCategory;

namespace {

// Returns a copy of the caught error. Exceptions of other types pass through and fail the test in
// GoogleTest. If nothing is thrown, the failure is noted and an empty error returned, so the
// caller's comparisons still run. FAIL would not compile here, as it returns without a value.
template <typename Action>
LxError thrownBy(Action action) {
    try {
        action();
    } catch (const LxError& error) {
        return error;
    }
    ADD_FAILURE() << "nothing was thrown";
    return {};
}

}  // namespace

TEST(Error, LibraryErrorsHaveTheirTexts) {
    // An empty argument is replaced or left out, depending on the text: code 2051 then says "arg
    // is null.", and 2059 ends without ": 9". Code 2063 keeps an empty name between its quotes.
    // Codes without a text of their own, such as 2052 and 2065, give "LxErrorCodeTRELLIB", and
    // source numbers without a name, such as 28 and -1, give an empty source.
    struct {
        int code, source;
        const char16_t *argument, *detail;
        const char *message, *sourceName;
    } const cases[] = {
        {2051, 2, u"", u"", "arg is null.", "TrelCommon::AttrNodeMap::setNamedItem"},
        {2051, 3, u"attr", u"", "attr is null.", "TrelCommon::AttrNodeMap::setNamedItemNS"},
        {2054, 9, u"newChild", u"", "newChild is created from a different document.",
         "TrelCommon::LxNode::appendChild"},
        {2054, 7, u"", u"", "arg is created from a different document.", "TrelCommon::LxNode::replaceChild"},
        {2055, 4, u"", u"", "arg is not an LxAttr object.", "TrelCommon::LxElement::removeAttributeNode"},
        {2056, 2, u"a", u"", "a is an LxAttr that is already an attribute of another LxElement object.",
         "TrelCommon::AttrNodeMap::setNamedItem"},
        {2057, 6, u"refChild", u"", "refChild is not a child of this node.",
         "TrelCommon::LxNode::insertBefore"},
        {2059, 5, u"", u"", "Cannot set a value on node type.", "TrelCommon::LxNode::setNodeValue"},
        {2059, 5, u"9", u"", "Cannot set a value on node type: 9", "TrelCommon::LxNode::setNodeValue"},
        {2060, 20, u"x", u"", "startDocument() must be called just after setOutput().",
         "TrelCommon::XmlSerializerImpl::startDocumen"},
        {2061, 21, u"", u"", "attribute() must be called just after startTag().",
         "TrelCommon::XmlSerializerImpl::attributeSub"},
        {2062, 22, u"", u"", "Unexpected endTag().", "TrelCommon::XmlSerializerImpl::endTagt"},
        {2063, 22, u"a", u"b", "End tag 'a' does not match the start tag 'b'.",
         "TrelCommon::XmlSerializerImpl::endTagt"},
        {2063, 22, u"", u"b", "End tag '' does not match the start tag 'b'.",
         "TrelCommon::XmlSerializerImpl::endTagt"},
        {2064, 23, u"", u"", "Unexpected docdecl().", ""},
        {2066, 1, u"", u"", "Unsupported node type.", "TrelCommon::LxDocument::doSave"},
        {2052, 25, u"x", u"y", "LxErrorCodeTRELLIB", ""},
        {2065, 28, u"", u"", "LxErrorCodeTRELLIB", ""},
        {2065, -1, u"", u"", "LxErrorCodeTRELLIB", ""},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.message);
        const LxError error = thrownBy([&] {
            TrelCommon::throwLibError(static_cast<unsigned short>(expected.code), expected.source,
                                      expected.argument, expected.detail);
        });
        EXPECT_EQ(error.getErrorCode(), expected.code);
        EXPECT_EQ(error.getErrorCategory(), LxErrorCategory::library);
        EXPECT_EQ(utf8(error.getMessage()), expected.message);
        EXPECT_EQ(utf8(error.getSource()), expected.sourceName);
    }
}

TEST(Error, InputOutputErrorsHaveTheirTexts) {
    // Every case passes the same file name, but only 4099, 4109 and 4110 show it in their message.
    // Code 4105 has no text and gets the general "LxErrorCodeIO".
    struct {
        int code, source;
        const char *message, *sourceName;
    } const cases[] = {
        {4099, 12, "Cannot open file: x.tmp", "TrelCommon::XmlParserImpl::setInput"},
        {4100, 11, "Unexpected end of input stream.", "TrelCommon::XmlParserImpl::pushStream"},
        {4101, 24, "Output stream is not set.", "TrelCommon::XmlSerializerImpl::checkStream"},
        {4102, 26, "Input stream error.", "TrelCommon::LxMemStream"},
        {4103, 19, "Output stream error.", "TrelCommon::XmlSerializerImpl::setOutput"},
        {4105, 10, "LxErrorCodeIO", "TrelCommon::XmlParserImpl::checkStream"},
        {4109, 27, "Cannot remove temporary file: x.tmp", "TrelCommon::LxTempFile"},
        {4110, 27, "Cannot create temporary file: x.tmp", "TrelCommon::LxTempFile"},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.message);
        const LxError error = thrownBy([&] {
            TrelCommon::throwIOError(static_cast<unsigned short>(expected.code), expected.source, u"x.tmp");
        });
        EXPECT_EQ(error.getErrorCode(), expected.code);
        EXPECT_EQ(error.getErrorCategory(), LxErrorCategory::inputOutput);
        EXPECT_EQ(utf8(error.getMessage()), expected.message);
        EXPECT_EQ(utf8(error.getSource()), expected.sourceName);
    }
}

// The throw happens inside the library, the catch here: both must mean the same type.
TEST(Error, ThrowsOnlyWhatIsFatal) {
    // For these codes throwFatalError simply returns, so callers can use it on any error without
    // asking first whether it is fatal.
    for (const int harmless : {0, 7709, 7710}) {
        EXPECT_NO_THROW(LxError(static_cast<unsigned short>(harmless), u"m", u"s").throwFatalError());
    }
    const LxError error = thrownBy([] { LxError(6145, u"m", u"s").throwFatalError(); });
    EXPECT_EQ(error.getErrorCode(), 6145);
    // The constructor was given no category, so it follows from the code: 6145 belongs to XML.
    EXPECT_EQ(error.getErrorCategory(), LxErrorCategory::xml);
    EXPECT_EQ(utf8(error.getMessage()), "m");
    EXPECT_EQ(utf8(error.getSource()), "s");
}

TEST(Error, TakesTextsFromExceptionsAndAppendsLines) {
    // Must be set before the error is made from the exception, because the bytes of what() are
    // converted with this encoding. The three bytes are U+3042 in UTF-8.
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    LxError error(std::runtime_error("\xE3\x81\x82"), u"s");
    EXPECT_EQ(error.getErrorCode(), 2048);
    // An empty text adds nothing, not even a line break. The next one goes on a new line, which
    // gives U+3042, a line break and "b".
    error.appendMessage(u"");
    error.appendMessage(u"b");
    EXPECT_EQ(error.getMessage(), UnicodeString(u"\u3042\nb"));
    LxError empty;
    // Without an earlier message there is no line break in front.
    empty.appendMessage(u"b");
    EXPECT_EQ(empty.getMessage(), UnicodeString(u"b"));

    // The test calls the handler itself. It can't use up the memory, because sanitizers would then end the
    // program instead of calling the handler.
    const std::new_handler handler = std::get_new_handler();
    // Calling a null handler would crash the whole test program, so the test ends here if none is
    // installed.
    ASSERT_NE(handler, nullptr);
    try {
        handler();
        // A handler that returns makes operator new try again, without end if no memory was freed.
        // This one therefore has to throw.
        FAIL() << "the handler returned";
    } catch (const std::bad_alloc& exhausted) {
        // With libstdc++ and libc++, a plain std::bad_alloc says "std::bad_alloc". The other text
        // shows that the handler throws an exception of its own, which code that catches
        // std::bad_alloc still gets.
        EXPECT_STREQ(exhausted.what(), "bad allocation");
        // Running out of memory has its own code, 2049 instead of the 2048 of other exceptions,
        // and a fixed message instead of the text of what().
        EXPECT_EQ(LxError(exhausted, u"s").getErrorCode(), 2049);
        EXPECT_EQ(LxError(exhausted, u"s").getMessage(), UnicodeString(u"Out of memory."));
    }
}
