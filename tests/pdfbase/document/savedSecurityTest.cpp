/*
 * Checks how saving a PDFDocument treats encryption: a protection from the source is kept,
 * replaced or removed, and a new one is made for passwords or certificates. The tests start from
 * sample(), either plain or sent through protectedByQpdf() first. The document is loaded, its
 * PDFEncrypt object receives a request, saved() writes the bytes, and expectOpens() or
 * expectSample() reads them back and compares the title, the metadata and the page. A request
 * stays in PDFEncrypt for the following saves until clearOutputRequest() takes it away, so the
 * order of the calls in a test matters.
 */
#include <gmock/gmock.h>

#include "pdfbase/document/openedDocument.h"
#include "pdfbase/object/entries.h"
#include "pdfbase/object/stream.h"
#include "pdfbase/security/pdfEncrypt.h"
#include "pdfbase/syntax/stringText.h"
#include "savedDocument.h"
#include "support/pdfBox.h"
#include "support/pdfBuilder.h"
#include "support/testPki.h"

using namespace PDF_Base;
using testing::HasSubstr;
using testing::Not;

namespace {

using Recipients = std::vector<PDFEncrypt::B_PKIProperty>;

// Tests look for parts of these texts in the raw bytes of a file: found means plain, not found
// means encrypted. That works only while the streams aren't compressed.
const std::string title = "A title (with brackets)";
const std::string contents = "0.5 g 0 10 50 50 re f";
const std::string metadata = "<x:xmpmeta xmlns:x='adobe:ns:meta/'>plain words</x:xmpmeta>";

// The text in `contents` isn't set here. It has to equal what the builder writes into object 4.
PdfBuilder sample() {
    PdfBuilder pdf = PdfBuilder::withPages(1);
    pdf.objects[1] = "<</Type/Catalog/Pages 2 0 R/Metadata 5 0 R>>";
    pdf.objects[5] = streamObject("/Type/Metadata/Subtype/XML", metadata);
    pdf.objects[6] = "<</Title(A title \\(with brackets\\))>>";
    pdf.trailer += "/Info 6 0 R";
    return pdf;
}

// The options begin with the user password, the owner password and the key length, in this order,
// as qpdf expects them right after --encrypt. The "--" ends that group, and qpdf() replaces IN and
// OUT by file names.
std::string protectedByQpdf(std::vector<std::string> options) {
    options.insert(options.begin(), {"--allow-weak-crypto", "--stream-data=preserve", "--encrypt"});
    options.insert(options.end(), {"--", "IN", "OUT"});
    return qpdf(sample().build(), options);
}

// Anything but a stream gives an empty string, so a missing stream shows up as a failed
// comparison.
std::string contentOf(PDFObject* object) {
    const auto* const stream = objectAs<PDFStream>(object);
    const auto bytes = stream ? stream->bytes() : std::span<const std::uint8_t>();
    return {bytes.begin(), bytes.end()};
}

// Checks that the document has the title, the metadata and the contents of sample().
void expectSample(PDFDocument& document) {
    ASSERT_NE(document.getFileInfo(), nullptr);
    EXPECT_EQ(objectAs<PDFString>(document.getFileInfo()->getValueOf("/Title"))->bytes(), title);
    EXPECT_EQ(contentOf(document.getCatalog()->getParsedValueOf(&document, "/Metadata")), metadata);
    auto* const pages = objectAs<PDFDictionary>(document.getCatalog()->getParsedValueOf(&document, "/Pages"));
    const auto* const kids = objectAs<PDFObjectArray>(pages->getValueOf("/Kids"));
    auto* const page = objectAs<PDFDictionary>(followed(kids->elements.at(0).get()));
    EXPECT_EQ(contentOf(page->getParsedValueOf(&document, "/Contents")), contents);
}

void expectOpens(const std::string& bytes, const std::string& password) {
    OpenDocument open(bytes, password);
    ASSERT_EQ(open.result, LOAD_DONE) << password;
    expectSample(open.document);
    expectClean(bytes, password);
}

void setUserPassword(PDFDocument& document, const std::string& password) {
    document.getEncrypt()->setUserPwd(reinterpret_cast<const unsigned char*>(password.data()),
                                      static_cast<unsigned>(password.size()));
}

int loadFor(PDFDocument& document, std::istream& source, const TestIdentity& identity) {
    return document.load(source, identity.keyHandle(), identity.certificateHandle());
}

// Clears the earlier request first, so that the recipients replace those of a previous call on the
// same document.
std::string savedFor(PDFDocument& document, const Recipients& recipients) {
    PDFEncrypt& security = *document.getEncrypt();
    security.clearOutputRequest();
    security.setFilterType(FILTER_PUBLIC_KEY);
    security.setPKIEnkey(recipients.data(), static_cast<int>(recipients.size()));
    return saved(document, false);
}

}  // namespace

