/*
 * Decodes a phone number from a point's bit stream and lays it out by a pattern.
 * mdb_get_phone_num() reads one bit that chooses between a whole text kept as a label and a number
 * put together from country code, area code and subscriber digits. mdb_get_phone_format() takes
 * the finished number, reads which pattern applies, and hands both to FormattedPhoneNumber(). The
 * bit reader is shared by the whole chain, so the order of the fetches is the format itself: one
 * left out or moved shifts all that follow.
 */
#include "UNT/tile/details/phone_numbers.h"

#include <algorithm>
#include <array>
#include <bit>

#include "UNT/core/text/characters.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/details/address_line.h"
#include "UNT/tile/details/declared_fields.h"

namespace unt {
namespace {

constexpr std::size_t cNumberSize = sizeof MDB_upinfo_tag_type::phone_txt;
constexpr std::size_t cPatternSize = 151;
// The format that an explicit value of 0 stands for. Those below it can only be given by counting.
constexpr std::uint32_t cFirstExplicitFormat = 7;

// Counts the ones before a zero. Failure when there are more than `most`.
Status_t FetchUnary(mdb_fbitbuf_tag_type& in, std::uint32_t most, std::uint32_t& count) {
    // Up to `most` + 1 bits are read, as the zero is stored even behind the highest count. With
    // `most` = 2 the bits 110 give 2, and 111 fails.
    for (count = 0; count <= most; ++count) {
        std::uint32_t bit = 0;
        UNT_TRY(mdb_fbitbuf_fetch(in, bit, 1));
        if (bit == 0) {
            return Status_t::Ok;
        }
    }
    return Status_t::Failure;
}

Status_t FetchLabelText(MDB_work_area_type& wa, mdb_fbitbuf_tag_type& in, std::size_t size,
                        std::string& text) {
    std::uint32_t label = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, label, gcLabelBits));
    return ReadRawLabel(wa, label, size, text);
}

// The records of both tables begin with a text, whose size is bits 0-2 of the table's flags. A
// shorter one is filled up with zeros.
Status_t AppendCode(const File_t& file, const Table_t& table, std::uint32_t index,
                    std::string& number) {
    if (index >= table.cnt) {
        return Status_t::Failure;
    }
    // Three bits give a size of 7 at most, so first() can't reach beyond the array.
    std::array<std::uint8_t, 7> bytes{};
    const auto code = std::span(bytes).first(Bits(table.flags, 0, 3));
    UNT_TRY(mdb_fread(file, table.RecordPos(index), code));
    // A size of 3 with the bytes '4', '9', 0 appends "49". A code without a zero is taken whole.
    number.append(code.begin(), std::ranges::find(code, 0));
    return Status_t::Ok;
}

// It follows the country's code, in as many bytes as bits 3-4 of the flags say.
Status_t ReadFirstArea(const LblFields_t& lbl, std::uint32_t country, std::uint32_t& area) {
    const Table_t& countries = lbl.phone1;
    // The caller asks for `country` + 1 to learn where a country's areas end. The last country has
    // no record behind it, so its areas run to the end of the area table.
    if (country == countries.cnt) {
        area = lbl.phone2.cnt;
        return Status_t::Ok;
    }
    return mdb_fread_number(lbl.lbl_file,
                            countries.RecordPos(country) + Bits(countries.flags, 0, 3), area,
                            Bits(countries.flags, 3, 2));
}

Status_t AppendCountryAndArea(const LblFields_t& lbl, mdb_fbitbuf_tag_type& in,
                              std::string& number) {
    if (lbl.phone1.cnt == 1 && lbl.phone2.cnt == 0) {
        return Status_t::NotFound;
    }
    std::uint32_t country = 0, first = 0, end = 0, area = 0;
    // A single country takes no bits, and `country` stays 0.
    if (lbl.phone1.cnt > 1) {
        UNT_TRY(FetchUnary(in, lbl.phone1.cnt - 1, country));
    }
    UNT_TRY(AppendCode(lbl.lbl_file, lbl.phone1, country, number));
    UNT_TRY(ReadFirstArea(lbl, country, first));
    UNT_TRY(ReadFirstArea(lbl, country + 1, end));
    // Without this check the unsigned subtraction below would wrap for a country that has no
    // areas.
    if (end <= first) {
        return Status_t::Failure;
    }
    // The width is that of the country's highest area index: 5 areas take bit_width(4) = 3 bits,
    // and a single area takes none.
    UNT_TRY(mdb_fbitbuf_fetch(in, area, std::bit_width(end - first - 1)));
    return AppendCode(lbl.lbl_file, lbl.phone2, first + area, number);
}

Status_t AppendSubscriber(mdb_fbitbuf_tag_type& in, unsigned digits, std::string& number) {
    std::uint64_t limit = 1;
    for (unsigned i = 0; i < digits; ++i) {
        limit *= 10;
    }
    // Enough bits for a number all of nines: 7 digits need 24 bits for 9999999. At least one bit
    // is read, even for 0 digits.
    const unsigned width = std::max<unsigned>(std::bit_width(limit - 1), 1);
    // Ten digits need 34 bits, more than a 32-bit value holds, so the low part is fetched first
    // and the rest separately. The second fetch has width 0 when one is enough.
    const unsigned lowWidth = std::min(width, gcMaxFieldBits);
    std::uint32_t low = 0, high = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, low, lowWidth));
    UNT_TRY(mdb_fbitbuf_fetch(in, high, width - lowWidth));
    const std::string text = std::to_string(std::uint64_t{high} << gcMaxFieldBits | low);
    // With 7 digits, 4567 becomes "0004567". The bits can also hold a longer number, such as
    // 16777215 in 24 bits; std::min then keeps the count of zeros from wrapping.
    number.append(digits - std::min<std::size_t>(digits, text.size()), '0').append(text);
    return Status_t::Ok;
}

