#pragma once

#include <cstddef>
#include <iterator>
#include <map>
#include <utility>

#include "GEO/spatial_map.h"
#include "UDB/values/filing_box.h"

namespace udb {

// Records in the order of their keys, which are also found by where they are.
template <typename Key, typename Record, typename BoxFunctor = BoundingBoxAccessorFunctor_t<Record>>
class Table_t : public geo::SpatialMap_t<Key, Record, BoxFunctor> {
public:
    Table_t() : geo::SpatialMap_t<Key, Record, BoxFunctor>(BoxFunctor()) {}
};

// What an iterator refers to: the key as `first`, the record as `second`.
template <typename Key, typename Record>
using reference_pair = std::pair<const Key, Record>;

// A place in a table. It is valid until its record is erased or gets another key, and shows the
// updates of that record.
template <typename Key, typename Record>
class TableIterator_t {
    using Position_t = typename std::map<Key, Record>::const_iterator;

public:
    using iterator_category = std::bidirectional_iterator_tag;
    using difference_type = std::ptrdiff_t;
    using value_type = reference_pair<Key, Record>;
    using pointer = const value_type*;
    using reference = const value_type&;

    TableIterator_t() = default;
    TableIterator_t(Position_t position) : mPosition(position) {}
    TableIterator_t(typename std::map<Key, Record>::iterator position) : mPosition(position) {}

    reference operator*() const { return *mPosition; }
    pointer operator->() const { return &*mPosition; }

    TableIterator_t& operator++() {
        ++mPosition;
        return *this;
    }
    TableIterator_t& operator--() {
        --mPosition;
        return *this;
    }
    TableIterator_t operator++(int) { return mPosition++; }
    TableIterator_t operator--(int) { return mPosition--; }

    bool Equals(const TableIterator_t& other) const { return *this == other; }
    friend bool operator==(const TableIterator_t&, const TableIterator_t&) = default;

private:
    Position_t mPosition{};
};

}  // namespace udb
