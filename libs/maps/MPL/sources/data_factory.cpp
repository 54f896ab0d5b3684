/*
 * Routes each request to a strategy and translates low-level failures into exceptions that name
 * the region, product or family concerned. Calls that bring a product id first look the product
 * up; then FirstSupporting() walks the list of openers or loaders and the chosen strategy does the
 * work. Openers are chosen by file system type, loaders by the whole product, and the time-zone
 * opener without any question. Both factories are single objects shared by the whole process, and
 * their lists have no lock.
 */
#include "MPL/sources/data_factory.h"

#include "DSK/error.h"
#include "FIL/error.h"
#include "MPL/exception.h"
#include "MPL/impl/reason.h"
#include "MPL/map/map.h"
#include "TDB/product_dir.h"

namespace mpl {
namespace {

using impl::Reason;

// An empty list gets the extra hint about mpl::Start(), since then nothing was registered at all.
// With other strategies present, the kind of installation is what nobody supports.
[[noreturn]] void FailWithoutStrategy(bool hasOthers) {
    const std::wstring cause = hasOthers ? L"" : L"mpl::Start() was not called.\n";
    throw MapException_t(__FILE__, __LINE__, L"No strategy opens maps of this kind.\n" + cause);
}

// Asks in the order of addition and stops at the first yes. The reference points to an object that
// the list owns, so it is meant for immediate use. No return is needed at the end because
// FailWithoutStrategy() never comes back.
template <typename Strategy, typename Subject>
const Strategy& FirstSupporting(const glo::PointerVector_t<Strategy>& strategies,
                                const Subject& subject) {
    for (const Strategy* strategy : strategies) {
        if (strategy->Supports(subject)) {
            return *strategy;
        }
    }
    FailWithoutStrategy(!strategies.empty());
}

// The label and number describe what the caller was after, which need not be the product: a failed
// lookup for region 42 reports "Region: " and 42. The exception of the product directory doesn't
// get past here; its reason is carried over into the new text.
const tdb::Product_t& FindProduct(std::uint32_t id, const wchar_t* label, std::uint32_t number) {
    try {
        return tdb::ProductDir().FindProduct(id);
    } catch (const tdb::ProductDir_t::ProductNotFound_t& error) {
        throw MapException_t(__FILE__, __LINE__, Reason(error.Reason(), label, number, "\n"));
    }
}

const tdb::Product_t& FindProduct(std::uint32_t id) {
    return FindProduct(id, L"Product Id: ", id);
}

// The subject follows directly after the text, so `what` has to end with a space: "File error when
// opening " and region 42 read as one phrase, with the product id on the next line.
template <typename Subject>
std::wstring Trouble(const char* what, const Subject& subject, const tdb::Product_t& product) {
    return Reason(what, subject, "\nProduct id: ", product.Id(), "\n");
}

std::wstring Trouble(const char* what, const tdb::Family_t& family) {
    return Reason(what, "\nFamily: ", family.Id(),
                  "\nMdr file name: ", family.MdrFolder().value_or(L""), "\n");
}

}  // namespace

MapsDatabase_t MapsDataFactory_t::OpenMapsDatabase(std::uint32_t productId,
                                                   ContentCategory_t category,
                                                   std::uint32_t regionId,
                                                   const std::wstring& name) const {
    // The lookup happens before the other overload enters its try block, so an unknown product is
    // reported with the region and not as a missing file.
    return OpenMapsDatabase(FindProduct(productId, L"Region: ", regionId), category, regionId,
                            name);
}

MapsDatabase_t MapsDataFactory_t::OpenMapsDatabase(const tdb::Product_t& product,
                                                   ContentCategory_t category,
                                                   std::uint32_t regionId,
                                                   const std::wstring& name) const {
    // Both the choice of a strategy and the opening are inside the block, but just two kinds of
    // failure are translated; others reach the caller unchanged.
    try {
        return FirstSupporting(mOpeners, product.FileSystemType())
            .OpenMapsDatabase(product, category, regionId, name);
    } catch (const fil::FileNotFound_t&) {
        throw MapException_t(__FILE__, __LINE__,
                             Trouble("File not found looking for region ", regionId, product) +
                                 Reason("Path: ", product.ProductFolder(), "\n"));
    } catch (const fil::MediaUnavailable_t&) {
        // A type of its own lets callers tell an unavailable medium from a file that isn't there.
        throw MapMediaException_t(__FILE__, __LINE__,
                                  Trouble("File error when opening ", regionId, product));
    }
}

MapsDatabase_t MapsDataFactory_t::OpenMdrDatabase(const tdb::Family_t& family,
                                                  const thr::CancelRequested_t& cancelled) const {
    try {
        return FirstSupporting(mOpeners, family.FileSystemType())
            .OpenMdrDatabase(family, cancelled);
    } catch (const dsk::BadStream_t&) {
        throw MapException_t(__FILE__, __LINE__,
                             Trouble("DSK Error finding MDR image file.", family));
    } catch (const fil::FileNotFound_t&) {
        // Throwing from a handler leaves the whole try statement, so the handler below doesn't
        // catch this exception and the family is not appended twice.
        throw fil::MediaUnavailable_t(__FILE__, __LINE__,
                                      Trouble("Error finding MDR image file.", family));
    } catch (fil::MediaUnavailable_t& error) {
        // Caught by non-const reference so that the text is added to the exception in flight. The
        // bare throw passes on that same object, with its own type and first message intact.
        error.AppendToWhat(Trouble("Error opening map directory image.", family));
        throw;
    }
}

// Unlike OpenMapsDatabase(), this has no handler for fil::FileNotFound_t, but it does have one for
// a bad stream.
MapsDatabase_t MapsDataFactory_t::OpenBaseMapDatabase(const tdb::Product_t& product,
                                                      const std::wstring& name) const {
    try {
        return FirstSupporting(mOpeners, product.FileSystemType())
            .OpenBaseMapDatabase(product, name);
    } catch (const dsk::BadStream_t&) {
        throw MapException_t(
            __FILE__, __LINE__,
            Trouble("DSK File error when opening  ", product.BaseMapName(), product));
    } catch (const fil::MediaUnavailable_t&) {
        throw MapMediaException_t(
            __FILE__, __LINE__,
            Trouble("File error when opening ", product.BaseMapName(), product));
    }
}

void MapsDataFactory_t::LoadProductBoundingPolys(std::uint32_t productId, const Map_t& map,
                                                 BoundingPolys_t& polygons) const {
    const tdb::Product_t& product = FindProduct(productId);
    // The loader gets the product along with the map, so it can answer from either.
    FirstSupporting(mLoaders, product).LoadProductBoundingPolys(product, map, polygons);
}

bool MapsDataFactory_t::LoadMapBoundingPoly(std::uint32_t productId, const Map_t& map,
                                            const geo::Box_t& box, std::uint32_t id,
                                            unt::mdb_ual_type_tag& polygon) const {
    const tdb::Product_t& product = FindProduct(productId);
    return FirstSupporting(mLoaders, product).LoadMapBoundingPoly(product, map, box, id, polygon);
}

bool MapsDataFactory_t::LoadProductClipRegion(std::uint32_t productId, std::uint8_t resolution,
                                              const Map_t& map, ContentCategory_t category,
                                              std::uint32_t regionId,
                                              SpatialAreaIndex_t& index) const {
    const tdb::Product_t& product = FindProduct(productId);
    return FirstSupporting(mLoaders, product)
        .LoadProductClipRegion(product, resolution, map, category, regionId, index);
}

// Takes the product itself, so there is no lookup here that could fail for an unknown id.
void MapsDataFactory_t::LoadProductBoundingBoxes(const tdb::Product_t& product,
                                                 ContentCategory_t category,
                                                 SpatialBoxIndex_t& index) const {
    FirstSupporting(mLoaders, product).LoadProductBoundingBoxes(product, category, index);
}

geo::Box_t MapsDataFactory_t::ProductExtents(std::uint32_t productId) const {
    const tdb::Product_t& product = FindProduct(productId);
    return FirstSupporting(mLoaders, product).ProductExtents(product);
}

Map_t MapsDataFactory_t::OpenTimeZoneMap(const std::wstring& name) const {
    // Time-zone openers have no Supports(), so the first one added serves every call. The check
    // has to come before front(), which is undefined on an empty list.
    if (mTimeZoneOpeners.empty()) {
        FailWithoutStrategy(false);
    }
    return mTimeZoneOpeners.front()->OpenTimeZoneMap(name);
}

glo::AutoPtr<fil::FileIntf_t> ProductFileFactory_t::OpenProductFile(
    tdb::FileSystemType_t type, const std::wstring& path) const {
    // Two outcomes need telling apart: no strategy for the type throws, while a strategy that
    // can't get the file returns null, which is passed on.
    return FirstSupporting(mOpeners, type).OpenProductFile(path);
}

MapsDataFactory_t& MapsDataFactory() {
    // Created at the first call, which the language guards against several threads arriving at
    // once. It is never deleted, so it can still be used while other static objects are being
    // destroyed at exit.
    static auto& factory = *new MapsDataFactory_t;
    return factory;
}

ProductFileFactory_t& ProductFileFactory() {
    static auto& factory = *new ProductFileFactory_t;
    return factory;
}

}  // namespace mpl