TEST(SavedSecurity, NewPasswords) {
    // In the first combination no password is set at all, so the permissions alone have to bring
    // about the encryption.
    const struct {
        std::string user, owner;
    } combinations[] = {{"", ""}, {"user", ""}, {"", "owner"}, {"user", "owner"}, {"same", "same"}};
    const struct {
        const char* version;
        const char* revision;
    } versions[] = {{"%PDF-1.3", "R = 2"}, {"%PDF-1.4", "R = 3"}, {"%PDF-1.6", "R = 4"}};
    for (const auto& v : versions) {
        for (const auto& c : combinations) {
            SCOPED_TRACE(std::string(v.version) + " '" + c.user + "' '" + c.owner + "'");
            PdfBuilder pdf = sample();
            // A save doesn't lower the version, so the source must start with the lowest one that
            // is asked for.
            pdf.header = "%PDF-1.3";
            OpenDocument open(pdf.build());
            open.document.setVersion(v.version);
            PDFEncrypt& security = *open.document.getEncrypt();
            if (!c.user.empty()) {
                setUserPassword(open.document, c.user);
            }
            if (!c.owner.empty()) {
                security.setOwnerPwd(reinterpret_cast<const unsigned char*>(c.owner.data()),
                                     static_cast<unsigned>(c.owner.size()));
            }
            security.setPermission(-3900);  // printing in low resolution only
            const std::string file = saved(open.document, false);
            EXPECT_TRUE(file.starts_with(v.version));
            EXPECT_THAT(file, Not(HasSubstr("A title")));
            for (const std::string& password : {c.user, c.owner}) {
                // With {"user", ""} the empty password opens nothing, so only "user" is tried.
                // With {"", "owner"} both are tried, because the empty user password lets
                // everybody in.
                if (password.empty() && !c.user.empty()) {
                    continue;
                }
                expectOpens(file, password);
                const std::string told = qpdf(file, {"--password=" + password, "--show-encryption", "IN"});
                EXPECT_THAT(told, HasSubstr(v.revision));
                EXPECT_THAT(told, HasSubstr("P = -3900"));
            }
            // The empty user password fits whatever is given, so such a file opens even with
            // "wrong".
            EXPECT_EQ(OpenDocument(file, "wrong").result, c.user.empty() ? LOAD_DONE : LOAD_WRONG_PASSWORD);
        }
    }
}

// Some programs write that everything is encrypted, but leave the metadata plain.
TEST(SavedSecurity, MetadataThatCannotBeDecryptedStayAsTheyAre) {
    // RC4 decrypts data of any length, so in the first row only the start of the bytes can tell
    // that they are plain. With AES the length alone must be enough, as the third row shows. The
    // last row changes the contents of the page instead: 21 bytes are padded to 32 and follow an
    // initialization vector of 16, hence /Length 48.
    const struct {
        const char *cipher, *type;
        std::string start;
        bool isRead;
    } cases[] = {
        {"--use-aes=n", "/Type /Metadata", "<?xpacket begin=''?>", true},
        {"--use-aes=y", "/Type /Metadata", "<?xpacket begin=''?>", true},
        {"--use-aes=y", "/Type /Metadata", "compressed, perhaps", true},
        {"--use-aes=y", "/Length 48 >>", "a page", false},
    };
    for (const auto& [cipher, type, start, isRead] : cases) {
        SCOPED_TRACE(cipher + (" " + start));
        std::string file = protectedByQpdf({"", "owner", "128", cipher});
        const std::size_t object = file.rfind("obj\n", file.find(type));
        const std::size_t length = file.find("/Length ", object) + 8;
        const std::size_t begin = file.find("stream\n", object) + 7;
        // The new length is no multiple of 16, so it can't be the length of AES content.
        const std::size_t bytes = std::stoul(file.substr(length, 5)) - 1;
        // The size of the file must not change, since the cross references hold positions. With
        // AES the metadata has 80 bytes, so 80 becomes 79, and 79 plain bytes with a newline fill
        // the old place.
        file.replace(length, 2, std::to_string(bytes));
        const std::string plain = start + std::string(bytes - start.size(), ' ');
        file.replace(begin, bytes + 1, plain + "\n");

        OpenDocument open(file);
        ASSERT_EQ(open.result, LOAD_DONE);
        // Loading succeeds here. The save is what has to fail, because it can't decrypt the
        // contents of the page.
        if (!isRead) {
            EXPECT_THROW(saved(open.document, false), std::exception);
            continue;
        }
        for (const std::string& copy : {saved(open.document, false), saved(open.document, true)}) {
            OpenDocument again(copy);
            EXPECT_EQ(contentOf(again.document.getCatalog()->getParsedValueOf(&again.document, "/Metadata")),
                      plain);
        }
    }
}

