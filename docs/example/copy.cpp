// Copies a file or a web address to a path: copy SOURCE TARGET
// The target changes only when all of the source has arrived and been written.
#include <array>
#include <iostream>
#include <memory>
#include <string>

#include "common/uri/LxUri.h"

using TrelCommon::LxUri;

namespace {

// A path is taken exactly as given, whatever characters it has.
LxUri fromArgument(const std::string& argument) {
    const bool isWebAddress = argument.starts_with("http://") || argument.starts_with("https://");
    return isWebAddress ? LxUri(icu::UnicodeString::fromUTF8(argument)) : LxUri::fromPath(argument);
}

int fail(const std::string& text) {
    std::cerr << "copy: " << text << '\n';
    return 1;
}

}  // namespace

int main(int argumentCount, char** arguments) {
    if (argumentCount != 3) {
        std::cerr << "usage: copy SOURCE TARGET\n";
        return 2;
    }
    const std::string sourceName = arguments[1];
    const std::string targetName = arguments[2];

    icu::UnicodeString reason;
    const std::unique_ptr<std::istream> source(fromArgument(sourceName).getStream(nullptr, &reason));
    if (!source) {
        std::string text;
        reason.toUTF8String(text);
        return fail("cannot open " + sourceName + (text.empty() ? "" : ": " + text));
    }
    LxUri targetUri = LxUri::fromPath(targetName);
    std::unique_ptr<std::ostream> target(targetUri.createOStream(targetUri));
    if (!target) {
        return fail("cannot write " + targetName);
    }

    std::array<char, 65536> piece;
    do {
        source->read(piece.data(), piece.size());
        target->write(piece.data(), source->gcount());
    } while (*source && *target);

    if (source->bad()) {
        return fail(sourceName + " broke off before its end");  // the target stays as it was
    }
    if (!targetUri.releaseOStream(target.release())) {
        return fail("cannot write " + targetName);
    }
}
