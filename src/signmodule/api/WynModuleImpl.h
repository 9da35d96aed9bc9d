#pragma once

#include <iosfwd>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "signmodule/export.h"
#include "signmodule/inspect/report.h"
#include "signmodule/records/names.h"
#include "signmodule/records/parameters.h"
#include "signmodule/records/resultCodes.h"
#include "signmodule/records/settingValues.h"
#include "signmodule/records/topics.h"

namespace PdfDigSigSub {

class WynModule;
struct ModuleSettings;

// The module's revision, times 100.
inline constexpr int WYN_REVISION = 100;

// The implementation of WynModule: the settings, the last messages, and a function for each operation.
// Programs that edit the settings use this class directly. They must be built with the same compiler as this
// library. WynModule.h tells what the operations on documents do.
//
// No operation throws. Each operation returns its result and keeps the result's text for getErrorMessage().
// After a success this text is empty, but verdicts always have a text, such as "Valid." Threads may share an
// object as long as they only call what WynModule declares as const, the functions for the last message and
// expectSigner().
class SIGNMODULE_EXPORT WynModuleImpl {
public:
    WynModuleImpl();
    // A copy verifies without directory servers, and saves to the user's own file. An assignment changes
    // neither the directory servers with which the object verifies nor the file to which it saves. An
    // assignment replaces the certificate from expectSigner() only when `other` has one.
    WynModuleImpl(const WynModuleImpl& other);
    WynModuleImpl& operator=(const WynModuleImpl& other);
    ~WynModuleImpl();

    // After this call the object verifies with the directory servers with which `other` verifies.
    void useDirectoryServersOf(const WynModuleImpl& other) { dirServerList_ = other.dirServerList_; }

    static WynModuleImpl* getWynModuleImplPtr(const WynModule& module);

    std::u16string getVersion() const { return version_; }
    // Returns null and leaves the buffer as it was when the name doesn't fit with its terminating zero.
    char* getModuleName(char* buffer, unsigned int size) const;

    // --- the last message. Each thread reads that of its own last operation on this object. A thread that
    // has called none since it loaded settings reads that of the operation that ended last in any thread. So
    // does the thread that has made this object, when it asks for one of the three texts again, unless other
    // threads read their own.

    std::u16string getErrorMessage() const;
    // Why exactly the last operation failed, as an English sentence; often empty.
    std::string getErrorReason() const;
    // What the user should know about the document that the last operation wrote, such as characters that a
    // page can't show. These are English sentences. Usually there are none.
    std::string getWarning() const;
    // What the reason, or the last sentence of the warning, is about.
    Topic getTopic() const;
    // What was ignored in the settings file, as an English sentence; usually empty.
    std::string getSettingsWarning() const { return settingsWarning_; }
    // Whether the user can't get to his settings. The warning then says so.
    bool areSettingsClosed() const;
    // After this call makeEmbed() accepts only signatures that were made with the certificate in
    // `signer.x509Data`. When x509Data is empty, makeEmbed() accepts every signer. Each thread expects its
    // own signer. One that has named none expects that of the last call in any thread.
    void expectSigner(const WynCertDefine& signer);
    // After this call, addDigSig() in the same thread takes the user's password away from the next document
    // that it writes when the output setting has none. Without this call it refuses such a document, because
    // everybody could open the output.
    void removeUserPassword();
    // Says that the caller knows which protection a document needs. So it is written, too, when the user's
    // own settings can't be read. The next load() ends this.
    void writeWithoutClosedSettings();
    void clearErrorMessage() { setErrorMessage(WYN_SUCCESS); }
    // Each of these functions keeps the text for the result, and returns the result.
    WynErrCode setErrorMessage(WynErrCode code);
    WynVerifyResult setErrorMessage(WynVerifyResult result);
    WynCertResult setErrorMessage(WynCertResult result);
    // Call this function when the output of the last operation proves to be incomplete. The operation then
    // counts as failed. Returns the code of this failure.
    WynErrCode outputFailed();

    // --- settings: the file. Paths are UTF-8; a null path means the user's own file.