TEST(SavedSecurity, KeptChangedAndRemoved) {
    const std::vector<std::string> ciphers[] = {{"40"},
                                                {"128", "--use-aes=n"},
                                                {"128", "--use-aes=y"},
                                                {"128", "--use-aes=y", "--cleartext-metadata"}};
    for (const auto& cipher : ciphers) {
        SCOPED_TRACE(cipher.back());
        std::vector<std::string> options = {"user", "owner"};
        options.insert(options.end(), cipher.begin(), cipher.end());
        const std::string source = protectedByQpdf(options);
        const bool plainMetadata = cipher.back() == "--cleartext-metadata";
        OpenDocument open(source, "owner");
        ASSERT_EQ(open.result, LOAD_DONE);

        // A whole save comes before and after the update, since no save may spoil what the next
        // one reads or the keys it uses.
        for (const bool incremental : {false, true, false}) {
            const std::string kept = saved(open.document, incremental);
            expectOpens(kept, "user");
            expectOpens(kept, "owner");
            EXPECT_EQ(kept.find(metadata) != std::string::npos, plainMetadata);
        }

        // An update leaves the encrypted bytes of the source in place, so it can't remove their
        // protection.
        open.document.getEncrypt()->setNoneEncrypt();
        EXPECT_THROW(saved(open.document, true), std::runtime_error);
        const std::string plain = saved(open.document, false);
        expectOpens(plain, "");
        EXPECT_THAT(plain, Not(HasSubstr("/Encrypt")));
        EXPECT_THAT(plain, HasSubstr(contents));

        // From here on the protection of the source counts again, until the next line asks for a
        // new password.
        open.document.getEncrypt()->clearOutputRequest();
        setUserPassword(open.document, "new");
        expectOpens(saved(open.document, true), "user");  // the bytes before the update need the old key
        const std::string changed = saved(open.document, false);
        expectOpens(changed, "new");
        EXPECT_EQ(OpenDocument(changed, "user").result, LOAD_WRONG_PASSWORD);
        EXPECT_EQ(changed.find(metadata) != std::string::npos, plainMetadata);

        // The key of the source must still be known after saves without protection and with
        // another password.
        open.document.getEncrypt()->clearOutputRequest();
        expectOpens(saved(open.document, false), "user");
        expectSample(open.document);
    }
    // The other direction fails, too: an update can't encrypt the plain bytes in front of it.
    OpenDocument plain(sample().build());
    setUserPassword(plain.document, "new");
    EXPECT_THROW(saved(plain.document, true), std::runtime_error);
}

