/*
 * Answers each question about the scale with the number it was built with, and hands itself out as
 * the projector. As that number can't change, listeners are ignored and needn't be removed.
 */
#pragma once

#include "MAP/view/scale.h"

namespace probe {

// A map view that stands still.
class PlainView_t : public map::Scale_t, public map::GeoProjectorIntf_t {
public:
    explicit PlainView_t(double scale) : mScale(scale) {}

    void AddListener(map::ScaleListener_t* /*listener*/) const override {}
    void RemoveListener(map::ScaleListener_t* /*listener*/) const override {}
    double MapScale(geo::Position_t& /*reference*/) const override { return mScale; }
    const map::GeoProjectorIntf_t& Projector() const override { return *this; }
    double MapScale() const override { return mScale; }

private:
    double mScale;
};

}  // namespace probe
