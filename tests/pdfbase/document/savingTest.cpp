/*
 * Saves documents whole and as an update, and inspects the written bytes. Usually a test lets
 * PdfBuilder make a small source, loads it, changes it through PDFDocument and calls saved() or
 * save(). The result goes through expectClean(), is loaded again, or is searched for texts and
 * object numbers. An update must begin with the bytes of the source, while a whole save writes the
 * objects anew with a cross-reference table. One PDFDocument can be saved many times and may read
 * from its source at each save, so the source has to live as long as the document.
 */
#include <sys/stat.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <thread>

#include "pdfbase/codecs/filterChain.h"
#include "pdfbase/object/array.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/page/page.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "savedDocument.h"
#include "support/pdfBuilder.h"
#include "support/texts.h"

using namespace PDF_Base;

namespace {

constexpr PdfBuilder::Form allForms[] = {PdfBuilder::TABLE, PdfBuilder::XREF_STREAM,
                                         PdfBuilder::OBJECT_STREAMS, PdfBuilder::HYBRID};

// Nothing in the document refers to the new object. Finding its text in a file thus also shows
// that a save doesn't drop objects without a reference.
PDFSmartPtr<PDFIndirect> addMark(PDFDocument& document, const char* text) {
    const auto dictionary = makeObject<PDFDictionary>();
    dictionary->setValue("/Mark", text, false);
    return document.addObject(dictionary.get());
}

// Compresses the object stream of a file. All other objects stay where they are.
std::string compressed(std::string file) {
    // Everything from /Length to "endstream" is replaced, so /Length has to be the last entry of
    // the dictionary. Spaces fill up the shorter stream to the old size, which keeps the positions
    // in the cross references right. The 10 counts "endstream" and the newline in front of it.
    const std::size_t start = file.find("/Length", file.find("/ObjStm"));
    const std::size_t data = file.find("stream\n", start) + 7, end = file.find("\nendstream", data);
    const auto packed =
        packWithFlate({reinterpret_cast<const std::uint8_t*>(file.data() + data), end - data}).value();
    std::string stream = "/Filter/FlateDecode/Length " + std::to_string(packed.size()) + ">>\nstream\n";
    stream.append(packed.begin(), packed.end()).append("\nendstream");
    // A longer stream would lose its end in resize().
    EXPECT_LE(stream.size(), end + 10 - start);
    stream.resize(end + 10 - start, ' ');
    return file.replace(start, stream.size(), stream);
}

struct Place {
    int kind;  // 1 for a position in the file, 2 for the number of an object stream
    std::size_t value;
};

// Adds cross references to a file whose cross references are a stream. They tell the places of the objects
// `first`, `first` + 1 and so on.
std::string withPlaces(std::string file, int first, const std::vector<Place>& places) {
    // The new cross-reference stream begins where the file ends now, so the size is noted before
    // anything is added.
    const std::string end = std::to_string(file.size());
    const std::string previous = file.substr(file.rfind("startxref") + 10);
    std::string rows;
    for (const auto& [kind, value] : places) {
        // A row has one byte for the kind, three for the value and a zero, as /W[1 3 1] says. The
        // value 70000 gives the bytes 1, 17 and 112. From 16777216 on, a value no longer fits.
        for (const std::size_t byte : {std::size_t(kind), value >> 16, value >> 8, value, std::size_t(0)}) {
            rows += static_cast<char>(byte);
        }
    }
    // The stream takes the number behind the last place and has no row for itself. With 20 places
    // from 11 on it becomes object 31, and /Size is 32.
    const int number = first + static_cast<int>(places.size());
    file += std::to_string(number) + " 0 obj\n" +
            streamObject("/Type/XRef/W[1 3 1]/Root 1 0 R/Size " + std::to_string(number + 1) + "/Index[" +
                             std::to_string(first) + " " + std::to_string(places.size()) + "]/Prev " +
                             previous.substr(0, previous.find('\n')),
                         rows);
    return file + "\nendobj\nstartxref\n" + end + "\n%%EOF\n";
}

// An update writes the information dictionary, object 5, even when nothing else has changed. That
// is why 5 stands in the expected lists of numbers below.
PdfBuilder withInformation() {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[5] = "<</Title(Old)/CreationDate(D:2001)>>";
    pdf.trailer += " /Info 5 0 R";
    return pdf;
}

}  // namespace

TEST(Saving, ANewDocumentAsOftenAsAsked) {
    PDFDocument document;
    const std::string first = saved(document, false);
    EXPECT_TRUE(first.starts_with("%PDF-1.3\n%\xE2\xE3\xCF\xD3\n"));
    EXPECT_TRUE(first.ends_with("%%EOF\r\n"));
    expectClean(first);
    addMark(document, "second");
    // A new document has no source that an update could add to. So each save writes all of it.
    for (const bool incremental : {true, false}) {
        const std::string again = saved(document, incremental);
        expectClean(again);
        EXPECT_NE(again.find("/Type /Catalog"), std::string::npos);
        EXPECT_NE(again.find("(second)"), std::string::npos);
        // The first identifier stays.
        const std::size_t id = first.find("/ID [ <");
        EXPECT_EQ(again.substr(again.find("/ID [ <"), 40), first.substr(id, 40));
    }
}

