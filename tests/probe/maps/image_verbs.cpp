// Map images for devices.

#include "MIC/TRF/trimmer.h"
#include "MPL/family/traffic_messaging.h"
#include "probe/commands.h"

namespace probe {
namespace {

using Arguments_t = std::vector<std::string>;

void Traffic(const Arguments_t& arguments, Answer_t& answer) {
    const mpl::TrafficMessaging_t source(TextOf(arguments[0]));
    mic::TileIds_t tiles;
    for (const std::string& tile : std::span(arguments).subspan(2)) {
        tiles.push_back(mic::TileId_t{NumberOf<std::uint32_t>(tile)});
    }
    trf::Trimmer_t trimmer(source.WorkArea());
    const std::uint32_t estimate = trimmer.EstimateSize(tiles);
    trimmer.TrimTrf(TextOf(arguments[1]), tiles);
    answer.Line(NumberWord(estimate), TruthWord(!trimmer.noOutput));
}

constexpr Verb_t cVerbs[] = {
    {"image traffic", "FROM TO TILE…", "estimated bytes; whether TO was written", Traffic},
};

}  // namespace

std::span<const Verb_t> ImageVerbs() {
    return cVerbs;
}

}  // namespace probe
