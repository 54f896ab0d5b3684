/*
 * Describes the XML of an adventure's metadata file as C++ types, from the root Adventure_t down
 * to its parts. Each element hands its members to the XML library through XML_MEMBERS or XML_ROOT,
 * so a new member has to be added to that list as well. Optional_t marks what may be absent and
 * Vector_t what may repeat; other members are required. Two converters narrow the built-in types
 * by throwing on values out of range.
 */
#pragma once

#include <cmath>

#include "XML/members.h"

// The metadata file of an adventure.
namespace qadv1 {

inline constexpr xml::MakerUri_t gXmlNamespace("/xmlschemas/BrelkoAdventure/v1");

template <int largest>
struct DegreesConverter_t : xml::decimalConverter_t {
    static void CheckData(double degrees) {
        // Written as a negation so that NaN is refused too: each comparison with it is false, and
        // "degrees > largest" would let it through.
        if (!(std::abs(degrees) <= largest)) {
            throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
        }
    }
};

// Only the empty text is refused here; one made of blanks passes this check.
struct NonZeroTokenConverter_t : xml::stringConverter_t {
    static void CheckData(const std::wstring& text) {
        if (text.empty()) {
            throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
        }
    }
};

using LatitudeType_t = xml::SchemaBuiltIn_t<DegreesConverter_t<90>>;
using LongitudeType_t = xml::SchemaBuiltIn_t<DegreesConverter_t<180>>;
using NonZeroToken_t = xml::SchemaBuiltIn_t<NonZeroTokenConverter_t>;

// Holds elements as wildcards, without types of their own in this schema.
struct Extensions_t : xml::Element_t {
    xml::KeptWildcards_t Elements;
    XML_MEMBERS(Extensions_t, Elements)
};

// A file that belongs to the adventure on a device.
struct Item_t : xml::Element_t {
    NonZeroToken_t DataType;
    xml::string_t Location;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(Item_t, DataType, Location, Extensions)
};

// Latitude and longitude are both required, so a position is either complete or left out as a
// whole.
struct StartPosition_t : xml::Element_t {
    LatitudeType_t Lat;
    LongitudeType_t Lon;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(StartPosition_t, Lat, Lon, Extensions)
};

struct Tags_t : xml::Element_t {
    xml::Vector_t<xml::string_t> Tag;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(Tags_t, Tag, Extensions)
};

struct Waypoint_t : xml::Element_t {
    xml::string_t ID;
    // Whole metres only: a fraction of a distance does not survive in the file.
    xml::unsignedInt_t DistanceFromOrigin;  // metres along the main track
    xml::Optional_t<Extensions_t> Extensions;
    // An attribute of the element, unlike its other members, and it may be missing.
    xml::Optional_t<xml::Attribute_t<xml::string_t>> WptType;
    XML_MEMBERS(Waypoint_t, ID, DistanceFromOrigin, Extensions, WptType)
};

struct Order_t : xml::Element_t {
    // The list may be empty, which differs from an adventure that has no Order_t at all.
    xml::Vector_t<Waypoint_t> Waypoints;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(Order_t, Waypoints, Extensions)
};

struct CoverPhoto_t : xml::Element_t {
    xml::string_t ID;
    xml::string_t FileName;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(CoverPhoto_t, ID, FileName, Extensions)
};

// Only the text is required; a comment may lack its reviewer, time and title.
struct Comment_t : xml::Element_t {
    xml::Optional_t<xml::string_t> Reviewer;
    xml::Optional_t<xml::dateTime_t> TimeStamp;
    xml::Optional_t<xml::string_t> Title;
    xml::string_t Text;
    xml::Optional_t<xml::string_t> URL;
    xml::Optional_t<Extensions_t> Extensions;
    XML_MEMBERS(Comment_t, Reviewer, TimeStamp, Title, Text, URL, Extensions)
};

struct Adventure_t : xml::Wildcard_t {
    xml::string_t GlobalId;
    xml::Optional_t<xml::string_t> ServerId;
    xml::string_t Name;
    xml::Vector_t<Item_t> Item;
    xml::Optional_t<xml::string_t> Author;
    xml::Optional_t<xml::string_t> AuthorDisplayName;
    xml::string_t Description;
    xml::Optional_t<StartPosition_t> StartPosition;
    xml::string_t Activity;
    xml::Optional_t<xml::unsignedInt_t> Distance;
    xml::Optional_t<xml::decimal_t> Duration;
    xml::Optional_t<xml::decimal_t> Ascent;
    xml::Optional_t<xml::decimal_t> Descent;
    // The type rules out 0 but sets no upper limit, so the range of 1 to 5 is not enforced here.
    xml::positiveInteger_t Difficulty;
    xml::Optional_t<xml::float_t> Rating;
    xml::Optional_t<xml::unsignedInt_t> NumRatings;
    // The track is named by text, and XML can't carry control characters. A name that holds them
    // comes back altered, and adv::Adventure_t::FindMainTrack has to match it.
    xml::string_t MainTrackId;
    xml::Optional_t<Tags_t> Tags;
    xml::Optional_t<xml::string_t> DeviceName;
    xml::Optional_t<Order_t> WaypointOrder;
    xml::Optional_t<CoverPhoto_t> CoverPhoto;
    xml::Vector_t<Comment_t> Comment;
    xml::Optional_t<xml::dateTime_t> DatePosted;
    xml::Optional_t<Extensions_t> Extensions;
    // The root states its element name itself, as a document begins with it.
    XML_ROOT(Adventure_t, L"Adventure", GlobalId, ServerId, Name, Item, Author, AuthorDisplayName,
             Description, StartPosition, Activity, Distance, Duration, Ascent, Descent, Difficulty,
             Rating, NumRatings, MainTrackId, Tags, DeviceName, WaypointOrder, CoverPhoto, Comment,
             DatePosted, Extensions)
};

// Ties the namespace, with Adventure_t as its root, to the schema file kept in the adv library.
inline xml::Namespaces_t Namespaces() {
    return xml::NamespaceWith<Adventure_t>(
        gXmlNamespace, {.library = L"adv", .file = L"QADV1/BrelkoAdventurev1.xsd"});
}

}  // namespace qadv1
