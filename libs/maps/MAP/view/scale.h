#pragma once

#include "GEO/position.h"

// What drawing asks of the map view that it serves. The view implements these interfaces.
namespace map {

// Turns places into pixels. Of that, this library needs only the scale.
class GeoProjectorIntf_t {
public:
    virtual ~GeoProjectorIntf_t() = default;

    // The semicircles of map that a pixel covers. Always above 0.
    virtual double MapScale() const = 0;
};

class ScaleListener_t {
public:
    virtual ~ScaleListener_t() = default;

    virtual void ScreenSizeChanged() = 0;
    virtual void ScaleUpdated() = 0;  // the map scale or the reference position
    virtual void ScaleInitialized() {}
};

// The view's scale. It must outlive its listeners, and tell them of each change.
class Scale_t {
public:
    virtual ~Scale_t() = default;

    virtual void AddListener(ScaleListener_t* listener) const = 0;
    virtual void RemoveListener(ScaleListener_t* listener) const = 0;

    // The semicircles of map that a pixel covers, and the place from which patterns are laid out.
    virtual double MapScale(geo::Position_t& reference) const = 0;
    virtual const GeoProjectorIntf_t& Projector() const = 0;
};

// What the view knows of the maps that it shows, for the notice about missing detail.
class ScaleInfoIntf_t {
public:
    virtual ~ScaleInfoIntf_t() = default;

    virtual bool MayNeedNotice() const = 0;
    virtual bool ShowsOnlyBaseMap() const = 0;
    virtual unsigned char HighestResolution() const = 0;  // that the shown maps have
};

}  // namespace map
