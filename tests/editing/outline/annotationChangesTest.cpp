// When a record is written to an annotation, only the entries for changed values are written, and a picture
// that shows old values is removed. Everything else stays.

#include <gmock/gmock.h>

#include <functional>
#include <map>

#include "openEditor.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/page/page.h"
#include "support/environmentVariable.h"
#include "support/pdfBuilder.h"

namespace PDFOLAnnotsEdit {
namespace {

using namespace PdfCommon;
using PDF_Base::PDFDictionary;
using PDF_Base::PDFObject;
using testing::HasSubstr;

std::string textOf(PDFObject* object) {
    using namespace PDF_Base;
    std::string text;
    if (const auto* const number = numberIn(object)) {
        text = std::to_string(number->getReal());
    } else if (const auto* const name = objectAs<PDFName>(object)) {
        text = name->text();
    } else if (const auto* const string = objectAs<PDFString>(object)) {
        text = "(" + std::string(string->bytes()) + ")";
    } else if (const auto* const boolean = objectAs<PDFBoolean>(object)) {
        text = boolean->getValue() ? "true" : "false";
    } else if (const auto* const reference = objectAs<PDFIndirect>(object)) {
        text = std::to_string(reference->getNumber()) + " R";
    } else if (const auto* const array = objectAs<PDFObjectArray>(object)) {
        for (const auto& element : array->elements) {
            text += (text.empty() ? "" : " ") + textOf(element.get());
        }
        text = "[" + text + "]";
    } else if (const auto* const dictionary = objectAs<PDFDictionary>(object)) {
        for (const auto& [key, value] : dictionary->entries()) {
            text += key + " " + textOf(value.get()) + " ";
        }
        text = "<<" + text + ">>";
    }
    return text;
}

using Texts = std::map<std::string, std::string>;

Texts entriesOf(const CAnnotsOperation& operation) {
    Texts texts;
    for (const auto& [key, value] : operation.getAnnot()->getAnnotDictionary()->entries()) {
        texts[key] = textOf(value.get());
    }
    return texts;
}

std::string difference(const Texts& before, const Texts& after) {
    Texts all = before;
    all.insert(after.begin(), after.end());
    std::string keys;
    for (const auto& [key, value] : all) {
        const auto old = before.find(key);
        const auto now = after.find(key);
        if (old == before.end() || now == after.end() || old->second != now->second) {
            keys += (keys.empty() ? "" : " ") + key;
        }
    }
    return keys;
}

// A document of two pages. The first page has the entries in `page`, the annotation and a pop-up window.
std::string withAnnotation(const std::string& annotation,
                           const std::string& page = "/MediaBox[0 0 612 792]") {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[3] = "<</Type/Page/Parent 2 0 R/Annots[10 0 R 11 0 R]" + page + ">>";
    pdf.objects[10] = annotation;
    pdf.objects[12] = streamObject("/Type/XObject/Subtype/Form/BBox[0 0 9 9]", "");
    pdf.objects[11] = "<</Type/Annot/Subtype/Popup/Rect[300 300 400 400]/Open true/Parent 10 0 R/Own 5>>";
    return pdf.build();
}

const std::string reply = "<</Type/Annot/Subtype/Text/Rect[100 200 120 218]/Contents(" +
                          std::string(3000, 'x') +
                          ")/RC(<p>x</p>)/IRT 99 0 R/NM(id)/State(Accepted)/C[1 0 0]/CA .5/F "
                          "516/M(D:2020)/Border[0 0 1]/T(Me)/Subj(S)"
                          "/Popup 11 0 R/OC 98 0 R/Own(kept)";

struct Records {
    AnnotBaseData base;
    MarkUpAnnot markUp;
    TextAnnot note;
    StampAnnot stamp;
    LinkAnnot link;
};

}  // namespace

TEST(AnnotationChanges, TouchOnlyTheirEntries) {
    const std::string note = reply + "/Name/Comment>>";
    const std::string foreignIcon = reply + "/Name/Check/AP<</N 97 0 R>>>>";
    const std::string companyStamp =
        "<</Type/Annot/Subtype/Stamp/Rect[0 0 99 99]/Name/OurOwn/AP<</N 97 0 R>>/C[0 0 "
        "0]/M(D:20200101000000Z00'00')>>";
    const std::string scriptLink =
        "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/QuadPoints[0 0 9 0 9 9 0 "
        "9]/H/I/A<</S/JavaScript/JS(run\\(\\))>>>>";
    const std::string embeddedLink =
        "<</Type/Annot/Subtype/Link/Rect[0 0 9 9]/A<</S/GoToE/D(x)/T<</R/P>>>>>>";
    const struct {
        const char* what;
        std::string annotation;
        std::function<void(Records&)> edit;
        const char* changed;
    } cases[] = {
        {"nothing", note, [](Records&) {}, ""},
        {"colour", note,
         [](Records& r) {
             r.base.color = {0, 0, 0};
         },
         "/AP /C"},
        {"no colour", note, [](Records& r) { r.base.mask &= ~AnnotBaseData::COLOR; }, "/AP /C"},
        {"date", note,
         [](Records& r) {
             r.base.mask |= AnnotBaseData::CHANGE_DATE;
             r.base.modDate = {2024, 2, 3, 4, 5, 6, '+', 9, 0};
         },
         "/M"},
        {"contents", note, [](Records& r) { r.base.contents = u"日本"; }, "/Contents /RC"},
        {"place", note, [](Records& r) { r.base.rect.left += 5, r.base.rect.right += 5; }, "/Rect"},
        {"flags", note, [](Records& r) { r.base.flags |= 1; }, "/F"},
        {"border", note, [](Records& r) { r.base.borderWidth = 3; }, "/Border"},
        {"opacity", note, [](Records& r) { r.markUp.opacity = .25F; }, "/AP /CA"},
        {"author", note, [](Records& r) { r.markUp.title = u"You"; }, "/T"},
        {"icon", note, [](Records& r) { r.note.icon = "Key"; }, "/AP /Name /Rect"},
        {"unknown icon", note, [](Records& r) { r.note.icon = "Beetle"; }, "/AP /Name /Rect"},
        {"popup", note, [](Records& r) { r.markUp.popup->open = false; }, ""},
        {"no popup", note, [](Records& r) { r.markUp.popup.reset(); }, "/Popup"},
        {"colour of a foreign icon", foreignIcon,
         [](Records& r) {
             r.base.color = {0, 1, 0};
         },
         "/C"},
        {"nothing of a company's stamp", companyStamp, [](Records&) {}, ""},
        {"date of a company's stamp", companyStamp, [](Records& r) { r.base.modDate.year = 2021; }, "/M"},
        {"opacity of a company's stamp", companyStamp,
         [](Records& r) {
             r.markUp.opacity = .5F;
             r.markUp.mask |= MarkUpAnnot::OPACITY;
         },
         "/CA"},
        {"name of a company's stamp", companyStamp, [](Records& r) { r.stamp.name = "SBFinal"; },
         "/AP /Name /Rect"},
        {"border of a link", scriptLink,
         [](Records& r) {
             r.base.mask |= AnnotBaseData::BORDER_DICTIONARY;
             r.base.borderStyle = BORDER_STYLE_SOLID;
             r.base.borderWidth = 2;
         },
         "/BS"},
        {"place of a link", scriptLink, [](Records& r) { r.base.rect.top = 50; }, "/QuadPoints /Rect"},
        {"target of a link", scriptLink, [](Records& r) { r.link.action = NamedActionTD{"/NextPage"}; },
         "/A"},
        {"look of a link", scriptLink, [](Records& r) { r.link.highlight = HIGHLIGHT_PUSH; }, "/H"},
        {"look of a link with an unknown action", embeddedLink,
         [](Records& r) { r.link.highlight = HIGHLIGHT_PUSH; }, "/H"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        OpenEditor open(withAnnotation(c.annotation));
        CAnnotsOperation& operation = open.editor.findFirstAnnot(1);
        const Texts before = entriesOf(operation);
        Records records;
        EXPECT_TRUE(operation.getBaseData(records.base));
        EXPECT_TRUE(operation.getMarkUpData(records.markUp));
        operation.getTextData(records.note);
        operation.getStampData(records.stamp);
        operation.getLinkData(records.link);
        c.edit(records);
        EXPECT_TRUE(operation.setBaseData(records.base));
        EXPECT_TRUE(operation.setMarkUpData(records.markUp));
        EXPECT_EQ(difference(before, entriesOf(operation)), "");  // the next call writes the values
        const AnnotsType type = operation.getAnnotsType();
        EXPECT_TRUE(type == ANNOT_TEXT    ? operation.setTextData(records.note)
                    : type == ANNOT_STAMP ? operation.setStampData(records.stamp)
                                          : operation.setLinkData(records.link));
        EXPECT_EQ(difference(before, entriesOf(operation)), c.changed);
    }
}

// The width and the upper left corner stay as the reader sees them. The height follows from the new picture.
TEST(AnnotationChanges, AnotherPictureKeepsItsProportions) {
    const struct {
        const char* annotation;
        const char* picture;
        float proportion;  // the new height for a width of 1; 0 when nothing changes
    } cases[] = {
        {"/Subtype/Text/Name/Comment", "Comment", 0},
        {"/Subtype/Text/Name/Comment", "Paragraph", 20.0F / 11},
        {"/Subtype/Text/F 24/Name/Comment", "Key", 17.0F / 18},
        {"/Subtype/FileAttachment/FS(a)/Name/Tag", "Tag", 0},
        {"/Subtype/FileAttachment/FS(a)/Name/Tag", "Paperclip", 17.0F / 7},
        {"/Subtype/Stamp/Name/OurOwn", "OurOwn", 0},
        {"/Subtype/Stamp/Name/OurOwn", "Final", 52.0F / 199},
    };
    for (const std::string rotation : {"0", "90", "180", "270"}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.annotation + std::string(" becomes ") + c.picture + ", turned by " + rotation);
            OpenEditor open(withAnnotation("<<" + std::string(c.annotation) + "/Rect[200 200 240 230]>>",
                                           "/MediaBox[0 0 612 792]/Rotate " + rotation));
            CAnnotsOperation& operation = open.editor.findFirstAnnot(1);
            AnnotBaseData base;
            AnnotFAttach file;
            EXPECT_TRUE(operation.getBaseData(base));
            operation.getFAttachData(file);
            file.icon = c.picture;
            EXPECT_TRUE(base.type == ANNOT_TEXT    ? operation.setTextData({c.picture})
                        : base.type == ANNOT_STAMP ? operation.setStampData({c.picture})
                                                   : operation.setFAttachData(file));
            RectangleAnnot expected = base.rect;
            if (c.proportion != 0) {
                expected.bottom = expected.top - (expected.right - expected.left) * c.proportion;
            }
            EXPECT_TRUE(operation.getBaseData(base));
            EXPECT_FLOAT_EQ(base.rect.left, expected.left);
            EXPECT_FLOAT_EQ(base.rect.top, expected.top);
            EXPECT_FLOAT_EQ(base.rect.right, expected.right);
            EXPECT_FLOAT_EQ(base.rect.bottom, expected.bottom);
        }
    }
}

