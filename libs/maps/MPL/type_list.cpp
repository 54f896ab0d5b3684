/*
 * Reads compact lists of feature types and turns them into groups or a filter. Groups are parted
 * by spaces, and in each the hexadecimal types stand before a slash and the decimal subtypes after
 * it: "2A+10B/1,3-5" gives two types that share the subtypes 1, 3, 4 and 5.
 */
#include "MPL/type_list.h"

#include <algorithm>
#include <charconv>
#include <ranges>

namespace mpl {
namespace {

// A list such as "2A+10B" or "1,3-5".
template <typename Number>
std::vector<Number> NumbersIn(std::string_view list, int base) {
    std::vector<Number> numbers;
    for (bool endsRun = false; !list.empty();) {
        unsigned number = 0;
        const std::size_t length =
            std::from_chars(list.data(), list.data() + list.size(), number, base).ptr - list.data();
        // After a minus the run goes on from the number already stored: in "3-5" the 3 is there,
        // and 4 and 5 are added. The first round always stores a number, so back() has one to
        // read.
        for (unsigned next = endsRun ? numbers.back() + 1u : number; next <= number; ++next) {
            numbers.push_back(static_cast<Number>(next));
        }
        endsRun = list.substr(length).starts_with('-');
        // Steps over one separator, whichever it is; the limit matters for the last number, which
        // has none.
        list.remove_prefix(std::min(length + 1, list.size()));
    }
    return numbers;
}

}  // namespace

std::vector<TypeGroup_t> TypesIn(std::string_view list) {
    std::vector<TypeGroup_t> groups;
    for (const auto word : std::views::split(list, ' ')) {
        const std::string_view group(word.begin(), word.end());
        // Without a slash both positions become the end of the group, which leaves the subtypes
        // empty.
        const std::size_t slash = std::min(group.find('/'), group.size());
        const std::size_t subtypes = std::min(slash + 1, group.size());
        groups.push_back({NumbersIn<std::uint16_t>(group.substr(0, slash), 16),
                          NumbersIn<std::uint8_t>(group.substr(subtypes), 10)});
    }
    return groups;
}

Filter_t FilterOf(Filter_t::Clusive_t mode, std::string_view list) {
    Filter_t filter(mode);
    for (const TypeGroup_t& group : TypesIn(list)) {
        for (const std::uint16_t type : group.types) {
            // No subtypes means the whole type, not none of it.
            filter.insert(group.subtypes.empty() ? FilterElement_t::Whole(type)
                                                 : FilterElement_t(type, group.subtypes));
        }
    }
    return filter;
}

}  // namespace mpl
