#pragma once

#include <optional>

#include "RTE/guide/views/paths.h"
#include "RTE/guide/walk/pass.h"

namespace unt::guide {

// Marks the nodes for which a junction view shows the way that the route takes.
class ViewMarks_t {
public:
    explicit ViewMarks_t(Pass_t& pass) : mPass(pass) {}

    Status_t Visit(std::size_t index, const Link_t& arriving);

private:
    Status_t update_jcv_map_wa(std::uint32_t mapId);
    Status_t update_jcv_link_wa(std::uint32_t linkId);
    Status_t Follows(std::size_t index, const MDB_jcv_path_type& path, bool& follows);

    Pass_t& mPass;
    MDB_jcv_wa_type mFile;
    std::optional<std::uint32_t> mMapId, mLinkId;  // that were looked up last
    std::optional<MDB_jcv_map_wa_type> mMap;
    std::optional<LinkPaths_t> mPaths;
};

}  // namespace unt::guide