// The pictures stood upright until somebody turned the page. They get the same place on the page as if it
// hadn't been turned, and don't grow over its edge.
TEST(AnnotationChanges, AnotherPictureTurnsWithItsPage) {
    const struct {
        const char* annotation;
        const char* picture;
        std::vector<float> expected;
    } cases[] = {
        {"/Subtype/Stamp/Rect[100 100 250 250]", "Final", {100, 250 - 150 * 52 / 199.0F, 250, 250}},
        {"/Subtype/Stamp/Rect[50 6 349 26]", "Final", {50, 0, 50 + 26 * 199 / 52.0F, 26}},
        {"/Subtype/Stamp/Rect[50 -9 349 11]", "Final", {50, -9, 50 + 20 * 199 / 52.0F, 11}},
        {"/Subtype/FileAttachment/FS(a)/Rect[560 300 574 320]", "Paperclip", {560, 286, 574, 320}},
    };
    for (const std::string rotation : {"0", "90", "180", "270"}) {
        for (const auto& c : cases) {
            SCOPED_TRACE(c.annotation + std::string(", turned by ") + rotation);
            OpenEditor open(withAnnotation("<<" + std::string(c.annotation) + "/Name/Own/AP<</N 12 0 R>>>>",
                                           "/MediaBox[0 0 612 792]/Rotate " + rotation));
            CAnnotsOperation& operation = open.editor.findFirstAnnot(1);
            AnnotFAttach file;
            file.icon = c.picture;
            EXPECT_TRUE(operation.getAnnotsType() == ANNOT_STAMP ? operation.setStampData({c.picture})
                                                                 : operation.setFAttachData(file));
            const auto place = PDF_Base::numbersOf(operation.getAnnot()->getAnnotDictionary().get(), "/Rect");
            EXPECT_THAT(place.value_or(std::vector<float>()),
                        testing::Pointwise(testing::FloatNear(0.001F), c.expected));
        }
    }
}

