/*
 * Lists the folders that may hold bundles and collects what the bundles in them describe. The
 * order of the folders decides between duplicates: they are visited in turn, the bundles of each
 * by name, and all bundles fill the same two maps, where an earlier entry keeps a later one out.
 * Both lists are built on first use and then kept, so a bundle that is added later does not show
 * up.
 */
#include "TDB/bundles/installed_products.h"

#include <set>

#include "GLO/text.h"
#include "TDB/bundles/product_bundle.h"
#include "TDB/exception.h"
#include "TDB/impl/paths.h"
#include "TDB/product_dir.h"
#include "WIN/files/found_file.h"

namespace tdb {

namespace {

win::LocationType_t TypeOfMapsFolder(const std::wstring& folder) {
    if (folder == win::UsersAppSupportPath(gcMapsFolder)) {
        return win::LocationType_t::UserAppSupport;
    }
    return folder == win::LocalAppSupportPath(gcMapsFolder) ? win::LocationType_t::LocalAppSupport
                                                            : win::LocationType_t::OtherAppSupport;
}

// Sorted, because every disk lists a folder in an order of its own.
std::set<std::wstring> BundlesIn(const std::wstring& folder) {
    std::set<std::wstring> bundles;
    // The pattern and the names are appended as they are, so the folder has to come with its
    // ending slash.
    for (win::FoundFile_t found(folder + L"*.qmap"); found.IsValid(); ++found) {
        bundles.insert(folder + found.Name());
    }
    return bundles;
}

std::vector<std::wstring> BundleFolders() {
    std::vector<std::wstring> folders;
    for (const auto& [type, folder] : BundleLocations()) {
        folders.push_back(folder);
    }
    return folders;
}

}  // namespace

BundleLocations_t::BundleLocations_t() {
    // Has to stay first: DefaultApplicationProduct takes the front for the program's resources,
    // and a bundle there wins over one with the same family id elsewhere.
    mLocations.emplace_back(win::LocationType_t::AppResources, win::AppResourcesPath());
    for (const std::wstring& folder : win::AllAppSupportPaths(gcMapsFolder)) {
        mLocations.emplace_back(TypeOfMapsFolder(folder), folder);
    }
}

std::wstring BundleLocations_t::DefaultApplicationProduct() const {
    // Both sides are compared in upper case, so a folder that is spelled differently still
    // matches. The name is returned as the product has it.
    const std::wstring resources = glo::toupperstr(mLocations.front().second);
    for (const Product_t* product : ProductDir().Products()) {
        if (product->InstallType() == InstallType_t::Bundle &&
            glo::toupperstr(product->BaseMapName()).starts_with(resources)) {
            return product->BaseMapName();
        }
    }
    throw ProductDir_t::ProductNotFound_t(__FILE__, __LINE__, 0);
}

const BundleLocations_t& BundleLocations() {
    static const auto& locations = *new BundleLocations_t;
    return locations;
}

InstalledProducts_t::InstalledProducts_t(const std::vector<std::wstring>& folders) {
    for (const std::wstring& folder : folders) {
        for (const std::wstring& bundle : BundlesIn(impl::AsFolder(folder))) {
            try {
                // What a bundle has added before it throws stays in the maps.
                ProductBundle_t(bundle).Info(mFamilies, mProducts);
            } catch (const BadProductInstallation_t&) {
                // It has written itself to the debug log. The other bundles may be sound.
            }
        }
    }
}

const InstalledProducts_t& InstalledProducts() {
    // Never deleted, so it can still be used while the program exits. If the constructor throws,
    // the next call tries again.
    static const auto& products = *new InstalledProducts_t(BundleFolders());
    return products;
}

}  // namespace tdb
