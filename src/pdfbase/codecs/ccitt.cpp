#include "pdfbase/codecs/ccitt.h"

#include <algorithm>

#include "pdfbase/codecs/fax/faxEncoder.h"
#include "pdfbase/codecs/fax/faxRows.h"

// PDF's samples are 1 for white, unless /BlackIs1 says otherwise: then all bits are turned over at the end.
namespace PDF_Base {

namespace {

std::size_t rowBytesOf(const FilterContTD& parameters) {
    return (static_cast<std::size_t>(parameters.columns) + 7) / 8;
}

void invert(std::span<std::uint8_t> bytes) {
    std::transform(bytes.begin(), bytes.end(), bytes.begin(),
                   [](std::uint8_t byte) { return static_cast<std::uint8_t>(~byte); });
}

// Gives the rows of a picture one by one.
class RowSource {
public:
    RowSource(ByteView input, const FilterContTD& parameters)
        : reader_(input, parameters.columns),
          oneDimensional_(parameters.k == 0),
          aligned_(parameters.encodedByteAlign != 0),
          endMarkCounts_(parameters.rows <= 0) {
        hasLineEnds_ = BitReader(input).peek(11) == 0;
    }

    // False at the end of the picture, and where the rest is lost.
    bool next() {
        if (lost_ || !goToRow()) {
            return false;
        }
        const fax::RowResult result = oneDimensional_ ? reader_.readPlainRow() : reader_.readRowByAbove();
        if (result == fax::RowResult::COMPLETE) {
            foundAny_ = true;
            return true;
        }
        if (result == fax::RowResult::CUT && endMarkCounts_) {
            return false;
        }
        // A row that hangs on the one above can't be trusted after damage.
        lost_ = !oneDimensional_ || !reader_.findEndOfLine();
        return true;
    }

    const fax::Changes& row() const { return reader_.row(); }
    bool foundAny() const { return foundAny_; }

private:
    bool goToRow() {
        // Where rows are aligned, 0 bits in front of a long white run look like an end of line. Only data
        // that begins with one has them between its rows.
        if (aligned_ && !hasLineEnds_) {
            reader_.bits().alignToByte();
        }
        int ends = 0;
        while (reader_.passEndOfLine()) {
            ++ends;
        }
        if (aligned_ && ends == 0) {
            reader_.bits().alignToByte();
        }
        return !reader_.bits().atEnd() && (ends < 2 || !endMarkCounts_);
    }

    fax::RowReader reader_;
    bool oneDimensional_;
    bool aligned_;
    bool endMarkCounts_;
    bool hasLineEnds_ = false;
    bool lost_ = false;
    bool foundAny_ = false;
};

}  // namespace

int FtCCcittDecode(ByteView input, const FilterContTD& parameters, FilterOutput& output) {
    if (parameters.k > 0) {
        return FILTER_NOT_SUPPORTED;
    }
    if (input.empty() || parameters.columns <= 0) {
        return FILTER_SUCCESS;
    }
    const std::size_t rowBytes = rowBytesOf(parameters);
    const std::size_t rows = static_cast<std::size_t>(std::max(parameters.rows, 0));
    RowSource source(input, parameters);
    if (rows > 0) {
        output.extend(rows * rowBytes);
    }
    std::size_t done = 0;
    while ((rows == 0 || done < rows) && source.next()) {
        std::uint8_t* const row = rows == 0 ? output.extend(rowBytes) : output.data() + done * rowBytes;
        fax::setRuns(source.row(), false, static_cast<std::int64_t>(rowBytes) * 8, row);
        ++done;
    }
    if (!source.foundAny()) {
        output.clear();
        return FILTER_DATA_ERROR;
    }
    const std::span<std::uint8_t> samples(output.data(), output.size());
    std::fill(samples.begin() + static_cast<std::ptrdiff_t>(done * rowBytes), samples.end(),
              std::uint8_t{0xFF});
    if (parameters.blackIs1 != 0) {
        invert(samples);
    }
    return FILTER_SUCCESS;
}

int FtCCcittEncode(ByteView input, const FilterContTD& parameters, FilterOutput& output) {
    if (parameters.k > 0) {
        return FILTER_NOT_SUPPORTED;
    }
    if (parameters.columns <= 0) {
        return FILTER_DATA_ERROR;
    }
    const std::size_t rowBytes = rowBytesOf(parameters);
    const std::size_t rows =
        parameters.rows > 0 ? static_cast<std::size_t>(parameters.rows) : input.size() / rowBytes;
    if (rows > input.size() / rowBytes || (parameters.rows <= 0 && input.size() % rowBytes != 0)) {
        return FILTER_DATA_ERROR;
    }
    if (rows == 0) {
        return FILTER_SUCCESS;
    }
    fax::RowWriter writer(parameters.columns, output);
    fax::Changes row;
    fax::Changes above;
    std::vector<std::uint8_t> inverted;
    for (std::size_t i = 0; i < rows; ++i) {
        ByteView bytes = input.subspan(i * rowBytes, rowBytes);
        if (parameters.blackIs1 != 0) {
            inverted.assign(bytes.begin(), bytes.end());
            invert(inverted);
            bytes = inverted;
        }
        fax::findChanges(bytes, parameters.columns, row);
        if (parameters.k == 0) {
            writer.writePlainRow(row);
        } else {
            writer.writeRowByAbove(row, above);
            std::swap(row, above);
        }
        if (parameters.encodedByteAlign != 0) {
            writer.alignToByte();
        }
    }
    if (parameters.k < 0) {
        writer.writeEndOfLine();
        writer.writeEndOfLine();
    }
    writer.finish();
    return FILTER_SUCCESS;
}

}  // namespace PDF_Base
