#include "portability/conversionEngine.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstring>
#include <string>

#include "portability/charsetRegistry.h"
#include "portability/codecSteps.h"
#include "portability/japaneseCodecs.h"
#include "portability/unicodeCodecs.h"

// How a conversion works: the context gets a decoder and an encoder, and the tables of both charsets are
// loaded. Then each character is decoded and encoded. In between, line ends are replaced if the caller wants
// this. When the destination lacks a character, a substitute is encoded, or the conversion stops.

namespace quillmark {

namespace {

constexpr std::array rules = {
    CconvRule{"destSAME", decodeSame},
    CconvRule{"constSAME", encodeSame},
    CconvRule{"destShift_JIS", decodeShiftJis},
    CconvRule{"constShift_JIS", encodeShiftJis},
    CconvRule{"destWINDOWS31J", decodeWindows31J},
    CconvRule{"constWINDOWS31J", encodeShiftJis},
    CconvRule{"destISO-10646-UCS-2", decodeUcs2},
    CconvRule{"constISO-10646-UCS-2", encodeUcs2},
    CconvRule{"destISO-10646-UCS-4", decodeUcs4},
    CconvRule{"constISO-10646-UCS-4", encodeUcs4},
    CconvRule{"destUTF-16", decodeUtf16},
    CconvRule{"constUTF-16", encodeUtf16},
    CconvRule{"destUTF-8", decodeUtf8},
    CconvRule{"constUTF-8", encodeUtf8},
    CconvRule{"destEUC-JP", decodeEucJp},
    CconvRule{"constEUC-JP", encodeEucJp},
    CconvRule{"destEUC-JP-FIX", decodeEucJpFix},
    CconvRule{"constEUC-JP-FIX", encodeEucJpFix},
    CconvRule{"destISO-2022-JP", decodeIso2022Jp},
    CconvRule{"constISO-2022-JP", encodeIso2022Jp},
    CconvRule{"destOASYS_WIN", decodeOasysWin},
    CconvRule{"constOASYS_WIN", encodeShiftJis},
    CconvRule{"destOASYS_ONLINE", decodeOasysOnline},
    CconvRule{"constOASYS_ONLINE", encodeSame},
};

const CconvRule* findRule(const std::string& name) {
    for (const CconvRule& rule : rules) {
        if (name == rule.name) {
            return &rule;
        }
    }
    return nullptr;
}

void findSubstitute(CconvSubstitute& substitute, const CodeSet& set, std::uint32_t codePoint) {
    if (substitute.code != 0 || set.isUserDefined()) {
        return;
    }
    if (const std::uint32_t code = set.encodeTable.lookup(codePoint)) {
        substitute = {set.id, static_cast<std::uint16_t>(set.kind), code,
                      static_cast<std::uint16_t>(set.width)};
    }
}

// Looks for a narrow and a wide substitute: first for those that the caller chose, then for the usual ones.
// When only one of the two is found, it is kept while the search for the other one goes on.
bool findSubstitutes(CconvContext& context) {
    constexpr std::uint16_t wideDefaults[] = {0, 0x3013, 0xFF1D};
    for (const std::uint16_t wide : wideDefaults) {
        if (wide != 0) {
            context.dstAttr.narrowSubstitute = '?';
            context.dstAttr.wideSubstitute = wide;
        }
        for (const CodeSet* set : context.dstCharset->codeSets) {
            findSubstitute(context.narrowSubst, *set, context.dstAttr.narrowSubstitute);
            findSubstitute(context.wideSubst, *set, context.dstAttr.wideSubstitute);
        }
        if (context.narrowSubst.code != 0 && context.wideSubst.code != 0) {
            return true;
        }
    }
    return false;
}

void useSubstitute(CconvContext& context) {
    const CconvSubstitute& substitute = context.mappedCode > 0xFF ? context.wideSubst : context.narrowSubst;
    context.dstSetId = substitute.setId;
    context.dstSetKind = substitute.kind;
    context.destCode = substitute.code;
    context.destCodeWidth = substitute.width;
    context.destMultiLength = 0;
    context.status = CCONV_DEST_FULL;  // means that a code waits to be written
}

void decodeCharacter(CconvContext& context) {
    const std::uint32_t rawCode = context.rawCode;
    const std::uint32_t prevRawCode = context.prevRawCode;
    context.prevRawCode = rawCode;
    context.rawCode = context.mappedCode = context.codePoint = context.destCode = 0;
    context.destCodeWidth = context.destMultiLength = 0;
    context.decoder->run(context);
    // The caller may give the source in pieces. At the end of a piece, the last character is remembered: it
    // may be the CR of a CR LF, whose LF begins the next piece.
    if (context.status == CCONV_DONE || context.status == CCONV_SOURCE_CUT) {
        context.rawCode = rawCode;
        context.prevRawCode = prevRawCode;
    }
}

// Turns every line end into a CR, for which the encoder writes the chosen line end. Returns false for the LF
// of a CR LF, because this LF is left out.
bool uniteLineEnd(CconvContext& context) {
    if (context.rawCode == '\n' && context.prevRawCode == '\r') {
        return false;
    }
    if (context.rawCode == '\n' || context.rawCode == '\r' || context.rawCode == 0x2028 ||
        context.rawCode == 0x2029) {
        context.mappedCode = context.codePoint = '\r';
    }
    return true;
}

// Finds a charset, and loads its tables for decoding or its tables for encoding, as `table` says. Returns
// null for an unknown name.
template <typename Table>
const CconvCharset* findLoaded(const CharsetRegistry& registry, const char* charset, Table CodeSet::*table) {
    const CconvCharset* const found = registry.findCharset(charset);
    if (found) {
        for (CodeSet* set : found->codeSets) {
            registry.ensureLoaded(set->*table);
        }
    }
    return found;
}

}  // namespace

int initConvert(const CharsetRegistry& registry, CconvContext& context, const CconvDestAttr* attributes,
                const char* charset) {
    // Clears all fields except the attributes and the fields that the caller sets.
    const auto clear = [&](std::size_t first, std::size_t end) {
        std::memset(reinterpret_cast<char*>(&context) + first, 0, end - first);
    };
    clear(offsetof(CconvContext, status), offsetof(CconvContext, srcAttr));
    clear(offsetof(CconvContext, narrowSubst), sizeof context);

    const CconvCharset* found = findLoaded(registry, charset, &CodeSet::encodeTable);
    if (!found) {
        return context.status = CCONV_UNKNOWN_CHARSET;
    }
    context.dstCharsetId = found->id;
    context.dstCharset = found;
    context.encoder = findRule(found->encodeRuleName);
    context.dstAttr = attributes ? *attributes : CconvDestAttr{};
    if (context.dstAttr.substitute && !findSubstitutes(context)) {
        return context.status = CCONV_UNMAPPABLE;
    }
    copyLanguage(context.initLanguage, context.dstAttr.language);
    copyLanguage(context.writtenLanguage, context.initLanguage);
    copyLanguage(context.requestedLanguage, context.initLanguage);
    return CCONV_DONE;
}

int changeCharset(const CharsetRegistry& registry, CconvContext& context, const CconvSourceAttr* attributes,
                  const char* charset) {
    const CconvCharset* found = findLoaded(registry, charset, &CodeSet::decodeTable);
    if (!found) {
        return context.status = CCONV_UNKNOWN_CHARSET;
    }
    context.srcCharsetId = found->id;
    context.srcCharset = found;
    context.decoder = findRule(found->decodeRuleName);
    context.srcSetId = 0;
    context.srcSetKind = 0;
    context.decodeShift = 2001;  // ASCII
    context.rawCode = context.mappedCode = context.codePoint = context.destCode = 0;
    context.srcAttr = attributes ? *attributes : CconvSourceAttr{};
    return context.status = CCONV_DONE;
}

void useByteOrderOfCharset(CconvContext& context) {
    constexpr std::array choosers = {encodeUtf16, encodeUcs2, encodeUcs4};
    if (!context.encoder || std::ranges::find(choosers, context.encoder->run) == choosers.end()) {
        context.dstAttr.bigEndian = 1;
    }
}

}  // namespace quillmark

