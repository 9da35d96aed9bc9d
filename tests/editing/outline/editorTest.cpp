#include <gmock/gmock.h>

#include "editing/outline/editScreenShow.h"
#include "openEditor.h"
#include "pdfbase/page/page.h"
#include "support/pdfBuilder.h"
#include "support/processorTime.h"
#include "support/protectedPdf.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace PDFOLAnnotsEdit {
namespace {

using namespace PdfCommon;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

PassWordTD password(std::string_view text) {
    PassWordTD block;
    block.assign(text);
    return block;
}

EncryptOptionTD request(std::string_view user, std::string_view owner, int rights = -4) {
    EncryptOptionTD option;
    option.userPassword = password(user);
    option.ownerPassword = password(owner);
    option.permissions = rights;
    option.revision = 3;
    option.keyLength = 128;
    return option;
}

// Adds a note with this text to a page.
CAnnotsOperation& addNote(CPdfOLAnnotsEdit& editor, const std::u16string& text, int page = 1) {
    CAnnotsOperation& note = editor.createNewAnnot(ANNOT_TEXT, page);
    AnnotBaseData base = placedAt({10, 50, 30, 32});
    base.contents = text;
    EXPECT_TRUE(note.setBaseData(base) && note.setTextData({"Note"}));
    return note;
}

std::vector<std::u16string> notesOf(CPdfOLAnnotsEdit& editor, int page = 1) {
    std::vector<std::u16string> texts;
    for (auto* note = &editor.findFirstAnnot(page); note->getAnnot(); note = &editor.findNextAnnot()) {
        texts.push_back(note->getAnnot()->getContents());
    }
    return texts;
}

void answersNothing(CAnnotsOperation& operation) {
    AnnotBaseData base;
    MarkUpAnnot markUp;
    TextAnnot note;
    LinkAnnot link;
    AnnotFAttach file;
    EXPECT_EQ(operation.getAnnot(), nullptr);
    EXPECT_EQ(operation.getAnnotsType(), ANNOT_OTHER);
    EXPECT_FALSE(operation.setBaseData(base) || operation.getBaseData(base) ||
                 operation.setMarkUpData(markUp) || operation.getMarkUpData(markUp) ||
                 operation.setTextData(note) || operation.getTextData(note) || operation.setLinkData(link) ||
                 operation.getLinkData(link) || operation.setFAttachData(file) ||
                 operation.getFAttachData(file));
}

}  // namespace

TEST(Editor, WritesNothingWithoutADocument) {
    const std::string file = protectPdf(PdfBuilder::withPages(1).build(), "u", "o");
    const struct {
        std::string file;
        const char* password;
        PDFSTATE status;
        PassWordTypeOU passwordState;
    } cases[] = {{file, "wrong", STATE_WRONG_PASSWORD, PASSWORD_WRONG},
                 {file, "", STATE_WRONG_PASSWORD, PASSWORD_WRONG},
                 {"no PDF", "", STATE_LOAD_ERROR, PASSWORD_NONE_FITS},
                 {"", "", STATE_LOAD_ERROR, PASSWORD_NONE_FITS}};
    const TemporaryFolder folder;
    for (const auto& c : cases) {
        writeFile(folder.file("in.pdf"), c.file);
        writeFile(folder.file("out.pdf"), "kept");
        PDFSTATE status = STATE_LOADED;
        CPdfOLAnnotsEdit byPath(folder.file("in.pdf").c_str(), status,
                                reinterpret_cast<const unsigned char*>(c.password),
                                static_cast<unsigned>(std::string(c.password).size()));
        EXPECT_EQ(status, c.status);
        EXPECT_EQ(byPath.PDFOLAnnotsOutput(folder.file("out.pdf").c_str()), 1);
        EXPECT_EQ(readFile(folder.file("out.pdf")), "kept");

        OpenEditor open(c.file, c.password);
        EXPECT_EQ(open.status, c.status);
        EXPECT_EQ(open.editor.GetEncryptState(), c.passwordState);
        std::ostringstream output;
        EXPECT_EQ(open.editor.PDFOLAnnotsOutput(output), 1);
        EXPECT_EQ(output.str(), "");
        answersNothing(open.editor.createNewAnnot(ANNOT_TEXT, 1));
        answersNothing(open.editor.findFirstAnnot(1));
        answersNothing(open.editor.findNextAnnot());
        OutlineTD bookmark;
        EXPECT_EQ(open.editor.PdfAddOutline(bookmark), 101);
        EXPECT_FALSE(open.editor.deleteAllAnnots(0) || open.editor.SetDestEncryptOption(request("a", "")));
    }
}

