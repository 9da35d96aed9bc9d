#include "pdfbase/signature/documentSignature.h"

#include <algorithm>
#include <cstring>
#include <istream>
#include <iterator>
#include <utility>

#include "pdfbase/document/documentState.h"
#include "pdfbase/fields/acroform.h"
#include "pdfbase/fields/signatureSearch.h"
#include "pdfbase/io/objectParser.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/signature/digestedStarts.h"
#include "pdfbase/signature/foundParts.h"
#include "pdfbase/signature/signatureContext.h"
#include "pdfbase/signature/signatureHole.h"
#include "pdfbase/syntax/characterClass.h"
#include "platform/decodingCost.h"

namespace PDF_Base {

namespace {

std::optional<SignedContent> kindOf(PDFDocument& document, PDFDictionary& dictionary) {
    constexpr std::pair<std::string_view, SignedContent> kinds[] = {
        {"/adbe.pkcs7.detached", SignedContent::DETACHED},
        {"/ETSI.CAdES.detached", SignedContent::DETACHED},
        {"/adbe.pkcs7.sha1", SignedContent::DIGEST},
        {"/ETSI.RFC3161", SignedContent::TIME_STAMP},
    };
    if (!dictionary.getValueOf("/SubFilter")) {
        return SignedContent::DETACHED;
    }
    const std::string name = nameOf(&dictionary, "/SubFilter", &document).value_or("");
    const auto* const found =
        std::ranges::find(kinds, name, &std::pair<std::string_view, SignedContent>::first);
    return found == std::end(kinds) ? std::nullopt : std::optional(found->second);
}

// The contents belong to the signature alone. An annotation would show them as its text, and so would
// whatever else refers to an object that holds them.
bool keepsContents(PDFDictionary& dictionary) {
    return std::ranges::none_of(dictionary.entries(),
                                [](const auto& entry) { return isReadAs(entry.first, "/Subtype"); }) &&
           !objectAs<PDFIndirect>(dictionary.getValueOf("/Contents"));
}

// Notes also show the /Contents of others: that of the note whose window they are, or of the first of their
// group.
const std::set<unsigned>& shownObjects(PDFDocument& document) {
    auto& known = document.getDocImpl()->source.shownObjects;
    if (known) {
        return *known;
    }
    known.emplace();
    std::vector<PDFSmartPtr<PDFObject>> shown;
    std::set<const PDFDictionary*> taken;
    const auto take = [&](PDFObject* object) {
        const auto* const note = followed<PDFDictionary>(object, &document);
        if (!note || !taken.insert(note).second) {
            return;
        }
        for (const auto& [key, value] : note->entries()) {
            if (isReadAs(key, "/IRT") || isReadAs(key, "/Parent") || isReadAs(key, "/Popup")) {
                shown.push_back(value);
            }
        }
    };
    visitAnnotations(document, [&](PDFPage&, PDFObject* element) {
        take(element);
        while (!shown.empty()) {
            const PDFSmartPtr<PDFObject> next = shown.back();
            shown.pop_back();
            const auto* const reference = objectAs<PDFIndirect>(next.get());
            if (!reference || known->insert(reference->getNumber()).second) {
                take(next.get());
            }
        }
        return true;
    });
    return *known;
}

// Whether an object of the file is as it was when somebody signed up to `end`.
bool isSigned(PDFDocument& document, const IndirectObj& reference, std::int64_t end) {
    const XRefEntries& entries = document.getDocImpl()->source.xrefEntries;
    auto found = entries.find(reference);
    if (found != entries.end() && found->second.kind == XRefEntry::IN_OBJECT_STREAM) {
        found = entries.find(IndirectObj(static_cast<unsigned>(found->second.location), 0));
    }
    return found == entries.end() || found->second.kind != XRefEntry::AT_OFFSET ||
           found->second.location < end;
}

// Whether a value says what another one said when somebody signed up to `end`.
class Comparison {
public:
    // `now` and `then` are the objects that hold the values as the file has them, without one if they are
    // decrypted.
    Comparison(PDFDocument& document, std::int64_t end, std::optional<IndirectObj> now, IndirectObj then)
        : document_(document), end_(end), now_(now), then_(then) {}

    bool areEqual(PDFObject* now, PDFObject* then) {
        if (++compared_ > most || depth_ == deepest) {
            return false;
        }
        ++depth_;
        const bool isSame = areSame(now, then);
        --depth_;
        return isSame;
    }

