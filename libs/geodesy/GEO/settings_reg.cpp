/*
 * Translates between registry values and the grids and datum they describe. Each constructor ties
 * its values to a sub-key with their defaults and puts right what was stored before, so it must be
 * done before Get() puts an object together; Set() takes one apart again. Angles are stored in
 * degrees, though the grids give them back in radians.
 */
#include "GEO/settings_reg.h"

#include "GEO/radians.h"

namespace geo {

namespace {

constexpr LoranChainType_t cDefaultChain{22};    // the Great Lakes
constexpr double cMiddleOfChina = 117;           // degrees east
constexpr double cChineseFalseEasting = 500000;  // metres

// Older programs kept whole metres under another name.
void TakeOver(win::RegKey_t& key, const std::wstring& oldName, win::RegValue_t<double>& value) {
    const win::ConstRegValue_t<int> metres(key, oldName);
    if (!metres.HasValue()) {
        return;
    }
    // An old value wins over one under the new name. It is written before the old one is deleted,
    // so a failure between the two loses nothing.
    value.Set(metres.Get());
    try {
        key.Delete(oldName);
    } catch (const win::RegException_t&) {  // then it is taken over again next time
    }
}

}  // namespace

UserGridReg_t::UserGridReg_t(const win::RegKey_t& parent)
    : mKey(parent, L"User Grid"),
      mLon0(mKey, L"Lon0", 0.0),
      mScale(mKey, L"Scale", 1.0),
      mFalseEasting(mKey, L"FalseEasting", 0.0),
      mFalseNorthing(mKey, L"FalseNorthing", 0.0) {
    TakeOver(mKey, L"False Easting", mFalseEasting);
    TakeOver(mKey, L"False Northing", mFalseNorthing);
}

UserGrid_t UserGridReg_t::Get() const {
    return {Grids_t::UserGrid, mLon0.Get(), mScale.Get(), mFalseEasting.Get(),
            mFalseNorthing.Get()};
}

void UserGridReg_t::Set(const UserGrid_t& grid) {
    // The constructor of the grid takes degrees but CentralMeridian() gives radians: 9 is held as
    // about 0.157 and must be turned back into 9 here.
    mLon0.Set(grid.CentralMeridian() * gcDegreesPerRadian);
    mScale.Set(grid.Scale());
    mFalseEasting.Set(grid.FalseEasting());
    mFalseNorthing.Set(grid.FalseNorthing());
}

Lon0GridReg_t::Lon0GridReg_t(const win::RegKey_t& parent, const std::wstring& name, Grids_t type)
    : mType(type), mLon0(win::RegKey_t(parent, name), L"Lon0", cMiddleOfChina) {}

Lon0Grid_t Lon0GridReg_t::Get() const {
    // Scale and false origin are fixed, and Set() stores none of them, so a grid set with others
    // has these again when it is next read.
    return {mType, mLon0.Get(), 1, cChineseFalseEasting, 0};
}

void Lon0GridReg_t::Set(const Lon0Grid_t& grid) {
    mLon0.Set(grid.CentralMeridian() * gcDegreesPerRadian);
}

LoranTDReg_t::LoranTDReg_t(const win::RegKey_t& parent)
    : mKey(parent, L"Loran TD"),
      mChain(mKey, L"Chain", cDefaultChain),
      mStation1(mKey, L"Station1", LoranStationType_t::W),
      mStation2(mKey, L"Station2", LoranStationType_t::Y),
      mOffset1(mKey, L"Offset1", 0.0),
      mOffset2(mKey, L"Offset2", 0.0) {
    // The results are not needed: the calls are here to replace bad numbers before Get() uses
    // them. A stored chain of 30 becomes 22.
    Valid(mChain, gcLoranChainCount);
    Valid(mStation1, gcLoranStationCount);
    Valid(mStation2, gcLoranStationCount);
}

LoranTD_t LoranTDReg_t::Get() const {
    return {mChain.Get(), mStation1.Get(), mStation2.Get(), mOffset1.Get(), mOffset2.Get()};
}

void LoranTDReg_t::Set(const LoranTD_t& grid) {
    mChain.Set(grid.Chain());
    mStation1.Set(grid.Station(0));
    mStation2.Set(grid.Station(1));
    mOffset1.Set(grid.Offset(0));
    mOffset2.Set(grid.Offset(1));
}

UserDatumReg_t::UserDatumReg_t(const win::RegKey_t& parent)
    : mKey(parent, L"User Datum"),
      mDeltaX(mKey, L"DeltaX", 0.0),
      mDeltaY(mKey, L"DeltaY", 0.0),
      mDeltaZ(mKey, L"DeltaZ", 0.0),
      mGeoid(mKey, L"Geoid", true),
      mSemiMajorAxis(mKey, L"SemiMajorAxis", gcWGS84Spheroid.semiMajorAxis),
      mFlatness(mKey, L"Flatness", gcWGS84Spheroid.flattening) {}

Datum_t UserDatumReg_t::Get() const {
    // The store says whether heights are above the sea, the datum whether they are above the
    // spheroid, so the flag is turned round here and again in Set().
    return {Datums_t::User, {mSemiMajorAxis.Get(), mFlatness.Get()},
            mDeltaX.Get(),  mDeltaY.Get(),
            mDeltaZ.Get(),  !mGeoid.Get()};
}

void UserDatumReg_t::Set(const Datum_t& datum) {
    mDeltaX.Set(datum.dx);
    mDeltaY.Set(datum.dy);
    mDeltaZ.Set(datum.dz);
    mGeoid.Set(!datum.hasEllipsoidalHeights);
    mSemiMajorAxis.Set(datum.spheroid.semiMajorAxis);
    mFlatness.Set(datum.spheroid.flattening);
}

}  // namespace geo
