// Measures our archives, gzip streams, compound files and text detection, each beside a program that does the
// same. Needs unzip, zip, gzip, gsf, uchardet and python3.
#include <cstdio>
#include <cstdlib>
#include <fstream>
#include <memory>
#include <string>

#include "common/office/OleCompFile.h"
#include "common/streams/LxGzipStream.h"
#include "common/uri/LxUri.h"
#include "measure.h"
#include "portability/detection/dtctText.h"
#include "support/temporaryFolder.h"

using namespace TrelCommon;

namespace {

// Makes its inputs with python3, zip, gzip and gsf, then sets each of our readers and writers
// beside a command that does the same job. The measured parts depend on these files, so a failed
// setup command ends the program at once. compare hands both sides to costsInTurn, which runs them
// alternately in forked children and keeps the best run of each. Output goes to /dev/null, so that
// writing to a disk doesn't count.
void run(const std::string& command) {
    if (std::system(command.c_str()) != 0) {
        std::printf("failed: %s\n", command.c_str());
        std::exit(1);
    }
}

template <typename Work>
void compare(const char* what, Work work, const std::string& peer) {
    // The peer runs in a shell below the forked child. wait4 includes descendants that were waited
    // for, so the peer's time counts, with the small cost of starting the shell.
    const auto [ours, theirs] = costsInTurn(
        work, [&] { run(peer); }, 3);
    std::printf("%-24s %6.0f ms %4ld MB; peer %6.0f ms %4ld MB\n", what, ours.milliseconds, ours.megabytes,
                theirs.milliseconds, theirs.megabytes);
}

void copy(std::istream& in) {
    std::ofstream out("/dev/null");
    std::string block(1 << 16, '\0');
    std::size_t total = 0;
    // The last read comes up short and sets the stream to failed, but its bytes still count, hence
    // the test of gcount(). For 100,000,000 bytes, 1,525 full blocks are followed by one of 57,600
    // bytes.
    while (in.read(block.data(), static_cast<std::streamsize>(block.size())) || in.gcount() > 0) {
        out.write(block.data(), in.gcount());
        total += static_cast<std::size_t>(in.gcount());
    }
    if (in.bad() || total != 100'000'000) {
        std::puts("WRONG RESULT");
    }
}

UnicodeString member(const std::string& archive, const char16_t* name) {
    return u"jar:" + LxUri::fromPath(archive).toString() + u"!/" + name;
}

}  // namespace

int main() {
    const TemporaryFolder folder;
    const std::string text = folder.file("text");
    // Makes a text of 100 MB in lines of numbers, a text that fits two encodings, and an archive with 1 GB in
    // 10,000 members.
    run("cd " + folder.path() +
        " && python3 -c \"\n"
        "import random, zipfile\n"
        "random.seed(1)\n"
        "line = lambda: b'%d.%d %d Td (%x) Tj\\n' % (random.randrange(600), random.randrange(9), "
        "random.randrange(800), random.randrange(1 << 31))\n"
        "part = b''.join(line() for i in range(400000))\n"
        "data = (part * 20)[:100000000]\n"
        "open('text', 'wb').write(data)\n"
        "open('tied', 'wb').write('\u6F22\u5B57\u304B\u306A\\n'.encode() * 400000)\n"
        "with zipfile.ZipFile('large.zip', 'w') as z:\n"
        " for i in range(10000): z.writestr('folder/%d' % i, part[i:i + 100000])\n"
        "\" && zip -q text.zip text && gzip -k text && gsf createole text.ole text 2>/dev/null");

    compare(
        "ZIP member of 100 MB",
        [&] {
            // The temporary unique_ptr owns the stream and lives until the end of the statement,
            // so the stream outlasts copy.
            copy(*std::unique_ptr<std::istream>(LxUri(member(folder.file("text.zip"), u"text")).getStream()));
        },
        "unzip -p " + folder.file("text.zip") + " > /dev/null");
    compare(
        "gzip, read",
        [&] {
            LxGzipStream in((text + ".gz").c_str());
            copy(in);
        },
        "gzip -dc " + text + ".gz > /dev/null");
    compare(
        "gzip, written",
        [&] {
            std::ifstream in(text, std::ios_base::binary);
            // Both streams are destroyed inside the lambda, so the cost of finishing the output is
            // measured, too.
            LxGzipOStream out(u"/dev/null");
            out << in.rdbuf();
        },
        "gzip -9c " + text + " > /dev/null");
    compare(
        "compound stream",
        [&] {
            OleCompFile file;
            file.OLEopen(folder.file("text.ole").c_str());
            const OleDirPath path{1, {"text"}};
            const std::unique_ptr<OleStream> stream(file.OLEopenStream(&path));
            // Reads through stream, which came from file. The order of declaration matters,
            // because destruction runs backwards and ends with file.
            LxOleStream in(stream.get(), -1);
            copy(in);
        },
        "gsf cat " + folder.file("text.ole") + " text > /dev/null");
    // Only the time counts here, as the detected encoding is dropped. The file has 400,000 lines
    // of 13 bytes, which makes 5.2 MB.
    compare(
        "text detection", [&] { dtctText(folder.file("tied").c_str()); },
        "uchardet " + folder.file("tied") + " > /dev/null");
    compare(
        "one of 10,000 members",
        [&] {
            const std::unique_ptr<std::istream> in(
                LxUri(member(folder.file("large.zip"), u"folder/5000")).getStream());
            // The member has 100,000 bytes, fewer than the limit of 1,048,576, so this reads it to
            // its end. With so little data, finding the member among 10,000 weighs more.
            in->ignore(1 << 20);
        },
        "unzip -p " + folder.file("large.zip") + " folder/5000 > /dev/null");
}
