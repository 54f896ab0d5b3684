/*
 * Builds a FIT file in memory and writes it out in one go. Write turns each message into a record,
 * with a definition ahead of it when the layout has changed, and Close puts the header and
 * checksums around them all. Only Close uses the stream, so Open must come before it.
 */
#include "FITEX/fit/encode.h"

#include <climits>
#include <cmath>
#include <ostream>
#include <utility>

#include "base/except.h"
#include "plat/utf8.h"

namespace fit {

namespace {

constexpr std::uint16_t cProfileVersion = 100;
constexpr std::size_t cLongestText = 254;  // with its zero byte it fills the largest field
constexpr char cLocalNumber = 0;
constexpr char cLittleEndian = 0;

std::string TextBytes(const std::wstring& text) {
    const std::string whole = plat::ReadableUtf8(text.c_str());
    std::size_t length = 0;
    while (length < whole.size()) {
        // If 253 bytes are taken and the next character has two, 255 is too many, and the text
        // ends at 253.
        const std::size_t next = plat::CharacterLength(std::string_view(whole).substr(length));
        if (length + next > cLongestText) {
            break;
        }
        length += next;
    }
    return whole.substr(0, length) + '\0';
}

// Empty when the type can't hold the number. The profile has only whole ones, of up to 32 bits.
std::string NumberBytes(double number, const TypeInfo_t& type) {
    // For one signed byte the range is 256 and the lowest -128, so -128 to 127 pass, apart from
    // the invalid mark. NaN fails the comparisons.
    const double range = std::ldexp(1, static_cast<int>(type.size * CHAR_BIT));
    const double lowest = type.kind == TypeInfo_t::Signed ? -range / 2 : 0;
    std::string bytes;
    if (number >= lowest && number < lowest + range &&
        number != static_cast<double>(type.invalid)) {
        // A negative number keeps its two's complement: -2 in one byte becomes 0xFE.
        AppendNumber(bytes, static_cast<std::int64_t>(number), type.size);
    }
    return bytes;
}

std::string FieldBytes(const Mesg::Field_t& field) {
    const double* number = std::get_if<double>(&field.stored);
    return number != nullptr ? NumberBytes(*number, *FindType(field.info->type))
                             : TextBytes(std::get<std::wstring>(field.stored));
}

}  // namespace

void Encode::Write(const Mesg& message) {
    std::string layout;
    std::string data(1, cLocalNumber);
    char count = 0;
    for (const Mesg::Field_t& field : message.Fields()) {
        // A field left out must be missing from layout, data and count alike, or a reader would
        // lose its place. An empty text still has its zero byte, and is written.
        if (const std::string bytes = FieldBytes(field); !bytes.empty()) {
            layout += {static_cast<char>(field.info->number), static_cast<char>(bytes.size()),
                       static_cast<char>(field.info->type)};
            data += bytes;
            ++count;
        }
    }
    std::string definition = {gcIsDefinition | cLocalNumber, 0, cLittleEndian};
    AppendNumber(definition, static_cast<std::uint16_t>(message.Number()), sizeof(MesgNum_t));
    // The count is a char, so it goes in front of the layout as one raw byte, not as digits.
    definition += count + layout;
    // With a single local number each new definition replaces the last, so messages that alternate
    // between two layouts need one every time.
    if (definition != mDefinition) {
        mRecords += definition;
        mDefinition = definition;
    }
    mRecords += data;
}

bool Encode::Close() {
    base::Assert(mOut != nullptr);
    std::string file = {gcLongHeaderSize, static_cast<char>(mVersion)};
    AppendNumber(file, cProfileVersion, sizeof cProfileVersion);
    AppendNumber(file, mRecords.size(), sizeof(std::uint32_t));
    file += gcSignature;
    // The file has exactly the 12 bytes that this checksum covers; the last one below covers this
    // one too.
    AppendNumber(file, Checksum(file), gcChecksumSize);
    file += mRecords;
    AppendNumber(file, Checksum(file), gcChecksumSize);

    // Clears the pointer, so another Close without an Open fails the assertion.
    std::ostream& out = *std::exchange(mOut, nullptr);
    // Records too long for the 32-bit length are not written at all. Flushing brings out late
    // failures before good() is asked.
    return std::in_range<std::uint32_t>(mRecords.size()) &&
           out.write(file.data(), std::ssize(file)).flush().good();
}

}  // namespace fit
