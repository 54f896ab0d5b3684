/*
 * Builds, measures, reverses and stores one leg of a route. Whatever sets a new line here also
 * derives the box from it, while reading takes both from the document. Read() and Write() go
 * through the same fields in the same order and with the same version tests, so a change to one
 * needs the same change in the other.
 */
#include "UDB/routes/path.h"

#include "GEO/with_alt.h"
#include "UDB/impl/stored_form.h"
#include "UDB/values/string.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithWideLinkType = 101;
constexpr unsigned short cFirstVersionWithExtFeatureId = 108;
constexpr unsigned short cFirstVersionWithSecondLine = 112;
constexpr unsigned short cFirstVersionWithoutAltitudes = 144;
constexpr unsigned short cFirstVersionWithAscent = 151;

// It is always written empty.
bool HasSecondLine(const doc::Document_t& document) {
    // True for versions 112 to 143.
    return document.DataVersion() >= cFirstVersionWithSecondLine &&
           document.DataVersion() < cFirstVersionWithoutAltitudes;
}

}  // namespace

Path_t::Path_t(Type_t type, std::uint32_t linkId, const ExtFeatureId_t& extFeatureId,
               std::uint32_t mapId, std::uint16_t linkType, Direction_t direction,
               const geo::Polyline_t& polyline)
    : type(type),
      linkId(linkId),
      extFeatureId(extFeatureId),
      mapId(mapId),
      linkType(linkType),
      direction(direction),
      mPolyline(polyline),
      mBox(polyline) {}

Path_t::Path_t(const geo::Position_t& from, const geo::Position_t& to) {
    // Type and direction keep the defaults of their fields, Direct and None.
    BuildFromDirect(from, to);
}

Path_t::Path_t(const geo::Position_t& from, const geo::Position_t& to, const geo::Polyline_t& shape)
    : type(Type_t::Shaped), direction(Direction_t::Forward) {
    mPolyline.push_back(from);
    mPolyline += shape;
    mPolyline.push_back(to);
    // Waits until both ends are in the line, since the shape alone need not reach them.
    mBox = geo::Box_t(mPolyline);
}

void Path_t::Polyline(const geo::Polyline_t& polyline) {
    mPolyline = polyline;
    mBox = geo::Box_t(mPolyline);
}

void Path_t::BuildFromDirect(const geo::Position_t& from, const geo::Position_t& to) {
    Polyline(geo::Line_t(from, to).GreatCircle());
}

double Path_t::Length() const {
    if (type != Type_t::Direct) {
        return mPolyline.length();
    }
    // Points between the ends add nothing to a direct leg. The test keeps front() and back() away
    // from an empty line.
    return mPolyline.empty() ? 0 : geo::Distance(mPolyline.front(), mPolyline.back());
}

glo::Optional_t<geo::Vector_t> Path_t::Vector() const {
    if (mPolyline.empty()) {
        return {};
    }
    return geo::Vector_t(geo::Line_t(mPolyline.front(), mPolyline.back()));
}

void Path_t::Reverse() {
    // A leg without a direction stays without one, but its line is still turned. The box needs no
    // change, as the points are the same.
    if (direction != Direction_t::None) {
        direction =
            direction == Direction_t::Forward ? Direction_t::Backward : Direction_t::Forward;
    }
    mPolyline.reverse();
}

void Path_t::Read(doc::Input_t& in) {
    // Starts from the defaults, which remain for what the version lacks: a document of version 107
    // gives no extFeatureId, ascent or descent.
    Path_t read;
    String_t name;
    in >> name;
    read.ident = name;
    read.type = ReadEnumeration(in, Type_t::Direct);
    in >> read.linkId >> read.mapId;
    if (in.DataVersion() >= cFirstVersionWithWideLinkType) {
        in >> read.linkType;
    } else {
        read.linkType = ReadValue<std::uint8_t>(in);
    }
    read.direction = ReadEnumeration(in, Direction_t::Backward);
    read.ReadLine(in);
    if (in.DataVersion() >= cFirstVersionWithExtFeatureId) {
        in >> read.extFeatureId;
    }
    if (HasSecondLine(in)) {
        // The content is not used, but it has to be consumed so that the next read starts at the
        // right place.
        Skip<geo::PolylineWithAlt_t, geo::BoxWithAlt_t>(in);
    }
    if (in.DataVersion() >= cFirstVersionWithAscent) {
        in >> read.ascent >> read.descent;
    }
    in.Deliver(std::move(read), *this);
}

void Path_t::Write(doc::Output_t& out) const {
    out << String_t(ident) << static_cast<int>(type) << linkId << mapId;
    if (out.DataVersion() >= cFirstVersionWithWideLinkType) {
        out << linkType;
    } else {
        // There is only one byte for it in these versions, so a link type above 255 keeps just its
        // low eight bits: 300 is written as 44.
        out << static_cast<std::uint8_t>(linkType);
    }
    out << static_cast<int>(direction);
    WriteLine(out);
    if (out.DataVersion() >= cFirstVersionWithExtFeatureId) {
        out << extFeatureId;
    }
    if (HasSecondLine(out)) {
        out << geo::PolylineWithAlt_t() << geo::BoxWithAlt_t();
    }
    if (out.DataVersion() >= cFirstVersionWithAscent) {
        out << ascent << descent;
    }
}

void Path_t::ReadLine(doc::Input_t& in) {
    if (in.DataVersion() >= cFirstVersionWithoutAltitudes) {
        in >> mPolyline >> mBox;
    } else {
        // The document has altitudes here and a leg has none, so line and box are converted to
        // their plain forms.
        mPolyline = geo::Polyline_t(ReadValue<geo::PolylineWithAlt_t>(in));
        mBox = geo::Box_t(ReadValue<geo::BoxWithAlt_t>(in));
    }
}

void Path_t::WriteLine(doc::Output_t& out) const {
    if (out.DataVersion() >= cFirstVersionWithoutAltitudes) {
        out << mPolyline << mBox;
    } else {
        out << geo::PolylineWithAlt_t(mPolyline) << geo::BoxWithAlt_t(mBox);
    }
}

}  // namespace udb
