/*
 * Opens the file that a family names as its LaneAssistFile(), through the factory for the family's
 * kind of file system; the lookup by product only turns the id into that of its family.
 */
#include "MPL/family/junction_view.h"

#include "MPL/impl/products.h"
#include "MPL/sources/data_factory.h"
#include "TDB/product/family.h"

namespace mpl {

glo::AutoPtr<fil::FileIntf_t> JunctionViewFileOfFamily(std::uint16_t familyId) {
    const tdb::Family_t* family = impl::FamilyIfAny(familyId);
    if (family == nullptr || !family->LaneAssistFile()) {
        return {};
    }
    return ProductFileFactory().OpenProductFile(family->FileSystemType(),
                                                *family->LaneAssistFile());
}

glo::AutoPtr<fil::FileIntf_t> JunctionViewFileOfProduct(std::uint32_t productId) {
    return JunctionViewFileOfFamily(tdb::FamilyIdOf(productId));
}

}  // namespace mpl
