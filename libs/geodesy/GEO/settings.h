#pragma once

#include <set>

#include "GEO/heading.h"
#include "GEO/settings_reg.h"

namespace geo {

class SettingsListener_t {
public:
    virtual ~SettingsListener_t() = default;
    virtual void SettingsChanged() = 0;
};

// How the user wants to see and type positions: the grid, the datum and the kind of heading in
// force, and the grids and the datum that users describe themselves.
//
// Everything is kept in the registry: read once, and written with every change, and listeners are
// notified at once. There is no lock: use it on the main thread. Numbers of grids, datums and
// headings that do not exist end the process.
class Settings_t {
public:
    explicit Settings_t(const win::RegKey_t& key);
    Settings_t(const Settings_t&) = delete;
    Settings_t& operator=(const Settings_t&) = delete;

    // Listeners are not owned. None may be added or removed during a notification.
    void AddListener(SettingsListener_t* listener) const;
    void RemoveListener(SettingsListener_t* listener) const;
    void Broadcast() const;

    const Grid_t& Grid() const { return mGridHeading.Grid(); }
    // A grid of the user's own kind stands for the one kept here. Any other must live as long as it
    // is in force, as those of GridTable() do.
    void Grid(const Grid_t& grid);
    void Grid(const Grids_t& type);  // tells nobody when it is in force already
    const Grid_t& FindGrid(Grids_t type) const;

    const Datum_t& Datum() const { return mGridHeading.Datum(); }
    void Datum(const Datum_t& datum);
    void Datum(const Datums_t& id);  // tells nobody when it is in force already, and not the user's
    const Datum_t& FindDatum(Datums_t id) const;

    const Heading_t& Heading() const { return *mHeading; }
    void Heading(const Headings_t& type);  // tells nobody when it is in force already
    const Heading_t& FindHeading(Headings_t type) const;

    // Sets the parameters of one of the user's grids, or of the datum. To select it, use Grid() or
    // Datum().
    void UserGrid(const UserGrid_t& grid);
    void LoranTD(const LoranTD_t& grid);
    void Beijing54(const Lon0Grid_t& grid);
    void Xian80(const Lon0Grid_t& grid);
    void UserDatum(const Datum_t& datum);

    // Degrees, east positive; brought to where -180 <= variation < 180.
    double UserMagVar() const { return mUserMagHeading.Variation(); }
    void UserMagVar(const double& variation);

private:
    const Grid_t* FindOwnGrid(Grids_t type) const;
    void UseGrid(const Grid_t& grid);
    void UseDatum(const Datum_t& datum);

    mutable std::set<SettingsListener_t*> mListeners;

    win::RegValue_t<Datums_t> mDatumId;
    win::RegValue_t<Grids_t> mGridId;
    win::RegValue_t<Headings_t> mHeadingType;
    win::RegValue_t<double> mUserMagVar;
    UserGridReg_t mUserGridReg;
    LoranTDReg_t mLoranTDReg;
    Lon0GridReg_t mBeijing54Reg;
    Lon0GridReg_t mXian80Reg;
    UserDatumReg_t mUserDatumReg;

    UserGrid_t mUserGrid;
    LoranTD_t mLoranTD;
    Lon0Grid_t mBeijing54;
    Lon0Grid_t mXian80;
    Datum_t mUserDatum;

    TrueHeading_t mTrueHeading;
    AutoMagHeading_t mAutoMagHeading;
    UserMagHeading_t mUserMagHeading;
    CardinalHeading_t mCardinalHeading;
    GridHeading_t mGridHeading;  // knows the grid and the datum in force
    const Heading_t* mHeading;
};

Settings_t& Settings();

}  // namespace geo
