#pragma once

#include <cstddef>
#include <set>
#include <string>

#include "DOC/fwd.h"
#include "UDB/maps/map.h"

namespace udb {

// The label of the card or device that a database's maps go to: the user's own, or one that follows
// the names of the maps.
class Volume_t {
public:
    static constexpr std::size_t gcMaxLabelLength = 50;

    Volume_t() = default;  // labelled automatically
    explicit Volume_t(const std::wstring& label) { Label(label); }

    const std::wstring& Label() const { return mLabel; }
    void Label(const std::wstring& label);  // cuts it, and ends automatic labelling

    bool IsAutoLabel() const { return mIsAutoLabel; }
    void IsAutoLabel(bool isAutoLabel) { mIsAutoLabel = isAutoLabel; }
    // Joins the names of the maps, if the volume is labelled automatically.
    void AutoLabel(const std::set<Map_t>& maps);

    void Read(doc::Input_t& in);  // takes a label of any length
    void Write(doc::Output_t& out) const;

    friend bool operator==(const Volume_t&, const Volume_t&) = default;

private:
    std::wstring mLabel;
    bool mIsAutoLabel = true;
};

}  // namespace udb
