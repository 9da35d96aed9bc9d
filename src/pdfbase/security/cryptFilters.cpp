/*
 * Finds out which cipher, if any, applies to each string and stream of an encrypted document.
 * readNamedFilters() first turns the /CF dictionary into a map from filter names to methods, then
 * resolves the default filters for streams and strings against this map. CryptFilters::methodFor()
 * later answers for one object at a time, and lets a stream's own /Crypt filter override the
 * default. One unknown method under /CF makes the whole reading fail, whereas an undefined filter
 * chosen by a stream only leaves that stream as it is.
 */
#include "pdfbase/security/cryptFilters.h"

#include "pdfbase/object/entries.h"

namespace PDF_Base {
namespace {

const std::string identity = "/Identity";

bool isName(PDFObject* object, const char* text) {
    const auto* name = followed<PDFName>(object);
    return name && name->text() == text;
}

// The crypt filter that a stream chose for itself, if it has one.
std::optional<std::string> ownFilter(const PDFDictionary& stream) {
    PDFObject* const filter = followed(stream.getValueOf("/Filter"));
    PDFObject* parameters = followed(stream.getValueOf("/DecodeParms"));
    if (auto* filters = objectAs<PDFObjectArray>(filter)) {
        std::size_t index = 0;
        while (index < filters->elements.size() && !isName(filters->elements[index].get(), "/Crypt")) {
            ++index;
        }
        if (index == filters->elements.size()) {
            return std::nullopt;
        }
        // An array of parameters runs parallel to the filters. With /Filter [/FlateDecode /Crypt]
        // and /DecodeParms [null << /Name /StdCF >>], `index` is 1 and the result is "/StdCF". An
        // array that is too short counts as no parameters.
        if (auto* all = objectAs<PDFObjectArray>(parameters)) {
            parameters = index < all->elements.size() ? followed(all->elements[index].get()) : nullptr;
        }
    } else if (!isName(filter, "/Crypt")) {
        return std::nullopt;
    } else if (auto* all = objectAs<PDFObjectArray>(parameters)) {
        parameters = all->elements.empty() ? nullptr : followed(all->elements.front().get());
    }
    const auto* dictionary = objectAs<PDFDictionary>(parameters);
    const auto* name = dictionary ? followed<PDFName>(dictionary->getValueOf("/Name")) : nullptr;
    // A /Crypt filter without a /Name means /Identity. That differs from no value, which leaves
    // the stream with the document's default.
    return name ? name->text() : identity;
}

std::optional<B_EncryptType> methodNamed(const std::string& name) {
    if (name == "/V2") {
        return ENCRYPT_RC4;
    }
    if (name == "/AESV2") {
        return ENCRYPT_AES;
    }
    // A filter without /CFM gives an empty name here and doesn't encrypt.
    if (name.empty() || name == "/None") {
        return ENCRYPT_NONE;
    }
    return std::nullopt;
}

}  // namespace

std::string nameIn(const PDFDictionary& dictionary, const char* key) {
    const auto* name = objectAs<PDFName>(dictionary.getValueOf(key));
    return name ? name->text() : std::string();
}

B_EncryptType CryptFilters::methodFor(const IndirectObj& object, const PDFDictionary* stream) const {
    if (!stream) {
        // Only the object number counts. With `encryptObject` 12 0, the strings of object 12 stay
        // plain; with 0 0, no object is exempt.
        return encryptObject.number != 0 && object.number == encryptObject.number ? ENCRYPT_NONE : strings;
    }
    const std::string type = nameIn(*stream, "/Type");
    // A cross-reference stream must be readable before the key is known, so this test comes before
    // the others.
    if (type == "/XRef") {
        return ENCRYPT_NONE;
    }
    if (!named) {
        return streams;
    }
    // Tested before the stream's own filter, which therefore can't turn the encryption of metadata
    // back on.
    if (type == "/Metadata" && !encryptMetadata) {
        return ENCRYPT_NONE;
    }
    if (const auto filter = ownFilter(*stream)) {
        const auto found = methods.find(*filter);
        // The filter /Identity means that the data aren't encrypted. Data with any other filter that the
        // document doesn't define stay as they are, too: nobody can decrypt them.
        return found == methods.end() ? ENCRYPT_NONE : found->second;
    }
    return streams;
}

std::optional<NamedFilters> readNamedFilters(const PDFDictionary& encrypt) {
    NamedFilters result;
    const auto* filters = objectAs<PDFDictionary>(encrypt.getValueOf("/CF"));
    if (filters) {
        for (const auto& [name, value] : filters->entries()) {
            if (const auto* filter = objectAs<PDFDictionary>(value.get())) {
                const auto method = methodNamed(nameIn(*filter, "/CFM"));
                if (!method) {
                    return std::nullopt;
                }
                result.methods[name] = *method;
            }
        }
    }

    // When the dictionary names no filter, a filter with a usual name counts. Without such a filter, RC4 is
    // used.
    const auto chosen = [&](const char* key) {
        const std::string name = nameIn(encrypt, key);
        if (!name.empty()) {
            return name;
        }
        for (const char* usual : {"/StdCF", "/DefaultCryptFilter"}) {
            if (result.methods.contains(usual)) {
                return std::string(usual);
            }
        }
        return std::string();
    };
    const auto take = [&](const std::string& name, B_EncryptType& method) {
        // Without a usable name, the RC4 default of NamedFilters stays.
        if (name.empty()) {
            return true;
        }
        const auto found = result.methods.find(name);
        // /Identity is valid without an entry under /CF.
        if (name != identity && found == result.methods.end()) {
            return false;
        }
        method = name == identity ? ENCRYPT_NONE : found->second;
        return true;
    };
    const std::string streamName = chosen("/StmF");
    if (!take(streamName, result.streams) || !take(chosen("/StrF"), result.strings)) {
        return std::nullopt;
    }
    const auto attachments = result.methods.find(nameIn(encrypt, "/EFF"));
    // Example: /StmF is /Identity, and /EFF is /StdCF with /AESV2. Then `streams` is ENCRYPT_NONE,
    // and "/StdCF" becomes the attachment filter.
    if (result.streams == ENCRYPT_NONE && attachments != result.methods.end() &&
        attachments->second != ENCRYPT_NONE) {
        result.attachmentFilter = attachments->first;
    }
    // When only attachments are encrypted, the streams' filter is /Identity, which has no dictionary. Then
    // the recipients stand in a filter with a usual name.
    for (const std::string& name : {streamName, std::string("/StdCF"), std::string("/DefaultCryptFilter")}) {
        // The first hit wins, so the filter of /StmF goes before the usual names.
        if (filters && !result.streamFilter) {
            result.streamFilter = objectAs<PDFDictionary>(filters->getValueOf(name));
        }
    }
    return result;
}

}  // namespace PDF_Base
