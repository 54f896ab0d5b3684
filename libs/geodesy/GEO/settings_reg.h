#pragma once

#include "GEO/grids/loran_td.h"
#include "GEO/grids/user_grid.h"
#include "WIN/registry.h"

// How the grids and the datum that users describe themselves are stored in the settings. Each is
// read once; Set() writes every value at once.
namespace geo {

// An enumeration in the settings. A number outside its range is replaced by the default, also in
// the store.
template <typename Enumeration>
Enumeration Valid(win::RegValue_t<Enumeration>& value, int count) {
    const int number = static_cast<int>(value.Get());
    if (number < 0 || number >= count) {
        value.SetToDefault();
    }
    return value.Get();
}

class UserGridReg_t {
public:
    explicit UserGridReg_t(const win::RegKey_t& parent);
    UserGrid_t Get() const;
    void Set(const UserGrid_t& grid);

private:
    win::RegKey_t mKey;
    win::RegValue_t<double> mLon0;
    win::RegValue_t<double> mScale;
    win::RegValue_t<double> mFalseEasting;
    win::RegValue_t<double> mFalseNorthing;
};

// A grid of which only the central meridian is stored.
class Lon0GridReg_t {
public:
    Lon0GridReg_t(const win::RegKey_t& parent, const std::wstring& name, Grids_t type);
    Lon0Grid_t Get() const;
    void Set(const Lon0Grid_t& grid);

private:
    Grids_t mType;
    win::RegValue_t<double> mLon0;
};

class LoranTDReg_t {
public:
    explicit LoranTDReg_t(const win::RegKey_t& parent);
    LoranTD_t Get() const;
    void Set(const LoranTD_t& grid);

private:
    win::RegKey_t mKey;
    win::RegValue_t<LoranChainType_t> mChain;
    win::RegValue_t<LoranStationType_t> mStation1;
    win::RegValue_t<LoranStationType_t> mStation2;
    win::RegValue_t<double> mOffset1;
    win::RegValue_t<double> mOffset2;
};

class UserDatumReg_t {
public:
    explicit UserDatumReg_t(const win::RegKey_t& parent);
    Datum_t Get() const;
    void Set(const Datum_t& datum);

private:
    win::RegKey_t mKey;
    win::RegValue_t<double> mDeltaX;
    win::RegValue_t<double> mDeltaY;
    win::RegValue_t<double> mDeltaZ;
    win::RegValue_t<bool> mGeoid;  // altitudes are above the sea, not above the spheroid
    win::RegValue_t<double> mSemiMajorAxis;
    win::RegValue_t<double> mFlatness;
};

}  // namespace geo
