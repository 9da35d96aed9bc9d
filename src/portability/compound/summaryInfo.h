#ifndef PORTABILITY_COMPOUND_SUMMARYINFO_H
#define PORTABILITY_COMPOUND_SUMMARYINFO_H

/*
 * Reads title, author and other properties of an older office document (a compound file) as texts of a chosen
 * charset.
 */

#include <stdint.h>

#include "portability/export.h"

#ifdef __cplusplus
extern "C" {
#endif

typedef struct SummaryInfoSettings {
    char charset[256]; /* the charset of the result, by a name that cconvInitConvert knows */
    /* The language of the document: "Japanese", "Simplified Chinese", "Traditional Chinese", "Korean" or
     * "English". */
    char language[256];
    uint32_t bigEndian; /* the byte order of the result; only matters for UTF-16, UCS-2 and UCS-4 */
    uint32_t lineEnd;   /* 0x08 CR LF, 0x10 CR, 0x20 LF, 0x40 U+2028 (in Unicode only); 0 means CR LF */
} SummaryInfoSettings;

/* The kind of a document decides which properties are read. For an unknown kind, none are read. */
enum SummaryInfoKind {
    SUMMARY_DRAWING = 5000,     /* title, author, keywords, subject, comments, manager, company, category */
    SUMMARY_TEXT = 6000,        /* as a drawing, and the time of creation */
    SUMMARY_SLIDE_SHOW = 7000,  /* as a drawing, and SUMMARY_LAST_AUTHOR to SUMMARY_PRESENTATION_FORMAT */
    SUMMARY_SPREADSHEET = 9003, /* as a slide show, and the time of creation */
    /* title, author, keywords, subject, comments, application, and the times of creation and saving */
    SUMMARY_TYPESET = 10002
};

typedef struct SummaryInfoDoc {
    uint16_t kind; /* a SummaryInfoKind */
    uint16_t reserved;
    /* The code page of a document that names none. For 0 and unknown code pages, the language decides. */
    uint16_t codePage;
} SummaryInfoDoc;

/* The place in the result where each text begins. A text ends with a zero character before the next place. */
enum SummaryInfoPlace {
    SUMMARY_TITLE = 0,
    SUMMARY_AUTHOR = 1028,
    SUMMARY_KEYWORDS = 2056,
    SUMMARY_SUBJECT = 3084,
    SUMMARY_COMMENTS = 4112,
    SUMMARY_MANAGER = 5140,
    SUMMARY_COMPANY = 6168,
    SUMMARY_CATEGORY = 7196,
    SUMMARY_CREATION_TIME = 8224,
    SUMMARY_LAST_AUTHOR = 9508,
    SUMMARY_REVISION = 10536,
    SUMMARY_SLIDES = 13392,
    SUMMARY_PARAGRAPHS = 13648,
    SUMMARY_BYTES = 13904,
    SUMMARY_NOTES = 14160,
    SUMMARY_PRESENTATION_FORMAT = 14416,
    SUMMARY_SAVE_TIME = 15700,
    SUMMARY_APPLICATION = 15956,
    SUMMARY_SIZE = 26964 /* the size of the whole result */
};

enum SummaryInfoResult {
    SUMMARY_DONE = 0,
    SUMMARY_NO_MEMORY = 12,
    SUMMARY_NO_COMPOUND_FILE = 22,
    SUMMARY_DAMAGED = 3002,
    SUMMARY_MISSING = 3003
};

/* Clears `result`, which has SUMMARY_SIZE bytes, and fills in the properties that the document has. */
KVL_EXPORT int32_t SummaryInfo(const char* path, const SummaryInfoSettings* settings, void* result,
                               const SummaryInfoDoc* document);

#ifdef __cplusplus
}
#endif

#endif
