#pragma once

#include <string>
#include <vector>

#include "support/map_writer/transit_places.h"

namespace map_writer {

// The stops that vehicles of a line serve one after the other.
struct Strand_t {
    const Line_t* line;              // of the recipe
    std::vector<std::size_t> stops;  // their numbers
    std::vector<int> rides;          // from each to the next, in seconds or minutes
    std::vector<Line_t> departures;  // from the first; none without a timetable
    std::size_t offset;              // in the table of strands

    bool IsInSeconds() const { return line->Has("seconds"); }
    int MinutesTo(std::size_t stop) const;
};

// The lines of a transit file with their strands, companies and systems.
class TransitLines_t {
public:
    // `ids` gets those of the lines and strands. Without companies there are no systems either.
    TransitLines_t(const Group_t& file, const TransitPlaces_t& places, bool hasCompanies,
                   TileIds_t& ids);

    // How wide the references to each table are.
    int LabelLayout() const { return (LabelWidth() - 1) | (mLengthWidth - 1) << 2; }
    int StrandLayout() const { return (ServiceWidth() - 1) | (StopWidth() - 1) << 2; }
    int CompanyLayout() const { return CompanyWidth() - 1; }
    int SystemLayout() const { return SystemWidth() - 1; }

    std::string labels, companies, systems, services, strandTable;
    std::vector<Strand_t> strands;

private:
    using Offsets_t = std::map<std::string, std::size_t>;

    void AddLabels(const Group_t& file);
    void AddCompany(const Line_t& line);
    void AddSystem(const Line_t& line);
    void AddService(const Line_t& line);
    void AddStrands(const Line_t& line);
    void AddStrand(const Line_t& line, const std::vector<std::string>& stops,
                   const std::vector<int>& rides);
    void AddDepartures(const Line_t& line);

    std::string LabelEntry(const std::string& text, std::size_t tag) const;
    std::string LabelList(const Line_t& line, const std::string& option) const;

    int LabelWidth() const { return mWidths.For("label", labels.size()); }
    int CompanyWidth() const { return mWidths.For("company", companies.size()); }
    int SystemWidth() const { return mWidths.For("system", systems.size()); }
    int ServiceWidth() const { return mWidths.For("service", services.size()); }
    int StopWidth() const { return mWidths.For("stop", mPlaces.stops.size()); }

    const TransitPlaces_t& mPlaces;
    const TransitWidths_t mWidths;
    const bool mHasCompanies;
    const int mMask;  // of every byte of a label
    TileIds_t& mIds;
    int mLengthWidth = 1;
    Offsets_t mLabels, mCompanies, mSystems;
};

}  // namespace map_writer
