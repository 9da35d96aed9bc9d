// What holds for every operation that writes a document, whether or not the document is arranged for the web.
// qpdf shows which settings the written document has.

#include <gmock/gmock.h>

#include <functional>
#include <regex>
#include <sstream>

#include "everyOperation.h"
#include "operations/editing/collections.h"
#include "operations/signing/digsignInfo.h"
#include "operations/signing/signedFile.h"
#include "support/pdfBuilder.h"
#include "support/protectedPdf.h"
#include "support/qpdfCheck.h"
#include "support/runTool.h"
#include "support/temporaryFolder.h"

using namespace QMPlexaCP;
using testing::HasSubstr;
using namespace std::string_literals;

namespace {

// The path is added as the last argument, so the command has to be one that takes its file at the
// end.
std::string toolOutput(const std::string& file, std::vector<std::string> command) {
    const TemporaryFolder folder;
    writeFile(folder.file("in.pdf"), file);
    command.push_back(folder.file("in.pdf"));
    return runTool(command).output;
}

// The version, the protection, what the catalog says about the view, and the title. Object numbers are left
// out.
std::string settingsOf(const std::string& file, const std::string& password) {
    // An empty password is passed on as well, so open documents take the same path as protected
    // ones.
    const std::string access = "--password=" + password;
    const std::string trailer = toolOutput(file, {"qpdf", access, "--show-object=trailer"});
    std::smatch root, information;
    std::regex_search(trailer, root, std::regex("/Root (\\d+) "));
    std::regex_search(trailer, information, std::regex("/Info (\\d+) "));
    // Shows the object whose number was captured from the trailer.
    const auto object = [&](const std::smatch& number) {
        return toolOutput(file, {"qpdf", access, "--show-object=" + number.str(1)});
    };
    const std::string catalog = object(root), texts = object(information);
    // The version is the first line, which withoutVersion relies on. The search allows for text in
    // front of the header, and "%PDF-1.7" has 8 characters.
    std::string found =
        file.substr(file.find("%PDF-"), 8) + '\n' + toolOutput(file, {"qpdf", access, "--show-encryption"});
    // The order counts: a test cuts the text at /ViewerPreferences to keep only what stands before
    // it. An open action can be a dictionary or an array, hence the two forms.
    for (const char* const entry : {"/PageLayout /\\w+", "/PageMode /\\w+", "/ViewerPreferences <<.*?>>",
                                    "/URI <<.*?>>", "/OpenAction (<<.*?>>|\\[.*?\\])"}) {
        std::smatch value;
        if (std::regex_search(catalog, value, std::regex(entry))) {
            // Operations may number the objects differently. "[ 5 0 R /XYZ 1 2 3 ]" becomes "[ R
            // /XYZ 1 2 3 ]", so that the results can be compared.
            found += std::regex_replace(value.str(), std::regex("\\d+ 0 R"), "R") + '\n';
        }
    }
    std::smatch title;
    // The title can be written in parentheses or as hexadecimal digits. It comes last and is left
    // out when there is none.
    return std::regex_search(texts, title, std::regex("/Title (\\(.*?\\)|<.*?>)")) ? found + title.str()
                                                                                   : found;
}

// Cuts off the first line, which holds the version.
std::string withoutVersion(const std::string& told) {
    return told.substr(told.find('\n'));
}

PdfBuilder sourcePdf() {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    // Has view settings, an open action and metadata of its own, so that a test can tell a kept
    // setting from a new one. Object 5 is the second page.
    pdf.objects[1] =
        "<</Type/Catalog/Pages 2 0 R/ViewerPreferences<</HideMenubar true/PrintScaling/None>>"
        "/OpenAction[5 0 R/XYZ 1 2 3]/Metadata 21 0 R>>";
    pdf.objects[20] = "<</Title(Old)>>";
    // The word "xmpmeta" is readable in an open file and must not be in a protected one. A test
    // looks for it in the raw bytes.
    pdf.objects[21] = streamObject("/Type/Metadata/Subtype/XML", "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>");
    pdf.trailer += "/Info 20 0 R";
    return pdf;
}

// Starts with both switches off, which leaves the information and the protection of the source
// alone. The function is called last, so a case can switch them on again.
QmFileInfo settingsWith(const std::function<void(QmFileInfo&)>& set) {
    QmFileInfo settings = plain();
    settings.setDocInfo(false);
    settings.setEncryption(false);
    set(settings);
    return settings;
}

// The owner's password defaults to "o", the one that the protected sources here have. Another
// value stands for someone who wants to replace it.
void protect(QmFileInfo& settings, const char* ownerPassword = "o") {
    settings.setEncryption(true);
    settings.setHaveUserPassword(true);
    settings.setUserPassword("u");
    settings.setHaveOwnerPassword(true);
    settings.setOwnerPassword(ownerPassword);
    settings.setDocPrint(PRINT_LOW_RESOLUTION);
}

}  // namespace

