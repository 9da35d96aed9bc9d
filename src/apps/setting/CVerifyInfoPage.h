#pragma once

#include "apps/setting/settingPage.h"

namespace quillmark::setting {

// How certificates are checked, when signing and when verifying. There is one such setting.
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