TEST(AnnotationChanges, BecomesAnotherKind) {
    OpenEditor open(withAnnotation(reply + "/Name/Comment>>"));
    CAnnotsOperation& operation = open.editor.findFirstAnnot(1);
    EXPECT_TRUE(operation.setStampData({"Draft"}));
    EXPECT_EQ(operation.getAnnotsType(), ANNOT_STAMP);
    EXPECT_EQ(operation.getAnnot()->getContents().size(), 3000U);
    LinkTarget target;
    target.destination = {DEST_FIT, {}, 2};
    EXPECT_TRUE(operation.setLinkData({target, HIGHLIGHT_INVERT}));
    const Texts entries = entriesOf(operation);
    EXPECT_FALSE(entries.contains("/AP") || entries.contains("/Name") || entries.contains("/State"));
    EXPECT_THAT(open.write(), HasSubstr("/GoTo"));
}

TEST(AnnotationChanges, Popups) {
    // The page's /Annots hold the annotation itself, not a reference to it. The annotation's /Popup leads to
    // an object that is no pop-up window.
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[3] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 99 99]/Annots[<</Subtype/Text/Rect[0 0 9 9]/Popup 1 0 R>>]>>";
    OpenEditor open(pdf.build());
    CAnnotsOperation& note = open.editor.findFirstAnnot(1);
    MarkUpAnnot markUp;
    EXPECT_TRUE(note.getMarkUpData(markUp));
    EXPECT_FALSE(markUp.popup);
    markUp.popup = {{10, 60, 50, 20}, true};
    EXPECT_TRUE(note.setMarkUpData(markUp) && note.setTextData({"Note"}));

    OpenEditor again(open.write());
    CAnnotsOperation& read = again.editor.findFirstAnnot(1);
    EXPECT_TRUE(read.getMarkUpData(markUp));
    EXPECT_EQ(markUp.popup, (PopUpAnnot{{10, 60, 50, 20}, true}));
    PDFDictionary* const popup = PDF_Base::entry<PDFDictionary>(read.getAnnot()->getAnnotDictionary().get(),
                                                                "/Popup", again.editor.getDocument());
    EXPECT_EQ(textOf(popup->getValueOf("/Parent")),
              std::to_string(read.getAnnot()->getIndirect()->getNumber()) + " R");
    EXPECT_TRUE(again.editor.deleteAnnot(read, 1));
    EXPECT_EQ(popup->size(), 0);
    EXPECT_EQ(again.editor.getDocument()->getPage(1)->getAnnots(), nullptr);
}

