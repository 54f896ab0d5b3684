/*
 * Reads the packed records of a tile's cities, states and countries, and finds the labels of a
 * city and of what it lies in. A record is read through mdb_csc_get_rec, which checks kind and
 * number and passes a bit reader to the decoder for that kind. From a city the way leads over its
 * region value to a state, and over the state's `ref` to a country. Where a language is wanted,
 * the search moves along the chain of neighbouring records before it takes the label. The tables
 * and flags come from the work area, and nothing is kept between calls.
 */
#include "UNT/index/places/places.h"

#include "UNT/core/host.h"
#include "UNT/core/work_area.h"
#include "UNT/index/record_reader.h"
#include "UNT/tile/features/features.h"
#include "UNT/tile/names/feature_names.h"

namespace unt {
namespace {

constexpr unsigned cLabelBits = 22;

// The flags belong to the whole tile, so an optional field is in all records of a kind or in none.
// Records of one table thus have one size.
bool HasFlag(const MDB_work_area_type& wa, std::uint8_t flag) {
    return (wa.csc_flags & flag) != 0;
}

// Whatever is neither a city nor a state gets the country table, so the caller has to rule out
// None first.
const Table_t& TableOf(const MDB_work_area_type& wa, PlaceKind_t kind) {
    return kind == PlaceKind_t::City ? wa.city : kind == PlaceKind_t::State ? wa.region : wa.cntry;
}

void TakeLanguage(RecordReader_t& in, mdb_csc_rec_type& record) {
    record.lang = in.TakeBits(6);
    record.name_hi = in.TakeBits(2);
}

// Label and chain fill three bytes, and the language a fourth. The two bits of the chain cover
// exactly the four values of Chain_t.
void TakeName(RecordReader_t& in, bool hasLanguage, mdb_csc_rec_type& record) {
    record.lbl_id = in.TakeBits(cLabelBits);
    record.chain = static_cast<Chain_t>(in.TakeBits(2));
    if (hasLanguage) {
        TakeLanguage(in, record);
    }
}

// The name, then perhaps the place of the details plus one.
Status_t TakeCountry(const MDB_work_area_type& wa, RecordReader_t& in, mdb_csc_rec_type& country) {
    TakeName(in, HasFlag(wa, csc_flag::gcCountryBit0), country);
    // A stored 1 means offset 0. A stored 0 wraps round to the largest 32-bit value, for which
    // MDB_csc_get_cntry_info answers NotFound.
    country.ref =
        in.TakeIf(HasFlag(wa, csc_flag::gcCountryBit1), BytesFor(wa.cntry_info.sz + 1)) - 1;
    return in.Status();
}

Status_t TakeState(const MDB_work_area_type& wa, RecordReader_t& in, mdb_csc_rec_type& state) {
    // The country's number comes before the name, unlike the extra field of a country, which
    // follows it.
    state.ref = in.Take(2);
    TakeName(in, HasFlag(wa, csc_flag::gcRegionBit0), state);
    return in.Status();
}

//     24 bits  a label, or a point: its index (8) and its region (16)
//     15       the region value
//      1       it is a point
//     16       optional: language (8), more of the point's index (5), it is extended (1), chain (2)
//              optional: the region code
Status_t TakeCity(const MDB_work_area_type& wa, RecordReader_t& in, mdb_csc_rec_type& city) {
    // Whether this is a label or a point is known only after the region value, so the bits are
    // kept undivided until then.
    const std::uint32_t labelOrPoint = in.Take(3);
    city.city_flags = in.TakeBits(15);
    const bool isPoint = in.TakeBits(1) != 0;
    std::uint32_t highIndex = 0;
    std::uint32_t section = 0;
    if (HasFlag(wa, csc_flag::gcCityBit0)) {
        TakeLanguage(in, city);
        // These five bits go above the eight of the first field, so 0x12 there and 2 here make
        // index 0x212.
        highIndex = in.TakeBits(5) << 8;
        section = in.TakeBits(1) != 0 ? gcRefExtended : 0;
        city.chain = static_cast<Chain_t>(in.TakeBits(2));
    }
    city.iso_ref = in.TakeIf(HasFlag(wa, csc_flag::gcCityBit1), BytesFor(wa.region_iso.cnt));
    // A city gets either a label or a point, and the other field stays gcNone. MDB_get_city_info
    // relies on this to see when it has to ask the point.
    if (!isPoint) {
        city.lbl_id = Bits(labelOrPoint, 0, cLabelBits);
        return in.Status();
    }
    // An index that is too high is a Failure. Its upper bits are left out of the reference so that
    // they cannot spill into the other parts.
    const bool fits = highIndex <= gcMaxRefIndex;
    city.ref =
        FeatureRef(labelOrPoint >> 8, Bits(labelOrPoint, 0, 8) | (fits ? highIndex : 0), section);
    return fits ? in.Status() : Status_t::Failure;
}

Status_t GetPlace(const MDB_work_area_type& wa, PlaceKind_t kind, std::uint32_t number,
                  mdb_csc_rec_type& record) {
    record = {.csc_rnum = number, .csc_kind = kind};
    return mdb_csc_get_rec(wa, record);
}

Status_t ResolveRegion(const MDB_work_area_type& wa, std::uint32_t region, std::uint16_t& state,
                       std::uint16_t& country) {
    // Region 0x4003 is country 3 without a state. Region 7 is state 7, whose record then gives the
    // country, and region 0 leaves both at 0.
    state = IsCountry(region) ? 0 : RegionIndex(region);
    country = IsCountry(region) ? RegionIndex(region) : 0;
    if (state != 0) {
        mdb_csc_rec_type record;
        UNT_TRY(GetPlace(wa, PlaceKind_t::State, state, record));
        country = record.ref;
    }
    return Status_t::Ok;
}

// Place 0 has label 0.
Status_t LabelOf(const MDB_work_area_type& wa, PlaceKind_t kind, std::uint32_t number,
                 std::optional<std::uint8_t> language, std::uint32_t& label) {
    // The label is gcNone until the record has been read, so a failed call does not leave a label
    // that looks like that of place 0.
    label = number == 0 ? 0 : gcNone;
    if (number != 0) {
        mdb_csc_rec_type record;
        UNT_TRY(GetPlace(wa, kind, number, record));
        // Without a language the label is that of the numbered record itself, wherever it stands
        // in its chain.
        UNT_TRY(language ? mdb_csc_get_lang(wa, record, *language) : Status_t::Ok);
        label = record.lbl_id;
    }
    return Status_t::Ok;
}

Status_t LabelsOfRegion(const MDB_work_area_type& wa, std::uint32_t region,
                        std::optional<std::uint8_t> language, std::uint32_t& countryLabel,
                        std::uint32_t& stateLabel) {
    // Set before the state is read, so that a failure there leaves the country's label at 0.
    countryLabel = 0;
    UNT_TRY(LabelOf(wa, PlaceKind_t::State, IsCountry(region) ? 0 : RegionIndex(region), language,
                    stateLabel));
    std::uint16_t state = 0;
    std::uint16_t country = 0;
    // The label alone does not tell the state's country, so the state's record is read once more
    // for its `ref`.
    UNT_TRY(ResolveRegion(wa, region, state, country));
    return LabelOf(wa, PlaceKind_t::Country, country, language, countryLabel);
}

}  // namespace

Status_t mdb_csc_get_rec(const MDB_work_area_type& wa, mdb_csc_rec_type& record) {
    const PlaceKind_t kind = record.csc_kind;
    // The kind comes from the caller. TableOf would take a wrong one for a country.
    if (kind < PlaceKind_t::City || kind > PlaceKind_t::Country) {
        return Status_t::Failure;
    }
    // Keeps only the number and the kind. Otherwise fields that the table lacks would still hold
    // the values of the record read before.
    record = {.csc_rnum = record.csc_rnum, .csc_kind = kind};
    // States and countries may be given as a region value: 0x4003 of kind Country reads record 3.
    // The record keeps the number as it was given.
    const std::uint32_t number =
        kind == PlaceKind_t::City ? record.csc_rnum : RegionIndex(record.csc_rnum);
    if (number == 0 || number > TableOf(wa, kind).cnt) {
        return Status_t::NotFound;
    }
    RecordReader_t in(wa.lbl_file, TableOf(wa, kind), number);
    return kind == PlaceKind_t::City    ? TakeCity(wa, in, record)
           : kind == PlaceKind_t::State ? TakeState(wa, in, record)
                                        : TakeCountry(wa, in, record);
}

Status_t mdb_csc_get_nxt_prv(const MDB_work_area_type& wa, mdb_csc_rec_type& record, bool forward) {
    // The chain mark decides before anything is read, because the next record in the table may
    // belong to another place.
    if (forward ? record.EndsChain() : record.BeginsChain()) {
        return Status_t::NotFound;
    }
    // The neighbour is read into a record of its own, so the caller's stays where it was when the
    // step fails.
    mdb_csc_rec_type neighbour;
    UNT_TRY(GetPlace(wa, record.csc_kind, record.csc_rnum + (forward ? 1 : -1), neighbour));
    record = neighbour;
    return Status_t::Ok;
}

Status_t mdb_csc_get_base_or_last_rec(const MDB_work_area_type& wa, mdb_csc_rec_type& record,
                                      bool toBase) {
    Status_t status = Status_t::Ok;
    // Each step replaces the record, so when the steps end it is the last one reached. NotFound is
    // the normal end and becomes Ok.
    while (status == Status_t::Ok) {
        status = mdb_csc_get_nxt_prv(wa, record, !toBase);
    }
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

Status_t mdb_csc_get_lang(const MDB_work_area_type& wa, mdb_csc_rec_type& record,
                          std::uint8_t language) {
    // gcUserLanguage is a request and not a language in the records, so it is first replaced by
    // the user's. Without a user that is a Failure.
    if (language == gcUserLanguage) {
        UNT_TRY(wa.user_hndl ? MDB_get_language(*wa.user_hndl, language) : Status_t::Failure);
    }
    if (record.lang == language) {
        return Status_t::Ok;
    }
    UNT_TRY(mdb_csc_get_base_or_last_rec(wa, record, true));
    // The copy goes ahead while the record waits at the first of the chain, which is the answer if
    // the language is missing. With languages 2, 7 and 3 in records 5, 6 and 7, asking for 7 gives
    // record 6 and asking for 9 gives record 5.
    mdb_csc_rec_type variant = record;
    while (variant.lang != language) {
        if (const Status_t status = mdb_csc_get_nxt_prv(wa, variant, true);
            status != Status_t::Ok) {
            return status == Status_t::NotFound ? Status_t::Ok : status;
        }
    }
    record = variant;
    return Status_t::Ok;
}

Status_t mdb_csc_get_lang_lbl_ids(const MDB_work_area_type& wa, MDB_ucity_type& city,
                                  std::uint8_t language) {
    city = {.city_ndx = city.city_ndx};
    mdb_csc_rec_type record;
    UNT_TRY(GetPlace(wa, PlaceKind_t::City, city.city_ndx, record));
    // The region is taken from the record that the caller named, so this comes before the step
    // that may move to another of the chain.
    UNT_TRY(LabelsOfRegion(wa, record.city_flags, language, city.cntry_lbl, city.state_lbl));
    UNT_TRY(mdb_csc_get_lang(wa, record, language));
    city.city_lbl = record.lbl_id;
    city.city_ref = record.ref;
    return Status_t::Ok;
}

Status_t MDB_get_city_info(MDB_work_area_type& wa, MDB_ucity_type& city, bool inUserLanguage) {
    city = {.city_ndx = city.city_ndx};
    mdb_csc_rec_type record;
    UNT_TRY(GetPlace(wa, PlaceKind_t::City, city.city_ndx, record));
    // This clears all but the city's number again and then fills in the labels of state and
    // country, in the city's own language or the user's.
    UNT_TRY(mdb_csc_get_lang_lbl_ids(wa, city, inUserLanguage ? gcUserLanguage : record.lang));
    // A record whose language is 0 has the value of gcUserLanguage, so the call above may have
    // moved along the chain. Label and point are therefore set back to those of this very record.
    if (!inUserLanguage) {
        city.city_lbl = record.lbl_id;
        city.city_ref = record.ref;
    }
    MDB_upnt_type point;
    MDB_init_pnt(point, city.city_ref);
    // The point is read only for a city without a label of its own.
    return city.city_lbl != gcNone ? Status_t::Ok : ReadLabelOfPoint(wa, point, city.city_lbl);
}

Status_t ReadLabelOfPoint(MDB_work_area_type& wa, MDB_upnt_type& point, std::uint32_t& label) {
    // The caller has to have set the reference in the point, as MDB_init_pnt does above. The label
    // can be looked up only once the point has been read, and `label` is left alone if either step
    // fails.
    UNT_TRY(MDB_get_pnt(wa, point));
    UNT_TRY(MDB_get_lbl_id_ex(wa, point, {}, 0));
    label = point.label_ref;
    return Status_t::Ok;
}

Status_t mdb_get_city_sc_info(const MDB_work_area_type& wa, std::uint32_t city,
                              std::uint16_t& state, std::uint16_t& country) {
    // Both are 0 from the start, so a city that cannot be read lies in nothing.
    state = country = 0;
    mdb_csc_rec_type record;
    UNT_TRY(GetPlace(wa, PlaceKind_t::City, city, record));
    return ResolveRegion(wa, record.city_flags, state, country);
}

Status_t mdb_city_has_csc(const MDB_work_area_type& wa, std::uint32_t city,
                          const MDB_csc_type& place, bool& isMatch) {
    isMatch = false;
    if (city == 0 || city == gcNone || place.csc_kind == PlaceKind_t::None) {
        return Status_t::Ok;
    }
    if (place.csc_kind == PlaceKind_t::City) {
        // Compares numbers and reads nothing, so the record of the same city in another language
        // is not a match.
        isMatch = city == place.csc_id;
        return Status_t::Ok;
    }
    std::uint16_t state = 0;
    std::uint16_t country = 0;
    UNT_TRY(mdb_get_city_sc_info(wa, city, state, country));
    // If the city's region is state 7 and that state's country is 3, the city matches both state 7
    // and country 3.
    isMatch = place.csc_id == (place.csc_kind == PlaceKind_t::State ? state : country);
    return Status_t::Ok;
}

Status_t mdb_get_st_cntry_ex(const MDB_work_area_type& wa, std::uint32_t region,
                             std::uint32_t& countryLabel, std::uint32_t& stateLabel,
                             bool inUserLanguage) {
    // No language means that the state and country records are taken as numbered, without moving
    // along their chains.
    return LabelsOfRegion(wa, region, inUserLanguage ? std::optional(gcUserLanguage) : std::nullopt,
                          countryLabel, stateLabel);
}

Status_t MDB_csc_get_cntry_info(const MDB_work_area_type& wa, std::uint32_t offset,
                                MDB_cntry_info_type& info) {
    constexpr std::uint32_t cNoExtension = 0xFF;
    const Table_t& table = wa.cntry_info;
    info = {};
    // This also catches the `ref` of a country without details, which is larger than any size.
    if (offset >= table.sz) {
        return Status_t::NotFound;
    }
    // The details vary in length, so they are found by byte offset and not by number. The reader
    // gets the rest of the table as its limit: size 100 and offset 90 leave 80 bits.
    RecordReader_t in(wa.lbl_file, FilePos_t{table.ofs} + offset, 0,
                      std::uint64_t{8} * (table.sz - offset));
    MDB_cntry_info_type read;
    const bool mayHaveExtension = Bit(in.TakeBits(8), 0);
    read.ci_a = in.TakeBits(4);
    read.ci_lbl = in.TakeBits(cLabelBits);
    read.ci_b = in.TakeBits(3);
    read.ci_c = in.TakeBits(16);
    // The byte is there only if the first one says so, and the order of the two tests keeps it
    // from being taken otherwise. A value of 0xFF uses up the byte but means that no extension
    // follows.
    read.ci_has_ext = mayHaveExtension && in.TakeBits(8) != cNoExtension;
    if (read.ci_has_ext) {
        read.ci_ext1 = in.TakeBits(8);
        read.ci_ext2 = in.TakeBits(4);
    }
    // Which codes follow is set by the flags of the table and not by each entry. They have to be
    // taken in this order, as each starts where the one before it ends.
    read.ci_code3 = in.TakeIf(Bit(table.flags, 0), 3);
    read.ci_code2 = in.TakeIf(Bit(table.flags, 1), 2);
    read.ci_num = in.TakeBits(Bit(table.flags, 2) ? 10 : 0);
    return in.Deliver(read, info);
}

Status_t MDB_csc_get_region_iso_code(const MDB_work_area_type& wa, std::uint32_t number,
                                     MDB_region_iso_code_rec_type& code) {
    code = {};
    // Cities without a code have 0 here, and records count from 1.
    if (number == 0) {
        return Status_t::NotFound;
    }
    RecordReader_t in(wa.lbl_file, wa.region_iso, number);
    MDB_region_iso_code_rec_type read;
    read.low = in.Take(2);
    read.high = in.Take(1);
    return in.Deliver(read, code);
}

}  // namespace unt