TEST(Saving, WholeAndAsUpdateInAnyOrder) {
    for (const auto form : allForms) {
        PdfBuilder pdf = withInformation();
        // Bytes in front of the header move every object, so the save has to take them into
        // account in its positions.
        pdf.preamble = "some bytes\n";
        const std::string source = pdf.build(form);
        OpenDocument open(source);
        ASSERT_EQ(open.result, LOAD_DONE);
        addMark(open.document, "added");
        std::string last;
        // Each kind of save follows the other, as neither may spoil the state for the next. The
        // last round is an update, and `last` carries its file on to the loop below.
        for (const bool incremental : {false, true, false, true}) {
            last = saved(open.document, incremental);
            expectClean(last);
            EXPECT_EQ(last.starts_with(source), incremental);
            EXPECT_TRUE(last.starts_with(pdf.preamble));
            OpenDocument again(last);
            ASSERT_EQ(again.result, LOAD_DONE);
            EXPECT_EQ(again.document.getPageNum(), 1);
            EXPECT_NE(last.find("(added)"), std::string::npos);
        }
        // The file gets two more updates. Then a save writes everything anew.
        for (const char* mark : {"third", "fourth"}) {
            // The file is loaded anew for each mark, so the updates lie on top of each other. The
            // whole save at the end has to collect the objects from all of them.
            OpenDocument next(last);
            addMark(next.document, mark);
            const std::string update = saved(next.document, true);
            EXPECT_TRUE(update.starts_with(last));
            expectClean(update);
            last = update;
        }
        OpenDocument all(last);
        const std::string whole = saved(all.document, false);
        expectClean(whole);
        for (const char* mark : {"(added)", "(third)", "(fourth)", "/Catalog", "50 50 re"}) {
            EXPECT_NE(whole.find(mark), std::string::npos) << mark << " in form " << form;
        }
        EXPECT_EQ(whole.find("/ObjStm"), std::string::npos);
        EXPECT_EQ(whole.find("/XRef"), std::string::npos);
    }
}

// Some viewers show nothing of a page when a part of its contents is missing. In other arrays, null keeps the
// place of a missing element.
TEST(Saving, LeavesOutContentsThatAreMissing) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    const std::string parts = "[9 0 R 4 0 R null]", kept = "[ 4 0 R ]", places = "[ null 4 0 R null ]";
    pdf.objects[4] = streamObject("", "0 0 9 9 re f");
    // Object 9 doesn't exist, so only 4 is left of the contents. Objects 5 and 6 hold the same
    // array, but only the use as /Contents may remove the gaps: 5 loses them when the page names
    // it there, and 6 keeps them.
    pdf.objects[5] = pdf.objects[6] = parts;
    for (const auto& [contents, written] :
         {std::pair(parts, "/Contents " + kept), {"5 0 R", "5 0 obj\n" + kept}}) {
        pdf.objects[3] =
            "<</Type/Page/Parent 2 0 R/Contents " + contents + "/Places" + parts + "/More 6 0 R>>";
        OpenDocument open(pdf.build());
        const std::string whole = saved(open.document, false);
        EXPECT_NE(whole.find(written), std::string::npos);
        EXPECT_NE(whole.find("/Places " + places), std::string::npos);
        EXPECT_NE(whole.find("6 0 obj\n" + places), std::string::npos);
    }
}

// Ghostscript opens no file whose catalog has /PageLabels without a value.
TEST(Saving, LeavesOutEntriesOfTheCatalogThatHaveNoValue) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[8] = "null";
    pdf.objects[9] = "<</Nums[0<</S/r>>]>>";
    // Only 9 has a value. 7 is a gap between the numbers in use, 8 holds null itself, and 99 lies
    // behind the last number.
    for (const char* const value : {"null", "7 0 R", "8 0 R", "99 0 R", "9 0 R"}) {
        pdf.objects[1] = std::string("<</Type/Catalog/Pages 2 0 R/Lang(en)/PageLabels ") + value + ">>";
        OpenDocument open(pdf.build());
        const std::string whole = saved(open.document, false);
        expectClean(whole);
        EXPECT_EQ(whole.find("/PageLabels") != std::string::npos, value == std::string("9 0 R")) << value;
        EXPECT_NE(whole.find("/Lang"), std::string::npos);
    }
}