TEST(EveryOperation, GivesTheSameSettings) {
    // Each case runs through the operations twice, plain and arranged for the web, and the results
    // are compared with each other as well as with the expected texts.
    const struct {
        const char* what;
        std::function<void(QmFileInfo&)> set;
        // Texts that must occur in what settingsOf gives. They needn't be complete, because the
        // comparison with the first result finds other differences.
        std::vector<std::string> told;
        // Lets operations that make a new document take part. It is set only where the expected
        // texts concern the version and the protection, which such a document takes from the
        // settings.
        bool isNewDocumentAlike = false;
        bool isProtectedSource = false;
    } cases[] = {
        {"nothing",
         [](QmFileInfo&) {},
         {"/HideMenubar true", "/PrintScaling /None", "/OpenAction [ R /XYZ 1 2 3 ]", "(Old)",
          "not encrypted"}},
        {"one preference",
         [](QmFileInfo& settings) { settings.setViewPreference(1); },
         {"/HideToolbar true", "/PrintScaling /None", "/OpenAction [ R /XYZ 1 2 3 ]"}},
        {"view",
         [](QmFileInfo& settings) {
             settings.setPageLayout(PAGE_LAYOUT_TWO_PAGE_LEFT);
             settings.setPageMode(PAGE_MODE_ATTACHMENTS);
             settings.setOpenFirstPage(1);
             settings.setOpenActionFirstPage(OPEN_ACTION_FIT_WIDTH);
             // The digits 61 62 stand for "ab". The type follows only afterwards, so the text may
             // not be converted at the moment it is set.
             settings.setURIActionsURI("6162");
             settings.setURIActionsType(URI_HEX_DIGITS);
         },
         {"%PDF-1.6", "/TwoPageLeft", "/UseAttachments", "/FitH", "/Base (ab)"}},
        {"information",
         [](QmFileInfo& settings) {
             settings.setDocInfo(true);
             // The title is expected in UTF-16 with a byte order mark: feff, then 004e, 0065 and
             // 0077 for "N", "e" and "w".
             settings.setStringData(STRING_TITLE, "New");
         },
         {"/Title <feff004e00650077>"}},
        {"passwords",
         [](QmFileInfo& settings) {
             protect(settings);
             // The version decides on the kind of protection: 1.5 is expected to give revision 3,
             // and 1.7 in the next case revision 4 with AES.
             settings.setPdfVersion(VERSION_1_5);
         },
         {"R = 3", "print low resolution: allowed", "print high resolution: not allowed"},
         true},
        {"AES",
         [](QmFileInfo& settings) {
             protect(settings);
             settings.setPdfVersion(VERSION_1_7);
         },
         {"%PDF-1.7", "R = 4", "AESv2"},
         true},
        {"kept protection", [](QmFileInfo&) {}, {"R = 3", "(Old)"}, false, true},
        {"removed protection",
         [](QmFileInfo& settings) { settings.setEncryption(true); },
         {"not encrypted", "(Old)"},
         false,
         true},
    };
    for (const auto& c : cases) {
        const std::string source =
            c.isProtectedSource ? protectPdf(sourcePdf().build(), "u", "o") : sourcePdf().build();
        std::string first;
        for (const Operation& operation : operations) {
            if (operation.isNewDocument && !c.isNewDocumentAlike) {
                continue;
            }
            for (const bool isOptimized : {false, true}) {
                SCOPED_TRACE(std::string(c.what) + ", " + operation.name + (isOptimized ? ", web" : ""));
                QmFileInfo settings = settingsWith(c.set);
                settings.setWebOptimize(isOptimized);
                const std::string file = written(operation, source, "o", settings);
                const bool isOpen = file.find("/Encrypt") == std::string::npos;
                expectClean(file, isOpen ? "" : "o");
                // In a protected document the metadata must be encrypted too, so their markup
                // can't be found in the bytes.
                EXPECT_TRUE(isOpen || file.find("xmpmeta") == std::string::npos);
                std::string told = settingsOf(file, isOpen ? "" : "o");
                if (operation.onlyProtects) {
                    // An operation that only protects ignores the other settings. When a
                    // protection is involved, its result must match the first operation's,
                    // otherwise the source. The version isn't compared.
                    const bool isProtected = c.isProtectedSource || settings.getEncryption();
                    EXPECT_EQ(withoutVersion(told),
                              withoutVersion(isProtected ? first : settingsOf(source, "")));
                    continue;
                }
                if (operation.isNewDocument) {
                    // The view and the title of the source are missing in a new document. What
                    // remains is the version, the protection, the layout and the page mode.
                    // Without the entry, find gives npos and the text stays whole.
                    told = told.substr(0, told.find("/ViewerPreferences"));
                }
                for (const std::string& text : c.told) {
                    EXPECT_THAT(told, HasSubstr(text));
                }
                // The first operation's plain result is the measure for the rest of the case, its
                // own version for the web included.
                first = first.empty() ? told : first;
                // The shortened text of a new document is only the beginning of the first result,
                // so this asks for a common start and not for equality.
                EXPECT_TRUE(first.starts_with(told)) << told << "\n---\n" << first;
            }
        }
    }
}

