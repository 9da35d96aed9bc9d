#ifndef PORTABILITY_CCONV_H
#define PORTABILITY_CCONV_H

/*
 * Conversion of text between character sets, through Unicode, in pieces of any size. All state is in a
 * CconvContext that the caller owns, fills with zeros and passes to each call:
 *
 *     CconvContext context = {0};
 *     if (cconvInitConvert(&context, &destinationAttributes, "UTF-8") == CCONV_DONE &&
 *         cconvChgCharset(&context, &sourceAttributes, "Shift_JIS") == CCONV_DONE) {
 *         context.source = text;   context.sourceLength = textLength;
 *         context.dest = buffer;   context.destCapacity = bufferSize;
 *         status = cconvConvert(&context);   -- the result has context.destUsed bytes
 *         cconvTermConvert(&context);        -- may add a closing sequence
 *     }
 *
 * Upper and lower case don't matter in charset names, except for CutStr and cconvIsEndianAware.
 * A text of 2 GiB or more must be converted in pieces.
 *
 * The charsets are UTF-8, UTF-16, ISO-10646-UCS-2, ISO-10646-UCS-4, ISO-646IRV (ASCII), ISO-8859-1,
 * Shift_JIS, WINDOWS31J, EUC-JP, EUC-JP-FIX, ISO-2022-JP, ChineseGBK, ChineseBIG5 and KoreanKSC (EUC-KR);
 * cconvEnumGroup lists them. ISO-8859-1 can also be written as ISO8859-1. Other charsets, such as
 * windows-1252 or ISO-8859-2, aren't known.
 *
 * UTF-8 isn't checked: most broken sequences come out as some other character, without any error.
 */

#include <stdint.h>

#include "portability/export.h"

