// Each getter takes the fields in the order in which they are stored.
#include "UNT/index/file/records.h"

#include <algorithm>
#include <utility>

#include "UNT/index/record_reader.h"

namespace unt {
namespace {

using Index_t = MDB_mdr_work_area_type;

// Turns the stored records of the index into structs. Fields_t is a bit reader set on one record,
// which adds the widths that hold for the whole index and the flags of the record's table; a
// getter takes field after field from it into a local record and hands that over at the end. Since
// a field has no position of its own, a wrong width or a skipped field shifts what follows it. On
// top of the plain getters lie those that read on: from a spelling to its base name, along a chain
// of features, and from a feature to its group. The work area is only read, and its derived widths
// must be set before.
constexpr unsigned cTileLabelSize = 3;

// A record of the index, with the fields that many tables share.
class Fields_t : public RecordReader_t {
public:
    // Index and table are kept by reference, so a reader must not outlive them. Record numbers
    // count from 1.
    Fields_t(const Index_t& index, const Table_t& table, std::uint32_t number)
        : RecordReader_t(index.mdr_file, table, number), mIndex(index), mTable(table) {}

    bool Has(std::uint32_t flag) const { return HasFlag(mTable, flag); }
    // A width that the flags hold.
    unsigned Width(unsigned firstBit, unsigned bits) const {
        // With flags 0x8000, the three bits from bit 14 on give 2.
        return Bits(mTable.flags, firstBit, bits);
    }

    std::uint32_t Map() { return Take(mIndex.map_rnum_sz); }
    // A missing label is gcNone and not 0, so that it can be told from a label at offset 0.
    std::uint32_t Label(bool isThere = true) { return TakeIf(isThere, mIndex.lbl_ofs_sz, gcNone); }
    // The width follows from the size of the table referred to, so `count` has to be the very
    // count that the stored width was made for.
    std::uint32_t Reference(std::uint32_t count, bool isThere = true) {
        return TakeIf(isThere, mdb_mdr_get_rnum_fld_sz(count));
    }

    // One byte, low bits first: 0xC5 is name code 5 with both marks set. Without the byte the form
    // keeps its defaults, and the record counts as a base name.
    void NameForm(NameForm_t& form, bool isThere = true) {
        if (isThere) {
            form.name_code = TakeBits(6);
            form.name_flag = TakeBits(1);
            form.is_base = TakeBits(1);
        }
    }

    // The only format of an index costs no bytes.
    std::uint32_t AddressFormat(bool isThere) {
        const std::uint32_t count = isThere ? mIndex.addr_formats.cnt : 0;
        // No formats, or no such field, gives 0 and so no record; a single format gives 1, which
        // is its record number. Only from two on is a number stored.
        return count < 2 ? count : Reference(count);
    }

