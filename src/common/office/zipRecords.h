#pragma once

#include <cstddef>
#include <cstdint>
#include <istream>
#include <span>

namespace TrelCommon {

constexpr std::uint32_t memberSignature = 0x04034B50;
constexpr std::uint32_t sizesSignature = 0x08074B50;  // begins a record with the sizes of a member
constexpr std::uint32_t directoryRecordSignature = 0x02014B50;
constexpr std::uint32_t endSignature = 0x06054B50;
constexpr std::size_t directoryRecordSize = 46;

// Returns the number of bytes that could be read.
std::size_t readRecord(std::istream& stream, std::span<std::uint8_t> bytes);

// moveTo() and lengthOf() also work after the end was reached, but not when the stream has badbit.
bool moveTo(std::istream& stream, std::int64_t position);
std::int64_t lengthOf(std::istream& stream);  // moves to the end; -1 on failure

}  // namespace TrelCommon
