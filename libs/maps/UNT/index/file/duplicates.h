#pragma once

#include <functional>
#include <string>
#include <string_view>

#include "UNT/core/text/collation.h"
#include "UNT/index/file/regions.h"

// A place that lies in several maps has a record for each. They follow each other, by map.
namespace unt {

// Whether two names sort as one.
inline bool AreAlike(const MDB_mdr_work_area_type& index, std::string_view a, std::string_view b) {
    return mdb_chr_strncmp_lvls(index.srt_wa, a, b, gcWholeTexts, 0) == 0;
}

using ReadNameOfRecord_t = std::function<Status_t(std::uint32_t number, std::string& name)>;

// The records around `number` whose names are like its own.
Status_t FindRunOfName(MDB_mdr_work_area_type& index, RecordRun_t within, std::uint32_t number,
                       const ReadNameOfRecord_t& read, RecordRun_t& run);

// The records that have the name, the state and the country of this city.
Status_t MDB_mdr_find_exact_city_matches(MDB_mdr_work_area_type& index, std::uint32_t city,
                                         RecordRun_t& group);

Status_t mdb_mdr_find_exact_pcode_matches(MDB_mdr_work_area_type& index, std::uint32_t code,
                                          RecordRun_t& group);

// Names by record number.
Status_t ReadCityName(MDB_mdr_work_area_type& index, std::uint32_t city, std::string& name);
Status_t ReadPostalCodeName(MDB_mdr_work_area_type& index, std::uint32_t code, std::string& name);
// Empty for what the city does not lie in.
Status_t ReadRegionNames(MDB_mdr_work_area_type& index, std::uint32_t city, std::string& state,
                         std::string& country);

}  // namespace unt
