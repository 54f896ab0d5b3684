#pragma once

#include <cstdint>

#include "UNT/core/feature_ref.h"
#include "UNT/index/file/work_area.h"

// The records of the index, one getter for each table. A table's flags say which fields its records
// have. A record that does not exist is a Failure, and every failure leaves an empty record.
//
// `map_rnum` is a record of the table of maps, `mdr_lbl` a label of the index, and `lbl_ref` one of
// that map, in its low 22 bits.
namespace unt {

constexpr bool HasFlag(const Table_t& table, std::uint32_t anyOf) {
    return (table.flags & anyOf) != 0;
}

constexpr std::uint32_t TileLabel(std::uint32_t reference) {
    return Bits(reference, 0, 22);
}
// In tables that have start-of-group bits: the first of the records of one name.
constexpr bool BeginsGroup(std::uint32_t reference) {
    return Bit(reference, 23);
}

// Which of a place's names a record holds.
struct NameForm_t {
    std::uint8_t name_code = 0;  // its language
    bool name_flag = true;       // it is shown in any language
    bool is_base = true;         // it is the name that the place's lists belong to
};

Status_t MDB_mdr_map_rnum_to_id(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                std::uint32_t& id);
// NotFound, and gcNone, for a map of another product.
Status_t MDB_mdr_map_id_to_rnum(const MDB_mdr_work_area_type& index, std::uint32_t id,
                                std::uint32_t& number);

// Cities, by name. A city that lies in several maps has a record for each.

namespace city_flag {
inline constexpr std::uint32_t gcRegion = 0x4;
inline constexpr std::uint32_t gcLabel = 0x8;
inline constexpr std::uint32_t gcGroupBits = 0x10;
inline constexpr std::uint32_t gcStreetList = 0x100;
inline constexpr std::uint32_t gcNdxFlag = 0x200;
inline constexpr std::uint32_t gcSpelling = 0x400;
inline constexpr std::uint32_t gcStreetBlock = 0x800;
inline constexpr std::uint32_t gcNameForm = 0x1000;
inline constexpr std::uint32_t gcAddressFormat = 0x2000;
}  // namespace city_flag

struct MDB_mdr_ucity_type : NameForm_t {
    std::uint32_t addr_frmt = 0;
    std::uint32_t map_rnum = 0;
    std::uint32_t base_city = 0;  // the record of its base name
    std::uint32_t city_ndx = 0;   // in its map
    std::uint32_t lbl_ref = 0;
    std::uint32_t region = 0;  // a region value of its map
    std::uint32_t mdr_lbl = gcNone;
    std::uint32_t city_rnum = 0;  // its first street in `city_lloc`
    std::uint32_t lloc_ofs = 0;   // or its block in `city_lloc`, in bytes
    std::uint32_t spl_rnum = 0;   // its state's spelling; in an index without, its country's
    bool ndx_flag = false;        // `city_ndx` is a postal code of the map
};
Status_t MDB_mdr_get_city(const MDB_mdr_work_area_type& index, MDB_mdr_ucity_type& city,
                          std::uint32_t number);

// Postal codes, by name.

struct MDB_mdr_upcode_type {
    std::uint32_t map_rnum = 0;
    std::uint32_t pcode_ndx = 0;
    std::uint32_t mdr_lbl = gcNone;
};
Status_t MDB_mdr_get_pcode(const MDB_mdr_work_area_type& index, MDB_mdr_upcode_type& code,
                           std::uint32_t number);

// A postal code that the map's finder locates.
struct MDB_mdr_upcode_fndr_type {
    std::uint32_t map_rnum = 0;
    std::uint32_t fndr_id = 0;  // the finder's record
    std::uint32_t sub_val = 0;  // the finder's sub-entry
    std::uint32_t mdr_lbl = gcNone;
    std::uint32_t spl_rnum = 0;  // a state's spelling, or a country's if FindersLieInCountries()
    bool fndr_flag = false;
};
Status_t MDB_mdr_get_pcode_fndr(const MDB_mdr_work_area_type& index,
                                MDB_mdr_upcode_fndr_type& finder, std::uint32_t number);
inline bool FindersLieInCountries(const MDB_mdr_work_area_type& index) {
    return Bit(index.pcode_fndr_blks.flags, 5);
}

// Streets, by the body of their name: what is left without prefix and suffix.

namespace street_flag {
inline constexpr std::uint32_t gcGroupBits = 0x2;  // also of the lloc tables
inline constexpr std::uint32_t gcNoPartLists = 0x4000;
}  // namespace street_flag

namespace lloc_flag {
inline constexpr std::uint32_t gcCityToStreets = 0x800;  // its records only refer on
inline constexpr std::uint32_t gcCityToRegion = 0x20000;
inline constexpr std::uint32_t gcCityBlocks = 0x40000;  // only with gcCityToRegion
inline constexpr std::uint32_t gcRegionToStreets = 0x1000;
}  // namespace lloc_flag

// What the flags of a table say of its full records.
struct StreetLayout_t {
    bool has_label = false;
    bool has_prefix_length = false;
    unsigned code_bytes = 0;   // of `ext_flag`, `ext_lo` and `ext_hi` together
    unsigned prefix_bits = 0;  // of `ext_lo`
};
constexpr StreetLayout_t StreetLayout(std::uint32_t flags) {
    return {Bit(flags, 0), Bit(flags, 5), Bits(flags, 6, 3), Bits(flags, 9, 5)};
}
constexpr StreetLayout_t LlocLayout(std::uint32_t flags) {
    return {Bit(flags, 0), Bit(flags, 2), Bits(flags, 3, 3), Bits(flags, 6, 5)};
}

struct MDB_mdr_ustreet_type {
    std::uint32_t map_rnum = 0;
    std::uint32_t lbl_ref = 0;
    std::uint32_t mdr_lbl = gcNone;
    std::uint8_t pfx_len = 0;  // so many bytes of the name are passed over in this record
    std::uint32_t ext_lo = 0;  // tells the prefixes of one body apart
    std::uint32_t ext_hi = 0;  // tells the suffixes of one body apart
    bool ext_flag = false;     // the first record of its body

