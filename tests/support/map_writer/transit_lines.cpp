/*
 * Turns the labels, companies, systems, services and strands of a recipe into tables of bytes that
 * refer to one another by offset. The constructor fills them in the order that the references
 * need, with strands and their departures last. When a record is added, its name is kept with the
 * offset at which it starts, and later records look it up there. The offsets of services and
 * strands also go into the caller's ids.
 */
#include "support/map_writer/transit_lines.h"

#include <algorithm>
#include <numeric>
#include <set>

#include "support/map_writer/bytes.h"
#include "support/map_writer/timetables.h"

namespace map_writer {
namespace {

template <typename Value>
Value At(const std::map<std::string, Value>& named, const std::string& name) {
    Require(named.contains(name), "nothing is named " + name);
    return named.at(name);
}

// The last one holds for all further rides.
std::vector<int> RideTimes(const Line_t& strand, std::size_t count) {
    const std::vector<std::int64_t> stated =
        strand.Values(strand.Has("seconds") ? "seconds" : "minutes");
    Require(!stated.empty(), "a strand needs minutes= or seconds=");
    std::vector<int> times(stated.begin(), stated.end());
    // For four rides, `minutes=3,5` becomes 3, 5, 5, 5. Values beyond `count` are dropped.
    times.resize(count, times.back());
    return times;
}

}  // namespace

// Adds up first and rounds up once: two rides of 90 seconds are 180, so 3 minutes, where rounding
// each ride would give 4. `stop` counts from 0 and must not exceed the number of rides.
int Strand_t::MinutesTo(std::size_t stop) const {
    const int time = std::accumulate(rides.begin(), rides.begin() + stop, 0);
    return IsInSeconds() ? (time + 59) / 60 : time;
}

TransitLines_t::TransitLines_t(const Group_t& file, const TransitPlaces_t& places,
                               bool hasCompanies, TileIds_t& ids)
    : mPlaces(places),
      mWidths(file),
      mHasCompanies(hasCompanies),
      mMask(file.Value("mask", 0)),
      mIds(ids) {
    AddLabels(file);
    // A table is whole before another one refers to it.
    constexpr std::pair<const char*, void (TransitLines_t::*)(const Line_t&)> cTables[] = {
        {"company", &TransitLines_t::AddCompany},
        {"system", &TransitLines_t::AddSystem},
        {"service", &TransitLines_t::AddService}};
    // One pass for each command, so a recipe may have a service before the company that it names.
    for (const auto& [command, add] : cTables) {
        for (const Line_t& line : file.All(command)) {
            (this->*add)(line);
        }
    }
    // Goes by the order of the recipe, because `departs` belongs to the last strand line before
    // it.
    for (const Line_t& line : file.items) {
        if (line.command == "strand") {
            AddStrands(line);
        } else if (line.command == "departs") {
            AddDepartures(line);
        }
    }
}

void TransitLines_t::AddLabels(const Group_t& file) {
    std::set<std::string> texts;
    std::size_t longest = 0;
    for (const Line_t& line : file.items) {
        for (const char* option : {"label", "second", "extra"}) {
            for (const std::string& text : line.Texts(option)) {
                texts.insert(text);
                longest = std::max(longest, text.size());
            }
        }
    }
    // The width is needed before the first offset, since each text has its length in front: with
    // one byte for it, "Bus" is at 0 and "Tram" at 4.
    mLengthWidth = mWidths.For("length", longest);
    for (const std::string& text : texts) {
        mLabels[text] = labels.size();
        labels += Number(text.size(), mLengthWidth);
        // The mask covers the text but not its length.
        std::ranges::transform(text, std::back_inserter(labels),
                               [&](char c) { return static_cast<char>(c ^ mMask); });
    }
}

void TransitLines_t::AddCompany(const Line_t& line) {
    const bool hasSecondList = line.Has("second");
    mCompanies[line.Word(0)] = companies.size();
    companies += Number(hasSecondList, 1) + LabelList(line, "label") +
                 (hasSecondList ? LabelList(line, "second") : "");
}

void TransitLines_t::AddSystem(const Line_t& line) {
    const bool hasCompany = line.Has("company");
    mSystems[line.Word(0)] = systems.size();
    systems += Number(hasCompany, 1) + LabelList(line, "label");
    if (hasCompany) {
        systems += Number(At(mCompanies, line.Text("company")), CompanyWidth());
    }
}

void TransitLines_t::AddService(const Line_t& line) {
    const bool hasCompany = mHasCompanies && line.Has("company");
    const bool hasSystem = mHasCompanies && line.Has("system");
    mIds.services[line.Word(0)] = services.size();
    // Flags 1, 2, 4 and 8 say which fields follow the labels, in that order: `extra` and a system
    // give 9. In a file without companies, flags 4 and 8 stay off and their references are left
    // out.
    services +=
        Number(line.Has("extra") | line.Has("triplet") << 1 | hasCompany << 2 | hasSystem << 3, 1) +
        Number(line.Value("type", 0), 1) + LabelList(line, "label");
    if (line.Has("extra")) {
        // Tag 0 sets this label apart from those of a list, which start at 1.
        services += LabelEntry(line.Text("extra"), 0);
    }
    for (const std::int64_t value : line.Values("triplet")) {
        services += Number(value, 1);
    }
    if (hasCompany) {
        services += Number(At(mCompanies, line.Text("company")), CompanyWidth());
    }
    if (hasSystem) {
        services += Number(At(mSystems, line.Text("system")), SystemWidth());
    }
}

void TransitLines_t::AddStrands(const Line_t& line) {
    std::vector<std::string> stops(line.words.begin() + 1, line.words.end());
    // `both-ways` is a word among the stops and would otherwise be looked up as one.
    std::erase(stops, "both-ways");
    Require(stops.size() >= 2, "a strand has two stops at least");
    std::vector<int> rides = RideTimes(line, stops.size() - 1);
    AddStrand(line, stops, rides);
    if (line.Has("both-ways")) {
        std::ranges::reverse(stops);
        // The rides are filled up before they are turned round, so a repeated last value comes
        // first: 3, 5, 5 becomes 5, 5, 3.
        std::ranges::reverse(rides);
        AddStrand(line, stops, rides);
    }
}

void TransitLines_t::AddStrand(const Line_t& line, const std::vector<std::string>& stops,
                               const std::vector<int>& rides) {
    const std::string& service = line.Word(0);
    // The offset is taken before the record is added to the table. The strand keeps a pointer to
    // its line, so the recipe's lines must stay in place while strands are in use.
    Strand_t& strand = strands.emplace_back(Strand_t{&line, {}, rides, {}, strandTable.size()});
    if (SaysWhen(line)) {
        strand.departures.push_back(line);
    }
    std::string name = service, numbers;
    for (const std::string& stop : stops) {
        strand.stops.push_back(mPlaces.NumberOf(stop));
        numbers += Number(strand.stops.back(), StopWidth());
        name += " " + stop;
    }
    mIds.strands[name] = strand.offset;
    strandTable +=
        Number(0, 1) + Number(At(mIds.services, service), ServiceWidth()) + WithLength(numbers);
}

void TransitLines_t::AddDepartures(const Line_t& line) {
    Require(!strands.empty(), "nothing departs yet");
    const Line_t* const last = strands.back().line;
    for (Strand_t& strand : strands) {
        // Both directions of a `both-ways` line point to that line, so they get the same
        // departures.
        if (strand.line == last) {
            strand.departures.push_back(line);
        }
    }
}

// Tags count from 1.
std::string TransitLines_t::LabelList(const Line_t& line, const std::string& option) const {
    std::string list;
    std::size_t tag = 0;
    for (const std::string& text : line.Texts(option)) {
        list += LabelEntry(text, ++tag);
    }
    return WithLength(list);
}

std::string TransitLines_t::LabelEntry(const std::string& text, std::size_t tag) const {
    return Number(tag, 1) + Number(mLabels.at(text), LabelWidth());
}

}  // namespace map_writer