    // Of more than four bytes the first four count.
    std::uint32_t Content(unsigned bytes) {
        const unsigned kept = std::min(bytes, 4u);
        const std::uint32_t content = Take(kept);
        Skip(bytes - kept);
        return content;
    }

private:
    const Index_t& mIndex;
    const Table_t& mTable;
};

// The layout comes from the caller because street and lloc tables keep the same facts at different
// flag bits.
Status_t GetFullStreet(const Index_t& index, const Table_t& table, StreetLayout_t layout,
                       MDB_mdr_ustreet_type& street, std::uint32_t number) {
    Fields_t in(index, table, number);
    MDB_mdr_ustreet_type read;
    read.map_rnum = in.Map();
    read.lbl_ref = in.Take(cTileLabelSize);
    read.mdr_lbl = in.Label(layout.has_label);
    read.pfx_len = in.TakeIf(layout.has_prefix_length, 1);
    // One number holds three fields. With 6 prefix bits, 0x183 gives the flag 1, then 1 for
    // `ext_lo` and 3 for `ext_hi`.
    const std::uint32_t codes = in.Take(layout.code_bytes);
    read.ext_flag = Bit(codes, 0);
    read.ext_lo = Bits(codes, 1, layout.prefix_bits);
    // Two shifts instead of one by the sum: `prefix_bits` can be 31, and a shift by 32 is
    // undefined for a 32-bit number.
    read.ext_hi = codes >> 1 >> layout.prefix_bits;
    return in.Deliver(read, street);
}

// Up to two flags, which the table announces at `flagsBit` and the bit above, and then a number.
Status_t GetReferringStreet(const Index_t& index, const Table_t& table, unsigned flagsBit,
                            MDB_mdr_ustreet_type& street, std::uint32_t number) {
    Fields_t in(index, table, number);
    MDB_mdr_ustreet_type read;
    read.packed_val = in.Take(table.rec_sz);
    // Only an announced flag takes up a bit of the number, but it lands at its fixed place in
    // `packed_flags`. If just the second is announced, 0x0B gives `packed_flags` 2 and the value
    // 5.
    for (const unsigned flag : {0, 1}) {
        if (Bit(table.flags, flagsBit + flag)) {
            read.packed_flags |= (read.packed_val & 1) << flag;
            read.packed_val >>= 1;
        }
    }
    return in.Deliver(read, street);
}

// In a spelling that is no base name, the field of the streets holds the base's number.
void TakeSpellingStart(Fields_t& in, Spelling_t& read, const Table_t& alphas, const Table_t& llocs,
                       std::uint32_t baseCount, const Table_t& cityList) {
    read.alpha_rnum = in.Reference(alphas.cnt);
    read.mdr_lbl = in.Label(in.Has(spelling_flag::gcLabel));
    // The field has to hold either a street's number or a base spelling's, so the larger table
    // sets its width. Which of the two it is shows only later, in TakeSpellingForm.
    read.lloc_rnum =
        in.Reference(std::max(llocs.cnt, baseCount), in.Has(spelling_flag::gcStreetList));
    read.city_tbl_rnum = in.TakeIf(in.Has(spelling_flag::gcCityList), cityList.rec_sz);
}

void TakeSpellingForm(Fields_t& in, Spelling_t& read, bool isThere) {
    in.NameForm(read, isThere);
    // `base_spl` is still 0 here, so the swap also clears `lloc_rnum`, and the base's number
    // cannot be taken for a street's. A table without name forms never gets here, as `is_base` is
    // then true by default.
    if (!read.is_base) {
        std::swap(read.base_spl, read.lloc_rnum);
    }
}

// A size in bytes, from 0 to 7. With 0 the records have no such field, and HasContent answers
// without reading one.
unsigned CountryContentSize(const Index_t& index) {
    return Bits(index.cntry_spl.flags, 10, 3);
}
unsigned StateContentSize(const Index_t& index) {
    return Bits(index.state_spl.flags, 9, 3);
}

template <typename Spelling>
using GetSpelling_t = Status_t (*)(const Index_t&, Spelling&, std::uint32_t);

template <typename Spelling>
Status_t GetBase(const Index_t& index, GetSpelling_t<Spelling> get, Spelling& spelling,
                 std::uint32_t number) {
    UNT_TRY(get(index, spelling, number));
    // One step only: the record read second is taken as the base, whatever its own `base_spl`
    // says. The number is passed by value, so it survives while `spelling` is overwritten.
    return spelling.base_spl != 0 ? get(index, spelling, spelling.base_spl) : Status_t::Ok;
}

// The values are the bit positions in Spelling_t::content, so the order matters.
enum class Content_t { Cities, PostalCodes };

template <typename Spelling>
Status_t HasContent(const Index_t& index, GetSpelling_t<Spelling> getBase, unsigned contentSize,
                    std::uint32_t number, Content_t content, bool& has) {
    Spelling base;
    // The base is asked and not the spelling itself, since the lists belong to the base name. If
    // nothing is read or the read fails, `base` is empty and the answer is false.
    const Status_t status = contentSize != 0 ? getBase(index, base, number) : Status_t::Ok;
    has = Bit(base.content, static_cast<unsigned>(content));
    return status;
}

// An entry is one number that fills the whole record.
Status_t GetListEntry(const Index_t& index, const Table_t& list, std::uint32_t number,
                      std::uint32_t& entry) {
    Fields_t in(index, list, number);
    entry = in.Take(list.rec_sz);
    return in.Status();
}

// Here `rec_sz` counts bits, unlike in GetListEntry, and entries do not start at byte borders.
Status_t GetPackedListEntry(const Index_t& index, const Table_t& list, std::uint32_t number,
                            std::uint32_t& entry) {
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, list, number);
    entry = in.TakeBits(list.rec_sz);
    return in.Status();
}

// From 2 to 5 bytes. At 5 a container no longer fits in 32 bits, and ContainerCityBit gives 0.
unsigned ContainerSize(const Index_t& index) {
    return Bits(index.features.flags, 2, 2) + 2;
}

// The top bit says that the label lies in RGN. It comes to bit 31 whatever the width.
std::uint32_t TakeFeatureLabel(RecordReader_t& in, unsigned size) {
    // In three bytes the mark is bit 23, so 0x800005 becomes 0x80000005; in four bytes it is at
    // bit 31 already.
    const std::uint32_t reference = in.TakeBits(8 * size - 1);
    return reference | in.TakeBits(1) << 31;
}

Status_t GetFeatureRecord(const Index_t& index, MDB_mdr_ufeat_type& feature, std::uint32_t number) {
    using namespace feature_flag;
    Fields_t in(index, index.features, number);
    const unsigned labelSize = in.Has(gcWideLabel) ? 4 : 3;
    MDB_mdr_ufeat_type read;
    read.map_rnum = in.Map();
    if (in.Has(gcWideKey)) {
        read.feat_key = FeatureRefOfWideKey(in.Take(4));
    } else {
        // This byte is taken in a statement of its own because it is stored first. As two
        // arguments of one call, the reads could happen in either order.
        const std::uint32_t indexInRegion = in.Take(1);
        read.feat_key = FeatureRef(in.Take(2), indexInRegion);
    }
    read.lbl_ref = TakeFeatureLabel(in, labelSize);
    read.feat_val = in.TakeIf(in.Has(gcContainer), ContainerSize(index));
    read.mdr_lbl = in.Label(in.Has(gcLabel));
    in.NameForm(read, in.Has(gcNameForm));
    // The width may be 0; the reference is then 0 too, which ends the chain in
    // MDB_mdr_get_feat_ex.
    read.next_feat = in.Take(in.Width(14, 3));
    read.feat_val2 = in.Take(in.Width(17, 3));

    // With the bit below its top one, the reference leads to a record with the label and its form.
    const unsigned extensionBit = 8 * labelSize - 2;
    // The status is checked first, as a failed read says nothing about the label. For labels of
    // three bytes the test is on bit 22, and the 22 bits below it are the number of the extension
    // record; for four bytes it is bit 30.
    if (in.Status() == Status_t::Ok && in.Has(gcExtension) && Bit(read.lbl_ref, extensionBit)) {
        Fields_t extension(index, index.feat_ext, Bits(read.lbl_ref, 0, extensionBit));
        read.lbl_ref = TakeFeatureLabel(extension, labelSize);
        extension.NameForm(read);
        // The extension replaced only the label and the name form; the other fields are from the
        // first record. Its reader delivers, so a failure to read the extension fails the whole
        // feature.
        return extension.Deliver(read, feature);
    }
    return in.Deliver(read, feature);
}

// One byte of type, and the rest of the record is the value. For group records that rest follows
// from the record size set in DeriveWidths.
Status_t GetTypeAndValue(const Index_t& index, const Table_t& table, mdr_feat_grp_rec_type& record,
                         std::uint32_t number) {
    Fields_t in(index, table, number);
    mdr_feat_grp_rec_type read;
    read.grp_type = in.Take(1);
    read.grp_val = in.Take(table.rec_sz - 1);
    return in.Deliver(read, record);
}

}  // namespace

