#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <system_error>

#include "platform/language.h"
#include "platform/paths.h"
#include "signmodule/api/recordResult.h"
#include "signmodule/records/resultMessages.h"
#include "signmodule/records/textConversion.h"
#include "signmodule/settings/moduleSettings.h"
#include "signmodule/settings/settingsFile.h"

// WynModuleImpl's operations on the settings.

namespace PdfDigSigSub {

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

// A settings file that is about to be replaced, although the new settings weren't loaded from it. putAside()
// renames the file, so that the old settings aren't lost. putBack() does nothing when there was no file: the
// backup is then an older one, whose settings don't count any more.
class UnreadFile {
public:
    explicit UnreadFile(const std::string& path) : path_(path), backup_(path + ".bak") {}
    bool putAside() {
        std::error_code error;
        std::filesystem::rename(path_, backup_, error);
        isAside_ = !error;
        return isAside_ || error == std::errc::no_such_file_or_directory;
    }
    void putBack() const {
        std::error_code ignored;
        if (isAside_) {
            std::filesystem::rename(backup_, path_, ignored);
        }
    }

private:
    std::string path_;
    std::string backup_;
    bool isAside_ = false;
};

// A lock on a folder, so that only one program at a time saves settings there. The other programs wait for
// the lock. After a second they save without the lock.
class FolderLock {
public:
    explicit FolderLock(const std::filesystem::path& folder)
        : folder_(open(folder.empty() ? "." : folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
        constexpr int mostTries = 100;  // somebody may hold the lock for ever
        for (int tries = 0; folder_ >= 0 && tries < mostTries && flock(folder_, LOCK_EX | LOCK_NB) != 0;
             ++tries) {
            usleep(10'000);
        }
    }
    FolderLock(const FolderLock&) = delete;
    FolderLock& operator=(const FolderLock&) = delete;
    ~FolderLock() {
        if (folder_ >= 0) {
            close(folder_);
        }
    }

private:
    int folder_;
};

// Returns the content of a file. The text is empty when there is no such file.
std::string contentOf(const std::string& path) {
    std::error_code error;
    std::ifstream file;
    if (std::filesystem::is_regular_file(path, error)) {
        file.open(path, std::ios::binary);
    }
    return {std::istreambuf_iterator<char>(file), {}};
}

}  // namespace

WynErrCode WynModuleImpl::loadSetting(const char* path) {
    return run([&] {
        settings_->sign.values.clear();
        settings_->cert.values.clear();
        settings_->output.values.clear();
        settingsWarning_.clear();
        const SettingsPaths paths = findSettingsPaths();
        const std::string file = path ? path : paths.file;
        knownFile_ = contentOf(file);
        const SettingsFile found = readSettings(file, *settings_, errorReason_, settingsWarning_);
        const bool isLoaded =
            found == SettingsFile::read || (found == SettingsFile::missing && path == nullptr);
        if (!isLoaded) {
            errorReason_ =
                (found == SettingsFile::missing ? "The file does not exist" : errorReason_) + ": " + file;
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
}

WynErrCode WynModuleImpl::save() {
    return run([&] {
        const SettingsPaths paths = findSettingsPaths();
        quillmark::createFolders(paths.cacheFolder, 0700);
        const std::string path = settingPath_.empty() ? paths.file : settingPath_;
        const auto fail = [&] {
            errorReason_ = usualReason(WYN_ERROR_SAVE_SETTINGS) + (path.empty() ? "" : " " + path);
            return WYN_ERROR_SAVE_SETTINGS;
        };
        const FolderLock lock(std::filesystem::path(path).parent_path());
        const bool isUnread = path != loadedPath_;
        const std::string present = isUnread ? "" : contentOf(path);
        if (!present.empty() && present != knownFile_) {
            knownFile_ = present;
            errorReason_ =
                "Another program has changed the file since it was read. To save again replaces it.";
            return WYN_ERROR_SAVE_SETTINGS;
        }
        UnreadFile unread(path);
        if (isUnread && !unread.putAside()) {
            return fail();
        }
        if (!writeSettings(path, *settings_, present)) {
            if (isUnread) {
                unread.putBack();
            }
            return fail();
        }
        loadedPath_ = path;
        knownFile_ = contentOf(path);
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
