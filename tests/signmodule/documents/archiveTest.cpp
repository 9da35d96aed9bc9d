// After a document for archives (PDF/A-1b) was signed or got a new title, it is still valid PDF/A-1b.

#include <gmock/gmock.h>

#include <regex>

#include "operations/settings/fileInfo.h"
#include "operations/toolkit.h"
#include "signmodule/documents/documents.h"
#include "support/pdfBox.h"
#include "support/pictureFiles.h"

using namespace PdfDigSigSub;

namespace {

// The shortest valid colour profile.
std::string colorProfile() {
    std::string profile(132, '\0');
    const auto put = [&](std::size_t at, const std::string& bytes) {
        // Replaces as many bytes as it puts in, so the profile keeps its 132 bytes.
        profile.replace(at, bytes.size(), bytes);
    };
    put(3, "\x84");
    put(8, "\x02");
    put(12, "mntrRGB XYZ ");
    put(36, "acsp");
    // The length is given because the text contains zero bytes, at which a plain literal would
    // end.
    put(68, std::string("\0\0\xF6\xD6\0\x01\0\0\0\0\xD3\x2D", 12));
    return profile;
}

// A document for archives with these descriptions in its metadata.
std::string archived(const std::string& descriptions, const std::string& date) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.header = "%PDF-1.4";
    // /Info has to name object 9, which is set below. PDF/A also demands an /ID in the trailer.
    pdf.trailer = "/Root 1 0 R/Info 9 0 R/ID[<00><00>]";
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/Metadata 8 0 R/OutputIntents[<</Type/OutputIntent/S/GTS_PDFA1"
        "/OutputConditionIdentifier(Screen)/DestOutputProfile 7 0 R>>]>>";
    pdf.objects[7] = streamObject("/N 3", colorProfile());
    // The comment with &, ' and " can lead a careless search for quotes or markup astray. StaySo
    // compares from its end to the line of blanks before the packet's end, so both have to stay as
    // they are.
    pdf.objects[8] = streamObject(
        "/Type/Metadata/Subtype/XML",
        "<?xpacket begin='' id='W5M0MpCehiHzreSzNTczkc9d'?>\n<x:xmpmeta xmlns:x='adobe:ns:meta/'><rdf:RDF "
        "xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'>\n<rdf:Description rdf:about='' "
        "pdfaid:part='1' "
        "pdfaid:conformance='B' xmlns:pdfaid='http://www.aiim.org/pdfa/ns/id/'/><!-- &'\" -->\n" +
            descriptions + "</rdf:RDF></x:xmpmeta>\n    \n<?xpacket end=\"w\"?>");
    // The text goes in as it is, so a caller can pass more entries than a date.
    pdf.objects[9] = "<<" + date + ">>";
    return pdf.build();
}

// Returns the newest metadata in the file. If they contain the date of the newest /ModDate, "DATE" takes its
// place.
std::string metadataOf(const std::string& file) {
    // Updates are appended to a file, so the last packet is the newest.
    const std::size_t start = file.rfind("<?xpacket begin"), end = file.find("<?xpacket end", start);
    // The label has 12 characters, so this is the place of the year's first digit. With its blank
    // it doesn't match the /ModDate(D: that the tests put into their sources.
    const std::size_t date = file.rfind("/ModDate (D:") + 12;
    const auto part = [&](std::size_t at, std::size_t length) { return file.substr(date + at, length); };
    // Turns the PDF form into the XMP form: 20240102030405+01'00' becomes
    // 2024-01-02T03:04:05+01:00. The apostrophe at place 17 is left out.
    const std::string shown = part(0, 4) + "-" + part(4, 2) + "-" + part(6, 2) + "T" + part(8, 2) + ":" +
                              part(10, 2) + ":" + part(12, 2) + part(14, 3) + ":" + part(18, 2);
    std::string metadata = file.substr(start, end - start);
    const std::size_t place = metadata.find(shown);
    return place == std::string::npos ? metadata : metadata.replace(place, shown.size(), "DATE");
}

class ArchivedDocuments : public Documents {};

}  // namespace

