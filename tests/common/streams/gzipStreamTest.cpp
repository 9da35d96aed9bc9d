/*
 * Tests reading and writing of gzip data against the gzip tool. Reading covers plain files, one or
 * more members, damaged and cut files, each from a path, a seekable stream and a pipe, and
 * contentOf gathers both the bytes and the final state. Writing checks that a flush completes a
 * valid file, that a target path is replaced only at close, and that errors reach the stream's
 * state.
 */
#include "common/streams/LxGzipStream.h"

#include <gtest/gtest.h>

#include <fstream>
#include <iterator>
#include <sstream>

#include "support/faults.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using TrelCommon::LxGzipOStream;
using TrelCommon::LxGzipStream;
using namespace std::string_literals;

namespace {

struct Content {
    std::string bytes;
    bool isBad = false;
    bool operator==(const Content&) const = default;
};

// The test framework prints a differing Content with this operator, so a failure shows sizes and
// not the whole texts.
std::ostream& operator<<(std::ostream& out, const Content& content) {
    return out << content.bytes.size() << " bytes, " << (content.isBad ? "bad" : "good");
}

// Reads blocks of a large, odd size: a long read must not lose the bytes before a damaged place.
Content contentOf(std::istream& in) {
    Content content;
    std::string block(100'001, '\0');
    // The last block is usually short, which makes read fail, but gcount still tells how many
    // bytes came. The loop ends when a read brings nothing.
    while (in.read(block.data(), static_cast<std::streamsize>(block.size())) || in.gcount() > 0) {
        content.bytes.append(block, 0, static_cast<std::size_t>(in.gcount()));
    }
    content.isBad = in.bad();
    return content;
}

std::string longText() {
    std::string text;
    for (int line = 0; line < 60'000; ++line) {
        // The remainders vary enough to give a large packed file. The biggest product, 59,999 *
        // 7919, still fits in an int.
        text += std::to_string(line * 7919 % 104729) + (line % 3 ? " " : "\n");
    }
    return text;
}

std::string gzip(const std::string& text, std::vector<std::string> options = {}) {
    options.insert(options.begin(), {"gzip", "-c"});
    return runTool(options, text).output;
}

// A source that can only be read in order, such as a pipe or a download.
class Pipe : public std::streambuf {
public:
    explicit Pipe(std::string content) : content_(std::move(content)) {}

protected:
    // Offers one byte at a time straight from content_, which must therefore not change. Seeking
    // isn't overridden, so it fails as the base class has it.
    int_type underflow() override {
        if (at_ == content_.size()) {
            return traits_type::eof();
        }
        char* const next = content_.data() + at_++;
        setg(next, next, next + 1);
        return traits_type::to_int_type(*next);
    }

private:
    std::string content_;
    std::size_t at_ = 0;
};

}  // namespace

TEST(GzipStream, ReadsTheSameFromPathStreamAndPipe) {
    const std::string text = longText();
    const std::string packed = gzip(text);
    const std::string second = gzip("second");
    std::string damaged = packed;
    damaged[packed.size() / 2] ^= 0x55;
    std::string wrongSum = packed;
    // The last 8 bytes are the checksum and the length, 4 bytes each, so this changes a byte of
    // the checksum and leaves the packed data intact.
    wrongSum[packed.size() - 6] ^= 1;
    // All optional fields of a header: extra data, name, comment and the header's checksum.
    std::string fields = "\x1F\x8B\x08\x1E"s + std::string(6, '\0') + "\x03\0abcname\0comment\0"s;
    // The header's checksum is the lower half of the CRC-32 of all header bytes before it, with
    // the low byte first.
    const std::string sumOfHeader = runTool({"python3", "-c",
                                             "import sys,zlib; sys.stdout.buffer.write((zlib.crc32(sys.stdin"
                                             ".buffer.read())&65535).to_bytes(2,'little'))"},
                                            fields)
                                        .output;
    // gzip read this text from its standard input, so its header holds no name and is 10 bytes
    // long. The new header takes its place.
    fields += sumOfHeader + second.substr(10);

    // A file without a complete gzip signature is passed on unchanged. Zeros behind the last
    // member are ignored, but the beginning of another header counts as a cut file. Where only the
    // trailer is wrong, the whole text arrives and the stream still turns bad.
    const struct {
        const char* name;
        std::string file;
        std::string text;
        bool isBad;
    } cases[] = {
        {"plain", text, text, false},
        {"one byte", "a", "a", false},
        {"nothing", "", "", false},
        {"looks like gzip", "\x1F\x8B\x07 text", "\x1F\x8B\x07 text", false},
        {"one member", packed, text, false},
        {"two members", packed + second, text + "second", false},
        {"rubbish behind", packed + second + std::string(70'000, '\0'), text + "second", false},
        {"all header fields", fields, "second", false},
        {"wrong checksum", wrongSum, text, true},
        {"cut trailer", packed.substr(0, packed.size() - 1), text, true},
        {"cut second header", second + packed.substr(0, 5), "second", true},
    };
    TemporaryFolder folder;
    for (const auto& [name, file, expected, isBad] : cases) {
        SCOPED_TRACE(name);
        writeFile(folder.file("data"), file);
        LxGzipStream byPath(folder.file("data").c_str());
        EXPECT_TRUE(byPath.is_open());
        EXPECT_EQ(contentOf(byPath), (Content{expected, isBad}));
        std::istringstream source(file);
        // The source stands at its end, so the gzip stream has to go back to the start itself.
        source.seekg(0, std::ios_base::end);
        LxGzipStream byStream(source);
        EXPECT_EQ(contentOf(byStream), (Content{expected, isBad}));
        // A pipe can't go back, so the bytes read to recognise the format must be kept for the
        // reader.
        Pipe pipe(file);
        std::istream unseekable(&pipe);
        LxGzipStream byPipe(unseekable);
        EXPECT_EQ(contentOf(byPipe), (Content{expected, isBad}));
    }
    // How much arrives before the damage isn't exactly known. A third of the text lies well before
    // the middle of the packed file and must be right.
    for (const std::string& file : {damaged, packed.substr(0, packed.size() / 2)}) {
        std::istringstream source(file);
        LxGzipStream in(source);
        const Content content = contentOf(in);
        EXPECT_TRUE(content.isBad);
        EXPECT_GT(content.bytes.size(), text.size() / 3);
        EXPECT_EQ(content.bytes.substr(0, text.size() / 3), text.substr(0, text.size() / 3));
    }
    EXPECT_FALSE(LxGzipStream(folder.file("missing").c_str()).is_open());
    failAtEveryPoint("read gzip", [&](Faults& faults) {
        FaultyInput source(faults, packed + second);
        LxGzipStream in(source);
        const Content content = contentOf(in);
        return content.isBad ? throw std::runtime_error("bad") : content.bytes;
    });
}

TEST(GzipStream, TakesBackTenBytesAcrossBlocks) {
    const std::string text = longText();
    std::istringstream source(gzip(text));
    LxGzipStream in(source);
    // After one more byte the position is 65537, and ten steps back lead to 65527. If a block ends
    // at 65536, the stream must keep the last bytes of the old block for this.
    in.ignore(65536);
    EXPECT_EQ(in.get(), text[65536]);
    for (int count = 0; count < 10; ++count) {
        ASSERT_TRUE(in.unget());
    }
    EXPECT_EQ(in.get(), text[65527]);
}

TEST(GzipStream, WritesWholeFilesAtEachFlush) {
    const std::string text = longText();
    std::ostringstream target;
    {
        LxGzipOStream out(target);
        out << text << std::endl;
        // The endl has flushed the stream, so the target must already be a complete gzip file
        // while the stream is still open.
        EXPECT_EQ(runTool({"gzip", "-dc"}, target.str()).output, text + "\n");
        const std::size_t size = target.str().size();
        out << std::flush;
        EXPECT_EQ(target.str().size(), size) << "a flush without new data must write nothing";
        // Nobody flushes "third"; the destructor has to write it. The members follow one another,
        // and gzip unpacks them as one text.
        out << "second" << std::flush << "third";
    }
    const ToolResult all = runTool({"gzip", "-dc"}, target.str());
    EXPECT_EQ(all.exitCode, 0) << all.errors;
    EXPECT_EQ(all.output, text + "\nsecondthird");

    std::ostringstream empty;
    { LxGzipOStream out(empty); }
    // Without any data a valid file is still written: 10 bytes of header, 2 of empty packed data
    // and 8 of trailer.
    EXPECT_EQ(empty.str().size(), 20U);
    EXPECT_EQ(runTool({"gzip", "-t"}, empty.str()).exitCode, 0);
}

TEST(GzipStream, ReplacesAFileOnlyWhenAllWasWritten) {
    TemporaryFolder folder;
    const std::string path = folder.file("\u6F22.gz");
    writeFile(path, "old");
    LxGzipOStream out(icu::UnicodeString::fromUTF8(path));
    // A flush must not touch the old file. Only a successful close puts the new one in its place.
    out << "new" << std::flush;
    EXPECT_EQ(readFile(path), "old");
    out.close();
    EXPECT_TRUE(out.good());
    EXPECT_EQ(runTool({"zcat", path}).output, "new");
    // After close there is no file to write to, so the stream must fail instead of dropping the
    // text silently.
    out << "too late" << std::flush;
    EXPECT_FALSE(out.good());

    LxGzipOStream full(u"/dev/full");
    full << "text";
    full.close();
    EXPECT_TRUE(full.fail());
    LxGzipOStream missing(icu::UnicodeString::fromUTF8(folder.file("no/folder")));
    missing << "text" << std::flush;
    EXPECT_FALSE(missing.good());

    failAtEveryPoint("write gzip", [&](Faults& faults) {
        FaultyOutput target(faults);
        LxGzipOStream stream(target);
        stream << longText() << std::flush << "second";
        // Closing writes the rest, so the state is checked only afterwards.
        stream.close();
        return stream.good() ? target.bytes() : throw std::runtime_error("failed");
    });
}