    // All that a record has which only refers on.
    std::uint32_t packed_val = 0;
    std::uint32_t packed_flags = 0;
};
Status_t MDB_mdr_get_street(const MDB_mdr_work_area_type& index, MDB_mdr_ustreet_type& street,
                            std::uint32_t number);
Status_t MDB_mdr_get_city_lloc(const MDB_mdr_work_area_type& index, MDB_mdr_ustreet_type& street,
                               std::uint32_t number);
// For any table that is laid out like those of states and countries.
Status_t MDB_mdr_get_cntrystate_lloc(const MDB_mdr_work_area_type& index, const Table_t& table,
                                     MDB_mdr_ustreet_type& street, std::uint32_t number);
inline Status_t MDB_mdr_get_state_lloc(const MDB_mdr_work_area_type& index,
                                       MDB_mdr_ustreet_type& street, std::uint32_t number) {
    return MDB_mdr_get_cntrystate_lloc(index, index.state_lloc, street, number);
}
inline Status_t MDB_mdr_get_cntry_lloc(const MDB_mdr_work_area_type& index,
                                       MDB_mdr_ustreet_type& street, std::uint32_t number) {
    return MDB_mdr_get_cntrystate_lloc(index, index.cntry_lloc, street, number);
}

// Whether `city_lloc` has no records, but a block of packed numbers for each city.
inline bool HasCityBlocks(const MDB_mdr_work_area_type& index) {
    return HasFlag(index.city_lloc, lloc_flag::gcCityToRegion) &&
           HasFlag(index.city_lloc, lloc_flag::gcCityBlocks);
}
// `entry` counts from 0.
Status_t MDB_mdr_get_bit_pckd_city_lloc_sc_ndx(const MDB_mdr_work_area_type& index,
                                               std::uint32_t& value, std::uint32_t blockOffset,
                                               unsigned width, std::uint32_t entry);

// Countries and states as each map numbers them.

struct MDB_mdr_ucountry_type {
    std::uint32_t map_rnum = 0;
    std::uint16_t cntry_id = 0;
    std::uint32_t mdr_lbl = gcNone;
};
struct MDB_mdr_ustate_type {
    std::uint32_t map_rnum = 0;
    std::uint16_t state_id = 0;
    std::uint16_t cntry_id = 0;
    std::uint32_t mdr_lbl = gcNone;
};
struct MDB_mdr_ucntry_alpha_type {
    std::uint32_t map_rnum = 0;
    std::uint16_t cntry_id = 0;
    std::uint32_t lbl_ref = 0;
};
struct MDB_mdr_ustate_alpha_type {
    std::uint32_t map_rnum = 0;
    std::uint16_t state_id = 0;
    std::uint16_t cntry_id = 0;
    std::uint32_t lbl_ref = 0;
};
Status_t MDB_mdr_get_country(const MDB_mdr_work_area_type& index, MDB_mdr_ucountry_type& country,
                             std::uint32_t number);
Status_t MDB_mdr_get_state(const MDB_mdr_work_area_type& index, MDB_mdr_ustate_type& state,
                           std::uint32_t number);
Status_t MDB_mdr_get_cntry_alpha(const MDB_mdr_work_area_type& index,
                                 MDB_mdr_ucntry_alpha_type& country, std::uint32_t number);
Status_t MDB_mdr_get_state_alpha(const MDB_mdr_work_area_type& index,
                                 MDB_mdr_ustate_alpha_type& state, std::uint32_t number);

// The spellings of countries and states, by name.

namespace spelling_flag {
inline constexpr std::uint32_t gcLabel = 0x1;
inline constexpr std::uint32_t gcStreetList = 0x2;
inline constexpr std::uint32_t gcCityList = 0x4;
}  // namespace spelling_flag

namespace country_flag {
inline constexpr std::uint32_t gcStateList = 0x8;
inline constexpr std::uint32_t gcAcceleratorSlice = 0x30;
inline constexpr std::uint32_t gcAcceleratorFormat = 0x40;
inline constexpr std::uint32_t gcNameForm = 0x80;
inline constexpr std::uint32_t gcFinderList = 0x100;
inline constexpr std::uint32_t gcZone = 0x200;
}  // namespace country_flag

namespace state_flag {
inline constexpr std::uint32_t gcAcceleratorSlice = 0x18;
inline constexpr std::uint32_t gcAcceleratorFormat = 0x20;
inline constexpr std::uint32_t gcNameForm = 0x40;
inline constexpr std::uint32_t gcFinderList = 0x80;
inline constexpr std::uint32_t gcAddressFormat = 0x100;
}  // namespace state_flag

// Most members say where its slice of another table begins.
struct Spelling_t : NameForm_t {
    std::uint32_t alpha_rnum = 0;
    std::uint32_t mdr_lbl = gcNone;
    std::uint32_t lloc_rnum = 0;
    std::uint32_t city_tbl_rnum = 0;
    std::uint32_t pcode_fndr_rnum = 0;
    std::uint32_t spl_val = 0;   // of the accelerator
    std::uint16_t spl_u16 = 0;   // the format of that slice
    std::uint32_t base_spl = 0;  // 0 when it is the base name itself
    std::uint32_t content = 0;   // bit 0: it has cities; bit 1: postal codes
};
struct MDB_mdr_ucntry_alpha_spl_type : Spelling_t {
    std::uint32_t state_tbl_rnum = 0;
    std::uint32_t zone_rnum = 0;  // takes the place of `lloc_rnum`

