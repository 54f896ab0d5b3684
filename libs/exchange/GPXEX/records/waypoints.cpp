// `wpt`, and what an `rtept` has in common with it.
#include <concepts>

#include "GLO/text.h"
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

// Used in both directions: ReadWaypoint recognizes a photo by it and OpenPoint writes it.
constexpr wchar_t cPhotoType[] = L"photo";

// The three generations of the waypoint extension name their members alike. Each has those of the
// one before, and more.
template <typename Extension>
constexpr bool cHasAddress = !std::same_as<Extension, gpxx2::WaypointExtension_t>;
// True for the newest generation alone. These constants must be tested with if constexpr, since
// the older bindings have no such members and a plain if would not compile.
template <typename Extension>
constexpr bool cHasSamples = std::same_as<Extension, wptx1::WaypointExtension_t>;

// ----- Reading.

template <typename Address>
void TakeAddress(const Address& address, udb::Waypoint_t& waypoint) {
    std::wstring street;
    const wchar_t* separator = L"";
    for (const std::wstring& line : address.StreetAddress()) {
        // The exchange yields the empty separator for the first line and a line break for each
        // later one, so "a" and "b" become "a\nb" with no break at either end.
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
        // Starts without a category; Take fills it in from the number's optional attribute.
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
    // The enumerator passes through the binding's plain enum, so the cast rests on both enums
    // having the same order. Changing the order of DisplayMode_t would break this without a
    // compile error.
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
        // Replaces the whole list, so an extension without phone numbers leaves it empty.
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
    // The && stops at the first generation found, which keeps an older one from overwriting values
    // already read.
    if (!ReadExtension<wptx1::WaypointExtension_t>(extensions, gcWptx1, waypoint) &&
        !ReadExtension<gpxx3::WaypointExtension_t>(extensions, gcGpxx3, waypoint)) {
        ReadExtension<gpxx2::WaypointExtension_t>(extensions, gcGpxx2, waypoint);
    }
}

// As other programs fold a text.
std::wstring OnOneLine(const std::wstring& text) {
    std::wstring line;
    for (const wchar_t character : text) {
        if (!glo::IsWhitespace(character)) {
            line += character;
        } else if (!line.ends_with(L' ')) {
            line += L' ';
        }
    }
    return line;
}

bool Contains(const std::wstring& text, const std::wstring& part) {
    // Both texts are folded first, so they match even if their line breaks and blanks differ. An
    // empty part is found in any text.
    return OnOneLine(text).find(OnOneLine(part)) != text.npos;
}

// In lists of the stages and parking places of geocaches, `desc` is a short name and `cmt` the
// note. Elsewhere both may be one text with other blanks, which would grow with each exchange.
std::wstring DescriptionWithNote(Element_t point) {
    const std::wstring description = DescriptionIn(point);
    const std::wstring note = glo::TrimWhiteSpace(point.Child(u"cmt").Text());
    const bool isOfGeocache = point.Child(u"type").Text().starts_with(L"Waypoint|");
    // An empty note counts as contained, so it ends here as well. Only two texts that really
    // differ go on.
    if (!isOfGeocache || description.empty() || Contains(description, note)) {
        return description;
    }
    // The longer text is enough if it holds the other: "Parking" with the note "Parking north"
    // gives the note alone. "Stage 1" with "Look up" gives both on two lines. Once joined, the
    // text contains the note, so reading it again adds nothing.
    return Contains(note, description) ? note : description + L'\n' + note;
}

// The part that a wpt and an rtept share. The creation time is missing on purpose, since Add sets
// it last.
udb::Waypoint_t PlainWaypoint(Element_t point) {
    udb::Waypoint_t waypoint(point.Position());
    waypoint.Altitude(AltitudeIn(point));
    waypoint.Description(DescriptionWithNote(point));
    waypoint.Links(LinksIn(point));
    waypoint.Symbol(SymbolForName(point.Child(u"sym").Text()));
    return waypoint;
}

void TakePhotoFromLinks(udb::Waypoint_t& waypoint) {
    udb::Links_t links = waypoint.Links();
    if (links.empty()) {
        return;
    }
    // By convention the first link of a photo waypoint is its picture; OpenPoint puts it there. It
    // is taken out of the list so that it isn't kept twice.
    waypoint.PhotoPath(links.front());
    links.erase(links.begin());
    waypoint.Links(links);
    if (waypoint.HasPhoto()) {
        waypoint.RefreshThumbnail();
    }
}

// ----- Writing.

const wchar_t* DisplayModeWord(udb::DisplayMode_t mode) {
    switch (mode) {
        case udb::DisplayMode_t::SymbolOnly:
            return L"SymbolOnly";
        case udb::DisplayMode_t::SymbolAndDescription:
            return L"SymbolAndDescription";
        // Symbol and name is the word for its own mode and for any value not listed above.
        default:
            return L"SymbolAndName";
    }
}

void WriteText(Output_t& out, const std::wstring& text) {  // <a/> for an empty one, not <a></a>
    if (!text.empty()) {
        out.Text(text);
    }
}

void WriteAddress(Output_t& out, const Schema_t& schema, const udb::Waypoint_t& waypoint) {
    const std::wstring& street = waypoint.Address();
    // An address with all parts empty is not written at all.
    if (street.empty() && waypoint.City().empty() && waypoint.State().empty() &&
        waypoint.Country().empty() && waypoint.PostalCode().empty()) {
        return;
    }
    // The street is split in two: its first line, and all the rest with its breaks. "a\nb\nc"
    // gives "a" and "b\nc", which TakeAddress joins to the same text again.
    const std::size_t firstBreak = street.find(L'\n');
    out.Open({schema, L"Address"});
    out.Leaf({schema, L"StreetAddress"}, street.substr(0, firstBreak));
    out.Leaf({schema, L"StreetAddress"},
             firstBreak == street.npos ? L"" : street.substr(firstBreak + 1));
    out.Leaf({schema, L"City"}, waypoint.City());
    out.Leaf({schema, L"State"}, waypoint.State());
    out.Leaf({schema, L"Country"}, waypoint.Country());
    out.Leaf({schema, L"PostalCode"}, waypoint.PostalCode());
    out.Close();
}

// Of either generation that is written. The newer has all of the older one, and more.
void WriteExtension(Output_t& out, const Schema_t& schema, const udb::Waypoint_t& waypoint) {
    out.Open({schema, L"WaypointExtension"});
    out.Leaf({schema, L"Proximity"}, waypoint.Proximity());
    out.Leaf({schema, L"Temperature"}, waypoint.Temperature());
    out.Leaf({schema, L"Depth"}, waypoint.Depth());
    out.Leaf({schema, L"DisplayMode"}, DisplayModeWord(waypoint.DisplayMode()));
    out.OpenUnlessEmpty({schema, L"Categories"});
    for (const std::wstring& category : waypoint.UserCategories()) {
        out.Open({schema, L"Category"});
        WriteText(out, category);
        out.Close();
    }
    out.Close();
    WriteAddress(out, schema, waypoint);
    for (const udb::ContactInfo_t& contact : waypoint.ContactInfos()) {
        out.Open({schema, L"PhoneNumber"});
        if (contact.category.IsKnown()) {
            out.Attribute(L"Category", contact.category.GetValue());
        }
        WriteText(out, contact.value);
        out.Close();
    }
    // Samples and expiration exist only in the newest generation, which the reading side expresses
    // with cHasSamples.
    if (schema.uri == gcWptx1.uri) {
        out.Leaf({schema, L"Samples"}, waypoint.Samples());
        if (waypoint.Expiration().IsKnown()) {
            out.Leaf({schema, L"Expiration"}, waypoint.Expiration().GetValue().StrUtc());
        }
    }
    out.Close();
}

void WriteExtensions(const Export_t& job, const udb::Waypoint_t& waypoint) {
    Output_t& out = job.out;
    // Both may be written for one waypoint. Reading then uses only the newer one, so the two must
    // say the same.
    if (job.WritesVersion3()) {
        WriteExtension(out, gcGpxx3, waypoint);
    }
    if (job.WritesNewer()) {
        WriteExtension(out, gcWptx1, waypoint);
    }
    // Geocache data and creation time don't depend on the formats of the job.
    if (waypoint.GeocacheData().IsKnown()) {
        WriteGeocache(out, waypoint.GeocacheData().GetValue());
    }
    if (waypoint.CreationTime().IsKnown()) {
        out.Open({gcCtx, L"CreationTimeExtension"});
        out.Leaf({gcCtx, L"CreationTime"}, waypoint.CreationTime().GetValue().StrUtc());
        out.Close();
    }
}

// A waypoint that fails this still appears in the routes that use it, because WritePoint there
// finds it by its key. A mark that is missing or false doesn't hold the waypoint back.
bool IsWrittenByItself(const udb::WaypointId_t& key, const udb::Waypoint_t& waypoint) {
    const auto mark = waypoint.Extensions().GetExtension<udb::RouteOnlyMark_t>(0);
    return key.Type().IsUser() && !(mark && mark->GetValue());
}

}  // namespace

