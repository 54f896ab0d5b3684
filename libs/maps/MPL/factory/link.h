#pragma once

#include <compare>
#include <cstdint>
#include <deque>
#include <iterator>
#include <string>

#include "GEO/polyline.h"
#include "UNT/road/links/link_header.h"
#include "UNT/tile/features/records.h"

namespace mpl {

class MapReference_t;

// A road link in memory: the points of all its lines as one sequence, in a direction of travel.
// Where two lines meet, the point comes twice.
//
// The map reference must outlive it, and the link its iterators.
class Link_t {
public:
    using Lines_t = std::deque<unt::MDB_uline_type>;
    enum Direction_t { AsStored = 0, Reversed = 1 };

    // Stepping beyond either end stays there.
    class iterator {
    public:
        using iterator_category = std::bidirectional_iterator_tag;
        using value_type = scposn_type;
        using difference_type = std::ptrdiff_t;
        using pointer = const scposn_type*;
        using reference = const scposn_type&;

        iterator() = default;

        reference operator*() const { return (*mLines)[mLine].shape.points[mPoint]; }
        pointer operator->() const { return &**this; }
        iterator& operator++();
        iterator& operator--();
        iterator operator++(int);
        iterator operator--(int);

        // The order along the link.
        auto operator<=>(const iterator&) const = default;
        bool equals(const iterator& other) const { return *this == other; }
        bool less_than(const iterator& other) const { return *this < other; }

    private:
        friend class Link_t;

        // At that point or, when the line has no such one, at the next that there is.
        iterator(const Lines_t& lines, std::size_t line, std::size_t point);

        const Lines_t* mLines = nullptr;
        std::size_t mLine = 0;
        std::size_t mPoint = 0;
    };
    using reverse_iterator = std::reverse_iterator<iterator>;

    // A place on the link, between two of its points.
    struct Position_t {
        iterator before;
        iterator after;
        scposn_type position{};
    };

    // Reads the lines that draw it at the resolution, and leaves the map's search state as it was.
    // Throws what the map does.
    Link_t(const MapReference_t& map, std::uint32_t linkId, std::uint8_t resolution,
           Direction_t direction);

    const unt::MDB_ulnk_hdr_type& Header() const { return mHeader; }
    std::uint32_t Id() const { return mHeader.lnk_id; }
    bool IsUnnamed() const { return mHeader.LabelCount() == 0; }
    // Type(), IsRamp() and Label() are those of the link's first line. Without one: type 0, no
    // ramp, and no label.
    std::uint16_t Type() const;
    bool IsRamp() const;
    std::wstring Label() const;

    Lines_t::const_iterator lines_begin() const { return mLines.begin(); }
    Lines_t::const_iterator lines_end() const { return mLines.end(); }

    std::size_t max_size() const { return mPointCount; }
    bool empty() const { return mPointCount == 0; }
    iterator begin() const { return {mLines, 0, 0}; }
    iterator end() const { return {mLines, mLines.size(), 0}; }
    reverse_iterator rbegin() const { return reverse_iterator(end()); }
    reverse_iterator rend() const { return reverse_iterator(begin()); }
    // Throws MdbException_t when the link is empty, as back() does.
    const scposn_type& front() const;
    const scposn_type& back() const;

    // end() when there is no such point. Nodes are found only at the map's finest resolution.
    iterator find(std::uint16_t line, std::uint16_t point) const;
    iterator find(std::uint32_t nodeId) const;

    // The points from the first to the second, forwards or backwards, both included.
    geo::Polyline_t polyline(const iterator& from, const iterator& to) const;
    geo::Polyline_t polyline(const Position_t& from, const Position_t& to) const;

private:
    const MapReference_t* mMap;
    unt::MDB_ulnk_hdr_type mHeader;
    Lines_t mLines;
    std::size_t mPointCount = 0;
};

}  // namespace mpl
