/*
 * Checks the parser that turns PDF source text into objects. Each case feeds a string stream to
 * readObject, describes the resulting object as text and then compares what is left in the stream,
 * which shows exactly where the parser stopped. Further tests give single readers input of another
 * kind, nest arrays up to and beyond the depth limit, and load text into a dictionary that already
 * has entries.
 */
#include "pdfbase/object/objectText.h"

#include <gtest/gtest.h>

#include <sstream>

#include "pdfbase/object/numberText.h"
#include "support/germanLocale.h"

using namespace PDF_Base;

namespace {

// Describes the kind and value of an object, so that the cases below can show what was read.
std::string describe(PDFObject* object) {
    std::ostringstream out;
    // A new stream takes the global locale, and the German one could put separators into the
    // numbers of a reference.
    out.imbue(std::locale::classic());
    if (!object) {
        return "nothing";
    }
    if (const auto* string = objectAs<PDFString>(object)) {
        out << (string->getStringType() ? "hex(" : "(") << string->bytes() << ')';
    } else if (const auto* name = objectAs<PDFName>(object)) {
        out << name->text();
    } else if (const auto* number = numberIn(object)) {
        out << (number->isA(OBJ_INTEGER) ? "int " : "real ") << numberText(*number);
    } else if (const auto* boolean = objectAs<PDFBoolean>(object)) {
        out << (boolean->getValue() ? "true" : "false");
    } else if (objectAs<PDFNull>(object)) {
        out << "null";
    } else if (const auto* reference = objectAs<PDFIndirect>(object)) {
        out << "ref " << reference->getNumber() << ' ' << reference->getGeneration();
    } else if (const auto* array = objectAs<PDFObjectArray>(object)) {
        out << '[';
        // Elements are described by recursion, so nested arrays and dictionaries show their full
        // content.
        for (const auto& element : array->elements) {
            out << ' ' << describe(element.get());
        }
        out << " ]";
    } else if (const auto* dictionary = objectAs<PDFDictionary>(object)) {
        out << '<';
        // Entries come out sorted by key, not in source order: the first case below reads /Subtype
        // first but lists /BaseFont first.
        for (const auto& [key, value] : dictionary->entries()) {
            out << ' ' << key << '=' << describe(value.get());
        }
        out << " >";
    }
    return out.str();
}

// `found` is the result of readObject and `rest` is the input it left unread. `found` can be true
// although there is no object, as for ">x".
struct TextCase {
    std::string source;
    bool found;
    std::string object;
    std::string rest;
};

void check() {
    // Two integers become a reference only if a whole R follows, so "[1 0 Rx]" keeps 1 and 0 and
    // stops before "Rx]". An octal escape takes at most three digits, so \0012 is byte 1 and then
    // "2". \501 is 321, of which the low byte 65 remains, an "A". A key whose value gives no
    // object, like /B before ">x", is left out of the dictionary.
    const TextCase cases[] = {
        {"<</Subtype/Type1/Name/Helv/BaseFont/Helvetica/Type/Font>>x", true,
         "< /BaseFont=/Helvetica /Name=/Helv /Subtype=/Type1 /Type=/Font >", "x"},
        {" 12 ", true, "int 12", " "},
        {"12.5]", true, "real 12.5", "]"},
        {"-.5", true, "real -0.5", ""},
        {"4294967292", true, "real 4294967292", ""},
        {"1 0 R", true, "ref 1 0", ""},
        {"[1 0 R]", true, "[ ref 1 0 ]", ""},
        {"[1 0 Rx]", true, "[ int 1 int 0 ]", "Rx]"},
        {"[1 2 3 0 R 4]", true, "[ int 1 int 2 ref 3 0 int 4 ]", ""},
        {"[4294967296 0 R]", true, "[ real 4294967296.000000 int 0 ]", "R]"},
        {"[1 /A (x) true false null[]]", true, "[ int 1 /A (x) true false null [ ] ]", ""},
        {"[1 2", true, "[ int 1 int 2 ]", ""},
        {"[abc]", true, "[ ]", "abc]"},
        {"(a\\(b(c)d)", true, "(a(b(c)", "d)"},
        {"(a\nb)", true, "(a)", "b)"},
        {"(\\n\\q\\\\\\\r-\\\n\r.)", true, "(\nq\\-.)", ""},
        {"(\\101\\53x\\0012\\501)", true,
         "(A+x\x01"
         "2A)",
         ""},
        {"(open\\", true, "(open)", ""},
        {"<41 42>", true, "hex(A)", ""},
        {"<4\n142>", true, "hex(AB)", ""},
        {"<41", true, "hex(A)", ""},
        {"<</A>>/B", true, "< >", "/B"},
        {"<</A 1/B>x/C 2>>", true, "< /A=int 1 /C=int 2 >", ""},
        {">>", false, "nothing", ""},
        {">x", true, "nothing", ""},
        {" ]1", false, "nothing", "1"},
        {"", false, "nothing", ""},
    };
    for (const auto& [source, found, expected, rest] : cases) {
        SCOPED_TRACE(source);
        std::istringstream input(source);
        PDFSmartPtr<PDFObject> object;
        EXPECT_EQ(readObject(input, object), found);
        EXPECT_EQ(describe(object.get()), expected);
        // The stream iterator doesn't skip white space, so leftover blanks count as well.
        EXPECT_EQ(std::string(std::istreambuf_iterator<char>(input), {}), rest);
    }
}

}  // namespace

