/*
 * Reads a stream of one or more FIT files and turns their records into messages. Each file is held
 * in memory and its checksums compared before its records are handed on, so a damaged file yields
 * no messages, though files ahead of it may have done so already. RecordReader_t then walks the
 * records, keeping the last definition of each local number and the latest time, which later
 * records depend on. Faults leave as RuntimeException, which CheckIntegrity turns into false.
 */
#include "FITEX/fit/decode.h"

#include <algorithm>
#include <array>
#include <bit>
#include <climits>
#include <cmath>
#include <istream>

#include "FITEX/fit/format.h"
#include "plat/utf8.h"

namespace fit {

namespace {

constexpr std::uint8_t cMajorVersionMask = 0xF0;
constexpr std::size_t cBytesAtOnce = 64 * 1024;

// A record with a short time stamp has the low bits of the time, and above them its local number.
constexpr unsigned int cShortTimeBits = 5;
constexpr std::uint32_t cShortTimeMask = (1u << cShortTimeBits) - 1;
constexpr unsigned int cShortLocalNumberMask = 0x03;

void Require(bool isSound, const char* fault) {
    if (!isSound) {
        throw RuntimeException(fault);
    }
}

// Takes bytes from the front of a text.
class Cursor_t {
public:
    // Holds only a view: the bytes must outlive the cursor and whatever Take gives.
    explicit Cursor_t(std::string_view bytes) : mRest(bytes) {}

    bool AtEnd() const { return mRest.empty(); }
    std::string_view Take(std::size_t count) {
        Require(count <= mRest.size(), "A record runs past the end of the records");
        const std::string_view taken = mRest.substr(0, count);
        mRest.remove_prefix(count);
        return taken;
    }
    // The return type makes a byte of 0xFF come out as 255 even where char is signed.
    std::uint8_t Byte() { return Take(1).front(); }

private:
    std::string_view mRest;
};

// ----- The frame of a file.

// Piece by piece, so that a false count takes no more memory than there are bytes.
void ReadMore(std::istream& in, std::uint64_t count, std::string& bytes) {
    while (count > 0) {
        // A count of 150000 is read as 65536, 65536 and 18928 bytes.
        const std::size_t piece = std::min<std::uint64_t>(count, cBytesAtOnce);
        bytes.resize(bytes.size() + piece);
        in.read(bytes.data() + bytes.size() - piece, static_cast<std::streamsize>(piece));
        // A read that gets fewer bytes than it asked for sets the fail bit, so the end of the
        // stream is caught here too.
        Require(!in.fail(), "The file is cut short");
        count -= piece;
    }
}

// Reads one file, and gives its records.
std::string ReadRecords(std::istream& in) {
    std::string file;
    // Both kinds of header share these 12 bytes, and they tell how much more there is to read.
    ReadMore(in, gcShortHeaderSize, file);
    // Looks into the string's buffer, which the second ReadMore may move, so it must not be used
    // after that.
    Cursor_t header(file);
    const std::size_t headerSize = header.Byte();
    const auto version = static_cast<ProtocolVersion>(header.Byte() & cMajorVersionMask);
    header.Take(sizeof(std::uint16_t));  // the profile's version
    const std::uint64_t length = NumberIn(header.Take(sizeof(std::uint32_t)));
    // The size has to be checked before gcShortHeaderSize is subtracted from it below: the numbers
    // are unsigned, and a smaller one would wrap to a huge count.
    Require(header.Take(gcSignature.size()) == gcSignature &&
                (headerSize == gcShortHeaderSize || headerSize == gcLongHeaderSize),
            "Not a FIT file");
    Require(version == ProtocolVersion::V10 || version == ProtocolVersion::V20,
            "Unknown version of the protocol");

    // With a header of 14 bytes and 100 bytes of records this reads 2 + 100 + 2 = 104 more, 116 in
    // all.
    ReadMore(in, headerSize - gcShortHeaderSize + length + gcChecksumSize, file);
    const std::string_view bytes = file;
    // For the short header the inner text is empty and NumberIn gives 0, the same as for a long
    // header without a checksum.
    const auto headerSum = NumberIn(bytes.substr(0, headerSize).substr(gcShortHeaderSize));
    Require(headerSum == 0 || headerSum == Checksum(bytes.substr(0, gcShortHeaderSize)),
            "Wrong checksum of the header");
    const std::size_t end = headerSize + length;
    Require(NumberIn(bytes.substr(end)) == Checksum(bytes.substr(0, end)), "Wrong checksum");
    return file.substr(headerSize, length);
}

void ForEachFile(std::istream& in, const std::function<void(std::string_view records)>& take) {
    do {
        // The records live in a temporary string, so the view is good only until take returns.
        take(ReadRecords(in));
    } while (in.peek() != std::istream::traits_type::eof());
    // peek() also gives eof when reading breaks down; the bad bit tells that from the true end.
    Require(!in.bad(), "The file can't be read");
}

// ----- Its records.

struct Definition_t {
    struct Field_t {
        const FieldInfo_t* info;
        const TypeInfo_t* type;
        std::size_t offset;
        std::size_t size;
    };

