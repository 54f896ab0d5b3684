#pragma once

#include <cstdint>
#include <string>
#include <vector>

// The installed maps, as reports tell about them.
namespace err {

struct MapProduct_t {
    struct Copyright_t {
        std::wstring text;
        bool isHidden = false;  // from the user, and from statistics
    };

    std::int64_t id = 0;
    int familyId = 0;
    std::wstring name;
    std::wstring version;
    std::wstring formatVersion;
    std::wstring installType;
    std::vector<Copyright_t> copyrights;
    bool hasElevations = false;
    bool isCustomDrawn = false;
};

class MapProductsIntf_t {
public:
    virtual ~MapProductsIntf_t() = default;
    virtual std::vector<MapProduct_t> InstalledProducts() = 0;
    // Takes the entry that stands for showing no map out of the list, for good.
    virtual void RemoveNoMapProduct() {}
};

// Sets the source of the list, which must live as long as the program. Without one the list is
// empty.
void SetMapProducts(MapProductsIntf_t& products);
std::vector<MapProduct_t> InstalledMapProducts();

// A line a product, with the maker's copyrights; "None" without any, or when they cannot be listed.
std::wstring ProductsString();

}  // namespace err
