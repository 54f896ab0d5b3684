#include "ERR/registered_products.h"

#include "ERR/map_products.h"
#include "TDB/map_access.h"
#include "TDB/product_dir.h"

namespace err {

namespace {

MapProduct_t Described(const tdb::Product_t& product) {
    const std::uint16_t familyId = tdb::FamilyIdOf(product.StoredId());
    MapProduct_t described;
    described.id = product.Id();
    described.familyId = familyId;
    described.name = product.Name();
    described.version = product.Version().String();
    described.formatVersion = product.FormatVersion().String();
    described.installType = tdb::InstallTypeToString(product.InstallType());
    for (const tdb::Copyright_t::CopyrightInfo_t& line : product.Copyrights()) {
        described.copyrights.push_back({line.text, line.isHidden});
    }
    described.hasElevations = product.HasElevationModel();
    described.isCustomDrawn = tdb::MapAccess().IsCustomDrawn(familyId);
    return described;
}

class RegisteredProducts_t : public MapProductsIntf_t {
public:
    std::vector<MapProduct_t> InstalledProducts() override {
        std::vector<MapProduct_t> products;
        for (const tdb::Product_t* product : tdb::ProductDir().Products()) {
            products.push_back(Described(*product));
        }
        return products;
    }

    void RemoveNoMapProduct() override {
        tdb::ProductDir_t::AllowNoMap(false);
        tdb::ProductDir().RemoveProduct(tdb::gcNoMapProductId);
    }
};

}  // namespace

void ReportRegisteredProducts() {
    static auto& products = *new RegisteredProducts_t;
    tdb::ProductDir_t::SkipDamagedProducts(true);
    SetMapProducts(products);
}

}  // namespace err
