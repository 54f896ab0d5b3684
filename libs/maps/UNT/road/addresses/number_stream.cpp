// A stream is read lowest bit first. Its header:
//
//     basic  extended
//       2       2      how skips are signed
//       4       5      their width; basic: less 5
//       2       2      how the lengths of ranges are signed
//       4       5      their width; basic: less 2
//       1       1      1: the next field is the low part of the first number, 0: it is its width
//       4       5      that field; a basic width is stored less 5
//      ...     ...     the first number, or its high part
//
// Commands follow. Their first bits, in the order of reading:
//
//     1        a range
//     0 0      new parities
//     0 1 0    another width, for one range
//     0 1 1    nodes without numbers
#include "UNT/road/addresses/number_stream.h"

#include <algorithm>

#include "UNT/core/bits/bit_reader.h"
#include "UNT/core/subfile_fields.h"

namespace unt {
namespace {

constexpr unsigned cLeastSkipBits = 5, cLeastDeltaBits = 2, cLeastStartBits = 5;

// One call of mdb_get_nxt_anum_rng().
class Decoder_t {
public:
    Decoder_t(mdb_strm_state_type& stream, mdb_fbuf_type& in, bool isExtended)
        : mStream(stream), mIn(in), mIsExtended(isExtended) {}

    Status_t ReadHeader(unsigned numberBits);
    Status_t ReadNode();

private:
    Status_t Take(std::uint32_t& value, unsigned width) {
        return get_sbits(mStream, mIn, value, width);
    }
    Status_t Take(bool& flag);
    Status_t TakeIf(bool isThere, std::uint8_t& value, unsigned width);
    Status_t TakeDescriptor(unsigned leastBasicWidth, std::uint8_t& descriptor);
    // `value` stays when the field is left out.
    Status_t FieldUnless(bool isLeftOut, std::uint8_t descriptor, std::int32_t& value) {
        return isLeftOut ? Status_t::Ok : get_sw_field(mStream, mIn, descriptor, value);
    }
    unsigned WidthBits() const { return mIsExtended ? 5 : 4; }

    Status_t ReadRange();
    Status_t ReadOneSide(std::int32_t& skip);
    Status_t ReadBothSides(std::int32_t& skipA, std::int32_t& skipB);
    Status_t ChangeSchemes();
    Status_t ChangeWidth();
    Status_t SkipNodes();