int cconvInitConvert(CconvContext* context, const CconvDestAttr* attributes, const char* charset) {
    return quillmark::initConvert(quillmark::processRegistry(), *context, attributes, charset);
}

int cconvChgCharset(CconvContext* context, const CconvSourceAttr* attributes, const char* charset) {
    return quillmark::changeCharset(quillmark::processRegistry(), *context, attributes, charset);
}

int cconvChgLang(CconvContext* context, const char* language) {
    quillmark::copyLanguage(context->requestedLanguage, language);
    return context->status = CCONV_DONE;
}

int cconvConvert(CconvContext* context) {
    if (!context->decoder || !context->encoder) {
        return context->status = CCONV_UNKNOWN_CHARSET;
    }
    int& status = context->status;
    if (status != CCONV_DECODED && status != CCONV_SOURCE_CUT && status != CCONV_DEST_FULL) {
        status = CCONV_READY;
    }
    bool isSubstituted = false;
    while (true) {
        if (status == CCONV_READY || status == CCONV_SOURCE_CUT) {
            isSubstituted = false;
            quillmark::decodeCharacter(*context);
            if (status == CCONV_SOURCE_INVALID && context->srcAttr.skipInvalid) {
                status = CCONV_READY;
                continue;
            }
        }
        if (status == CCONV_DECODED || status == CCONV_DEST_FULL) {
            if (context->dstAttr.normaliseLineEnds && !quillmark::uniteLineEnd(*context)) {
                status = CCONV_READY;
                continue;
            }
            if (context->codePoint >= 0xE00000) {
                context->codePoint = 0x3013;
            }
            context->encoder->run(*context);
            if (status == CCONV_UNMAPPABLE && context->dstAttr.substitute && !isSubstituted) {
                isSubstituted = true;
                quillmark::useSubstitute(*context);
                continue;
            }
        }
        if (status != CCONV_READY && status != CCONV_DECODED) {
            return status;
        }
    }
}

int cconvTermConvert(CconvContext* context) {
    context->status = context->encoder ? CCONV_TERMINATING : CCONV_DONE;
    if (context->encoder) {
        context->encoder->run(*context);
    }
    return context->status;
}

int cconvEnumGroup(int index, char* name) {
    const auto& charsets = quillmark::processRegistry().charsets();
    if (!name || index < 0 || static_cast<std::size_t>(index) >= charsets.size()) {
        return 0;
    }
    const std::string& found = charsets[static_cast<std::size_t>(index)]->name;
    std::memcpy(name, found.c_str(), found.size() + 1);
    return 1;
}
