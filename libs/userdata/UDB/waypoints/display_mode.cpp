/*
 * Moves display modes in and out of documents and holds their names for the user. Both stream
 * operators pass the mode through AsKnownTo(), so the version of the document decides in reading
 * as well as in writing whether a thumbnail mode can come out.
 */
#include "UDB/waypoints/display_mode.h"

#include "UDB/impl/stored_form.h"
#include "UDB/impl/texts.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithThumbnailModes = 110;

// In a document of version 109, ThumbnailAndName (4) becomes SymbolAndName (1): the name stays and
// only the picture changes.
DisplayMode_t AsKnownTo(const doc::Document_t& document, DisplayMode_t mode) {
    if (document.DataVersion() >= cFirstVersionWithThumbnailModes) {
        return mode;
    }
    switch (mode) {
        case DisplayMode_t::Thumbnail:
            return DisplayMode_t::SymbolOnly;
        case DisplayMode_t::ThumbnailAndName:
            return DisplayMode_t::SymbolAndName;
        default:
            return mode;
    }
}

}  // namespace

const std::map<DisplayMode_t, std::wstring>& DisplayModeTable() {
    // Built at the first call and never deleted, so the reference stays good even while static
    // objects are destroyed at exit.
    static const auto& names = *new std::map<DisplayMode_t, std::wstring>{
        {DisplayMode_t::SymbolOnly, Text("IDS_UDB_18")},
        {DisplayMode_t::SymbolAndName, Text("IDS_UDB_19")},
        {DisplayMode_t::SymbolAndDescription, Text("IDS_UDB_20")},
        {DisplayMode_t::Thumbnail, Text("IDS_UDB_543")},
        {DisplayMode_t::ThumbnailAndName, Text("IDS_UDB_544")},
        {DisplayMode_t::NameOnly, Text("IDS_UDB_545")},
    };
    return names;
}

doc::Output_t& operator<<(doc::Output_t& out, const DisplayMode_t& mode) {
    return out << static_cast<int>(AsKnownTo(out, mode));
}

doc::Input_t& operator>>(doc::Input_t& in, DisplayMode_t& mode) {
    in.Deliver(AsKnownTo(in, ReadEnumeration(in, DisplayMode_t::Last)), mode);
    return in;
}

}  // namespace udb