TEST(AnnotationChanges, Borders) {
    const auto border = [](unsigned mask, BorderStyle style, float width, const std::vector<float>& dashes) {
        AnnotBaseData data;
        data.mask = mask;
        data.borderStyle = style;
        data.borderWidth = width;
        data.dashValues = dashes;
        return data;
    };
    const struct {
        AnnotBaseData border;
        std::string style, array;
    } cases[] = {
        {border(AnnotBaseData::BORDER_DICTIONARY, BORDER_STYLE_DASHED, 2, {3, 2}),
         "<</D [3.000000 2.000000] /S /D /Type /Border /W 2.000000 >>",
         "[0.000000 0.000000 2.000000 [3.000000 2.000000]]"},
        {border(AnnotBaseData::BORDER_ARRAY, BORDER_STYLE_SOLID, 1, {}), "", "[0.000000 0.000000 1.000000]"},
        {border(AnnotBaseData::BORDER_DICTIONARY, BORDER_STYLE_UNDERLINE, 0, {}), "<</S /U /Type /Border >>",
         ""},
        {{}, "<</Type /Border /W 0.000000 >>", ""},  // without "/W 0", viewers would draw a border
    };
    for (const auto& c : cases) {
        OpenEditor open(PdfBuilder::withPages(1).build());
        CAnnotsOperation& link = open.editor.createNewAnnot(ANNOT_LINK, 1);
        EXPECT_TRUE(link.setBaseData(c.border) && link.setLinkData({}));
        PDFDictionary* const dictionary = link.getAnnot()->getAnnotDictionary().get();
        EXPECT_EQ(textOf(PDF_Base::entry(dictionary, "/BS", open.editor.getDocument())), c.style);
        EXPECT_EQ(textOf(dictionary->getValueOf("/Border")), c.array);
        AnnotBaseData read;
        EXPECT_TRUE(link.getBaseData(read));
        EXPECT_EQ(read.borderWidth, c.border.borderWidth);
        EXPECT_EQ(read.borderStyle, c.border.borderStyle);
        EXPECT_EQ(read.dashValues, c.border.dashValues);
    }
}

