#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <chrono>
#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <limits>
#include <memory>
#include <system_error>
#include <utility>

#include "platform/fileReplacement.h"
#include "platform/folderLock.h"
#include "platform/language.h"
#include "platform/paths.h"
#include "platform/regularFile.h"
#include "signmodule/api/recordResult.h"
#include "signmodule/records/resultMessages.h"
#include "signmodule/records/textConversion.h"
#include "signmodule/settings/moduleSettings.h"
#include "signmodule/settings/settingsFile.h"

// WynModuleImpl's operations on the settings.

namespace PdfDigSigSub {

using quillmark::ClosedHome;

namespace {

WynWString copyOf(const std::u16string& text) {
    return text.c_str();
}

std::string joined(const std::vector<std::string>& texts) {
    std::string result;
    for (const std::string& text : texts) {
        result += (result.empty() ? "" : ",") + text;
    }
    return result;
}

// Locks the folder that really holds a settings file, so that only one program at a time saves there. Users
// whose settings are links to one file share the lock. Returns null when another program doesn't let it go.
std::unique_ptr<quillmark::FolderLock> lockFolderOf(const std::string& path) {
    constexpr std::chrono::seconds patience(3);  // a disk may be slow
    const auto findFolder = [&] { return quillmark::FileReplacement::placeOf(path).parent_path(); };
    for (;;) {
        const std::filesystem::path folder = findFolder();
        auto lock = std::make_unique<quillmark::FolderLock>(folder, patience);
        if (lock->isBusy()) {
            return nullptr;
        }
        // The program that had the lock before may have put a file in the place of a link.
        if (findFolder() == folder) {
            return lock;
        }
    }
}

// Returns the content of a file. The text is empty when there is no such file.
std::string contentOf(const std::string& path) {
    return quillmark::RegularFile(path.c_str()).content(std::numeric_limits<std::int64_t>::max());
}

// Whether nothing is lost when a file goes: it is empty, or a backup has the same content. A program that
// saves at each start without loading would otherwise leave one more backup each time.
bool isKept(const std::string& path, const std::string& backup) {
    namespace fs = std::filesystem;
    std::error_code error;
    if (!fs::is_regular_file(fs::symlink_status(path, error))) {
        return false;
    }
    const std::string content = contentOf(path);
    if (content.empty()) {
        return fs::file_size(path, error) == 0;
    }
    std::string name = backup;
    for (int number = 1; fs::exists(name, error) && contentOf(name) != content; ++number) {
        name = backup + std::to_string(number);
    }
    return fs::exists(name, error);
}

// Writes the content of a file to a new file. Returns false when there is nothing to read.
bool copyTo(const std::string& backup, const std::string& path) {
    const std::string content = contentOf(path);
    quillmark::FileReplacement copy(backup, 0600);
    copy.stream() << content;
    return !content.empty() && copy.commit();
}

// Gives an older backup another name, so that it isn't overwritten. Returns false when that fails.
bool keepOlder(const std::string& backup) {
    const auto exists = [](const std::string& name) {
        struct stat status {};
        return lstat(name.c_str(), &status) == 0;
    };
    if (!exists(backup)) {
        return true;
    }
    int number = 1;
    while (exists(backup + std::to_string(number))) {
        ++number;
    }
    return std::rename(backup.c_str(), (backup + std::to_string(number)).c_str()) == 0;
}

// Replaces a file that the new settings weren't loaded from. The old file stays as a backup. `path` names a
// whole settings file at every moment: without one, other programs would sign with default settings. When
// `path` is a link, the link is replaced, because other users may need the file behind it.
bool replaceUnread(const std::string& path, const ModuleSettings& settings) {
    const std::string written = path + ".new";
    const std::string backup = path + ".bak";
    const bool isOldKept = isKept(path, backup);
    if (!writeSettings(written, settings, {}) || !(isOldKept || keepOlder(backup))) {
        unlink(written.c_str());
        return false;
    }
    bool isDone = false;
    // On some disks no file can have a second name. Then a copy is kept.
    if (isOldKept || link(path.c_str(), backup.c_str()) == 0 || errno == ENOENT ||
        (errno != EEXIST && copyTo(backup, path))) {
        isDone = std::rename(written.c_str(), path.c_str()) == 0;
    } else if (renameat2(AT_FDCWD, written.c_str(), AT_FDCWD, backup.c_str(), RENAME_NOREPLACE) == 0) {
        // What can't be read, such as another user's file, exchanges its name with the new file.
        isDone = renameat2(AT_FDCWD, backup.c_str(), AT_FDCWD, path.c_str(), RENAME_EXCHANGE) == 0;
        if (!isDone) {
            unlink(backup.c_str());
        }
    }
    if (!isDone) {
        unlink(written.c_str());
    }
    return isDone;
}

}  // namespace

WynErrCode WynModuleImpl::loadSetting(const char* path) {
    const WynErrCode result = run([&] {
        // Nothing of an earlier file may count, whatever happens to this one: its flags may check nothing.
        *settings_ = ModuleSettings();
        settings_->obstacle.emplace();
        dirServerList_.clear();
        settingPath_.clear();
        loadedPath_.clear();
        knownFile_.reset();
        settingsWarning_.clear();
        const SettingsPaths paths = findSettingsPaths();
        const auto closedHome = path ? ClosedHome::NONE : quillmark::closedHomeOf(paths.file);
        const bool isClosed = closedHome != ClosedHome::NONE;
        const std::string file = path ? path : isClosed ? std::string() : paths.file;
        std::string content = contentOf(file);
        const SettingsFile found = readSettings(file, *settings_, errorReason(), settingsWarning_);
        if (isClosed) {
            settingsWarning_ = "Settings don't count, since this can't be read: " + paths.file;
            settings_->obstacleTopic = Topic::CLOSED_SETTINGS;
        }
        const bool isLoaded =
            found == SettingsFile::read || (found == SettingsFile::missing && path == nullptr);
        if (!isLoaded) {
            errorReason() = (found == SettingsFile::missing ? "The file does not exist" : errorReason()) +
                            (file.empty() ? "" : ": " + file);
        }
        if (found == SettingsFile::unusable) {
            settings_->obstacle = errorReason();
        } else if (closedHome == ClosedHome::OWN) {  // nobody has kept settings for this user in other homes
            settings_->obstacle = "The settings may ask for protection, and can't be read: " + paths.file +
                                  ". The variable XDG_CONFIG_HOME can name another folder.";
        } else {
            settings_->obstacle.reset();
        }
        if (isLoaded || file == paths.file) {
            knownFile_ = std::move(content);
        }
        settingPath_ = isLoaded && path ? path : "";
        loadedPath_ = isLoaded ? file : "";
        crlCacheFolder_ = paths.cacheFolder;
        const char16_t* defaultName = quillmark::isJapaneseUser() ? u"初期設定" : u"default";
        settings_->sign.needOne(defaultName);
        settings_->cert.needOne(defaultName);
        settings_->output.needOne(defaultName);
        dirServerList_ = joined(settings_->dirServers);
        return isLoaded ? WYN_SUCCESS : WYN_ERROR_LOAD_SETTINGS;
    });
    shareOutcome();
    return result;
}

bool WynModuleImpl::areSettingsClosed() const {
    return settings_->obstacleTopic == Topic::CLOSED_SETTINGS;
}

void WynModuleImpl::writeWithoutClosedSettings() {
    if (areSettingsClosed()) {
        settings_->obstacle.reset();
    }
}

WynErrCode WynModuleImpl::save() {
    return run([&] {
        const SettingsPaths paths = findSettingsPaths();
        quillmark::createFolders(paths.cacheFolder, 0700);
        const std::string path = settingPath_.empty() ? paths.file : settingPath_;
        const auto fail = [&] {
            errorReason() = usualReason(WYN_ERROR_SAVE_SETTINGS) + (path.empty() ? "" : " " + path);
            return WYN_ERROR_SAVE_SETTINGS;
        };
        const auto lock = lockFolderOf(path);
        if (!lock) {
            errorReason() = "Another program is saving these settings. Nothing was saved: please try again.";
            return WYN_ERROR_SAVE_SETTINGS;
        }
        const std::string present = contentOf(path);
        if (!present.empty() && knownFile_ && present != *knownFile_) {
            knownFile_ = present;
            errorReason() =
                "Another program has changed the file since it was read. To save again replaces it.";
            return WYN_ERROR_SAVE_SETTINGS;
        }
        if (!(path == loadedPath_ ? writeSettings(path, *settings_, present)
                                  : replaceUnread(path, *settings_))) {
            return fail();
        }
        loadedPath_ = path;
        knownFile_ = contentOf(path);
        settings_->obstacle.reset();
        // The file is written, also when the result names an incomplete setting. Callers rely on it.
        const auto faults = settings_->findIncomplete();
        return faults.empty() ? WYN_SUCCESS : faults.back();
    });
}

WynErrCode WynModuleImpl::saveCheck() {
    return run([&] {
        const auto faults = settings_->findIncomplete();
        return faults.empty() ? WYN_SUCCESS : faults.front();
    });
}

std::vector<WynErrCode> WynModuleImpl::findForgotten() const {
    return settings_->findForgotten();
}

std::vector<std::string> WynModuleImpl::getUsedFiles() const {
    std::vector<std::string> files = {findSettingsPaths().file, settingPath_};
    const auto add = [&files](const WynWString& path) {
        files.push_back(quillmark::pathFromUtf16(viewOf(path)).value_or(std::string()));
    };
    for (const auto& [name, value] : settings_->cert.values) {
        add(value.certDefine.filePath);
        add(value.filePath);
    }
    for (const auto& [name, value] : settings_->output.values) {
        for (int index = 0; index < value.certsNum; ++index) {
            add(value.certs[index].certDefine.filePath);
        }
    }
    std::erase(files, std::string());
    return files;
}

WynErrCode WynModuleImpl::getSignNames(WynNamesSet& names) {
    return run([&] { return settings_->sign.getNames(names); });
}

WynErrCode WynModuleImpl::getCertNames(WynNamesSet& names) {
    return run([&] { return settings_->cert.getNames(names); });
}

WynErrCode WynModuleImpl::getOutputNames(WynNamesSet& names) {
    return run([&] { return settings_->output.getNames(names); });
}

WynWString WynModuleImpl::getSignSelectName() const {
    return copyOf(settings_->sign.selectName);
}

WynWString WynModuleImpl::getCertSelectName() const {
    return copyOf(settings_->cert.selectName);
}

WynWString WynModuleImpl::getOutputSelectName() const {
    return copyOf(settings_->output.selectName);
}

// A success leaves the message of an earlier failure, here and in the next two functions. Callers rely on it.
WynErrCode WynModuleImpl::setSignSelectName(const char16_t* name) {
    const WynErrCode result = settings_->sign.select(name);
    return result == WYN_SUCCESS ? result : setErrorMessage(result);
}

WynErrCode WynModuleImpl::setCertSelectName(const char16_t* name) {
    const WynErrCode result = settings_->cert.select(name);
    return result == WYN_SUCCESS ? result : setErrorMessage(result);
}

WynErrCode WynModuleImpl::setOutputSelectName(const char16_t* name) {
    const WynErrCode result = settings_->output.select(name);
    return result == WYN_SUCCESS ? result : setErrorMessage(result);
}

WynErrCode WynModuleImpl::getSignInfo(const WynWString& name, WynSignInfo& info) {
    return run([&] { return settings_->sign.get(name, info); });
}

WynErrCode WynModuleImpl::getCertInfo(const WynWString& name, WynCertInfo& info) {
    return run([&] { return settings_->cert.get(name, info); });
}

WynErrCode WynModuleImpl::getOutputInfo(const WynWString& name, WynOutputInfo& info) {
    return run([&] { return settings_->output.get(name, info); });
}

WynErrCode WynModuleImpl::setSignInfo(const WynWString& name, const WynSignInfo& info) {
    return run([&] { return settings_->sign.set(name, info); });
}

WynErrCode WynModuleImpl::setCertInfo(const WynWString& name, const WynCertInfo& info) {
    return run([&] { return settings_->cert.set(name, info); });
}

WynErrCode WynModuleImpl::setOutputInfo(const WynWString& name, const WynOutputInfo& info) {
    return run([&] { return settings_->output.set(name, info); });
}

WynErrCode WynModuleImpl::delSignInfo(const WynWString& name) {
    return run([&] { return settings_->sign.remove(name); });
}

WynErrCode WynModuleImpl::delCertInfo(const WynWString& name) {
    return run([&] { return settings_->cert.remove(name); });
}

WynErrCode WynModuleImpl::delOutputInfo(const WynWString& name) {
    return run([&] { return settings_->output.remove(name); });
}

unsigned int WynModuleImpl::getDefaultCertFlag(bool verify) const {
    return verify ? settings_->vrfyFlag : settings_->signFlag;
}

void WynModuleImpl::setDefaultCertFlag(unsigned int sign, unsigned int verify) {
    settings_->signFlag = sign;
    settings_->vrfyFlag = verify;
}

void WynModuleImpl::clrCrlCache() {
    for (const std::string& name : quillmark::namesIn(crlCacheFolder_)) {
        if (name.ends_with(".crl")) {
            unlink((crlCacheFolder_ + '/' + name).c_str());  // whatever cannot be deleted stays
        }
    }
}

}  // namespace PdfDigSigSub
