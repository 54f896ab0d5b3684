#pragma once

#include <map>

#include "GEO/grid.h"

namespace geo {

// The chains of Loran-C transmitters, from 0 to 29 in the order of their numbers.
enum class LoranChainType_t : int {};
inline constexpr int gcLoranChainCount = 30;

// The secondary stations of a chain. None has all of them.
enum class LoranStationType_t : int { V, W, X, Y, Z };
inline constexpr int gcLoranStationCount = 5;

class ChainNumberNotFound_t : public base::except::OutOfRange_t {
public:
    ChainNumberNotFound_t(const char* sourceFile, unsigned short line)
        : OutOfRange_t(sourceFile, line, {}) {}
};

class StationNameNotFound_t : public base::except::OutOfRange_t {
public:
    StationNameNotFound_t(const char* sourceFile, unsigned short line)
        : OutOfRange_t(sourceFile, line, {}) {}
};

const std::map<LoranChainType_t, int>& ChainNumbers();  // such as 9960
const std::map<LoranChainType_t, std::wstring>& ChainNames();
const std::map<LoranStationType_t, std::wstring>& StationNames();

// Replaces stations that the chain lacks by ones that it has. True when both were valid already.
bool GEO_vldt_scndry_td_stns(LoranChainType_t chain, LoranStationType_t& first,
                             LoranStationType_t& second);

// What a Loran-C receiver measures: how much later it hears two secondary stations of a chain than
// the master, in microseconds. "9960 W X 14134.8 25743.3"
//
// Only texts of the same chain and stations can be read.
class LoranTD_t : public Grid_t {
public:
    // The offsets correct a receiver; they are added to the time differences.
    LoranTD_t(LoranChainType_t chain, LoranStationType_t first, LoranStationType_t second,
              double firstOffset, double secondOffset);

    LoranChainType_t Chain() const { return mChain; }
    LoranStationType_t Station(int index) const { return mStations[index]; }  // 0 or 1
    double Offset(int index) const { return mOffsets[index]; }

    static int ChainNumber(LoranChainType_t chain);  // throws ChainNumberNotFound_t
    static const std::wstring& StationName(LoranStationType_t station);  // StationNameNotFound_t
    static bool SecondaryStationExists(LoranChainType_t chain, LoranStationType_t station);
    // The position of a station on WGS 84. Throws base::except::OutOfRange_t for one that does not
    // exist.
    static Position_t MasterPosition(LoranChainType_t chain);
    static Position_t SecondaryPosition(LoranChainType_t chain, LoranStationType_t station);

    Grids_t GridType() const override { return Grids_t::LoranTD; }
    double Convergence(const Position_t&, const Datum_t&) const override { return 0; }

private:
    std::wstring Write(const FloatPosition_t& place, const Datum_t& datum) const override;
    FloatPosition_t Read(const std::wstring& text, const Datum_t& datum) const override;
    FloatPosition_t ToLatLon(double firstTime, double secondTime) const;

    LoranChainType_t mChain;
    LoranStationType_t mStations[2];
    double mOffsets[2];
};

}  // namespace geo
