/*
 * Lets callers read numbers, symbol numbers and refined bitmaps without caring which of the two
 * codings a segment uses. The coding is fixed at construction, and the reads share the one decoder
 * in `coding_`, so they must be made in the order of the data.
 */
#include "pdfbase/codecs/jbig2/entropyReader.h"

#include <bit>

#include "pdfbase/codecs/jbig2/standardTables.h"

namespace jbig2 {

EntropyReader::EntropyReader(bool isHuffman, ByteView data, Budget& budget)
    : budget_(budget), coding_(std::in_place_type<HuffmanReader>, data, budget) {
    if (!isHuffman) {
        coding_.emplace<ArithDecoder>(data, budget);
    }
}

std::optional<std::int64_t> EntropyReader::readOrEnd(Number& kind) {
    return isHuffman() ? huffman().decodeHuffman(*kind.table) : kind.arithmetic.decodeInteger(arithmetic());
}

std::int64_t EntropyReader::read(Number& kind) {
    const std::optional<std::int64_t> value = readOrEnd(kind);
    require(value.has_value());
    return *value;
}

Bitmap EntropyReader::readRefinement(const RefinementParams& parameters, Number& size, Contexts& contexts) {
    if (!isHuffman()) {
        return RefinementRegion::decode(parameters, arithmetic(), contexts);
    }
    const std::int64_t bytes = read(size);
    require(bytes >= 0);
    // The size lets the Huffman reader go on right behind these bytes, however many of them the
    // arithmetic decoder uses. That decoder is new for each bitmap, but the caller's contexts
    // carry over.
    ArithDecoder decoder(huffman().takeBytes(static_cast<std::uint64_t>(bytes)), budget_);
    return RefinementRegion::decode(parameters, decoder, contexts);
}

SymbolIds::SymbolIds(int bits, EntropyReader& reader) : bits_(bits) {
    if (!reader.isHuffman()) {
        arithmetic_.emplace(bits, reader.budget());
    }
}

std::uint64_t SymbolIds::read(EntropyReader& reader) {
    if (arithmetic_) {
        return arithmetic_->decodeId(reader.arithmetic());
    }
    if (!table_) {
        return reader.huffman().readBits(bits_);
    }
    return static_cast<std::uint64_t>(reader.huffman().decodeHuffman(*table_).value());
}

int bitsFor(std::uint64_t count) {
    // For 5 symbols the highest number is 4, which needs 3 bits. A count of 0 is handled apart
    // because `count - 1` would wrap around.
    return count <= 1 ? 0 : static_cast<int>(std::bit_width(count - 1));
}

SharedTable TableChoice::choose(unsigned choice, std::initializer_list<int> standard, unsigned customChoice) {
    if (choice == customChoice) {
        require(used_ < custom_.size());
        return custom_[used_++];
    }
    require(choice < standard.size());
    return standardTable(standard.begin()[choice]);
}

}  // namespace jbig2
