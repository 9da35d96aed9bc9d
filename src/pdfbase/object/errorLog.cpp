#include "pdfbase/object/errorLog.h"

#include <memory>
#include <ostream>
#include <vector>

namespace PDF_Base {

namespace {

struct PDFErrLog {
    static constexpr std::size_t recordLimit = 1000;

    int level = 3;
    std::vector<std::unique_ptr<PDFExceptionInterface>> records;
};

PDFErrLog& log() {
    static PDFErrLog& instance = *new PDFErrLog;
    return instance;
}

}  // namespace

void PDFErrSetting::setErrLevel(int level) {
    log().level = level;
}

int PDFErrSetting::getErrLevel() {
    return log().level;
}

void PDFErrSetting::addException(PDFExceptionInterface* record) {
    std::unique_ptr<PDFExceptionInterface> owned(record);
    if (log().records.size() > PDFErrLog::recordLimit) {
        clear();
    }
    log().records.push_back(std::move(owned));
}

unsigned PDFErrSetting::getErrCount() {
    return static_cast<unsigned>(log().records.size());
}

PDFExceptionInterface* PDFErrSetting::getError(unsigned index) {
    return index < getErrCount() ? log().records[index].get() : nullptr;
}

void PDFErrSetting::clear() {
    log().records.clear();
}

std::ostream& PDFErrSetting::dump(std::ostream& out) {
    for (const auto& record : log().records) {
        if (record) {
            out << "Error Level: " << std::to_string(record->getLevel())
                << "  Error code: " << std::to_string(record->getCode())
                << "  Error reason: " << record->getReason() << "  Error position: " << record->getPosition()
                << std::endl;
        }
    }
    clear();
    return out;
}

}  // namespace PDF_Base
