/*
 * Keeps the window texts in one table, with an English and a Japanese version side by side.
 * sentence() looks up the row by its id and lets certui::text() pick from the two versions, and
 * warnById() shows the result as a warning. Placeholders are left in the text for the caller to
 * fill in.
 */
#include "apps/setting/sentences.h"

#include <algorithm>
#include <string_view>

#include "apps/certui/messages.h"
#include "apps/certui/texts.h"

namespace quillmark::setting {

namespace {

// The views point to string literals, which live as long as the program, so a row owns no text.
struct Row {
    Sentence id;
    std::u16string_view english;
    std::u16string_view japanese;
};

// The rows are searched by id, so their order is free, but an id should occur only once because
// the first match wins. "%s" is no printf format: NamedPage::deleteSetting() replaces it as plain
// text, so both languages must contain it. Where a literal is split inside "%s", the adjacent
// pieces are joined again. A doubled "&&" appears as a single "&" on a Qt button, where one alone
// would mark a shortcut letter.
constexpr Row rows[] = {
    {SETTINGS_TITLE, u"PDF Digital Signature Settings", u"PDF電子署名の設定"},
    {ASK_CLEAR_CACHE, u"Clear CRL cache, do you agree?",
     u"失効リスト(CRL)のキャッシュを\r\n消去してもよろしいですか?"},
    {ASK_DELETE, u"Delete setting name %s\r\ndo you agree?", u"設定「%s」を削除します。\r\nよろしいですか?"},
    {NO_CERTIFICATE, u"<No Selected Certificate>", u"<証明書が選択されていません>"},
    {COMMON_NAME, u"<Certificate Common Name>", u"<証明書の名前>"},
    {OWNER, u"Owner:", u"所有者:"},
    {ISSUER, u"Issuer:", u"発行者:"},
    {UNUSABLE_CERTIFICATE, u"Cannot use or display the certificate", u"この証明書は使用または表示できません"},
    {SELECT_PKCS12_FILE, u"Select PFX/PKCS#12 file", u"PFX/PKCS#12ファイルの選択"},
    {UNREADABLE_FILE, u"Cannot open the file\r\nPlease confirm file format or password",
     u"ファイルを開けません\r\nファイルの形式またはパスワードを確認してください"},
    {NO_COMMON_NAME, u"No specified common name", u"名前が入力されていません"},
    {GENERATING_FAILED, u"Failed to create certificate", u"証明書を作成できませんでした"},
    {SELECT_GRAPHIC_FILE, u"Select graphic image/PDF file", u"画像/PDFファイルの選択"},
    {SELECT_OTHER_PERSON, u"Select certificate of other trusted individuals",
     u"宛先にする人の証明書を選択してください"},
    {SELECT_OWN_RECIPIENT, u"Select your own private key certificate",
     u"ご自分の秘密鍵のある証明書を選択してください"},
    {SELECT_CERTIFICATE_FILE, u"Select X.509 Certificate", u"X.509証明書の選択"},
    {NOTHING_SELECTED, u"Not found selected item", u"項目が選択されていません"},
    {CAUTION, u"Caution:\r\n", u"ご確認ください:\r\n"},
    {SAVE_AND_QUIT, u"Save && Quit", u"保存して終了"},
    {ASK_SAVE, u"Save changes, OK?", u"このまま保存しますか?"},
    {SELECT_SIGNER, u"Select the certificate you want to use.", u"使用する証明書を選択してください。"},
    {NO_USER_PASSWORD,
     u"Security setting %s: the password to open the document is empty.\r\nEverybody can open the documents.",
     u"セキュリティ設定「%s」で文書を開くパスワードが入力されていません。\r\n誰でも文書を開けます。"},
    {NO_OWNER_PASSWORD,
     u"Security setting %s: the password to change permission settings is empty.\r\nEverything is "
     u"permitted.",
     u"セキュリティ設定「%"
     u"s」で権限を変更するパスワードが入力されていません。\r\nすべての操作が許可されます。"},
};

}  // namespace

QString sentence(Sentence id) {
    const auto row =
        std::find_if(std::begin(rows), std::end(rows), [&](const Row& one) { return one.id == id; });
    // A new Sentence without a row still compiles, but its text is empty here.
    return row == std::end(rows) ? QString() : certui::text(row->english, row->japanese);
}

void warnById(QWidget* owner, Sentence id) {
    certui::warn(owner, sentence(id));
}

}  // namespace quillmark::setting