// Some viewers don't follow an object that is only a reference to another object. So the save writes a copy
// of the other object in its place. The cross references may also lead from many numbers to the same object.
// The save fails when the copies would make the file huge.
TEST(Saving, WritesAnObjectUnderAllItsNumbersUnlessThatIsEndless) {
    for (const bool isNamed : {true, false}) {
        // With 20 more numbers, 21 copies hold 4.2 million spaces, which is accepted. With 1300
        // more it would be over 260 million, which is not.
        for (const int more : {20, 1300}) {
            PdfBuilder pdf = PdfBuilder::withPages(1);
            pdf.objects[10] = streamObject("/Found true", std::string(200'000, ' '));
            std::string numbers = "10 0 R ";
            for (int i = 11; i <= 10 + more; ++i) {
                numbers += std::to_string(i) + " 0 R ";
                if (isNamed) {
                    pdf.objects[i] = "10 0 R";
                }
            }
            pdf.objects[3] = "<</Type/Page/Parent 2 0 R/All[" + numbers + "]>>";
            std::string file = pdf.build(PdfBuilder::XREF_STREAM);
            if (!isNamed) {
                // Here the extra numbers have no objects of their own. Their rows all lead to the
                // position of object 10.
                const std::size_t place = file.find("10 0 obj");
                file = withPlaces(file, 11, std::vector<Place>(static_cast<std::size_t>(more), {1, place}));
            }
            OpenDocument open(file);
            ASSERT_EQ(open.result, LOAD_DONE);
            PDFDocument other;
            ASSERT_TRUE(other.addPage(open.document.getPage(1)));
            // Output to /dev/null keeps hundreds of megabytes out of memory in case the save
            // doesn't fail.
            std::ofstream nowhere("/dev/null");
            if (more == 20) {
                EXPECT_EQ(countOf(saved(open.document, false), "/Found"), 21);
            } else {
                EXPECT_THROW(open.document.save(nowhere, false), std::runtime_error) << isNamed;
            }
            if (isNamed || more == 20) {
                // Copying the page follows the references, so all names end at one copy of object
                // 10, even with 1300 of them. Numbers that share a position become separate
                // objects, which makes 21 again or goes beyond the limit.
                EXPECT_EQ(countOf(saved(other, false), "/Found"), isNamed ? 1 : 21);
            } else {
                EXPECT_THROW(other.save(nowhere, false), std::runtime_error);
            }
        }
    }
}

TEST(Saving, AnUpdateHoldsWhatChanged) {
    for (const auto form : allForms) {
        const std::string source = withInformation().build(form);
        // Opens the source anew, applies one change and gives the numbers of the objects that the
        // update has written behind the source.
        const auto updated = [&](auto change) {
            OpenDocument open(source);
            change(open);
            return objectsBehind(saved(open.document, true), source.size());
        };
        std::vector<int> expected = {5};
        // Leaves out the number of the new cross-reference stream, which only some forms have.
        const auto known = [](std::vector<int> numbers) {
            numbers.erase(
                std::remove_if(numbers.begin(), numbers.end(), [](int number) { return number > 5; }),
                numbers.end());
            return numbers;
        };
        EXPECT_EQ(known(updated([](OpenDocument&) {})), expected);
        // Reading pages and saving the whole file must not mark anything as changed, or the next
        // update would hold more than it needs.
        EXPECT_EQ(known(updated([](OpenDocument& open) {
                      float width, height;
                      open.document.getPageSize(width, height, 1);
                      open.document.getPage(1)->getResource();
                      open.document.getCatalog();
                      saved(open.document, false);
                  })),
                  expected);
        expected = {3, 5};
        EXPECT_EQ(known(updated([](OpenDocument& open) { open.dictionary(3)->setValue("/Rotate", 90); })),
                  expected);
        // An emptied object must be in the update, too. Otherwise its old version would still count.
        EXPECT_EQ(known(updated([](OpenDocument& open) { open.dictionary(3)->clear(); })), expected);
    }
}

TEST(Saving, LeavesOutWhatWentWithThePages) {
    OpenDocument open(withInformation().build());
    // The emptied dictionary must stay empty. Reading object 5 from the source again would bring
    // the old title back.
    open.dictionary(5)->clear();
    const std::string whole = saved(open.document, false);
    EXPECT_EQ(whole.find("(Old)"), std::string::npos);
}

// Usage rights are signed with the bytes of the file. The signature of the author fits a new file no better,
// but people shall see that somebody has signed.
TEST(Saving, KeepsUsageRightsOnlyInAnUpdate) {
    const struct {
        const char* permissions;
        bool hasOthers;
    } cases[] = {{"<</UR3 6 0 R>>", false}, {"<</UR 6 0 R/UR3 6 0 R/DocMDP 7 0 R>>", true}};
    for (const auto& c : cases) {
        for (const bool isObject : {false, true}) {
            SCOPED_TRACE(c.permissions);
            PdfBuilder pdf = PdfBuilder::withPages(1);
            pdf.objects[1].insert(2, std::string("/Perms ") + (isObject ? "8 0 R" : c.permissions));
            pdf.objects[6] = "<</Type/Sig/Reference[<</TransformMethod/UR3>>]>>";
            pdf.objects[7] = "<</Type/Sig/Reference[<</TransformMethod/DocMDP>>]>>";
            pdf.objects[8] = c.permissions;
            const std::string source = pdf.build();
            OpenDocument open(source);
            const std::string whole = saved(open.document, false), update = saved(open.document, true);
            expectClean(whole);
            // This search also covers /UR3 in object 6, so the signature dictionary itself has to
            // go, not only the entry that names it.
            EXPECT_EQ(whole.find("UR"), std::string::npos);
            OpenDocument result(whole);
            // When usage rights were the only entry, /Perms goes as well. With /DocMDP it stays,
            // and the signature of the author is still recognized.
            EXPECT_EQ(result.document.getCatalog()->getValueOf("/Perms") != nullptr, c.hasOthers);
            EXPECT_EQ(result.document.hasMDPSig(), c.hasOthers);
            // The update doesn't write the usage rights again, but object 6 can still be read from
            // the old bytes in front.
            EXPECT_EQ(update.find("UR", source.size()), std::string::npos);
            EXPECT_TRUE(OpenDocument(update).dictionary(6));
        }
    }
}

// Each save reads the content again, and has to find its end.
TEST(Saving, AContentWithAWrongLengthAsOftenAsAsked) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    const std::string content = std::string(1'000'000, ' ') + "0 g";
    // /Length says 0, so only a search for "endstream" across a million bytes finds the true end
    // of the data.
    pdf.objects[4] = "<</Length 0>>stream\n" + content + "\nendstream";
    OpenDocument open(pdf.build());
    for (int count = 1; count <= 10; ++count) {
        EXPECT_TRUE(saved(open.document, false).find(content) != std::string::npos) << count;
    }
}

TEST(Saving, DecodedContentsStayReadable) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[4] = streamObject("/Filter/ASCIIHexDecode", "30206720302030203130302031303020726520660A>");
    // Two rows of three bytes. Each row is stored as its difference to the row above (PNG "up").
    pdf.objects[5] =
        streamObject("/Filter[/ASCIIHexDecode/FlateDecode]/DecodeParms[null<</Predictor 12/Columns 3>>]",
                     "789C634A4C4A6662646404000708012E>");
    OpenDocument open(pdf.build());
    const auto streamAt = [](OpenDocument& document, unsigned number) {
        PDFIndirect reference(number, 0, &document.document);
        return objectAs<PDFStream>(document.document.parseIndirectObj(&reference));
    };
    // The filters come from the dictionary of the stream, so the result is right only while the
    // dictionary describes the bytes that are there.
    const auto decoded = [&](OpenDocument& document, unsigned number) {
        PDFStream* const stream = streamAt(document, number);
        PDFFilter filter;
        filter.read(stream->getParam());
        std::vector<std::uint8_t> bytes;
        filter.decode(stream->bytes(), bytes);
        return std::string(bytes.begin(), bytes.end());
    };
    const std::string page = decoded(open, 4);
    const std::string rows = decoded(open, 5);
    EXPECT_EQ(page, "0 g 0 0 100 100 re f\n");
    for (const unsigned number : {4U, 5U}) {
        PDFFilter filter;
        filter.read(streamAt(open, number)->getParam());
        // Changes the streams in the open document, after their decoded bytes were kept for the
        // comparison. If the data and the filter entries no longer fitted together, the saved file
        // would decode to something else.
        filter.filterStream(*streamAt(open, number));
    }
    const std::string whole = saved(open.document, false);
    expectClean(whole);
    OpenDocument again(whole);
    EXPECT_EQ(decoded(again, 4), page);
    EXPECT_EQ(decoded(again, 5), rows);
}

