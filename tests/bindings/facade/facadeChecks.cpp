// Uses the C++ classes of src/bindings/facade as an application does. Like an application, this program may
// be built with another standard library than QuillMark. Some of the streams that it gives to the classes
// fail on purpose. The argument names a folder with plain.pdf and signer.p12.
#include <cstdlib>
#include <fstream>
#include <iostream>
#include <new>
#include <sstream>
#include <stdexcept>
#include <string>
#include <vector>

#include "bindings/facade/WynModule.h"

using namespace PdfDigSig;

namespace {

// Only the replaced operator new at the end of this program reads this flag. Both of its forms
// fail while the flag is set, so it must be set for as short a time as possible: strings and
// streams need memory too.
bool memoryIsOut = false;
int failures = 0;

// A failed check prints its values and is counted, and the program goes on. main returns the
// count, so 0 means that all checks held.
template <typename Expected, typename Actual>
void expect(const Expected& expected, const Actual& actual, const char* about) {
    if (!(expected == actual)) {
        std::cerr << about << ": " << actual << " instead of " << expected << '\n';
        ++failures;
    }
}

// Asks twice: the call without a buffer gives the number of bytes, the second call fills a string
// of that size.
std::string utf8(const WynWString& text) {
    std::string bytes(text.getUTF8(nullptr, 0), '\0');
    text.getUTF8(bytes.data(), bytes.size());
    return bytes;
}

// A stream buffer that takes or gives `most` bytes, and then throws.
class Breaking : public std::stringbuf {
public:
    Breaking(const std::string& bytes, std::streamsize most) : std::stringbuf(bytes), left_(most) {}

protected:
    // Only blocks are counted. Single characters that go through sputc or sbumpc don't pass these
    // two functions.
    std::streamsize xsputn(const char* data, std::streamsize size) override {
        take(size);
        return std::stringbuf::xsputn(data, size);
    }
    std::streamsize xsgetn(char* data, std::streamsize size) override {
        take(size);
        return std::stringbuf::xsgetn(data, size);
    }

private:
    void take(std::streamsize size) {
        // The size is taken off before any byte moves, so the block that crosses the limit is lost
        // as a whole. With 2000 bytes allowed, a block of 1500 leaves 500, and a following block
        // of 600 leads to -100 and throws. From then on left_ stays negative, and each later block
        // throws too.
        left_ -= size;
        if (left_ < 0) {
            throw std::runtime_error("broken");
        }
    }
    std::streamsize left_;
};

struct Application {
    explicit Application(const std::string& path) : folder(path) {
        std::ifstream file(folder + "/plain.pdf", std::ios::binary);
        plain.assign(std::istreambuf_iterator<char>(file), {});
        const std::string key = folder + "/signer.p12";
        signer.certDefine.filePath.setUTF8(key.data(), key.size());
        signer.certDefine.pkcs12Passwd = u"secret";
        settings.signType = 3;
        settings.sigField.name = u"署名";
    }

    // Signs with the settings and the signer of this object. The checks below expect 0 for
    // success, -199 for an input that can't be read and -190 for an output that can't be written.
    int sign(std::istream& input, std::ostream& output) const {
        return module.addDigSig(input, output, WynOutputInfo(), 0, nullptr, nullptr, &settings, &signer, 0);
    }

    void signAndInspect() const {
        std::stringstream document;
        std::istringstream input(plain);
        std::string word;
        // The loop ends only when an extraction fails, so the stream has its failbit set and
        // stands at its end. The module must cope with both, because the next call still has to
        // sign the whole document.
        while (input >> word) {  // reads the input to its end
        }
        expect(0, sign(input, document), "an input at its end");
        // Without clear, seekg would do nothing on a stream that has failed. Position 9 then makes
        // the module start from a place that is neither the beginning nor the end.
        input.clear();
        input.seekg(9);
        // This file outlives the program: facadeTest.cpp hands it to other tools afterwards.
        std::ofstream file(folder + "/signed.pdf", std::ios::binary);
        expect(0, sign(input, file), "an input in its middle");
        file.close();

        std::istringstream cut(plain.substr(0, plain.size() - 20)), none("none");
        std::ostringstream written;
        // The warning belongs to the latest call, so this has to be asked before the shortened
        // document is signed.
        expect(std::string(), utf8(module.getWarning()), "a whole document");
        expect(0, sign(cut, written), "a document without its end");
        // The text that is compared has 30 characters. Whatever follows it in the warning is not
        // checked.
        expect(std::string("The end of the file is missing"), utf8(module.getWarning()).substr(0, 30),
               "warning");
        expect(-199, sign(none, written), "no document");
        expect(std::string("The file is damaged, or it is no PDF document."), utf8(module.getErrorReason()),
               "reason");

        // The stream that received the first signed document now serves as input, so the checks
        // from here on read what the module itself has written.
        expect(WYN_VERIFY_VALID, module.allVerify(document, WYN_VERIFY_TRUST, nullptr, nullptr), "allVerify");
        expect(WYN_CERT_VALID, module.signatureCertVerify(document, 1, 0, nullptr, nullptr), "certificate");
        WynNamesSet fields;
        expect(1, module.getFieldNames(document, fields, nullptr, nullptr), "getFieldNames");
        expect(1, fields.size(), "fields");
        expect(std::string("署名"), utf8(fields[0]), "field");
        std::ostringstream version;
        // One signature makes one version, and so version 1 must equal the signed document byte
        // for byte.
        expect(0, module.getDocVersionPdf(document, version, 1, nullptr, nullptr), "getDocVersionPdf");
        expect(true, version.str() == document.str(), "the only version is the document");
        // The two numbers come from this check, not from the module: any result other than
        // WYN_VERIFY_NONE is reported as 0. The input is still the plain document.
        expect(-497, module.signatureVerify(input, 1, nullptr, nullptr) == WYN_VERIFY_NONE ? -497 : 0,
               "an unsigned document");
    }