Status_t MDB_mdr_map_rnum_to_id(const Index_t& index, std::uint32_t number, std::uint32_t& id) {
    Fields_t in(index, index.maps, number);
    id = in.Take(sizeof id);
    return in.Status();
}

Status_t MDB_mdr_map_id_to_rnum(const Index_t& index, std::uint32_t id, std::uint32_t& number) {
    // Set before the search, so that a read that fails midway also leaves gcNone.
    number = gcNone;
    // Reads the id of one map per call and tells FindRun on which side to go on, so the table has
    // to be sorted by id.
    const auto compare = [&](std::uint32_t map, int& order) {
        std::uint32_t stored = 0;
        UNT_TRY(MDB_mdr_map_rnum_to_id(index, map, stored));
        order = OrderOf(id, stored);
        return Status_t::Ok;
    };
    RecordRun_t found;
    UNT_TRY(FindRun(RecordRun_t::Of(index.maps), compare, found));
    number = found.IsEmpty() ? gcNone : found.first;
    return found.IsEmpty() ? Status_t::NotFound : Status_t::Ok;
}

Status_t MDB_mdr_get_city(const Index_t& index, MDB_mdr_ucity_type& city, std::uint32_t number) {
    using namespace city_flag;
    Fields_t in(index, index.cities, number);
    MDB_mdr_ucity_type read;
    read.map_rnum = in.Map();
    const unsigned flagBits = in.Has(gcNdxFlag) ? 1 : 0;
    // The flag is the top bit of the index field and not a field beside it. With two bytes, 0x8003
    // is index 3 with the flag set; without the flag bit, all 16 bits are the index.
    read.city_ndx = in.TakeBits(8 * (in.Width(0, 2) + 1) - flagBits);
    read.ndx_flag = in.TakeBits(flagBits);
    read.lbl_ref = in.Take(cTileLabelSize);
    read.region = in.TakeIf(in.Has(gcRegion), 2);
    read.mdr_lbl = in.Label(in.Has(gcLabel));
    // As with spellings, this number is either a street or, in a record that is no base name, a
    // city, so the larger table sets the width. The other form is a byte offset, whose width
    // follows from the size of the table instead.
    if (in.Has(gcStreetList)) {
        read.city_rnum = in.Reference(std::max(index.cities.cnt, index.city_lloc.cnt));
    } else {
        read.lloc_ofs = in.Reference(index.city_lloc.sz, in.Has(gcStreetBlock));
    }
    // The choice affects the width as well as the meaning: the number is as wide as the table it
    // points into requires.
    const Table_t& spellings = index.state_spl.cnt != 0 ? index.state_spl : index.cntry_spl;
    read.spl_rnum = in.Reference(spellings.cnt, in.Has(gcSpelling));
    in.NameForm(read, in.Has(gcNameForm));
    read.addr_frmt = in.AddressFormat(in.Has(gcAddressFormat));

    // In a record that is no base name, the field of the streets holds the base's number.
    read.base_city = read.is_base           ? number
                     : in.Has(gcStreetList) ? std::exchange(read.city_rnum, 0)
                                            : read.lloc_ofs;
    return in.Deliver(read, city);
}

