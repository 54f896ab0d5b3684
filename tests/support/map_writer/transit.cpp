/*
 * Assembles an MMR subfile of stops, entrances, lines and timetables. `TransitFile` first works
 * out the parts, each from those before it: places, then lines, then segments. It then puts them
 * in the file, with their header fields at fixed offsets. The functions that write stops and
 * entrances return the sizes of their records, because the maps state their shares in bytes.
 * Beside these two tables goes a layout number with the widths of their fields, which must agree
 * with the records.
 */
#include "support/map_writer/transit.h"

#include <algorithm>

#include "support/map_writer/bytes.h"
#include "support/map_writer/segments.h"
#include "support/map_writer/transit_lines.h"
#include "support/map_writer/transit_places.h"

namespace map_writer {
namespace {

std::string Coordinates(Position_t at) {
    return Number(at.north, 3) + Number(at.east, 3);
}

// North, east, south and west.
std::string Bounds(const TransitPlaces_t& places) {
    std::vector<Position_t> all;
    std::ranges::transform(places.stops, std::back_inserter(all), &TransitPlaces_t::Stop_t::at);
    std::ranges::transform(places.entrances, std::back_inserter(all),
                           &TransitPlaces_t::Entrance_t::at);
    if (all.empty()) {
        return {};
    }
    const auto [south, north] = std::ranges::minmax(all, {}, &Position_t::north);
    const auto [west, east] = std::ranges::minmax(all, {}, &Position_t::east);
    // Coordinates of three bytes move up by 8 bits to fill four: 0x123456 becomes 0x12345600.
    return Number(north.north << 8, 4) + Number(east.east << 8, 4) + Number(south.north << 8, 4) +
           Number(west.east << 8, 4);
}

// Records of one length, each with bytes to spare.
struct Records_t {
    explicit Records_t(const Line_t& file) : mSpare(file.Value("spare", 0), '\0') {}

    void Add(const std::string& record) {
        // The last record sets the size for the whole table, so all records must be equally long.
        // The spare bytes count in it.
        size = record.size() + mSpare.size();
        bytes += record + mSpare;
    }

