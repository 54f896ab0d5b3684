#pragma once

#include <memory>

namespace udb {

class Track_t;
struct Trackpoint_t;

// Decides what becomes of the points that Track_t::FilteredAppend() is given.
class TrackFilterIntf_t {
public:
    virtual ~TrackFilterIntf_t() = default;
    // True when the filter left a point out.
    virtual bool Filter(Track_t& track, const Trackpoint_t& point, bool recalc) = 0;
    virtual std::unique_ptr<TrackFilterIntf_t> Clone() const = 0;
};

class TrackFilter_t : public TrackFilterIntf_t {
public:
    bool isEnabled = true;
};

// Appends every point.
class NullFilter_t : public TrackFilter_t {
public:
    bool Filter(Track_t& track, const Trackpoint_t& point, bool recalc) override;
    std::unique_ptr<TrackFilterIntf_t> Clone() const override {
        return std::make_unique<NullFilter_t>(*this);
    }
};

}  // namespace udb
