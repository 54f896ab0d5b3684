#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "support/map_writer/recipe.h"
#include "support/map_writer/shape_codes.h"
#include "support/map_writer/texts.h"

// The details of points of interest in their three forms, and the aliases of extended features.
namespace map_writer {

inline constexpr int gcAliasField[] = {3, 2, 0};  // by kind

// The labels that a feature's details need.
std::vector<std::string> DetailTexts(const Feature_t& feature);

class Details_t {
public:
    Details_t(const Tile_t& tile, const Labels_t& labels, ShapeCodes_t& codes);

    // The region with all this put as `poi=`, `class=` and `fieldN=`, and each list as one point.
    Region_t Stored(const Region_t& region);

    // To be called after all regions: adds the records, and the tables of phones, highways and
    // photos.
    void AddTables(Subfile_t& lbl) const;

private:
    bool Declares(int bit) const { return mMask >> bit & 1; }
    std::int64_t Label(const Line_t& line, const std::string& option) const;
    std::string PackedNumber(const std::string& text) const;
    std::string Aliases(const Feature_t& feature) const;

    std::string StandardField(const Feature_t& point, int bit) const;
    std::string StandardRecord(const Feature_t& point) const;

    void PutPhone(const Feature_t& point, Bits_t& bits) const;
    void PutFromPhoneOn(const Feature_t& point, Bits_t& bits) const;
    std::string Embedded(const Feature_t& point) const;
    std::string NameSegment(const Feature_t& item) const;
    Feature_t List(const std::vector<Feature_t>& items);

    void AddPhoneTables(Subfile_t& lbl) const;

    const Tile_t& mTile;
    const Labels_t& mLabels;
    ShapeCodes_t& mCodes;
    std::int64_t mMask = 0;
    std::string mRecords;
};

}  // namespace map_writer
