#pragma once

#include "apps/setting/settingPage.h"

namespace quillmark::setting {

// The page where the user chooses how certificates are checked when signing and when verifying. Unlike a
// NamedPage, this page has no list of settings: the choice is stored only once.
class CVerifyInfoPage : public SettingPage {
public:
    explicit CVerifyInfoPage(PdfDigSigSub::WynModuleImpl& module);

private:
    void firstShow() override;
    void store() override;
    void clearCache();

    PdfDigSigSub::WynModuleImpl& module_;
};

}  // namespace quillmark::setting