TEST(Saving, AFailureLeavesTheOldFile) {
    const TemporaryFolder folder;
    const std::string path = folder.file("own.pdf");
    const std::string source = PdfBuilder::withPages(3).build();
    writeFile(path, source);
    // Loads from `path` each time, while the target may be the same file. Gives the message of the
    // failure, or an empty string when the save went well.
    const auto saveTo = [&](const std::string& target, bool incremental) {
        PDFDocument document;
        EXPECT_EQ(document.load(path.c_str()), LOAD_DONE);
        try {
            document.save(target.c_str(), incremental);
        } catch (const std::exception& error) {
            return std::string(error.what());
        }
        return std::string();
    };
    EXPECT_EQ(saveTo(path, true), "");  // onto the file that is being read
    EXPECT_TRUE(readFile(path).starts_with(source));
    EXPECT_EQ(saveTo(path, false), "");
    expectClean(readFile(path));

    const std::string good = readFile(path);
    EXPECT_EQ(saveTo(folder.file("missing/new.pdf"), false),
              "The file can't be made: " + folder.file("missing/new.pdf"));
    EXPECT_FALSE(std::filesystem::exists(folder.file("missing")));
    // /dev/full can be opened, but writing to it fails. So this failure comes later than the one
    // before.
    EXPECT_EQ(saveTo("/dev/full", false), "The output can't be written");
    {
        // The version "1.4" makes the save fail while its target is also its source. The document
        // is destroyed at the end of the block, so the comparison below also covers what happens
        // when it closes.
        PDFDocument document;
        ASSERT_EQ(document.load(path.c_str()), LOAD_DONE);
        document.setVersion("1.4");
        EXPECT_THROW(document.save(path.c_str(), false), std::runtime_error);
    }
    EXPECT_EQ(readFile(path), good);
}

