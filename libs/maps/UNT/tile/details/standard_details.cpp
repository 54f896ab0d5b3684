// A record begins with three bytes: the name's label, and in bit 23 whether a presence word
// follows. That has a bit for each field that the tile declares; without it all are there. The
// fields follow in the order of PoiField_t.
#include "UNT/tile/details/standard_details.h"

#include <algorithm>
#include <string>

#include "UNT/core/text/encoding.h"
#include "UNT/tile/details/address_line.h"
#include "UNT/tile/details/declared_fields.h"
#include "UNT/tile/labels.h"

namespace unt {
namespace {

using enum PoiField_t;

constexpr std::size_t cLabelSize = 3;
constexpr std::size_t cNumberSize = sizeof MDB_upinfo_tag_type::phone_txt;

// Goes through one record from front to back. No field has a stored place of its own: it is found
// only by having read those before it, so Read() is to be called once for each reader.
class RecordReader_t {
public:
    RecordReader_t(MDB_work_area_type& wa, FilePos_t pos, MDB_upinfo_tag_type& info,
                   std::uint32_t options)
        : mWa(wa), mIn{wa.lbl_file, pos}, mInfo(info), mOptions(options) {}

    Status_t Read() {
        UNT_TRY(ReadName());
        UNT_TRY(ReadAddressLine());
        // Takes() is asked even for fields that turn out to be absent, as each question moves on
        // to the next presence bit. Leaving one out would give all later fields the wrong bit.
        UNT_TRY(Takes(City) ? ReadIndex(mWa.city, mInfo.city_idx) : Status_t::Ok);
        UNT_TRY(Takes(PostalCode) ? ReadIndex(mWa.zip, mInfo.zip_idx) : Status_t::Ok);
        UNT_TRY(Takes(Phone) ? ReadPhone() : Status_t::Ok);
        UNT_TRY(Takes(Exit) ? ReadExit() : Status_t::Ok);
        UNT_TRY(Takes(Block6) ? ReadBlock6() : Status_t::Ok);
        UNT_TRY(Takes(Business) ? ReadBusiness() : Status_t::Ok);
        UNT_TRY(Takes(Block8) ? ReadBlock8() : Status_t::Ok);
        if (std::uint32_t flags = 0; Takes(SecondLabel)) {
            UNT_TRY(ReadLabel(mInfo.alt_lbl, flags));
        }
        // The width is rounded up to whole bytes: 9 bits take (9 + 7) / 8 = 2.
        return FetchIf(Takes(Brand), mIn, mInfo.brand_id, (BrandBits(mWa) + 7) / 8);
    }

private:
    // Whether the field is there. To be asked once for each, in their order.
    bool Takes(PoiField_t field) {
        // The right side runs only for a declared field, so one that the tile doesn't declare uses
        // up no bit. If just house number, street and phone are declared, the phone has bit 2.
        return Declares(mWa, field) && Bit(mPresence, mDeclaredSoFar++);
    }

    // `flags` are the two bits above it.
    Status_t ReadLabel(std::uint32_t& label, std::uint32_t& flags) {
        std::uint32_t stored = 0;
        UNT_TRY(mdb_fbuf_fetch(mIn, stored, cLabelSize));
        label = Bits(stored, 0, gcLabelBits);
        flags = stored >> gcLabelBits;
        return Status_t::Ok;
    }

    Status_t ReadIndex(const Table_t& table, std::uint32_t& index) {
        // The width follows from the size of the table, not from the record, and is 3 bytes at
        // most.
        return mdb_fbuf_fetch(mIn, index, std::min(BytesFor(table.cnt), 3u));
    }

