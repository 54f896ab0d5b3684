// The installed map products.

#include "ERR/map_products.h"
#include "TDB/product_dir.h"
#include "TDB/utilities.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// The settings belong to the class and not to a directory object, so they can be made before the
// directory is first used. An unknown word throws before anything is set or answered.
void Allow(const Arguments_t& arguments, Answer_t& answer) {
    if (arguments[0] == "no-map") {
        tdb::ProductDir_t::AllowNoMap(true);
    } else if (arguments[0] == "installation") {
        tdb::ProductDir_t::AllowMapInstallation(true);
    } else if (arguments[0] == "alert") {
        // The word asks for the opposite of the setting: damaged products are no longer skipped,
        // and the first one found raises the alert.
        tdb::ProductDir_t::SkipDamagedProducts(false);
    } else {
        throw WrongArguments_t();
    }
    answer.Ok();
}

// Reads the file directly, without the product directory, so the product needn't be installed.
void File(const Arguments_t& arguments, Answer_t& answer) {
    const tdb::Product_t product = tdb::ReadProduct(
        {.tdbFile = TextOf(arguments[0]), .installType = tdb::InstallType_t::Bundle});
    answer.Line("product", NumberWord(product.Id()), TextWord(product.Name()),
                TextWord(product.SeriesName()), TextWord(product.Version().String()),
                NumberWord(product.CodePage()), TruthWord(product.IsRouteable()));
    for (const auto& [id, region] : *product.RegionDir()) {
        // The kind is known only from the class of the region: whatever isn't a leaf is listed as
        // composite. Sizes can be 0 unless `registry allow installation` came before.
        const bool isLeaf = dynamic_cast<const tdb::LeafRegion_t*>(region) != nullptr;
        answer.Line(isLeaf ? "leaf" : "composite", NumberWord(id), NumberWord(region->ParentId()),
                    TextWord(region->Name()), NumberWord(region->Size()));
    }
    for (const auto& line : product.Copyrights()) {
        answer.Line("copyright", TextWord(line.text), TruthWord(line.IsShown()));
    }
}

void List(const Arguments_t& /*arguments*/, Answer_t& answer) {
    for (const tdb::Product_t* product : tdb::ProductDir().Products()) {
        answer.Line(NumberWord(product->Id()), TextWord(product->Name()),
                    TextWord(product->Version().String()),
                    TextWord(tdb::GetVersionedProductName(*product)), TextWord(product->TdbFile()));
    }
}

void Family(const Arguments_t& arguments, Answer_t& answer) {
    // A family has the upper 16 bits of its products' IDs: 458753 is 0x70001 and belongs to family
    // 7. A number that needs more bits is no family ID.
    const auto id = NumberOf<std::uint16_t>(arguments[0]);
    const tdb::Family_t& family = tdb::ProductDir().FindFamily(id);
    answer.Line(TextWord(family.Name()));
    // All four paths are optional and of one type, as the list in braces requires. A line is
    // written only for those that are set, in this order.
    for (const auto& [key, path] :
         {std::pair("MDR", family.MdrFolder()), std::pair("IDX", family.IdxFile()),
          std::pair("TRF", family.TrfFile()), std::pair("TYP", family.TypFile())}) {
        if (path) {
            answer.Line(key, TextWord(*path));
        }
    }
    for (const auto& [key, path] : family.ExtraFiles()) {
        answer.Line(TextWord(key), TextWord(path));
    }
}

// Without an argument the text is the one for support, with `report` the one for error reports.
// Any other word is refused rather than ignored.
void Text(const Arguments_t& arguments, Answer_t& answer) {
    if (!arguments.empty() && arguments[0] != "report") {
        throw WrongArguments_t();
    }
    answer.Line(TextWord(arguments.empty() ? tdb::GetProductsString() : err::ProductsString()));
}

void Remove(const Arguments_t& arguments, Answer_t& answer) {
    // This takes the whole product ID, such as 458753, where `registry family` takes 7.
    const auto id = NumberOf<std::uint32_t>(arguments[0]);
    tdb::ProductDir().RemoveProduct(id);
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"registry allow", "no-map/installation/alert", "ok; before the first use", Allow},
    {"registry file", "PATH", "the product, regions and copyrights of a product file", File},
    {"registry list", "", "id, name, version, name without version, product file", List},
    {"registry family", "ID", "its name; key and path of each file", Family},
    {"registry text", "[report]", "the products, for support or for an error report", Text},
    {"registry remove", "ID", "ok", Remove},
};

}  // namespace

// The table has static storage, so the span stays valid for as long as the program runs.
std::span<const Verb_t> RegistryVerbs() {
    return cVerbs;
}

}  // namespace probe
