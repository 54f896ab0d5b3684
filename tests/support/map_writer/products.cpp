/*
 * Builds the files of whole map products from one recipe. SectionsOf parts the text into headed
 * sections, each with the recipe rows below it; MakeProducts turns an image section straight into
 * a file and hands the others to the BundleWriter_t of the last family. The writers share one
 * Products_t, and order counts: a product comes before its base, leaves and directory, and each
 * leaf appends its record to the Product.tdb that the product began. Finish comes last, because
 * the index and the description need all that was gathered.
 */
#include "support/map_writer/products.h"

#include <set>
#include <sstream>

#include "support/map_writer/bytes.h"
#include "support/map_writer/recipe.h"
#include "support/plain_image.h"
#include "support/product_files.h"

namespace map_writer {
namespace {

// A line that says where files go, and the recipe for them.
struct Section_t : Line_t {
    std::string recipe = {};
};

std::vector<Section_t> SectionsOf(const std::string& text) {
    // `image` is also a command of ordinary recipes, but here it begins a new section wherever it
    // stands.
    const std::set<std::string> cHeadings = {"family", "file",      "product", "base",
                                             "leaf",   "directory", "image"};
    std::vector<Section_t> sections;
    std::string family = "0";
    std::istringstream lines(text);
    for (std::string row; std::getline(lines, row);) {
        const Line_t line = ReadLine(row);
        if (cHeadings.contains(line.command)) {
            family = line.command == "family" ? line.Word(0) : family;
            sections.push_back({line});
        } else if (!line.command.empty()) {
            Require(!sections.empty(), "a recipe of products begins with a family or an image");
            if (line.command == "tile") {  // where the line names a family too, that one counts
                // LineOf keeps the later of two equal options, so this one goes in front of the
                // row's own.
                row.insert(row.find("tile") + line.command.size(), " family=" + family);
            }
            // The row is kept as it was written, so that its quotes and escapes are still there
            // when the section's recipe is read.
            sections.back().recipe += row + "\n";
        }
    }
    return sections;
}

// A feature drawn on several levels gives its positions several times, which doesn't change the
// box around them.
std::vector<Position_t> PositionsIn(const Recipe_t& recipe) {
    std::vector<Position_t> all;
    for (const Tile_t& tile : recipe.tiles) {
        for (const Level_t& level : tile.levels) {
            for (const Region_t& region : level.regions) {
                for (const Feature_t& feature : region.features) {
                    all.insert(all.end(), feature.positions.begin(), feature.positions.end());
                }
            }
        }
    }
    return all;
}

// North, east, south and west, in semicircles.
std::string BoxAround(const std::vector<Position_t>& positions) {
    // Corners may come in any order, as the extremes are searched for each axis. Positions are in
    // units of 256 semicircles: a north of 1 becomes 256.
    Require(!positions.empty(), "a leaf needs features, or two corners");
    const auto [south, north] = std::ranges::minmax(positions, {}, &Position_t::north);
    const auto [west, east] = std::ranges::minmax(positions, {}, &Position_t::east);
    return Number(north.north * 256, 4) + Number(east.east * 256, 4) +
           Number(south.north * 256, 4) + Number(west.east * 256, 4);
}

// The product file's record of a region, with the names and sizes of its files. One more of any
// size may be claimed.
std::string LeafRecord(const Line_t& leaf, const std::string& box, const Files_t& files) {
    using namespace product_files;
    // Both lists grow together, so that the nth size belongs to the nth name; `claims` adds a pair
    // with no file behind it. Each size takes 4 bytes, from which the count below is derived.
    std::string sizes, names;
    for (const auto& [name, bytes] : files) {
        sizes += U32(bytes.size());
        names += Text(name);
    }
    if (leaf.Has("claims")) {
        sizes += U32(leaf.Value("claims", 0));
        names += Text("CLAIMED");
    }
    const std::string count = U16(sizes.size() / 4);
    return Record('L', U32(NumberOf(leaf.Word(0))) + U32(0) + box + Text("Leaf " + leaf.Word(0)) +
                           count + count + sizes + '\1' + std::string(6, '\0') + names);
}

// The content goes in as it is, since callers nest other elements in it.
std::string Element(const std::string& name, const std::string& content) {
    return "<" + name + ">" + content + "</" + name + ">";
}

std::string FileElement(const std::string& key, const std::string& name) {
    return "<File id='" + key + "'>" + name + "</File>";
}

// Gathers one bundle, section by section.
class BundleWriter_t {
public:
    // The folder keeps the number as the recipe writes it, while mId is its value. `products` has
    // to outlive the writer, which holds a reference to it.
    BundleWriter_t(const Section_t& family, Products_t& products)
        : mId(NumberOf(family.Word(0))),
          mVersion(family.Value("version", 1)),
          mFolder(family.Word(0) + ".qmap/"),
          mResult(products) {
        AddSideFiles(family);
    }