    WynErrCode load() { return loadSetting(nullptr); }
    // Forgets all earlier settings, even when loading fails. After this call there is at least one setting of
    // each kind. save() writes to the file `path` when this file was loaded, and otherwise to the user's own
    // file.
    WynErrCode loadSetting(const char* path);
    // Writes all settings, even incomplete ones. Returns WYN_ERROR_SAVE_SETTINGS when nothing was written,
    // for example because another program is saving to the file, or has changed it since it was read. In the
    // second case the next save() replaces it. Otherwise returns the error of the last incomplete setting, if
    // there is one.
    WynErrCode save();
    WynErrCode saveCheck();  // returns the error of the first incomplete setting
    // Returns the errors of settings that the user probably forgot to complete. Ask the user about them
    // before saving. saveCheck() also reports settings that may be incomplete on purpose.
    std::vector<WynErrCode> findForgotten() const;
    // Paths of the settings files and of the keys, certificates and pictures that settings name, in UTF-8. No
    // output may be written to these files.
    std::vector<std::string> getUsedFiles() const;

    // --- settings: in memory

    WynErrCode getSignNames(WynNamesSet& names);
    WynErrCode getCertNames(WynNamesSet& names);
    WynErrCode getOutputNames(WynNamesSet& names);
    WynWString getSignSelectName() const;
    WynWString getCertSelectName() const;
    WynWString getOutputSelectName() const;
    // When one of these three functions succeeds, the last message stays as it was.
    WynErrCode setSignSelectName(const char16_t* name);
    WynErrCode setCertSelectName(const char16_t* name);
    WynErrCode setOutputSelectName(const char16_t* name);
    WynErrCode getSignInfo(const WynWString& name, WynSignInfo& info);
    WynErrCode getCertInfo(const WynWString& name, WynCertInfo& info);
    WynErrCode getOutputInfo(const WynWString& name, WynOutputInfo& info);
    WynErrCode setSignInfo(const WynWString& name, const WynSignInfo& info);
    WynErrCode setCertInfo(const WynWString& name, const WynCertInfo& info);
    WynErrCode setOutputInfo(const WynWString& name, const WynOutputInfo& info);
    // The last setting of a kind can't be deleted. The selected name stays the same, even when its setting is
    // deleted.
    WynErrCode delSignInfo(const WynWString& name);
    WynErrCode delCertInfo(const WynWString& name);
    WynErrCode delOutputInfo(const WynWString& name);

    unsigned int getDefaultCertFlag(bool verify) const;
    void setDefaultCertFlag(unsigned int sign, unsigned int verify);
    void clrCrlCache();  // deletes the revocation lists on disk; call load() before

    // --- documents

    WynErrCode addDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                         int fieldCount, const WynSigField* fields, const WynWString* fieldName,
                         const WynSignInfo* signInfo, const WynCertInfo* certInfo, unsigned int flags);
    WynErrCode makeDigSig(std::istream& input, std::ostream& output, const WynOutputInfo& outputInfo,
                          bool createField, const WynWString& fieldName, const WynSignInfo& signInfo,
                          const WynCertInfo& certInfo, WynSignDataType dataType,
                          const WynWString* signingTime);
    WynErrCode getTarget(std::istream& input, std::ostream& output, WynHashType hash, int version,
                         const char* password, const WynCertInfo* key);
    WynErrCode makeEmbed(std::istream& input, std::ostream& output, std::istream& signature,
                         const char* password, const WynCertInfo* key);
    WynErrCode addTimeStamp(std::istream& input, std::ostream& output, const WynSignInfo& signInfo,
                            const char* password, const WynCertInfo* key);

    WynErrCode getSignData(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key);
    WynErrCode getSignCert(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key);
    WynErrCode getTimeStampToken(std::istream& input, std::ostream& output, int version, const char* password,
                                 const WynCertInfo* key);
    WynErrCode getTimeStampCert(std::istream& input, std::ostream& output, int version, const char* password,
                                const WynCertInfo* key);
    WynErrCode clearDigSig(std::istream& input, std::ostream& output, int version, const char* password,
                           const WynCertInfo* key);
    WynErrCode getDocVersionPdf(std::istream& input, std::ostream& output, int version, const char* password,
                                const WynCertInfo* key);