TEST(Saving, NeedsAnotherStreamThanItsSources) {
    const std::string file = PdfBuilder::withPages(2).build();
    std::stringstream stream(file);
    PDFDocument source, joined;
    ASSERT_EQ(source.load(stream), LOAD_DONE);
    // The page in `joined` still depends on the stream of `source`, so neither document may write
    // to that stream.
    ASSERT_TRUE(joined.addPage(source.getPage(2)));
    for (PDFDocument* const document : {&source, &joined}) {
        EXPECT_THROW(document->save(stream, false), std::runtime_error);
        EXPECT_EQ(stream.str(), file);
    }
}

TEST(Saving, ToAPipe) {
    const TemporaryFolder folder;
    const std::string pipe = folder.file("pipe");
    // A pipe offers no way back, so the save has to write from start to end without returning to
    // earlier bytes.
    ASSERT_EQ(mkfifo(pipe.c_str(), 0600), 0);
    // The reader starts first, because opening a pipe for writing waits until somebody opens it
    // for reading.
    const BackgroundTool reader({"cp", pipe, folder.file("copy.pdf")}, 0);
    PDFDocument document;
    document.save(pipe.c_str(), false);
    const std::string expected = "%%EOF\r\n";
    // cp can still be at work when the save returns. The loop waits for the end of the file to
    // arrive, at most 100 times 50 milliseconds, which is five seconds.
    for (int tries = 0; tries < 100; ++tries) {
        std::ifstream copy(folder.file("copy.pdf"), std::ios::binary);
        if (std::string(std::istreambuf_iterator<char>(copy), {}).ends_with(expected)) {
            break;
        }
        std::this_thread::sleep_for(std::chrono::milliseconds(50));
    }
    expectClean(readFile(folder.file("copy.pdf")));
}

TEST(Saving, RefusesWhatCannotBe) {
    // A PDFDocument that has never loaded anything can be saved, but one whose load has failed
    // can't.
    PDFDocument failed;
    std::istringstream noPdf("no PDF at all" + std::string(400, ' '));
    EXPECT_NE(failed.load(noPdf), LOAD_DONE);
    EXPECT_THROW(saved(failed, false), std::runtime_error);

    const std::string source = PdfBuilder::withPages(1).build();
    std::stringstream both(source);
    PDFDocument document;
    ASSERT_EQ(document.load(both), LOAD_DONE);
    EXPECT_THROW(document.save(both, false), std::runtime_error);
    EXPECT_EQ(both.str(), source);
}

TEST(Saving, VersionsOnlyRise) {
    // The source has version 1.5, so an empty or lower request changes nothing. An update can't
    // touch the first line of the source and has to state a higher version in the catalog.
    const struct {
        const char* asked;
        const char* whole;   // the first line of a file that is written whole
        const char* update;  // /Version in the catalog of an update; null when there is none
    } cases[] = {
        {"", "%PDF-1.5\n", nullptr},        {"%PDF-1.4", "%PDF-1.5\n", nullptr},
        {"PDF-1.4", "%PDF-1.5\n", nullptr}, {"%PDF-1.7", "%PDF-1.7\n", "/1.7"},
        {"PDF-1.6", "%PDF-1.6\n", "/1.6"},
    };
    for (const auto& test : cases) {
        OpenDocument open(PdfBuilder::withPages(1).build());
        open.document.setVersion(test.asked);
        EXPECT_TRUE(saved(open.document, false).starts_with(test.whole)) << test.asked;
        OpenDocument updated(saved(open.document, true));
        const auto* const name = objectAs<PDFName>(updated.document.getCatalog()->getValueOf("/Version"));
        EXPECT_STREQ(name ? name->getName() : nullptr, test.update) << test.asked;
    }
    // Without "PDF-" in front, the text isn't accepted as a version, and both kinds of save fail.
    OpenDocument open(PdfBuilder::withPages(1).build());
    open.document.setVersion("1.4");
    EXPECT_THROW(saved(open.document, false), std::runtime_error);
    EXPECT_THROW(saved(open.document, true), std::runtime_error);
}

TEST(Saving, BytesInFrontOfTheHeader) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.preamble = std::string(300, '.') + "\n";
    OpenDocument open(pdf.build());
    // The new text counts only for a whole save. An update begins with the source, so the old 301
    // bytes stay in front.
    open.document.setPDFUserInfo("new bytes\n");
    const std::string update = saved(open.document, true);
    EXPECT_TRUE(update.starts_with(pdf.preamble));
    expectClean(update);
    const std::string whole = saved(open.document, false);
    EXPECT_TRUE(whole.starts_with("new bytes\n%PDF-"));
    expectClean(whole);
    // After the whole save, this position belongs to the new file. It counts from the first byte
    // and thus includes the ten bytes in front of the header.
    PDFIndirect page(3, 0, &open.document);
    EXPECT_EQ(whole.substr(static_cast<std::size_t>(open.document.getSourceFileIndPos(&page)), 7), "3 0 obj");
}