void WaypointReader_t::ReadWaypoint(Element_t point) {
    udb::Waypoint_t waypoint = PlainWaypoint(point);
    udb::WaypointType_t type = udb::WaypointType_t::User;
    if (point.Child(u"type").Text() == cPhotoType) {
        type = udb::WaypointType_t::Photo;
        // Runs before ReadGeocache is given the links, so the picture is no longer among them.
        TakePhotoFromLinks(waypoint);
    }
    const Element_t extensions = point.Child(u"extensions");
    ReadNewestExtension(extensions, waypoint);
    if (const auto geocache = ReadGeocache(extensions, waypoint.Links())) {
        waypoint.GeocacheData(*geocache);
        // A photo keeps its type even if it has geocache data; the data is stored either way.
        if (type == udb::WaypointType_t::User) {
            type = udb::WaypointType_t::Geocache;
        }
    }
    // Add runs before try_emplace does, so the waypoint is kept even if another has the same
    // place. The number already there stays, so route points refer to the first of them.
    mNumbers.try_emplace(PlaceOf(point), Add(point, type, std::move(waypoint)));
}

WaypointReader_t::Number_t WaypointReader_t::WaypointFor(Element_t routePoint) {
    // The current size is the number that Add is about to give. So nothing may be added between
    // this line and the call below. A wpt precedes the routes in GPX, so route points find the
    // waypoints already read and share them.
    const auto [entry, isNew] = mNumbers.try_emplace(PlaceOf(routePoint), mFound.size());
    if (isNew) {
        Add(routePoint, udb::WaypointType_t::MapPoint, PlainWaypoint(routePoint));
    }
    return entry->second;
}

