// Map images for devices.

#include "MIC/MD2/builder.h"
#include "MIC/MDR/trimmer.h"
#include "MIC/TRF/trimmer.h"
#include "MIC/image_databases.h"
#include "MIC/map_image.h"
#include "MPL/family/traffic_messaging.h"
#include "TDB/product_dir.h"
#include "THR/cancel.h"
#include "THR/progress.h"
#include "TUI/message_box.h"
#include "probe/commands.h"
#include "probe/maps/map_words.h"
#include "probe/maps/tile_words.h"

namespace probe {
namespace {

using Arguments_t = std::vector<std::string>;

constexpr char cNone[] = "none";

// Flags are joined by a plus sign: "elevation+no-routing" sets two options. The word "none" is
// turned into an empty string first, so it sets nothing.
mic::ImageOptions_t OptionsOf(const std::string& flags) {
    mic::ImageOptions_t options;
    // Elevation is switched off explicitly so that only its flag can turn it on. The other two
    // options start from the defaults of ImageOptions_t, since the loop only ORs into them.
    options.withElevation = false;
    for (const std::string& flag : PartsOf(flags == cNone ? "" : flags, '+')) {
        options.withElevation |= flag == "elevation";
        options.isWholeDisk |= flag == "whole-disk";
        options.withoutRouting |= flag == "no-routing";
        // An empty part has to pass, because "none" arrives here as an empty string; any other
        // unknown word is refused.
        RequireArguments(flag.empty() || flag == "elevation" || flag == "whole-disk" ||
                         flag == "no-routing");
    }
    return options;
}

// Prints a line as each phase is announced, so the answer also shows how far a build came. It
// keeps only a reference, so the answer must outlive it.
class ShownPhases_t : public mic::MapImagePhaseChangeIntf_t {
public:
    explicit ShownPhases_t(Answer_t& answer) : mAnswer(answer) {}
    void BuildingMdr() override { mAnswer.Line("index"); }
    void BuildingTrf() override { mAnswer.Line("traffic"); }
    void BuildingImg() override { mAnswer.Line("image"); }

private:
    Answer_t& mAnswer;
};

void Build(const Arguments_t& arguments, Answer_t& answer) {
    udb::Database_t maps;
    AddMaps(std::span(arguments).subspan(3), maps);
    mic::ImageOptions_t options = OptionsOf(arguments[2]);
    // With "none" the limit keeps the default that ImageOptions_t gives it.
    if (arguments[1] != cNone) {
        options.sizeLimit = NumberOf<std::uint64_t>(arguments[1]);
    }
    tui::ConsoleMessageBox_t messageBox;
    thr::Progress_t progress;
    ShownPhases_t phases(answer);
    CreateMapImage(messageBox, progress, thr::CancelRequestedFunctor_t(), phases,
                   TextOf(arguments[0]), maps, L"the device", options);
    // Reached only when CreateMapImage returns; a build that throws ends without "ok".
    answer.Ok();
}

void Size(const Arguments_t& arguments, Answer_t& answer) {
    udb::Database_t maps;
    AddMaps(std::span(arguments).subspan(1), maps);
    const mic::ImageOptions_t options = OptionsOf(arguments[0]);
    // Both figures are worked out from the same maps and options, so they can be compared
    // directly.
    answer.Line(NumberWord(GetSizeEstimate(maps, options)), NumberWord(GetMapsSize(maps, options)));
}

void Split(const Arguments_t& arguments, Answer_t& answer) {
    udb::Database_t maps;
    AddMaps(std::span(arguments).subspan(1), maps);
    mic::MemorySizes_t memories;
    // With "none" the list of memories stays as it was constructed; otherwise it is filled from a
    // word such as "1000,100000000".
    if (arguments[0] != cNone) {
        SetFromWord(arguments[0], memories);
    }
    mic::MapImgDatabases_t images;
    // The images are printed whatever the result, so a failed split shows what it had produced,
    // followed by a last line of false.
    const bool isDone = SplitNMapDatabase(maps, memories, images);
    for (const mic::MapImgDatabase_t& image : images) {
        // The product of the first map stands for the whole image, which must therefore hold at
        // least one map. The last field is the zero-based place of the chosen memory in SIZES, or
        // "none" if no memory was assigned.
        answer.Line(NumberWord(image.Database()->Maps().begin()->ProductId()),
                    NumberWord(image.MapCount()), NumberWord(image.MapImgSize()),
                    image.targetIdx ? NumberWord(*image.targetIdx) : cNone);
    }
    if (!isDone) {
        answer.Line(TruthWord(false));
    }
}

// Keeps the order and any duplicates of the words, so the trimmers receive the tiles just as they
// were typed.
mic::TileIds_t TilesOf(std::span<const std::string> words) {
    mic::TileIds_t tiles;
    for (const std::string& tile : words) {
        tiles.push_back(mic::TileId_t{NumberOf<std::uint32_t>(tile)});
    }
    return tiles;
}

void TrimIndex(const Arguments_t& arguments, Answer_t& answer) {
    Index_t source(arguments[0]);
    const mic::TileIds_t tiles = TilesOf(std::span(arguments).subspan(2));
    // The estimate and the trimming each get a new trimmer over the same source and the same
    // tiles. The number is printed only after TrimMdr has returned.
    const std::uint64_t estimate = mdr::Trimmer_t(source).EstimateSize(tiles);
    mdr::Trimmer_t(source).TrimMdr(TextOf(arguments[1]), tiles);
    answer.Line(NumberWord(estimate));
}

void IndexCities(const Arguments_t& arguments, Answer_t& answer) {
    Index_t source(arguments[0]);
    md2::builder_t(source).build(TextOf(arguments[1]));
    answer.Ok();
}

void Traffic(const Arguments_t& arguments, Answer_t& answer) {
    const mpl::TrafficMessaging_t source(TextOf(arguments[0]));
    const mic::TileIds_t tiles = TilesOf(std::span(arguments).subspan(2));
    // One trimmer serves both steps here, because noOutput is read from it after TrimTrf to tell
    // whether a file was written.
    trf::Trimmer_t trimmer(source.WorkArea());
    const std::uint32_t estimate = trimmer.EstimateSize(tiles);
    trimmer.TrimTrf(TextOf(arguments[1]), tiles);
    answer.Line(NumberWord(estimate), TruthWord(!trimmer.noOutput));
}

// The handlers pass on their trailing list with subspan, whose argument is the number of fixed
// words before it: 3 for build, 2 for index and traffic, 1 for size and split.
constexpr Verb_t cVerbs[] = {
    {"image build", "PATH LIMIT FLAGS MAPS…",
     "index, traffic, image as each phase begins; ok. FLAGS: none, elevation+whole-disk+no-routing",
     Build},
    {"image size", "FLAGS [MAPS…]", "bytes of the image, and of the maps alone", Size},
    {"image split", "SIZES MAPS…",
     "a line an image: product, maps, bytes, memory; false when that failed", Split},
    {"image index", "FROM TO TILE…", "estimated bytes; the index of these maps is in TO",
     TrimIndex},
    {"image cities", "FROM TO", "ok; the city index of the index FROM is in TO", IndexCities},
    {"image traffic", "FROM TO TILE…", "estimated bytes; whether TO was written", Traffic},
};

}  // namespace

// A word names a whole product, as in "8060929", or some of its regions, as in "8060929:1,3". Maps
// are added to what the database already holds.
void AddMaps(std::span<const std::string> words, udb::Database_t& maps) {
    // Installation is allowed before the first use of the product directory below.
    tdb::ProductDir_t::AllowMapInstallation(true);
    for (const std::string& word : words) {
        const std::vector<std::string> parts = PartsOf(word, ':');
        const tdb::Product_t& product =
            tdb::ProductDir().FindProduct(NumberOf<std::uint32_t>(parts[0]));
        if (parts.size() == 1) {
            mic::AddMapsInProductToDb(product, maps);
            continue;
        }
        // One colon at most: "1:2:3" has three parts and is refused.
        RequireArguments(parts.size() == 2);
        // A set, so a region given twice counts once.
        std::set<std::uint32_t> regions;
        for (const std::string& region : PartsOf(parts[1], ',')) {
            regions.insert(NumberOf<std::uint32_t>(region));
        }
        mic::AddMapsInPartialProductToDb(product, regions, maps);
    }
}

std::span<const Verb_t> ImageVerbs() {
    return cVerbs;
}

}  // namespace probe