    int compared() const { return compared_; }

private:
    bool areSame(PDFObject* now, PDFObject* then) {
        if (!isPresent(now) || !isPresent(then)) {
            return !isPresent(now) && !isPresent(then);
        }
        if (auto* const reference = objectAs<PDFIndirect>(now)) {
            const PDFSmartPtr<PDFObject> target(document_.parseIndirectObj(reference, false));
            return isSameObject(now, then) && isSigned(document_, reference->getReference(), end_) &&
                   areEqual(target.get(), target.get());
        }
        if (const auto* const dictionary = objectAs<PDFDictionary>(now)) {
            const auto* const other = objectAs<PDFDictionary>(then);
            return other &&
                   std::ranges::equal(
                       dictionary->entries(), other->entries(), [this](const auto& a, const auto& b) {
                           // What is protected may change: the pages.
                           return (&a == &b || a.first == b.first) &&
                                  (a.first == "/Data" || areEqual(a.second.get(), b.second.get()));
                       });
        }
        if (const auto* const array = objectAs<PDFObjectArray>(now)) {
            const auto* const other = objectAs<PDFObjectArray>(then);
            return other && std::ranges::equal(
                                array->elements, other->elements,
                                [this](const auto& a, const auto& b) { return areEqual(a.get(), b.get()); });
        }
        if (const auto* const text = objectAs<PDFString>(now)) {
            const auto* const other = objectAs<PDFString>(then);
            return other && (text == other || text->bytes() == other->bytes() ||
                             plain(now_, *text) == plain(then_, *other));
        }
        if (const auto* const name = objectAs<PDFName>(now)) {
            const auto* const other = objectAs<PDFName>(then);
            return other && (name == other || name->text() == other->text());
        }
        const auto *const number = numberIn(now), *const other = numberIn(then);
        return now->getType() == then->getType() && (!number || number->getReal() == other->getReal());
    }

    std::string plain(const std::optional<IndirectObj>& holder, const PDFString& text) const {
        const PDFEncrypt& security = document_.getDocImpl()->security;
        const auto decrypted =
            holder && document_.isEncrypted() ? security.decrypt(*holder, text.bytes()) : std::nullopt;
        return decrypted.value_or(std::string(text.bytes()));
    }

