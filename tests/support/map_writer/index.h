#pragma once

#include <functional>
#include <string>

#include "support/map_writer/index_names.h"

namespace map_writer {

// The search index over all tiles of the recipe.
std::string IndexFile(const Recipe_t& recipe, const Group_t& index);

// Adds a special part of the index. `labelOf` gives the place of a text among the index's labels.
void AddSurveyGrid(const Group_t& index, std::size_t mapCount,
                   const std::function<std::int64_t(const std::string&)>& labelOf, Subfile_t& file);
void AddPhones(const Group_t& index, std::size_t mapCount, Subfile_t& file);
void AddJapaneseAddresses(const Group_t& index, const IndexNames_t& names, Subfile_t& file);

}  // namespace map_writer
