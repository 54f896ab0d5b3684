#include "DOC/document.h"

#include <utility>

#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/many_files.h"
#include "plat/utf8.h"

namespace doc {

namespace {

std::wstring FolderIn(const std::wstring& path) {
    return path.substr(0, path.rfind(L'/') + 1);
}

}  // namespace

// A path that is no link itself keeps its folder as it is spelled.
Document_t::Document_t(const std::wstring& path, const Info_t& info)
    : Document_t(info, FolderIn(path)) {
    const std::string file = base::file::SystemPath(path);
    if (plat::fs::IsLink(file)) {
        mLinkFolder =
            std::exchange(mFolder, FolderIn(plat::ReadableWide(plat::fs::AfterLinks(file))));
    }
}

}  // namespace doc