Status_t MDB_mdr_get_pcode(const Index_t& index, MDB_mdr_upcode_type& code, std::uint32_t number) {
    constexpr std::uint32_t cHasLabel = 0x4;
    Fields_t in(index, index.pcodes, number);
    MDB_mdr_upcode_type read;
    read.map_rnum = in.Map();
    // The two flag bits hold the size less one: 1 stands for two bytes.
    read.pcode_ndx = in.Take(in.Width(0, 2) + 1);
    read.mdr_lbl = in.Label(in.Has(cHasLabel));
    return in.Deliver(read, code);
}

// What the sub-entries of one record of a map's finder share stands in a block record.
Status_t MDB_mdr_get_pcode_fndr(const Index_t& index, MDB_mdr_upcode_fndr_type& finder,
                                std::uint32_t number) {
    constexpr std::uint32_t cHasLabel = 0x1;
    constexpr std::uint32_t cHasFlag = 0x2;
    const Table_t& blocks = index.pcode_fndr_blks;
    // Cleared at once because the return after the first reader does not pass through Deliver.
    finder = {};
    MDB_mdr_upcode_fndr_type read;
    RecordReader_t in = RecordReader_t::Packed(index.mdr_file, index.pcode_fndrs, number);
    const std::uint32_t blockIndex = in.TakeBits(mdb_mdr_get_offset_bit_sz(blocks.cnt));
    read.sub_val = in.Take(1);
    read.mdr_lbl = in.TakeIf(HasFlag(index.pcode_fndrs, cHasLabel), index.lbl_ofs_sz, gcNone);
    read.fndr_flag = in.TakeBits(HasFlag(index.pcode_fndrs, cHasFlag) ? 1 : 0);
    // The block's number must be known to be good before it is used to place the second reader.
    UNT_TRY(in.Status());

    const Table_t& spellings = FindersLieInCountries(index) ? index.cntry_spl : index.state_spl;
    // The stored index counts from 0, but records count from 1.
    RecordReader_t block = RecordReader_t::Packed(index.mdr_file, blocks, blockIndex + 1);
    read.map_rnum = block.TakeBits(RecordNumberBits(index.maps.cnt));
    // Five bits hold the width less one, so 1 to 32 bits are possible.
    read.fndr_id = block.TakeBits(Bits(blocks.flags, 0, 5) + 1);
    // Wide enough for the count itself, as numbers run from 1 and 0 is left for none: 8 spellings
    // need 4 bits.
    read.spl_rnum = block.TakeBits(std::bit_width(spellings.cnt));
    return block.Deliver(read, finder);
}

