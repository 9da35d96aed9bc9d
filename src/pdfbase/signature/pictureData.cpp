/*
 * Finds out whether the pictures within contents have all their data or whether a reader would go
 * on into the bytes behind. endOfPictures() tries one "BI" after the other while the budget lasts:
 * readPicture() collects the entries up to "ID", and endOfData() follows the data by the first
 * filter, or by the computed size where there is none. They share one cursor, so readPicture() has
 * to leave it right behind "ID". lacksPictureData() does this for plain contents, hasOpenPicture()
 * for Flate data, which it unpacks first.
 */
#include "pdfbase/signature/pictureData.h"

#include <algorithm>
#include <array>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

#include "pdfbase/io/objectParser.h"
#include "pdfbase/io/unpackingBudget.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/scalars.h"
#include "pdfbase/object/text.h"
#include "pdfbase/signature/signatureHole.h"
#include "pdfbase/signature/statedLengths.h"
#include "pdfbase/syntax/characterClass.h"
#include "platform/inflater.h"

namespace PDF_Base {

namespace {

// Larger than any end, so that it wins in std::max() as soon as one picture may lack something.
constexpr std::int64_t farthest = std::numeric_limits<std::int64_t>::max();
// Searching 1200 bytes costs 100 of the budget, reading them as tokens costs 1200.
constexpr std::int64_t quickness = 12;  // of a search and of unpacking, beside reading tokens

// In the order of `names`. entryCount stays last, because it is the size of the arrays.
enum Entry { WIDTH, HEIGHT, BITS, COLOURS, IS_MASK, FILTER, entryCount };
constexpr std::string_view names[entryCount][2] = {
    {"/W", "/Width"},       {"/H", "/Height"},     {"/BPC", "/BitsPerComponent"},
    {"/CS", "/ColorSpace"}, {"/IM", "/ImageMask"}, {"/F", "/Filter"}};

struct Picture {
    std::array<PDFSmartPtr<PDFObject>, entryCount> entries;
    bool isOrderly = true;  // nobody reads other entries
};

// Behind "BI". Nothing where no picture begins.
std::optional<Picture> readPicture(ByteCursor& cursor, std::int64_t end) {
    Picture picture;
    while (cursor.position() < end) {
        skipSpace(cursor);
        if (cursor.peek() != '/') {
            const std::string token = readToken(cursor);
            // Numbers and delimiters between the entries are passed over. A token such as "8ID"
            // isn't a word here, but ends the entries as "ID" does.
            const bool isWord = !token.empty() && isRegular(token.front()) && !isDecimalDigit(token.front());
            if (isWord && !token.ends_with("ID")) {  // texts have "BI", too
                return std::nullopt;
            }
            if (token.ends_with("ID") || token.empty()) {
                const bool isPicture = picture.entries[WIDTH] && picture.entries[HEIGHT];
                return isPicture && !token.empty() ? std::optional(picture) : std::nullopt;
            }
            continue;
        }
        const std::string name = readNameText(cursor);
        bool isAmbiguous = false;
        const auto value = readFileObject(cursor, nullptr, nullptr, &isAmbiguous);
        for (int entry = WIDTH; entry < entryCount; ++entry) {
            if (isReadAs(name, names[entry][0]) || isReadAs(name, names[entry][1])) {
                // Looks at the entry before it is overwritten: /Width behind /W makes the picture
                // disorderly, though the later value stays.
                picture.isOrderly = picture.isOrderly && !picture.entries[entry] && !isAmbiguous;
                picture.entries[entry] = value;
            }
        }
    }
    return std::nullopt;
}

// Of a dot; 0 for other names, which stand for something in the resources.
std::int64_t componentsOf(PDFObject* colours) {
    const std::string name = firstNameIn(colours);
    // The blanks keep "/Device" from being found within "/DeviceGray", and an empty name from
    // being found everywhere.
    const auto isOneOf = [&name](std::string_view known) {
        return known.find(" " + name + " ") != std::string_view::npos;
    };
    return !colours || isOneOf(" /G /DeviceGray /I /Indexed ") ? 1
           : isOneOf(" /RGB /DeviceRGB ")                      ? 3
           : isOneOf(" /CMYK /DeviceCMYK ")                    ? 4
                                                               : 0;
}

// Each row is filled up to whole bytes: 10 dots with 1 bit and 1 component take (10 + 7) / 8 = 2
// bytes, so 3 rows take 6.
std::int64_t sizeOf(const Picture& picture, std::int64_t components) {
    // A value that isn't a number counts as the most, so that the picture seems too long rather
    // than complete.
    const auto numberOf = [&picture](Entry entry, std::int64_t most) {
        PDFObject* const value = picture.entries[entry].get();
        return numberIn(value) ? std::min(lengthIn(value), most) : most;
    };
    // With these limits and at most 32 components a row has up to 2^31 bytes and the picture 2^55,
    // which std::int64_t can hold.
    constexpr std::int64_t mostPixels = std::int64_t{1} << 24, mostBits = 32;
    const auto* const mask = objectAs<PDFBoolean>(picture.entries[IS_MASK].get());
    const std::int64_t bits = mask && mask->getValue() ? 1
                              : picture.entries[BITS]  ? numberOf(BITS, mostBits)
                                                       : 8;
    return numberOf(HEIGHT, mostPixels) * ((numberOf(WIDTH, mostPixels) * bits * components + 7) / 8);
}

// Where the data without filters end that begin at the cursor. Where nobody here knows the colours, they are
// complete when the picture ends behind them for some.
std::int64_t endOfSamples(const Picture& picture, ByteCursor& cursor) {
    constexpr std::int64_t usual = 4, most = 32;
    const std::int64_t start = cursor.position();
    const std::int64_t components = componentsOf(picture.entries[COLOURS].get());
    // With unknown colours, 2 by 2 dots of 8 bits may end after 4, 8, 12 or 16 bytes. The first of
    // these places with "EI" behind it is taken.
    for (std::int64_t guess = 1; components == 0 && guess <= usual; ++guess) {
        const std::int64_t end = start + sizeOf(picture, guess);
        cursor.seek(end);
        skipSpace(cursor);
        if (readToken(cursor).starts_with("EI")) {
            return end;
        }
    }
    // Where no guess fits, the largest number of components is used, so that the data rather seem
    // to be missing.
    return start + sizeOf(picture, components == 0 ? most : components);
}

// Jumps from one length byte to the next without unpacking: 2 has three bytes behind it, 254 has
// one that is repeated.
bool hasEndOfRuns(ByteCursor& cursor, std::int64_t end) {
    constexpr int endMark = 128;
    int length = cursor.get();
    while (length != endMark && cursor.position() < end) {
        cursor.seek(cursor.position() + (length < endMark ? length + 1 : 1));
        length = cursor.get();
    }
    // The last jump may lead beyond `end`, and a mark found there doesn't belong to the contents.
    return length == endMark && cursor.position() <= end;
}

bool hasEndOfFlate(ByteCursor& cursor, std::int64_t end, std::int64_t& budget) {
    using quillmark::Inflater;
    // A negative budget would turn into a huge limit when converted to an unsigned number.
    Inflater inflater(Inflater::Format::ZLIB, static_cast<std::uint64_t>(std::max<std::int64_t>(budget, 0)));
    std::array<std::uint8_t, 4096> block;
    while (inflater.state() == Inflater::State::HUNGRY && cursor.position() < end) {
        std::size_t size = 0;
        for (; size < block.size() && cursor.position() < end; ++size) {
            block[size] = static_cast<std::uint8_t>(cursor.get());
        }
        inflater.give({block.data(), size});
        for (auto piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
            budget -= static_cast<std::int64_t>(piece.size()) / quickness;
        }
    }
    // Still hungry at `end` means that the data are cut off; every other state counts as an end.
    if (inflater.state() == Inflater::State::HUNGRY) {
        return false;
    }
    // The last block may reach beyond the Flate data. Goes back over the unused bytes, because the
    // caller takes the cost from the cursor's position.
    cursor.seek(cursor.position() - std::ssize(inflater.rest()));
    return true;
}

// Where readers stop who take the data of this picture from the cursor on. Where a filter isn't named here,
// they stop at what follows the contents.
std::int64_t endOfData(const Picture& picture, ByteCursor& cursor, std::int64_t end, std::int64_t& budget) {
    const std::string filter = firstNameIn(picture.entries[FILTER].get());
    const auto farthestUnless = [end](bool isEnded) { return isEnded ? end : farthest; };
    // Where an entry is repeated or ambiguous, readers may see different pictures, so no end is
    // certain.
    if (!picture.isOrderly) {
        return farthest;
    }
    if (filter == "/Fl" || filter == "/FlateDecode") {
        return farthestUnless(hasEndOfFlate(cursor, end, budget));
    }
    if (filter == "/RL" || filter == "/RunLengthDecode") {
        return farthestUnless(hasEndOfRuns(cursor, end));
    }
    if (filter == "/DCT" || filter == "/DCTDecode") {
        return farthestUnless(cursor.skipBehind("\xFF\xD9", end));
    }
    return filter.empty() ? endOfSamples(picture, cursor) : end;
}

}  // namespace

// Gives an empty text where the array is empty or its first element, or the value itself, isn't a
// name.
std::string firstNameIn(PDFObject* value) {
    if (const auto* const list = objectAs<PDFObjectArray>(value)) {
        value = list->elements.empty() ? nullptr : list->elements.front().get();
    }
    const auto* const name = objectAs<PDFName>(value);
    return name ? name->text() : "";
}

std::int64_t endOfPictures(ByteCursor& cursor, std::int64_t end, std::int64_t& budget) {
    std::int64_t farthestEnd = end;
    // Continues right behind each "BI" and not behind the picture's data, so that a "BI" within
    // these data is tried as well.
    for (std::int64_t start = cursor.position(), next = start; budget > 0 && cursor.skipBehind("BI", end);
         cursor.seek(next)) {
        budget -= (cursor.position() - next) / quickness;
        next = cursor.position();
        bool isWord = !isRegular(cursor.peek());
        // The byte before "BI" is three back from `next`, and a regular one, as in "ABI", makes it
        // part of another word. At the beginning of the contents there is none to look at.
        if (isWord && next - start > 2) {
            cursor.seek(next - 3);
            isWord = !isRegular(cursor.get());
            cursor.seek(next);
        }
        const auto picture = isWord ? readPicture(cursor, end) : std::nullopt;
        if (picture) {
            // A second blank would already belong to the data, whose size counts from here.
            cursor.get();  // one blank
            farthestEnd = std::max(farthestEnd, endOfData(*picture, cursor, end, budget));
        }
        budget -= cursor.position() - next;
    }
    return farthestEnd;
}

bool lacksPictureData(std::string_view contents) {
    ByteCursor cursor(contents);
    const std::int64_t end = std::ssize(contents);
    // Bounds the work by the length of the contents, however often "BI" stands in them.
    std::int64_t budget = 4 * end + 1;
    return endOfPictures(cursor, end, budget) > end;
}

bool hasOpenPicture(ByteView bytes) {
    quillmark::Inflater inflater(quillmark::Inflater::Format::ZLIB, mostContents(bytes.size()));
    inflater.give(bytes);
    std::string text;
    for (ByteView piece = inflater.next(); !piece.empty(); piece = inflater.next()) {
        text.append(reinterpret_cast<const char*>(piece.data()), piece.size());
    }
    // Flate data that have their own end give false whatever the pictures lack, since bytes behind
    // them wouldn't be unpacked.
    return inflater.state() == quillmark::Inflater::State::HUNGRY && lacksPictureData(text);
}

}  // namespace PDF_Base
