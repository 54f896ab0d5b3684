/*
 * Reads the optional details of a point from a bit stream into `mInfo`. The fields have no tags,
 * so they must be read in their fixed order, and one read with a wrong width would shift all that
 * follow. The tile's mask declares which fields may occur, and for most of them a bit in the
 * stream then tells whether this point has one. ReadPhone() keeps the number in `mPhone`, from
 * which ReadPhoneFormat() later makes the formatted text.
 */
#include "UNT/tile/details/detail_stream.h"

#include "UNT/core/text/encoding.h"
#include "UNT/tile/details/phone_numbers.h"
#include "UNT/tile/labels.h"

namespace unt {

Status_t DetailStream_t::FetchFlag(bool& isSet) {
    std::uint32_t bit = 0;
    UNT_TRY(Fetch(bit, 1));
    isSet = bit != 0;
    return Status_t::Ok;
}

// An absent value is left as the caller set it, so a default survives.
Status_t DetailStream_t::FetchOptional(std::uint32_t& value, unsigned width) {
    bool isThere = false;
    UNT_TRY(FetchFlag(isThere));
    return isThere ? Fetch(value, width) : Status_t::Ok;
}

Status_t DetailStream_t::IsPresent(PoiField_t field, bool& isPresent) {
    isPresent = false;
    // An undeclared field has no bit in the stream, so none may be fetched for it. A record that
    // has ended lacks its remaining fields, without being an error.
    return Declares(mWa, field) && !HasEnded() ? FetchFlag(isPresent) : Status_t::Ok;
}

Status_t DetailStream_t::SkipName(std::uint32_t label) {
    FilePos_t after = 0;
    UNT_TRY(FindEndOfLabel(mWa, label, after));
    // Restarts the bit reader at the first bit of the byte behind the name.
    return mdb_fbitbuf_init(mWa.rgn_file, after, 0, in);
}

Status_t DetailStream_t::ReadPhone() {
    bool isThere = false;
    UNT_TRY(FetchFlag(isThere));
    if (isThere) {
        UNT_TRY(mdb_get_phone_num(mWa, in, mPhone));
        PutText(mInfo.phone_txt, mPhone);
        // The plain number serves as the formatted one until a format is read.
        PutFormattedPhone(mPhone);
    }
    return Status_t::Ok;
}

Status_t DetailStream_t::ReadEarlyFields() {
    if (!HasEnded()) {
        UNT_TRY(FetchOptional(mInfo.brand_id, BrandBits(mWa)));
    }
    UNT_TRY(ReadOptional(PoiField_t::SecondLabel, mInfo.alt_lbl, gcLabelBits));
    UNT_TRY(ReadPhoneFormat(PoiField_t::EarlyPhoneFormat));
    return ReadBlock();
}

Status_t DetailStream_t::ReadLateFields() {
    UNT_TRY(ReadPhoneFormat(PoiField_t::LatePhoneFormat));
    UNT_TRY(ReadOptional(PoiField_t::Value24, mInfo.val24, 24));
    UNT_TRY(mdb_read_opening_dtm_offsets());
    return mdb_read_pinfo_ext_flags();
}

Status_t DetailStream_t::ReadOptional(PoiField_t field, std::uint32_t& value, unsigned width) {
    bool isPresent = false;
    UNT_TRY(IsPresent(field, isPresent));
    return isPresent ? Fetch(value, width) : Status_t::Ok;
}

// The last bit is read, not sought past, because the file may end with it.
Status_t DetailStream_t::SkipBytes(std::uint32_t count) {
    if (count == 0) {
        return Status_t::Ok;
    }
    // For 2 bytes at bit 100 this seeks to 115, and the fetch below ends at 116. The 64-bit factor
    // keeps a large count from overflowing.
    UNT_TRY(mdb_fbitbuf_seek_bit_pos(in, mdb_fbitbuf_tell_bit_pos(in) + 8ull * count - 1));
    bool last = false;
    return FetchFlag(last);
}

Status_t DetailStream_t::ReadPhoneFormat(PoiField_t field) {
    if (Declares(mWa, field) && !HasEnded()) {
        std::string formatted;
        UNT_TRY(mdb_get_phone_format(mWa, in, mPhone, formatted));
        PutFormattedPhone(formatted);
    }
    return Status_t::Ok;
}

// Its size counts its first byte.
Status_t DetailStream_t::ReadBlock() {
    constexpr std::uint8_t cHasBitOffset = 8;
    bool isPresent = false;
    UNT_TRY(IsPresent(PoiField_t::Block8, isPresent));
    if (!isPresent) {
        return Status_t::Ok;
    }
    std::uint32_t size = 0, first = 0;
    UNT_TRY(mdb_fbitbuf_get_var_sz(in, size));
    // A size of 0 cannot be right, as it counts this byte, and `size - 1` below would wrap.
    UNT_TRY(size > 0 ? Fetch(first, 8) : Status_t::Failure);
    mInfo.blk8_byte = first;
    mInfo.blk8_pos = mdb_fbitbuf_tell_bit_pos(in) / 8;
    // Bit 3 lies above the offsets 0 to 7 and marks that one is stored: offset 3 becomes 11, and 0
    // becomes 8.
    mInfo.blk8_bit = mdb_fbitbuf_tell_bit_pos(in) % 8 | cHasBitOffset;
    return SkipBytes(size - 1);
}

Status_t DetailStream_t::mdb_read_opening_dtm_offsets() {
    bool isPresent = false;
    UNT_TRY(IsPresent(PoiField_t::OpeningTimes, isPresent));
    if (!isPresent) {
        return Status_t::Ok;
    }
    std::uint32_t size = 0;
    UNT_TRY(mdb_fbitbuf_get_var_sz(in, size));
    // Only the place of the times is noted; their bytes are crossed to reach the next field. This
    // size does not count a first byte, unlike that of ReadBlock().
    mInfo.has_hours = true;
    mInfo.hours_pos = mdb_fbitbuf_tell_bit_pos(in) / 8;
    mInfo.hours_bit = mdb_fbitbuf_tell_bit_pos(in) % 8;
    return SkipBytes(size);
}

// Two bits tell how many bytes they take, less one.
Status_t DetailStream_t::mdb_read_pinfo_ext_flags() {
    // Starts as gcNone because 0 is a real value, meaning one byte. A stored 2 makes 8 * 3 = 24
    // bits, and 3 makes the full 32.
    std::uint32_t size = gcNone;
    UNT_TRY(ReadOptional(PoiField_t::ExtensionFlags, size, 2));
    return size != gcNone ? Fetch(mInfo.ext_flags, 8 * (size + 1)) : Status_t::Ok;
}

void DetailStream_t::PutFormattedPhone(const std::string& formatted) {
    PutSystemText(mInfo.phone_fmt_txt, Widened(formatted, mWa.code_page));
}

}  // namespace unt
