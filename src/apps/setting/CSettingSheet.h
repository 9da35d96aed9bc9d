#pragma once

#include <QDialog>
#include <vector>

#include "apps/setting/startOptions.h"
#include "signmodule/api/WynModule.h"

namespace PdfDigSigSub {
class WynModuleImpl;
}

namespace quillmark::setting {

class SettingPage;

// The window of the program: the settings of the signing module in pages. Changes stay in memory until "Save
// & Quit"; they are lost when the window is closed in any other way. exec() gives Accepted only when the file
// is written.
class CSettingSheet : public QDialog {
public:
    explicit CSettingSheet(const StartOptions& options);

private:
    // Returns the path that was loaded, which is empty for the user's own file.
    std::string load(const std::string& path);
    void accept() override;

    PdfDigSigSub::WynModule ownModule_;
    PdfDigSigSub::WynModuleImpl& module_;
    std::vector<SettingPage*> pages_;
};

// Shows the settings, or the dialog for which the options ask. When they name the window of another program,
// the new window stays in front of it. Returns the program's exit code: 0 when the settings were saved or the
// certificate was imported, otherwise 1.
int runSheet(const StartOptions& options);

}  // namespace quillmark::setting
