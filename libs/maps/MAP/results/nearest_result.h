/*
 * Declares what a search for the nearest things returns, as a tree of classes. NearestResultIntf_t
 * is what a list needs, and MapNearestResultIntf_t adds the number, type and postal address with
 * defaults for a result that has none of them. Points, lines and areas share a template that keeps
 * the map and the feature, while addresses and crossings derive from the map result directly. Name
 * and position are fixed when a result is made; the address is read later.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "GDI/geometry.h"
#include "GEO/qmap_id.h"
#include "GLO/optional.h"
#include "GLO/smart_ptr.h"
#include "MAP/results/properties_display.h"
#include "MAP/symbols/symbol.h"
#include "MPL/map/map.h"
#include "UNT/nearest/address/nearest_address.h"

namespace map {

// Something that a view can list after a search for what is nearest. Shared, on one thread at a
// time. Heights and depths are metres.
class NearestResultIntf_t : public virtual glo::RefCounter_t {
public:
    using Metres_t = glo::Optional_t<double>;

    virtual std::wstring Name() const = 0;
    // Optional in the interface, but a result of a map is made with a position, so there
    // GetValue() can be called without a check.
    virtual glo::Optional_t<geo::Position_t> NearestPosition() const = 0;
    virtual Metres_t Elevation() const = 0;
    virtual Metres_t Depth() const = 0;

    virtual bool HasProperties() const = 0;
    virtual void DisplayProperties() const = 0;  // only if it has some

    virtual bool HasImage() const = 0;
    // Image() and ImageRect() are only for a result that has an image.
    virtual const gdi::CoreGraphicsImage_t& Image() const = 0;
    virtual gdi::Rect_t ImageRect() const = 0;
};

// A result of a map. Only points and addresses have a postal address, which is read at the first
// question; without extended information it is empty.
class MapNearestResultIntf_t : public NearestResultIntf_t {
public:
    struct PostalAddress_t {
        // All start empty, so ReadAddress() need only fill in what the map knows.
        std::wstring street{}, city{}, state{}, zip{}, country{}, phone{};
    };

    std::wstring Name() const override { return mName; }
    glo::Optional_t<geo::Position_t> NearestPosition() const override { return mPosition; }
    // An empty value means unknown, which is not the same as a height of 0.
    Metres_t Elevation() const override { return {}; }
    Metres_t Depth() const override { return {}; }
    bool HasProperties() const override { return false; }
    void DisplayProperties() const override;
    bool HasImage() const override { return false; }
    const gdi::CoreGraphicsImage_t& Image() const override;
    gdi::Rect_t ImageRect() const override;

    // The number of the feature. Addresses and crossings have gcNone, and type 0.
    virtual std::uint32_t FeatureId() const { return unt::gcNone; }
    // Type and subtype are 0 where there is no feature, so FeatureId() is the better test for one.
    virtual std::uint16_t Type() const { return 0; }
    virtual std::uint8_t SubType() const { return 0; }
    const MDB_qmap_id_type& QmapId() const { return mQmapId; }

    // For a point this tells whether an address can be read at all. Without it the strings below
    // are empty, but on a line, an area or a crossing asking for them is an error.
    virtual bool HasExtendedInfo() const { return false; }
    // These six return references into the kept address, which is not changed once read, so they
    // hold for as long as the result does.
    const std::wstring& Street() const { return Address().street; }
    const std::wstring& City() const { return Address().city; }
    const std::wstring& State() const { return Address().state; }
    const std::wstring& Zip() const { return Address().zip; }
    const std::wstring& Country() const { return Address().country; }
    const std::wstring& Phone() const { return Address().phone; }
    virtual bool PostalCodeIsBeforeCity() const;

protected:
    MapNearestResultIntf_t(std::wstring name, const geo::Position_t& position,
                           const MDB_qmap_id_type& qmapId)
        : mName(std::move(name)), mPosition(position), mQmapId(qmapId) {}

private:
    const PostalAddress_t& Address() const;
    // Called only through Address(), and so at most once if it succeeds.
    virtual PostalAddress_t ReadAddress() const;

    std::wstring mName;
    geo::Position_t mPosition;
    MDB_qmap_id_type mQmapId;
    // No value means not read yet, while an empty address means read and found empty. It changes
    // in const methods without a lock, which is why a result may be used by only one thread at a
    // time.
    mutable std::optional<PostalAddress_t> mAddress;
};

// The three overloads let the template below read feature_ref, type and subtype in one way,
// although a line keeps them in a member and a point has them itself. They return references into
// the argument, which must outlive them.
inline const unt::mdb_ual_type_tag& ShapeOf(const mpl::Area_t& area) {
    return area;
}
inline const unt::mdb_ual_type_tag& ShapeOf(const mpl::Line_t& line) {
    return line.shape;
}
inline const mpl::Point_t& ShapeOf(const mpl::Point_t& point) {
    return point;
}

template <typename Feature>
class MapFeatureNearestResult_t : public MapNearestResultIntf_t {
public:
    // Map and feature are copied into the result, so it does not refer to the caller's objects
    // after the search.
    MapFeatureNearestResult_t(const mpl::Map_t& map, const std::wstring& name,
                              const Feature& feature, const geo::Position_t& position,
                              const Metres_t& elevation, const Metres_t& depth,
                              const MDB_qmap_id_type& qmapId)
        : MapNearestResultIntf_t(name, position, qmapId),
          mMap(map),
          mFeature(feature),
          mElevation(elevation),
          mDepth(depth) {}

    Metres_t Elevation() const override { return mElevation; }
    Metres_t Depth() const override { return mDepth; }
    bool HasProperties() const override {
        // Asked anew at each call, and for a point this may read the map.
        return PropertiesDisplay().HasProperties(mFeature, mMap);
    }
    std::uint32_t FeatureId() const override { return ShapeOf(mFeature).feature_ref; }
    std::uint16_t Type() const override { return ShapeOf(mFeature).type; }
    std::uint8_t SubType() const override { return ShapeOf(mFeature).subtype; }

protected:
    const mpl::Map_t mMap;
    const Feature mFeature;

private:
    // Given by the search and not worked out here; either may be unknown.
    Metres_t mElevation, mDepth;
};

class MapPointNearestResult_t : public MapFeatureNearestResult_t<mpl::Point_t> {
public:
    MapPointNearestResult_t(const mpl::Map_t& map, const std::wstring& name,
                            const mpl::Point_t& point, const Metres_t& elevation,
                            const Metres_t& depth, const MDB_qmap_id_type& qmapId);

    void DisplayProperties() const override;
    bool HasImage() const override;
    const gdi::CoreGraphicsImage_t& Image() const override { return mSymbol.Image(); }
    // The rectangle starts at a default point and has the size of the symbol, so it tells the
    // extent of the image and not a place on the screen.
    gdi::Rect_t ImageRect() const override { return {gdi::Point_t(), mSymbol.Size()}; }
    // poi_ref leads to the extended record, and gcNone means that the point has none.
    bool HasExtendedInfo() const override { return mFeature.poi_ref != unt::gcNone; }
    bool PostalCodeIsBeforeCity() const override { return mMap.PostalCodeIsBeforeCity(); }

private:
    PostalAddress_t ReadAddress() const override;

    // Made in the constructor, so HasImage() and ImageRect() need no access to the map.
    Symbol_t mSymbol;
};

// The constructor is inherited, as a line adds no data of its own, only its way to show
// properties.
class MapLineNearestResult_t : public MapFeatureNearestResult_t<mpl::Line_t> {
public:
    using MapFeatureNearestResult_t::MapFeatureNearestResult_t;
    void DisplayProperties() const override;
};

class MapAreaNearestResult_t : public MapFeatureNearestResult_t<mpl::Area_t> {
public:
    using MapFeatureNearestResult_t::MapFeatureNearestResult_t;
    void DisplayProperties() const override;
};

class MapAddressNearestResult_t : public MapNearestResultIntf_t {
public:
    MapAddressNearestResult_t(const mpl::Map_t& map, const std::wstring& name,
                              const unt::MDB_nrst_adr_tag_type& address,
                              const geo::Position_t& position, const MDB_qmap_id_type& qmapId);

    // True without asking PropertiesDisplay(), because an address has a page of its own whatever
    // it holds.
    bool HasProperties() const override { return true; }
    void DisplayProperties() const override;
    bool HasExtendedInfo() const override { return true; }
    bool PostalCodeIsBeforeCity() const override { return mMap.PostalCodeIsBeforeCity(); }

private:
    PostalAddress_t ReadAddress() const override;

    mpl::Map_t mMap;
    // The record that the search found, from which city and code are read. It hides the private
    // mAddress of the base, which keeps the text once read.
    unt::MDB_nrst_adr_tag_type mAddress;
};

// Has only a name made of its roads, in the order given, and a position. The defaults of the base
// serve for the rest: no feature, properties, image or address.
class MapIntersectionNearestResult_t : public MapNearestResultIntf_t {
public:
    MapIntersectionNearestResult_t(const std::vector<std::wstring>& roads,
                                   const geo::Position_t& position, const MDB_qmap_id_type& qmapId);
};

}  // namespace map
