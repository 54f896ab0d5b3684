/*
 * Sets, builds, stores and loads a volume's label. A label set by hand ends the automatic one,
 * which AutoLabel otherwise rebuilds from the maps in their set order.
 */
#include "UDB/maps/volume.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/values/string.h"

namespace udb {

void Volume_t::Label(const std::wstring& label) {
    mLabel = label.substr(0, gcMaxLabelLength);
    mIsAutoLabel = false;
}

void Volume_t::AutoLabel(const std::set<Map_t>& maps) {
    if (!mIsAutoLabel) {
        return;
    }
    std::wstring label;
    // Stops at 50 characters, since further names would be cut off anyway.
    for (auto map = maps.begin(); map != maps.end() && label.size() < gcMaxLabelLength; ++map) {
        label += (map == maps.begin() ? L"" : L", ") + map->Name().Str();
    }
    mLabel = label.substr(0, gcMaxLabelLength);
}

void Volume_t::Read(doc::Input_t& in) {
    String_t label;
    bool isAutoLabel = false;
    in >> label >> isAutoLabel;
    // After a failed read both members keep their values.
    if (!in.Failed()) {
        mLabel = label;
        mIsAutoLabel = isAutoLabel;
    }
}

void Volume_t::Write(doc::Output_t& out) const {
    out << String_t(mLabel) << mIsAutoLabel;
}

}  // namespace udb
