#pragma once

#include <string>

#include "GLO/smart_ptr.h"
#include "TDB/product/family.h"
#include "TDB/product/product_info.h"
#include "XML/binding.h"

namespace tdb {

// A folder "NAME.qmap" that holds one family of products, and a description of them.
//
// A path that is not there as the description spells it is looked up without regard to case. One
// that leads out of the bundle counts as missing.
class ProductBundle_t : public glo::NonCopyable_t {
public:
    // Reads "Info_v2.xml" if that is valid, and otherwise "Info.xml". Throws
    // BadProductInstallation_t when neither is.
    explicit ProductBundle_t(const std::wstring& folder);

    // Adds its family and products, up to the first id that is there already. What was added stays
    // when it throws: BadProductInstallation_t when a necessary file is not listed, and
    // base::except::OutOfRange_t for an id above 65535.
    //
    // Version 1 leaves out files that are missing, and names them on the standard error output.
    void Info(Families_t& families, ProductInfos_t& products) const;

    bool IsMp2Bundle() const;
    // Whether the family's list of files, in a description of version 2, has the file. Ignores
    // case.
    bool IsFileAddedToMp2Bundle(const std::wstring& file, const std::wstring& id) const;
    // Adds a file to the family's list of files in a description of version 2: only in memory, and
    // not where there is no such list.
    void AddFileToMp2Bundle(const std::wstring& file, const std::wstring& id);

private:
    std::wstring mFolder;
    xml::Document_t mDescription;
};

}  // namespace tdb
