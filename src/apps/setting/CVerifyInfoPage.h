#pragma once

#include "apps/setting/settingPage.h"

namespace quillmark::setting {

// The page for how certificates are checked, when signing and when verifying. There is only one such setting.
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
