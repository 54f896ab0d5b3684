#pragma once

#include <array>
#include <string>

#include "UNT/road/graph/testing.h"
#include "UNT/tile/names/feature_names.h"

// For tests only. A unit of a recipe is 256 semicircles, about 2.4 m.
namespace unt::testing {

inline constexpr std::uint16_t gcAll = shape_mode::gcAllPoints;

constexpr scposn_type At(double east, double north) {
    return {static_cast<std::int32_t>(north * 256), static_cast<std::int32_t>(east * 256)};
}

template <typename Record>
std::string NameOf(MDB_work_area_type& wa, Record record) {
    std::array<char, 40> name{};
    EXPECT_EQ(Status_t::Ok, MDB_get_lbl_id_ex(wa, record, name, lbl_option::gcRaw));
    return name.data();
}

// Fails the test unless the searches meanwhile leave level, boxes and filters as they are.
class Unchanged_t {
public:
    explicit Unchanged_t(const SearchFields_t& fields) : mNow(fields), mBefore(fields) {}
    ~Unchanged_t() { EXPECT_TRUE(Settings(mNow) == Settings(mBefore)); }

private:
    static auto Settings(const SearchFields_t& f)
        -> decltype(std::tie(f.cur_lvl, f.srch_bbox, f.skip_bbox, f.area_fltr, f.line_fltr)) {
        return std::tie(f.cur_lvl, f.srch_bbox, f.skip_bbox, f.area_fltr, f.line_fltr);
    }

    const SearchFields_t& mNow;
    const SearchFields_t mBefore;
};

inline bool Cancel(std::uint8_t, std::uint8_t, void*) {
    return false;
}

}  // namespace unt::testing
