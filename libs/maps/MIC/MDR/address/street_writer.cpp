/*
 * Packs streets into records whose form is settled once, in the constructor, from the layout and
 * the kind of table. Write fills that form for a street, with its map renumbered, and Finish joins
 * the accelerator's number to the flags that describe the form. Both take their bit positions from
 * mFlags, so the kind must be that of the table being written.
 */
#include "MIC/MDR/address/street_writer.h"

namespace mdr {

using enum unt::PlaceKind_t;

unt::StreetLayout_t LayoutOfFullRecords(const Source_t& source, unt::PlaceKind_t kind) {
    const unt::PlaceKind_t full = KindOfFullRecords(source, kind);
    const std::uint32_t flags = StreetTable(source, full).flags;
    return full == None ? unt::StreetLayout(flags) : unt::LlocLayout(flags);
}

constexpr StreetWriter_t::FlagPlaces_t StreetWriter_t::FlagPlacesOf(unt::PlaceKind_t kind) {
    return kind == None ? FlagPlaces_t{0x20, 6, 9, 2}
                        : FlagPlaces_t{0x4, 3, 6, kind == Country ? 18u : 13u};
}

StreetWriter_t::StreetWriter_t(Trim_t& trim, unt::PlaceKind_t kind, unt::StreetLayout_t layout)
    : mMaps(trim.maps),
      mLayout(layout),
      mFlags(FlagPlacesOf(kind)),
      mForm({
          {8 * trim.maps.Width(), &Record_t::map},
          {24, &Record_t::label, unt::street_flag::gcGroupBits},
          {layout.has_prefix_length ? 8u : 0, &Record_t::prefix_length, mFlags.hasPrefixLength},
          {8 * layout.code_bytes, &Record_t::codes,
           layout.code_bytes << mFlags.codeBytes | layout.prefix_bits << mFlags.prefixBits},
      }),
      mTable(trim.out) {}

void StreetWriter_t::Write(const Street_t& street) {
    // From the lowest bit up, the codes hold begins_body, the prefix and the suffix. With 4 prefix
    // bits, prefix 2 and suffix 3 give 50, written as 101 when the street begins its body.
    const std::uint64_t parts =
        std::uint64_t{street.suffix_code} << mLayout.prefix_bits | street.prefix_code;
    // One bit of the 32 goes to begins_body, which leaves 31 for the parts.
    Check(street.prefix_code >> mLayout.prefix_bits == 0 && parts >> 31 == 0,
          L"a street has too many prefixes or suffixes");
    mForm.Write({.map = mMaps.Renumber(street.record.map_rnum),
                 .label = MarkedLabel(street.record.lbl_ref, street.begins_name),
                 .prefix_length = street.record.pfx_len,
                 .codes = static_cast<std::uint32_t>(parts) << 1 | street.begins_body},
                mTable);
}

unt::Table_t StreetWriter_t::Finish(std::uint32_t accelerator) {
    return mTable.Finish(mForm.Bytes(), mForm.Flags() | accelerator << mFlags.accelerator);
}

}  // namespace mdr