// In an odd file, /Encrypt names the catalog or a page, which then has the entries of both.
TEST(SavedSecurity, NothingIsLostWithTheOldProtection) {
    const std::string source = protectedByQpdf({"", "owner", "40"});
    // Gives the number of the object that contains the text, and what stands between "obj" and
    // "endobj". The number is read from the start of the line with " 0 obj".
    const auto objectAround = [&source](const std::string& text) {
        const std::size_t start = source.rfind(" 0 obj", source.find(text)) + 6;
        const int number = std::stoi(source.substr(source.rfind('\n', start - 6) + 1));
        return std::pair(number, source.substr(start, source.find("endobj", start) - start));
    };
    const std::size_t trailer = source.rfind("trailer");
    const std::string protection = objectAround("/Filter /Standard").second;
    // The space behind /Page keeps the search from stopping at /Pages.
    for (const std::string type : {"/Type /Catalog", "/Type /Page "}) {
        SCOPED_TRACE(type);
        const auto [number, text] = objectAround(type);
        PdfBuilder update;
        // Joins two dictionaries: the first loses its closing ">>", the second its opening "<<".
        // So "<< /A 1 >>" and "<< /B 2 >>" become "<< /A 1  /B 2 >>".
        update.objects[number] =
            text.substr(0, text.rfind(">>")) + protection.substr(protection.find("<<") + 2);
        update.trailer = "/Encrypt " + std::to_string(number) + " 0 R";
        for (const char* const key : {"/Root", "/Info", "/ID"}) {
            // The new trailer must repeat these entries, and without /ID the key can't be
            // computed. Each value ends at the first "R" or "]". The search for it starts three
            // characters in, to pass over the "R" of "/Root".
            const std::size_t start = source.find(key, trailer);
            update.trailer += source.substr(start, source.find_first_of("R]", start + 3) + 1 - start);
        }
        OpenDocument open(update.update(source));
        ASSERT_EQ(open.result, LOAD_DONE);
        open.document.getEncrypt()->setNoneEncrypt();
        // The object must not be dropped together with the old protection, because expectOpens()
        // reaches the contents through the catalog and the page.
        expectOpens(saved(open.document, false), "");
        open.document.getEncrypt()->clearOutputRequest();
        setUserPassword(open.document, "new");
        expectOpens(saved(open.document, false), "new");
    }
}

TEST(SavedSecurity, FurtherEntries) {
    std::string key = "/Mark";
    std::string value = "ours";
    for (const std::string& source : {sample().build(), protectedByQpdf({"user", "owner", "128"})}) {
        OpenDocument open(source, "user");
        open.document.SetEncString(key, value);
        // A plain source needs a request for encryption, otherwise there would be no encryption
        // dictionary to hold the entry.
        if (!open.document.isEncrypted()) {
            setUserPassword(open.document, "user");
        }
        const std::string file = saved(open.document, false);
        EXPECT_THAT(file, HasSubstr("/Mark (ours)"));
        expectOpens(file, "user");
    }
}

TEST(SavedSecurity, FiltersThatTheDocumentNames) {
    const std::string identifier = "0123456789abcdef";
    // This separate PDFEncrypt makes the entries and the encrypted contents for a file built by
    // hand. The identifier goes into the key, so it is set before doEncryption(), and the trailer
    // below has to name the same one.
    PDFEncrypt security;
    security.calcFileID(identifier, *makeObject<PDFDictionary>());
    security.setEncryptMode(ENCRYPT_AES);
    const auto made = makeObject<PDFDictionary>();
    security.doEncryption(*made);
    const auto entry = [&](const char* name) {
        return hexadecimalString(objectAs<PDFString>(made->getValueOf(name))->bytes());
    };
    const auto file = [&](const std::string& method) {
        PdfBuilder pdf = sample();
        // The key of a stream depends on the number of its object, so {4, 0} has to match the
        // place in `objects`.
        pdf.objects[4] =
            streamObject("", security.encrypt({4, 0}, contents, makeObject<PDFDictionary>().get()));
        // The Identity filter exempts this stream from /StmF, so the metadata stands plain beside
        // encrypted contents.
        pdf.objects[5] =
            streamObject("/Type/Metadata/Filter[/Crypt]/DecodeParms[<</Name/Identity>>]", metadata);
        pdf.objects[7] = "<</Filter/Standard/V 4/R 4/Length 128/P -4/O" + entry("/O") + "/U" + entry("/U") +
                         "/CF<</Mine<</CFM" + method + "/Length 16>>>>/StmF/Mine/StrF/Identity>>";
        pdf.trailer +=
            "/Encrypt 7 0 R/ID[" + hexadecimalString(identifier) + hexadecimalString(identifier) + "]";
        return pdf.build();
    };
    EXPECT_EQ(OpenDocument(file("/AESV9")).result, LOAD_UNSUPPORTED_SECURITY);
    OpenDocument open(file("/AESV2"));
    ASSERT_EQ(open.result, LOAD_DONE);
    expectSample(open.document);
    for (const bool incremental : {false, true}) {
        const std::string kept = saved(open.document, incremental);
        EXPECT_THAT(kept, HasSubstr(metadata));
        EXPECT_THAT(kept, Not(HasSubstr(contents)));
        expectOpens(kept, "");
    }
    open.document.getEncrypt()->setNoneEncrypt();
    const std::string plain = saved(open.document, false);
    // A /Crypt filter has no meaning without encryption, so it has to go as well.
    EXPECT_THAT(plain, Not(HasSubstr("/Crypt")));
    expectOpens(plain, "");
}

