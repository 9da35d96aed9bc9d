#include <gmock/gmock.h>

#include <fstream>
#include <random>

#include "openEditor.h"
#include "pdfbase/object/entries.h"
#include "support/environmentVariable.h"
#include "support/pdfBuilder.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace PDFOLAnnotsEdit {
namespace {

using namespace PdfCommon;

AnnotFAttach fileOf(const std::string& name, const std::string& content) {
    AnnotFAttach file;
    file.mask = OLFileSpecTD::FILE_NAME;
    file.fileName = name;
    file.contentStream2 = std::make_shared<std::istringstream>(content);
    file.contentLength2 = static_cast<std::int64_t>(content.size());
    return file;
}

std::string randomBytes(std::size_t count) {
    std::mt19937 random(1);
    std::string bytes(count, '\0');
    for (char& byte : bytes) {
        byte = static_cast<char>(random());
    }
    return bytes;
}

std::string contentOf(const AnnotFAttach& file) {
    std::ostringstream content;
    content << file.contentStream->rdbuf();
    return content.str();
}

// A document with an attached file whose stream has these entries and bytes.
std::string attached(const std::string& entries, const std::string& data) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[10 0 R]>>";
    pdf.objects[10] = "<</Subtype/FileAttachment/Rect[0 0 9 9]/FS<</F(a)/EF<</F 11 0 R>>>>>>";
    pdf.objects[11] = streamObject(entries, data);
    return pdf.build();
}

}  // namespace

TEST(AttachedFiles, ComeBackAsTheyWere) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    const std::string content = randomBytes(10'000'000);
    OpenEditor open(PdfBuilder::withPages(1).build());
    AnnotFAttach file = fileOf("契約書 #1.bin", content);
    file.subtype = "application/x#2";
    EXPECT_TRUE(open.editor.createNewAnnot(ANNOT_FILE_ATTACHMENT, 1).setFAttachData(file));

    const TemporaryFolder folder;
    const std::string path = folder.file("out.pdf");
    EXPECT_EQ(open.editor.PDFOLAnnotsOutput(path.c_str()), 0);
    EXPECT_EQ(runTool({"pdfdetach", "-saveall", "-o", folder.path(), path}).exitCode, 0);
    EXPECT_TRUE(readFile(folder.file("契約書 #1.bin")) == content);

    OpenEditor again(readFile(path));
    CAnnotsOperation& operation = again.editor.findFirstAnnot(1);
    AnnotFAttach read;
    ASSERT_TRUE(operation.getFAttachData(read));
    EXPECT_EQ(read.fileName, file.fileName);
    EXPECT_EQ(read.subtype, "/x#232");
    EXPECT_TRUE(again.editor.outputFileAttachmentFile(operation, folder.file("copy").c_str()));
    EXPECT_TRUE(readFile(folder.file("copy")) == content);

    // Only the name is changed here, so the content stays.
    read.fileName = "b";
    EXPECT_TRUE(operation.setFAttachData(read));
    operation.forget();
    EXPECT_TRUE(contentOf(read) == content);  // the content outlives the operation
    again.editor.setDocument(again.editor.getDocument());
    EXPECT_TRUE(again.editor.findFirstAnnot(1).getFAttachData(read));
    EXPECT_EQ(read.fileName, "b");
    EXPECT_TRUE(contentOf(read) == content);
}

TEST(AttachedFiles, NamesAndKeys) {
    const struct {
        unsigned mask;
        const char *fileName, *macName, *dosName, *path;
        const char* written;
    } cases[] = {
        {5, "a", "", "d", "", "/DOS (d)/EF <</F "},
        {2, "", "m", "", "", "/EF <</Mac "},
        {0, "a", "", "", "", "/F (a)"},
        {0, "", "", "", "/tmp/p", "/F (/tmp/p)"},
    };
    for (const auto& c : cases) {
        OpenEditor open(PdfBuilder::withPages(1).build());
        AnnotFAttach file = fileOf(c.fileName, "content");
        file.mask = c.mask;
        file.macName = c.macName;
        file.dosName = c.dosName;
        file.path = c.path;
        EXPECT_TRUE(open.editor.createNewAnnot(ANNOT_FILE_ATTACHMENT, 1).setFAttachData(file));
        const std::string output = open.write();
        EXPECT_THAT(output, testing::HasSubstr(c.written));
        OpenEditor again(output);
        EXPECT_TRUE(again.editor.findFirstAnnot(1).getFAttachData(file));
        EXPECT_EQ(contentOf(file), "content");
    }
}