TEST(AnnotationChanges, PlacesOfLinks) {
    const DestAnnot destinations[] = {{DEST_XYZ, {{10}, {20}, {1.5F}}, 1},
                                      {DEST_XYZ, {{0, true}, {20}, {0, true}}, 1},
                                      {DEST_FIT, {}, 1},
                                      {DEST_FIT_H, {{100}}, 1},
                                      {DEST_FIT_V, {{100}}, 1},
                                      {DEST_FIT_R, {{10}, {20}, {110}, {70}}, 1},
                                      {DEST_FIT_B, {}, 1},
                                      {DEST_FIT_BH, {{30}}, 1},
                                      {DEST_FIT_BV, {{30}}, 1},
                                      {DEST_FIT, {}, 2}};
    for (const std::string box :
         {"/MediaBox[0 0 612 792]", "/MediaBox[0 0 612 792]/CropBox[10 20 600 780]"}) {
        for (const std::string rotation : {"0", "90", "180", "270"}) {
            OpenEditor open(withAnnotation("null", box + "/Rotate " + rotation));
            for (const DestAnnot& destination : destinations) {
                LinkTarget target;
                target.destination = destination;
                CAnnotsOperation& link = open.editor.createNewAnnot(ANNOT_LINK, 1);
                EXPECT_TRUE(link.setLinkData({target, HIGHLIGHT_NONE}));
                LinkAnnot read;
                EXPECT_TRUE(link.getLinkData(read));
                EXPECT_EQ(std::get<LinkTarget>(read.action).destination, destination)
                    << box << rotation << " kind " << destination.kind;
            }
        }
    }
    const struct {
        const char* rotation;
        DestAnnot destination;
        const char* written;
    } examples[] = {
        {"0", {DEST_XYZ, {{10}, {20}, {0, true}}, 1}, "[3 R /XYZ 10.000000 20.000000 ]"},
        {"90", {DEST_XYZ, {{10}, {20}, {0, true}}, 1}, "[3 R /XYZ 592.000000 10.000000 ]"},
        {"180", {DEST_FIT_H, {{100}}, 1}, "[3 R /FitH 692.000000]"},
        {"0", {DEST_FIT, {}, 99}, "[3 R /Fit]"},  // there is no page 99, so the link leads to page 1
        {"0", {DEST_NONE, {}, 0}, "[3 R /XYZ   ]"},
    };
    for (const auto& example : examples) {
        OpenEditor open(
            withAnnotation("null", std::string("/MediaBox[0 0 612 792]/Rotate ") + example.rotation));
        LinkTarget target;
        target.destination = example.destination;
        CAnnotsOperation& link = open.editor.createNewAnnot(ANNOT_LINK, 1);
        EXPECT_TRUE(link.setLinkData({target, HIGHLIGHT_NONE}));
        EXPECT_THAT(entriesOf(link)["/A"], HasSubstr(example.written));
    }
    // A link to a page that is gone leads to no page, not to another one.
    OpenEditor open(withAnnotation("<</Subtype/Link/Rect[0 0 9 9]/Dest[77 0 R/Fit]>>"));
    LinkAnnot lost;
    EXPECT_TRUE(open.editor.findFirstAnnot(1).getLinkData(lost));
    EXPECT_EQ(std::get<LinkTarget>(lost.action).destination.page, 0);
}

