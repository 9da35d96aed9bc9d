#pragma once

#include <iosfwd>
#include <string>

#include "pdfbase/export.h"

namespace PDF_Base {

// A record for the error log. Callers derive their own kinds of records.
struct PDFCORE_EXPORT PDFExceptionInterface {
    virtual int getLevel() const = 0;
    virtual std::string getReason() const = 0;
    virtual std::string getPosition() const = 0;
    virtual int getCode() const = 0;
    virtual ~PDFExceptionInterface() = default;

    PDFExceptionInterface() = default;
    PDFExceptionInterface(const PDFExceptionInterface&) = default;
    PDFExceptionInterface& operator=(const PDFExceptionInterface&) = default;
};

// The only log of error records in the process. Callers can collect in it what went wrong, and show it later.
// Only one thread at a time may use it.
class PDFCORE_EXPORT PDFErrSetting {
public:
    // The level has no effect, it is only stored: the log takes records of any level.
    static void setErrLevel(int level);
    static int getErrLevel();

    // Adds a record that was made with `new`. The log deletes it later. When the log has more than 1000
    // records, it is emptied first.
    static void addException(PDFExceptionInterface* record);
    static unsigned getErrCount();
    static PDFExceptionInterface* getError(unsigned index);  // the log owns the record; null beyond the last
    static void clear();
    // Writes a line for each record and empties the log.
    static std::ostream& dump(std::ostream& out);
};

}  // namespace PDF_Base
