#pragma once

#include <QTabWidget>

#include "apps/setting/CSettingSheet.h"
#include "operations/certificates/windowsStore.h"
#include "support/environmentVariable.h"
#include "support/userStores.h"
#include "support/windows/answers.h"

// A user with settings and certificate stores of his own, and the language that he reads.
struct SettingsUser {
    explicit SettingsUser(const char* language = "C") : language_{"LC_ALL", language} {
        std::filesystem::create_directories(home);
    }

    // Puts a new certificate with its key into the personal store. Returns the certificate's fingerprint.
    std::string makeCertificate(const std::string& name) const;
    // Runs WynCmd with these arguments, and returns what it prints.
    std::string wynCmd(const std::vector<std::string>& words) const;

    TemporaryFolder folder;
    UserStores stores;
    std::string home = folder.path() + "/QuillMark/WynModule/1.0/";
    std::string file = home + "WynSettings.xml";

private:
    EnvironmentVariable config_{"XDG_CONFIG_HOME", folder.path()};
    EnvironmentVariable encoding_{"PLX_MBCS_ENCODING", "UTF-8"};
    EnvironmentVariable language_;
};

// Opens the sheet and lets `use` work in it. When `use` leaves the sheet open, "Save & Quit" closes it.
// `answers` are for the dialogs that open meanwhile. Returns the exit code.
int useSheet(const quillmark::setting::StartOptions& options, const std::function<void(QWidget& sheet)>& use,
             std::deque<Answers::Answer> answers = {});

// Goes to a page of the sheet, by its position.
QWidget& openPage(QWidget& sheet, int position);
// Choose an entry of a list, or type a text into a field, as a user would. `name` is that of the control.
void choose(QWidget& window, const char* name, int entry);
void type(QWidget& window, const char* name, const QString& text);
// An answer for a dialog that asks for files.
Answers::Answer giveFiles(const std::vector<std::string>& paths);
