#pragma once

#include <cstdint>
#include <set>
#include <span>
#include <utility>

#include "UNT/core/filter.h"
#include "UNT/index/spell/features.h"

// Which points of interest a search of the index is about. Its types are the index's groups, not
// the types of a map's features.
namespace mpl {

// A type and some of its subtypes, as the engine's class of a search. Subtypes count modulo 32.
struct MdrFilterElement_t : unt::MDB_mdr_feat_grp_sws_type {
    static constexpr std::uint32_t gcAllSubtypes = FilterElement_t::gcAllSubtypes;

    MdrFilterElement_t(std::uint8_t type, std::uint32_t mask);
    MdrFilterElement_t(std::uint8_t type, std::uint8_t subtype);
    MdrFilterElement_t(std::uint8_t type, std::span<const std::uint8_t> subtypes);

    std::uint8_t Type() const { return grp_type; }
    std::uint32_t Subtypes() const { return sub_mask; }
    bool has(std::uint8_t subtype) const {
        return (sub_mask & FilterElement_t::BitOf(subtype)) != 0;
    }
    bool empty() const { return sub_mask == 0; }

    void All() { sub_mask = gcAllSubtypes; }
    void insert(std::uint32_t mask) { sub_mask |= mask; }
    void erase(std::uint32_t mask) { sub_mask &= ~mask; }
    // `other` must have the same type.
    MdrFilterElement_t operator+=(const MdrFilterElement_t& other);

    bool LessThan(const MdrFilterElement_t& other) const { return Type() < other.Type(); }
};

inline bool operator<(const MdrFilterElement_t& a, const MdrFilterElement_t& b) {
    return a.LessThan(b);
}

// At most one element of each type. Only insert() merges the subtypes of two; everywhere else the
// element that came first stays as it is.
class MdrFilter_t {
public:
    using const_iterator = std::set<MdrFilterElement_t>::const_iterator;

    MdrFilter_t() = default;
    explicit MdrFilter_t(const MdrFilterElement_t& element) : mElements{element} {}
    // Every subtype of the types from `first` to `last`, both included.
    MdrFilter_t(std::uint8_t first, std::uint8_t last);
    explicit MdrFilter_t(std::span<const MdrFilterElement_t> elements)
        : mElements(elements.begin(), elements.end()) {}

    const_iterator begin() const { return mElements.begin(); }  // by ascending type
    const_iterator end() const { return mElements.end(); }

    bool has(std::uint8_t type) const { return mElements.contains(Whole(type)); }
    bool has(std::uint8_t type, std::uint8_t subtype) const;

    // insert() and erase() take a type without a subtype for all of its subtypes. An element that
    // loses its last subtype goes.
    std::pair<const_iterator, bool> insert(MdrFilterElement_t element);
    void insert(std::uint8_t type) { insert(Whole(type)); }
    void insert(std::uint8_t type, std::uint8_t subtype) { insert({type, subtype}); }
    void erase(const MdrFilterElement_t& element);
    void erase(std::uint8_t type) { erase(Whole(type)); }
    void erase(std::uint8_t type, std::uint8_t subtype) { erase({type, subtype}); }

    MdrFilter_t operator+=(const MdrFilter_t& other);
    MdrFilter_t operator+(const MdrFilter_t& other) const { return MdrFilter_t(*this) += other; }

private:
    static MdrFilterElement_t Whole(std::uint8_t type) {
        return {type, MdrFilterElement_t::gcAllSubtypes};
    }

    std::set<MdrFilterElement_t> mElements;
};

}  // namespace mpl