TEST(AnnotationChanges, OtherActionsOfLinks) {
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    LinkTarget remote;
    remote.action.kind = ACTION_GOTO_R;
    remote.action.fileSpec.mask = OLFileSpecTD::FILE_NAME;
    remote.action.fileSpec.fileName = "日本.pdf";
    remote.action.newWindow = NEW_WINDOW_YES;
    remote.destination = {DEST_FIT, {}, 3};
    LinkTarget launch;
    launch.action.kind = ACTION_LAUNCH;
    launch.action.fileSpec = remote.action.fileSpec;
    launch.action.winLaunch = {"a.exe", "c:", true, "-x"};
    LinkTarget address;
    address.action.kind = ACTION_URI;
    address.action.uri = "http://a/%26あ";
    address.action.isMap = true;
    const LinkAnnot::Action actions[] = {
        remote,
        launch,
        address,
        NamedActionTD{"/NextPage"},
        JavaScriptActionTD{std::string(3000, 's') + "あ"},
        ImportDataActionTD{"a.fdf"},
        SoundActionTD{"s", .5F, true, false, true},
        MovieActionTD{"m", 2},
        HideActionTD{"field", false},
        SubmitFormActionTD{"http://a/", {"A", "B", "C", "D", "E", "F", "G"}, 5},
        ResetFormActionTD{{"A"}, 1},
        ThreadActionTD{"t.pdf", 4, 5},
    };
    OpenEditor open(PdfBuilder::withPages(3).build());
    for (const LinkAnnot::Action& action : actions) {
        EXPECT_TRUE(open.editor.createNewAnnot(ANNOT_LINK, 1).setLinkData({action, HIGHLIGHT_OUTLINE}));
    }
    OpenEditor again(open.write());
    CAnnotsOperation* link = &again.editor.findFirstAnnot(1);
    for (const LinkAnnot::Action& action : actions) {
        LinkAnnot read;
        EXPECT_TRUE(link->getLinkData(read));
        EXPECT_TRUE(read.action == action)
            << action.index() << " " << textOf(link->getAnnot()->getAnnotDictionary().get());
        EXPECT_EQ(read.highlight, HIGHLIGHT_OUTLINE);
        link = &again.editor.findNextAnnot();
    }
    // /Mix is read, although the action lacks /Sound and other entries.
    OpenEditor sound(withAnnotation("<</Subtype/Link/A<</S/Sound/Mix true>>>>"));
    LinkAnnot read;
    sound.editor.findFirstAnnot(1).getLinkData(read);
    EXPECT_TRUE(std::get<SoundActionTD>(read.action).mix);
}

TEST(AnnotationChanges, KeepWhatOtherActionsHoldBesideTheRecord) {
    const struct {
        const char* stored;
        std::function<void(LinkAnnot::Action&)> edit;
        const char* written;
    } cases[] = {
        {"<</S/Sound/Sound 12 0 R/Mix true/Next 13 0 R>>",
         [](auto& action) { std::get<SoundActionTD>(action).volume = .5F; },
         "<</Mix true /Next 13 R /S /Sound /Sound 12 R /Volume 0.500000 >>"},
        {"<</S/Hide/T[(a)12 0 R]>>", [](auto& action) { std::get<HideActionTD>(action).hide = false; },
         "<</H false /S /Hide /T [(a) 12 R] >>"},
        {"<</S/SubmitForm/F<</FS/URL/F(u)/Own 1>>/Fields[12 0 R]>>",
         [](auto& action) { std::get<SubmitFormActionTD>(action).flags = 4; },
         "<</F <</F (u) /FS /URL /Own 1.000000 >> /Fields [12 R] /Flags 4.000000 /S /SubmitForm >>"},
        {"<</S/ResetForm/Fields[(a)12 0 R]/Flags 1>>",
         [](auto& action) { std::get<ResetFormActionTD>(action).fields = {"b"}; },
         "<</Fields [(b)] /Flags 1.000000 /S /ResetForm >>"},
        {"<</S/Thread/F(a)/D 2/B 12 0 R>>", [](auto& action) { std::get<ThreadActionTD>(action).file = ""; },
         "<</B 12 R /D 2.000000 /S /Thread >>"},
        {"<</S/JavaScript/JS 12 0 R/Next 13 0 R>>", [](auto& action) { action = NamedActionTD{"/NextPage"}; },
         "<</N /NextPage /S /Named /Type /Action >>"},
    };
    for (const auto& c : cases) {
        OpenEditor open(withAnnotation("<</Subtype/Link/A " + std::string(c.stored) + ">>"));
        CAnnotsOperation& link = open.editor.findFirstAnnot(1);
        LinkAnnot record;
        EXPECT_TRUE(link.getLinkData(record));
        c.edit(record.action);
        EXPECT_TRUE(link.setLinkData(record));
        const auto& annotation = *link.getAnnot();
        EXPECT_EQ(textOf(PDF_Base::entry(annotation.getAnnotDictionary().get(), "/A", annotation.getDoc())),
                  c.written);
    }
}

