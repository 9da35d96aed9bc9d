// The functions of QmToolkit that merge files. appendMergeFile() and mergeFile() exist once for each way to
// give them files, passwords and pages.

#include "operations/documentFrame.h"
#include "operations/merging/mergeState.h"
#include "operations/toolkit.h"

namespace QMPlexaCP {

namespace {

template <typename Input, typename Password, typename Pages>
void append(MergeState& state, Input& input, const Password& password, const Pages& pages) {
    withFailures(failures::merge, [&] {
        state.append([&] { return std::make_shared<InputDocument>(input); }, callerPassword(password),
                     callerText(pages));
    });
}

template <typename Pages>
void appendMore(MergeState& state, int input, const Pages& pages) {
    withFailures(failures::merge, [&] { state.appendMore(input, callerText(pages)); });
}

auto mergeWith(MergeState& state, const QmFileInfo& settings, std::string& warning) {
    warning.clear();
    return [&](OutputDocument& result) {
        for (const MergeState::Input& input : state.inputs) {
            result.refuseSource(input.source->stream());
        }
        state.merge(result.stream(), settings);
        warning = state.warning();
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
    writeDocument(failures::merge, path, mergeWith(*merging_, settings, warning_));
}
void QmToolkit::mergeFile(const char16_t* path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*merging_, settings, warning_));
}
void QmToolkit::mergeFile(const std::string& path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*merging_, settings, warning_));
}
void QmToolkit::mergeFile(const std::u16string& path, const QmFileInfo& settings) {
    writeDocument(failures::merge, path, mergeWith(*merging_, settings, warning_));
}
void QmToolkit::mergeFile(std::ostream& output, const QmFileInfo& settings) {
    writeDocument(failures::merge, output, mergeWith(*merging_, settings, warning_));
}

}  // namespace QMPlexaCP