TEST(Saving, OneSubsectionARun) {
    // The update holds the objects 3, 5, 6 and 7. So its table needs two subsections, one row from
    // 3 on and three rows from 5 on.
    OpenDocument open(withInformation().build());
    addMark(open.document, "6");
    addMark(open.document, "7");
    open.dictionary(3)->setValue("/Rotate", 90);
    const std::string update = saved(open.document, true);
    const std::size_t table = update.rfind("xref\r\n3 1\r\n");
    ASSERT_NE(table, std::string::npos);
    // The second subsection begins behind 11 characters of heading and one row of 20, which makes
    // 31.
    EXPECT_EQ(update.substr(table + 31, 5), "5 3\r\n");
    EXPECT_NE(update.find("/Size 8 ", table), std::string::npos);

    PdfBuilder gap = PdfBuilder::withPages(1);
    gap.objects[7] = "(last)";
    OpenDocument holes(gap.build());
    const std::string whole = saved(holes.document, false);
    // The numbers 0 to 8 form a single run of nine rows, although the source has no objects 5 and
    // 6.
    EXPECT_NE(whole.find("xref\r\n0 9\r\n0000000000 65535 f\r\n"), std::string::npos);
    expectClean(whole);

    // The number of a free object counts as used: the new object must not take it.
    gap.objects[5] = "(unused)";
    gap.objects.erase(7);
    std::string free = gap.build();
    const std::size_t row = free.rfind(" n ");
    // The " n " stands behind 10 digits, a space and 5 digits, so the row begins 16 characters
    // before it. The new text has the same 18 characters, so nothing moves. This last row belongs
    // to object 5.
    free.replace(row - 16, 18, "0000000000 00001 f");
    OpenDocument highest(free);
    ASSERT_EQ(highest.result, LOAD_DONE);
    // The test adds nothing itself. The only new object is one that the save makes, and it has to
    // get 6 instead of 5.
    const std::string added = saved(highest.document, true);
    EXPECT_EQ(objectsBehind(added, free.size()), std::vector<int>{6});
    expectClean(added);
}

// The source has a cross-reference stream that lists only the catalog, not itself. No new object gets its
// number, and yet every number has a row behind the update: some programs count the rows to number the
// objects of the next signature. But in a signed document, other programs take a number that is used again
// for a change of what was signed.
TEST(Saving, TheNextCrossReferenceStreamTakesANumberWithoutARow) {
    for (const bool isSigned : {false, true}) {
        SCOPED_TRACE(isSigned);
        PdfBuilder pdf = withInformation();
        if (isSigned) {
            pdf.objects[1].insert(
                2, "/AcroForm<</Fields[<</FT/Sig/T(A)/V<</ByteRange[0 9 20 9]/Contents<00>>>>>]>>");
        }
        const std::string base = pdf.build();
        // One row in the widths of /W[1 2 1]: kind 1, a position in two bytes, and a zero. Object
        // 1 stands near the start of the file, so its position fits into the lower byte.
        const std::string rows{1, 0, static_cast<char>(base.find("1 0 obj")), 0};
        // Object 6 begins where the base ends, so the size of the base is its position. /Prev
        // leads on to the table, which has the other objects.
        const std::string source =
            base + "6 0 obj\n" +
            streamObject("/Type/XRef/Size 7/Root 1 0 R/Info 5 0 R/W[1 2 1]/Index[1 1]/Prev " +
                             std::to_string(std::stol(base.substr(base.rfind("startxref") + 10))),
                         rows) +
            "\nendobj\nstartxref\n" + std::to_string(base.size()) + "\n%%EOF\n";
        OpenDocument open(source);
        EXPECT_EQ(open.document.addObject(new PDFNull)->getNumber(), 7);
        const std::string updated = saved(open.document, true);
        // An unsigned document gives 6 to the new cross-reference stream again, and /Size is 8
        // because of object 7. In a signed one the stream goes behind the new object, to 8, and
        // /Size becomes 9.
        const int number = isSigned ? 8 : 6;
        EXPECT_EQ(objectsBehind(updated, source.size()), (std::vector<int>{7, 5, number}));
        EXPECT_EQ(countOf(updated.substr(source.size()), isSigned ? "/Size 9 " : "/Size 8 "), 1);
        expectClean(updated);
        // The stream lists itself now, so the next one gets a number of its own.
        OpenDocument again(updated);
        EXPECT_EQ(objectsBehind(saved(again.document, true), updated.size()),
                  (std::vector<int>{5, isSigned ? 9 : 8}));
    }
}