Status_t MDB_mdr_get_street(const Index_t& index, MDB_mdr_ustreet_type& street,
                            std::uint32_t number) {
    return GetFullStreet(index, index.streets, StreetLayout(index.streets.flags), street, number);
}

Status_t MDB_mdr_get_city_lloc(const Index_t& index, MDB_mdr_ustreet_type& street,
                               std::uint32_t number) {
    using namespace lloc_flag;
    const Table_t& table = index.city_lloc;
    // City blocks have no records to number, so the request fails unless the table refers to
    // streets. Blocks are read through MDB_mdr_get_bit_pckd_city_lloc_sc_ndx.
    if (HasCityBlocks(index) && !HasFlag(table, gcCityToStreets)) {
        street = {};
        return Status_t::Failure;
    }
    // Either flag makes the records mere references. Their two extra flags are announced at bits
    // 15 and 16, for states and countries one bit higher.
    return HasFlag(table, gcCityToStreets | gcCityToRegion)
               ? GetReferringStreet(index, table, 15, street, number)
               : GetFullStreet(index, table, LlocLayout(table.flags), street, number);
}

Status_t MDB_mdr_get_cntrystate_lloc(const Index_t& index, const Table_t& table,
                                     MDB_mdr_ustreet_type& street, std::uint32_t number) {
    return HasFlag(table, lloc_flag::gcRegionToStreets)
               ? GetReferringStreet(index, table, 16, street, number)
               : GetFullStreet(index, table, LlocLayout(table.flags), street, number);
}

Status_t MDB_mdr_get_bit_pckd_city_lloc_sc_ndx(const Index_t& index, std::uint32_t& value,
                                               std::uint32_t blockOffset, unsigned width,
                                               std::uint32_t entry) {
    value = 0;
    // The offset counts bytes from the start of `city_lloc`: offset 10, width 5 and entry 3 give
    // bit 95. Both products are taken in 64 bits, since either could overflow 32.
    const std::uint64_t firstBit = std::uint64_t{8} * blockOffset + std::uint64_t{entry} * width;
    // Tests the end of the entry and not its start, so one that runs past the table is refused
    // before anything is read.
    if (!HasCityBlocks(index) || firstBit + width > std::uint64_t{8} * index.city_lloc.sz) {
        return Status_t::Failure;
    }
    RecordReader_t in(index.mdr_file, index.city_lloc.ofs, firstBit, width);
    value = in.TakeBits(width);
    return in.Status();
}

// No field here depends on flags; the label is always stored, in the index's own label width.
Status_t MDB_mdr_get_country(const Index_t& index, MDB_mdr_ucountry_type& country,
                             std::uint32_t number) {
    Fields_t in(index, index.countries, number);
    MDB_mdr_ucountry_type read;
    read.map_rnum = in.Map();
    read.cntry_id = in.Take(2);
    read.mdr_lbl = in.Label();
    return in.Deliver(read, country);
}

