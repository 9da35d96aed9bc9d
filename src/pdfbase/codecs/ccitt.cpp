#include "pdfbase/codecs/ccitt.h"

#include <algorithm>

#include "pdfbase/codecs/fax/faxEncoder.h"
#include "pdfbase/codecs/fax/faxRows.h"

// PDF's samples are 1 for white, unless /BlackIs1 says otherwise.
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
          keepsCutRow_(parameters.rows > 0) {
        hasLineEnds_ = BitReader(input).peek(11) == 0;
    }

    // Reads the next row. Returns false at the end of the picture, and when the rest can't be read.
    bool next() {
        if (lost_ || !goToRow()) {
            return false;
        }
        const fax::RowResult result = oneDimensional_ ? reader_.readPlainRow() : reader_.readRowByAbove();
        if (result == fax::RowResult::COMPLETE) {
            foundAny_ = true;
            return true;
        }
        if (result == fax::RowResult::CUT && !keepsCutRow_) {
            return false;
        }
        // Rows that are coded by their differences to the row above can't be trusted after damage.
        lost_ = !oneDimensional_ || !reader_.findEndOfLine();
        return true;
    }

    // Returns the number of rows before the next end mark. Returns 0 when there is no end mark, because the
    // data that follows then doesn't belong to the picture.
    std::size_t countToEndMark() const {
        RowSource ahead = *this;
        std::size_t rows = 0;
        while (ahead.next()) {
            ++rows;
        }
        return ahead.atEndMark_ ? rows : 0;
    }

    const fax::Changes& row() const { return reader_.row(); }
    bool foundAny() const { return foundAny_; }

private:
    bool goToRow() {
        // In aligned data, the 0 bits in front of a long white run can look like an end of line. Such data
        // has real ends of lines between its rows only when it also begins with an end of line.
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
        atEndMark_ = ends >= 2;
        return !reader_.bits().atEnd() && !atEndMark_;
    }

    fax::RowReader reader_;
    bool oneDimensional_;
    bool aligned_;
    bool keepsCutRow_;
    bool hasLineEnds_ = false;
    bool atEndMark_ = false;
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
    auto rows = static_cast<std::size_t>(std::max(parameters.rows, 0));
    if (rows == 0) {
        // The rows are read twice, first only to count them. This is faster than an output that has to grow.
        for (RowSource counter(input, parameters); counter.next();) {
            ++rows;
        }
    }
    const bool blackBit = parameters.blackIs1 != 0;
    const std::uint8_t white = blackBit ? 0 : 0xFF;
    output.reserve(rows * rowBytes);
    RowSource source(input, parameters);
    std::size_t read = 0;
    for (; read < rows && source.next(); ++read) {
        output.append(rowBytes, white);
        fax::drawBlackRuns(source.row(), parameters.columns, blackBit, output.data() + read * rowBytes);
        // The data may have more rows than `rows` says. The additional rows are read, too, when an end mark
        // follows them.
        if (read + 1 == rows && parameters.rows > 0) {
            rows += source.countToEndMark();
        }
    }
    output.append((rows - read) * rowBytes, white);
    if (!source.foundAny()) {
        output.clear();
        return FILTER_DATA_ERROR;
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