TEST(AnnotationChanges, MarkingsAndFigures) {
    OpenEditor open(PdfBuilder::withPages(1).build());
    const auto create = [&open](AnnotsType type) -> CAnnotsOperation& {
        CAnnotsOperation& operation = open.editor.createNewAnnot(type, 1);
        AnnotBaseData base = placedAt({10, 90, 90, 10});
        base.type = type;
        EXPECT_TRUE(operation.setBaseData(base));
        return operation;
    };
    CAnnotsOperation& highlight = create(ANNOT_HIGHLIGHT);
    EXPECT_TRUE(highlight.setTextMarkUpData({{1, 2, 3, 4, 5, 6, 7, 8}}));
    PDF_Base::TextMarkUpAnnot corners;
    EXPECT_TRUE(highlight.getTextMarkUpData(corners));
    EXPECT_EQ(corners.corners[7], 8);

    CAnnotsOperation& ink = create(ANNOT_INK);
    EXPECT_TRUE(ink.setInkData({{{1, 2, 3, 4}, {}, {5, 6}}}));
    PDF_Base::InkAnnot strokes;
    EXPECT_TRUE(ink.getInkData(strokes));
    EXPECT_EQ(strokes.strokes, (std::vector<std::vector<float>>{{1, 2, 3, 4}, {5, 6}}));

    CAnnotsOperation& line = create(ANNOT_LINE);
    EXPECT_TRUE(line.setLineData({{1, 2}, {3, 4}, {1, 0, 0}, LINE_END_CIRCLE, LINE_END_OPEN_ARROW}));
    PDF_Base::LineAnnot ends;
    EXPECT_TRUE(line.getLineData(ends));
    EXPECT_EQ(ends.end, (PointAnnot{3, 4}));
    EXPECT_EQ(ends.endStyle, LINE_END_OPEN_ARROW);

    EXPECT_TRUE(create(ANNOT_CIRCLE).setSquareCircleData({{0, 1, 0}}));
    EXPECT_FALSE(create(ANNOT_TEXT).setSquareCircleData({{0, 1, 0}}));
    EXPECT_EQ(open.editor.findFirstAnnot(1).getAnnot(), nullptr);  // the search ignores markings and figures
    EXPECT_TRUE(open.editor.deleteAllAnnots(1));
    for (const char* const subtype : {"/Highlight", "/Ink", "/Line", "/Circle"}) {
        EXPECT_THAT(open.write(), HasSubstr(subtype));
    }
}

