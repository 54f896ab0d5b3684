/*
 * Reads a category's name and cuts it to gcMaxLength characters.
 */
#include "IOX/records/category.h"

#include "UDB/waypoints/category_names.h"

namespace iox {

void D120WptCat_t::Read(iol::FrameStream_t& in) {
    mName.Read(in);
    mName.text = mName.text.substr(0, udb::WaypointCategoryNames_t::gcMaxLength);
}

}  // namespace iox