    PDFDocument& document_;
    const std::int64_t end_;
    const std::optional<IndirectObj> now_;
    const IndirectObj then_;
    static constexpr int most = 100'000;  // some name every field of a long form
    static constexpr int deepest = 100;
    int compared_ = 0, depth_ = 0;
};

// Of keys and values, by their first characters.
bool arePairs(std::string_view items) {
    for (; items.size() >= 2 && items.front() == '/'; items.remove_prefix(2)) {
    }
    return items.empty();
}

// The hole holds a value, so that the dictionary around it lacks one in the bytes that were signed. Otherwise
// these may have been a sound file of their own, where its keys and values have changed places.
bool isSoundWithoutHole(std::istream& file, const CheckedByteRange& range, std::int64_t start,
                        std::int64_t end) {
    const std::string joined = textAt(file, start, range.length1 - start).value_or("") +
                               textAt(file, range.offset2, end - range.offset2).value_or("");
    ByteCursor cursor{std::string_view(joined)};
    std::vector<std::string> open(1);  // what each dictionary or array holds, by the first characters
    for (std::string token = readToken(cursor); !token.empty(); token = readToken(cursor)) {
        if (token == "(") {
            skipText(cursor);
        } else if (token == "<") {
            cursor.skipBehind(">");
        } else if (token.front() == '/' || isRegular(static_cast<unsigned char>(token.front()))) {
            cursor.skipUntil(
                [](char c) { return !isRegular(static_cast<unsigned char>(c)); });  // a long or odd word
        }
        std::string& items = open.back();
        if (token == ">>" && !arePairs(items)) {
            return false;
        }
        if (token == "R" && items.size() >= 2) {  // one with the two numbers before it
            items.pop_back();
        } else if (token != ">>" && token != "]") {
            items.push_back(token.front());
        } else if (open.size() > 1) {
            open.pop_back();
        }
        if (token == "<<" || token == "[") {
            open.emplace_back();
        }
    }
    return true;
}

// An update may bring another dictionary with the same value, or other objects that the signed one refers to.
// Then it has to tell the same of signer, time and purpose.
bool saysWhatWasSigned(PDFDocument& document, const DocumentSignature& signature) {
    const CheckedByteRange& range = *signature.range;
    std::istream& file = *document.getIstream();
    const auto& objects = partsOf(document, file).objects;
    const auto behind = std::ranges::upper_bound(objects, range.length1, {}, &FoundObject::start);
    const auto holder = std::find_if(std::reverse_iterator(behind), objects.rend(),
                                     [](const FoundObject& object) { return object.head >= 0; });
    if (holder == objects.rend()) {
        return false;
    }
    ByteCursor cursor(file);
    cursor.seek(holder->start);
    const auto object = readFileObject(cursor, &document);
    countParsed(document, 2 * (cursor.position() - holder->start));
    if (isSoundWithoutHole(file, range, holder->start, cursor.position())) {
        return false;
    }
    auto* stated = objectAs<PDFDictionary>(object.get());
    if (stated && !stated->getValueOf("/ByteRange")) {
        stated = objectAs<PDFDictionary>(stated->getValueOf("/V"));
    }
    constexpr const char* said[] = {"/ByteRange", "/ContactInfo", "/Location", "/M",
                                    "/Name",      "/Reason",      "/Reference"};
    Comparison comparison(document, range.end(), signature.reference,
                          IndirectObj(holder->number, holder->generation));
    const bool isSame =
        stated && std::ranges::all_of(said, [&](const char* key) {
            return comparison.areEqual(signature.dictionary->getValueOf(key), stated->getValueOf(key));
        });
    constexpr std::int64_t valueSize = 8;
    countParsed(document, valueSize * comparison.compared());
    return isSame;
}

// Some programs encrypt the zeros of the hole and put the value over their beginning. The key alone decides
// what the others look like, so nobody can hide anything there.
bool isEncryptedPadding(PDFDocument& document, const IndirectObj& own, std::string_view contents,
                        std::size_t start) {
    const PDFEncrypt& security = document.getDocImpl()->security;
    if (security.sourceMethod(own) == ENCRYPT_AES) {  // the value also spoils what it cuts
        constexpr std::size_t block = 16;
        start = (start + block - 1) / block * block;
    }
    const auto plain = security.decrypt(own, contents);
    return plain && start < plain->size() && plain->find_first_not_of('\0', start) == std::string::npos;
}

// People and programs sign what others wrote, in a mail, a letter, a receipt or an archive: whoever quotes a
// contract hasn't signed it. But some put a few lines of their own in front of all their documents, or the
// header of a download. Then nothing else is there: no second paragraph, no data, and nothing behind the end.
bool isQuoted(PDFDocument& document, const CheckedByteRange& range) {
    constexpr std::string_view ofDownload = "content-type: application/pdf";
    constexpr char escape = '\x1B';  // in front of what printers get, and in Japanese
    const auto withoutBlanks = [](std::string text) {
        std::erase_if(text, [](char c) { return c != '\n' && isWhite(c); });
        text.erase(text.find_last_not_of('\n') + 1);
        return text.erase(0, text.find_first_not_of('\n'));
    };
    const std::string& preamble = document.getDocImpl()->source.preamble;
    const std::string before = withoutBlanks(preamble);
    if (before.empty()) {
        return false;
    }
    const char* const header = strcasestr(preamble.c_str(), "content-");
    return (header && strncasecmp(header, ofDownload.data(), ofDownload.size()) != 0) ||
           before.find("\n\n") != std::string::npos ||
           std::ranges::any_of(before, [](unsigned char c) { return c < ' ' && c != '\n' && c != escape; }) ||
           !withoutBlanks(signedEnd(*document.getIstream(), range)).ends_with("%%EOF");
}

// Each signature covers most of the file, and a small one has room for thousands. Of what honest ones cover,
// nearly all was read for those before them.
bool mayJudge(PDFDocument& document, std::int64_t bytesToRead) {
    constexpr std::int64_t always = std::int64_t{1} << 29, mostTimes = 64, object = 8;
    std::int64_t& read = document.getDocImpl()->source.judgedBytes;
    const FoundParts& parts = partsOf(document, *document.getIstream());
    read += bytesToRead + object * std::ssize(parts.objects) + object * std::ssize(parts.ranges);
    return read <= std::max(always, mostTimes * lengthOf(*document.getIstream()));
}

// Thousands of fields may name the same signature, and thousands of signatures the same text of megabytes.
// Those that people write never count, however often somebody reads them.
bool mayDescribe(PDFDocument& document, const PDFDictionary& dictionary) {
    constexpr std::int64_t always = std::int64_t{1} << 26, mostTimes = 4, element = 64, usual = 4096;
    std::int64_t& described = document.getDocImpl()->source.describedBytes;
    const std::int64_t most = std::max(always, mostTimes * lengthOf(*document.getIstream()));
    std::int64_t size = element * dictionary.size();
    for (const auto& [key, value] : dictionary.entries()) {
        if (size > usual && described > most) {
            break;
        }
        PDFObject* const object = key == "/Contents" ? nullptr : followed(value.get(), &document);
        const auto* const text = objectAs<PDFString>(object);
        const auto* const name = objectAs<PDFName>(object);
        const auto* const list = objectAs<PDFObjectArray>(object);
        size += text   ? std::ssize(text->bytes())
                : name ? std::ssize(name->text())
                : list ? element * std::ssize(list->elements)
                       : 0;
    }
    described += size > usual ? size : 0;
    return size <= usual || described <= most;
}

// In compressed objects a few kilobytes can hold thousands of signatures, or millions of their elements. A
// real signature stands in the file with two digits a byte, and costs less than that.
bool mayDecode(PDFDocument& document, std::string_view contents) {
    constexpr std::int64_t always = 1'000'000, mostTimes = 4;
    std::int64_t& decoded = document.getDocImpl()->source.decodingCost;
    const std::int64_t cost = quillmark::decodingCost(contents);
    const bool isAllowed = quillmark::mayDecode(contents) &&
                           decoded + cost <= std::max(always, mostTimes * lengthOf(*document.getIstream()));
    decoded += isAllowed ? cost : 0;
    return isAllowed;
}

}  // namespace

std::shared_ptr<const DocumentSignature> DocumentSignature::read(PDFDocument& document,
                                                                 PDFDictionary& dictionary,
                                                                 PDFObject* value) {
    if (!mayDescribe(document, dictionary)) {
        return nullptr;
    }
    auto& known = document.getDocImpl()->source.signatures;
    if (const auto found = known.find(&dictionary); found != known.end()) {
        return found->second;
    }
    auto contents = storedContents(document, dictionary);
    if (!contents) {
        return nullptr;
    }
    const auto read = std::make_shared<DocumentSignature>();
    DocumentSignature& signature = *read;
    signature.dictionary = &dictionary;
    if (const auto* const reference = objectAs<PDFIndirect>(value)) {
        signature.reference = reference->getReference();
    }
    signature.contents = std::move(*contents);
    signature.kind = kindOf(document, dictionary);
    if (keepsContents(dictionary)) {
        signature.range = checkedByteRange(document, dictionary, signature.contents);
    }
    if (mayDecode(document, signature.contents)) {
        signature.data = SignedData::read(signature.contents, [&](std::size_t start) {
            const auto* const place = objectAs<PDFIndirect>(value);
            return place && document.isEncrypted() &&
                   isEncryptedPadding(document, place->getReference(), signature.contents, start);
        });
    } else if (signature.range) {
        signature.kind.reset();
    }
    auto& checkingTime = document.getDocImpl()->source.checkingTime;
    if (!checkingTime) {
        constexpr std::chrono::seconds enough(5);  // for 10,000 signatures
        checkingTime = std::make_shared<quillmark::TimeAllowance>(CLOCK_THREAD_CPUTIME_ID, enough);
    }
    if (signature.data) {
        const bool isToken = signature.kind == SignedContent::TIME_STAMP;
        const std::string token = isToken ? signature.data->encoding() : signature.data->timeStampToken();
        signature.timeStampToken.assign(token.begin(), token.end());
        signature.timeStamp = isToken ? nullptr : SignedData::read(token);
    }
    for (SignedData* const data : {signature.data.get(), signature.timeStamp.get()}) {
        if (data) {
            data->countTimeOn(checkingTime);
        }
    }
    known.emplace(&dictionary, read);
    return read;
}

std::shared_ptr<const DocumentSignature> DocumentSignature::read(const PDFAcroform& field,
                                                                 PDFDictionary& dictionary) {
    PDFObject* const above = field.above_.value.get();
    return read(*field.document_, dictionary, above ? above : field.dictionary_->getValueOf("/V"));
}

bool DocumentSignature::isInPlace(PDFDocument& document) const {
    return range && !isQuoted(document, *range) && !isReadAsContent(document, *range) &&
           saysWhatWasSigned(document, *this) &&
           !(reference && shownObjects(document).contains(reference->number));
}

bool DocumentSignature::isLast(PDFDocument& document) const {
    std::istream& file = *document.getIstream();
    return range && coversWholeInput(file, *range) &&
           (range->end() == lengthOf(file) || hasPlainReferences(document));
}

SignatureVerdict DocumentSignature::judge(PDFDocument& document) const {
    if (!verdict_) {
        verdict_ = findVerdict(document);
    }
    return *verdict_;
}

SignatureVerdict DocumentSignature::findVerdict(PDFDocument& document) const {
    if (!kind) {
        return SignatureVerdict::NOT_JUDGED;
    }
    if (!range || !data) {
        return SignatureVerdict::INVALID;
    }
    auto& starts = document.getDocImpl()->source.digestedStarts;
    if (!starts) {
        starts = std::make_shared<DigestedStarts>();
    }
    const EVP_MD* const algorithm = *kind == SignedContent::DETACHED ? data->wantedDigest() : nullptr;
    if (!mayJudge(document,
                  algorithm ? starts->newBytesOf(*range, *algorithm) : range->length1 + range->length2)) {
        return SignatureVerdict::NOT_JUDGED;
    }
    if (!isInPlace(document)) {
        return SignatureVerdict::INVALID;
    }
    std::istream& file = *document.getIstream();
    const auto digest = algorithm ? starts->digest(file, *range, *algorithm) : nullptr;
    if (digest) {
        data->useDigest(*digest);
    }
    return data->judge(*kind, [&](const TakeBlock& take) { return readSignedBytes(file, *range, take); });
}

namespace {

// `judge(PDFDocument&, const DocumentSignature&)` about the signature in the object that begins there.
template <typename Judge>
bool judgeAt(std::istream& file, std::int64_t position, bool isNew, Judge&& judge) {
    PDFDocument document;
    document.acceptLaterVersions();
    document.setLoadOption(0);
    try {
        file.clear();
        file.seekg(0);
        if (foundNoDocument(document.getDocImpl()->load(file))) {
            return false;
        }
        const auto found =
            std::ranges::find_if(document.getDocImpl()->source.xrefEntries, [position](const auto& entry) {
                return entry.second.kind == XRefEntry::AT_OFFSET && entry.second.location == position;
            });
        if (found == document.getDocImpl()->source.xrefEntries.end()) {
            return false;
        }
        if (isNew) {  // nothing refers to it
            document.getDocImpl()->source.shownObjects.emplace();
        }
        PDFIndirect reference(found->first);
        const PDFSmartPtr<PDFDictionary> dictionary(document.parseIndirectObj(&reference, false));
        const auto signature =
            dictionary ? DocumentSignature::read(document, *dictionary, &reference) : nullptr;
        return signature && signature->range && judge(document, *signature);
    } catch (const std::bad_alloc&) {  // says nothing about the signature
        throw;
    } catch (const std::exception&) {
    }
    return false;
}

}  // namespace

bool isValidSignatureAt(std::istream& file, std::int64_t position, const SignedRange* digested) {
    return judgeAt(file, position, digested, [&](PDFDocument& document, const DocumentSignature& signature) {
        const CheckedByteRange& range = *signature.range;
        if (signature.data && digested && digested->digest && range.length1 == digested->range.length1 &&
            range.offset2 == digested->range.offset2 && range.length2 == digested->range.length2) {
            signature.data->useDigest(*digested->digest);
            document.getDocImpl()->source.parts = digested->parts;
        }
        return signature.judge(document) == SignatureVerdict::VALID && !hasDoubtfulContents(document);
    });
}

bool canBeSignedAt(std::istream& file, std::int64_t position) {
    return judgeAt(file, position, true, [](PDFDocument& document, const DocumentSignature& signature) {
        return signature.isInPlace(document) && !hasDoubtfulContents(document);
    });
}

}  // namespace PDF_Base