Status_t MDB_mdr_get_state(const Index_t& index, MDB_mdr_ustate_type& state, std::uint32_t number) {
    Fields_t in(index, index.states, number);
    MDB_mdr_ustate_type read;
    read.map_rnum = in.Map();
    read.state_id = in.Take(2);
    read.cntry_id = in.Take(2);
    read.mdr_lbl = in.Label();
    return in.Deliver(read, state);
}

// Unlike MDB_mdr_get_country, this takes a label of the map, with its fixed three bytes.
Status_t MDB_mdr_get_cntry_alpha(const Index_t& index, MDB_mdr_ucntry_alpha_type& country,
                                 std::uint32_t number) {
    Fields_t in(index, index.cntry_alpha, number);
    MDB_mdr_ucntry_alpha_type read;
    read.map_rnum = in.Map();
    read.cntry_id = in.Take(2);
    read.lbl_ref = in.Take(cTileLabelSize);
    return in.Deliver(read, country);
}

Status_t MDB_mdr_get_state_alpha(const Index_t& index, MDB_mdr_ustate_alpha_type& state,
                                 std::uint32_t number) {
    Fields_t in(index, index.state_alpha, number);
    MDB_mdr_ustate_alpha_type read;
    read.map_rnum = in.Map();
    read.state_id = in.Take(2);
    read.cntry_id = in.Take(2);
    read.lbl_ref = in.Take(cTileLabelSize);
    return in.Deliver(read, state);
}

Status_t MDB_mdr_get_cntry_alpha_spl(const Index_t& index, MDB_mdr_ucntry_alpha_spl_type& country,
                                     std::uint32_t number) {
    using namespace country_flag;
    Fields_t in(index, index.cntry_spl, number);
    MDB_mdr_ucntry_alpha_spl_type read;
    // Without name forms no record can name a base, so the number of spellings must not widen the
    // field.
    TakeSpellingStart(in, read, index.cntry_alpha, index.cntry_lloc,
                      in.Has(gcNameForm) ? index.cntry_spl.cnt : 0, index.cntry_cities);
    read.state_tbl_rnum = in.TakeIf(in.Has(gcStateList), index.cntry_states.rec_sz);
    // The size is held in two flag bits, so the value has 0 to 3 bytes; state spellings keep it
    // one bit lower.
    read.spl_val = in.Take(in.Width(4, 2));
    read.spl_u16 = in.TakeIf(in.Has(gcAcceleratorFormat), 2);
    TakeSpellingForm(in, read, in.Has(gcNameForm));
    read.pcode_fndr_rnum = in.Reference(index.pcode_fndrs.cnt, in.Has(gcFinderList));
    // As wide as a street reference of a country, since it stands in for one.
    read.zone_rnum = in.Reference(index.cntry_lloc.cnt, in.Has(gcZone));
    read.content = in.Content(CountryContentSize(index));
    return in.Deliver(read, country);
}

Status_t MDB_mdr_get_state_alpha_spl(const Index_t& index, MDB_mdr_ustate_alpha_spl_type& state,
                                     std::uint32_t number) {
    using namespace state_flag;
    Fields_t in(index, index.state_spl, number);
    MDB_mdr_ustate_alpha_spl_type read;
    TakeSpellingStart(in, read, index.state_alpha, index.state_lloc,
                      in.Has(gcNameForm) ? index.state_spl.cnt : 0, index.state_cities);
    read.spl_val = in.Take(in.Width(3, 2));
    read.spl_u16 = in.TakeIf(in.Has(gcAcceleratorFormat), 2);
    TakeSpellingForm(in, read, in.Has(gcNameForm));
    read.pcode_fndr_rnum = in.Reference(index.pcode_fndrs.cnt, in.Has(gcFinderList));
    read.addr_frmt = in.AddressFormat(in.Has(gcAddressFormat));
    read.content = in.Content(StateContentSize(index));
    return in.Deliver(read, state);
}

Status_t mdb_mdr_get_base_cntry(const Index_t& index, MDB_mdr_ucntry_alpha_spl_type& country,
                                std::uint32_t number) {
    return GetBase(index, MDB_mdr_get_cntry_alpha_spl, country, number);
}