TEST(SavedSecurity, ForCertificates) {
    const TestIdentity& first = TestPki::signer();
    const TestIdentity& second = TestPki::secondSigner();
    const TestIdentity& third = TestPki::longSerial();
    OpenDocument open(sample().build());
    // Each recipient has permissions of its own. The document must later report those of the
    // identity that opened it, so -3904 for the third.
    const std::string file = savedFor(open.document, {{first.certificateHandle(), -4},
                                                      {second.certificateHandle(), -4},
                                                      {third.certificateHandle(), -3904}});
    for (const TestIdentity* identity : {&first, &second, &third}) {
        std::istringstream source(file);
        PDFDocument document;
        ASSERT_EQ(loadFor(document, source, *identity), LOAD_DONE);
        EXPECT_EQ(document.getEncrypt()->getAllowFlag(), identity == &third ? -3904 : -4);
        expectSample(document);
    }
    std::istringstream source(file);
    PDFDocument wrong;
    // The key and the certificate must belong together, even though each of them fits a recipient
    // of this file.
    EXPECT_EQ(wrong.load(source, first.keyHandle(), second.certificateHandle()), LOAD_NO_MATCHING_KEY);

    EXPECT_THROW(savedFor(open.document, {}), std::runtime_error);
    EXPECT_THROW(savedFor(open.document, {{0, -4}}), std::runtime_error);
    // The failed saves leave the document usable. This one writes for the second identity alone,
    // so the first can't open the result.
    const std::string forSecond = savedFor(open.document, {{second.certificateHandle(), -4}});
    std::istringstream next(forSecond);
    EXPECT_EQ(loadFor(wrong, next, first), LOAD_NO_MATCHING_KEY);
    next.seekg(0);
    EXPECT_EQ(loadFor(wrong, next, second), LOAD_DONE);

    const Recipients alone = {{first.certificateHandle(), -4}};
    OpenDocument other(sample().build());
    // Recipients must be enough to choose the protection by certificates. If the save wrote a
    // plain file instead, the second identity could open it.
    other.document.getEncrypt()->setPKIEnkey(alone.data(), 1);
    std::istringstream forFirst(saved(other.document, false));
    EXPECT_EQ(loadFor(wrong, forFirst, second), LOAD_NO_MATCHING_KEY) << "without a filter type";
}

TEST(SavedSecurity, CertificatesWithPdfBox) {
    const TemporaryFolder folder;
    const TestIdentity& holder = TestPki::signer();
    writeFile(folder.file("certificate.pem"), holder.certificatePem());
    writeFile(folder.file("keys.p12"), makePkcs12(holder, "secret"));
    writeFile(folder.file("sample.pdf"), sample().build());
    // PDFBox decrypts the file with the key in keys.p12, reports the permissions that it sees and
    // writes a plain copy, which PDFDocument then reads.
    const auto expectPdfBoxOpens = [&](const std::string& bytes) {
        writeFile(folder.file("ours.pdf"), bytes);
        EXPECT_EQ(runPdfBox({"decrypt", folder.file("ours.pdf"), folder.file("plain.pdf"),
                             folder.file("keys.p12"), "secret"}),
                  "print true\nextract false\nmodify false\n");
        OpenDocument plain(readFile(folder.file("plain.pdf")));
        EXPECT_EQ(plain.result, LOAD_DONE);
        expectSample(plain.document);
    };
    OpenDocument open(sample().build());
    expectPdfBoxOpens(savedFor(open.document, {{holder.certificateHandle(), recipientPermission(-3900)}}));

    // Now PDFBox encrypts, and both kinds of save have to keep its recipient and its permissions.
    runPdfBox(
        {"encrypt", folder.file("sample.pdf"), folder.file("theirs.pdf"), folder.file("certificate.pem")});
    PDFDocument theirs;
    ASSERT_EQ(theirs.load(folder.file("theirs.pdf").c_str(), holder.keyHandle(), holder.certificateHandle()),
              LOAD_DONE);
    expectSample(theirs);
    for (const bool incremental : {false, true}) {
        expectPdfBoxOpens(saved(theirs, incremental));
    }
}
