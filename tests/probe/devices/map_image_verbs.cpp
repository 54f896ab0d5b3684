// The map images on a device, and what to do about them.
#include <optional>

#include "DXH/files/device_xfer.h"
#include "DXH/maps/img_file_cache.h"
#include "DXH/maps/img_files.h"
#include "DXH/maps/product_items.h"
#include "DXH/maps/update_plan.h"
#include "TDB/product_dir.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// A device and its card, if there is a second argument.
struct Devices_t {
    // The device is made before the body runs, so a bad first place throws before map installation
    // is allowed or the card is looked at. With one argument the card stays null, and the verbs
    // have to cope with that: Products passes the null on, and Plan tests for it.
    explicit Devices_t(const Arguments_t& arguments) : device(TransferDeviceAt(arguments[0])) {
        tdb::ProductDir_t::AllowMapInstallation(true);
        if (arguments.size() > 1) {
            card = TransferDeviceAt(arguments[1]);
        }
    }

    glo::SmartPtr_t<dxh::Device_t> device;
    glo::SmartPtr_t<dxh::Device_t> card;
};

// Having no map products is a normal state for these verbs. The exception for it is swallowed and
// the list is returned as it stands, so Products and Plan still answer; other exceptions pass
// through.
tdb::VersionedProducts_t InstalledProducts() {
    tdb::VersionedProducts_t products;
    try {
        tdb::ProductDir().GetVersionedProducts(products);
    } catch (const tdb::NoProductsInstalled_t&) {
    }
    return products;
}

void Images(const Arguments_t& arguments, Answer_t& answer) {
    const Devices_t devices(arguments);
    // The null stands where Plan passes the card, because this verb takes only a ROOT and lists
    // that one volume.
    for (const dxh::ImgFileInfo_t& image : dxh::CachedImgFiles(*devices.device, nullptr)) {
        std::vector<std::uint32_t> products;
        for (const auto& [id, name] : image.products) {
            products.push_back(id);
        }
        answer.Line("image", TextWord(image.relativePath), NumberWord(image.size),
                    TextWord(image.partNumber), TruthWord(image.preprogrammed), WordFrom(products),
                    NumberWord(image.mapRegionIds.size()));
        std::vector<std::wstring> files;
        // These are all the files that have to go when this image goes, so their lines follow the
        // line of their image.
        dxh::FilesToRemoveForImg(*devices.device, image, files);
        for (const std::wstring& file : files) {
            answer.Line("file", TextWord(file));
        }
    }
}

void Products(const Arguments_t& arguments, Answer_t& answer) {
    const Devices_t devices(arguments);
    // Numbers the items for their HTML from 0 in the order of the list. The test for a card sees
    // the first one as id 'map_0'.
    std::uint16_t place = 0;
    for (const mic::MapProductItem_t& item :
         mic::CreateMapProductItemList(InstalledProducts(), *devices.device, devices.card.Get())) {
        // The product id is optional, and an item without one still gets its line, with "none" in
        // the first field.
        answer.Line(item.ProductId() ? NumberWord(*item.ProductId()) : "none",
                    TextWord(item.Name()), TruthWord(item.IsInstalled()),
                    TruthWord(item.IsPartial()), TruthWord(item.IsPreprogrammed()),
                    TextWord(item.Html(place++)));
    }
}

void Plan(const Arguments_t& arguments, Answer_t& answer) {
    const Devices_t devices(arguments);
    // Free bytes by volume, with the same MapVolumeId that also gives the unit id below. A missing
    // card gets no entry, rather than an entry of 0 bytes.
    mic::FreeSpaces_t freeSpaces;
    for (const auto& volume : {devices.device, devices.card}) {
        if (volume) {
            freeSpaces[dxh::MapVolumeId(*volume)] = volume->GetFileXferIntf().FreeSpace();
        }
    }
    // A volume may have no unit id; the plan is then built with 0.
    const std::optional<unsigned int> unitId = dxh::MapVolumeId(*devices.device).unitId;
    dxh::MapUpdate_t update;
    // The call fills update and returns whether the plan fits. The result is kept and written as
    // the last line, so a plan that doesn't fit still shows what it would remove and send.
    const bool fits = dxh::BuildTransferDbForLatestDeviceProducts(
        unitId.value_or(0), *devices.device,
        dxh::CachedImgFiles(*devices.device, devices.card.Get()), InstalledProducts(), freeSpaces,
        update);
    for (const dxh::ImgFileInfo_t& image : update.toRemove) {
        answer.Line("remove", TextWord(image.path));
    }
    for (const std::uint32_t product : update.productIds) {
        answer.Line("send", NumberWord(product));
    }
    answer.Line(TruthWord(fits));
}

// Each row holds the verb, its arguments, what the answer looks like, and the function to call.
// Change the third text together with the lines that the function writes.
constexpr Verb_t cVerbs[] = {
    {"device images", "ROOT",
     "image, path on the volume, size, part number, preprogrammed, products, number of maps; then "
     "file, path for each that goes with it",
     Images},
    {"device products", "ROOT [CARD]",
     "a line an item: product or none, name, installed, partial, preprogrammed, HTML", Products},
    {"device plan", "ROOT [CARD]", "remove, path; send, product; then whether it fits", Plan},
};

}  // namespace

// The table has static storage, so the span stays valid after the return.
std::span<const Verb_t> MapImageVerbs() {
    return cVerbs;
}

}  // namespace probe
