#ifndef PORTABILITY_DETECTION_DTCTTEXT_H
#define PORTABILITY_DETECTION_DTCTTEXT_H

#include <stdint.h>

#include "portability/export.h"

#ifdef __cplusplus
extern "C" {
#endif

/* The encodings that fit. Several bits are set when several encodings fit equally well. */
#define DTCT_UNKNOWN UINT32_C(0x00000001)
#define DTCT_UTF8 UINT32_C(0x00000002)
#define DTCT_UCS2 UINT32_C(0x00000004) /* UTF-16 too */
#define DTCT_UCS4 UINT32_C(0x00000010)
#define DTCT_ISO2022JP UINT32_C(0x00000020)
#define DTCT_EUCJP UINT32_C(0x00000040)
#define DTCT_EUCJP_FIX UINT32_C(0x00000080) /* the charset "EUC-JP-FIX": units of two bytes */
#define DTCT_SJIS UINT32_C(0x00000100)      /* the charset "WINDOWS31J" */
#define DTCT_ASCII UINT32_C(0x00000200)
#define DTCT_GBK UINT32_C(0x00000400)
#define DTCT_BIG5 UINT32_C(0x00000800)
#define DTCT_KSC UINT32_C(0x00001000) /* EUC-KR */

/* Line ends and other things that were found. Normally only one of CR, LF and CRLF is set: the kind that
 * comes first in the text. */
#define DTCT_U2028 UINT32_C(0x01000000)
#define DTCT_U2029 UINT32_C(0x02000000)
#define DTCT_CRLF UINT32_C(0x04000000)
#define DTCT_LF UINT32_C(0x08000000)
#define DTCT_CR UINT32_C(0x10000000)

/* The most significant byte comes first, or there is no byte order, as in UTF-8. Set only together with
 * DTCT_DECIDED. */
#define DTCT_BIG_ENDIAN UINT32_C(0x20000000)
/* The result is certain enough: one encoding fits best, or no encoding fits, or several fit equally well and
 * neither DTCT_UCS2 nor DTCT_UCS4 is among them. Never set for ASCII. */
#define DTCT_DECIDED UINT32_C(0x40000000)
#define DTCT_BOM UINT32_C(0x80000000) /* a byte-order mark decided */

/*
 * Tells which encodings fit the text of a file. Of a long file, only about the first 4 MiB are read. Returns
 * the bits above, or -1 for an empty file, for something that is no file, and for a file that cannot be read.
 *
 * Only the encodings above are known. A text in another encoding is often taken for one of them, even with
 * DTCT_DECIDED: German in Latin-1 may come out as Chinese or Korean. Callers rely on it.
 */
KVL_EXPORT int32_t dtctText(const char* path);

#ifdef __cplusplus
}
#endif

#endif
