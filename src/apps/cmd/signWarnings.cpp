/*
 * Compares the settings that took effect with what the command line asked for, and warns of wishes
 * that the finished operation left unfulfilled. warnOfLosses() picks the groups of checks that
 * suit the operation. Each group builds an array of conditions with their texts and hands it to
 * warnOf(), which prints the texts of the true ones in the order of the array. Nothing here
 * changes the settings or returns a result, so a warning doesn't turn a success into a failure.
 */
#include "apps/cmd/signWarnings.h"

#include <algorithm>

#include "apps/cmd/messages.h"
#include "apps/cmd/options.h"
#include "pdfbase/security/passwordBytes.h"
#include "pdfbase/security/standardHandler.h"
#include "platform/textEncoding.h"

namespace quillmark::cmd {

using namespace PdfDigSigSub;

namespace {

// One possible warning. All conditions of an array are worked out before the first text is
// printed, so a row can't count on an earlier row having been false.
struct Loss {
    bool isTrue;
    Text text;
};

void warnOf(std::span<const Loss> losses, Reporter& reporter) {
    for (const auto& [isTrue, text] : losses) {
        if (isTrue) {
            reporter.warn(text);
        }
    }
}

// Whether all viewers turn the password into the same bytes. Some viewers encode it in Latin-1. Others use
// PDFDocEncoding, or UTF-8 when PDFDocEncoding lacks a letter.
bool isReadAlike(const char* password) {
    // A letter outside Latin-1, such as the euro sign, leaves `latin` without a value, and the
    // answer is false. For é, Latin-1 and PDFDocEncoding both give the byte E9, so the answer is
    // true. Only the first passwordLimit bytes of the Latin-1 form are compared.
    const auto latin = encodeText(toWide(password), "ISO-8859-1", Unmappable::refuse);
    return latin && latin->substr(0, PDF_Base::passwordLimit) == PDF_Base::passwordBytes(password);
}

void warnOfOutput(const WynOutputInfo& output, bool wantsProtection, Reporter& reporter) {
    // Viewers have to encode a password only when one is needed to open the document. isAsked
    // stands first in its condition below, so without a user password neither password is tested.
    const bool isAsked = output.encryptionType == 1 && *output.userPassword != '\0';
    const Loss losses[] = {
        {wantsProtection && output.encryptionType == 0 && (output.linearizeFlags & 1) == 0,
         {"No protection is added: -security needs -encrypt-type passwd or certs.",
          "保護されていません。-security には -encrypt-type passwd か certs が必要です。"}},
        {isAsked && !(isReadAlike(output.userPassword) && isReadAlike(output.ownerPassword)),
         {"Firefox and other readers can't open the document: a password has letters beyond Latin-1.",
          "パスワードに Latin-1 以外の文字があるため、Firefox などでは文書を開けません。"}}};
    warnOf(losses, reporter);
}

void warnOfAppearance(const SignSettings& settings, const CommandLine& options, bool isNewField,
                      Reporter& reporter) {
    const int appearance = settings.sign.appearanceType;
    const bool wantsFile = options.get("graphic-type") == "file";
    const bool wantsTexts = !options.get("text-flag").empty() && settings.certificate.textFlag != 0;
    const std::vector<WynSigField> fields = buildSigFields(settings.sign, options);
    // buildSigFields() returns no fields for a malformed -sf, and any_of() is then false, which
    // counts as no place. Corners that share an x or a y, such as (10, 10) and (10, 50), enclose
    // no area either. One field with an area is enough.
    const bool hasPlace = std::ranges::any_of(
        fields, [](const WynSigField& field) { return field.ax != field.bx && field.ay != field.by; });
    const Loss losses[] = {
        {options.has("file-path") && !wantsFile,
         {"The file of -file-path isn't shown: that needs -graphic-type file.",
          "-file-path のファイルは表示されません。-graphic-type file が必要です。"}},
        {isNewField && appearance == 2 && wantsTexts,
         {"The texts of -text-flag aren't shown: -ap-type img puts the picture alone onto the page.",
          "-text-flag の文字は表示されません。-ap-type img はページに画像だけを埋め込みます。"}},
        {isNewField && appearance == 1 && wantsFile && !hasPlace,
         {"The picture isn't shown: the new field has no place. Give -sf a page and two corners.",
          "画像は表示されません。-sf でページと2つの角の座標を指定してください。"}},
        {!isNewField && options.get("ap-type") == "img",
         {"The picture isn't put onto the page: -ap-type img needs a new field.",
          "画像はページに埋め込まれません。-ap-type img には新しい署名フィールドが必要です。"}},
    };
    warnOf(losses, reporter);
}

void warnOfKind(const WynSignInfo& sign, const CommandLine& options, bool signsHere, Reporter& reporter) {
    const Choice& type = signatureType(sign.signType);
    const Loss losses[] = {
        {options.has("mdp-type") && !type.certifies,
         {"Nothing is certified: -mdp-type needs a kind of signature such as m256.",
          "証明していません。-mdp-type には m256 などの署名種類が必要です。"}},
        {signsHere && type.digest == 0,
         {"The signature uses SHA-1, which readers no longer accept. Use -sign-type n256, or m256 to "
          "certify.",
          "署名は SHA-1 を使っていますが、もう受け入れられていません。-sign-type n256 (証明には m256) "
          "を指定してください。"}},
    };
    warnOf(losses, reporter);
}

}  // namespace

void warnOfLosses(const SignSettings& settings, const CommandLine& options, std::string_view operation,
                  Reporter& reporter) {
    const bool signsHere = operation == "add" || operation == "addnew";
    // An add or addnew with type 0 gets this one warning in place of the checks of kind and
    // appearance. A make operation with type 0 still goes through those checks.
    if (signsHere && settings.sign.signType == 0) {
        reporter.warn({"Nothing is signed: the kind of signature is fld, an empty field.",
                       "署名していません。署名種類が fld (空の署名フィールド) です。"});
    } else if (signsHere || operation.starts_with("make")) {
        warnOfKind(settings.sign, options, signsHere, reporter);
        warnOfAppearance(settings, options, operation.ends_with("new"), reporter);
    }
    if (writingOperations.find(operation) != std::string_view::npos) {
        // This stands outside the branches above, so an operation in writingOperations is checked
        // here even when it also signs. For security, a given -encrypt-type counts as the user's
        // own choice, and missing protection isn't warned of.
        warnOfOutput(settings.output, operation == "security" && !options.has("encrypt-type"), reporter);
    }
}

}  // namespace quillmark::cmd