TEST(Editor, EditsProtectedDocuments) {
    for (const std::vector<std::string>& options :
         {std::vector<std::string>{"128"}, {"128", "--use-aes=y"}}) {
        OpenEditor open(protectPdf(PdfBuilder::withPages(1).build(), "u", "o", options), "o");
        addNote(open.editor, u"秘密");
        AnnotFAttach file;
        file.fileName = "a.txt";
        file.contentStream2 = std::make_shared<std::istringstream>("content");
        file.contentLength2 = 7;
        EXPECT_TRUE(open.editor.createNewAnnot(ANNOT_FILE_ATTACHMENT, 1).setFAttachData(file));
        OutlineTD bookmark;
        bookmark.common.title = u"章";
        EXPECT_EQ(open.editor.PdfAddOutline(bookmark), 0);

        const TemporaryFolder folder;
        const std::string output = open.write();
        writeFile(folder.file("out.pdf"), output);
        expectClean(output, "u");
        EXPECT_EQ(runTool({"pdfdetach", "-upw", "u", "-saveall", "-o", folder.path(), folder.file("out.pdf")})
                      .exitCode,
                  0);
        EXPECT_EQ(readFile(folder.file("a.txt")), "content");
        OpenEditor again(output, "u");
        EXPECT_THAT(notesOf(again.editor), ElementsAre(u"秘密", u""));
        EXPECT_EQ(again.editor.Outline_FindFirst(0, bookmark), TRACK_FOUND);
        EXPECT_EQ(bookmark.common.title, u"章");
    }
}

TEST(Editor, Protection) {
    const std::string plain = PdfBuilder::withPages(1).build();
    const std::string encrypted = protectPdf(plain, "u", "o", {"128", "--print=none"});
    EncryptOptionTD oddLength = request("a", "b");
    oddLength.keyLength = 56;
    EncryptOptionTD keepBoth = request("", "");
    keepBoth.sourcePasswords = KEEP_BOTH_PASSWORDS;
    EncryptOptionTD keepUser = request("", "newOwner");
    keepUser.sourcePasswords = KEEP_USER_PASSWORD;
    const struct {
        std::string file;
        const char* opened;
        EncryptOptionTD option;
        bool isProtected;
        const char *password, *seen;
    } cases[] = {
        {plain, "", request("a", "b"), true, "a", "R3 P-4 user"},
        {plain, "", request("same", "same"), true, "same", "R3 P-4 owner user"},
        {plain, "", request("", "", 4), true, "", "R3 P-3900 owner user"},
        {plain, "", request("", ""), false, "", "plain"},
        {plain, "", oddLength, false, "", "plain"},
        {encrypted, "o", request("a", "b", 4), true, "b", "R3 P-3900 owner"},
        {encrypted, "o", request("", ""), false, "", "plain"},
        {encrypted, "o", oddLength, false, "o", "R3 P-2056 owner"},
        {encrypted, "o", keepBoth, true, "o", "R3 P-4 owner"},
        {encrypted, "o", keepUser, true, "u", "R3 P-4 user"},
        // The editor knows only the user's password. So it refuses to keep both, and the protection stays as
        // it was.
        {encrypted, "u", keepBoth, false, "o", "R3 P-2056 owner"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(std::string(c.opened) + " " + c.seen);
        OpenEditor open(c.file, c.opened);
        EXPECT_EQ(open.editor.SetDestEncryptOption(c.option), c.isProtected);
        EXPECT_EQ(protectionOf(open.write(), c.password), c.seen);
    }

    OpenEditor open(plain);
    EncryptionTD denied;
    denied.userPassword = password("two");
    denied.denied.copy = 1;
    denied.keyLength = 128;
    EXPECT_TRUE(open.editor.SetEncryptionTD(denied));
    StrVector values = {"value"};
    std::string name = "Custom";
    EXPECT_TRUE(open.editor.addEncryptNameString(name, values));
    StmVector streams;
    std::istringstream one("one");
    std::istringstream two("two");
    streams.push_back(one);
    streams.push_back(two);
    std::string list = "/List";
    EXPECT_TRUE(open.editor.addEncryptNameString(list, streams));
    for (std::string reserved : {"/O", "U", "/Filter", "Recipients"}) {
        EXPECT_FALSE(open.editor.addEncryptNameString(reserved, values)) << reserved;
    }
    const std::string output = open.write();
    EXPECT_EQ(protectionOf(output, "two"), "R3 P-20 owner user");
    EXPECT_THAT(output, HasSubstr("/Custom (value)"));
    EncryptionTD read;
    EXPECT_TRUE(OpenEditor(output, "two").editor.GetEncryptionTD(read));
    EXPECT_EQ(read.denied, denied.denied);
}

TEST(Editor, LeavesFormFieldsWhenItDeletes) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[10 0 R]>>>>";
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[11 0 R 10 0 R]>>";
    pdf.objects[10] = "<</Type/Annot/Subtype/Widget/FT/Sig/T(field)/Rect[0 0 9 9]>>";
    pdf.objects[11] = "<</Type/Annot/Subtype/Text/Rect[0 0 9 9]>>";
    for (const bool all : {false, true}) {
        OpenEditor open(pdf.build());
        EXPECT_TRUE(all ? open.editor.deleteAllAnnots(0)
                        : open.editor.deleteAnnot(open.editor.findFirstAnnot(1), 1));
        EXPECT_TRUE(open.editor.deleteAllAnnots(2));
        OpenEditor again(open.write());
        answersNothing(again.editor.findFirstAnnot(1));
        const auto* const left =
            PDF_Base::objectAs<PDF_Base::PDFObjectArray>(again.editor.getDocument()->getPage(1)->getAnnots());
        EXPECT_EQ(left ? left->elements.size() : 0, 1U);
    }
}