    MesgNum_t number{};
    bool isBigEndian = false;
    std::vector<Field_t> fields;  // those that are not skipped
    std::size_t size = 0;         // of a message
};

Definition_t ReadDefinition(Cursor_t& in, bool hasAddedFields) {
    Definition_t definition;
    // The leading byte is passed over, whatever it holds.
    in.Byte();
    const std::uint8_t byteOrder = in.Byte();
    Require(byteOrder <= 1, "Unknown byte order");
    definition.isBigEndian = byteOrder == 1;
    definition.number =
        static_cast<MesgNum_t>(NumberIn(in.Take(sizeof(MesgNum_t)), definition.isBigEndian));
    for (int count = in.Byte(); count > 0; --count) {
        // Number, size and type are read in statements of their own, because the order in which a
        // call's arguments are evaluated is not fixed.
        const FieldInfo_t* info = FindField(definition.number, in.Byte());
        const std::size_t size = in.Byte();
        const TypeInfo_t* type = FindType(BaseType_t{in.Byte()});
        // With a type of two bytes, a field of 6 holds three values and is kept, while one of 5 is
        // skipped.
        if (info != nullptr && type != nullptr && size > 0 && size % type->size == 0) {
            definition.fields.push_back({info, type, definition.size, size});
        }
        // Skipped fields count as well; otherwise the later offsets and the start of the next
        // record would be wrong.
        definition.size += size;
    }
    // Added fields come after the others in a message. Only their sizes matter, so that they can
    // be stepped over.
    for (int count = hasAddedFields ? in.Byte() : 0; count > 0; --count) {
        in.Byte();
        definition.size += in.Byte();
        in.Byte();
    }
    return definition;
}

double NumberOf(std::uint64_t bits, const TypeInfo_t& type) {
    if (type.kind == TypeInfo_t::Float) {
        return type.size == sizeof(float) ? std::bit_cast<float>(static_cast<std::uint32_t>(bits))
                                          : std::bit_cast<double>(bits);
    }
    if (type.kind == TypeInfo_t::Signed) {
        // Moves the sign bit to the top, and the shift back copies it down: the single byte 0xFE
        // is shifted by 56 bits each way and becomes -2.
        const unsigned int unusedBits = (sizeof bits - type.size) * CHAR_BIT;
        return static_cast<double>(static_cast<std::int64_t>(bits << unusedBits) >> unusedBits);
    }
    return static_cast<double>(bits);
}

// A field of several values counts by its first.
void ReadField(std::string_view bytes, const Definition_t::Field_t& field, bool isBigEndian,
               Mesg& message) {
    if (field.type->kind == TypeInfo_t::Text) {
        // Without a zero byte find() gives npos, and the whole field is the text.
        message.Store({field.info, plat::ReadableWide(bytes.substr(0, bytes.find('\0')))});
        return;
    }
    const std::uint64_t bits = NumberIn(bytes.substr(0, field.type->size), isBigEndian);
    const double number = NumberOf(bits, *field.type);
    // The invalid mark is compared as raw bits, before conversion could change them. A field
    // without a value is not stored, so that getters report it as absent.
    if (bits != field.type->invalid && std::isfinite(number)) {
        message.Store({field.info, number});
    }
}

// Reads the records of one file.
class RecordReader_t {
public:
    explicit RecordReader_t(std::string_view records) : mIn(records) {}

