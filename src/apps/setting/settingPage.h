#pragma once

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>
#include <vector>

#include "apps/certui/messages.h"
#include "apps/certui/texts.h"
#include "apps/setting/CNewNameDialog.h"
#include "apps/setting/controls.h"
#include "apps/setting/sentences.h"
#include "signmodule/api/WynModuleImpl.h"

namespace quillmark::setting {

// A page of the settings window. The page reads its settings when it is first shown. A page that was never
// shown changes nothing.
class SettingPage : public QWidget {
public:
    // Hands the module the values that the page shows.
    void storeSetting() {
        if (isInitialised_) {
            store();
        }
    }
    // What the user has probably forgotten, apart from what WynModuleImpl::findForgotten() finds.
    virtual QString forgotten() const { return {}; }

protected:
    virtual void firstShow() = 0;
    virtual void store() = 0;

    void showEvent(QShowEvent* event) override {
        QWidget::showEvent(event);
        if (!isInitialised_) {
            firstShow();
            isInitialised_ = true;
        }
    }

private:
    bool isInitialised_ = false;
};

// The module's operations on settings of one kind.
template <typename Info>
struct KindOfSetting {
    using Impl = PdfDigSigSub::WynModuleImpl;
    using Text = PdfDigSigSub::WynWString;
    PdfDigSigSub::WynErrCode (Impl::*getNames)(PdfDigSigSub::WynNamesSet&);
    Text (Impl::*getSelected)() const;
    PdfDigSigSub::WynErrCode (Impl::*select)(const char16_t*);
    PdfDigSigSub::WynErrCode (Impl::*get)(const Text&, Info&);
    PdfDigSigSub::WynErrCode (Impl::*set)(const Text&, const Info&);
    PdfDigSigSub::WynErrCode (Impl::*remove)(const Text&);
};

template <typename Info>
inline constexpr KindOfSetting<Info> kindOf = {};
template <>
inline constexpr KindOfSetting<PdfDigSigSub::WynSignInfo> kindOf<PdfDigSigSub::WynSignInfo> = {
    &PdfDigSigSub::WynModuleImpl::getSignNames,      &PdfDigSigSub::WynModuleImpl::getSignSelectName,
    &PdfDigSigSub::WynModuleImpl::setSignSelectName, &PdfDigSigSub::WynModuleImpl::getSignInfo,
    &PdfDigSigSub::WynModuleImpl::setSignInfo,       &PdfDigSigSub::WynModuleImpl::delSignInfo};
template <>
inline constexpr KindOfSetting<PdfDigSigSub::WynCertInfo> kindOf<PdfDigSigSub::WynCertInfo> = {
    &PdfDigSigSub::WynModuleImpl::getCertNames,      &PdfDigSigSub::WynModuleImpl::getCertSelectName,
    &PdfDigSigSub::WynModuleImpl::setCertSelectName, &PdfDigSigSub::WynModuleImpl::getCertInfo,
    &PdfDigSigSub::WynModuleImpl::setCertInfo,       &PdfDigSigSub::WynModuleImpl::delCertInfo};
template <>
inline constexpr KindOfSetting<PdfDigSigSub::WynOutputInfo> kindOf<PdfDigSigSub::WynOutputInfo> = {
    &PdfDigSigSub::WynModuleImpl::getOutputNames,      &PdfDigSigSub::WynModuleImpl::getOutputSelectName,
    &PdfDigSigSub::WynModuleImpl::setOutputSelectName, &PdfDigSigSub::WynModuleImpl::getOutputInfo,
    &PdfDigSigSub::WynModuleImpl::setOutputInfo,       &PdfDigSigSub::WynModuleImpl::delOutputInfo};

// A page for one of the kinds of settings that have names. The page edits a copy of one setting, and stores
// this copy before it shows another setting. Each kind of settings has a derived class, which adds the
// controls, shows the values in them and reads the values back.
template <typename Info>
class NamedPage : public SettingPage {
protected:
    // `english` and `japanese` are the label of the list of names. The page first shows the setting at
    // `position` in that list. When `position` is -1, it first shows the setting that the user has selected.
    NamedPage(PdfDigSigSub::WynModuleImpl& module, int position, std::u16string_view english,
              std::u16string_view japanese)
        : module_(module), position_(position) {
        list_ = named("names", new ChoiceBox);
        list_->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
        list_->setMinimumContentsLength(16);
        QPushButton* add = makeButton("addName", u"&Add New...", u"新規追加(&A)...");
        remove_ = makeButton("deleteName", u"&Delete...", u"削除(&D)...");
        form_ = new Form;
        form_->addFields(certui::text(english, japanese), {list_, add, remove_});
        page_ = new QVBoxLayout(this);
        page_->addLayout(form_);
        // The signals activated and clicked come only from the user's own choices, not when the page shows a
        // value.
        connect(list_, &QComboBox::activated, this, [this](int chosen) {
            if (chosen != position_) {
                store();
                showSetting(chosen);
            }
        });
        connect(add, &QPushButton::clicked, this, [this] { addSetting(); });
        connect(remove_, &QPushButton::clicked, this, [this] { deleteSetting(); });
    }