TEST(Editor, DeletesNothingForANumberBehindTheLastPage) {
    OpenEditor open(PdfBuilder::withPages(2).build());
    addNote(open.editor, u"kept");
    EXPECT_FALSE(open.editor.deleteAllAnnots(3));
    EXPECT_THAT(notesOf(open.editor), ElementsAre(u"kept"));
    EXPECT_TRUE(open.editor.deleteAllAnnots(-1));
    EXPECT_THAT(notesOf(open.editor), ElementsAre());
}

TEST(Editor, HandlesOfWhatIsGoneAnswerNothing) {
    std::vector<CAnnotsOperation> kept;
    std::weak_ptr<CAnnotsOperation> known;
    {
        OpenEditor open(PdfBuilder::withPages(2).build());
        CPdfOLAnnotsEdit& editor = open.editor;
        CAnnotsOperation& deleted = addNote(editor, u"deleted");
        kept.push_back(deleted);
        EXPECT_EQ(&editor.findFirstAnnot(1), &deleted);  // the editor returns the same object again
        EXPECT_FALSE(editor.deleteAnnot(deleted, 2));
        EXPECT_TRUE(editor.deleteAnnot(deleted, 1));
        answersNothing(deleted);
        EXPECT_FALSE(editor.deleteAnnot(deleted, 1));

        CAnnotsOperation& created = editor.createNewAnnot(ANNOT_TEXT, 1);
        kept.push_back(created);
        EXPECT_TRUE(editor.deleteAllAnnots(1));
        answersNothing(created);

        kept.push_back(addNote(editor, u"closed"));
        PDF_Base::PDFDocument other;
        CPdfOLAnnotsEdit copy(editor);
        copy.setDocument(&other);
        answersNothing(kept.back());
        EXPECT_EQ(editor.getDocument(), &other);
        editor.setDocument(nullptr);
        EXPECT_EQ(editor.PdfGetPDFPageNum(), 0);
    }
    {
        OpenEditor open(PdfBuilder::withPages(1).build());
        kept.push_back(addNote(open.editor, u"the editor's end"));
        known = open.editor.findFirstAnnot(1).weak_from_this();
        EXPECT_FALSE(known.expired());
    }
    EXPECT_TRUE(known.expired());
    for (CAnnotsOperation& operation : kept) {
        answersNothing(operation);
    }
}

TEST(Editor, DeletesWhileItLists) {
    OpenEditor open(PdfBuilder::withPages(1).build());
    for (const char16_t* text : {u"1", u"2", u"3", u"4", u"5", u"6"}) {
        addNote(open.editor, text);
    }
    int position = 0;
    for (auto* note = &open.editor.findFirstAnnot(1); note->getAnnot(); note = &open.editor.findNextAnnot()) {
        if (++position % 2 == 1) {
            EXPECT_TRUE(open.editor.deleteAnnot(*note, 1));
        }
        if (position == 2) {
            addNote(open.editor, u"added");
        }
    }
    EXPECT_EQ(position, 6);  // only those that were there when the listing began
    EXPECT_THAT(notesOf(open.editor), ElementsAre(u"2", u"4", u"6", u"added"));

    // Each output has all notes that exist at that time.
    const std::string first = open.write();
    addNote(open.editor, u"later");
    OpenEditor early(first);
    EXPECT_THAT(notesOf(early.editor), ElementsAre(u"2", u"4", u"6", u"added"));
    OpenEditor late(open.write());
    EXPECT_THAT(notesOf(late.editor), ElementsAre(u"2", u"4", u"6", u"added", u"later"));
}

