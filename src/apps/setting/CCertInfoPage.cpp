/*
 * Lets the user pick the certificate for a setting and the look of a visible signature. The state
 * is in info_, the setting being edited, and in certificate_, the matching certificate from the
 * store. showInfo() fills the controls from info_; the button handlers change info_ and then
 * refresh labels and controls, while the text boxes are read back only by takeInfo(). The
 * certificate is named either by fingerprint or by file path, and the handlers clear the one they
 * don't set. updateControls() depends on certificate_ and on the checked radio button, so it runs
 * after both are up to date.
 */
#include "apps/setting/CCertInfoPage.h"

#include <QCheckBox>
#include <QGroupBox>
#include <QRadioButton>

#include "apps/setting/ImprintView.h"
#include "apps/setting/LineLabel.h"
#include "apps/setting/certificates.h"
#include "apps/setting/chooseFiles.h"
#include "operations/certificates/shownNames.h"

namespace quillmark::setting {

using namespace QMPlexaCP;
using certui::text;
using PdfDigSigSub::WynModuleImpl;

namespace {

// These values are kept in info_.graphicType, so renumbering them would change the meaning of
// existing settings. showGraphic() treats other values, such as 0, like NO_GRAPHIC.
enum GraphicType { NO_GRAPHIC = 1, NAME_GRAPHIC = 2, IMAGE_FILE = 3, PDF_FILE = 4 };

// The order is that of the boxes on the screen, not that of the bits: location (0x8) comes before
// reason (0x4). The names appear again in the tab order and in updateControls().
constexpr BitBox texts[] = {
    {"textName", 0x1, u"Na&me", u"名前(&M)"},
    {"textDate", 0x2, u"Da&te", u"日時(&T)"},
    {"textLocation", 0x8, u"&Location", u"場所(&L)"},
    {"textReason", 0x4, u"&Reason", u"理由(&R)"},
    {"textIdentifier", 0x10, u"&Identifier", u"識別名(&I)"},
    {"textLabel", 0x20, u"La&bel", u"ラベル(&B)"},
    {"textLogo", 0x40, u"L&ogo", u"ロゴ(&O)"},
};
// All bits of the table above combined. A new box must add its bit here too, or takeInfo() could
// set the bit but not clear it again.
constexpr unsigned int knownTexts = 0x7f;

QString allFiles() {
    return text(u"All Files (*)", u"すべてのファイル (*)");
}

}  // namespace

CCertInfoPage::CCertInfoPage(WynModuleImpl& module, int position)
    : NamedPage(module, position, u"Certificate Settings &Name:", u"証明書設定の名前(&N):") {
    page().addWidget(makeCertificateGroup());
    page().addWidget(makeAppearanceGroup());
    page().addStretch();
    // The widgets are given by name, so this must follow the making of both groups.
    orderByTab(*this, {"names", "addName", "deleteName", "showDetails", "fromStore", "fromFile", "generate",
                       "file", "selectFile", "commonName", "noGraphic", "textName", "textDate",
                       "textLocation", "textReason", "textIdentifier", "textLabel", "textLogo"});
}

QWidget* CCertInfoPage::makeCertificateGroup() {
    auto* group = new QGroupBox(text(u"Certificate", u"証明書"));
    auto* layout = new QVBoxLayout(group);
    line_ = named("certificate", new LineLabel);
    layout->addWidget(line_);
    auto* buttons = new QHBoxLayout;
    layout->addLayout(buttons);
    const auto add = [&](const char* name, std::u16string_view english, std::u16string_view japanese,
                         auto press) {
        QPushButton* button = makeButton(name, english, japanese);
        buttons->addWidget(button);
        connect(button, &QPushButton::clicked, this, press);
    };
    // Only a certificate with a Windows handle can be shown.
    add("showDetails", u"Sho&w Details...", u"詳細表示(&W)...", [this] {
        if (certificate_.getWindowsCert()) {
            showCertificate(this, certificate_);
        } else {
            warnById(this, UNUSABLE_CERTIFICATE);
        }
    });
    add("fromStore", u"C&ert Store...", u"証明書ストア(&E)...", [this] { chooseFromStore(); });
    add("fromFile", u"PF&X File...", u"PFXファイル(&X)...", [this] { choosePkcs12File(); });
    add("generate", u"&Generate...", u"新規作成(&G)...", [this] { generate(); });
    buttons->addStretch();
    return group;
}

QWidget* CCertInfoPage::makeAppearanceGroup() {
    auto* group = new QGroupBox(text(u"Appearance", u"外観"));
    auto* layout = new QVBoxLayout(group);

    auto* graphic = new QGroupBox(text(u"Graphic", u"画像"));
    auto* choices = new QGridLayout(graphic);
    // The three radio buttons get the same parent, the group box, so Qt unchecks the others when
    // one is checked.
    file_ = named("file", new QRadioButton(text(u"&File:", u"ファイル(&F):")));
    name_ = named("commonName", new QRadioButton(text(u"&Certificate Name:", u"証明書の名前(&C):")));
    none_ = named("noGraphic", new QRadioButton(text(u"No Grap&hic", u"画像なし(&H)")));
    QPushButton* select = makeButton("selectFile", u"&Select Graphic File...", u"画像ファイルの選択(&S)...");
    commonName_ = named("shownName", new LineLabel);
    choices->addWidget(file_, 0, 0);
    choices->addWidget(select, 0, 1, Qt::AlignLeft);
    choices->addWidget(name_, 1, 0);
    choices->addWidget(commonName_, 1, 1);
    choices->addWidget(none_, 2, 0);
    choices->setColumnStretch(1, 1);
    auto* imprint = new QVBoxLayout;
    imprint_ = named("imprint", new ImprintView);
    imprint->addWidget(makeLabel(text(u"Imprint", u"印影")), 0, Qt::AlignHCenter);
    imprint->addWidget(imprint_, 0, Qt::AlignHCenter);
    // Column 2, across all three rows, puts the imprint beside the choices.
    choices->addLayout(imprint, 0, 2, 3, 1);
    layout->addWidget(graphic);

    auto* shown = new QGroupBox(text(u"Text (for Widget annotation)", u"文字(署名フィールドの外観)"));
    auto* boxes = new QGridLayout(shown);
    constexpr int columns = 4;
    int count = 0;
    // Fills the grid row by row. Box 5, counted from 0, lands in row 5 / 4 = 1 and column 5 % 4 =
    // 1.
    for (const BitBox& box : texts) {
        boxes->addWidget(makeBox(box), count / columns, count % columns);
        boxes->setColumnStretch(count % columns, 1);
        ++count;
    }
    // The seven boxes fill rows 0 and 1, so rowCount() is 2 here and the note gets a row of its
    // own.
    boxes->addWidget(makeNote(u"All off means hidden text", u"すべて外すと文字を表示しません。"),
                     boxes->rowCount(), 0, 1, columns);
    layout->addWidget(shown);

    // clicked is sent for the user's clicks but not for setChecked(), so showGraphic() can check a
    // button without calling changeGraphic() again.
    for (QRadioButton* button : {file_, name_, none_}) {
        connect(button, &QRadioButton::clicked, this, [this] { changeGraphic(); });
    }
    connect(select, &QPushButton::clicked, this, [this] { chooseGraphicFile(); });
    return group;
}

// --- the certificate

void CCertInfoPage::showCertificateLabel() {
    // A file path wins over a certificate from the store. With a file, certificate_ is empty, so
    // the name label shows the general sentence instead of an owner.
    const PdfDigSigSub::WynCertDefine& define = info_.certDefine;
    const bool hasKey = certificate_.getHasPrivateKey();
    line_->setLine(!define.filePath.empty() ? toQString(define.filePath)
                   : hasKey                 ? certificateLine(certificate_)
                                            : sentence(NO_CERTIFICATE));
    commonName_->setLine(hasKey ? fromNarrow(ownerName(certificate_)) : sentence(COMMON_NAME));
}

// The path must be cleared, because showCertificateLabel() and showInfo() would otherwise prefer
// the file to the new fingerprint.
void CCertInfoPage::setCertificate(const QmCertInfo& certificate) {
    certificate_ = certificate;
    info_.certDefine.fingerPrint = toWide(fromNarrow(certificate.getHash()));
    info_.certDefine.filePath.clear();
    store();
    showCertificateLabel();
    updateControls();
}

void CCertInfoPage::chooseFromStore() {
    const auto chosen = chooseCertificate(this, sentence(SELECT_SIGNER), STORE_PERSONAL);
    if (!chosen) {
        return;
    }
    // A refused certificate leaves the earlier choice in place.
    if (chosen->getHasPrivateKey() &&
        chosen->isValid(false, nullptr, nullptr, nullptr, nullptr, nullptr, 0, 0)) {
        setCertificate(*chosen);
    } else {
        warnById(this, UNUSABLE_CERTIFICATE);
    }
}

void CCertInfoPage::choosePkcs12File() {
    const QStringList files = choosePkcs12Files(this);
    if (!files.isEmpty()) {
        // The file isn't opened here. Without certificate_, only the path tells updateControls()
        // that signing is possible.
        certificate_.clear();
        info_.certDefine.filePath = toWide(files.first());
        info_.certDefine.fingerPrint.clear();
        store();
        showCertificateLabel();
        updateControls();
    }
}

void CCertInfoPage::generate() {
    // proposal_ is passed by reference, so the next serial number is kept for the page's next
    // certificate.
    if (const auto made = generateCertificate(this, proposal_)) {
        setCertificate(*made);
    }
}

// --- the graphic

bool CCertInfoPage::isFileShown() const {
    // The path stays in the setting when the user turns to another graphic, so the path alone
    // doesn't prove that a file is shown.
    return !info_.filePath.empty() && (info_.graphicType == IMAGE_FILE || info_.graphicType == PDF_FILE);
}

void CCertInfoPage::showGraphic() {
    (isFileShown() ? file_ : info_.graphicType == NAME_GRAPHIC ? name_ : none_)->setChecked(true);
    if (isFileShown()) {
        imprint_->showFile(toQString(info_.filePath));
    } else {
        imprint_->showNothing();
    }
}

void CCertInfoPage::chooseGraphicFile() {
    const QStringList files = chooseFiles(
        this, sentence(SELECT_GRAPHIC_FILE),
        {text(u"Image/PDF Files (*.bmp *.gif *.jpg *.pdf)", u"画像/PDFファイル (*.bmp *.gif *.jpg *.pdf)"),
         text(u"Image Files (*.bmp *.gif *.jpg)", u"画像ファイル (*.bmp *.gif *.jpg)"),
         text(u"PDF Files (*.pdf)", u"PDFファイル (*.pdf)"), allFiles()},
        HowMany::one, toQString(info_.filePath));
    if (!files.isEmpty()) {
        info_.filePath = toWide(files.first());
        // The file itself decides between the two types, not the filter that the user picked.
        info_.graphicType = isPdfFile(files.first()) ? PDF_FILE : IMAGE_FILE;
        showGraphic();
        updateControls();
        store();
    }
}

void CCertInfoPage::changeGraphic() {
    // The type is reset before asking for a file. If the user cancels, showGraphic() below moves
    // the check mark from File to No Graphic.
    if (file_->isChecked() && info_.filePath.empty()) {
        info_.graphicType = NO_GRAPHIC;
        chooseGraphicFile();
    } else if (file_->isChecked() != isFileShown() ||
               name_->isChecked() != (info_.graphicType == NAME_GRAPHIC)) {
        // Reached only when the buttons disagree with info_, so clicking the checked button again
        // changes nothing. Going back to File reuses the kept path and works out its type anew.
        info_.graphicType = name_->isChecked()                     ? NAME_GRAPHIC
                            : none_->isChecked()                   ? NO_GRAPHIC
                            : isPdfFile(toQString(info_.filePath)) ? PDF_FILE
                                                                   : IMAGE_FILE;
    }
    showGraphic();
    updateControls();
}

// --- the whole setting

void CCertInfoPage::showInfo() {
    // Without this, the certificate of the setting shown before would remain when this one names a
    // file or nothing.
    certificate_.clear();
    if (info_.certDefine.filePath.empty() && !info_.certDefine.fingerPrint.empty()) {
        certificate_ = QmWindowsStore().selectCertByHash(
            toQString(info_.certDefine.fingerPrint).toStdString(), STORE_PERSONAL);
    }
    showCertificateLabel();
    showGraphic();
    showBits(*this, texts, info_.textFlag);
}

void CCertInfoPage::takeInfo() {
    // Bits without a box survive. With 0x181 stored and only date and reason checked, 0x180 | 0x6
    // gives 0x186.
    info_.textFlag = (info_.textFlag & ~knownTexts) | checkedBits(*this, texts);
}

void CCertInfoPage::updateControls() {
    const bool hasKey = certificate_.getHasPrivateKey();
    const bool canSign = hasKey || !info_.certDefine.filePath.empty();
    // Details need a certificate from the store, whereas a file is enough for the appearance
    // controls.
    enable(*this, {"showDetails"}, hasKey);
    enable(*this,
           {"file", "commonName", "noGraphic", "textName", "textDate", "textLocation", "textReason",
            "textIdentifier", "textLabel", "textLogo"},
           canSign);
    enable(*this, {"selectFile"}, canSign && file_->isChecked());
    enable(*this, {"shownName"}, canSign && name_->isChecked());
}

}  // namespace quillmark::setting
