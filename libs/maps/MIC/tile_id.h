#pragma once

#include <cstdint>
#include <vector>

namespace mic {

// The id that an open map reports (mpl::Map_t::Id), by which search indexes and traffic files know
// it. It is a type of its own because the user's database names maps by their region, which is
// another number: an image built with that would silently lack its index.
enum class TileId_t : std::uint32_t {};
using TileIds_t = std::vector<TileId_t>;

}  // namespace mic