Status_t mdb_mdr_get_base_state(const Index_t& index, MDB_mdr_ustate_alpha_spl_type& state,
                                std::uint32_t number) {
    return GetBase(index, MDB_mdr_get_state_alpha_spl, state, number);
}

Status_t MDB_mdr_cntry_has_city(const Index_t& index, std::uint32_t number, bool& has) {
    return HasContent(index, mdb_mdr_get_base_cntry, CountryContentSize(index), number,
                      Content_t::Cities, has);
}

Status_t MDB_mdr_cntry_has_pcode(const Index_t& index, std::uint32_t number, bool& has) {
    return HasContent(index, mdb_mdr_get_base_cntry, CountryContentSize(index), number,
                      Content_t::PostalCodes, has);
}

Status_t MDB_mdr_state_has_city(const Index_t& index, std::uint32_t number, bool& has) {
    return HasContent(index, mdb_mdr_get_base_state, StateContentSize(index), number,
                      Content_t::Cities, has);
}

Status_t MDB_mdr_state_has_pcode(const Index_t& index, std::uint32_t number, bool& has) {
    return HasContent(index, mdb_mdr_get_base_state, StateContentSize(index), number,
                      Content_t::PostalCodes, has);
}

Status_t MDB_mdr_get_cntry_city_id(const Index_t& index, std::uint32_t number,
                                   std::uint32_t& city) {
    return GetListEntry(index, index.cntry_cities, number, city);
}

Status_t MDB_mdr_get_cntry_state_id(const Index_t& index, std::uint32_t number,
                                    std::uint32_t& state) {
    return GetListEntry(index, index.cntry_states, number, state);
}

Status_t MDB_mdr_get_state_city_id(const Index_t& index, std::uint32_t number,
                                   std::uint32_t& city) {
    return GetListEntry(index, index.state_cities, number, city);
}

Status_t MDB_mdr_get_cntry_pcode_fndr_id(const Index_t& index, std::uint32_t number,
                                         std::uint32_t& finder) {
    return GetPackedListEntry(index, index.cntry_fndrs, number, finder);
}

Status_t MDB_mdr_get_state_pcode_fndr_id(const Index_t& index, std::uint32_t number,
                                         std::uint32_t& finder) {
    return GetPackedListEntry(index, index.state_fndrs, number, finder);
}

Status_t MDB_mdr_get_cntry_zone(const Index_t& index, std::uint32_t number,
                                mdr_cntry_zone_type& zone) {
    zone = {};
    // Checked before reading so that a missing record is NotFound; the reader would report it as a
    // Failure.
    if (!RecordRun_t::Of(index.cntry_zones).Contains(number)) {
        return Status_t::NotFound;
    }
    Fields_t in(index, index.cntry_zones, number);
    mdr_cntry_zone_type read;
    read.zone_spl = in.Reference(index.cntry_spl.cnt, Bit(index.cntry_zones.flags, 0));
    read.member_spl = in.Reference(index.cntry_spl.cnt, Bit(index.cntry_zones.flags, 1));
    return in.Deliver(read, zone);
}

Status_t MDB_mdr_get_addr_frmt_info(const Index_t& index, std::uint32_t number,
                                    std::uint64_t& format) {
    format = 0;
    if (!RecordRun_t::Of(index.addr_formats).Contains(number)) {
        return Status_t::NotFound;
    }
    Fields_t in(index, index.addr_formats, number);
    // Each half has a flag of its own. With only the second one, the four stored bytes become the
    // upper half. The halves are 64 bits wide already, as a 32-bit number must not be shifted by
    // 32.
    const std::uint64_t low = in.TakeIf(Bit(index.addr_formats.flags, 0), 4);
    const std::uint64_t high = in.TakeIf(Bit(index.addr_formats.flags, 1), 4);
    return in.Deliver(high << 32 | low, format);
}

