#include "digsign/certificates/certificateDates.h"

#include <charconv>
#include <ctime>
#include <string_view>

#include "platform/asn1Values.h"

namespace PDF_DigSign {

namespace {

// The number at a fixed place of a text; 0 where the text has none.
int numberAt(std::string_view text, std::size_t start, std::size_t length) {
    int value = 0;
    if (start < text.size()) {
        const std::string_view digits = text.substr(start, length);
        std::from_chars(digits.data(), digits.data() + digits.size(), value);
    }
    return value;
}

}  // namespace

std::int64_t instantOfDate(const char* date) {
    std::string_view text = date ? date : "";
    std::string_view zone;
    std::size_t sign = text.rfind('+');
    if (sign == std::string_view::npos) {
        sign = text.rfind('-');
    }
    if (sign != std::string_view::npos) {
        zone = text.substr(sign);
        text = text.substr(0, sign);
    }
    std::int64_t offset = (numberAt(zone, 1, 2) * 60 + numberAt(zone, 3, 2)) * 60;
    if (!zone.empty() && zone.front() == '-') {
        offset = -offset;
    }

    std::tm fields{};
    fields.tm_year = numberAt(text, 0, 4) - 1900;
    fields.tm_mon = numberAt(text, 4, 2) - 1;
    fields.tm_mday = numberAt(text, 6, 2);
    fields.tm_hour = numberAt(text, 8, 2);
    fields.tm_min = numberAt(text, 10, 2);
    fields.tm_sec = numberAt(text, 12, 2);
    const std::int64_t instant = timegm(&fields) - offset;
    return instant >= 0 ? instant : std::time(nullptr);
}

std::string dateText(const ASN1_TIME* time) {
    const auto bytes = quillmark::bytesOfAsn1(time);
    std::string text(bytes.begin(), bytes.end());
    if (!text.empty() && ASN1_STRING_type(time) == V_ASN1_UTCTIME) {
        text.insert(0, text.compare(0, 2, "50") >= 0 ? "19" : "20");
    }
    return text;
}

bool isValidAt(const X509& certificate, std::int64_t instant) {
    const auto from = quillmark::secondsOfAsn1(X509_get0_notBefore(&certificate));
    const auto until = quillmark::secondsOfAsn1(X509_get0_notAfter(&certificate));
    return from && until && *from <= instant && *until > instant;
}

}  // namespace PDF_DigSign
