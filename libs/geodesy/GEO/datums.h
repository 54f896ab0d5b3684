#pragma once

#include <map>
#include <set>
#include <string>

#include "GEO/grid.h"

// The datums that users can choose, and which one belongs to a grid.
namespace geo {

// All datums but the user's own, by their numbers.
const std::set<Datum_t>& PredefinedDatums();

class DatumNameNotFound_t : public base::except::OutOfRange_t {
public:
    DatumNameNotFound_t(const char* sourceFile, unsigned short line)
        : OutOfRange_t(sourceFile, line, {}) {}
};

// The datums' names in the user's language, the user's own datum included.
const std::map<Datums_t, std::wstring>& DatumDisplayNames();
const std::wstring& DatumDisplayName(Datums_t datum);  // throws DatumNameNotFound_t

struct DatumInfo_t {
    Datums_t datum;
    bool isFree;  // the grid is used with any datum; this one is only a good choice
};
const std::map<Grids_t, DatumInfo_t>& GridDatumMap();
const DatumInfo_t& GetAssociatedDatumInfo(const Grids_t& grid);  // of one of the 44

}  // namespace geo