    void Run(const std::function<void(const Mesg&)>& take) {
        while (!mIn.AtEnd()) {
            const std::uint8_t first = mIn.Byte();
            // Must be tested first, since the other bits are then no flags. 0xC7 has the bit of a
            // definition set, yet it is a message with local number 2 and time bits 7.
            if (first & gcHasShortTime) {
                take(ReadMessage(first >> cShortTimeBits & cShortLocalNumberMask,
                                 FullTime(first & cShortTimeMask)));
            } else if (first & gcIsDefinition) {
                // Replaces any earlier definition of this number, for the messages that follow.
                mDefinitions[first & gcLocalNumberMask] =
                    ReadDefinition(mIn, first & gcHasAddedFields);
            } else {
                take(ReadMessage(first & gcLocalNumberMask, std::nullopt));
            }
        }
    }

private:
    // The first time from the latest on that ends in these bits. None while there is no latest.
    std::optional<std::uint32_t> FullTime(std::uint32_t lowBits) const {
        if (!mLatestTime) {
            return std::nullopt;
        }
        // With a latest time of 100 and low bits 2, (2 - 100) & 31 is 30, which gives 130, and 130
        // ends in 2. Equal bits give the latest time itself.
        return *mLatestTime + ((lowBits - *mLatestTime) & cShortTimeMask);
    }

    Mesg ReadMessage(std::size_t localNumber, std::optional<std::uint32_t> time) {
        const std::optional<Definition_t>& definition = mDefinitions[localNumber];
        Require(definition.has_value(), "A message has no definition");
        // The whole message is taken at once, so the next record begins in the right place
        // whichever fields are kept.
        const std::string_view bytes = mIn.Take(definition->size);
        Mesg message(definition->number);
        for (const Definition_t::Field_t& field : definition->fields) {
            ReadField(bytes.substr(field.offset, field.size), field, definition->isBigEndian,
                      message);
        }
        // Comes after the fields, so that the time from the record's first byte replaces one
        // stored from them.
        if (time) {
            message.SetFieldUINT32Value(Timestamp, *time);
        }
        // Full and short stamps both move the latest time on, so a run of short ones can go beyond
        // 32 seconds. A message without a stamp leaves it alone.
        if (const auto stamp = message.GetFieldUINT32Value(Timestamp)) {
            mLatestTime = stamp;
        }
        return message;
    }

    Cursor_t mIn;
    std::array<std::optional<Definition_t>, gcLocalNumberMask + 1> mDefinitions;
    std::optional<std::uint32_t> mLatestTime;
};

}  // namespace

bool Decode::CheckIntegrity(std::istream& in) const {
    try {
        // This uses up the stream: it must be put back to its start before the same file can be
        // read.
        ForEachFile(in, [](std::string_view) {});
        return true;
    } catch (const RuntimeException&) {
        return false;
    }
}

void Decode::Read(std::istream& in, const std::function<void(const Mesg&)>& take) const {
    ForEachFile(in, [&](std::string_view records) { RecordReader_t(records).Run(take); });
}

void MesgBroadcaster::Run(std::istream& in) const {
    Decode().Read(in, [this](const Mesg& message) {
        const auto [first, last] = mListeners.equal_range(message.Number());
        // Listeners of one kind are called in the order in which they were added. A message whose
        // kind has none is dropped.
        std::for_each(first, last, [&](const auto& listener) { listener.second(message); });
    });
}

}  // namespace fit