    // --- what each derived class implements
    virtual void showInfo() = 0;  // shows info_ in the controls
    virtual void takeInfo() = 0;  // takes info_ from the controls
    virtual void updateControls() = 0;
    virtual void afterAdding() {}

    void store() override {
        takeInfo();
        (module_.*kind_.set)(name_, info_);
        (module_.*kind_.select)(name_);
    }

    const PdfDigSigSub::WynWString& name() const { return name_; }
    Form& form() { return *form_; }
    QVBoxLayout& page() { return *page_; }

    Info info_;

private:
    void firstShow() override {
        fillNameList();
        if (position_ < 0) {
            position_ = findName((module_.*kind_.getSelected)());
        } else if (position_ >= names_.size()) {
            position_ = 0;
        }
        showSetting(position_);
    }

    void fillNameList() {
        (module_.*kind_.getNames)(names_);
        list_->clear();
        for (int index = 0; index < names_.size(); ++index) {
            list_->addItem(certui::lineOf(toQString(names_[index])));
        }
        remove_->setEnabled(names_.size() > 1);
    }

    int findName(const PdfDigSigSub::WynWString& name) const { return names_.find(name.c_str()); }

    void showSetting(int position) {
        position_ = std::max(position, 0);
        name_ = names_[position_];
        info_ = Info();
        (module_.*kind_.get)(name_, info_);
        list_->setCurrentIndex(position_);
        list_->setToolTip(certui::toolTipOf(toQString(name_)));
        showInfo();
        updateControls();
    }

    void addSetting() {
        CNewNameDialog dialog(this);
        if (dialog.exec() != QDialog::Accepted) {
            return;
        }
        const PdfDigSigSub::WynWString name = toWide(dialog.name());
        if (findName(name) >= 0 &&
            !certui::askOkCancel(this,
                                 certui::text(u"There is a setting with this name.\nReset it to new values?",
                                              u"同じ名前の設定があります。\n初期値に戻しますか?"))) {
            return;
        }
        store();
        Info info;
        info.name = name;
        (module_.*kind_.set)(name, info);
        fillNameList();
        showSetting(findName(name));
        afterAdding();
    }

    void deleteSetting() {
        store();
        const QString name = certui::lineOf(toQString(name_));
        if (certui::askOkCancel(this, sentence(ASK_DELETE).replace(QStringLiteral("%s"), name))) {
            (module_.*kind_.remove)(name_);
            fillNameList();
            showSetting(0);
        }
    }

    PdfDigSigSub::WynModuleImpl& module_;
    static constexpr const KindOfSetting<Info>& kind_ = kindOf<Info>;
    int position_;
    PdfDigSigSub::WynNamesSet names_;
    PdfDigSigSub::WynWString name_;
    QComboBox* list_;
    QPushButton* remove_;
    Form* form_;
    QVBoxLayout* page_;
};

}  // namespace quillmark::setting