// Somebody reads the settings without the owner's password, and then writes the same or other settings.
TEST(EveryOperation, KeepsAnOwnersPasswordThatTheSettingsLack) {
    for (const std::string user : {"", "u"}) {
        // Printing is forbidden, which makes the setting PRINT_ALL below a real change of the
        // rights.
        const std::string source = protectPdf(sourcePdf().build(), user, "o", {"128", "--print=none"});
        // Read with the user's password, so the settings know the rights but not the owner's
        // password.
        const QmFileInfo settings = infoOf(source, user.c_str());
        // One variant changes the rights, one names the right owner's password "o", and one names
        // the wrong "x".
        QmFileInfo more = settings, known, another;
        more.setDocPrint(PRINT_ALL);
        protect(known);
        protect(another, "x");
        for (const Operation& operation : operations) {
            for (const std::string& given : {std::string("o"), user}) {
                SCOPED_TRACE(std::string(operation.name) + ", user password '" + user + "', opened with '" +
                             given + "'");
                // Writing the settings back unchanged needs the owner's password, except for an
                // operation that only protects: there the user's password will do.
                const bool isEnough = given == "o" || operation.onlyProtects;
                std::string file;
                EXPECT_EQ(codeOf([&] { file = written(operation, source, given.c_str(), settings); }),
                          isEnough ? 0 : 3002);
                if (isEnough) {
                    // Both passwords must open the output with the same rights as before, although
                    // the settings never held the owner's.
                    EXPECT_EQ(protectionOf(file, "o"), protectionOf(source, "o"));
                    EXPECT_EQ(protectionOf(file, user), protectionOf(source, user));
                }
                // Other rights, no protection at all and a new owner's password are real changes.
                // For these the document must have been opened with "o", whatever the operation.
                for (const QmFileInfo& other : {more, QmFileInfo(), another}) {
                    EXPECT_EQ(codeOf([&] { written(operation, source, given.c_str(), other); }),
                              given == "o" ? 0 : 3002);
                }
                // Naming the right owner's password in the settings doesn't replace opening the
                // document with it, except where the operation only protects.
                EXPECT_EQ(codeOf([&] { written(operation, source, given.c_str(), known); }),
                          isEnough ? 0 : 3002);
            }
            // An open source has no owner's password to take over, so settings that ask for a
            // protection without naming one are refused.
            EXPECT_EQ(codeOf([&] { written(operation, sourcePdf().build(), "", settings); }), 3002);
        }
    }
}

TEST(EveryOperation, TakesPasswordsWithZeros) {
    // Passes the bytes with their length, so that zeros inside the password count.
    const auto codeWith = [](const std::string& file, const std::string& password) {
        std::istringstream input(file);
        QmFileInfo info;
        return codeOf([&] {
            QmToolkit().getFileInfo(input, reinterpret_cast<const unsigned char*>(password.data()),
                                    static_cast<int>(password.size()), info);
        });
    };
    // The zero stands at the start, in the middle and at the end. The suffix s keeps the bytes
    // behind a zero, which a plain literal would lose on its way into the string.
    for (const std::string& password : {"\0sec"s, "ab\0c"s, "ab\0\0"s}) {
        const QmFileInfo settings = settingsWith([&](QmFileInfo& info) {
            info.setEncryption(true);
            info.setHaveUserPassword(true);
            info.setBinaryUserPassword(reinterpret_cast<const unsigned char*>(password.data()),
                                       static_cast<int>(password.size()));
        });
        for (const Operation& operation : operations) {
            SCOPED_TRACE(operation.name + (" " + testing::PrintToString(password)));
            const std::string file = written(operation, sourcePdf().build(), "", settings);
            EXPECT_EQ(codeWith(file, password), 0);
            // A password cut at its first zero would turn "\0sec" into an empty one, and the
            // document would open for everybody. The code 5002 shows that it doesn't.
            EXPECT_EQ(codeWith(file, ""), 5002);
        }
    }
    // A caller may give the size of its buffer in place of the length of the password.
    EXPECT_EQ(codeWith(protectPdf(sourcePdf().build(), "u", "o"), "u\0left"s), 0);
}

