#pragma once

#include <string>

#include "MIC/MDR/progress.h"
#include "UNT/index/file/work_area.h"

namespace md2 {

// Makes the city index (MD2) that stands beside a device's search index. With it the device steps
// from one street name to the next in the lists of a city, a state or a country, without reading
// the names between. An index without labels of its own gets a shorter one.
class builder_t {
public:
    // The caller keeps the index open, and nobody else may use it meanwhile.
    explicit builder_t(unt::MDB_mdr_work_area_type& index) : mIndex(index) {}

    // Throws mdr::Exception_t or mdr::Abort_t, and then leaves an unfinished file.
    void build(const std::wstring& path, const mdr::ProgressCallback_t& progress = {});

private:
    unt::MDB_mdr_work_area_type& mIndex;
};

}  // namespace md2
