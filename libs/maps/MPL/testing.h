#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

#include "MPL/factory/map_factory.h"
#include "MPL/start.h"
#include "TDB/bundles/product_bundle.h"
#include "TDB/product_dir.h"
#include "support/map_writer/products.h"

// Map products for tests, from recipes (tests/support/map_writer).
namespace mpl::testing {

inline constexpr auto gcMaps = ContentCategory_t::Maps;

// In the units of recipes.
inline geo::Position_t At(int east, int north) {
    return {north * 256, east * 256};
}
inline geo::Box_t BoxFrom(int west, int south, int east, int north) {
    return {At(east, north), At(west, south)};
}

inline std::ptrdiff_t OpenFileCount() {
    return std::distance(std::filesystem::directory_iterator("/proc/self/fd"), {});
}

// A family of its own, which is in the product directory while this lives. The recipe goes on from
// its line `family`. No id is used twice, since what is known of a product outlasts it.
class MadeFamily_t {
public:
    explicit MadeFamily_t(const std::string& recipe) : made(Make(recipe)) {
        tdb::ProductDir_t::AllowNoMap(true);
        Start();
        map_writer::WriteFiles(made.files, folder);
        Install();
    }
    ~MadeFamily_t() {
        Remove();
        std::filesystem::remove_all(bundle);
    }

    void Install() const {
        tdb::Families_t families;
        tdb::ProductInfos_t products;
        tdb::ProductBundle_t(bundle.wstring()).Info(families, products);
        for (const auto& [productId, info] : products) {
            tdb::ProductDir().AddProduct(families.at(tdb::FamilyIdOf(productId)),
                                         ReadProduct(info));
        }
    }
    void Remove() const {
        for (const std::uint32_t productId : made.ids) {
            tdb::ProductDir().RemoveProduct(productId);
        }
    }

    // Puts another edition in its place, with the same products.
    void Exchange(const std::string& recipe) const {
        Remove();
        std::filesystem::remove_all(bundle);
        map_writer::WriteFiles(Make(recipe).files, folder);
        Install();
    }

    std::uint32_t ProductId() const { return made.ids.front(); }
    const tdb::Product_t& Product() const { return tdb::ProductDir().FindProduct(ProductId()); }

    // The thread's factory, on the first product and with its base map open.
    MapFactory_t Factory() const { return MapFactory(ProductId()); }
    Map_t Open(std::uint32_t region = 1) const { return Factory().OpenMap(gcMaps, region, {}, {}); }

    static inline std::uint16_t lastId = 100;
    const std::uint16_t id = ++lastId;
    const std::filesystem::path folder = std::filesystem::temp_directory_path() / "made-maps";
    const std::filesystem::path bundle = folder / (std::to_string(id) + ".qmap");
    const map_writer::Products_t made;

private:
    map_writer::Products_t Make(const std::string& recipe) const {
        return map_writer::MakeProducts("family " + std::to_string(id) + " version=2\n" + recipe);
    }
};

// The beginning of a recipe whose base map does not matter.
inline const std::string gcProduct = "product 1\nbase\ntile BASE\npoint 1 0,0\n";

// Regions 1 to `count` in a row, 100 units apart. Each has one point, in a map whose id is 1000
// more.
inline std::string RowOfRegions(int count) {
    std::string recipe;
    for (int i = 1; i <= count; ++i) {
        recipe += "leaf " + std::to_string(i) + "\ntile T id=" + std::to_string(1000 + i) +
                  "\npoint 1 " + std::to_string(100 * i) + ",0\n";
    }
    return recipe;
}

// The reason of the error that `action` throws.
template <typename Error, typename Action>
std::wstring ReasonOf(Action action) {
    try {
        action();
    } catch (const Error& error) {
        return error.Reason();
    }
    return L"(nothing was thrown)";
}

}  // namespace mpl::testing