TEST(Editor, DeletesManyRepliesBehindManyNotes) {
    std::string annotations;
    for (const char* const entries : {"", "/IRT 10 0 R"}) {
        annotations += *entries ? "10 0 R " : "";
        for (int i = 0; i < 100'000; ++i) {
            annotations += std::string("<</Subtype/Text") + entries + ">>";
        }
    }
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[" + annotations + "]>>";
    pdf.objects[10] = "<</Subtype/Text/Contents(note)>>";
    OpenEditor open(pdf.build());
    CAnnotsOperation* note = &open.editor.findFirstAnnot(1);
    for (AnnotBaseData base; note->getBaseData(base) && base.contents != u"note";) {
        note = &open.editor.findNextAnnot();
    }
    const ProcessorTime time;
    EXPECT_TRUE(open.editor.deleteAnnot(*note, 1));
    EXPECT_LT(time.seconds(), 10);
    EXPECT_EQ(notesOf(open.editor).size(), 100'000U);
}

TEST(Editor, NothingIsWrittenBeforeATypedCall) {
    OpenEditor open(PdfBuilder::withPages(1).build());
    CAnnotsOperation& note = open.editor.createNewAnnot(ANNOT_TEXT, 1);
    AnnotBaseData base = placedAt({0, std::numeric_limits<float>::infinity(), 1, 1});
    EXPECT_TRUE(note.setBaseData(base));
    EXPECT_FALSE(note.setTextData({"Note"}));
    EXPECT_THAT(open.write(), Not(HasSubstr("/Annots")));
    EXPECT_TRUE(note.setBaseData(placedAt({0, 50, 0, 50})));
    EXPECT_TRUE(note.setTextData({"Note"}));
    EXPECT_TRUE(note.getBaseData(base));
    // The given rectangle was empty, so the note got the size of its picture.
    EXPECT_EQ(base.rect, (RectangleAnnot{0, 50, 18, 30}));
}

TEST(Editor, Information) {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[9] = "<</Title(old)/CreationDate(D:20070809101112+09'00')/Own(kept)>>";
    pdf.trailer = "/Root 1 0 R/Info 9 0 R";
    OpenEditor open(pdf.build());
    const auto information = std::make_unique<PdfInfoDic>();
    ASSERT_TRUE(open.editor.GetSourceInfoDic(*information));
    EXPECT_EQ(information->creationDate.year, 2007);
    const std::u16string title(4095, u'x');
    title.copy(information->title, title.size());
    EXPECT_TRUE(open.editor.SetDestInfoDic(*information));
    OpenEditor again(open.write());
    ASSERT_TRUE(again.editor.GetSourceInfoDic(*information));
    EXPECT_EQ(information->creationDate, (DateDic{2007, 8, 9, 10, 11, 12, '+', 9, 0}));
    EXPECT_EQ(std::u16string(information->title), title);
}

TEST(Editor, PagesAndQuickLook) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/OpenAction[5 0 R/Fit]>>";
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 50]/Rotate -90>>";
    pdf.objects[5] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 50]/Rotate 45>>";
    OpenEditor open(pdf.build());
    int rotation = 0;
    EXPECT_EQ(open.editor.getPageRotation(1, rotation), 0);
    EXPECT_EQ(rotation, 270);
    EXPECT_EQ(open.editor.getPageRotation(2, rotation), 1);
    EXPECT_EQ(rotation, 45);
    float width = 0;
    float height = 0;
    EXPECT_EQ(open.editor.PdfGetPageSize(width, height, 1), 0);
    EXPECT_EQ(width, 50);
    EXPECT_EQ(open.editor.PdfGetPageSize(width, height, 3), 1);

    std::istringstream source(pdf.build());
    ScreenInfoTD info;
    EXPECT_TRUE(CPDFOLEditScreenShow(source, nullptr, 0).GetScreenInfo(info));
    EXPECT_EQ(info.page, 2);
    EXPECT_EQ(info.method, METHOD_NONE);
    std::istringstream other("no PDF");
    EXPECT_FALSE(CPDFOLEditScreenShow(other, nullptr, 0).GetScreenInfo(info));
}

