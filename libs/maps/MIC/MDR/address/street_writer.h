#pragma once

#include "MIC/MDR/address/street_codes.h"

namespace mdr {

// How the full records are laid out that a table of streets leads to. Of kind None, that of all
// streets.
unt::StreetLayout_t LayoutOfFullRecords(const Source_t& source, unt::PlaceKind_t kind);

// Writes the full records of one table, in both versions of the index.
class StreetWriter_t {
public:
    StreetWriter_t(Trim_t& trim, unt::PlaceKind_t kind, unt::StreetLayout_t layout);

    // The street may lack its names. Throws Exception_t for codes that the layout has no room for.
    void Write(const Street_t& street);

    // Ends the table. Its flags name its accelerator by number.
    unt::Table_t Finish(std::uint32_t accelerator);

private:
    // What a record holds beside the codes' layout.
    struct Record_t {
        std::uint32_t map = 0, label = 0, prefix_length = 0, codes = 0;
    };

    // The two kinds of tables say the same of their records with other bits.
    struct FlagPlaces_t {
        std::uint32_t hasPrefixLength;
        unsigned codeBytes;
        unsigned prefixBits;
        unsigned accelerator;
    };
    static constexpr FlagPlaces_t FlagPlacesOf(unt::PlaceKind_t kind);

    const KeptMaps_t& mMaps;
    unt::StreetLayout_t mLayout;
    FlagPlaces_t mFlags;
    RecordForm_t<Record_t> mForm;
    TableWriter_t mTable;
};

}  // namespace mdr