    // Stays 1 if there are no records.
    std::size_t size = 1;
    std::string bytes;

private:
    std::string mSpare;
};

template <typename Place>
std::uint32_t HighestKey(const std::vector<Place>& places) {
    std::uint32_t highest = 0;
    for (const Place& place : places) {
        highest = std::max(highest, place.pointKey);
    }
    return highest;
}

Records_t AddStops(const Group_t& file, const TransitPlaces_t& places, const Segments_t& segments,
                   bool canArriveBy, Subfile_t& mmr) {
    const Segments_t::Table_t leaving = segments.Leaving(), arriving = segments.Arriving();
    mmr.Table(118, leaving.bytes, Number(segments.Unit(), 2));
    if (canArriveBy) {
        mmr.Table(152, arriving.bytes, Number(segments.Unit(), 2));
    }
    const TransitWidths_t widths(file);
    // References to both tables have one width, so the longer table decides.
    const int segmentWidth = widths.For(
        "segment", std::max(leaving.bytes.size(), arriving.bytes.size()) / segments.Unit() + 1);
    const int pointWidth = widths.For("point", HighestKey(places.stops));
    Records_t records(file);
    for (std::size_t i = 0; i < places.stops.size(); ++i) {
        const TransitPlaces_t::Stop_t& stop = places.stops[i];
        records.Add(Coordinates(stop.at) + Number(leaving.references[i], segmentWidth) +
                    Number(stop.pointKey, pointWidth) +
                    Number(arriving.references[i], canArriveBy ? segmentWidth : 0));
    }
    // Bits 0 and 1 have the segment width less 1, bits 2 and 3 the point width less 1, and bit 4
    // says that arrivals follow. Widths of 2 and 3 with arrivals give 1 | 2 << 2 | 1 << 4 = 25,
    // for records of 6 + 2 + 3 + 2 = 13 bytes before the spare ones.
    mmr.Put(74, Number((segmentWidth - 1) | (pointWidth - 1) << 2 | canArriveBy << 4, 2));
    mmr.Table(76, records.bytes, Number(records.size, 2));
    return records;
}

Records_t AddEntrances(const Group_t& file, const TransitPlaces_t& places, Subfile_t& mmr) {
    int farthest = 0;
    for (const TransitPlaces_t::Entrance_t& entrance : places.entrances) {
        farthest = std::max(farthest, entrance.metres);
    }
    const TransitWidths_t widths(file);
    const int stopWidth = widths.For("stop", places.stops.size());
    const int walkWidth = widths.For("walk", farthest);
    const int pointWidth = widths.For("point", HighestKey(places.entrances));
    Records_t records(file);
    for (const TransitPlaces_t::Entrance_t& entrance : places.entrances) {
        records.Add(Number(entrance.attributes, 2) + Number(entrance.stop, stopWidth) +
                    Number(entrance.metres, walkWidth) + Number(entrance.pointKey, pointWidth) +
                    Coordinates(entrance.at));
    }
    // Two bits a width, in the order of the fields: widths of 2, 1 and 3 for stop, walk and point
    // give 1 | 0 << 2 | 2 << 4 = 33.
    mmr.Put(86, Number((stopWidth - 1) | (walkWidth - 1) << 2 | (pointWidth - 1) << 4, 2));
    mmr.Table(88, records.bytes, Number(records.size, 2));
    return records;
}

void AddMaps(const Group_t& file, const TransitPlaces_t& places, std::size_t stopSize,
             std::size_t entranceSize, Subfile_t& mmr) {
    Records_t records(file);
    for (const TransitPlaces_t::Map_t& map : places.maps) {
        // Places and lengths are in bytes, not in records: with stops of 13 bytes, a first stop of
        // 4 gives 52. This needs the stops of a map to lie in one run, and its entrances too.
        records.Add(Number(map.id, 4) + Number(map.firstStop * stopSize, 4) +
                    Number(map.stopCount * stopSize, 4) +
                    Number(map.firstEntrance * entranceSize, 4) +
                    Number(map.entranceCount * entranceSize, 4));
    }
    mmr.Table(128, records.bytes, Number(records.size, 2));
}

// Without companies, or without systems, the place of their table is 0.
void AddOwners(const TransitLines_t& lines, Subfile_t& mmr) {
    mmr.Put(162, Number(lines.CompanyLayout(), 2));
    if (!lines.companies.empty()) {
        mmr.Table(164, lines.companies);
    }
    mmr.Put(172, Number(lines.SystemLayout(), 2));
    if (!lines.systems.empty()) {
        mmr.Table(174, lines.systems);
    }
}

}  // namespace

std::string TransitFile(const Group_t& file, const Recipe_t& recipe, Ids_t& ids) {
    // The shorter one has no room for what arrives at a stop, nor for companies and systems.
    constexpr int cHeaderLength = 182, cShortHeaderLength = 150;
    const int headerLength = file.Value("header", cHeaderLength);
    // Decides three things that must agree: whether services refer to companies and systems,
    // whether stops have arrivals, and whether the tables of owners are written.
    const bool isWhole = headerLength > cShortHeaderLength;

    const TransitPlaces_t places(file, recipe, ids);
    TileIds_t& ownIds = ids[file.Word(0)];
    for (std::size_t i = 0; i < places.stops.size(); ++i) {
        // Stops are numbered from 1 in the order of their records.
        ownIds.stops[places.stops[i].name] = i + 1;
    }
    const TransitLines_t lines(file, places, isWhole, ownIds);
    const Segments_t segments(file, places, lines);

    Subfile_t mmr("MMR", headerLength);
    mmr.Put(21, file.Has("part") ? file.Text("part") : "006-D0000-00");
    // The same option is the mask that `TransitLines_t` applies to the label texts.
    mmr.Put(35, Number(file.Value("mask", 0), 1));
    mmr.Put(40, Bounds(places));
    mmr.Table(66, lines.services);
    const Records_t stops = AddStops(file, places, segments, isWhole, mmr);
    const Records_t entrances = AddEntrances(file, places, mmr);
    mmr.Put(98, Number(lines.StrandLayout(), 2));
    mmr.Table(100, lines.strandTable);
    mmr.Table(108, segments.Timetables());
    mmr.Put(116, Number(segments.Layout(), 2));
    AddMaps(file, places, stops.size, entrances.size, mmr);
    mmr.Put(138, Number(lines.LabelLayout(), 2));
    mmr.Table(142, lines.labels);
    if (isWhole) {
        AddOwners(lines, mmr);
    }
    return mmr.Bytes();
}

}  // namespace map_writer