// The first formats are counted in ones; bits 1-6 of the table's flags give the width of the
// others. `format` counts from 1, and stays 0 for none.
Status_t FetchFormat(const Table_t& formats, mdb_fbitbuf_tag_type& in, std::uint64_t& format) {
    const unsigned width = Bits(formats.flags, 1, 6);
    std::uint32_t isCounted = 0, isExplicit = 0, value = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, isCounted, 1));
    if (isCounted) {
        UNT_TRY(FetchUnary(in, formats.cnt, value));
        // The bits 10 give format 1, and 110 gives format 2. The sum is made in 64 bits so that it
        // can't wrap before ReadPattern() compares it with the table.
        format = std::uint64_t{value} + 1;
        return Status_t::Ok;
    }
    UNT_TRY(mdb_fbitbuf_fetch(in, isExplicit, width != 0));
    if (isExplicit) {
        UNT_TRY(mdb_fbitbuf_fetch(in, value, width));
        format = std::uint64_t{value} + cFirstExplicitFormat;
    }
    return Status_t::Ok;
}

// `format` must be 1 or more, since the record's index is one less. The caller deals with 0
// itself.
Status_t ReadPattern(MDB_work_area_type& wa, std::uint64_t format, std::string& pattern) {
    const Table_t& formats = wa.phone_fmt;
    if (format > formats.cnt) {
        return Status_t::Failure;
    }
    std::uint32_t label = 0;
    UNT_TRY(mdb_fread_number(wa.lbl_file, formats.RecordPos(format - 1), label,
                             std::min<std::size_t>(formats.rec_sz, sizeof label)));
    return ReadRawLabel(wa, Bits(label, 0, gcLabelBits), cPatternSize, pattern);
}

// A character that the sort table can't read counts as one byte.
std::string_view TakeCharacter(const MDB_srt_wa_tag_type& srt, std::string_view& text) {
    // At least one byte is taken from a text that isn't empty, which lets the loops over a number
    // come to an end.
    const std::string_view first =
        text.substr(0, std::max<std::size_t>(mdb_chr_strbytes(srt, text, 1), 1));
    text.remove_prefix(first.size());
    return first;
}

}  // namespace

Status_t mdb_get_phone_num(MDB_work_area_type& wa, mdb_fbitbuf_tag_type& in, std::string& number) {
    number.clear();
    std::uint32_t isStructured = 0;
    UNT_TRY(mdb_fbitbuf_fetch(in, isStructured, 1));
    if (!isStructured) {
        return FetchLabelText(wa, in, cNumberSize, number);
    }
    // The parts are appended one by one, so after a failure `number` may hold the first of them.
    UNT_TRY(AppendCountryAndArea(wa, in, number));
    return AppendSubscriber(in, SubscriberDigits(wa), number);
}

Status_t mdb_get_phone_format(MDB_work_area_type& wa, mdb_fbitbuf_tag_type& in,
                              std::string_view number, std::string& formatted) {
    formatted = number;
    std::uint64_t format = 0;
    UNT_TRY(FetchFormat(wa.phone_fmt, in, format));
    if (format == 0) {
        // The bit is stored only where the table's flags allow a label; otherwise the width is 0
        // and nothing is consumed.
        const bool mayBeLabel = Bit(wa.phone_fmt.flags, 0);
        std::uint32_t isLabel = 0;
        UNT_TRY(mdb_fbitbuf_fetch(in, isLabel, mayBeLabel));
        return isLabel ? FetchLabelText(wa, in, cPatternSize, formatted) : Status_t::Ok;
    }
    std::string pattern;
    UNT_TRY(ReadPattern(wa, format, pattern));
    formatted = FormattedPhoneNumber(wa, pattern, number);
    return Status_t::Ok;
}

std::string FormattedPhoneNumber(const MDB_work_area_type& wa, std::string_view pattern,
                                 std::string_view number) {
    std::string formatted;
    for (const char symbol : pattern) {
        if (symbol == '0') {
            continue;
        }
        if (symbol < '1' || symbol > '9' || number.empty()) {
            formatted += symbol;
            continue;
        }
        // Separators count as characters here, and only those behind the group are dropped. For
        // "(3) 3" and "123-456" the first group takes "123", the "-" is passed over, and the
        // result is "(123) 456".
        for (int count = symbol - '0'; count > 0 && !number.empty(); --count) {
            formatted += TakeCharacter(wa.srt_wa, number);
        }
        // The pattern has separators of its own.
        while (!number.empty() && !UNI_isdigit_cp(number[0], wa.code_page)) {
            TakeCharacter(wa.srt_wa, number);
        }
    }
    return formatted;
}

}  // namespace unt