    void meetBrokenStreams() const {
        std::istringstream input(plain);
        std::ostringstream output;
        // Linux lets this device be opened, but each write to it fails as if the disk were full.
        // As an ofstream collects bytes first, the failure may only show when they are flushed.
        std::ofstream full("/dev/full", std::ios::binary);
        expect(-190, sign(input, full), "a full disk");
        expect(false, module.getErrorMessage().empty(), "a message");
        // Writing into the stream that is being read would destroy the document, so the module has
        // to refuse before it changes a byte.
        std::stringstream both(plain);
        expect(-190, sign(both, both), "an output that is the input");
        expect(true, both.str() == plain, "the document as it was");
        // With 0 the first block fails, with 2000 the failure can come after a part was written.
        // Both streams share one buffer, whose allowance is used up after the first call.
        for (std::streamsize most : {0, 2000}) {
            Breaking buffer("", most);
            std::ostream silent(&buffer), throwing(&buffer);
            // An ostream catches what its buffer throws and sets badbit. With this mask it also
            // passes the exception on, and the module must turn that into a code as well.
            throwing.exceptions(std::ios::badbit);
            expect(-190, sign(input, silent), "an output that breaks");
            expect(-190, sign(input, throwing), "an output that throws");
        }

        // The first stream was never opened. The second reads the pipe that facadeTest.cpp fills,
        // where seeking is impossible.
        std::ifstream closed, pipe("/dev/stdin", std::ios::binary);
        Breaking half(plain, 100);
        std::istream broken(&half);
        std::istringstream empty;
        // Pointers, because streams can't be copied and these have different types. The three
        // calls use the same stream in turn, so the later ones also meet the state that the
        // earlier ones left.
        for (std::istream* bad : std::vector<std::istream*>{&closed, &pipe, &broken, &empty}) {
            expect(-199, sign(*bad, output), "an input that can't be read");
            expect(-499, module.getDocVersion(*bad, nullptr, nullptr), "an input that can't be read");
            expect(WYN_VERIFY_ERROR, module.allVerify(*bad, 0, nullptr, nullptr),
                   "an input that can't be read");
        }
        std::ifstream strict;
        // Setting the mask doesn't throw yet, as a new stream has no error bits. The first
        // operation that fails will.
        strict.exceptions(std::ios::failbit | std::ios::badbit);
        expect(-199, sign(strict, output), "a closed file that throws");
        // One check is enough for all the inputs above, since they shared this output.
        expect(std::string(), output.str(), "nothing written");
    }

    void keepModulesApart() const {
        WynModule first;
        expect(-99, first.loadSetting(u""), "an empty path");
        expect(false, first.getErrorMessage().empty(), "the message for an empty path");
        expect(-99, first.loadSetting(u"/nowhere/settings.xml"), "no such settings");
        // The copy is made while the first module holds an error, which must not come along.
        const WynModule second = first;
        expect(true, second.getErrorMessage().empty(), "a copy starts anew");
        // The second module has no message. If the assignment took over its state, the message of
        // the first would be gone.
        first = second;
        expect(false, first.getErrorMessage().empty(), "an assignment changes nothing");
        WynSignInfo info;
        info.reason = u"mine";
        expect(-299, first.getSignInfo(u"nobody", info), "an unknown setting");
        expect(std::string("mine"), utf8(info.reason), "untouched after a failure");
    }

    std::string folder;
    std::string plain;
    WynModule module;
    WynCertInfo signer;
    WynSignInfo settings;
};

void runOutOfMemory() {
    // Memory is out only while the constructor runs. The object must still be usable: its
    // functions return error values and a message instead of crashing.
    memoryIsOut = true;
    const WynModule module;
    memoryIsOut = false;
    std::stringstream stream;
    expect(-999, module.getDocVersion(stream, nullptr, nullptr), "without a module");
    expect(1, static_cast<int>(module.signatureVerify(stream, 1, nullptr, nullptr)), "without a module");
    expect(0x10000u, module.getDefaultCertFlag(true), "without a module");
    expect(std::string("Not initialized."), utf8(module.getErrorMessage()), "without a module");
}

}  // namespace

// Every form uses malloc and free, so that memory from either new fits either delete. The standard
// array forms call these and need no versions of their own.
void* operator new(std::size_t size, const std::nothrow_t&) noexcept {
    return memoryIsOut ? nullptr : std::malloc(size);
}

void* operator new(std::size_t size) {
    void* const memory = operator new(size, std::nothrow);
    if (!memory) {
        throw std::bad_alloc();
    }
    return memory;
}

void operator delete(void* memory) noexcept {
    std::free(memory);
}

void operator delete(void* memory, std::size_t) noexcept {
    std::free(memory);
}

int main(int, char** words) {
    const Application application(words[1]);
    application.signAndInspect();
    application.meetBrokenStreams();
    application.keepModulesApart();
    runOutOfMemory();
    // An application must still be able to throw and catch its own exceptions after it has used
    // the module, even if the two have different standard libraries.
    try {
        throw std::runtime_error("mine");
    } catch (const std::exception& exception) {
        expect(std::string("mine"), exception.what(), "the application's own exceptions");
    }
    return failures;
}