void WaypointReader_t::SetFeature(Number_t number, const udb::MapIds_t& ids) {
    udb::Waypoint_t& waypoint = mFound[number].waypoint;
    // Saved and put back because setting the map ids may change the creation time. The number must
    // be used before Store, which empties mFound.
    const udb::Waypoint_t::Time_t created = waypoint.CreationTime();
    waypoint.DestinationMapIds(ids);
    waypoint.CreationTime(created);
}

WaypointReader_t::Keys_t WaypointReader_t::Store(const Import_t& import) {
    udb::Database_t& database = import.database;
    Keys_t keys;
    for (; !mFound.empty(); mFound.pop_front()) {
        ThrowIfCancelled(import.cancelled);
        const Found_t& found = mFound.front();
        // One key for each waypoint in the order of mFound, so keys[n] belongs to number n.
        // RouteReader_t::Store depends on that.
        keys.push_back(mKeys.Take(
            found.wantedKey, database.Waypoints(),
            [&](udb::WaypointId_t& unnamed) { database.wpt_new_key(unnamed); },
            [&](const udb::WaypointId_t& taken, int number) {
                // The numbered name has to respect the database's limit on length, which is why
                // this needs a lambda and not just the function.
                return udb::NumberedWptKey(taken, number, database.MaxNameLength());
            }));
        database.wpt_insert(keys.back(), found.waypoint);
    }
    return keys;
}

WaypointReader_t::Place_t WaypointReader_t::PlaceOf(Element_t point) {
    const geo::Position_t position = point.Position();
    // Upper case makes names that differ only in case equal, while latitude and longitude must
    // match exactly. Points with the same name at different positions stay apart.
    return {NameIn(point).UpperStr(), position.Lat(), position.Lon()};
}

WaypointReader_t::Number_t WaypointReader_t::Add(Element_t point, udb::WaypointType_t type,
                                                 udb::Waypoint_t waypoint) {
    waypoint.CreationTime(TimeIn(point));  // last, because other setters make one up
    mFound.push_back({{NameIn(point), type}, std::move(waypoint)});
    mKeys.Reserve(NameIn(point));
    // The index of the entry just pushed. It stays valid while reading, as entries are only added
    // at the end.
    return mFound.size() - 1;
}

void WriteWaypoints(const Export_t& job, WaypointExtensions_t& further) {
    for (const auto& [key, waypoint] : job.database.Waypoints()) {
        ThrowIfCancelled(job.cancelled);
        // Leaves out waypoints that live only through a route, which WriteRoutes writes with their
        // rtept.
        if (!IsWrittenByItself(key, waypoint)) {
            continue;
        }
        OpenPoint(job.out, L"wpt", key, waypoint);
        job.out.Open(L"extensions");
        WriteExtensions(job, waypoint);
        WriteFurtherExtensions(job.out, further, key);
        job.out.Close();
        // Ends the wpt that OpenPoint began.
        job.out.Close();
    }
}

// Leaves the element open so that the caller can add extensions, and the caller must close it.
// Both wpt and rtept are begun here.
void OpenPoint(Output_t& out, const wchar_t* name, const udb::WaypointId_t& key,
               const udb::Waypoint_t& waypoint) {
    const bool isPhoto = key.Type() == udb::WaypointType_t::Photo;
    udb::Links_t links = waypoint.Links();
    // The photo path goes in front even if it is empty, provided there are other links. Otherwise
    // reading would take the first ordinary link for the picture: with no path and a link X the
    // list is "", X, and X is still a link afterwards. With neither path nor links nothing is
    // added.
    if (isPhoto && !(links.empty() && waypoint.PhotoPath().empty())) {
        links.insert(links.begin(), waypoint.PhotoPath());
    }
    out.Open(name);
    out.Position(waypoint.Position());
    // The calls follow the order GPX demands: altitude and time, texts and links, symbol, then
    // type.
    WriteAltitudeAndTime(out, waypoint.Altitude(), waypoint.CreationTime());
    WriteTexts(out, key.Name(), waypoint.Description(), links);
    out.Leaf(L"sym", SymbolName(waypoint.Symbol()));
    if (isPhoto) {
        out.Leaf(L"type", cPhotoType);
    }
}

}  // namespace gpxex
