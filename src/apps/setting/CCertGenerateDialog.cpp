/*
 * Asks for the data of a self-signed certificate, makes it with its key, and puts both into the
 * certificate store. generateCertificate drives this: it runs the dialog, reads the names,
 * numbers, key type and usage once the user has accepted, and hands the result to the store as a
 * PKCS#12 container in memory. The tables at the top feed the constructor, which builds the
 * controls, and names(), which reads the fields back. Line edits are found again by object name,
 * so the names in the table and those passed to field() must match.
 */
#include "apps/setting/CCertGenerateDialog.h"

#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>
#include <array>
#include <sstream>

#include "apps/certui/texts.h"
#include "apps/setting/busyCursor.h"
#include "apps/setting/controls.h"
#include "apps/setting/dialogButtons.h"
#include "apps/setting/sentences.h"
#include "operations/certificates/windowsStore.h"
#include "platform/hexText.h"
#include "platform/language.h"
#include "platform/randomBytes.h"

namespace quillmark::setting {

using namespace QMPlexaCP;
using certui::text;

namespace {

// name is the object name under which names() finds the line edit again, and type is the attribute
// that gets its text.
struct NameField {
    const char* name;
    CERT_NAME_TYPE type;
    std::u16string_view english, japanese, englishHint, japaneseHint;
};

// The entries stand in the order of the rows on the screen, which differs from orderInName. Each
// type in orderInName needs an entry here: names() passes over a type without one, and the
// certificate would lack it.
constexpr NameField nameFields[] = {
    {"commonName", CERT_NAME_COMMON_NAME, u"Common &Name:", u"名前(&N):",
     u"Your name or your server's hostname.", u"ご自分の名前、またはサーバーのホスト名"},
    {"unit", CERT_NAME_ORGANIZATIONAL_UNIT, u"Organization &Unit Name:", u"部署名(&U):",
     u"Section name. Development A, eg", u"例: 開発部"},
    {"organization", CERT_NAME_ORGANIZATION, u"&Organization Name:", u"組織名(&O):",
     u"Company name. Quill Mark. Inc., eg", u"会社名など"},
    {"email", CERT_NAME_EMAIL, u"E-&Mail Address:", u"メールアドレス(&M):", u"Your e-mail address.",
     u"ご自分のメールアドレス"},
    {"locality", CERT_NAME_LOCALITY, u"&Locality Name:", u"市区町村(&L):", u"City name. Bethesda, eg",
     u"例: 千代田区"},
    {"state", CERT_NAME_STATE, u"&State or Province Name:", u"都道府県(&S):", u"Maryland, eg", u"例: 東京都"},
    {"country", CERT_NAME_COUNTRY, u"&Country Name:", u"国名(&C):", u"(2 letter code)  JP/US/CA, eg",
     u"2文字のコード(例: JP)"},
};
// The certificate holds the attributes in this order.
constexpr CERT_NAME_TYPE orderInName[] = {CERT_NAME_COUNTRY,
                                          CERT_NAME_STATE,
                                          CERT_NAME_LOCALITY,
                                          CERT_NAME_ORGANIZATION,
                                          CERT_NAME_ORGANIZATIONAL_UNIT,
                                          CERT_NAME_COMMON_NAME,
                                          CERT_NAME_EMAIL};

constexpr Choice algorithms[] = {
    {KEY_RSA_1024, u"1024bit - RSA", u"1024bit - RSA"},
    {KEY_RSA_2048, u"2048bit - RSA", u"2048bit - RSA"},
};
constexpr Choice usages[] = {
    {USAGE_SIGN, u"Digital Signature", u"電子署名"},
    {USAGE_ENCRYPT, u"Encryption", u"暗号化"},
    {USAGE_SIGN_AND_ENCRYPT, u"Digital Signature and Encryption", u"電子署名と暗号化"},
};

// The number in the field; 0 when it isn't from 1 to 2147483647.
int positiveNumber(const QLineEdit& field) {
    // toInt gives 0 for text that isn't a number or doesn't fit an int, and max turns negative
    // numbers into 0. So " 12 " gives 12, while "-5" and "2147483648" give 0.
    return std::max(QLocale::c().toInt(field.text().trimmed()), 0);
}

// Whether the text can be the country of a certificate: two letters, or nothing. Other programs refuse a
// certificate with any other country.
bool isCountry(const QString& text) {
    const auto isLetter = [](QChar character) {
        return character.toLower() >= u'a' && character.toLower() <= u'z';
    };
    // The size is tested before the letters, so text[1] isn't read from a shorter text.
    return text.isEmpty() || (text.size() == 2 && isLetter(text[0]) && isLetter(text[1]));
}

}  // namespace

CCertGenerateDialog::CCertGenerateDialog(const CertificateProposal& proposal, QWidget* owner)
    : QDialog(owner), algorithm_(makeChoices("algorithm", algorithms)), usage_(makeChoices("usage", usages)) {
    setWindowTitle(text(u"Certificate & Key", u"証明書と秘密鍵"));
    auto* layout = new QVBoxLayout(this);
    layout->addWidget(makeNote(u"Creates Self-Sign Certificate & Key, and Stores to Certificate Store",
                               u"自己署名証明書と秘密鍵を作成して、証明書ストアに保存します。"));
    layout->addWidget(
        makeNote(u"Although Japanese characters can also be used, alpha-numeric characters would be "
                 u"recommended in international.",
                 u"海外でも使う場合は、半角英数字をおすすめします。"));
    auto* form = new Form;
    layout->addLayout(form);
    for (const NameField& one : nameFields) {
        auto* line = named(one.name, new QLineEdit);
        line->setPlaceholderText(text(one.englishHint, one.japaneseHint));
        // The field's frame and margins take part of the width, so four spaces are added to keep
        // the whole hint readable.
        line->setMinimumWidth(
            line->fontMetrics().horizontalAdvance(line->placeholderText() + QStringLiteral("    ")));
        form->addFields(text(one.english, one.japanese), {line});
    }
    form->addFields(text(u"Key &Algorithm:", u"鍵の方式(&A):"), {algorithm_});
    form->addFields(text(u"&Key Usage:", u"鍵の用途(&K):"), {usage_});
    std::vector<QLabel*> hints;
    const auto addNumber = [&](const char* name, const QString& label, const QString& hint, int number) {
        auto* line = named(name, new QLineEdit(QString::number(number)));
        hints.push_back(makeLabel(hint));
        form->addFields(label, {line, hints.back()});
    };
    addNumber("serial", text(u"Se&rial Number:", u"シリアル番号(&R):"),
              text(u"Avoid duplication if possible", u"なるべく重複しない番号"), proposal.serial);
    addNumber("days", text(u"Valid &Days:", u"有効日数(&D):"),
              text(u"Valid Days from today", u"今日からの日数"), proposal.days);
    // The width below is the larger of hints[0] and hints[1], so it relies on exactly two calls of
    // addNumber. A third hint would not count.
    for (QLabel* hint : hints) {  // so that the fields have the same right edge
        hint->setMinimumWidth(std::max(hints[0]->sizeHint().width(), hints[1]->sizeHint().width()));
    }
    layout->addStretch();
    auto* missing = named("missing", makeLabel({}));
    layout->addWidget(missing);
    QPushButton* ok = addDialogButtons(*this, *layout);

    field("country")->setText(text(u"US", u"JP"));
    // These indexes count the entries of algorithms and usages from 0: 1 is RSA with 2048 bits, 2
    // is signing with encryption. Whoever reorders the tables must adapt them.
    algorithm_->setCurrentIndex(1);
    usage_->setCurrentIndex(2);
    // The message also decides about the OK button: no message means that the input is complete.
    const auto update = [this, ok, missing] {
        missing->setText(whatIsMissing());
        ok->setEnabled(missing->text().isEmpty());
    };
    // The signals are connected only afterwards, so the first state needs this call. The common
    // name is still empty, and OK starts disabled.
    update();
    // These are the fields that whatIsMissing() reads. A field with a new check must be added
    // here, or OK won't follow its changes.
    for (const char* const name : {"commonName", "country", "serial", "days"}) {
        connect(field(name), &QLineEdit::textChanged, this, update);
    }
    // The layout alone would keep room for one line of each note, whatever the note needs. Then the lists
    // would be cut where the screen is low, and when the user makes the dialog smaller.
    setMinimumSize(sizeHint());
}

// Reports only the first problem, in the order of the checks. An empty country passes.
QString CCertGenerateDialog::whatIsMissing() const {
    if (field("commonName")->text().isEmpty()) {
        return text(u"Enter a common name.", u"名前を入力してください。");
    }
    if (!isCountry(field("country")->text())) {
        return text(u"Enter the country as a code of two letters, such as DE.",
                    u"国名は2文字のコードで入力してください(例: JP)。");
    }
    if (positiveNumber(*field("serial")) == 0 || positiveNumber(*field("days")) == 0) {
        return text(u"Enter serial number and days as whole numbers from 1.",
                    u"シリアル番号と有効日数は1以上の整数で入力してください。");
    }
    return {};
}

// Searches all levels below the dialog and returns null for an unknown name. The callers use the
// result without a test.
QLineEdit* CCertGenerateDialog::field(const char* name) const {
    return findChild<QLineEdit*>(QLatin1String(name));
}

// The outer loop sets the order in which the attributes are added, and the inner one finds the
// field for each type. Empty fields are passed to setName too.
QmCertNames CCertGenerateDialog::names() const {
    QmCertNames names;
    for (const CERT_NAME_TYPE type : orderInName) {
        for (const NameField& one : nameFields) {
            if (one.type == type) {
                names.setName(type, field(one.name)->text().toStdU16String());
            }
        }
    }
    return names;
}

CertificateProposal CCertGenerateDialog::numbers() const {
    return {.serial = positiveNumber(*field("serial")), .days = positiveNumber(*field("days"))};
}

CERT_KEY_TYPE CCertGenerateDialog::keyType() const {
    return static_cast<CERT_KEY_TYPE>(algorithm_->currentData().toInt());
}

CERT_KEY_USAGE_TYPE CCertGenerateDialog::keyUsage() const {
    return static_cast<CERT_KEY_USAGE_TYPE>(usage_->currentData().toInt());
}

// proposal goes in and out. Cancelling leaves it alone, accepted numbers replace it even if a
// later step fails, and only success advances the serial number.
std::optional<QmCertInfo> generateCertificate(QWidget* owner, CertificateProposal& proposal) {
    CCertGenerateDialog dialog(proposal, owner);
    if (dialog.exec() != QDialog::Accepted) {
        return std::nullopt;
    }
    const QmCertNames names = dialog.names();
    if (names.getName(CERT_NAME_COMMON_NAME).empty()) {
        warnById(owner, NO_COMMON_NAME);
        return std::nullopt;
    }
    proposal = dialog.numbers();

    // Each step that fails leaves this object empty, so the single check for a private key after
    // the block covers them all.
    QmCertInfo stored;
    {
        // The block ends the busy cursor before a warning can appear.
        const BusyCursor busy;
        // The password that protects the key on its way into the store.
        std::array<std::byte, 8> secret;
        QmCertInfo made;
        std::stringstream container;
        // randomBytes comes first, so nothing is made when the password bytes couldn't be filled.
        if (randomBytes(secret) &&
            made.generate(proposal.serial, proposal.days, names, "", dialog.keyType(), dialog.keyUsage())) {
            // Eight bytes become 16 hexadecimal digits, such as "0FA0" for the bytes 0x0F and
            // 0xA0. A raw zero byte would end the password early in c_str().
            const std::string password = hexText(
                {reinterpret_cast<const unsigned char*>(secret.data()), secret.size()}, HexCase::upper);
            if (made.outputP12File(container, password.c_str(), "<WynModule>")) {
                stored = QmWindowsStore().importP12File(container, password.c_str());
            }
        }
    }
    if (!stored.getHasPrivateKey()) {
        warnById(owner, GENERATING_FAILED);
        return std::nullopt;
    }
    // The next certificate gets the next serial number. After the largest possible number, the number stays
    // the same.
    proposal.serial = std::max(proposal.serial, static_cast<int>(proposal.serial + 1U));
    return stored;
}

}  // namespace quillmark::setting