TEST(ObjectText, ReadsEveryKindInAnyLocale) {
    check();
    const GermanLocale german;
    check();
}

TEST(ObjectText, ReadersWantTheirOwnKind) {
    // A bare number is no dictionary and no reference, so both readers below leave their target as
    // it was.
    std::istringstream input("7");
    PDFDictionary dictionary;
    dictionary.setValue("/A", 1);
    readDictionary(input, dictionary);
    EXPECT_EQ(dictionary.size(), 1);
    PDFIndirect reference(5, 0, nullptr);
    readReference(input, reference);
    EXPECT_EQ(reference.getNumber(), 5u);
    PDFNumeric number;
    std::istringstream word("word");
    // Here the target does change: a number without digits to read becomes the real 0, though a
    // new one starts as an integer.
    readNumeric(word, number);
    EXPECT_EQ(number.getType(), OBJ_REAL);
    EXPECT_EQ(number.getReal(), 0);
}

TEST(ObjectText, DeepNestingGivesNoObject) {
    const auto nested = [](int depth) {
        // Depth 3 gives "[[[1]]]".
        std::istringstream input(std::string(depth, '[') + "1" + std::string(depth, ']'));
        PDFSmartPtr<PDFObject> object;
        readObject(input, object);
        return object;
    };
    EXPECT_TRUE(nested(500));
    // One level beyond 500 discards the whole result and not just the inner arrays. A million
    // levels must end the same way without exhausting the call stack.
    EXPECT_FALSE(nested(501));
    EXPECT_FALSE(nested(1000000));
}

TEST(ObjectText, SetContentIsAnEdit) {
    const std::string text = "<</A 1/B[1 0 R]>>";
    PDFDictionary dictionary;
    // Neither a lone name nor a length of 0 gives a dictionary, so nothing is changed or marked.
    dictionary.setContent("/A", 2);
    dictionary.setContent(text.data(), 0);
    EXPECT_FALSE(dictionary.isModified());
    dictionary.setValue("/C", 3);
    // The parsed entries join the existing one: /C stays and /A and /B are added, which makes 3.
    dictionary.setContent(text.data(), static_cast<long>(text.size()));
    EXPECT_TRUE(dictionary.isModified());
    EXPECT_EQ(dictionary.size(), 3);
    // The parent link is what lets a later change to the value reach this dictionary.
    EXPECT_EQ(dictionary.getValueOf("/A")->getParent(), &dictionary);
}
