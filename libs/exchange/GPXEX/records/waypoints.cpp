// `wpt`, and what an `rtept` has in common with it.
#include <concepts>

#include "GPXEX/bindings/ctx.h"
#include "GPXEX/bindings/gpxx2.h"
#include "GPXEX/bindings/gpxx3.h"
#include "GPXEX/bindings/wptx1.h"
#include "GPXEX/records/geocaches.h"
#include "GPXEX/records/records.h"
#include "GPXEX/values/symbols.h"
#include "GPXEX/values/times.h"
#include "UDB/extensions/route_only_mark.h"

namespace gpxex {

namespace {

using xml::WritableText;

constexpr wchar_t cPhotoType[] = L"photo";

// The three generations of the waypoint extension name their members alike. Each has those of the
// one before, and more.
template <typename Extension>
constexpr bool cHasAddress = !std::same_as<Extension, gpxx2::WaypointExtension_t>;
template <typename Extension>
constexpr bool cHasSamples = std::same_as<Extension, wptx1::WaypointExtension_t>;

// ----- Reading.

template <typename Address>
void TakeAddress(const Address& address, udb::Waypoint_t& waypoint) {
    std::wstring street;
    const wchar_t* separator = L"";
    for (const std::wstring& line : address.StreetAddress()) {
        street += std::exchange(separator, L"\n") + line;
    }
    waypoint.Address(street);
    waypoint.City(TextOf(address.City()));
    waypoint.State(TextOf(address.State()));
    waypoint.Country(TextOf(address.Country()));
    waypoint.PostalCode(TextOf(address.PostalCode()));
}

template <typename Numbers>
udb::Waypoint_t::ContactInfos_t ContactsOf(const Numbers& numbers) {
    udb::Waypoint_t::ContactInfos_t contacts;
    for (const auto& number : numbers) {
        udb::ContactInfo_t& contact = contacts.emplace_back(number, std::nullopt);
        Take(number.Category(), contact.category);
    }
    return contacts;
}

// False when the waypoint has none of this generation.
template <typename Extension>
bool ReadExtension(Element_t extensions, const Schema_t& schema, udb::Waypoint_t& waypoint) {
    const auto extension = FindExtension<Extension>(extensions, schema, u"WaypointExtension");
    if (!extension) {
        return false;
    }
    waypoint.Proximity(ValueOf<double>(extension->Proximity()));
    waypoint.Temperature(ValueOf<double>(extension->Temperature()));
    waypoint.Depth(ValueOf<double>(extension->Depth()));
    if (const auto& mode = extension->DisplayMode()) {  // numbered as ours
        const typename Extension::DisplayMode_type::value number = *mode;
        waypoint.DisplayMode(static_cast<udb::DisplayMode_t>(number));
    }
    if (const auto& categories = extension->Categories()) {
        waypoint.UserCategories({categories->Category().begin(), categories->Category().end()});
    }
    if constexpr (cHasAddress<Extension>) {
        if (const auto& address = extension->Address()) {
            TakeAddress(*address, waypoint);
        }
        waypoint.ContactInfos(ContactsOf(extension->PhoneNumber()));
    }
    if constexpr (cHasSamples<Extension>) {
        waypoint.Samples(ValueOf<int>(extension->Samples()));
        if (const auto& expiration = extension->Expiration()) {
            waypoint.Expiration(TimeOf(*expiration));
        }
    }
    return true;
}

// The newest that is there hides the others, also in what it lacks.
void ReadNewestExtension(Element_t extensions, udb::Waypoint_t& waypoint) {
    if (!ReadExtension<wptx1::WaypointExtension_t>(extensions, gcWptx1, waypoint) &&
        !ReadExtension<gpxx3::WaypointExtension_t>(extensions, gcGpxx3, waypoint)) {
        ReadExtension<gpxx2::WaypointExtension_t>(extensions, gcGpxx2, waypoint);
    }
}

udb::Waypoint_t PlainWaypoint(Element_t point) {
    udb::Waypoint_t waypoint(point.Position());
    waypoint.Altitude(AltitudeIn(point));
    waypoint.Description(DescriptionIn(point));
    waypoint.Links(LinksIn(point));
    waypoint.Symbol(SymbolForName(point.Child(u"sym").Text()));
    return waypoint;
}

void TakePhotoFromLinks(udb::Waypoint_t& waypoint) {
    udb::Links_t links = waypoint.Links();
    if (links.empty()) {
        return;
    }
    waypoint.PhotoPath(links.front());
    links.erase(links.begin());
    waypoint.Links(links);
    if (waypoint.HasPhoto()) {
        waypoint.RefreshThumbnail();
    }
}

// ----- Writing.

template <typename Address>
std::optional<Address> AddressOf(const udb::Waypoint_t& waypoint) {
    const std::wstring& street = waypoint.Address();
    if (street.empty() && waypoint.City().empty() && waypoint.State().empty() &&
        waypoint.Country().empty() && waypoint.PostalCode().empty()) {
        return std::nullopt;
    }
    Address address;
    const std::size_t firstBreak = street.find(L'\n');
    const std::wstring rest = firstBreak == street.npos ? L"" : street.substr(firstBreak + 1);
    for (const std::wstring& line : {street.substr(0, firstBreak), rest}) {
        if (!line.empty()) {
            address.StreetAddress().push_back(WritableText(line));
        }
    }
    GiveText(waypoint.City(), address.City());
    GiveText(waypoint.State(), address.State());
    GiveText(waypoint.Country(), address.Country());
    GiveText(waypoint.PostalCode(), address.PostalCode());
    return address;
}

template <typename Mode>
typename Mode::value DisplayModeOf(udb::DisplayMode_t mode) {
    switch (mode) {
        case udb::DisplayMode_t::SymbolOnly:
            return Mode::SymbolOnly;
        case udb::DisplayMode_t::SymbolAndDescription:
            return Mode::SymbolAndDescription;
        default:
            return Mode::SymbolAndName;
    }
}

template <typename Extension>
Extension ExtensionOf(const udb::Waypoint_t& waypoint) {
    Extension extension;
    Give(waypoint.Proximity(), extension.Proximity());
    Give(waypoint.Temperature(), extension.Temperature());
    Give(waypoint.Depth(), extension.Depth());
    extension.DisplayMode(
        DisplayModeOf<typename Extension::DisplayMode_type>(waypoint.DisplayMode()));
    if (!waypoint.UserCategories().empty()) {
        typename Extension::Categories_type categories;
        for (const std::wstring& category : waypoint.UserCategories()) {
            categories.Category().push_back(WritableText(category));
        }
        extension.Categories(categories);
    }
    if (const auto address = AddressOf<typename Extension::Address_type>(waypoint)) {
        extension.Address(*address);
    }
    for (const udb::ContactInfo_t& contact : waypoint.ContactInfos()) {
        typename Extension::PhoneNumber_type number(WritableText(contact.value));
        if (contact.category.IsKnown()) {
            number.Category(WritableText(contact.category.GetValue()));
        }
        extension.PhoneNumber().push_back(number);
    }
    if constexpr (cHasSamples<Extension>) {
        Give(waypoint.Samples(), extension.Samples());
        if (waypoint.Expiration().IsKnown()) {
            extension.Expiration(DateTimeOf(waypoint.Expiration().GetValue()));
        }
    }
    return extension;
}

void WriteExtensions(const Export_t& job, const udb::Waypoint_t& waypoint) {
    if (job.WritesVersion3()) {
        WriteExtension(job.out, gpxx3::WaypointExtension,
                       ExtensionOf<gpxx3::WaypointExtension_t>(waypoint), gcGpxx3);
    }
    if (job.WritesNewer()) {
        WriteExtension(job.out, wptx1::WaypointExtension,
                       ExtensionOf<wptx1::WaypointExtension_t>(waypoint), gcWptx1);
    }
    if (waypoint.GeocacheData().IsKnown()) {
        WriteGeocache(job.out, waypoint.GeocacheData().GetValue());
    }
    if (waypoint.CreationTime().IsKnown()) {
        ctx::CreationTimeExtension_t creation;
        creation.CreationTime(DateTimeOf(waypoint.CreationTime().GetValue()));
        WriteExtension(job.out, ctx::CreationTimeExtension, creation, gcCtx);
    }
}

bool IsWrittenByItself(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    const auto mark = waypoint.Extensions().GetExtension<udb::RouteOnlyMark_t>(0);
    return key.Type().IsUser() && !(mark && mark->GetValue());
}

}  // namespace

WaypointReader_t::WaypointReader_t(Element_t root, Import_t import) : mRoot(root), mImport(import) {
    for (const Element_t& point : root.Children(u"wpt")) {
        mKeys.Reserve(NameIn(point));
    }
    for (const Element_t& route : root.Children(u"rte")) {
        for (const Element_t& point : route.Children(u"rtept")) {
            mKeys.Reserve(NameIn(point));
        }
    }
}

void WaypointReader_t::ReadWaypoints() {
    for (const Element_t& point : mRoot.Children(u"wpt")) {
        ThrowIfCancelled(mImport.cancelled);
        udb::Waypoint_t waypoint = PlainWaypoint(point);
        udb::WaypointType_t type = udb::WaypointType_t::User;
        if (point.Child(u"type").Text() == cPhotoType) {
            type = udb::WaypointType_t::Photo;
            TakePhotoFromLinks(waypoint);
        }
        const Element_t extensions = point.Child(u"extensions");
        ReadNewestExtension(extensions, waypoint);
        if (const auto geocache = ReadGeocache(extensions, waypoint.Links())) {
            waypoint.GeocacheData(*geocache);
            if (type == udb::WaypointType_t::User) {
                type = udb::WaypointType_t::Geocache;
            }
        }
        Store(point, type, waypoint);
    }
}

udb::WaypointId_t WaypointReader_t::WaypointFor(Element_t routePoint) {
    const auto stored = mStored.find(PlaceOf(routePoint));
    return stored != mStored.end()
               ? stored->second
               : Store(routePoint, udb::WaypointType_t::MapPoint, PlainWaypoint(routePoint));
}

WaypointReader_t::Place_t WaypointReader_t::PlaceOf(Element_t point) {
    const geo::Position_t position = point.Position();
    return {NameIn(point).UpperStr(), position.Lat(), position.Lon()};
}

udb::WaypointId_t WaypointReader_t::Store(Element_t point, udb::WaypointType_t type,
                                          udb::Waypoint_t waypoint) {
    udb::Database_t& database = mImport.database;
    const udb::WaypointId_t key = mKeys.Take(
        {NameIn(point), type}, database.Waypoints(),
        [&](udb::WaypointId_t& unnamed) { database.wpt_new_key(unnamed); },
        [&](const udb::WaypointId_t& taken, int number) {
            return udb::NumberedWptKey(taken, number, database.MaxNameLength());
        });
    waypoint.CreationTime(TimeIn(point));  // last, because other setters make one up
    database.wpt_insert(key, waypoint);
    mStored.try_emplace(PlaceOf(point), key);
    return key;
}

void WriteWaypoints(const Export_t& job, WaypointExtensions_t& further) {
    for (const auto& [key, waypoint] : job.database.Waypoints()) {
        ThrowIfCancelled(job.cancelled);
        if (!IsWrittenByItself(key, waypoint)) {
            continue;
        }
        OpenPoint(job.out, L"wpt", key, waypoint);
        job.out.Open(L"extensions");
        WriteExtensions(job, waypoint);
        WriteFurtherExtensions(job.out, further, key);
        job.out.Close();
        job.out.Close();
    }
}

void OpenPoint(Output_t& out, const wchar_t* name, const udb::WaypointId_t& key,
               const udb::Waypoint_t& waypoint) {
    const bool isPhoto = key.Type() == udb::WaypointType_t::Photo;
    udb::Links_t links = waypoint.Links();
    if (isPhoto && !(links.empty() && waypoint.PhotoPath().empty())) {
        links.insert(links.begin(), waypoint.PhotoPath());
    }
    out.Open(name);
    out.Position(waypoint.Position());
    WriteAltitudeAndTime(out, waypoint.Altitude(), waypoint.CreationTime());
    WriteTexts(out, key.Name(), waypoint.Description(), links);
    out.Leaf(L"sym", SymbolName(waypoint.Symbol()));
    if (isPhoto) {
        out.Leaf(L"type", cPhotoType);
    }
}

}  // namespace gpxex
