#include "IOX/records/category.h"

#include "UDB/waypoints/category_names.h"

namespace iox {

void D120WptCat_t::ProduceWaypointCategoryName(std::size_t index) const {
    if (!mName.text.empty()) {
        udb::WaypointCategoryNames().SetCategoryName(index, mName.text);
    }
}

void D120WptCat_t::Read(iol::FrameStream_t& in) {
    mName.Read(in);
    mName.text = mName.text.substr(0, udb::WaypointCategoryNames_t::gcMaxLength);
}

}  // namespace iox