    WynErrCode getFieldNames(std::istream& input, WynNamesSet& names, const char* password,
                             const WynCertInfo* key);
    WynErrCode getDigSigProfile(std::istream& input, int fieldNumber, WynWString* profile,
                                const char* password, const WynCertInfo* key);
    WynErrCode getDocVersion(std::istream& input, const char* password, const WynCertInfo* key);
    WynErrCode getDocVersion(std::istream& input, int fieldNumber, const char* password,
                             const WynCertInfo* key);
    WynErrCode getFieldNum(std::istream& input, int version, const char* password, const WynCertInfo* key);
    WynErrCode getMdpPermission(std::istream& input, int version, const char* password,
                                const WynCertInfo* key);
    WynErrCode signatureCertNames(std::istream& input, int version, WynCertNames& names, const char* password,
                                  const WynCertInfo* key);
    WynErrCode signatureCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                     const char* password, const WynCertInfo* key);
    WynErrCode timestampCertNames(std::istream& input, int version, WynCertNames& names, const char* password,
                                  const WynCertInfo* key);
    WynErrCode timestampCertAltNames(std::istream& input, int version, WynCertAltNames& names,
                                     const char* password, const WynCertInfo* key);
    WynErrCode getCertImageNames(std::istream& certificate, WynCertNames& names, WynCertAltNames& altNames);

    WynVerifyResult signatureVerify(std::istream& input, int version, const char* password,
                                    const WynCertInfo* key);
    WynVerifyResult timestampVerify(std::istream& input, int version, const char* password,
                                    const WynCertInfo* key);
    DocumentReport examine(std::istream& input, unsigned int flags, const char* password,
                           const WynCertInfo* key);
    DocumentReport listSignatures(std::istream& input, const char* password, const WynCertInfo* key);
    WynVerifyResult allVerify(std::istream& input, unsigned int flags, const char* password,
                              const WynCertInfo* key);
    WynCertResult signatureCertVerify(std::istream& input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key);
    WynCertResult timestampCertVerify(std::istream& input, int version, unsigned int flags,
                                      const char* password, const WynCertInfo* key);

private:
    template <typename Result, typename Work>
    [[nodiscard]] Result run(Result whenOutOfMemory, Work&& work);
    template <typename Work>
    [[nodiscard]] WynErrCode run(Work&& work);
    template <typename Work>
    [[nodiscard]] WynErrCode write(WynErrCode whenOutputFails, const std::istream& input,
                                   std::ostream& output, Work&& work);

    CertificateChecks checksFor(unsigned int flags, unsigned int storedFlags);
    // The reason why this document doesn't open, if so, becomes that of the thread's operation.
    InputPdf inputOf(std::istream& document, const char* password, const WynCertInfo* key);

    // What operations leave for their callers. ownOutcome() is that of the calling thread, for its operations
    // to write, and outcome() is what this thread reads.
    struct Outcome;
    Outcome& ownOutcome();
    std::string& errorReason();
    std::string& warning();
    Outcome outcome() const;
    Outcome outcomeFor(bool Outcome::*isRead) const;
    void keepOutcome(std::u16string message);
    void shareOutcome();  // after this, the thread reads what the last operation of any thread leaves
    std::string crlCacheFolder() const;

    std::unique_ptr<ModuleSettings> settings_;  // never null
    std::string dirServerList_;                 // the directory servers, joined with ","
    std::string crlCacheFolder_;                // empty when it isn't known yet
    std::string settingPath_;                   // empty: the user's own file
    // The file that the settings were read from or written to last; empty when loading failed.
    std::string loadedPath_;
    // What was in the file to which save() writes when this object last read or wrote it; no value before the
    // first time.
    std::optional<std::string> knownFile_;
    std::u16string version_;  // WYN_REVISION as a text
    // These texts are those of the operation that ended last, in whichever thread.
    std::u16string errorMessage_;
    std::string errorReason_;
    std::string warning_;
    Topic topic_ = Topic::OTHER;
    std::string settingsWarning_;
    WynCertDefine expectedSigner_;              // that of the last call, in whichever thread
    WynErrCode whenOutputFails_ = WYN_SUCCESS;  // the result that outputFailed() gives
    struct ThreadOutcomes;
    std::unique_ptr<ThreadOutcomes> threads_;  // never null
};

}  // namespace PdfDigSigSub