// The cross references lead to the second page's contents in place of the first's.
TEST(EveryOperation, KeepsWhatDamagedCrossReferencesHide) {
    PdfBuilder pdf = PdfBuilder::withPages(2);
    pdf.objects[4] = streamObject("", "BT /F 20 Tf 20 40 Td (Hello) Tj ET");
    // Names a font for the text, so that pdftotext can extract "Hello" from the first page.
    pdf.objects[3] =
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Contents 4 0 R"
        "/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>";
    const std::string good = pdf.build();
    // Adds the distance between the objects 4 and 6 to the offset of object 4. At that place
    // stands "6 0 obj", and only the number that doesn't match gives the damage away.
    pdf.wrongOffsets[4] = static_cast<int>(good.find("\n6 0 obj") - good.find("\n4 0 obj"));
    const std::string damaged = pdf.build();
    for (const bool isOptimized : {false, true}) {
        QmFileInfo settings = plain();
        settings.setWebOptimize(isOptimized);
        const auto expectText = [](const std::string& file) {
            expectClean(file);
            const TemporaryFolder folder;
            writeFile(folder.file("out.pdf"), file);
            // A file can pass expectClean and still have the wrong contents on page 1. Only the
            // text shows that the right object was found.
            EXPECT_THAT(runTool({"pdftotext", folder.file("out.pdf"), "-"}).output, HasSubstr("Hello"));
        };
        for (const Operation& operation : operations) {
            SCOPED_TRACE(operation.name);
            expectText(written(operation, damaged, "", settings));
        }
        SCOPED_TRACE("signing");
        // Signing isn't in the table of operations, so it gets its own turn with the same damaged
        // file.
        expectText(sign(damaged, {.settings = settings}));
    }
}

TEST(EveryOperation, TellsWhatItCannotOpen) {
    PdfBuilder noPage = PdfBuilder::withPages(1);
    // A document without pages. Only operations that make a new document are asked about it.
    noPage.objects[2] = "<</Type/Pages/Count 0/Kids[]>>";
    const std::string strong = protectPdf(PdfBuilder::withPages(1).build(), "u", "o", {"256"});
    for (const Operation& operation : operations) {
        SCOPED_TRACE(operation.name);
        // A protection with 256 bits is refused even with the right password, and the code depends
        // on the operation.
        EXPECT_EQ(codeOf([&] { written(operation, strong, "o", plain()); }),
                  operation.onlyProtects ? 179 : 3000);
        if (operation.isNewDocument) {
            EXPECT_EQ(codeOf([&] { written(operation, noPage.build(), "", plain()); }), 1000);
        }
    }
}

TEST(EveryOperation, WritesEntriesForTheProtectionEitherWay) {
    for (const bool isOptimized : {false, true}) {
        std::istringstream input(protectPdf(PdfBuilder::withPages(1).build(), "u", "o"));
        std::ostringstream output;
        QmToolkit toolkit;
        toolkit.inputOutline(input, "o");
        QmStringObject values;
        values.push(u"mine");
        // The entry has to be added between reading and writing, because it belongs to the
        // document that the toolkit has open.
        EXPECT_TRUE(toolkit.addEncryptDictionaryData("Mark", values));
        // The settings leave the protection of the source in place, so the output has an
        // encryption dictionary that can take the entry.
        QmFileInfo settings = settingsWith([](QmFileInfo&) {});
        settings.setWebOptimize(isOptimized);
        toolkit.outputOutline(output, settings);
        // Strings in the encryption dictionary aren't encrypted themselves, so the value can be
        // found in the raw bytes.
        EXPECT_THAT(output.str(), HasSubstr("/Mark (mine)"));
    }
}

TEST(EveryOperation, WarnsOfAFileThatWasCutOff) {
    const std::string file = sourcePdf().build();
    for (const Operation& operation : operations) {
        for (const bool isCut : {true, false}) {
            // "startxref" itself contains "xref". The inner search begins one character before
            // that word and so finds the table's own keyword. The cut takes away the table, the
            // trailer and the end.
            std::istringstream input(isCut ? file.substr(0, file.rfind("xref", file.rfind("startxref") - 1))
                                           : file);
            std::ostringstream output;
            // The uncut file runs too, since a warning that always came would pass with the cut
            // one alone.
            EXPECT_EQ(operation.run(input, "", output, plain()).find("The end of the file is missing") !=
                          std::string::npos,
                      isCut)
                << operation.name;
            expectClean(output.str());
        }
    }
}

