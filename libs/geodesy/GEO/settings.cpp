/*
 * Keeps the chosen grid, datum and heading in memory and in the registry in step. The constructor
 * reads the registry, replaces numbers out of range and builds the user's grids and datum; after
 * that the getters read members alone. The setters change the members and write the registry
 * before they call Broadcast(), so a listener that reads the settings back finds the new state.
 */
#include "GEO/settings.h"

#include <cmath>

#include "GEO/datums.h"

namespace geo {

// Members are built in the order of their declaration, and this relies on it: registry values
// first, then the grids and the datum made from them, and only then mGridHeading, for which
// FindGrid() and FindDatum() may return one of these. Valid() runs before each lookup, so a stored
// GridId of -1 becomes LatLonDegMins and never reaches the table.
Settings_t::Settings_t(const win::RegKey_t& key)
    : mDatumId(key, L"DatumId", Datums_t::WGS84),
      mGridId(key, L"GridId", Grids_t::LatLonDegMins),
      mHeadingType(key, L"HeadingType", Headings_t::True),
      mUserMagVar(key, L"UserMagVar", 0.0),
      mUserGridReg(key),
      mLoranTDReg(key),
      mBeijing54Reg(key, L"Beijing54Grid", Grids_t::Beijing54),
      mXian80Reg(key, L"Xian80Grid", Grids_t::Xian80),
      mUserDatumReg(key),
      mUserGrid(mUserGridReg.Get()),
      mLoranTD(mLoranTDReg.Get()),
      mBeijing54(mBeijing54Reg.Get()),
      mXian80(mXian80Reg.Get()),
      mUserDatum(mUserDatumReg.Get()),
      mUserMagHeading(mUserMagVar.Get()),
      mGridHeading(FindDatum(Valid(mDatumId, gcDatumCount)), FindGrid(Valid(mGridId, gcGridCount))),
      mHeading(&FindHeading(Valid(mHeadingType, gcHeadingCount))) {}

void Settings_t::AddListener(SettingsListener_t* listener) const {
    base::Assert(listener != nullptr);
    // A set takes a listener once however often it is added, so one removal is enough.
    mListeners.insert(listener);
}

void Settings_t::RemoveListener(SettingsListener_t* listener) const {
    base::Assert(listener != nullptr);
    mListeners.erase(listener);
}

void Settings_t::Broadcast() const {
    for (SettingsListener_t* listener : mListeners) {
        listener->SettingsChanged();
    }
}

const Grid_t* Settings_t::FindOwnGrid(Grids_t type) const {
    switch (type) {
        case Grids_t::UserGrid:
            return &mUserGrid;
        case Grids_t::LoranTD:
            return &mLoranTD;
        case Grids_t::Beijing54:
            return &mBeijing54;
        case Grids_t::Xian80:
            return &mXian80;
        default:
            return nullptr;
    }
}

const Grid_t& Settings_t::FindGrid(Grids_t type) const {
    if (const Grid_t* const own = FindOwnGrid(type)) {
        return *own;
    }
    const auto grid = GridTable().find(type);
    base::Assert(grid != GridTable().end());
    return *grid->second;
}

void Settings_t::UseGrid(const Grid_t& grid) {
    mGridHeading.Grid(grid);
    mGridId.Set(grid.GridType());
    Broadcast();
}

void Settings_t::Grid(const Grid_t& grid) {
    // For the user's own kinds only the type counts: the given grid may be a temporary, and its
    // parameters are dropped in favour of those kept here.
    const Grid_t* const own = FindOwnGrid(grid.GridType());
    UseGrid(own == nullptr ? grid : *own);
}

void Settings_t::Grid(const Grids_t& type) {
    if (type != Grid().GridType()) {
        UseGrid(FindGrid(type));
    }
}

const Datum_t& Settings_t::FindDatum(Datums_t id) const {
    if (id == mUserDatum.id) {
        return mUserDatum;
    }
    const auto datum = PredefinedDatums().find({id, {}, 0, 0, 0});
    base::Assert(datum != PredefinedDatums().end());
    return *datum;
}

void Settings_t::UseDatum(const Datum_t& datum) {
    mGridHeading.Datum(datum);
    mDatumId.Set(datum.id);
    Broadcast();
}

void Settings_t::Datum(const Datum_t& datum) {
    UseDatum(datum.id == mUserDatum.id ? mUserDatum : datum);
}

void Settings_t::Datum(const Datums_t& id) {
    if (id == mUserDatum.id || id != Datum().id) {
        UseDatum(FindDatum(id));
    }
}

const Heading_t& Settings_t::FindHeading(Headings_t type) const {
    switch (type) {
        case Headings_t::AutoMagnetic:
            return mAutoMagHeading;
        case Headings_t::Grid:
            return mGridHeading;
        case Headings_t::True:
            return mTrueHeading;
        case Headings_t::UserMagnetic:
            return mUserMagHeading;
        case Headings_t::Cardinal:
            return mCardinalHeading;
    }
    throw base::except::Assert_t(__FILE__, __LINE__);
}

void Settings_t::Heading(const Headings_t& type) {
    if (type == mHeading->HeadingType()) {
        return;
    }
    // This points into the object itself; in a copy of the settings it would still point at the
    // heading of the first.
    mHeading = &FindHeading(type);
    mHeadingType.Set(type);
    Broadcast();
}

// The grids are changed in their places, so one that is in force stays so.
void Settings_t::UserGrid(const UserGrid_t& grid) {
    mUserGrid = grid;
    mUserGridReg.Set(grid);
    Broadcast();
}

void Settings_t::LoranTD(const LoranTD_t& grid) {
    mLoranTD = grid;
    mLoranTDReg.Set(grid);
    Broadcast();
}

void Settings_t::Beijing54(const Lon0Grid_t& grid) {
    mBeijing54 = grid;
    mBeijing54Reg.Set(grid);
    Broadcast();
}

void Settings_t::Xian80(const Lon0Grid_t& grid) {
    mXian80 = grid;
    mXian80Reg.Set(grid);
    Broadcast();
}

void Settings_t::UserDatum(const Datum_t& datum) {
    mUserDatum = datum;
    mUserDatumReg.Set(datum);
    if (Datum().id == mUserDatum.id) {
        mGridHeading.Datum(mUserDatum);
    }
    Broadcast();
}

void Settings_t::UserMagVar(const double& variation) {
    // NaN would come through the formula below as NaN, differ from the old value and be stored.
    // Thrown here, it leaves everything as it was.
    if (!std::isfinite(variation)) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    // 190 gives floor(370 / 360) = 1 turn, so -170. 180 gives one turn too, so -180, which keeps
    // the upper bound out.
    const double normalized = variation - std::floor((180 + variation) / 360) * 360;
    if (normalized != UserMagVar()) {
        mUserMagHeading.Variation(normalized);
        mUserMagVar.Set(normalized);
    }
    Broadcast();
}

Settings_t& Settings() {
    // Made at the first call and never destroyed, so it can still be used while other statics are
    // torn down at exit.
    static auto& settings = *new Settings_t(win::SettingsKey());
    return settings;
}

}  // namespace geo
