/*
 * Keeps a set of types, each with a bit mask of subtypes. The set orders its elements by type
 * alone, so a lookup finds a type whatever mask the key carries. Elements in a set can't be
 * changed in place, so insert() and erase() take one out, alter it and put it back.
 */
#include "MPL/search/mdr_filter.h"

#include "base/except.h"

namespace mpl {

MdrFilterElement_t::MdrFilterElement_t(std::uint8_t type, std::uint32_t mask)
    : MDB_mdr_feat_grp_sws_type{.grp_type = type, .sub_mask = mask} {}

MdrFilterElement_t::MdrFilterElement_t(std::uint8_t type, std::uint8_t subtype)
    : MdrFilterElement_t(type, FilterElement_t::BitOf(subtype)) {}

MdrFilterElement_t::MdrFilterElement_t(std::uint8_t type, std::span<const std::uint8_t> subtypes)
    : MdrFilterElement_t(type, FilterElement_t(type, subtypes).subtypes) {}

MdrFilterElement_t MdrFilterElement_t::operator+=(const MdrFilterElement_t& other) {
    base::Assert(Type() == other.Type());
    insert(other.Subtypes());
    return *this;
}

MdrFilter_t::MdrFilter_t(std::uint8_t first, std::uint8_t last) {
    // The counter is wider than the type because an 8-bit one would wrap from 255 to 0 and never
    // end the loop when `last` is 255.
    for (unsigned type = first; type <= last; ++type) {
        insert(static_cast<std::uint8_t>(type));
    }
}

bool MdrFilter_t::has(std::uint8_t type, std::uint8_t subtype) const {
    const auto found = mElements.find(Whole(type));
    return found != end() && found->has(subtype);
}

std::pair<MdrFilter_t::const_iterator, bool> MdrFilter_t::insert(MdrFilterElement_t element) {
    // A mask of 0x1 already present and a new one of 0x4 become 0x5. As the old element is gone by
    // then, the returned flag is true even for a known type.
    if (const auto present = mElements.extract(element)) {
        element += present.value();
    }
    return mElements.insert(element);
}

void MdrFilter_t::erase(const MdrFilterElement_t& element) {
    if (auto present = mElements.extract(element)) {
        present.value().erase(element.Subtypes());
        if (!present.value().empty()) {
            mElements.insert(std::move(present));
        }
    }
}

MdrFilter_t MdrFilter_t::operator+=(const MdrFilter_t& other) {
    mElements.insert(other.begin(), other.end());
    return *this;
}

}  // namespace mpl
