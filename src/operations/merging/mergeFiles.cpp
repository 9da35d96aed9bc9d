// The members of the toolkit that collect pages of documents and write them as one.

#include <vector>

#include "editing/guard/encryptFile.h"
#include "editing/join/plexaMerge.h"
#include "operations/documentFrame.h"
#include "operations/merging/mergeState.h"
#include "operations/settings/applySettings.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

using PLEXO_MERGE::CPlexaMerge;

namespace {

constexpr std::size_t longestPassword = 32;

int countPages(InputDocument& document, const std::string& password) {
    return withFailures(failures::checkInput, [&] {
        const auto source = openWithPassword<PLEXO_ENCRYPT::CPDFEncryptFile>(
            document.fromStart(), password, static_cast<int>(password.size()));
        checkSourcePassword(source.SetSourcePassword(), true);
        PdfCommon::SFileInfo summary;
        if (!source.GetSourceFileInfo(summary)) {
            throwError(QM_ERROR_PAGE_RANGE);
        }
        return static_cast<int>(summary.pageCount);
    });
}

void requireRoom(const MergeState& state) {
    if (state.selections.size() >= MergeState::mostSelections) {
        throwError(QM_ERROR_TOO_MANY_FILES);
    }
}

template <typename Input, typename Password, typename Pages>
void append(MergeState& state, Input& input, const Password& password, const Pages& pages) {
    withFailures(failures::merge, [&] {
        requireRoom(state);
        qm_Pdffile file{std::make_shared<InputDocument>(input), callerText(password)};
        file.pageCount = countPages(*file.source, file.password);
        file.password.resize(std::min(file.password.size(), longestPassword));
        std::string selection = selectPages(state.inputs.size() + 1, callerText(pages), file.pageCount);
        state.inputs.reserve(state.inputs.size() + 1);
        state.selections.push_back(std::move(selection));
        state.inputs.push_back(std::move(file));
    });
}

template <typename Pages>
void appendMore(MergeState& state, int input, const Pages& pages) {
    withFailures(failures::merge, [&] {
        if (state.inputs.empty()) {
            throwError(QM_ERROR_PAGE_RANGE);
        }
        requireRoom(state);
        if (input < 1 || static_cast<std::size_t>(input) > state.inputs.size()) {
            throwError(QM_ERROR_PAGE_RANGE);
        }
        const auto number = static_cast<std::size_t>(input);
        state.selections.push_back(
            selectPages(number, callerText(pages), state.inputs[number - 1].pageCount));
    });
}

void join(const MergeState& state, std::ostream& output, const QmFileInfo& settings) {
    CPlexaMerge engine;
    engine.SetProcessingMode(
        (settings.getCanOutlines() ? PLEXO_MERGE::MERGE_OUTLINES : 0U) |
        (settings.getRemoveInvalidOutlines() ? PLEXO_MERGE::MERGE_REMOVE_INVALID_OUTLINES : 0U));

    std::vector<std::istream*> streams;
    for (const qm_Pdffile& file : state.inputs) {
        streams.push_back(&file.source->fromStart());
    }
    std::ostream* const outputs[] = {&output};
    throwError(engine.InitInputFile(streams.data(), static_cast<std::uint16_t>(streams.size()), outputs, 1));
    for (std::size_t i = 0; i < streams.size(); ++i) {
        const std::string& password = state.inputs[i].password;
        if (engine.SetSourcePassword(streams[i], reinterpret_cast<const unsigned char*>(password.c_str()),
                                     static_cast<unsigned>(password.size())) == 0) {
            throwError(QM_ERROR_PASSWORD);
        }
    }
    if (!settings.getWebOptimize()) {
        applySettings(engine, settings);
    }

    std::string selection;
    for (const std::string& part : state.selections) {
        selection += part;
    }
    withFailures(failures::join, [&] {
        engine.SetPageSelection(selection);
        throwError(engine.MergeSelectFile());
    });
}

// The work of the exported members.
auto mergeWith(QmToolkit& toolkit, const MergeState& state, const QmFileInfo& settings) {
    return [&](std::ostream& result) {
        if (state.inputs.empty() || state.selections.empty()) {
            throwError(QM_ERROR_NO_INPUT_FILE);
        }
        if (!settings.getWebOptimize()) {
            join(state, result, settings);
            return;
        }
        TrelCommon::LxMemStream joined;  // without protection
        join(state, joined, settings);
        joined.seekg(0);
        toolkit.changeInformationSub(joined, {}, 0, result, settings);
    };
}

}  // namespace

void QmToolkit::appendMergeFile(const char* path, const char* password, const char* pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(const char16_t* path, const char16_t* password, const char16_t* pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(const std::string& path, const std::string& password,
                                const std::string& pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(const std::u16string& path, const std::u16string& password,
                                const std::u16string& pages) {
    append(*merging_, path, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const std::string& password, const std::string& pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const std::u16string& password,
                                const std::u16string& pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const char* password, const char* pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const char16_t* password, const char16_t* pages) {
    append(*merging_, input, password, pages);
}
void QmToolkit::appendMergeFile(const char* path, const unsigned char* password, int length,
                                const char* pages) {
    append(*merging_, path, PasswordBytes{password, length}, pages);
}
void QmToolkit::appendMergeFile(const char16_t* path, const unsigned char* password, int length,
                                const char16_t* pages) {
    append(*merging_, path, PasswordBytes{password, length}, pages);
}
void QmToolkit::appendMergeFile(std::istream& input, const unsigned char* password, int length,
                                const char* pages) {
    append(*merging_, input, PasswordBytes{password, length}, pages);
}

void QmToolkit::appendMergeFile(int input, const char* pages) {
    appendMore(*merging_, input, pages);
}
void QmToolkit::appendMergeFile(int input, const char16_t* pages) {
    appendMore(*merging_, input, pages);
}
void QmToolkit::appendMergeFile(int input, const std::string& pages) {
    appendMore(*merging_, input, pages);
}
void QmToolkit::appendMergeFile(int input, const std::u16string& pages) {
    appendMore(*merging_, input, pages);
}

void QmToolkit::clearMergeFile() {
    *merging_ = MergeState();
}

void QmToolkit::mergeFile(const char* path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*this, *merging_, settings));
}
void QmToolkit::mergeFile(const char16_t* path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*this, *merging_, settings));
}
void QmToolkit::mergeFile(const std::string& path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*this, *merging_, settings));
}
void QmToolkit::mergeFile(const std::u16string& path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*this, *merging_, settings));
}
void QmToolkit::mergeFile(std::ostream& output, const QmFileInfo& settings) {
    writeDocument(failures::merge, output, mergeWith(*this, *merging_, settings));
}

}  // namespace QMPlexaCP
