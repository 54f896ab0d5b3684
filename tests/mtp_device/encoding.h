#pragma once

#include <cstdint>
#include <string>

#include "usb_unit/gadget.h"

// Values as they travel: little-endian numbers, UTF-16 texts.
namespace mtp_device {

using usb_unit::Bytes_t;

void PutNumber(Bytes_t& bytes, std::uint64_t number, int width);
void PutUnits(Bytes_t& bytes, const std::string& utf8);
void PutText(Bytes_t& bytes, const std::string& utf8);  // with a count and a zero at the end

// Throws when the bytes end too early.
std::uint32_t NumberAt(const Bytes_t& bytes, std::size_t offset, int width);
// Throws when the bytes end too early. `offset` moves behind the text.
std::string TextAt(const Bytes_t& bytes, std::size_t& offset);

}  // namespace mtp_device