TEST_F(ArchivedDocuments, StaySo) {
    const std::string basic = "xmlns:xmp='http://ns.adobe.com/xap/1.0/'",
                      about = "<rdf:Description rdf:about='' ";
    const std::string element =
        about + basic + "><xmp:ModifyDate>2024-01-02T03:04:05Z</xmp:ModifyDate></rdf:Description>";
    const std::string date = "/ModDate(D:20240102030405Z)";
    SigningJob visible(certificateOf(TestPki::signer()));
    SigningJob invisible = visible, picture = visible, onPage = visible, certified = visible;
    invisible.settings.appearanceType = 0;
    // A new field drops the page and the corners from visibleField(), and only the name is set
    // again.
    invisible.settings.sigField = WynSigField();
    invisible.settings.sigField.name = u"Signature";
    certified.settings.signType = 4;
    const std::string seal = stores.folder.file("seal.png"), gray = stores.folder.file("gray.pgm");
    writeFile(gray, pnmPicture(1));
    // PDF/A-1 forbids transparency, so a picture with an alpha channel is the hard case.
    writeFile(seal, runPipeline({{"pnmtopng", "-alpha=" + gray}}, pnmPicture(1)));
    for (SigningJob* const job : {&picture, &onPage}) {
        job->certificate.graphicType = 3;
        job->certificate.filePath = std::u16string(seal.begin(), seal.end()).c_str();
    }
    onPage.settings.appearanceType = 2;

    // The first six cases have a date in the metadata and in the information dictionary. The last
    // three have neither, so signing has to add one: as an element, as an attribute, or in a
    // description of its own.
    const struct {
        const char* name;
        const SigningJob& job;
        std::string descriptions, date;
        std::string changed = {};  // the descriptions after signing; when empty, only their date changes
    } cases[] = {
        {"visible", visible, element, date},
        {"invisible", invisible, element, date},
        {"picture", picture, element, date},
        {"on the page", onPage, element, date},
        {"certified", certified, element, date},
        {"attribute", invisible, about + basic + " xmp:ModifyDate=\"2024-01-02T03:04:05Z\"/>", date},
        {"other element", invisible,
         about + basic + "><xmp:CreatorTool>X</xmp:CreatorTool></rdf:Description>", "",
         about + basic +
             "><xmp:ModifyDate>DATE</xmp:ModifyDate><xmp:CreatorTool>X</xmp:CreatorTool></rdf:Description>"},
        {"other attribute", invisible, about + basic + " xmp:CreatorTool='X'/>", "",
         about + basic + " xmp:ModifyDate=\"DATE\" xmp:CreatorTool='X'/>"},
        {"nothing", invisible, "", "",
         "<rdf:Description rdf:about=\"\" xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\"><xmp:ModifyDate>DATE"
         "</xmp:ModifyDate></rdf:Description>\n"},
    };
    std::vector<std::string> files;
    const auto keep = [&](const std::string& name, const std::string& bytes) {
        files.push_back(stores.folder.file((name + ".pdf").c_str()));
        writeFile(files.back(), bytes);
    };
    for (const auto& [name, given, descriptions, modified, changed] : cases) {
        const std::string source = archived(descriptions, modified);
        // Puts DATE in place of 2024-01-02T03:04:05Z, as metadataOf() does with the new date.
        const std::string expected =
            changed.empty() ? std::regex_replace(descriptions, std::regex("2024[-0-9:T]*Z"), "DATE")
                            : changed;
        // The sources are checked too, so a fault that was there before signing shows under its
        // own name.
        keep(std::string(name) + ", source", source);
        for (const int linearizes : {0, 1}) {
            SCOPED_TRACE(name + std::string(linearizes ? " for the web" : ""));
            SigningJob job = given;
            job.output.linearizeFlags = linearizes;
            const Written first = add(source, job);
            ASSERT_EQ(first.code, 0);
            EXPECT_EQ(verify(first.bytes), WYN_VERIFY_VALID);
            // The match runs from the fixed comment to the padding, so anything added before or
            // after the descriptions makes it fail.
            EXPECT_THAT(metadataOf(first.bytes),
                        testing::HasSubstr("-->\n" + expected + "</rdf:RDF></x:xmpmeta>\n    \n"));
            keep(name + std::string(linearizes ? ", for the web" : ", signed"), first.bytes);
        }
    }
    // Each case keeps its source, the signed file and the one for the web, so files[1] is the
    // visible signature of the first case.
    keep("signed twice", sign(readFile(files[1]), u"Second"));
    for (const char* const title : {"New", ""}) {
        QMPlexaCP::QmFileInfo settings;
        settings.setStringData(QMPlexaCP::STRING_TITLE, title);
        // The information dictionary has entries that the metadata lack, and PDF/A-1 wants the two
        // to agree. The empty title is a case of its own.
        std::istringstream in(archived(element, date + "/Title(Old)/Author(Ann)/Subject()"));
        std::ostringstream out;
        QMPlexaCP::QmToolkit().changeInformation(in, "", out, settings);
        keep(std::string("titled ") + title, out.str());
    }
    EXPECT_EQ(archiveFaults(files), "");
}

// When a document isn't PDF/A, signing doesn't change its metadata, and adds no entries that only PDF/A
// needs.
TEST_F(ArchivedDocuments, AreNoOthers) {
    std::string other = archived("", "");
    // Both names have 12 characters, so the stream's length and the offsets in the file stay
    // right.
    other.replace(other.find("www.aiim.org"), 12, "www.acme.org");
    const std::string file = sign(other);
    EXPECT_EQ(metadataOf(file), metadataOf(other));
    EXPECT_EQ(file.find("/CIDSet"), std::string::npos);
    EXPECT_EQ(file.find("/CIDToGIDMap"), std::string::npos);
}