    void Add(const Section_t& section) {
        Require(
            !mProductFolder.empty() || section.command == "file" || section.command == "product",
            section.command + " needs a product");
        if (section.command == "file") {
            AddFile(section);
        } else if (section.command == "product") {
            AddProduct(section);
        } else if (section.command == "base") {
            Put(mProductFolder + "Base/", MakeFiles(section.recipe));
        } else if (section.command == "directory") {
            AddDirectory(section);
        } else {
            // MakeProducts handles `family` and `image` itself, so a leaf is what is left.
            AddLeaf(section);
        }
    }

    // To be called once, after the last Add, because Put appends. A bundle that lists an IDX
    // already keeps it; otherwise the 12-byte entries from AddLeaf become one. This has to come
    // before Description, which writes what mListed holds by then.
    void Finish() {
        if (!mListed.contains("IDX")) {
            mListed.emplace("IDX", "Maps.mdx");
            Put("", {{"Maps.mdx", "Midx" + Number(100, 2) + Number(12, 4) +
                                      Number(mIndex.size() / 12, 4) + mIndex}});
        }
        Put("", {{mVersion == 1 ? "Info.xml" : "Info_v2.xml", Description()}});
    }

private:
    // Appends to a file that is there.
    void Put(const std::string& folder, const Files_t& files) {
        for (const auto& [name, bytes] : files) {
            mResult.files[mFolder + folder + name] += bytes;
        }
    }

    // Each is listed under its extension.
    void AddSideFiles(const Section_t& section) {
        const Files_t files = MakeFiles(section.recipe);
        Put("", files);
        for (const auto& [name, bytes] : files) {
            // A name without a dot becomes its own key, as npos + 1 is 0.
            mListed.emplace(name.substr(name.rfind('.') + 1), name);
        }
    }

    void AddFile(const Section_t& file) {
        // With two words the file is merely listed; a third word holds its bytes in hex.
        mListed.emplace(file.Word(0), file.Word(1));
        if (file.words.size() > 2) {
            Put("", {{file.Word(1), BytesOf(file.Word(2))}});
        }
        AddSideFiles(file);
    }

    void AddProduct(const Section_t& product) {
        constexpr std::size_t cNodeBitsAt = 10, cClipResolutionAt = 11, cNoRoutingAt = 13,
                              cElevationModelAt = 39;
        const std::string& number = product.Word(0);
        const std::string name = product.Has("name") ? product.Text("name") : "Product " + number;
        // Family 5 and product 1 give 0x50001, so product numbers have to stay below 65536.
        // AddLeaf takes the last id as that of its product.
        mResult.ids.push_back(mId << 16 | NumberOf(number));
        mProductFolder = "Product" + number + "/";

        std::string rest = product_files::RestWith(1252, product.Value("reminder", 0));
        // These places count within `rest`, which needs at least 40 bytes, as [] doesn't check
        // them.
        rest[cNodeBitsAt] = static_cast<char>(product.Value("node-bits", 0));
        rest[cClipResolutionAt] = product.Has("clip-resolution");
        rest[cNoRoutingAt] = product.Has("no-routing");
        rest[cElevationModelAt] = product.Has("heights");
        Put(mProductFolder,
            {{"Product.tdb", product_files::Product(mResult.ids.back(), name,
                                                    product.Value("version", 100), rest)}});
        const std::string directory = Element("Directory", "Product" + number);
        mProducts += Element(
            "SubProduct",
            Element("Name", name) + Element("ID", number) + Element("BaseMap", "Base") +
                (mVersion == 1 ? Element("TDB", "Product.tdb") + directory
                               : directory + Element("Files", FileElement("TDB", "Product.tdb"))));
        AddSideFiles(product);
    }