// The editor reads, changes and deletes each of these annotations without taking long.
TEST(Editor, HostileAnnotations) {
    const auto many = [](const std::string& text, int count) {
        std::string all;
        for (int i = 0; i < count; ++i) {
            all += text;
        }
        return all;
    };
    const std::string hostile[] = {
        "<</Subtype/Text/Popup 10 0 R>>",
        "<</Subtype/Text/Popup 1 0 R>>",
        "<</Subtype/Text/Popup 12 0 R>>",
        "<</Subtype/Text/Border[0 0 1[" + many("1 ", 1'000'000) + "]]>>",
        "<</Subtype/Stamp/C[" + many("1 ", 1'000'000) + "]/BS 10 0 R>>",
        "<</Subtype/Link/Border" + many("[", 400) + many("]", 400) + ">>",
        "<</Subtype/Text/Rect[9 9 0 0]>>",
        "<</Subtype/Text/Rect[0 0 1]>>",
        "<</Subtype/Text/Rect[1" + many("0", 99) + " 0 0 0]>>",
        "<</Subtype/FileAttachment/FS 10 0 R/EF<</F 10 0 R>>/F 10 0 R>>",
        "<</Subtype/Link/A 10 0 R/S/GoToR/F 10 0 R/D 10 0 R>>",
        "<</Subtype/Stamp/InkList[" + many("13 0 R ", 100'000) + "]>>",
    };
    for (const std::string& annotation : hostile) {
        SCOPED_TRACE(annotation.substr(0, 60));
        PdfBuilder pdf = PdfBuilder::withPages(2);
        pdf.objects[3] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[10 0 R]>>";
        pdf.objects[5] = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[12 0 R]>>";
        pdf.objects[10] = annotation;
        pdf.objects[12] = "<</Subtype/Text/Contents(other)>>";
        pdf.objects[13] = "[" + many("1 ", 100'000) + "]";
        OpenEditor open(pdf.build());
        CAnnotsOperation& operation = open.editor.findFirstAnnot(1);
        AnnotBaseData base;
        MarkUpAnnot markUp;
        AnnotFAttach file;
        LinkAnnot link;
        PDF_Base::InkAnnot ink;
        EXPECT_TRUE(operation.getBaseData(base) && operation.getMarkUpData(markUp));
        EXPECT_FALSE(markUp.popup);
        operation.getFAttachData(file);
        operation.getLinkData(link);
        EXPECT_FALSE(operation.getInkData(ink));
        base.contents = u"changed";
        EXPECT_TRUE(operation.setBaseData(base) && operation.setTextData({"Note"}));
        EXPECT_TRUE(open.editor.deleteAnnot(operation, 1));
        OpenEditor again(open.write());
        EXPECT_THAT(notesOf(again.editor, 2), ElementsAre(u"other"));
    }
}

TEST(Editor, TellsWhatWasSetAndStillWritesIt) {
    OpenEditor open(protectPdf(PdfBuilder::withPages(2).build(), "u", "o", {"128", "--use-aes=y"}), "o");
    CPdfOLAnnotsEdit& editor = open.editor;
    editor.SetUriEntry({"http://a.example/", 17, 0});
    editor.SetPageLayout(PdfCommon::LAYOUT_ONE_COLUMN);
    editor.SetPageMode(PdfCommon::MODE_USE_THUMBS);
    PdfCommon::URIEntry uri;
    PdfCommon::PDFPageLayout layout;
    PdfCommon::PDFPageMode mode;
    EXPECT_TRUE(editor.GetUriEntry(uri) && std::string(uri.uriText) == "http://a.example/");
    EXPECT_TRUE(editor.GetPageLayout(layout) && layout == PdfCommon::LAYOUT_ONE_COLUMN);
    EXPECT_TRUE(editor.GetPageMode(mode) && mode == PdfCommon::MODE_USE_THUMBS);
    PdfCommon::EncryptOptionTD security;
    EXPECT_TRUE(editor.GetEncryptOption(security));
    EXPECT_TRUE(editor.SetDestEncryptOption(security));

    for (int i = 0; i < 2; ++i) {
        const std::string file = open.write();
        EXPECT_THAT(file, testing::AllOf(testing::HasSubstr("/OneColumn"), testing::HasSubstr("/UseThumbs"),
                                         testing::HasSubstr("/URI <<")));
        EXPECT_EQ(protectionOf(file, "o"), "R4 P-4 owner");
    }
}

}  // namespace PDFOLAnnotsEdit