    mdb_strm_state_type& mStream;
    mdb_fbuf_type& mIn;
    const bool mIsExtended;
    // ReadNode() sets these from the stream, and ChangeWidth() alters the copies alone. A changed
    // width is therefore forgotten when the call ends, and the next call is back at the
    // descriptors of the header.
    std::uint8_t mSkipFormat = 0, mDeltaFormat = 0;  // for this call
};

Status_t Decoder_t::Take(bool& flag) {
    std::uint32_t bit = 0;
    UNT_TRY(Take(bit, 1));
    flag = bit != 0;
    return Status_t::Ok;
}

Status_t Decoder_t::TakeIf(bool isThere, std::uint8_t& value, unsigned width) {
    std::uint32_t field = value;
    if (isThere) {
        UNT_TRY(Take(field, width));
    }
    value = field;
    return Status_t::Ok;
}

// Signs of 0 or 3 give a plain unsigned field. Where either sign is allowed, the field has one
// more bit than stored: a basic skip with a stored width of 3 gets 3 + 5 + 1 = 9 bits and the
// descriptor 0x89. The largest width, 31 + 1 = 32, still fits into the six low bits.
Status_t Decoder_t::TakeDescriptor(unsigned leastBasicWidth, std::uint8_t& descriptor) {
    constexpr std::uint32_t cAlwaysNegative = 1, cEitherSign = 2;
    std::uint32_t signs = 0, width = 0;
    UNT_TRY(Take(signs, 2));
    UNT_TRY(Take(width, WidthBits()));
    width += mIsExtended ? 0 : leastBasicWidth;
    descriptor = signs == cEitherSign       ? (width + 1) | number_field::gcTwosComplement
                 : signs == cAlwaysNegative ? width | number_field::gcNegative
                                            : width;
    return Status_t::Ok;
}

Status_t Decoder_t::ReadHeader(unsigned numberBits) {
    UNT_TRY(TakeDescriptor(cLeastSkipBits, mStream.skip_fmt));
    UNT_TRY(TakeDescriptor(cLeastDeltaBits, mStream.delta_fmt));
    bool hasFullWidth = false;
    UNT_TRY(Take(hasFullWidth));
    // A full first number has the width that the caller hands in. Its low bits stand where the
    // width would be and its high bits follow directly, so both are read as one field. That needs
    // at least as many bits as the width field has, hence the Failure for fewer.
    unsigned width = numberBits;
    if (!hasFullWidth) {
        UNT_TRY(Take(width, WidthBits()));
        width += mIsExtended ? 0 : cLeastStartBits;
    } else if (numberBits < WidthBits()) {
        return Status_t::Failure;
    }
    std::uint32_t start = 0;
    UNT_TRY(Take(start, width));
    mStream.cur_a = mStream.cur_b = static_cast<std::int32_t>(start);
    return Status_t::Ok;
}

// Obeys commands until a range or a skip settles the node; the others only change state and go
// round again. Zero bits that are left over at the end read as new parities of NoNumbers. After
// them no data is left, and the stream counts as ended.
Status_t Decoder_t::ReadNode() {
    mSkipFormat = mStream.skip_fmt;
    mDeltaFormat = mStream.delta_fmt;
    while (mStream.HasData()) {
        bool isRange = false, isOther = false, isSkip = false;
        UNT_TRY(Take(isRange));
        if (isRange) {
            return ReadRange();
        }
        UNT_TRY(Take(isOther));
        if (!isOther) {
            UNT_TRY(ChangeSchemes());
            continue;
        }
        UNT_TRY(Take(isSkip));
        if (isSkip) {
            return SkipNodes();
        }
        UNT_TRY(ChangeWidth());
    }
    mStream.ended = true;
    return Status_t::Ok;
}

// `cur` keeps the stored bound, which lies one beyond the range, so it must be set before the ends
// are trimmed. From 100, a skip of 1 and a delta of 10 give the bounds 101 and 111. For Odd the
// range is then 101 to 109, yet the next skip counts from 111.
void Advance(Parity_t scheme, std::int32_t skip, std::int32_t delta, std::int32_t& cur,
             std::int32_t& start, std::int32_t& end) {
    start = cur + skip;
    end = cur = start + delta;
    make_ends_inclusive(scheme, start, end);
}

Status_t Decoder_t::ReadRange() {
    mdb_strm_state_type& s = mStream;
    std::int32_t skipA = 0, skipB = 0;
    if (s.scheme_a == Parity_t::NoNumbers || s.scheme_b == Parity_t::NoNumbers) {
        UNT_TRY(ReadOneSide(skipA));
        skipB = skipA;
    } else {
        UNT_TRY(ReadBothSides(skipA, skipB));
    }
    Advance(s.scheme_a, skipA, s.delta_a, s.cur_a, s.start_a, s.end_a);
    Advance(s.scheme_b, skipB, s.delta_b, s.cur_b, s.start_b, s.end_b);
    s.rng_scheme_a = s.scheme_a;
    s.rng_scheme_b = s.scheme_b;
    return mIsExtended ? Take(s.node_done) : Status_t::Ok;
}

// The side without numbers runs along with the other.
Status_t Decoder_t::ReadOneSide(std::int32_t& skip) {
    mdb_strm_state_type& s = mStream;
    const bool followsB = s.scheme_a == Parity_t::NoNumbers;
    // Both sides leave with the same position and length, so a side that gets numbers again later
    // goes on from where the other one is.
    s.cur_a = s.cur_b = followsB ? s.cur_b : s.cur_a;
    std::int32_t delta = followsB ? s.delta_b : s.delta_a;
    bool hasNoSkip = false, keepsDelta = false;
    // Both flags stand before the two fields, so they must be known before either field is read. A
    // skip that is left out stays 0, a length stays that of the last range.
    UNT_TRY(Take(hasNoSkip));
    UNT_TRY(Take(keepsDelta));
    UNT_TRY(FieldUnless(hasNoSkip, mSkipFormat, skip));
    UNT_TRY(FieldUnless(keepsDelta, mDeltaFormat, delta));
    s.delta_a = s.delta_b = delta;
    return Status_t::Ok;
}

// The bits of B follow the fields of A, and the flags before them decide which of them are there.
// When the sides start alike, B has no skip bit and starts right at the shared number, while A may
// still skip.
Status_t Decoder_t::ReadBothSides(std::int32_t& skipA, std::int32_t& skipB) {
    mdb_strm_state_type& s = mStream;
    bool startsAlike = false;
    UNT_TRY(Take(startsAlike));
    if (startsAlike) {
        bool followsA = false;
        UNT_TRY(Take(followsA));
        s.cur_a = s.cur_b = followsA ? s.cur_a : s.cur_b;
    }
    bool deltaBFollowsA = false, hasNoSkipA = false, keepsDeltaA = false;
    UNT_TRY(Take(deltaBFollowsA));
    UNT_TRY(Take(hasNoSkipA));
    UNT_TRY(Take(keepsDeltaA));
    UNT_TRY(FieldUnless(hasNoSkipA, mSkipFormat, skipA));
    UNT_TRY(FieldUnless(keepsDeltaA, mDeltaFormat, s.delta_a));

    bool hasNoSkipB = true, isDeltaBKnown = true;
    if (!startsAlike) {
        UNT_TRY(Take(hasNoSkipB));
    }
    // When B follows A and A keeps its length, nothing is copied: B keeps its own last length,
    // which may differ from that of A.
    if (!deltaBFollowsA) {
        UNT_TRY(Take(isDeltaBKnown));
    } else if (!keepsDeltaA) {
        s.delta_b = s.delta_a;
    }
    UNT_TRY(FieldUnless(hasNoSkipB, mSkipFormat, skipB));
    return FieldUnless(isDeltaBKnown, mDeltaFormat, s.delta_b);
}

Status_t Decoder_t::ChangeSchemes() {
    // The low two bits are for A, the next two for B: 9 is Even for A and Odd for B. In the basic
    // form `follows` has no bits and reads as 0, so formats and mask stay.
    std::uint32_t schemes = 0, follows = 0;
    UNT_TRY(Take(schemes, 4));
    mStream.scheme_a = Parity_t(Bits(schemes, 0, 2));
    mStream.scheme_b = Parity_t(Bits(schemes, 2, 2));
    UNT_TRY(Take(follows, mIsExtended ? 3 : 0));
    UNT_TRY(TakeIf(Bit(follows, 0), mStream.fmt_a, 8));
    UNT_TRY(TakeIf(Bit(follows, 1), mStream.fmt_b, 8));
    return TakeIf(Bit(follows, 2), mStream.lbl_mask, mStream.lbl_width);
}

Status_t Decoder_t::ChangeWidth() {
    bool isOfDelta = false;
    UNT_TRY(Take(isOfDelta));
    return isOfDelta ? TakeDescriptor(cLeastDeltaBits, mDeltaFormat)
                     : TakeDescriptor(cLeastSkipBits, mSkipFormat);
}

// The node of this call is the first without numbers, so `further` counts only those after it: a
// stored 3 covers four nodes. The short form reaches 31, the long one 1023.
Status_t Decoder_t::SkipNodes() {
    bool isLong = false;
    std::uint32_t further = 0;
    UNT_TRY(Take(isLong));
    UNT_TRY(Take(further, isLong ? 10 : 5));
    mStream.skip_nodes = further;
    return Status_t::Ok;
}

Status_t Refill(mdb_strm_state_type& stream, const File_t& file) {
    const std::uint32_t size = std::min<std::uint32_t>(stream.data_left, 4);
    UNT_TRY(mdb_fread_number(file, stream.data_ofs, stream.bit_reservoir, size));
    stream.data_ofs += size;
    stream.data_left -= size;
    stream.bits_left = 8 * size;
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_get_nxt_anum_rng(const NetFields_t& net, mdb_strm_state_type& stream,
                              mdb_fbuf_type& in, bool extended) {
    stream.start_a = stream.start_b = stream.end_a = stream.end_b = 0;
    stream.rng_scheme_a = stream.rng_scheme_b = Parity_t::NoNumbers;
    stream.node_done = true;  // only an extended range can say otherwise
    Decoder_t decoder(stream, in, extended);
    // The flag is set first, so the header is read once at most. A stream without data is no
    // failure: its header reads as zeros, and ReadNode() then marks it as ended.
    if (!stream.begun) {
        stream.begun = true;
        UNT_TRY(decoder.ReadHeader(net.net_anum_bits));
    }
    // These nodes take no bits, so they are counted down even when the stream has been read to its
    // end.
    if (stream.skip_nodes > 0) {
        --stream.skip_nodes;
        return Status_t::Ok;
    }
    UNT_TRY(decoder.ReadNode());
    stream.node_done |= !stream.HasData();
    return Status_t::Ok;
}

Status_t get_sbits(mdb_strm_state_type& stream, mdb_fbuf_type& in, std::uint32_t& value,
                   unsigned width) {
    if (width > gcMaxFieldBits) {
        return Status_t::Failure;
    }
    value = 0;
    for (unsigned taken = 0; taken < width && stream.HasData();) {
        if (stream.bits_left == 0) {
            UNT_TRY(Refill(stream, in.file));
        }
        const unsigned count = std::min<unsigned>(width - taken, stream.bits_left);
        value |= Bits(stream.bit_reservoir, 0, count) << taken;
        // A full reservoir may go out in one piece, and shifting a 32-bit value by 32 is
        // undefined, hence the 64 bits.
        stream.bit_reservoir = std::uint64_t{stream.bit_reservoir} >> count;
        stream.bits_left -= count;
        taken += count;
    }
    return Status_t::Ok;
}

Status_t get_sw_field(mdb_strm_state_type& stream, mdb_fbuf_type& in, std::uint8_t descriptor,
                      std::int32_t& value) {
    const unsigned width = Bits(descriptor, 0, 6);
    std::uint32_t field = 0;
    UNT_TRY(get_sbits(stream, in, field, width));
    // The unsigned negation wraps, and the cast below makes it a negative number: 12 becomes -12.
    // In nine bits of two's complement, 508 becomes 508 - 512 = -4. A field without bits has no
    // sign to extend and gives 0.
    if ((descriptor & number_field::gcNegative) != 0) {
        field = -field;
    } else if ((descriptor & number_field::gcTwosComplement) != 0 && width != 0) {
        field = SignExtended(field, width);
    }
    value = static_cast<std::int32_t>(field);
    return Status_t::Ok;
}

void make_ends_inclusive(Parity_t scheme, std::int32_t& start, std::int32_t& end) {
    if (scheme == Parity_t::NoNumbers) {
        start = end = 0;
        return;
    }
    // The direction is taken before the end moves, since a range of one number has equal ends
    // afterwards. From 20 down to a stored 9 the end becomes 10. Even keeps 20 to 10, while Odd
    // moves both bounds inwards, to 19 and 11.
    const bool runsDown = end < start;
    if (end != start) {
        end += runsDown ? 1 : -1;
    }
    if (scheme != Parity_t::All) {
        const std::int32_t parity = scheme == Parity_t::Odd ? 1 : 0;
        std::int32_t& lower = runsDown ? end : start;
        std::int32_t& upper = runsDown ? start : end;
        lower += (lower ^ parity) & 1;
        upper -= (upper ^ parity) & 1;
    }
}

}  // namespace unt
