/*
 * Turns workspace paths into the text that a document stores, and back. Both ways leave an empty
 * path as it is, and so does a stream without a folder.
 */
#include "UDB/files/workspace_paths.h"

#include "DOC/optional.h"
#include "WIN/files/workspace.h"

namespace udb {

namespace {

// Older documents may hold the absolute paths of the workspace that they were written in.
constexpr unsigned short cFirstVersionWithRelativePaths = 166;

std::wstring StoredPath(const std::wstring& path, const doc::Output_t& out) {
    return out.Folder().empty() || path.empty() ? path : win::wsp::AbsoluteToRelativePath(path);
}

}  // namespace

void WriteWorkspaceFilePath(const std::wstring& path, doc::Output_t& out) {
    out << StoredPath(path, out);
}

std::wstring ReadWorkspaceFilePath(doc::Input_t& in) {
    std::wstring stored;
    in >> stored;
    return ConvertStreamPathToWorkspaceFilePath(stored, in);
}

void WriteOptionalWorkspaceFilePath(const glo::Optional_t<std::wstring>& path, doc::Output_t& out) {
    // Both arms become an optional, so an unknown path is written as unknown, and a known empty
    // one stays known.
    out << (path.IsKnown() ? StoredPath(path.GetValue(), out) : path);
}

glo::Optional_t<std::wstring> ReadOptionalWorkspaceFilePath(doc::Input_t& in) {
    glo::Optional_t<std::wstring> stored;
    in >> stored;
    return stored.IsKnown() ? ConvertStreamPathToWorkspaceFilePath(stored.GetValue(), in) : stored;
}

std::wstring ConvertStreamPathToWorkspaceFilePath(const std::wstring& stored,
                                                  const doc::Input_t& in) {
    if (in.Folder().empty() || stored.empty()) {
        return stored;
    }
    // The document's version decides, not the look of the text: 166 is read as relative, while 165
    // goes through the conversion that also has to cope with absolute paths.
    return in.DataVersion() >= cFirstVersionWithRelativePaths
               ? win::wsp::RelativeToAbsolutePath(stored)
               : win::wsp::ToWorkspaceAbsolutePath(stored);
}

}  // namespace udb
