#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Base64, plain or framed as a mail attachment.
namespace glo {

using Base64Data_t = std::vector<std::uint8_t>;

// Sets `out` to the data between a line "begin-base64 644 NAME" and a line "====". Without a name
// it is "data.xml.gz".
void Base64Encode(const Base64Data_t& data, std::string& out, const std::string& name);
// Appends the data to `out`, if wanted with a line feed after every 76 characters.
void Base64EncodeRaw(const Base64Data_t& data, std::string& out, bool lineBreaks);

// Decodes, appending to `out`. False when the text holds an invalid character; everything before it
// has been decoded then.
bool Base64Decode(const std::string& text, Base64Data_t& out);
bool Base64DecodeRaw(const std::string& text, Base64Data_t& out);

}  // namespace glo
