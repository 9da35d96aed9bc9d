/*
 * Turns the settings of a time-stamp server into the object that requests the stamps. A table has
 * one row for each known type, with its needs, its digest size and the function that makes the
 * connection. connect() finds the row through timeStampKind() and calls this function, so a new
 * type needs a row and, if none of the functions suits it, a function.
 */
#include "operations/signing/timeStampServer.h"

#include <algorithm>
#include <iterator>

#include "digsign/timestamps/PDFAmanoTimeStamp.h"
#include "digsign/timestamps/PDFPfuTimeStamp.h"
#include "digsign/timestamps/PDFStdTimeStamp.h"

namespace QMPlexaCP {

namespace {

using Connection = std::shared_ptr<const PDF_Base::TimeStamp>;

Connection toStandard(const qm_TimeStamp& server) {
    if (server.url.empty()) {
        return nullptr;
    }
    const auto connection = std::make_shared<PDF_DigSign::PDFStdTimeStamp>(server.url, server.userId,
                                                                           server.password, server.type);
    // Must happen before the return, which turns the pointer into one to a const object. The row
    // can't be null, because connect() came here through it. It gives 20 for SHA-1 and 64 for
    // SHA-512.
    connection->setDigestSize(timeStampKind(server.type)->digestSize);
    return connection;
}

// Leaves server.url unused, in keeping with its row, which doesn't set needsAddress.
Connection toPfu(const qm_TimeStamp& server) {
    return std::make_shared<PDF_DigSign::PDFPfuTimeStamp>(server.userId, server.password);
}

Connection toAmano(const qm_TimeStamp& server) {
    return std::make_shared<PDF_DigSign::PDFAmanoTimeStamp>(server.url, server.userId, server.password);
}

// The kinds of servers. The names by which users choose them are in `timeStampTypes`, see
// signmodule/records/choices.h.
constexpr TimeStampKind kinds[] = {
    {.type = TIMESTAMP_RFC3161_SHA1, .needsAddress = true, .digestSize = 20, .connect = toStandard},
    {.type = TIMESTAMP_RFC3161_SHA512, .needsAddress = true, .digestSize = 64, .connect = toStandard},
    {.type = TIMESTAMP_PFU,
     .needsAccount = true,
     .isForJapanese = true,
     .filter = "/PFUP.TimeStamp",
     .connect = toPfu},
    {.type = TIMESTAMP_AMANO,
     .needsAddress = true,
     .needsAccount = true,
     .isForJapanese = true,
     .connect = toAmano},
};

}  // namespace

const TimeStampKind* timeStampKind(int type) {
    const auto* const found = std::ranges::find(kinds, type, &TimeStampKind::type);
    return found == std::end(kinds) ? nullptr : found;
}

Connection connect(const qm_TimeStamp& server) {
    const TimeStampKind* const kind = timeStampKind(server.type);
    return kind ? kind->connect(server) : nullptr;
}

}  // namespace QMPlexaCP