    // The presence word has seven bits a byte, the lowest first; bit 7 marks its last byte.
    Status_t ReadName() {
        std::uint32_t flags = 0;
        UNT_TRY(ReadLabel(mInfo.name_lbl, flags));
        const bool hasPresenceWord = Bit(flags, 1);
        // Without the word, gcNone serves as one in which the fields' bits are set.
        mPresence = hasPresenceWord ? 0 : gcNone;
        std::uint8_t byte = 0;
        // The bytes 0x05 and 0x81 give 5 + 1 * 128 = 0x85, which sets bits 0, 2 and 7. As `byte`
        // starts at 0, at least one is read. After the fifth the weight has been shifted out to 0,
        // and further bytes add nothing.
        for (std::uint32_t weight = 1; hasPresenceWord && !Bit(byte, 7); weight <<= 7) {
            UNT_TRY(mdb_fbuf_fetch(mIn, byte));
            mPresence |= Bits(byte, 0, 7) * weight;
        }
        return Status_t::Ok;
    }

    Status_t ReadStreet(std::span<char> street) {
        std::uint32_t flags = 0;
        UNT_TRY(ReadLabel(mInfo.street_lbl, flags));
        // In this class the flag says that the value is no label. The two flag bits are then put
        // back above it, so that `street_lbl` has the stored value whole, and the street's text
        // stays empty.
        const bool isNoLabel = Bit(flags, 0) && mInfo.poi_class == PoiClass_t::Navigational;
        if (isNoLabel) {
            mInfo.street_lbl |= flags << gcLabelBits;
            return Status_t::Ok;
        }
        // Always raw, because the street is joined with the house number in the map's code page,
        // and the line is converted as a whole afterwards.
        return MDB_get_lbl_id_ex(mWa, mInfo.street_lbl, street, mOptions | lbl_option::gcRaw);
    }

    Status_t ReadAddressLine() {
        std::string number;
        std::array<char, gcLabelBufferSize> street{};
        UNT_TRY(Takes(HouseNumber) ? get_bcd_plus(mWa, mIn, cNumberSize, number) : Status_t::Ok);
        UNT_TRY(Takes(Street) ? ReadStreet(street) : Status_t::Ok);
        PutStandardAddress(SplitStandardHouseNumber(number), TextIn(street), mWa.code_page, mInfo);
        ConvertUnless(lbl_option::gcRaw | lbl_option::gcPhonetic, mInfo.street_txt);
        return Status_t::Ok;
    }

    Status_t ReadPhone() {
        std::string number;
        UNT_TRY(get_bcd_plus(mWa, mIn, cNumberSize, number));
        PutText(mInfo.phone_txt, number);
        // Unlike for the address line, gcPhonetic alone doesn't prevent the conversion here.
        ConvertUnless(lbl_option::gcRaw, mInfo.phone_txt);
        return Status_t::Ok;
    }

    void ConvertUnless(std::uint32_t anyOption, std::span<char> text) const {
        if ((mOptions & anyOption) == 0) {
            mdb_cnvt_str_to_sys_frmt(text, mWa.code_page);
        }
    }

    Status_t ReadExit() {
        std::uint32_t flags = 0;
        UNT_TRY(ReadLabel(mInfo.exit_lbl, flags));
        // Bit 0 is kept for the caller, while bit 1 tells whether an exit index follows that of
        // the highway.
        mInfo.exit_flag = Bit(flags, 0);
        UNT_TRY(ReadIndex(mWa.hwy, mInfo.exit_hwy));
        return Bit(flags, 1) ? ReadIndex(mWa.exit, mInfo.exit_idx) : Status_t::Ok;
    }