// A change removes the annotation's picture, because the picture still shows the old values. When the same
// values are written again, the picture stays.
TEST(AnnotationChanges, OfMarkingsAndFiguresAreSeen) {
    using Record = CAnnotsOperation;
    const struct {
        const char* what;
        const char* entries;
        // Writes changed values if the second argument is true, and otherwise the same values again.
        std::function<bool(Record&, bool)> write;
    } cases[] = {
        {"corners", "/Highlight/QuadPoints[1 2 3 4 5 6 7 8]",
         [](Record& r, bool isChanged) {
             return r.setTextMarkUpData({{1, 2, 3, 4, 5, 6, 7, isChanged ? 9.0F : 8.0F}});
         }},
        {"strokes", "/Ink/InkList[[1 2 3 4]]",
         [](Record& r, bool isChanged) {
             return r.setInkData({{{1, 2, 3, isChanged ? 5.0F : 4.0F}}});
         }},
        {"start", "/Line/L[1 2 3 4]",
         [](Record& r, bool isChanged) {
             return r.setLineData({{isChanged ? 5.0F : 1, 2}, {3, 4}});
         }},
        {"end", "/Line/L[1 2 3 4]",
         [](Record& r, bool isChanged) {
             return r.setLineData({{1, 2}, {3, isChanged ? 5.0F : 4}});
         }},
        {"style of an end", "/Line/L[1 2 3 4]",
         [](Record& r, bool isChanged) {
             return r.setLineData({{1, 2}, {3, 4}, {}, isChanged ? LINE_END_CIRCLE : LINE_END_NONE});
         }},
        {"interior", "/Square/IC[1 0 0]",
         [](Record& r, bool isChanged) {
             return r.setSquareCircleData({{1, isChanged ? 1.0F : 0, 0}});
         }},
        {"colour", "/Circle/C[1 0 0]",
         [](Record& r, bool isChanged) {
             AnnotBaseData base;
             r.getBaseData(base);
             base.color[1] = isChanged ? 1.0F : 0;
             return r.setBaseData(base) && r.setSquareCircleData({});
         }},
        {"border", "/Circle/BS<</W 2>>",
         [](Record& r, bool isChanged) {
             AnnotBaseData base;
             r.getBaseData(base);
             base.borderWidth = isChanged ? 3.0F : 2;
             return r.setBaseData(base) && r.setSquareCircleData({});
         }},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        OpenEditor open(
            withAnnotation(std::string("<</Rect[0 0 9 9]/AP<</N 97 0 R>>/Subtype") + c.entries + ">>"));
        PDF_Base::PDFDocument* const document = open.editor.getDocument();
        const PDF_Base::PDFSmartPtr<PDFDictionary> dictionary(PDF_Base::followed<PDFDictionary>(
            PDF_Base::objectAs<PDF_Base::PDFObjectArray>(document->getPage(1)->getAnnots())
                ->elements[0]
                .get(),
            document));
        PDF_Base::PDFAnnotation annotation(dictionary, document);
        CAnnotsOperation operation(&annotation, 1);
        EXPECT_TRUE(c.write(operation, false));
        EXPECT_NE(dictionary->getValueOf("/AP"), nullptr);
        EXPECT_TRUE(c.write(operation, true));
        EXPECT_EQ(dictionary->getValueOf("/AP"), nullptr);
    }
}

// A stamp lies on its page and turns with it. A stamp that the flag "NoRotate" has kept upright loses this
// flag when it's moved.
TEST(AnnotationChanges, MovesStampsOnTurnedPages) {
    const struct {
        const char* flags;
        RectangleAnnot seen;
        const char* moved;
    } cases[] = {
        {"", {20, 602, 100, 572}, "[15.000000 27.000000 45.000000 107.000000]"},
        {"/F 16", {100, 602, 130, 522}, "[15.000000 107.000000 95.000000 137.000000]"},
    };
    for (const auto& c : cases) {
        OpenEditor open(
            withAnnotation(std::string("<</Subtype/Stamp/Name/Own/Rect[10 20 40 100]") + c.flags + ">>",
                           "/MediaBox[0 0 612 792]/Rotate 90"));
        CAnnotsOperation& stamp = open.editor.findFirstAnnot(1);
        AnnotBaseData base;
        EXPECT_TRUE(stamp.getBaseData(base));
        EXPECT_EQ(base.rect, c.seen);
        base.rect = {base.rect.left + 7, base.rect.top - 5, base.rect.right + 7, base.rect.bottom - 5};
        EXPECT_TRUE(stamp.setBaseData(base) && stamp.setStampData({"Own"}));
        EXPECT_EQ(entriesOf(stamp)["/Rect"], c.moved) << c.flags;
        AnnotBaseData after;
        EXPECT_TRUE(stamp.getBaseData(after));
        EXPECT_EQ(after.rect, base.rect);
        EXPECT_EQ(after.flags, 0U);
    }
}

TEST(AnnotationChanges, ColoursInOtherSpaces) {
    const struct {
        const char* written;
        unsigned mask;
        std::array<float, 3> expected;
    } cases[] = {{"[.5]", 1, {.5F, .5F, .5F}},
                 {"[0 0 0]", 1, {0, 0, 0}},
                 {"[1 0 0 0]", 1, {0, 1, 1}},
                 {"[]", 0, {0, 0, 0}},
                 {"[1 /x 0]", 0, {0, 0, 0}}};
    for (const auto& c : cases) {
        OpenEditor open(withAnnotation(std::string("<</Subtype/Text/C") + c.written + ">>"));
        AnnotBaseData base;
        EXPECT_TRUE(open.editor.findFirstAnnot(1).getBaseData(base));
        EXPECT_EQ(base.mask, c.mask) << c.written;
        EXPECT_EQ(base.color, c.expected) << c.written;
    }
}

}  // namespace PDFOLAnnotsEdit