Status_t MDB_mdr_get_feat_ex(const Index_t& index, MDB_mdr_ufeat_type& feature,
                             std::uint32_t number, bool followNext) {
    // A ring comes back to a record that was noted, which is done at doubling distances.
    std::uint32_t noted = number;
    // The distance between notes doubles, so a ring is found without a list of visited records,
    // even if the chain enters it late. With 5, 6, 7 and back to 5, records 6, 7 and 6 are noted
    // at steps 1, 2 and 4, and step 7 meets 6 again. A record that leads to itself fails at step
    // 1.
    for (std::uint32_t steps = 1;; ++steps) {
        UNT_TRY(GetFeatureRecord(index, feature, number));
        number = feature.next_feat;
        // Without following, the first record is returned as it is, with its reference still in
        // `next_feat`.
        if (!followNext || number == 0) {
            return Status_t::Ok;
        }
        if (number == noted) {
            // By now `feature` holds a record of the ring, which must not pass for a result.
            feature = {};
            return Status_t::Failure;
        }
        noted = std::has_single_bit(steps) ? number : noted;
    }
}

std::uint32_t ContainerCityBit(const Index_t& index) {
    // Two bytes give 0x8000.
    return TopBitOf(ContainerSize(index));
}

Status_t MDB_mdr_get_feat_hdr_rec(const Index_t& index, mdr_feat_grp_rec_type& header,
                                  std::uint32_t number) {
    return GetTypeAndValue(index, index.feat_hdrs, header, number);
}

// The value still has its mark in the top bit, which has to be masked off before it is used as a
// feature's number.
Status_t MDB_mdr_get_feat_grp_rec(const Index_t& index, mdr_feat_grp_rec_type& record,
                                  std::uint32_t number) {
    return GetTypeAndValue(index, index.feat_grps, record, number);
}

Status_t FindFeatureGroup(const Index_t& index, std::uint32_t header, RecordRun_t& records) {
    // A header record stores only where its group starts. The end has to come from a neighbouring
    // start or, for the last group, from the count of group records. Start 0 is no record and
    // fails.
    const auto startOf = [&](std::uint32_t number, std::uint32_t& start) {
        mdr_feat_grp_rec_type record;
        UNT_TRY(MDB_mdr_get_feat_hdr_rec(index, record, number));
        start = record.grp_val;
        return start != 0 ? Status_t::Ok : Status_t::Failure;
    };
    return FindSlice(index.feat_hdrs, header, startOf, index.feat_grps.cnt, records);
}

Status_t MDB_mdr_get_grp_stype_for_feat_id(const Index_t& index, std::uint32_t feature,
                                           std::uint8_t& kind, std::uint8_t& subtype,
                                           std::uint32_t& groupRecord) {
    if (!RecordRun_t::Of(index.features).Contains(feature)) {
        return Status_t::Failure;
    }
    mdr_feat_grp_rec_type record;
    const auto compare = [&](std::uint32_t number, int& order) {
        UNT_TRY(MDB_mdr_get_feat_grp_rec(index, record, number));
        // The mark has to go before the comparison, or a marked feature would seem larger than the
        // ones after it. With a record size of 3 the mark is 0x8000, so 0x8005 compares as 5.
        order = OrderOf(feature, record.grp_val & ~TopBitOf(index.feat_grps.rec_sz - 1));
        return Status_t::Ok;
    };
    // Groups are sorted by feature only within themselves, so they are searched one by one, and
    // the first that has the feature wins.
    for (std::uint32_t header = 1; header <= index.feat_hdrs.cnt; ++header) {
        RecordRun_t group;
        RecordRun_t found;
        UNT_TRY(FindFeatureGroup(index, header, group));
        UNT_TRY(FindRun(group, compare, found));
        if (!found.IsEmpty()) {
            groupRecord = found.first;
            // The search leaves in `record` whichever record it compared last, so the found one is
            // read again. The subtype must be copied before the same variable takes the header
            // record.
            UNT_TRY(MDB_mdr_get_feat_grp_rec(index, record, groupRecord));
            subtype = record.grp_type;
            UNT_TRY(MDB_mdr_get_feat_hdr_rec(index, record, header));
            kind = record.grp_type;
            return Status_t::Ok;
        }
    }
    return Status_t::NotFound;
}

}  // namespace unt