// LibreOffice loses pages and catalogs of an update when it signs next and has to change them, unless their
// cross references are a table.
TEST(Saving, AnUpdateLeavesOthersNoNeedToChangeItsPages) {
    for (const auto form : allForms) {
        PdfBuilder pdf = withInformation();
        pdf.objects[1].insert(2, "/AcroForm<</Fields[]/SigFlags 1>>");
        pdf.objects[3].insert(2, "/Annots[<</Subtype/Text/Rect[0 0 9 9]/Contents(Note)>>]");
        OpenDocument open(pdf.build(form));
        for (const unsigned number : {1U, 3U}) {
            open.dictionary(number)->setValue("/Changed", 1);
        }
        const std::string updated = saved(open.document, true);
        expectClean(updated);
        OpenDocument again(updated);
        // A hybrid file counts as one with a table. In the two other forms, /AcroForm and /Annots
        // have to move into objects of their own, so that a program can change them without
        // touching the catalog or the page.
        const bool isStream = form == PdfBuilder::XREF_STREAM || form == PdfBuilder::OBJECT_STREAMS;
        const auto isObject = [&again](unsigned holder, const char* key) {
            return objectAs<PDFIndirect>(again.dictionary(holder)->getValueOf(key)) != nullptr;
        };
        EXPECT_EQ(isObject(1, "/AcroForm"), isStream) << form;
        EXPECT_EQ(isObject(3, "/Annots"), isStream) << form;
        auto* const notes = entry<PDFObjectArray>(again.dictionary(3), "/Annots", &again.document);
        ASSERT_TRUE(notes && notes->elements.size() == 1);
        EXPECT_EQ(textOf(objectAs<PDFDictionary>(notes->elements[0].get()), "/Contents", &again.document),
                  u"Note");
    }
}