    void AddLeaf(const Section_t& leaf) {
        constexpr std::size_t cDigits = 8;
        const std::int64_t id = NumberOf(leaf.Word(0));
        const std::string digits = std::to_string(id);
        const Recipe_t recipe = ReadRecipe(leaf.recipe);
        // Kept for AddDirectory, which makes its index from the recipes of all leaves before it.
        mLeaves += leaf.recipe;
        const Files_t files = MakeFiles(leaf.recipe);
        // The folder is the decimal id filled up to 8 digits: 1234 gives 00001234. A longer id
        // gets no zeros; without the min the unsigned difference would wrap.
        Put(mProductFolder + std::string(cDigits - std::min(cDigits, digits.size()), '0') + digits +
                "/",
            files);
        // Corners on the `leaf` line count before the features, so that a leaf can claim another
        // area than it draws.
        const std::string box =
            BoxAround(leaf.positions.empty() ? PositionsIn(recipe) : leaf.positions);
        Put(mProductFolder, {{"Product.tdb", LeafRecord(leaf, box, files)}});
        for (const Tile_t& tile : recipe.tiles) {
            // Three numbers of 4 bytes for each tile lead from its id to the product and the leaf.
            // Finish divides by these 12 to count the entries.
            mIndex +=
                Number(tile.Value("id", 1), 4) + Number(mResult.ids.back(), 4) + Number(id, 4);
        }
    }

    // Its index is made together with all tiles of the family's leaves so far.
    void AddDirectory(const Section_t& directory) {
        // The leaves have put their own tiles already, so only the two kinds of directory file are
        // kept from this run.
        Files_t files = MakeFiles(mLeaves + directory.recipe);
        std::erase_if(files, [](const auto& file) {
            return !file.first.ends_with(".MDR") && !file.first.ends_with(".SRT");
        });
        mListed.emplace("MDR", "Directory");
        Put("Directory/", files);
    }

    std::string Description() const {
        std::string files;
        for (const auto& [key, name] : mListed) {  // their order is that of version 1
            // Version 1 has elements for just four keys; files listed under others are left out of
            // its description.
            if (mVersion != 1) {
                files += FileElement(key, name);
            } else if (key == "IDX" || key == "MDR" || key == "TRF" || key == "TYP") {
                files += Element(key, name);
            }
        }
        return product_files::Description(
            mVersion, Element("Name", "Family") + Element("DataFormat", "NT") +
                          Element("ID", std::to_string(mId)) +
                          (mVersion == 1 ? files : Element("Files", files)) + mProducts);
    }

    std::int64_t mId;
    int mVersion;
    std::string mFolder;
    // Shared by all writers of one MakeProducts call.
    Products_t& mResult;
    // Several files may have the same key.
    std::multimap<std::string, std::string> mListed;  // names by key
    std::string mProductFolder;                       // of the last product
    std::string mProducts;                            // their descriptions
    std::string mIndex;
    std::string mLeaves;  // their recipes
};

}  // namespace

Products_t MakeProducts(const std::string& recipe) {
    Products_t products;
    std::vector<BundleWriter_t> bundles;
    for (const Section_t& section : SectionsOf(recipe)) {
        if (section.command == "image") {
            // A second image with the same path replaces the first, unlike files in bundles, which
            // grow. An image doesn't end the family before it either: later sections still go to
            // that one.
            products.files[section.Word(0)] = plain_image::Write({{MakeFiles(section.recipe)}});
        } else if (section.command == "family") {
            bundles.emplace_back(section, products);
        } else {
            Require(!bundles.empty(), section.command + " needs a family");
            bundles.back().Add(section);
        }
    }
    for (BundleWriter_t& bundle : bundles) {
        bundle.Finish();
    }
    return products;
}

}  // namespace map_writer