    // A zone stands for several countries.
    bool IsZone() const { return lloc_rnum == 0 && zone_rnum != 0; }
};
struct MDB_mdr_ustate_alpha_spl_type : Spelling_t {
    std::uint32_t addr_frmt = 0;
};
Status_t MDB_mdr_get_cntry_alpha_spl(const MDB_mdr_work_area_type& index,
                                     MDB_mdr_ucntry_alpha_spl_type& country, std::uint32_t number);
Status_t MDB_mdr_get_state_alpha_spl(const MDB_mdr_work_area_type& index,
                                     MDB_mdr_ustate_alpha_spl_type& state, std::uint32_t number);

// The spelling of the base name that spelling `number` belongs to.
Status_t mdb_mdr_get_base_cntry(const MDB_mdr_work_area_type& index,
                                MDB_mdr_ucntry_alpha_spl_type& country, std::uint32_t number);
Status_t mdb_mdr_get_base_state(const MDB_mdr_work_area_type& index,
                                MDB_mdr_ustate_alpha_spl_type& state, std::uint32_t number);

// False in an index that does not tell.
Status_t MDB_mdr_cntry_has_city(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                bool& has);
Status_t MDB_mdr_cntry_has_pcode(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                 bool& has);
Status_t MDB_mdr_state_has_city(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                bool& has);
Status_t MDB_mdr_state_has_pcode(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                 bool& has);

// An entry of the lists that spellings lead into.
Status_t MDB_mdr_get_cntry_city_id(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                   std::uint32_t& city);
Status_t MDB_mdr_get_cntry_state_id(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                    std::uint32_t& state);
Status_t MDB_mdr_get_state_city_id(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                   std::uint32_t& city);
Status_t MDB_mdr_get_cntry_pcode_fndr_id(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                         std::uint32_t& finder);
Status_t MDB_mdr_get_state_pcode_fndr_id(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                         std::uint32_t& finder);

struct mdr_cntry_zone_type {
    std::uint32_t member_spl = 0;
    std::uint32_t zone_spl = 0;  // by which the table is sorted
};
// NotFound for a record that does not exist.
Status_t MDB_mdr_get_cntry_zone(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                mdr_cntry_zone_type& zone);
// NotFound for a record that does not exist.
Status_t MDB_mdr_get_addr_frmt_info(const MDB_mdr_work_area_type& index, std::uint32_t number,
                                    std::uint64_t& format);

// Features, by name.

namespace feature_flag {
inline constexpr std::uint32_t gcContainer = 0x1;
inline constexpr std::uint32_t gcLabel = 0x2;
inline constexpr std::uint32_t gcCitiesOfIndex = 0x10;  // a container's city is no city of the map
inline constexpr std::uint32_t gcWideKey = 0x100;
inline constexpr std::uint32_t gcWideLabel = 0x200;
inline constexpr std::uint32_t gcNameForm = 0x400;
inline constexpr std::uint32_t gcExtension = 0x800;
}  // namespace feature_flag

struct MDB_mdr_ufeat_type : NameForm_t {
    std::uint32_t map_rnum = 0;
    std::uint32_t feat_key = 0;  // a feature reference
    std::uint32_t lbl_ref = 0;   // with bit 31 all of it counts
    std::uint32_t feat_val = 0;  // its container: a region value, or with ContainerCityBit() a city
    std::uint32_t mdr_lbl = gcNone;
    std::uint32_t next_feat = 0;  // the record that this one stands for
    std::uint32_t feat_val2 = 0;
};
Status_t MDB_mdr_get_feat_ex(const MDB_mdr_work_area_type& index, MDB_mdr_ufeat_type& feature,
                             std::uint32_t number, bool followNext);
inline Status_t MDB_mdr_get_feat(const MDB_mdr_work_area_type& index, MDB_mdr_ufeat_type& feature,
                                 std::uint32_t number) {
    return MDB_mdr_get_feat_ex(index, feature, number, true);
}

// 0 when containers are too wide to be read.
std::uint32_t ContainerCityBit(const MDB_mdr_work_area_type& index);

// A feature reference as it is stored in four bytes.
constexpr std::uint32_t FeatureRefOfWideKey(std::uint32_t key) {
    return FeatureRef(key >> 12, key, Bit(key, 31) ? gcRefExtended : 0);
}

// A header record has a group's kind and its first group record. A group record has a subtype and
// a feature, whose top bit marks the first of the features of one name.
struct mdr_feat_grp_rec_type {
    std::uint8_t grp_type = 0;
    std::uint32_t grp_val = 0;
};
Status_t MDB_mdr_get_feat_hdr_rec(const MDB_mdr_work_area_type& index,
                                  mdr_feat_grp_rec_type& header, std::uint32_t number);
Status_t MDB_mdr_get_feat_grp_rec(const MDB_mdr_work_area_type& index,
                                  mdr_feat_grp_rec_type& record, std::uint32_t number);

constexpr std::uint32_t TopBitOf(unsigned bytes) {
    return bytes >= 1 && bytes <= 4 ? 1u << (8 * bytes - 1) : 0;
}

// The group records of a header record.
Status_t FindFeatureGroup(const MDB_mdr_work_area_type& index, std::uint32_t header,
                          RecordRun_t& records);

// NotFound for a feature that is in no group.
Status_t MDB_mdr_get_grp_stype_for_feat_id(const MDB_mdr_work_area_type& index,
                                           std::uint32_t feature, std::uint8_t& kind,
                                           std::uint8_t& subtype, std::uint32_t& groupRecord);

}  // namespace unt