// Whoever saves a file of a stranger puts its name behind a folder.
TEST(AttachedFiles, HaveNamesInTheFolderWhereTheyAreSaved) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    const struct {
        std::string names;
        const char* read;
    } cases[] = {
        {"/F(a.txt)/UF(../../b.txt)", "b.txt"},
        {"/F(C:\\\\Users\\\\me\\\\c.txt)", "c.txt"},
        {"/F(D:d.txt)", "d.txt"},
        {"/F(..)", "attachment"},
        {"/F(a\\\\..)", "attachment"},
        {"/F(a/)", "attachment"},
        {"/Unix(/etc/e.txt)", "e.txt"},
        {"", "attachment"},
        {"/F(a..b)", "a..b"},
        {"/F(a)/UF(M\xE4rz.csv)", "März.csv"},
        {"/F(a)/UF(M\xC3\xA4rz.csv)", "März.csv"},
        {"/F(a)/UF<EFBBBF4DC3A4727A2E637376>", "März.csv"},
        {"/F(a)/UF<FEFF004D00E40072007A002E006300730076>", "März.csv"},
        {"/F(a)/UF<FEFF002E002E002F00E4>", "ä"},
    };
    for (const auto& [names, name] : cases) {
        SCOPED_TRACE(names);
        std::string file = attached("", "content");
        file.replace(file.find("/F(a)"), 5, names);
        OpenEditor open(file);
        CAnnotsOperation& operation = open.editor.findFirstAnnot(1);
        AnnotFAttach read;
        ASSERT_TRUE(operation.getFAttachData(read));
        EXPECT_EQ(read.fileName, name);
        // The document keeps its own names when somebody writes back what was read.
        const auto& specification = *PDF_Base::entry(operation.getAnnot()->getAnnotDictionary().get(), "/FS");
        EXPECT_TRUE(operation.setFAttachData(read));
        EXPECT_FALSE(specification.isModified());
    }
}

// /FS may be a string: the name of a file outside the document. The name stays when the annotation gets a
// content of its own.
TEST(AttachedFiles, KeepTheNameOfAFileElsewhere) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[10 0 R]>>";
    pdf.objects[10] = "<</Subtype/FileAttachment/Rect[0 0 9 9]/FS(report.txt)>>";
    OpenEditor open(pdf.build());
    AnnotFAttach file = fileOf("", "content");
    file.mask = 0;
    EXPECT_TRUE(open.editor.findFirstAnnot(1).setFAttachData(file));
    OpenEditor again(open.write());
    EXPECT_TRUE(again.editor.findFirstAnnot(1).getFAttachData(file));
    EXPECT_EQ(file.fileName, "report.txt");
    EXPECT_EQ(contentOf(file), "content");
}

TEST(AttachedFiles, FailuresChangeNothing) {
    OpenEditor open(attached("", "old content"));
    CAnnotsOperation& operation = open.editor.findFirstAnnot(1);
    AnnotFAttach cutShort = fileOf("new", "0123456789");
    ++cutShort.contentLength2;
    EXPECT_FALSE(operation.setFAttachData(cutShort));
    AnnotFAttach read;
    EXPECT_TRUE(operation.getFAttachData(read));
    EXPECT_EQ(read.fileName, "a");
    EXPECT_EQ(contentOf(read), "old content");
    CAnnotsOperation& created = open.editor.createNewAnnot(ANNOT_FILE_ATTACHMENT, 1);
    EXPECT_FALSE(created.setFAttachData(cutShort));
    EXPECT_EQ(created.getAnnot()->getIndirect(), nullptr);

    const TemporaryFolder folder;
    writeFile(folder.file("kept"), "kept");
    std::ofstream full("/dev/full");
    EXPECT_FALSE(open.editor.outputFileAttachmentFile(operation, full));
    EXPECT_FALSE(open.editor.outputFileAttachmentFile(operation, "/dev/full"));
    EXPECT_FALSE(open.editor.outputFileAttachmentFile(created, folder.file("kept").c_str()));

    // Content that can't be decoded isn't handed out as the file.
    OpenEditor damaged(attached("/Filter/FlateDecode", "no compressed data"));
    CAnnotsOperation& broken = damaged.editor.findFirstAnnot(1);
    EXPECT_TRUE(broken.getFAttachData(read));
    EXPECT_EQ(read.contentStream, nullptr);
    EXPECT_FALSE(damaged.editor.outputFileAttachmentFile(broken, folder.file("kept").c_str()));
    EXPECT_EQ(readFile(folder.file("kept")), "kept");
}

}  // namespace PDFOLAnnotsEdit