#ifdef __cplusplus
extern "C" {
#endif

enum CconvStatus {
    /* The source has ended, or the call succeeded. In WINDOWS31J, two zero bytes also end the source. */
    CCONV_DONE = 0,
    CCONV_UNKNOWN_CHARSET = 1, /* also: the context is not bound to two charsets */
    CCONV_DECODED = 11,        /* inside cconvConvert: a character waits for the encoder */
    /* The source ends inside a character, or before it is clear whether it begins with a byte-order mark:
     * append more bytes and call again. In ISO-2022-JP, also an unknown escape sequence at sourceUsed. */
    CCONV_SOURCE_CUT = 12,
    CCONV_SOURCE_INVALID = 13, /* bytes at or before sourceUsed are no character (only without skipInvalid) */
    CCONV_READY = 21,          /* inside cconvConvert: ready for the next character */
    CCONV_DEST_FULL = 22,      /* make room and call again: the waiting character is written first */
    CCONV_UNMAPPABLE = 23,     /* the destination lacks the character; the next call skips the character */
    CCONV_TERMINATING = 31     /* inside cconvTermConvert */
};

typedef struct CconvSourceAttr {
    uint32_t bigEndian; /* the most significant byte comes first; set 1 for charsets other than Unicode */
    /* A leading byte-order mark is skipped and sets the byte order. UTF-8 text of one or two bytes may be the
     * start of such a mark, so the result is CCONV_SOURCE_CUT. If no more bytes follow, set `detectBom` in
     * the context to 0 and call cconvConvert again. */
    uint32_t detectBom;
    uint32_t skipInvalid; /* invalid bytes are passed over instead of ending the conversion */
} CconvSourceAttr;

typedef struct CconvDestAttr {
    uint32_t bigEndian; /* the same as for the source */
    /*
     * Write a byte-order mark first (Unicode charsets). When sourceLength + destUsed + the mark exceed
     * destCapacity, the buffer is enlarged with KVL_realloc. Such a buffer must come from KVL_malloc. After
     * the call, the context has the new `dest` and `destCapacity`.
     */
    uint32_t writeBom;
    uint32_t substitute;        /* write a substitute for characters that the charset lacks */
    uint16_t narrowSubstitute;  /* for source codes up to 0xFF; 0 means "?" */
    uint16_t wideSubstitute;    /* for all other codes; 0 means U+3013, or U+FF1D if U+3013 is missing */
    char language[260];         /* the first language; when it is empty, no language tags are written */
    uint32_t normaliseLineEnds; /* CR, LF, CR LF, U+2028 and U+2029 all become `lineEnd` */
    /* 2 CR, 3 LF, 4 U+2028, 5 U+2029, any other value CR LF. When the charset isn't Unicode, 4 and 5 also
     * mean CR LF. */
    uint32_t lineEnd;
    /* For UCS-2 only: how to write characters that WINDOWS31J lacks. 0 writes no references, 1 writes
     * references such as "&#x1F600;", any other value writes references such as "&#128512;". */
    uint32_t charRefMode;
} CconvDestAttr;

typedef struct CconvSubstitute {
    uint32_t setId;
    uint16_t kind;
    uint32_t code; /* 0: none found */
    uint16_t width;
} CconvSubstitute;

struct CconvCharset;
struct CconvRule;

typedef struct CconvContext {
    /* The caller sets these fields before cconvConvert. The library never resets them. */
    const void* source;
    int32_t sourceUsed;
    int32_t sourceLength;
    uint32_t charsDecoded;
    void* dest;
    int32_t destUsed;
    int32_t destCapacity;
    uint32_t charsEncoded;

    int32_t status; /* a CconvStatus, also the result of every call */

    uint32_t srcCharsetId;
    const struct CconvCharset* srcCharset;
    const struct CconvRule* decoder;
    uint32_t srcSetId;
    uint16_t srcSetKind;
    uint32_t decodeShift;

    uint32_t dstCharsetId;
    const struct CconvCharset* dstCharset;
    const struct CconvRule* encoder;
    uint32_t dstSetId;
    uint16_t dstSetKind;
    uint32_t encodeShift;

    /* The current character. */
    uint32_t rawCode;    /* its source bytes as one number */
    uint32_t mappedCode; /* its code within the code set srcSetId */
    uint32_t codePoint;  /* from 0xE60000 on: user-defined characters */
    uint32_t destCode;
    uint16_t destCodeWidth;
    uint16_t destMultiLength; /* not 0: destCode holds several codes, this many bytes in all */
    uint32_t prevRawCode;

    char initLanguage[260];
    char writtenLanguage[260];
    char requestedLanguage[260];

    CconvSourceAttr srcAttr;
    CconvDestAttr dstAttr;
    CconvSubstitute narrowSubst;
    CconvSubstitute wideSubst;
} CconvContext;

/* A text whose charset cconvChkEncode finds out. The caller sets the first three fields. */
typedef struct CconvDetectBlock {
    const void* data;
    int32_t offset; /* where the examination starts; not changed */
    int32_t count;  /* number of bytes, counted from `data` */
    char charset[260];
    uint32_t xmlDeclared;
    uint32_t bomFound;
    uint32_t bigEndian;
    uint32_t lineEnd;   /* the usual line end: 1 CR LF, 2 to 5 as in CconvDestAttr, 0 unknown */
    uint32_t wideClass; /* 4098 when cconvIsEndianAware(charset) is 1, else 1; 0 when no charset was found */
} CconvDetectBlock;

/* Binds the context to the charset of the destination. When `attributes` is null, all attributes are zero.
 * Returns CCONV_DONE, CCONV_UNKNOWN_CHARSET or CCONV_UNMAPPABLE (no substitute can be written). The context
 * never needs to be released. */
KVL_EXPORT int cconvInitConvert(CconvContext* context, const CconvDestAttr* attributes, const char* charset);

/* Binds an initialised context to the charset of the source. This is also allowed between two calls of
 * cconvConvert, but not after CCONV_DEST_FULL: the waiting character would be lost. */
KVL_EXPORT int cconvChgCharset(CconvContext* context, const CconvSourceAttr* attributes, const char* charset);

/* Sets the language of the text that follows. Texts in UTF-8, UTF-16 and UCS-4 get a language tag for it, but
 * not when `language` in CconvDestAttr was empty. Don't call this function after CCONV_DEST_FULL: the waiting
 * character would be lost. */
KVL_EXPORT int cconvChgLang(CconvContext* context, const char* language);

KVL_EXPORT int cconvConvert(CconvContext* context);

/* Ends the result. In ISO-2022-JP, this may add the escape sequence for ASCII. When the result is
 * CCONV_DEST_FULL, make room and call again. */
KVL_EXPORT int cconvTermConvert(CconvContext* context);

/* Copies the name of the index-th charset, in lower case, into a buffer of 260 bytes. Returns 0 when there is
 * no such charset. */
KVL_EXPORT int cconvEnumGroup(int index, char* name);

/* Finds out the charset and fills the block. Returns 0, with the name "unknown", when no charset fits. An XML
 * declaration decides the charset. Without a declaration, only Unicode, ASCII and Japanese charsets are
 * recognised, and ISO-8859-1 in some texts. */
KVL_EXPORT int cconvChkEncode(CconvDetectBlock* block);

/* Returns 1 for "UTF-16", "ISO-10646-UCS-2" and "ISO-10646-UCS-4", whose order of bytes matters. A name in
 * lower case, such as an XML declaration may have, gives 0. */
KVL_EXPORT int cconvIsEndianAware(const char* charset);

/* Returns how many bytes from the start of the text can be kept: at most `limit`, and without cutting a
 * character or a CR LF. But a surrogate pair of UTF-16 or a character of EUC-JP-FIX can be cut. For an
 * unknown charset, returns the whole length, even when it is above `limit`. So write the names exactly as
 * above, but ISO-8859-1 as "ISO8859-1". ISO-646IRV is unknown here. Returns 0 for an ISO-2022-JP text that
 * doesn't begin with an escape sequence. */
KVL_EXPORT int CutStr(const char* text, int length, int limit, const char* charset);

/*
 * Conversions need a folder with charset tables. This folder is chosen once, at the first use: the folder
 * that KVL_setCharsetPath() has set before, else base2/ or QuillMark/charsets/ beside the library, else the
 * folder that PLX2_KVL_TBLPATH or PLX_KVL_TBLPATH names. Without tables no text can be converted. For normal
 * use, none of the following functions is needed.
 */
KVL_EXPORT void KVL_setCharsetPath(const char* folder);
KVL_EXPORT int startProcess(void);
KVL_EXPORT void endProcess(void); /* no effect */

/* Adds the charsets whose rule files are new in the folder. Don't call it while texts are converted. Returns
 * 1 when the folder has any usable rule file. */
KVL_EXPORT int cconvLoadRule(void);

/* Sets the number of keys in a block of the tables, for tables that are loaded later. The size 0 stands for
 * 4096. Returns the size. */
KVL_EXPORT uint16_t setBlockSize(uint16_t size);

#ifdef __cplusplus
}
#endif

#endif
