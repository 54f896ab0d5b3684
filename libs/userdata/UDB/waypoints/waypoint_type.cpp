#include "UDB/waypoints/waypoint_type.h"

#include <map>

#include "UDB/impl/stored_form.h"
#include "UDB/impl/texts.h"

namespace udb {

namespace {

using Type_t = WaypointType_t::Type_t;

constexpr unsigned short cFirstVersionWithPhotos = 109;
constexpr unsigned short cFirstVersionWithAllTypes = 155;

Type_t LastTypeOf(unsigned short dataVersion) {
    if (dataVersion >= cFirstVersionWithAllTypes) {
        return Type_t::Last;
    }
    return dataVersion >= cFirstVersionWithPhotos ? Type_t::Photo : Type_t::MapLine;
}

const std::map<Type_t, std::wstring>& TypeStrings() {
    static const auto& texts = *new std::map<Type_t, std::wstring>{
        {Type_t::User, Text("IDS_UDB_140")},
        {Type_t::Airport, Text("IDS_UDB_128")},
        {Type_t::DeviceClass2, Text("IDS_UDB_141")},
        {Type_t::DeviceClass3, Text("IDS_UDB_142")},
        {Type_t::DeviceClass4, Text("IDS_UDB_143")},
        {Type_t::DeviceClass5, Text("IDS_UDB_144")},
        {Type_t::DeviceClass6, Text("IDS_UDB_145")},
        {Type_t::DeviceClass7, Text("IDS_UDB_146")},
        {Type_t::MapPoint, Text("IDS_UDB_147")},
        {Type_t::MapArea, Text("IDS_UDB_148")},
        {Type_t::MapIntersection, Text("IDS_UDB_149")},
        {Type_t::MapAddress, Text("IDS_UDB_150")},
        {Type_t::MapLine, Text("IDS_UDB_151")},
        {Type_t::DeviceClass13, Text("IDS_UDB_542")},
    };
    return texts;
}

}  // namespace

bool WaypointType_t::IsUser() const {
    switch (mType) {
        case User:
        case Photo:
        case Annotation:
        case Video:
        case Geocache:
        case OtherUser:
        case Adventure:
            return true;
        default:
            return false;
    }
}

const std::wstring& WaypointType_t::String() const {
    const auto found = TypeStrings().find(mType);
    if (found == TypeStrings().end()) {
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return found->second;
}

void WaypointType_t::Read(doc::Input_t& in) {
    in.Deliver(ReadEnumeration(in, Last), mType);
}

void WaypointType_t::Write(doc::Output_t& out) const {
    out << static_cast<int>(mType > LastTypeOf(out.DataVersion()) ? User : mType);
}

}  // namespace udb