// A caller may have opened a file once, to read and to write it.
TEST(EveryOperation, TakesNoInputAsOutput) {
    // The file is signed because one of the cases asks for a revision of a signed document.
    const std::string file = sign(sourcePdf().build());
    const TemporaryFolder folder;
    const std::string path = folder.file("in.pdf");
    std::istringstream document(file);
    std::stringstream both(file);
    // Two stream objects share one buffer here. Comparing the addresses of the streams wouldn't
    // reveal that input and output are the same; comparing their buffers does.
    std::ostream output(both.rdbuf());
    QmAnnotInfo attached;
    attached.setAnnotType(ANNOT_TYPE_FILE_ATTACHMENT);
    // The output is linked to the edits by this call, long before editPDF runs, and isn't among
    // that call's inputs. The conflict must be noticed all the same.
    attached.readAttachedFile(both);
    QmEditItem edits;
    edits.createAnnot(1, attached);

    using Work = std::function<void(QmToolkit&)>;
    std::vector<std::pair<std::string, Work>> cases = {
        {"the mark is the output",
         [&](QmToolkit& toolkit) {
             toolkit.addPDFWaterMark(document, "", both, "", output, QmWaterMarkInfo(), plain());
         }},
        {"the picture is the output",
         [&](QmToolkit& toolkit) {
             toolkit.addImageWaterMark(document, "", WATERMARK_RASTER, both, output, QmWaterMarkInfo(),
                                       plain());
         }},
        {"the second file is the output",
         [&](QmToolkit& toolkit) {
             toolkit.appendMergeFile(document, "", "");
             toolkit.appendMergeFile(both, "", "");
             toolkit.mergeFile(output, plain());
         }},
        {"the attached file is the output",
         [&](QmToolkit& toolkit) { toolkit.editPDF(document, "", output, edits, plain()); }},
        {"signing",
         [&](QmToolkit& toolkit) {
             toolkit.inputDigsign(both, "");
             QmDigsignInfo info;
             toolkit.createDigsign(info);
             toolkit.outputSignDigsign(output, info, plain(), nullptr, SIGN_DUMMY_CADES);
         }},
        {"a revision",
         [&](QmToolkit& toolkit) {
             toolkit.inputDigsign(both, "");
             toolkit.getDocVerPdf(0, output);
         }},
    };
    for (const Operation& operation : operations) {
        // The lambda refers to an entry of the global table, which outlives the loop, so it can be
        // called later.
        cases.emplace_back(operation.name, [&](QmToolkit&) { operation.run(both, "", output, plain()); });
    }
    for (const auto& [what, work] : cases) {
        QmToolkit toolkit;
        // A lambda can't capture a structured binding before C++20, so the work gets a name of its
        // own in the capture.
        EXPECT_EQ(codeOf([&, &run = work] { run(toolkit); }), 1003) << what;
        // The refusal has to come before the first byte is written, or the caller's document would
        // be damaged.
        EXPECT_EQ(both.str(), file) << what;
    }

    // The same file can be named twice: the new one takes its place when it is complete.
    const std::pair<const char*, Work> byPath[] = {
        {"changeInformation",
         [&](QmToolkit& toolkit) { toolkit.changeInformation(path, "", path, plain()); }},
        {"addPDFWaterMark",
         [&](QmToolkit& toolkit) {
             // One path serves as document, mark and output, so both inputs must be read to the
             // end before the file is replaced.
             toolkit.addPDFWaterMark(path, "", path, "", path, QmWaterMarkInfo(), plain());
         }},
        {"outputDigsign",
         [&](QmToolkit& toolkit) {
             toolkit.inputDigsign(path.c_str(), "");
             toolkit.outputDigsign(path.c_str(), plain(), nullptr);
         }},
        {"mergeFile",
         [&](QmToolkit& toolkit) {
             toolkit.appendMergeFile(path, "", "");
             toolkit.mergeFile(path, plain());
         }},
    };
    for (const auto& [what, work] : byPath) {
        SCOPED_TRACE(what);
        // The round before has replaced the file, so each one starts again from the signed
        // document.
        writeFile(path, file);
        QmToolkit toolkit;
        work(toolkit);
        // The contents must differ, which proves that the call really wrote to this path and
        // didn't just leave the input there.
        EXPECT_NE(readFile(path), file);
        expectClean(readFile(path));
    }
}
