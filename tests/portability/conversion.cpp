#include "conversion.h"

#include <algorithm>
#include <vector>

#include "portability/conversionEngine.h"

Conversion::Conversion(const char* from, const char* to, const ConversionOptions& options,
                       const quillmark::CharsetRegistry* registry) {
    if (registry) {
        setUp = quillmark::initConvert(*registry, context, &options.dest, to);
        setUp = setUp ? setUp : quillmark::changeCharset(*registry, context, &options.source, from);
    } else {
        setUp = cconvInitConvert(&context, &options.dest, to);
        setUp = setUp ? setUp : cconvChgCharset(&context, &options.source, from);
    }
}

std::string Conversion::convert(const std::string& text, std::size_t sourcePiece, std::size_t destSize) {
    std::string result;
    // The destination lies on the heap and has the exact size, so that the sanitizer reports every byte that
    // is written behind its end.
    std::vector<char> dest(destSize);
    context.dest = dest.data();
    context.destUsed = 0;
    context.destCapacity = static_cast<std::int32_t>(destSize);
    const auto takeOut = [&] {
        result.append(dest.data(), static_cast<std::size_t>(context.destUsed));
        context.destUsed = 0;
    };
    std::vector<char> source;
    std::size_t fed = 0;
    do {
        const std::size_t count = std::min(sourcePiece, text.size() - fed);
        source.insert(source.end(), text.begin() + static_cast<std::ptrdiff_t>(fed),
                      text.begin() + static_cast<std::ptrdiff_t>(fed + count));
        source.shrink_to_fit();
        fed += count;
        context.source = source.data();
        context.sourceUsed = 0;
        context.sourceLength = static_cast<std::int32_t>(source.size());
        while ((status = cconvConvert(&context)) == CCONV_DEST_FULL && context.destUsed > 0) {
            takeOut();
        }
        source.erase(source.begin(), source.begin() + context.sourceUsed);
    } while (fed < text.size() && (status == CCONV_DONE || status == CCONV_SOURCE_CUT));
    while (cconvTermConvert(&context) == CCONV_DEST_FULL && context.destUsed > 0) {
        takeOut();
    }
    takeOut();
    return result;
}

void CharsetFolder::addCharset(const std::string& name, const std::string& routine,
                               const std::vector<Set>& sets) {
    std::string entities, elements;
    for (const Set& set : sets) {
        entities += "<!ENTITY s-" + set.name + " SYSTEM \"s-" + set.name + ".xml\"><!ENTITY t-" + set.name +
                    " SYSTEM \"t-" + set.name + ".txt\">";
        elements += "<baseset>&s-" + set.name + ";</baseset>";
        write("s-" + set.name + ".xml",
              "<subseta><name>" + set.name + "</name><lang domain=\"\"/><code bytenum=\"" +
                  std::to_string(set.width) + "\"/>" +
                  (set.pairs.empty() ? "" : "<srtable>&t-" + set.name + ";</srtable>") + "</subseta>");
        if (!set.pairs.empty()) {
            writeFile(file("t-" + set.name + ".txt"), toUtf16File(set.pairs));
        }
    }
    std::string lower = name;
    std::transform(lower.begin(), lower.end(), lower.begin(),
                   [](unsigned char c) { return std::tolower(c); });
    write(lower + ".xml", "<!DOCTYPE charset [" + entities + "]><charset><name>" + name +
                              "</name><rule construle=\"const" + routine + "\" destrule=\"dest" + routine +
                              "\"/>" + elements + "</charset>");
}

void CharsetFolder::write(const std::string& name, const std::string& text) {
    writeFile(file(name), toUtf16File("<?xml version=\"1.0\" encoding=\"UTF-16\"?>\n" + text));
}

std::unique_ptr<quillmark::CharsetRegistry> CharsetFolder::open() const {
    return std::make_unique<quillmark::CharsetRegistry>(folder_.path() + "/");
}

std::string toUtf16File(const std::string& ascii) {
    std::string result = "\xFF\xFE";
    for (char letter : ascii) {
        result += letter;
        result += '\0';
    }
    return result;
}
