#pragma once

#include <string>

#include "DOC/fwd.h"
#include "GLO/optional.h"

// Paths in documents. A document with a folder holds them relative to the workspace, so that they
// stay true when that moves; one in memory holds them as they are. They are plain texts, in the
// encoding that was last set on the stream.
namespace udb {

void WriteWorkspaceFilePath(const std::wstring& path, doc::Output_t& out);
std::wstring ReadWorkspaceFilePath(doc::Input_t& in);

void WriteOptionalWorkspaceFilePath(const glo::Optional_t<std::wstring>& path, doc::Output_t& out);
glo::Optional_t<std::wstring> ReadOptionalWorkspaceFilePath(doc::Input_t& in);

// The path that a stored text stands for.
std::wstring ConvertStreamPathToWorkspaceFilePath(const std::wstring& stored,
                                                  const doc::Input_t& in);

}  // namespace udb
