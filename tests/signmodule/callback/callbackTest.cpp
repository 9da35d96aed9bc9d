/*
 * Tests the classes that let a caller give input and take output through LxNNStreamIO callbacks.
 * Bytes plays that caller in memory: its fields make it hand out small pieces, report an odd end,
 * refuse a block or throw. The CallbackStream tests put LxNNStream on top of it and look at
 * buffering and failures. The Callbacks tests pass it to the client, certificate and module
 * classes, and compare the returned code with what reached the target.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <algorithm>
#include <stdexcept>
#include <vector>

#include "signmodule/callback/LxNNStream.h"
#include "signmodule/callback/WynCertDefineLxNN.h"
#include "signmodule/callback/WynClientXmlLxNN.h"
#include "signmodule/callback/WynModuleLxNN.h"
#include "support/pdfBuilder.h"

using namespace PdfDigSigSub;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// Reading gives `data` in pieces. Writing adds to `data` as long as `accepts` is true.
class Bytes final : public LxNNStreamIO {
public:
    explicit Bytes(std::string bytes = {}, int pieceSize = 8192) : data(std::move(bytes)), piece(pieceSize) {}
    virtual ~Bytes() = default;

    bool isReadable() override { return true; }
    bool isWritable() override { return true; }
    int read(char* buffer, int size) override {
        // Checked before the copy, so a piece that starts before breaksAt may still run beyond it.
        // The default npos is never reached.
        if (position >= breaksAt) {
            throw std::runtime_error("the line is dead");
        }
        const std::size_t count =
            data.copy(buffer, static_cast<std::size_t>(std::min(size, piece)), position);
        position += count;
        return count > 0 ? static_cast<int>(count) : atEnd;
    }
    int write(const char* bytes, int size) override {
        // Noted before the block can be refused, so `writes` also lists blocks that never got into
        // `data`.
        writes.push_back(size);
        if (throws) {
            // An int isn't a std::exception, so a handler for that class alone would miss it.
            throw 5;
        }
        if (!accepts) {
            return 0;
        }
        data.append(bytes, static_cast<std::size_t>(size));
        return size;
    }

    std::string data;
    std::size_t position = 0;
    int piece;
    int atEnd = -1;
    std::size_t breaksAt = std::string::npos;
    bool accepts = true;
    bool throws = false;
    std::vector<int> writes;
};

// The growing numbers differ from place to place, so a block that is lost, doubled or swapped
// shows in a comparison.
std::string numbers(std::size_t size) {
    std::string result;
    for (int number = 0; result.size() < size; ++number) {
        result += std::to_string(number) + ' ';
    }
    return result.substr(0, size);
}

}  // namespace

TEST(CallbackStream, WritesInBlocks) {
    // `during` is what has arrived after the flush, `all` what has arrived once the stream is
    // gone. A block goes out when 8202 bytes are there, and a flush doesn't send a smaller one:
    // 20000 bytes make 8202 + 8202, and the destructor sends the remaining 3596.
    const struct {
        std::size_t size;
        std::vector<int> during, all;
    } cases[] = {
        {10, {}, {10}},
        {8201, {}, {8201}},
        {8202, {8202}, {8202}},
        {20000, {8202, 8202}, {8202, 8202, 3596}},
    };
    for (const auto& expected : cases) {
        Bytes target;
        {
            LxNNStream stream(&target);
            stream << numbers(expected.size) << std::flush;
            EXPECT_EQ(stream.tellp(), std::streampos(static_cast<std::streamoff>(expected.size)));
            EXPECT_EQ(target.writes, expected.during);
        }
        EXPECT_EQ(target.writes, expected.all);
        EXPECT_EQ(target.data, numbers(expected.size));
    }
}

TEST(CallbackStream, TellsFailuresAndStaysInItsBlock) {
    Bytes target;
    LxNNStream stream(&target);
    EXPECT_TRUE(stream.finish());
    stream << 'x';
    EXPECT_TRUE(stream.finish());
    target.accepts = false;
    stream << 'x';
    EXPECT_FALSE(stream.finish());
    // An application may go on writing after a failure. The stream must then not write beyond its buffer.
    const std::string rest = numbers(10000);
    stream << rest;
    EXPECT_TRUE(stream.bad());
    // Going to the buffer directly passes by the stream's own bad state, which would stop
    // operator<< before it got there.
    for (char character : rest) {
        EXPECT_EQ(stream.rdbuf()->sputc(character), std::char_traits<char>::eof());
    }
    stream.rdbuf()->sputn(rest.data(), static_cast<std::streamsize>(rest.size()));
    EXPECT_EQ(*std::max_element(target.writes.begin(), target.writes.end()), 8202);
    target.accepts = true;
    EXPECT_FALSE(stream.finish()) << "something was lost before";
}

TEST(CallbackStream, ReadsAndPutsBack) {
    const std::string content = numbers(30000);
    for (int piece : {1, 100, 8192}) {
        Bytes source(content, piece);
        LxNNStream stream(&source);
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(stream), {}), content);
    }
    Bytes source(content, 100);
    LxNNStream stream(&source);
    std::string read(101, '\0');
    stream.read(read.data(), 101);
    // The pieces have 100 bytes, so byte 101 comes from the second one. Eleven steps back lead to
    // 101 - 11 = 90, across the border between the pieces.
    for (int count = 0; count < 11; ++count) {
        EXPECT_TRUE(stream.unget());
    }
    EXPECT_EQ(stream.get(), content[90]);

    // Without data, 0 and 8193 are odd answers too: 8193 claims bytes that nobody has put into the
    // buffer.
    for (int atEnd : {-1, 0, 8193}) {
        Bytes empty;
        empty.atEnd = atEnd;
        LxNNStream nothing(&empty);
        EXPECT_EQ(nothing.get(), std::char_traits<char>::eof());
    }
}

TEST(Callbacks, CarryBrowserMessages) {
    const std::string request =
        "<QmWynClientRequest type='WYNC_DATA_SEND' sid='山'><data>3031</data></QmWynClientRequest>";
    WynClientXmlLxNN client;
    Bytes input(request, 7);
    Bytes payload;
    EXPECT_EQ(client.parseRequest(&input, &payload), 1);
    EXPECT_EQ(payload.data, "01");
    EXPECT_TRUE(client.getSessionId() == u"山");
    payload.accepts = false;
    EXPECT_EQ(client.parseRequest2(request.data(), static_cast<int>(request.size()), &payload), -696);

    Bytes target("\x01\x02", 1);
    Bytes reply;
    const WynWString text = client.createCertResponse(&target, &reply);
    EXPECT_THAT(reply.data, testing::HasSubstr("<hash>0102</hash>"));
    // Characters and bytes are equal in number as long as the reply is plain ASCII.
    EXPECT_EQ(text.size(), reply.data.size());
    reply.accepts = false;
    const WynWString failure = client.createErrorResponse(WYN_ERROR_OUTPUT_DATA);
    EXPECT_TRUE(client.createSignResponse(u"x", &reply) == failure);
    reply.throws = true;
    EXPECT_TRUE(client.createSignResponse(u"x", &reply) == failure);

    WynCertDefineLxNN define;
    Bytes certificate("\x0A\xFF");
    EXPECT_EQ(define.setX509Data(&certificate), WYN_SUCCESS);
    EXPECT_TRUE(define.x509Data == u"0AFF");
    // This source gives the byte 0B and then throws. The value from the successful call before has
    // to stay.
    certificate = Bytes("\x0B\xFF", 1);
    certificate.breaksAt = 1;
    EXPECT_EQ(define.setX509Data(&certificate), -491);
    EXPECT_TRUE(define.x509Data == u"0AFF");
    define.setX509Data2(nullptr, 5);
    EXPECT_TRUE(define.x509Data.empty());
}

TEST(Callbacks, FailWhenTheInputBreaksOff) {
    // Before the input breaks off, either nothing or a whole document has arrived.
    const std::string whole = PdfBuilder::withPages(1).build();
    const std::string longer = whole + std::string(20000, '\n') + PdfBuilder::withPages(1).update(whole);
    for (std::size_t position : {std::size_t(0), whole.size(), longer.size()}) {
        SCOPED_TRACE(position);
        const WynModuleLxNN module;
        const auto expect = [&](int expected, auto operation) {
            // Pieces as long as the first document let a read end exactly at its end, where the
            // second case breaks off.
            Bytes input(longer, static_cast<int>(whole.size()));
            input.breaksAt = position;
            EXPECT_EQ(operation(input), expected);
            EXPECT_FALSE(module.getErrorMessage().empty());
        };
        Bytes output;
        const WynSignInfo sign;
        expect(-199, [&](Bytes& input) {
            return module.addDigSig(&input, &output, WynOutputInfo(), 0, nullptr, nullptr, nullptr, nullptr,
                                    0);
        });
        expect(-199,
               [&](Bytes& input) { return module.addTimeStamp(&input, &output, sign, nullptr, nullptr); });
        expect(-499, [&](Bytes& input) { return module.getDocVersion(&input, nullptr, nullptr); });
        expect(-499,
               [&](Bytes& input) { return module.getDocVersionPdf(&input, &output, 1, nullptr, nullptr); });
        // allVerify() tells the failure by 1, not by a negative code like the calls above.
        expect(1, [&](Bytes& input) { return module.allVerify(&input, 0, nullptr, nullptr); });
        EXPECT_EQ(output.data, "");
    }
}
