/*
 * Builds each filter on the first call of its function and hands out the same object from then on.
 * The filters are made with new and never deleted, so a reference may be kept and used even while
 * statics are being destroyed. Simultaneous first calls are no problem, since the language lets
 * one thread initialise a local static while the others wait.
 */
#include "MPL/filters.h"

namespace mpl {
namespace {

constexpr auto& Whole = FilterElement_t::Whole;

}  // namespace

const Filter_t& BoundingPolyFilter() {
    static const Filter_t& filter = *new Filter_t(Filter_t::Inclusive, {Whole(0x4A), {0x8D, 0}});
    return filter;
}

const Filter_t& CardExtentsFilter() {
    static const Filter_t& filter = *new Filter_t(Filter_t::Inclusive, FilterElement_t(0x81, 6));
    return filter;
}

const Filter_t& ClipRegionFilter() {
    // Type 0x8D also occurs in BoundingPolyFilter. The second number, 1 here and 0 there, keeps
    // the two apart.
    static const Filter_t& filter = *new Filter_t(Filter_t::Inclusive, {Whole(0x4B), {0x8D, 1}});
    return filter;
}

const Filter_t& AllContourLineFilter() {
    static const Filter_t& filter = *new Filter_t(
        Filter_t::Inclusive, {Whole(0x20), Whole(0x21), Whole(0x22), {0x49, {0, 1, 2}}});
    return filter;
}

const Filter_t& CityPointFilter() {
    static const Filter_t& filter = *new Filter_t(Filter_t(Filter_t::Inclusive, 0x01, 0x0D) +
                                                  Filter_t(Filter_t::Inclusive, Whole(0x114)));
    return filter;
}

const Filter_t& ExcludePointFilter() {
    static const Filter_t& filter =
        *new Filter_t(Filter_t::Exclusive, {Whole(0x100), {0x108, 1}, Whole(0x139), Whole(0x13A)});
    return filter;
}

const Filter_t& ExcludeDepthFilter() {
    static const Filter_t& filter = *new Filter_t(Filter_t::Exclusive, FilterElement_t(0x103, 1));
    return filter;
}

}  // namespace mpl
