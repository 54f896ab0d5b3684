#include "GLO/base64.h"

#include <algorithm>
#include <string_view>

namespace glo {

namespace {

constexpr std::string_view cAlphabet =
    "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
constexpr std::size_t cLineLength = 76;  // 19 groups of four

constexpr std::string_view cBeginning = "begin-base64";
constexpr std::string_view cEnd = "\n====";

std::string WithoutFrame(std::string text) {
    if (const auto start = text.find(cBeginning); start != text.npos) {
        text.erase(start, text.find('\n', start) - start);
    }
    if (const auto end = text.rfind(cEnd); end != text.npos) {
        text.erase(end, cEnd.size());
    }
    std::erase_if(text, [](char character) { return character == '\n' || character == '\r'; });
    return text;
}

}  // namespace

void Base64Encode(const Base64Data_t& data, std::string& out, const std::string& name) {
    out.assign(cBeginning).append(" 644 ").append(name.empty() ? "data.xml.gz" : name) += '\n';
    Base64EncodeRaw(data, out, true);
    out += cEnd;
}

void Base64EncodeRaw(const Base64Data_t& data, std::string& out, bool lineBreaks) {
    std::size_t lineLength = 0;
    for (std::size_t i = 0; i < data.size(); i += 3) {
        const std::size_t count = std::min<std::size_t>(data.size() - i, 3);
        unsigned int group = data[i] << 16;
        group |= count > 1 ? data[i + 1] << 8 : 0;
        group |= count > 2 ? data[i + 2] : 0;
        for (std::size_t n = 0; n < 4; ++n) {
            out += n <= count ? cAlphabet[group >> (18 - 6 * n) & 0x3F] : '=';
        }
        lineLength += 4;
        if (lineBreaks && lineLength == cLineLength && count == 3) {
            out += '\n';
            lineLength = 0;
        }
    }
}

bool Base64Decode(const std::string& text, Base64Data_t& out) {
    return Base64DecodeRaw(WithoutFrame(text), out);
}

bool Base64DecodeRaw(const std::string& text, Base64Data_t& out) {
    unsigned int bits = 0;
    int bitCount = 0;
    for (const char character : text) {
        if (character == '=') {
            return true;
        }
        const std::size_t value = cAlphabet.find(character);
        if (value == cAlphabet.npos) {
            return false;
        }
        bits = bits << 6 | static_cast<unsigned int>(value);
        bitCount += 6;
        if (bitCount >= 8) {
            bitCount -= 8;
            out.push_back(static_cast<std::uint8_t>(bits >> bitCount));
        }
    }
    return true;
}

}  // namespace glo
