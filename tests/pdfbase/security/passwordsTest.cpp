/*
 * Checks PDFEncrypt against qpdf in both directions: files that qpdf protected must open here with
 * the expected password state, and files that PDFEncrypt protected must open in qpdf. SmallPdf
 * carries the sample document between the two, and expectReadable compares title and streams at
 * the end. A reading test sets the password first, then opens the file, and only then asks for the
 * state or decrypts with the same PDFEncrypt. Further tests cover the encodings of passwords,
 * unusual encryption dictionaries, the method chosen for each object, and what one PDFEncrypt
 * carries over from one output to the next.
 */
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cstring>
#include <functional>

#include "bytes.h"
#include "pdfbase/security/passwordBytes.h"
#include "pdfbase/security/standardHandler.h"
#include "smallPdf.h"
#include "support/environmentVariable.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

namespace PDF_Base {
namespace {

// A literal becomes a temporary string here, so the pointer is valid only until the end of the
// statement that makes the call.
const unsigned char* bytesOf(const std::string& text) {
    return reinterpret_cast<const unsigned char*>(text.data());
}

// The sample document, protected by qpdf. qpdf gives new numbers to the objects.
class QpdfFile {
public:
    // The options start with the user password, the owner password and the key length, in the
    // order that qpdf expects behind --encrypt. A failing qpdf throws, because without the
    // protected file the test has nothing to look at.
    QpdfFile(std::vector<std::string> options) {
        writeFile(folder_.file("plain.pdf"), samplePdf());
        // Object streams are off because SmallPdf::parse finds objects by their text and would
        // miss packed ones. Stream data is preserved so that the decrypted bytes can be compared
        // with those of the sample.
        std::vector<std::string> command = {"qpdf", "--allow-weak-crypto", "--object-streams=disable",
                                            "--stream-data=preserve", "--encrypt"};
        command.insert(command.end(), options.begin(), options.end());
        // The "--" ends the encryption options, so that qpdf takes the two paths as input and
        // output.
        command.insert(command.end(), {"--", folder_.file("plain.pdf"), folder_.file("protected.pdf")});
        const ToolResult result = runTool(command);
        if (result.exitCode != 0) {
            throw std::runtime_error(result.errors);
        }
        pdf = SmallPdf::parse(readFile(folder_.file("protected.pdf")));
    }
    SmallPdf pdf;

private:
    TemporaryFolder folder_;
};

// Each entry holds a key length and further options, which the tests append to the two passwords.
// The first gives revision 2 and the second revision 3; the others lead to revision 4. The last
// word of an entry also names it in failure messages.
const std::vector<std::string> revisions[] = {{"40"},
                                              {"128", "--use-aes=n"},
                                              {"128", "--use-aes=y"},
                                              {"128", "--force-V4"},
                                              {"128", "--cleartext-metadata"}};

// Each of the 6 documents is protected in each of the 5 revisions, which makes 30 runs of qpdf. A
// new PDFEncrypt for every given password keeps one attempt from influencing the next.
TEST(Passwords, StatesOfProtectedFiles) {
    struct Given {
        const char* password;
        int state;
        bool hasUser, hasOwner;
        const char *user, *owner;  // what getUserPwd() and getOwnerPwd() return afterwards
    };
    // The owner's password also reveals the user's, but not the other way round: with "user" and
    // "owner", giving "owner" returns both and giving "user" returns only "user". An owner
    // password left empty beside "user" has the same effect as two equal passwords, state 7. In
    // the last document the getters return PDFDocEncoding even when UTF-8 was given. The final e
    // of "Grüße" is written \x65, since a plain e would be read as a further digit of \xDF.
    const struct {
        const char *user, *owner;
        std::vector<Given> given;
    } documents[] = {
        {"", "", {{"", 2, false, true, "", ""}, {"wrong", 6, false, true, "", ""}}},
        {"user",
         "",
         {{"", 5, true, false, "", ""},
          {"user", 7, true, false, "user", ""},
          {"wrong", 5, true, false, "", ""}}},
        {"",
         "owner",
         {{"", 6, false, true, "", ""},
          {"owner", 2, false, true, "", "owner"},
          {"wrong", 6, false, true, "", ""}}},
        {"user",
         "owner",
         {{"", 5, true, false, "", ""},
          {"user", 4, true, true, "user", ""},
          {"owner", 3, true, true, "user", "owner"},
          {"wrong", 5, true, false, "", ""}}},
        {"same",
         "same",
         {{"", 5, true, false, "", ""},
          {"same", 7, true, false, "same", ""},
          {"wrong", 5, true, false, "", ""}}},
        {"Grüße",
         "Ärger • 5 €",
         {{"Gruesse", 5, true, false, "", ""},
          {"Grüße", 4, true, true, "Gr\xFC\xDF\x65", ""},
          {"Gr\xFC\xDF\x65", 4, true, true, "Gr\xFC\xDF\x65", ""},
          {"Ärger • 5 €", 3, true, true, "Gr\xFC\xDF\x65", "\xC4rger \x80 5 \xA0"}}},
    };
    // Has to come before the first password, because the typed bytes are interpreted in this
    // encoding.
    const EnvironmentVariable encoding("PLX_MBCS_ENCODING", "UTF-8");
    for (const auto& revision : revisions) {
        for (const auto& document : documents) {
            std::vector<std::string> options = {document.user, document.owner};
            options.insert(options.end(), revision.begin(), revision.end());
            const QpdfFile file(options);
            for (const Given& given : document.given) {
                SCOPED_TRACE(testing::Message()
                             << revision.back() << " user '" << document.user << "' owner '" << document.owner
                             << "' given '" << given.password << "'");
                PDFEncrypt security;
                // The length is 0 although most texts aren't empty. The table expects the text up
                // to its terminating null to count.
                security.setOpenPwd(bytesOf(given.password), 0);
                file.pdf.open(security);
                EXPECT_EQ(security.GetPassWordState(), given.state);
                EXPECT_EQ(security.hasUserPwd(), given.hasUser);
                EXPECT_EQ(security.hasOwnerPwd(), given.hasOwner);
                EXPECT_STREQ(security.getUserPwd(), given.user);
                EXPECT_STREQ(security.getOwnerPwd(), given.owner);
                // State 5 belongs to passwords that open nothing, so there is no content to
                // compare. State 6 is different: the document with "" and "owner" opens even for
                // "wrong", because its user password is empty, and its content must be readable.
                if (given.state != 5) {
                    expectReadable(file.pdf, security);
                }
            }
        }
    }
}

// Returns what qpdf prints about a file that this password opens. `question` is an option of qpdf.
std::string askQpdf(const std::string& file, const std::string& password, const std::string& question) {
    const TemporaryFolder folder;
    writeFile(folder.file("ours.pdf"), file);
    const ToolResult result = runTool({"qpdf", "--password=" + password, question, folder.file("ours.pdf")});
    // An ASSERT can't be used in a function that returns a value, so a failure is recorded and the
    // output is returned all the same.
    EXPECT_EQ(result.exitCode, 0) << result.output << result.errors;
    return result.output;
}

// The file as qpdf decrypts it. Fails when qpdf finds anything wrong.
SmallPdf decryptWithQpdf(const std::string& file, const std::string& password) {
    const TemporaryFolder folder;
    writeFile(folder.file("ours.pdf"), file);
    const ToolResult result =
        runTool({"qpdf", "--password=" + password, "--decrypt", "--stream-data=preserve",
                 "--object-streams=disable", folder.file("ours.pdf"), folder.file("plain.pdf")});
    // qpdf also returns a nonzero code for mere warnings. A wrong offset in the cross-reference
    // table that SmallPdf::write builds therefore fails here too.
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    return SmallPdf::parse(readFile(folder.file("plain.pdf")));
}

// The PDF version selects the encryption inside SmallPdf::write: 1.3 leads to revision 2, 1.4 to
// revision 3, and 1.6 to AES with revision 4. The last check in the loop confirms this from qpdf's
// side.
TEST(Passwords, OtherReadersOpenOurFiles) {
    const SmallPdf sample = SmallPdf::parse(samplePdf());
    const struct {
        const char *user, *owner;
    } combinations[] = {{"", ""}, {"user", ""}, {"", "owner"}, {"user", "owner"}, {"same", "same"}};
    for (const int version : {3, 4, 6}) {
        for (const auto& c : combinations) {
            SCOPED_TRACE(testing::Message() << "1." << version << " '" << c.user << "' '" << c.owner << "'");
            PDFEncrypt security;
            // An empty password isn't set at all. For the pair of two empty passwords, the
            // permissions below are then the only request, and they must be enough to get the file
            // encrypted.
            if (*c.user) {
                security.setUserPwd(bytesOf(c.user), static_cast<unsigned>(strlen(c.user)));
            }
            if (*c.owner) {
                security.setOwnerPwd(bytesOf(c.owner), static_cast<unsigned>(strlen(c.owner)));
            }
            security.setPermission(-3900);  // printing in low resolution only
            const std::string file = sample.write(security, version);
            for (const char* password : {c.user, c.owner}) {
                // An empty owner password beside a user password opens nothing, so {"user", ""}
                // tries "user" only. With {"", "owner"} the empty password is tried, since it is
                // the user's.
                if (!*password && *c.user) {
                    continue;
                }
                // What qpdf returns is no longer encrypted, so a PDFEncrypt without any settings
                // must leave it as it is.
                expectReadable(decryptWithQpdf(file, password), PDFEncrypt());
                const std::string told = askQpdf(file, password, "--show-encryption");
                EXPECT_THAT(told, testing::HasSubstr("P = -3900"));
                EXPECT_THAT(told, testing::HasSubstr("print low resolution: allowed"));
                EXPECT_THAT(told, testing::HasSubstr("extract for any purpose: not allowed"));
                EXPECT_THAT(told, testing::HasSubstr(version == 3   ? "R = 2"
                                                     : version == 4 ? "R = 3"
                                                                    : "R = 4"));
            }
        }
    }
}

// A typed password opens a document that was protected with this password in PDFDocEncoding. It also opens a
// document that was protected with the typed bytes.
TEST(Passwords, AreTextsOrBytes) {
    // Eight letters ü, which are 16 bytes in UTF-8. Four of these strings make 32 letters and 64
    // bytes.
    const std::string umlauts = "\xC3\xBC\xC3\xBC\xC3\xBC\xC3\xBC\xC3\xBC\xC3\xBC\xC3\xBC\xC3\xBC";
    // Conversion comes before shortening: 32 letters ü become 32 bytes \xFC, and the 山 behind them
    // no longer counts. Within the limit, one letter that PDFDocEncoding lacks leaves the whole
    // password as typed, as in "Grüße 山". Bytes that aren't valid UTF-8 and a text with a null
    // byte also stay unchanged.
    const struct {
        const char* encoding;
        std::string typed, written;
    } cases[] = {
        {"UTF-8", "Grüße", "Gr\xFC\xDF\x65"},
        {"UTF-8", umlauts + umlauts + umlauts + umlauts + "山", std::string(32, '\xFC')},
        {"UTF-8", "Grüße 山", "Grüße 山"},
        {"UTF-8", "Gr\xFC\xDF\x65", "Gr\xFC\xDF\x65"},
        {"UTF-8", {"\0\xC3\xBC", 3}, {"\0\xC3\xBC", 3}},
        {"WINDOWS31J", "a\\~ \xB1\x8E\x52", "a\\~ \xB1\x8E\x52"},
        {"WINDOWS31J", "a\\~ \x81\x98", "a\\~ \xA7"},
        // Windows-31J lacks the letter ü. So the password "aü" is given as "a?", then the mark \2\2\2, then
        // the whole password in UTF-8.
        {"WINDOWS31J", "a?\2\2\2aü", "a\xFC"},
    };
    const SmallPdf sample = SmallPdf::parse(samplePdf());
    for (const auto& c : cases) {
        SCOPED_TRACE(c.typed);
        const EnvironmentVariable encoding("PLX_MBCS_ENCODING", c.encoding);
        EXPECT_EQ(passwordBytes(c.typed), c.written);
        // The file is protected once with the converted bytes and once with the typed ones, cut to
        // the limit. The reader is given the full typed password both times and has to find out
        // which of them fits.
        for (const std::string& used : {c.written, c.typed.substr(0, passwordLimit)}) {
            PDFEncrypt output, source;
            // The size is passed explicitly because one of the passwords begins with a null byte.
            output.setUserPwd(bytesOf(used), static_cast<unsigned>(used.size()));
            const SmallPdf file = SmallPdf::parse(sample.write(output, 4));
            source.setKey({.password = c.typed});
            file.open(source);
            // No owner password was set, so the user's password counts as both.
            EXPECT_EQ(source.GetPassWordState(), PASSWORD_USER_AND_OWNER);
            expectReadable(file, source);
        }
    }
}

// Programs write kanji in a password with the bytes of their own encoding, which may be another one than that
// of the reader.
TEST(Passwords, FitInTheEncodingOfAnotherProgram) {
    const std::string shiftJis = "\x93\xFA\x96\x7B\x8C\xEA";  // 日本語
    // `fits` tells whether the typed password must open the file. A long password is cut by bytes,
    // even inside a kanji: x and five times 日本語 take 1 + 5 * 6 = 31 bytes, so only the first byte
    // \x93 of the next 日 remains. Text behind a null byte is ignored. Two different Unicode dashes
    // lead to the same Shift_JIS bytes. A letter that Shift_JIS lacks must not match a "?" in its
    // place, or different passwords would open the same file.
    const struct {
        const char* encoding;
        std::string typed, written;
        bool fits = true;
    } cases[] = {
        {"UTF-8", "日本語", shiftJis},
        {"UTF-8", {"日本語\0\xFF", 11}, shiftJis},
        {"UTF-8", "x日本語日本語日本語日本語日本語日本語",
         "x" + shiftJis + shiftJis + shiftJis + shiftJis + shiftJis + "\x93"},
        {"UTF-8", "日〜本", "\x93\xFA\x81\x60\x96\x7B"},  // U+301C
        {"UTF-8", "日～本", "\x93\xFA\x81\x60\x96\x7B"},  // U+FF5E
        {"EUC-JP", "\xC6\xFC\xCB\xDC\xB8\xEC", shiftJis},
        {"WINDOWS31J", shiftJis, "日本語"},
        {"UTF-8", "日本語ü", shiftJis + "?", false},  // Shift_JIS lacks ü
        {"WINDOWS31J", shiftJis + "?\2\2\2日本語ü", "日本語?", false},
    };
    const SmallPdf sample = SmallPdf::parse(samplePdf());
    for (const auto& c : cases) {
        for (const bool isOwners : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.encoding << " " << c.typed << " " << isOwners);
            const EnvironmentVariable encoding("PLX_MBCS_ENCODING", c.encoding);
            PDFEncrypt output, source;
            const std::string other = "other";
            // The password under test takes one role and "other" takes the second, so a match in
            // the wrong role shows up as a wrong state.
            const std::string &user = isOwners ? other : c.written, &owner = isOwners ? c.written : other;
            output.setUserPwd(bytesOf(user), static_cast<unsigned>(user.size()));
            output.setOwnerPwd(bytesOf(owner), static_cast<unsigned>(owner.size()));
            const SmallPdf file = SmallPdf::parse(sample.write(output, 4));
            source.setKey({.password = c.typed});
            file.open(source);
            ASSERT_EQ(source.GetPassWordState(), !c.fits    ? PASSWORD_WRONG
                                                 : isOwners ? PASSWORD_OWNER
                                                            : PASSWORD_USER);
            if (c.fits) {
                expectReadable(file, source);
            }
        }
    }
}

// The owner's password decrypts /O, which holds the user password filled up to 32 bytes. The
// filling has to be taken off again, but cutting at the first bracket would be wrong: "a(b)c"
// would shrink to "a" and "(" to nothing. A password of 32 digits has no filling to remove.
TEST(Passwords, TheOwnerRegainsAnyUserPassword) {
    const struct {
        std::string password, regained;
    } cases[] = {
        {"a(b)c", "a(b)c"},
        {"(", "("},
        {"12345678901234567890123456789012", "12345678901234567890123456789012"},
        // PDF adds bytes to a password that is shorter than 32 bytes. The first added byte is a bracket, so
        // these two are the same password.
        {"1234567890123456789012345678901(", "1234567890123456789012345678901"},
    };
    for (const auto& revision : revisions) {
        for (const auto& c : cases) {
            std::vector<std::string> options = {c.password, "owner"};
            options.insert(options.end(), revision.begin(), revision.end());
            const QpdfFile file(options);
            PDFEncrypt owner, user;
            owner.setOpenPwd(bytesOf("owner"), 5);
            file.pdf.open(owner);
            EXPECT_EQ(owner.GetPassWordState(), PASSWORD_OWNER);
            EXPECT_EQ(std::string(owner.getUserPwd(), owner.getUserPwdLen()), c.regained);
            // The regained text must work as a password of its own. This matters most in the last
            // case, where it is one byte shorter than the password that qpdf was given.
            user.setOpenPwd(bytesOf(owner.getUserPwd()), owner.getUserPwdLen());
            file.pdf.open(user);
            EXPECT_EQ(user.GetPassWordState(), PASSWORD_USER);
            expectReadable(file.pdf, user);
        }
    }
}

// A common library protects documents so when nobody asks for the length of the key. Its key for /O isn't
// that of PDF, but other readers accept it.
TEST(Passwords, TheOwnerOpensADocumentWithAShortKey) {
    // Revision 3 is combined here with a key of only 5 bytes, which is 40 bits.
    const PasswordEntries entries{
        .revision = 3,
        .keyLength = 5,
        .owner = fromHex("e72689aa272b334220b6128276b5779d1ea618f000287361abd50880f6bd4a88"),
        .user = fromHex("757d4fa9aac9a05177f02442a7a11c2d28bf4e5e4e758a4164004e56fffa0108"),
        .permissions = -4,
        .fileIdentifier = fromHex("34a511cb645cfee3733ee42e9146b1b7")};
    EXPECT_EQ(userPasswordFromOwner(entries, "chef"), "leser");
    // Decrypting /O with a wrong password also yields bytes, so the result has to be verified
    // before it is returned. Even the right user password, "leser", is no owner password and must
    // give nothing.
    EXPECT_EQ(userPasswordFromOwner(entries, "leser"), std::nullopt);
    EXPECT_EQ(userPasswordFromOwner(entries, "chefs"), std::nullopt);
}

// A given password is tried as the user's and as the owner's. When it is the user's, the other try must not
// change the file key. The key depends on the file's identifier, so the test uses many identifiers.
TEST(Passwords, TheOwnerTestLeavesTheUsersKeyAlone) {
    for (const int revision : {2, 3}) {
        for (int i = 0; i < 300; ++i) {
            const auto encrypt = makeObject<PDFDictionary>();
            const std::string identifier = "file " + std::to_string(i);
            PDFEncrypt output, source;
            // This test drives PDFEncrypt directly instead of through SmallPdf. The identifier,
            // the passwords and the revision have to be set before doEncryption, which fills
            // `encrypt` from them. The reading side then takes the password, the identifier and
            // the dictionary before it works out the state.
            output.calcFileID(identifier, *makeObject<PDFDictionary>());
            output.setUserPwd(bytesOf("user"), 4);
            output.setOwnerPwd(bytesOf("owner"), 5);
            output.setRevision(revision);
            output.doEncryption(*encrypt);
            source.setOpenPwd(bytesOf("user"), 4);
            source.initParams(identifier);
            source.setDictionary(encrypt.get());
            ASSERT_EQ(source.calPassWordState(), PASSWORD_USER);
            // The state alone wouldn't reveal a damaged key: it could still say PASSWORD_USER
            // while the content decrypts to garbage.
            ASSERT_EQ(source.sourceFileKey(), output.outputFileKey());
        }
    }
}

TEST(Passwords, OddEntriesOfEncryptionDictionaries) {
    // Protects the sample with these options, lets `change` alter the encryption dictionary, and
    // returns the state that "user" then leads to. Each call makes a file of its own, so the
    // changes don't add up.
    const auto stateOf = [](const std::vector<std::string>& options,
                            const std::function<void(PDFDictionary&)>& change) {
        const QpdfFile file(options);
        // This is the dictionary inside the parsed file and not a copy, so the open() below sees
        // the change.
        PDFDictionary& encrypt = *file.pdf.fromTrailer("/Encrypt");
        change(encrypt);
        PDFEncrypt security;
        security.setOpenPwd(bytesOf("user"), 4);
        file.pdf.open(security);
        return security.GetPassWordState();
    };
    const std::vector<std::string> rc4 = {"user", "owner", "128", "--use-aes=n"};
    const std::vector<std::string> aes = {"user", "owner", "128", "--use-aes=y"};
    // A missing /Length must not lock the user out, although the key has 128 bits and PDF's
    // default is 40. A length of 127 isn't a whole number of bytes, and 1'000'000 is beyond any
    // key of this handler, so both are refused. The 16 in the AES file is accepted: counted in
    // bytes, it is the same as 128 bits.
    EXPECT_EQ(stateOf(rc4, [](PDFDictionary& d) { d.remove("/Length"); }), PASSWORD_USER);
    EXPECT_EQ(stateOf(rc4, [](PDFDictionary& d) { d.setValue("/Length", 127); }), PASSWORD_WRONG);
    EXPECT_EQ(stateOf(rc4, [](PDFDictionary& d) { d.setValue("/Length", 1'000'000); }), PASSWORD_WRONG);
    EXPECT_EQ(stateOf(aes, [](PDFDictionary& d) { d.setValue("/Length", 16); }), PASSWORD_USER);
    EXPECT_EQ(stateOf(aes, [](PDFDictionary& d) { d.remove("/O"); }), PASSWORD_WRONG);
    EXPECT_EQ(stateOf(rc4, [](PDFDictionary& d) { d.setValue("/R", 6); }), PASSWORD_WRONG);
    EXPECT_EQ(stateOf(rc4,
                      [](PDFDictionary& d) {
                          // Writes the negative /P as an unsigned number, for example -4 as
                          // 4294967292. A float rounds this to 4294967296, so the exact digits are
                          // kept as source text. The file key depends on all 32 bits of /P, and a
                          // rounded value would make the right password fail.
                          const long permissions = numberIn(d.getValueOf("/P"))->getInt();
                          const std::string text = std::to_string(static_cast<unsigned>(permissions));
                          const auto wide = makeObject<PDFNumeric>(std::stof(text));
                          wide->keepSourceText(text);
                          d.put("/P", wide.get());
                      }),
              PASSWORD_USER);
}

TEST(Passwords, MethodsOfStringsAndStreams) {
    // Defines three crypt filters. In the tables below, method 1 goes with V2, 2 with AESV2 and 0
    // with data that isn't encrypted. Without /StrF and /StmF, method 1 is expected.
    const std::string filters =
        "/V 4/R 4/Filter/Standard/CF<</StdCF<</CFM/V2>>/Mine<</CFM/AESV2>>/Open<</CFM/None>>>>";
    const struct {
        const char* name;
        std::string encrypt;
        int strings, streams;  // -1: not supported
    } dictionaries[] = {
        {"no filters", "/V 2/R 3/Filter/Standard", 1, 1},
        {"neither /StrF nor /StmF", filters, 1, 1},
        {"plain strings", filters + "/StrF/Identity/StmF/Mine", 0, 2},
        {"plain streams", filters + "/StrF/Mine/StmF/Open", 2, 0},
        {"missing filter", filters + "/StrF/Mine/StmF/Yours", -1, -1},
        {"unknown method", "/V 4/R 4/Filter/Standard/CF<</StdCF<</CFM/AESV9>>>>/StmF/StdCF/StrF/StdCF", -1,
         -1},
        {"unknown handler", "/V 2/R 3/Filter/Other", -1, -1},
    };
    const IndirectObj object(1, 0);
    for (const auto& c : dictionaries) {
        // One object and a trailer are enough for SmallPdf::parse, which needs neither a header
        // nor a cross-reference table.
        const SmallPdf pdf =
            SmallPdf::parse("9 0 obj\n<<" + c.encrypt + ">>\nendobj trailer <</Encrypt 9 0 R>>");
        PDFEncrypt security;
        pdf.open(security);
        EXPECT_EQ(security.getFilterType() == FILTER_UNSUPPORTED, c.strings < 0) << c.name;
        if (c.strings < 0) {
            continue;
        }
        const auto plain = makeObject<PDFDictionary>();
        EXPECT_EQ(security.sourceMethod(object), c.strings) << c.name;
        // Passing a stream dictionary asks for the method of a stream; without one the question is
        // about strings.
        EXPECT_EQ(security.sourceMethod(object, plain.get()), c.streams) << c.name;
        // Object 9 is the encryption dictionary itself. Its strings are needed to compute the key,
        // so they can't be encrypted with it.
        EXPECT_EQ(security.sourceMethod(IndirectObj(9, 0)), ENCRYPT_NONE) << c.name;
    }

    // A stream's own /Crypt filter takes precedence over the document's method, and without a
    // /Name it means Identity. In arrays, the parameters belong to the filter at the same index:
    // [null<</Name/Mine>>] reaches /Crypt and gives 2, while [<</Name/Mine>>] belongs to
    // /FlateDecode and leaves /Crypt with 0.
    const struct {
        const char* stream;
        int method;
    } streams[] = {
        {"/Type/XRef", 0},
        {"/Type/Metadata", 0},
        {"/Filter/FlateDecode", 1},
        {"/Filter/Crypt", 0},
        {"/Filter/Crypt/DecodeParms<</Name/Identity>>", 0},
        {"/Filter/Crypt/DecodeParms<</Name/Mine>>", 2},
        {"/Filter[/FlateDecode/Crypt]/DecodeParms[null<</Name/Mine>>]", 2},
        {"/Filter[/FlateDecode/Crypt]/DecodeParms[<</Name/Mine>>]", 0},
    };
    for (const auto& c : streams) {
        const SmallPdf pdf =
            SmallPdf::parse("9 0 obj\n<<" + filters + "/EncryptMetadata false>>\nendobj 1 0 obj\n<<" +
                            c.stream + ">>\nendobj trailer <</Encrypt 9 0 R>>");
        PDFEncrypt security;
        pdf.open(security);
        // These two settings concern the output. The method for reading must still follow the
        // source, or the data would be decrypted in the wrong way.
        security.setMetaDataflag(true);
        security.setEncryptMode(ENCRYPT_AES);
        EXPECT_EQ(security.sourceMethod(object, pdf.dictionary(1)), c.method) << c.stream;
        // With the two requests cleared, keepSourceSecurity must make the output choose the same
        // method as the source for every kind of stream.
        security.clearOutputRequest();
        security.keepSourceSecurity();
        EXPECT_EQ(security.outputMethod(object, pdf.dictionary(1)), c.method) << c.stream;
    }
}

TEST(Passwords, PlainMetadataStaysReadable) {
    const QpdfFile file({"user", "owner", "128", "--use-aes=y", "--cleartext-metadata"});
    PDFEncrypt security;
    security.setOpenPwd(bytesOf("owner"), 5);
    file.pdf.open(security);
    EXPECT_FALSE(security.getMetaDataflag());
    const SmallPdf plain = file.pdf.decrypted(security);

    // Nothing new was requested, so the output keeps the source's protection: the old user
    // password still opens it and the metadata stays readable.
    const std::string kept = plain.write(security, 6);
    EXPECT_THAT(kept, testing::HasSubstr(sampleMetadata));
    expectReadable(decryptWithQpdf(kept, "user"), PDFEncrypt());

    // A new password replaces the protection, but the metadata must stay plain as before. The
    // absence of the contents from the output shows that the rest really is encrypted.
    security.setUserPwd(bytesOf("new"), 3);
    const std::string changed = plain.write(security, 6);
    EXPECT_THAT(changed, testing::HasSubstr(sampleMetadata));
    EXPECT_THAT(changed, testing::Not(testing::HasSubstr(sampleContents)));
    expectReadable(decryptWithQpdf(changed, "new"), PDFEncrypt());
}

TEST(Passwords, EachOutputHasItsOwnRequest) {
    const QpdfFile file({"user", "owner", "128", "--use-aes=n"});
    PDFEncrypt security;
    security.setOpenPwd(bytesOf("owner"), 5);
    file.pdf.open(security);
    const SmallPdf plain = file.pdf.decrypted(security);

    security.setNoneEncrypt();
    const std::string open = plain.write(security, 6);
    EXPECT_THAT(open, testing::HasSubstr(sampleContents));
    EXPECT_THAT(open, testing::Not(testing::HasSubstr("/Encrypt")));

    // A request stays in the PDFEncrypt after writing. In SmallPdf::write, a request for plain
    // output wins over one for encryption, so it is cleared before the new password is set.
    security.clearOutputRequest();
    security.setUserPwd(bytesOf("new"), 3);
    expectReadable(decryptWithQpdf(plain.write(security, 6), "new"), PDFEncrypt());
    expectReadable(file.pdf, security);  // the source can still be read

    // Without the request for "new", the output falls back to the source's protection, and both
    // old passwords must open it again.
    security.clearOutputRequest();
    const std::string kept = plain.write(security, 6);
    expectReadable(decryptWithQpdf(kept, "user"), PDFEncrypt());
    expectReadable(decryptWithQpdf(kept, "owner"), PDFEncrypt());
}

TEST(Passwords, IdentifierAndDates) {
    PDFEncrypt security;
    std::string id, date;
    security.calcFileID(id, date);
    EXPECT_EQ(id.size(), 16u);
    // The date has 14 digits from year to second, then the offset from UTC, as in
    // D:20000131235959+01'00'.
    EXPECT_THAT(date, testing::MatchesRegex("D:[0-9]{14}[-+][0-9]{2}'[0-9]{2}'"));
    std::string other;
    PDFEncrypt().calcFileID(other, date);
    EXPECT_NE(other, id);  // although both were made in the same second

    const auto information = makeObject<PDFDictionary>();
    information->setValue("/CreationDate", "D:1999", false);
    // A stored identifier is kept, and the information dictionary isn't touched. An empty one, as
    // in the second call, leads to a new identifier of 16 bytes and a new /ModDate, but an
    // existing /CreationDate stays, even a short one such as "D:1999".
    security.calcFileID("stored", *information);
    EXPECT_EQ(security.fileIdentifier(), "stored");
    EXPECT_EQ(information->getValueOf("/ModDate"), nullptr);
    security.calcFileID("", *information);
    EXPECT_EQ(security.fileIdentifier().size(), 16u);
    EXPECT_NE(information->getValueOf("/ModDate"), nullptr);
    EXPECT_EQ(objectAs<PDFString>(information->getValueOf("/CreationDate"))->bytes(), "D:1999");
}

}  // namespace
}  // namespace PDF_Base
