#include "apps/setting/CSigFieldDialog.h"

#include <QLineEdit>
#include <QVBoxLayout>
#include <array>
#include <charconv>
#include <cmath>

#include "apps/certui/messages.h"
#include "apps/certui/texts.h"
#include "apps/setting/controls.h"
#include "apps/setting/dialogButtons.h"

namespace quillmark::setting {

using certui::text;

namespace {

struct Corner {
    const char* name;
    const char16_t* label;
    float PdfDigSigSub::WynSigField::*value;
};
constexpr Corner corners[] = {
    {"x1", u"X1(&A):", &PdfDigSigSub::WynSigField::ax},
    {"y1", u"Y1(&B):", &PdfDigSigSub::WynSigField::ay},
    {"x2", u"X2(&C):", &PdfDigSigSub::WynSigField::bx},
    {"y2", u"Y2(&D):", &PdfDigSigSub::WynSigField::by},
};

// Shows the number with as few digits as possible, but so that reading the text gives exactly the same
// number. Fractions have a decimal point in every language.
template <typename Number>
void showNumber(QLineEdit& field, Number number) {
    std::array<char, 64> digits;
    const auto end = std::to_chars(digits.data(), digits.data() + digits.size(), number).ptr;
    field.setText(QString::fromLatin1(digits.data(), end - digits.data()));
    field.setModified(false);
}

template <typename Number>
bool takeNumber(QLineEdit& field, Number& number) {
    if (!field.isModified()) {
        return true;
    }
    const std::string digits = field.text().trimmed().toStdString();
    const char* const end = digits.data() + digits.size();
    Number value = 0;
    const auto result = std::from_chars(digits.data(), end, value);
    if (result.ec != std::errc() || result.ptr != end || !std::isfinite(static_cast<double>(value))) {
        return false;
    }
    number = value;
    return true;
}

}  // namespace

CSigFieldDialog::CSigFieldDialog(PdfDigSigSub::WynSigField& field, bool hasPlace, QWidget* owner)
    : QDialog(owner),
      field_(field),
      name_(named("name", new QLineEdit)),
      page_(named("page", new QLineEdit)) {
    setWindowTitle(text(u"Signature Field", u"署名フィールド"));
    auto* layout = new QVBoxLayout(this);
    auto* form = new Form;
    layout->addLayout(form);
    form->addFields(text(u"&Name:", u"名前(&N):"), {name_});
    form->addFields(text(u"&Page:", u"ページ(&P):"), {page_});
    showText(*name_, field.name);
    showNumber(*page_, field.page);
    for (const Corner& corner : corners) {
        corners_.push_back(named(corner.name, new QLineEdit));
        form->addFields(QString::fromUtf16(corner.label), {corners_.back()});
        showNumber(*corners_.back(), field.*corner.value);
        corners_.back()->setEnabled(hasPlace);
    }
    page_->setEnabled(hasPlace);
    layout->addStretch();
    addDialogButtons(*this, *layout);
    resize(QSize(fontMetrics().averageCharWidth() * 50, 0).expandedTo(sizeHint()));
}

void CSigFieldDialog::accept() {
    PdfDigSigSub::WynSigField changed = field_;
    takeText(*name_, changed.name);
    QLineEdit* wrong = takeNumber(*page_, changed.page) ? nullptr : page_;
    for (std::size_t index = 0; index < corners_.size() && wrong == nullptr; ++index) {
        wrong = takeNumber(*corners_[index], changed.*corners[index].value) ? nullptr : corners_[index];
    }
    if (wrong != nullptr) {
        certui::warn(this, wrong == page_ ? text(u"Please enter a whole number.", u"整数を入力してください。")
                                          : text(u"Please enter a number.", u"数値を入力してください。"));
        wrong->setFocus();
        wrong->selectAll();
        return;
    }
    field_ = changed;
    QDialog::accept();
}

}  // namespace quillmark::setting