// A stranger's page can refer to objects that don't exist yet, and would show a new object with such a
// number.
TEST(Saving, NoNewObjectHasANumberThatTheFileRefersTo) {
    OpenDocument other(PdfBuilder::withPages(1).build());
    for (const auto form : allForms) {
        // Comments, line ends and zero bytes count as white space in a reference, so a search for
        // the plain text "8 0 R" would miss these. The last one sets 300000 zero bytes behind each
        // number.
        for (const std::string& reference : std::vector<std::string>{
                 " 0 R ", "%a 1\n0 R ", " 00%\r%b\n R ", "\n" + std::string(300'000, '\0') + "0 R "}) {
            PdfBuilder pdf = PdfBuilder::withPages(1);
            // All of these are even, with 010 meaning 10. The odd numbers between them stay free
            // for new objects.
            for (const char* number : {"8", "010", "12", "14", "16"}) {
                pdf.objects[5] += number + reference;
            }
            pdf.objects[5] = "[" + pdf.objects[5] + "]";  // nobody reads it before the objects are added
            const std::string source =
                form == PdfBuilder::OBJECT_STREAMS ? compressed(pdf.build(form)) : pdf.build(form);
            OpenDocument open(source);
            ASSERT_EQ(open.result, LOAD_DONE);
            PDFDictionary* const catalog = open.document.getCatalog();
            for (const char* key : {"/A", "/B", "/C", "/D", "/E"}) {
                catalog->put(key, addMark(open.document, key).get());
                const auto copied = makeObject<PDFString>(key);
                EXPECT_TRUE(open.document.putObject(catalog, (key + std::string("2")).c_str(),
                                                    &other.document, copied.get()));
            }
            const std::string update = saved(open.document, true);
            open.document.addPage(other.document.getPage(1));
            // A password allows no update of a plain source, so the update was written before. The
            // added page and the password bring further objects into the whole file.
            open.document.getEncrypt()->setUserPwd(reinterpret_cast<const unsigned char*>("a"), 1);
            for (const std::string& file : {update.substr(source.size()), saved(open.document, false)}) {
                std::vector<int> numbers = objectsBehind(file, 0);
                // Shows that new objects went past the range in question. Otherwise the check
                // below would prove little.
                EXPECT_GT(std::ranges::max(numbers), 16);
                // Keeps only the even numbers from 8 to 16. For example, 9 and 17 go, while 12
                // would stay and fail the test.
                std::erase_if(numbers,
                              [](int number) { return number < 8 || number > 16 || number % 2 == 1; });
                EXPECT_EQ(numbers, std::vector<int>()) << form << reference.substr(0, 9);
            }
        }
    }
}

// Viewers may read an object stream that we don't read, and find references in it.
TEST(Saving, NoNewObjectHasANumberThatAnOddObjectStreamRefersTo) {
    const struct {
        const char *what, *type;
        int moreObjects;
        bool isDamaged;
    } cases[] = {{"a stream of another type", "/Type/Objects", 0, false},
                 {"damaged data", "/Type/ObjStm", 0, true},
                 {"more than we unpack", "/Type/ObjStm", 3'000'000, false}};
    for (const auto& [what, type, moreObjects, isDamaged] : cases) {
        // An object stream begins with pairs of number and offset. Three million more pairs of
        // four bytes put 12 million bytes in front of the object itself.
        const std::string table = "6 0 " + repeated("6 0 ", moreObjects);
        const std::string text = table + "[7 0 R]" + std::string(99, ' ');
        const auto packed =
            packWithFlate({reinterpret_cast<const std::uint8_t*>(text.data()), text.size()}).value();
        std::string data(packed.begin(), packed.end());
        data.back() ^= isDamaged ? 1 : 0;  // a part of the checksum
        PdfBuilder pdf = PdfBuilder::withPages(1);
        pdf.objects[5] =
            streamObject(type + ("/N 1/First " + std::to_string(table.size())) + "/Filter/FlateDecode", data);
        // Object 6 stands in object 5.
        OpenDocument open(withPlaces(pdf.build(PdfBuilder::XREF_STREAM), 6, {{2, 5}}));
        ASSERT_EQ(open.result, LOAD_DONE);
        EXPECT_EQ(addMark(open.document, "new")->getNumber(), 8U) << what;
    }
}

// The search for references would take very long if it read the same bytes for thousands of object streams.
TEST(Saving, SearchesTheSameObjectStreamOnlyOnce) {
    for (const std::size_t distance : {0, 1}) {
        std::string file = PdfBuilder::withPages(1).build(PdfBuilder::XREF_STREAM);
        std::vector<Place> places;
        for (std::size_t i = 0; i < 50; ++i) {
            // The numbers 6 to 55 lead to the one stream below: all to the same position when the
            // distance is 0, otherwise to 50 positions in the white space before it.
            places.push_back({1, file.size() + i * distance});  // white space may precede an object
        }
        for (std::size_t i = 0; i < 50; ++i) {
            // The numbers 56 to 105 claim to stand in the object streams 6 to 55, so each of those
            // is a candidate for the search.
            places.push_back({2, 6 + i});
        }
        file += std::string(50, ' ') + "6 0 obj\n" +
                streamObject("/Type/Objects", "[106 0 R]" + std::string(100'000, ' ')) + "\nendobj\n";
        OpenDocument open(withPlaces(file, 6, places));
        ASSERT_EQ(open.result, LOAD_DONE);
        if (distance == 0) {
            EXPECT_EQ(addMark(open.document, "new")->getNumber(), 107U);
        } else {
            // With 50 different positions, the same data counts as 50 streams of over 100000 bytes
            // each. Then adding an object has to fail instead of taking very long.
            EXPECT_THROW(addMark(open.document, "new"), std::runtime_error);
        }
    }
}

TEST(Saving, ANumberMayHaveBelongedToAnObjectStream) {
    const std::string old = PdfBuilder::withPages(1).build(PdfBuilder::OBJECT_STREAMS);
    ASSERT_NE(old.find("5 0 obj\n<</Type/ObjStm"), std::string::npos);
    PdfBuilder revision = PdfBuilder::withPages(1);
    revision.objects[3] = "<</Type/Page/Parent 2 0 R/Contents 5 0 R>>";
    // The update gives number 5, which was an object stream, to the contents of the page. A whole
    // save leaves object streams out, so it has to go by what 5 is now, or the contents would be
    // lost.
    revision.objects[5] = streamObject("", "1 0 0 rg 0 0 9 9 re f");
    OpenDocument open(revision.update(old, PdfBuilder::XREF_STREAM));
    ASSERT_EQ(open.result, LOAD_DONE);
    const std::string whole = saved(open.document, false);
    expectClean(whole);
    EXPECT_NE(whole.find("1 0 0 rg"), std::string::npos);
}

TEST(Saving, AShorterFileReplacesALongerOne) {
    OpenDocument longer(PdfBuilder::withPages(50).build());
    const TemporaryFolder folder;
    std::stringstream memory;
    std::fstream file(folder.file("a.pdf"),
                      std::ios::in | std::ios::out | std::ios::trunc | std::ios::binary);
    // Bytes left over from the longer file would end with its own "startxref". Readers begin
    // there, so they would be led to the old cross references.
    for (const int pages : {49, 1}) {
        OpenDocument shorter(PdfBuilder::withPages(pages).build());
        for (std::ostream* const stream : std::initializer_list<std::ostream*>{&memory, &file}) {
            longer.document.save(*stream, false);
            shorter.document.save(*stream, false);
        }
        // The stream is still open here, so save() must have handed over its bytes before it
        // returned.
        for (const std::string& bytes : {memory.str(), readFile(folder.file("a.pdf"))}) {
            expectClean(bytes);
            // Counts in the raw bytes, so pages of the longer file would show up even if nothing
            // referred to them.
            EXPECT_EQ(countOf(bytes, "50 50 re f"), pages);
            EXPECT_EQ(OpenDocument(bytes).document.getPageNum(), pages);
        }
    }
}
