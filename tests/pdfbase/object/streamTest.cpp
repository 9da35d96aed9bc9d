/*
 * Checks the content of PDF streams: reading it from a file stream, editing it, and loading it
 * late from a ContentSource. The stated length and the bytes really present can differ, and the
 * tests compare getLength with the content after each step. Edits also have to reach the /Length
 * entry and the modified flags. Deferred content is fetched through read calls, which TextSource
 * counts, limits in size and lets run short.
 */
#include "pdfbase/object/stream.h"

#include <gtest/gtest.h>

#include <sstream>

using namespace PDF_Base;

namespace {

std::string contentOf(const PDFStream& stream) {
    const auto bytes = stream.bytes();
    return std::string(bytes.begin(), bytes.end());
}

// A source that may hold less than the length that it states. It gives at most 1000 bytes at a time.
struct TextSource : ContentSource {
    TextSource(std::string held, std::int64_t length) : text(std::move(held)), stated(length) {}
    std::int64_t length() const override { return stated; }
    std::int64_t read(std::int64_t position, char* to, std::int64_t count) override {
        ++reads;
        // At the end of the text copy gives 0, which tells the reader that nothing is left. A
        // position beyond the end would throw.
        return static_cast<std::int64_t>(
            text.copy(to, static_cast<std::size_t>(std::min<std::int64_t>(count, 1000)),
                      static_cast<std::size_t>(position)));
    }
    std::string text;
    std::int64_t stated;
    int reads = 0;
};

}  // namespace

TEST(Stream, ReadsWhatFollowsTheKeyword) {
    // Just one line break after the keyword is skipped, be it CR LF, LF or CR, so "\r\r\n" with
    // length 2 keeps "\r\n". A blank in its place makes the read fail. A length that is too large
    // is cut to the input and a negative one gives no content.
    const struct {
        std::string source;
        int length;
        bool found;
        std::string content;
    } cases[] = {
        {"\r\nabcdef", 3, true, "abc"},     {"\nabc", 3, true, "abc"}, {"\rAbc", 3, true, "Abc"},
        {"\r\r\n", 2, true, "\r\n"},        {" \nabc", 3, false, ""},  {"", 3, false, ""},
        {"\nabc", 2000000000, true, "abc"}, {"\nabc", -1, true, ""},
    };
    for (const auto& [source, length, found, content] : cases) {
        SCOPED_TRACE(source);
        std::istringstream input(source);
        PDFStream stream;
        stream.setLength(length);
        EXPECT_EQ(stream.readStream(&input), found);
        EXPECT_EQ(contentOf(stream), content);
        // A successful read corrects the length to the bytes found, while a failed one leaves it
        // as stated.
        EXPECT_EQ(stream.getLength(), found ? static_cast<std::int64_t>(content.size()) : length);
    }
    std::istringstream input("0123456789");
    // The last two arguments are a start and an end that isn't included: 2 to 5 gives the bytes 2,
    // 3 and 4.
    EXPECT_EQ(contentOf(PDFStream(nullptr, input, 2, 5)), "234");
    EXPECT_EQ(contentOf(PDFStream(nullptr, input, 8, 2000000000)), "89");
    EXPECT_EQ(PDFStream(nullptr, input, 5, 5).getLength(), 0);
}

TEST(Stream, EditsMarkAndSetTheLength) {
    const auto parameters = makeObject<PDFDictionary>();
    PDFStream stream(parameters.get());
    stream.setContent("hello", 5);
    EXPECT_TRUE(stream.isModified());
    EXPECT_EQ(numberIn(parameters->getValueOf("/Length"))->getInt(), 5);
    // The new content points into the old, so it must be copied before the old buffer is freed or
    // overwritten.
    stream.setContent(stream.getContent() + 1, 3);
    EXPECT_EQ(contentOf(stream), "ell");

    stream.setLength(1000);  // the content still has 3 bytes
    EXPECT_EQ(stream.getLength(), 1000);
    EXPECT_EQ(contentOf(stream), "ell");
    std::ostringstream output;
    EXPECT_EQ(stream.copyContentTo(output), 3);
    EXPECT_EQ(contentOf(*objectAs<PDFStream>(stream.clone(true).get())), "ell");

    stream.erase();
    stream.setLength(4);
    // With no content left to remove, erase keeps the length that was set.
    stream.erase();
    EXPECT_EQ(stream.getLength(), 4);
    stream.resize(2);
    EXPECT_EQ(contentOf(stream), std::string(2, '\0'));

    // Both flags are cleared because hasChanges also looks at the parameters, which the edit below
    // changes.
    stream.setModified(false);
    parameters->setModified(false);
    EXPECT_FALSE(stream.hasChanges());
    stream.getParam()->setValue("/A", true);
    EXPECT_TRUE(stream.hasChanges());
}

TEST(Stream, DeferredContentIsReadOnDemand) {
    const std::string text(200000, 'x');
    const auto source = std::make_shared<TextSource>(text, text.size());
    PDFStream stream(nullptr, source);
    EXPECT_EQ(stream.getLength(), 200000);
    EXPECT_EQ(source->reads, 0);

    std::ostringstream output;
    // At 1000 bytes per read this takes at least 200 reads. The bytes are passed on and not kept,
    // so the stream stays deferred.
    EXPECT_EQ(stream.copyContentTo(output), 200000);
    EXPECT_EQ(output.str(), text);
    EXPECT_TRUE(stream.isDeferred());

    stream.setIsDecodedStream(true);
    const PDFSmartPtr<PDFStream> copy(stream.clone(true).get());
    EXPECT_TRUE(copy->isDecodedStream());
    EXPECT_EQ(contentOf(*copy), text);
    // The deep clone had to load the content of the original. Loading isn't an edit, so nothing is
    // marked.
    EXPECT_FALSE(stream.isDeferred());
    EXPECT_FALSE(stream.isModified());

    // This source holds less than it states. The length of the stream has to be that of the real content.
    PDFStream cut(nullptr, std::make_shared<TextSource>("abc", 10));
    std::ostringstream rest;
    EXPECT_EQ(cut.copyContentTo(rest), 3);
    EXPECT_EQ(contentOf(cut), "abc");
    EXPECT_EQ(cut.getLength(), 3);
    // Nothing counts as copied once the output has failed.
    rest.setstate(std::ios::badbit);
    EXPECT_EQ(cut.copyContentTo(rest), 0);
}
