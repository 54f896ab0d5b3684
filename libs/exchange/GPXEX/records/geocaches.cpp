// `cache` has no binding: one would stop at the first child that it does not know, and listings
// have many such.
#include "GPXEX/records/geocaches.h"

#include <algorithm>

#include "GPXEX/bindings/sfx1.h"
#include "GPXEX/records/common.h"
#include "base/string.h"

namespace gpxex {

namespace {

using Data_t = udb::GeocacheData_t;

// ----- Reading.

std::vector<Data_t::Person_t> PersonsIn(Element_t parent, const char16_t* name) {
    std::vector<Data_t::Person_t> persons;
    for (const Element_t& person : parent.Children(name)) {
        persons.push_back({person.Attribute(u"id"), person.Text()});
    }
    return persons;
}

std::vector<Data_t::Description_t> DescriptionsIn(Element_t cache, const char16_t* name) {
    std::vector<Data_t::Description_t> descriptions;
    for (const Element_t& description : cache.Children(name)) {
        // Only `True`, in any case, marks HTML; every other value, such as `1`, makes the
        // description plain text.
        descriptions.push_back({description.Text(), base::string::NoCaseEqual(
                                                        description.Attribute(u"html"), L"True")});
    }
    return descriptions;
}

// Date and type stay texts and are not parsed, so an unusual form can't fail here and WriteLog()
// gives it back.
Data_t::Log_t ReadLog(Element_t element) {
    Data_t::Log_t log;
    log.id = element.Attribute(u"id");
    log.date = element.Child(u"date").Text();
    log.type = element.Child(u"type").Text();
    log.finders = PersonsIn(element, u"finder");
    for (const Element_t& text : element.Children(u"text")) {
        log.AddText({text.Text(), text.Attribute(u"encoded")});
    }
    for (const Element_t& place : element.Children(u"log_wpt")) {
        // A place that lacks a coordinate is skipped before Position() is asked for it, and the
        // log keeps its other places.
        if (place.Attribute(u"lat").empty() || place.Attribute(u"lon").empty()) {
            continue;
        }
        try {
            log.positions.push_back(place.Position());
        } catch (const base::except::OutOfRange_t&) {  // the rest of the log is still of use
        }
    }
    return log;
}

// Several `logs` or `travelbugs` elements are merged into one list each, and writing then produces
// a single element for each list.
void ReadLogsAndTravelBugs(Element_t cache, Data_t& data) {
    for (const Element_t& logs : cache.Children(u"logs")) {
        for (const Element_t& log : logs.Children(u"log")) {
            data.AddLog(ReadLog(log));
        }
    }
    for (const Element_t& bugs : cache.Children(u"travelbugs")) {
        for (const Element_t& bug : bugs.Children(u"travelbug")) {
            data.AddTravelBug(
                {bug.Child(u"name").Text(), bug.Attribute(u"id"), bug.Attribute(u"ref")});
        }
    }
}

// Nearly everything is taken as text, `available` and `archived` too, so that WriteCache() can
// return the values as they came. Only difficulty and terrain become numbers, and TakeListing()
// may replace these afterwards.
Data_t ReadCache(Element_t cache) {
    Data_t data;
    data.cacheId = cache.Attribute(u"id");
    data.available = cache.Attribute(u"available");
    data.archived = cache.Attribute(u"archived");
    data.name = cache.Child(u"name").Text();
    data.placedBy = cache.Child(u"placed_by").Text();
    data.owners = PersonsIn(cache, u"owner");
    data.type = cache.Child(u"type").Text();
    data.container = cache.Child(u"container").Text();
    data.difficulty = NumberIn<float>(cache.Child(u"difficulty").Text());
    data.terrain = NumberIn<float>(cache.Child(u"terrain").Text());
    data.country = cache.Child(u"country").Text();
    data.state = cache.Child(u"state").Text();
    data.shortDescriptions = DescriptionsIn(cache, u"short_description");
    data.longDescriptions = DescriptionsIn(cache, u"long_description");
    data.hints = cache.Child(u"encoded_hints").Text();
    ReadLogsAndTravelBugs(cache, data);
    return data;
}

// Calls visit(member, rating) for each of the four.
template <typename Ratings, typename Data, typename Visit>
void ForEachRating(Ratings& ratings, Data& data, Visit visit) {
    // Reading and writing both go through these pairs, so a rating can't be read into one field
    // and written from another. Difficulty and terrain share their fields with the `cache`
    // element, while the size has its own beside the textual `container`.
    visit(ratings.awesomeness(), data.awesomeness);
    visit(ratings.difficulty(), data.difficulty);
    visit(ratings.size(), data.sizeRating);
    visit(ratings.terrain(), data.terrain);
}

// Has to run after ReadCache(), because ratings of the listing take precedence: with a difficulty
// of 2 in `cache` and 2.5 here, 2.5 remains. A rating that is absent here leaves the earlier value
// alone.
void TakeListing(const sfx1::stashfield& listing, const udb::Links_t& links, Data_t& data) {
    if (const auto& ratings = listing.ratings()) {
        ForEachRating(*ratings, data, [](const auto& member, float& rating) {
            if (member.present()) {
                rating = member.get();
            }
        });
    }
    if (const auto& tags = listing.tags()) {
        data.tags.assign(tags->tag().begin(), tags->tag().end());
    }
    // The links decide this, not the presence of the listing. Without a matching link the values
    // read above stay in the data, but WriteGeocache() writes no listing. Only the link is put
    // into lower case, so gcListingDomain has to be in lower case already.
    data.isStashfield = std::ranges::any_of(links, [](const std::wstring& link) {
        return base::string::ToLower(link).find(gcListingDomain) != link.npos;
    });
}

// ----- Writing.

Tag_t Named(const wchar_t* name) {
    // Writing uses this one schema, also for a cache that was read by way of gcCache101.
    return {gcCache, name};
}

// An empty value counts as a missing attribute. As with Output_t::Attribute(), the call must come
// before any text or child of the element.
void WriteAttribute(Output_t& out, const wchar_t* name, const std::wstring& value) {
    if (!value.empty()) {
        out.Attribute(name, value);
    }
}

// Unlike Leaf(), this writes the element even when the text is empty, so a person with nothing but
// an `id` is kept. The attribute goes first, since Text() ends the start tag.
void WriteItem(Output_t& out, const wchar_t* name, const std::wstring& text,
               const wchar_t* attribute, const std::wstring& value) {
    out.Open(Named(name));
    WriteAttribute(out, attribute, value);
    out.Text(text);
    out.Close();
}

void WritePersons(Output_t& out, const wchar_t* name,
                  const std::vector<Data_t::Person_t>& persons) {
    for (const Data_t::Person_t& person : persons) {
        WriteItem(out, name, person.name, L"id", person.id);
    }
}

void WriteDescriptions(Output_t& out, const wchar_t* name,
                       const std::vector<Data_t::Description_t>& descriptions) {
    for (const Data_t::Description_t& description : descriptions) {
        // The flag is spelled out in both cases, so WriteAttribute() never drops it, and
        // DescriptionsIn() reads the same flag back.
        WriteItem(out, name, description.text, L"html", description.isHtml ? L"True" : L"False");
    }
}

void WriteRating(Output_t& out, const wchar_t* name, float rating) {
    // The unknown rating is a marker inside the float's own range of values, so it has to be
    // caught here or it would be written as a real rating.
    if (rating != Data_t::gcUnknownRating) {
        out.Leaf(Named(name), NumberText(rating));
    }
}

void WriteLog(Output_t& out, const Data_t::Log_t& log) {
    out.Open(Named(L"log"));
    WriteAttribute(out, L"id", log.id);
    out.Leaf(Named(L"date"), log.date);
    out.Leaf(Named(L"type"), log.type);
    WritePersons(out, L"finder", log.finders);
    for (const Data_t::Text_t& text : log.texts) {
        WriteItem(out, L"text", text.text, L"encoded", text.encoded);
    }
    for (const geo::Position_t& position : log.positions) {
        out.Open(Named(L"log_wpt"));
        out.Position(position);
        out.Close();
    }
    out.Close();
}

void WriteLogsAndTravelBugs(Output_t& out, const Data_t& data) {
    // The element appears with its first log: without logs, Close() writes nothing at all. A log
    // without any content still counts, because WriteLog() opens its element unconditionally.
    out.OpenUnlessEmpty(Named(L"logs"));
    for (const Data_t::Log_t& log : data.Logs()) {
        WriteLog(out, log);
    }
    out.Close();
    out.OpenUnlessEmpty(Named(L"travelbugs"));
    for (const Data_t::TravelBug_t& bug : data.TravelBugs()) {
        out.Open(Named(L"travelbug"));
        WriteAttribute(out, L"id", bug.id);
        WriteAttribute(out, L"ref", bug.referenceCode);
        out.Leaf(Named(L"name"), bug.name);
        out.Close();
    }
    out.Close();
}

// The three attributes precede the first child, which would end the start tag. Leaf() leaves out
// empty texts, so a sparse cache yields a short element and not a row of empty ones.
void WriteCache(Output_t& out, const Data_t& data) {
    out.Open(Named(L"cache"));
    WriteAttribute(out, L"id", data.cacheId);
    WriteAttribute(out, L"available", data.available);
    WriteAttribute(out, L"archived", data.archived);
    out.Leaf(Named(L"name"), data.name);
    out.Leaf(Named(L"placed_by"), data.placedBy);
    WritePersons(out, L"owner", data.owners);
    out.Leaf(Named(L"type"), data.type);
    out.Leaf(Named(L"container"), data.container);
    WriteRating(out, L"difficulty", data.difficulty);
    WriteRating(out, L"terrain", data.terrain);
    out.Leaf(Named(L"country"), data.country);
    out.Leaf(Named(L"state"), data.state);
    WriteDescriptions(out, L"short_description", data.shortDescriptions);
    WriteDescriptions(out, L"long_description", data.longDescriptions);
    out.Leaf(Named(L"encoded_hints"), data.hints);
    WriteLogsAndTravelBugs(out, data);
    out.Close();
}

// Fills a binding first and writes it as a whole. Ratings are gathered apart and attached only if
// one of them is known, so no empty `ratings` element arises; with neither ratings nor tags,
// nothing is written.
void WriteListing(Output_t& out, const Data_t& data) {
    sfx1::stashfield listing;
    sfx1::ratings ratings;
    bool isRated = false;
    ForEachRating(ratings, data, [&](auto& member, float rating) {
        if (rating != Data_t::gcUnknownRating) {
            member.set(rating);
            isRated = true;
        }
    });
    if (isRated) {
        listing.ratings(ratings);
    }
    if (!data.tags.empty()) {
        // The optional member has to be set before the loop can reach into it through `->`.
        listing.tags(sfx1::tags());
        for (const std::wstring& tag : data.tags) {
            listing.tags()->tag().push_back(xml::WritableText(tag));
        }
    }
    if (isRated || !data.tags.empty()) {
        WriteExtension(out, sfx1::stashfield_, listing, gcSfx1);
    }
}

}  // namespace

// Caches of gcCache101 are looked at only if gcCache has none, and only the first cache found is
// read. Without a cache the result is empty, even if the extensions hold a listing.
std::optional<Data_t> ReadGeocache(Element_t extensions, const udb::Links_t& links) {
    std::vector<Element_t> caches = extensions.Children(gcCache, u"cache");
    if (caches.empty()) {
        caches = extensions.Children(gcCache101, u"cache");
    }
    if (caches.empty()) {
        return std::nullopt;
    }
    Data_t data = ReadCache(caches.front());
    if (const auto listing = FindExtension<sfx1::stashfield>(extensions, gcSfx1, u"stashfield")) {
        TakeListing(*listing, links, data);
    }
    return data;
}

void WriteGeocache(Output_t& out, const Data_t& data) {
    WriteCache(out, data);
    if (data.isStashfield) {
        WriteListing(out, data);
    }
}

}  // namespace gpxex
