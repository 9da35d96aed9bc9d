#pragma once

#include <initializer_list>
#include <variant>

#include "pdfbase/codecs/jbig2/arithmeticDecoder.h"
#include "pdfbase/codecs/jbig2/huffman.h"
#include "pdfbase/codecs/jbig2/refinementRegion.h"

namespace jbig2 {

// A kind of number in the data of symbols and text, for example the widths of symbols. Huffman coding uses
// `table`, and arithmetic coding uses `arithmetic`.
struct Number {
    SharedTable table;
    IntegerDecoder arithmetic;
};

// Reads the numbers of a segment in arithmetic or in Huffman coding.
class EntropyReader {
public:
    EntropyReader(bool isHuffman, ByteView data, Budget& budget);

    bool isHuffman() const { return std::holds_alternative<HuffmanReader>(coding_); }
    HuffmanReader& huffman() { return std::get<HuffmanReader>(coding_); }
    ArithDecoder& arithmetic() { return std::get<ArithDecoder>(coding_); }
    Budget& budget() const { return budget_; }

    // Both functions read the next number. In place of a number, the data can have the code "out-of-band",
    // which ends a list of numbers. For this code, readOrEnd() returns no value, and read() throws.
    std::optional<std::int64_t> readOrEnd(Number& kind);
    std::int64_t read(Number& kind);

    // Reads a symbol that is coded by its differences to another symbol. In Huffman coding, the number of its
    // bytes comes first. The bytes themselves are always in arithmetic coding.
    Bitmap readRefinement(const RefinementParams& parameters, Number& size, Contexts& contexts);

private:
    Budget& budget_;
    std::variant<ArithDecoder, HuffmanReader> coding_;
};

// Reads the numbers by which text names its symbols.
class SymbolIds {
public:
    // For numbers that all have the same length in bits.
    SymbolIds(int bits, EntropyReader& reader);
    // Each symbol has a code of its own in the table.
    explicit SymbolIds(SharedTable table) : table_(std::move(table)) {}

    std::uint64_t read(EntropyReader& reader);

private:
    int bits_ = 0;
    SharedTable table_;
    std::optional<IdDecoder> arithmetic_;
};

// Returns how many bits the numbers from 0 to `count` - 1 need.
int bitsFor(std::uint64_t count);

// Chooses the Huffman tables of a segment: standard tables, or custom tables that the segment refers to. Each
// custom table is used once, in the order of the references.
class TableChoice {
public:
    explicit TableChoice(std::vector<SharedTable> custom) : custom_(std::move(custom)) {}
    // `choice` is an index in `standard`, which has the numbers of standard tables. When `choice` is
    // `customChoice`, returns the next custom table.
    SharedTable choose(unsigned choice, std::initializer_list<int> standard, unsigned customChoice = 3);

private:
    std::vector<SharedTable> custom_;
    std::size_t used_ = 0;
};

}  // namespace jbig2
