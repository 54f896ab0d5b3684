// Points in time, spans and checksums.
#include "BIN/stringstream.h"
#include "GLO/gps_time.h"
#include "GLO/time.h"
#include "base/chrono.h"
#include "base/crc.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// The flags and styles of the libraries, by their numbers.
template <typename Flag>
Flag FlagOf(const std::string& word) {
    // The cast checks nothing itself, so the 3 given to UnsignedOf is the one limit for each flag
    // type read this way, however many values that type has.
    return static_cast<Flag>(UnsignedOf(word, 3));
}

void TimeShow(const Arguments_t& arguments, Answer_t& answer) {
    // The words of the command stand in the order time, date style, clock style, and each style
    // number becomes the enumeration that ToStringLocal expects at that place.
    const auto date = FlagOf<glo::Time_t::DateFormatFlag_t>(arguments[1]);
    const auto clock = FlagOf<glo::Time_t::TimeFormatFlag_t>(arguments[2]);
    answer.Line(TextWord(TimeOf(arguments[0]).ToStringLocal(date, clock)));
}

void SpanShow(const Arguments_t& arguments, Answer_t& answer) {
    using namespace base::chrono;
    const TimeSpan_t span(RealOf(arguments[0]));
    answer.Line(TextWord(span.Str(FlagOf<DayFlag_t>(arguments[1]), FlagOf<SecFlag_t>(arguments[2]),
                                  FlagOf<HourFlag_t>(arguments[3]))));
}

void GpsTimeWrite(const Arguments_t& arguments, Answer_t& answer) {
    bin::stringstream stream;
    glo::GpsTime_t(TimeOf(arguments[0])).Write(stream);
    // The bytes are taken before the extraction below, so the answer shows the complete stored
    // form. The same stream is then read back as an unsigned int, which gives the number next to
    // the bytes it came from.
    const std::string bytes = stream.str();
    unsigned int seconds = 0;
    stream >> seconds;
    answer.Line(NumberWord(seconds), BytesWord(bytes));
}

void GpsTimeRead(const Arguments_t& arguments, Answer_t& answer) {
    bin::stringstream stream;
    stream << NumberOf<unsigned int>(arguments[0]);
    glo::GpsTime_t stored;
    stored.Read(stream);
    // The conversion to an optional is where a stored number may turn out to be no time, so
    // IsKnown is asked before GetValue and the answer is then "none".
    const glo::Optional_t<glo::Time_t> time = stored;
    answer.Line(time.IsKnown() ? TimeWord(time.GetValue()) : "none");
}

void Crc32(const Arguments_t& arguments, Answer_t& answer) {
    // The sum starts with all bits set, and each step feeds the last result back in with one more
    // byte. CompleteCrc32Byte must come once, after the last byte, because the running value is
    // not yet the checksum.
    std::uint32_t sum = 0xFFFFFFFF;
    for (const std::uint8_t byte : BytesOf(arguments[0])) {
        sum = base::math::Crc_t::UpdateCrc32Byte(sum, byte);
    }
    answer.Line(HexWord(base::math::Crc_t::CompleteCrc32Byte(sum), 8));
}

void Crc16(const Arguments_t& arguments, Answer_t& answer) {
    const Bytes_t bytes = BytesOf(arguments[0]);
    // START is read in base 16 with 0xFFFF as its limit, so the cast to 16 bits loses nothing.
    const auto start = static_cast<std::uint16_t>(UnsignedOf(arguments[1], 0xFFFF, 16));
    // Without the third word the step is 1. A step of 0 is refused before the library is called.
    const auto step = arguments.size() < 3 ? 1 : NumberOf<std::uint32_t>(arguments[2]);
    if (step == 0) {
        throw WrongArguments_t();
    }
    const auto length = static_cast<std::uint32_t>(bytes.size());
    answer.Line(HexWord(base::math::Crc_t::UpdateCrc16(start, bytes.data(), length, step), 4));
}

// The handlers index their arguments without looking at the count, apart from the optional STEP,
// so the second column must name as many words as the handler reads.
constexpr Verb_t cVerbs[] = {
    {"time show", "TIME DATE CLOCK", "local date and time; style numbers 0 to 2", TimeShow},
    {"span show", "SECONDS DAY SEC HOUR", "clock text; the three flags as numbers", SpanShow},
    {"gpstime write", "TIME", "seconds as devices count them; the stored bytes", GpsTimeWrite},
    {"gpstime read", "NUMBER", "time or none", GpsTimeRead},
    {"crc 32", "BYTES", "the sum, hexadecimal", Crc32},
    {"crc 16", "BYTES START [STEP]", "the sum; it and START are hexadecimal", Crc16},
};

}  // namespace

// The table has static storage, so the span stays valid for the whole run.
std::span<const Verb_t> TimeVerbs() {
    return cVerbs;
}

}  // namespace probe