    // Each byte of its header has four more bits of the length, three more of the flags, and in
    // bit 7 whether it is the last.
    Status_t ReadBlock6() {
        constexpr std::uint32_t cHasTail = 1u << 2, cTailSize = 3;
        std::uint8_t byte = 0;
        // The bytes 0x14 and 0x92 give a length of 4 + 2 * 16 = 36 and the flags 1 + 1 * 8 = 9.
        // The second has bit 7 set and ends the loop.
        for (std::uint32_t ofLength = 1, ofFlags = 1; !Bit(byte, 7);
             ofLength <<= 4, ofFlags <<= 3) {
            UNT_TRY(mdb_fbuf_fetch(mIn, byte));
            mInfo.blk6_len |= Bits(byte, 0, 4) * ofLength;
            mInfo.blk6_flags |= Bits(byte, 4, 3) * ofFlags;
        }
        mInfo.blk6_pos = mIn.fbuf_pos;
        // The contents stay unread; only their place is kept, and the reader moves behind them to
        // the next field.
        mIn.fbuf_pos += mInfo.blk6_len;
        if ((mInfo.blk6_flags & cHasTail) == 0) {
            return Status_t::Ok;
        }
        // The tail is the last three bytes of the block: one of 10 bytes at 100 has it at 107. A
        // shorter block would have it begin before its own contents.
        return mInfo.blk6_len >= cTailSize ? mdb_fread_number(mIn.file, mIn.fbuf_pos - cTailSize,
                                                              mInfo.blk6_tail, cTailSize)
                                           : Status_t::Failure;
    }

    // Gives a reader of a block that has its size in front, and goes on behind it.
    Status_t CrossBlock(mdb_fbuf_type& block) {
        std::uint32_t size = 0;
        UNT_TRY(mdb_fbuf_get_var_fld_size(mIn, size));
        // The copy is made behind the size and before the jump. What is read from `block` doesn't
        // move `mIn`, so bytes of the block that are left over can't disturb the next field.
        block = mIn;
        mIn.fbuf_pos += size;
        return Status_t::Ok;
    }

    Status_t ReadBusiness() {
        mdb_fbuf_type block;
        UNT_TRY(CrossBlock(block));
        UNT_TRY(mdb_fbuf_fetch(block, mInfo.biz_flags));
        const std::uint8_t flags = mInfo.biz_flags;
        UNT_TRY(FetchIf(Bit(flags, 0), block, mInfo.biz_a, 3));
        UNT_TRY(FetchIf(Bit(flags, 1), block, mInfo.biz_b, 3));
        UNT_TRY(FetchIf(Bits(flags, 2, 2) != 0, block, mInfo.biz_d));
        UNT_TRY(FetchIf(Bits(flags, 4, 2) != 0, block, mInfo.biz_e));
        UNT_TRY(FetchIf(Bit(flags, 6), block, mInfo.biz_c));
        UNT_TRY(FetchIf(Bit(flags, 7), block, mInfo.photo_byte));
        // Taken right after the last of the optional values, since the list begins there. The list
        // itself isn't read.
        mInfo.photo_list_pos = mInfo.PhotoCount() > 0 ? block.fbuf_pos : 0;
        if (Bit(mInfo.photo_byte, 3)) {
            // The second list lies behind the photos' references: with 2 photos and a list at 500
            // it begins at 508. Without photos it begins at once.
            mInfo.list2_pos = block.fbuf_pos + mInfo.PhotoCount() * sizeof(std::uint32_t);
        }
        return Status_t::Ok;
    }

    Status_t ReadBlock8() {
        mdb_fbuf_type block;
        UNT_TRY(CrossBlock(block));
        UNT_TRY(mdb_fbuf_fetch(block, mInfo.blk8_byte));
        // `blk8_bit` keeps its 0, as the groups begin at a whole byte; the reader of entrances
        // takes that as a place in LBL.
        mInfo.blk8_pos = block.fbuf_pos;
        return Status_t::Ok;
    }

    MDB_work_area_type& mWa;
    mdb_fbuf_type mIn;
    MDB_upinfo_tag_type& mInfo;
    const std::uint32_t mOptions;
    std::uint32_t mPresence = 0;
    // Counts the declared fields asked for, whether present or not, and so is the number of the
    // next presence bit.
    unsigned mDeclaredSoFar = 0;
};

}  // namespace

Status_t ReadStandardDetails(MDB_work_area_type& wa, MDB_upinfo_tag_type& info,
                             std::uint32_t options) {
    FilePos_t pos = 0;
    UNT_TRY(
        PlaceInSection(wa.poi_props.ofs, wa.poi_props.sz, info.pinfo_ref, wa.poi_ofs_shift, pos));
    return RecordReader_t(wa, pos, info, options).Read();
}

}  // namespace unt
