#include "ERR/map_products.h"

#include <atomic>
#include <set>

#include "FIL/error.h"
#include "GLO/text.h"
#include "WIN/debug_server.h"

namespace err {

namespace {

std::atomic<MapProductsIntf_t*> gProducts = nullptr;

std::wstring Line(const MapProduct_t& product) {
    std::set<std::wstring> copyrights;
    for (const MapProduct_t::Copyright_t& copyright : product.copyrights) {
        if (glo::tolowerstr(copyright.text).find(L"brelko") != std::wstring::npos) {
            copyrights.insert(copyright.text);
        }
    }
    std::wstring line = product.name;
    for (const std::wstring& text : copyrights) {
        line += L" -- " + text;
    }
    return line;
}

}  // namespace

void SetMapProducts(MapProductsIntf_t& products) {
    gProducts = &products;
}

std::vector<MapProduct_t> InstalledMapProducts() {
    MapProductsIntf_t* const products = gProducts;
    return products == nullptr ? std::vector<MapProduct_t>() : products->InstalledProducts();
}

std::wstring ProductsString() {
    std::wstring lines;
    try {
        if (MapProductsIntf_t* const products = gProducts) {
            products->RemoveNoMapProduct();
        }
        for (const MapProduct_t& product : InstalledMapProducts()) {
            lines += (lines.empty() ? L"" : L"\n\r") + Line(product);
        }
    } catch (const fil::FileNotFound_t&) {
        return L"None specified by application";
    } catch (const std::exception& error) {  // the report is written all the same
        win::DebugServer().PrintLine("No map products to report: ", error.what());
        return L"None";
    }
    return lines.empty() ? L"None" : lines;
}

}  // namespace err
