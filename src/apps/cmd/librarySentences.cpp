#include "apps/cmd/librarySentences.h"

#include "apps/cmd/messages.h"

namespace quillmark::cmd {

namespace {

using PdfDigSigSub::Text;

// Whole sentences, or the parts of a sentence before and behind a name.
constexpr Text sentences[] = {
    {"The end of the file is missing: the document may have lost pages or parts of them.",
     "ファイルの末尾が欠けています。文書のページやその一部が失われている可能性があります。"},
    {"The file is damaged: the document has lost pages or parts of them.",
     "ファイルが壊れています。文書のページやその一部が失われています。"},
    {"The file is damaged, or it is no PDF document.", "ファイルが壊れているか、PDF文書ではありません。"},
    {"A signed document can't be protected any more.", "署名済みの文書は保護できません。"},
    {"A signed document can't be arranged for the web any more.",
     "署名済みの文書はWeb表示用に最適化できません。"},
    {"A signed document can't be protected or arranged for the web any more.",
     "署名済みの文書は保護もWeb表示用の最適化もできません。"},
    {"Some programs show this form only when its signature is invisible.",
     "署名が見えない場合にだけ、このフォームを表示するプログラムがあります。"},
    {"An earlier signature is invalid: a program has saved the whole document anew since then.",
     "以前の署名は無効です。署名後に別のプログラムが文書全体を保存し直しました。"},
    {"The document needs a password.", "文書を開くにはパスワードが必要です。"},
    {"The password doesn't open the document.", "パスワードが違うため、文書を開けません。"},
    {"The document has a password for opening and another one for its owner: signing it takes both.",
     "文書には閲覧用と所有者用のパスワードがあります。署名には両方が必要です。"},
    {"The document is protected already: a new password takes that of its owner.",
     "文書は既に保護されています。新しいパスワードの設定には所有者の現在のパスワードが必要です。"},
    {"The document is protected in a way that isn't supported, such as 256-bit AES.",
     "文書は対応していない方式 (256ビットAESなど) で保護されています。"},
    {"The document is protected for owners of certificates, and the key of none of them was given.",
     "文書は証明書で保護されていますが、対応する秘密鍵が指定されていません。"},
    {"The document has no signature that waits to be made elsewhere.",
     "文書には外部での署名を待つ署名フィールドがありません。-makenew で作成してください。"},
    {"The password is wrong, or the file holds no key with its certificate.",
     "パスワードが違うか、ファイルに秘密鍵とその証明書がありません。"},
    {"Neither a PKCS#12 file with its password nor a fingerprint was given.",
     "PKCS#12 ファイルとパスワードか、拇印を指定してください。"},
    {"There is no certificate with its key.", "秘密鍵のある証明書がありません。"},
    {"The settings of the time stamp lack its server or the account there.",
     "タイムスタンプの設定に、サーバのURLか認証情報がありません。"},
    {"The address of the server is missing, or the account there.", "サーバのURLか認証情報がありません。"},
    {"Nothing was saved. Is the disk full, or the folder protected?",
     "保存されていません。ディスクの空き容量とフォルダの権限を確認してください。"},
    {"Another program is saving these settings. Nothing was saved: please try again.",
     "別のプログラムがこの設定を保存中です。保存されていませんので、もう一度お試しください。"},
    {"Another program has changed the file since it was read. To save again replaces it.",
     "設定ファイルは読み込み後に別のプログラムによって変更されました。もう一度保存すると上書きします。"},
    {"The service's own library, ", "このサービスの専用ライブラリ "},
    {", is not installed.", " がインストールされていません。"},
    {"The signature leaves out an authority between the signer and the root, so others may read that the "
     "issuer is unknown.",
     "署名者とルートの間の認証局の証明書が署名に入っていないため、他の環境では発行者が不明になることがありま"
     "す。"},
    {"Settings don't count, since this can't be read: ", "次の場所が読めないため、設定は使われません: "},
    {"The settings may ask for protection, and can't be read: ",
     "保護を求める設定があるかもしれませんが、次の場所が読めません: "},
    {". The variable XDG_CONFIG_HOME can name another folder.",
     "。別のフォルダは環境変数 XDG_CONFIG_HOME で指定できます。"},
    {"Certificates don't count, since this can't be read: ",
     "次の場所が読めないため、証明書は使われません: "},
};

}  // namespace

std::string inUserLanguage(std::string text) {
    for (const Text& sentence : sentences) {
        if (const std::size_t place = text.find(sentence.english); place != std::string::npos) {
            text.replace(place, sentence.english.size(), textFor(sentence));
        }
    }
    return text;
}

}  // namespace quillmark::cmd
