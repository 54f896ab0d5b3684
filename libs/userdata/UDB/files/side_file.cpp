#include "UDB/files/side_file.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "THR/stack.h"
#include "UDB/data_folders.h"
#include "WIN/files/file_operations.h"
#include "WIN/system_info.h"
#include "base/files/path.h"
#include "plat/utf8.h"

namespace udb {

std::wstring LogsFolder(const std::wstring& documentFolder) {
    return documentFolder + L"GeocacheLogs/";
}

std::wstring ThumbnailFolder(const std::wstring& documentFolder) {
    return documentFolder + L"Thumbnails/";
}

bool IsPlainFileName(const std::string& name) {
    constexpr std::size_t cLongestName = 255;  // bytes
    std::wstring wide;
    return name.size() <= cLongestName && plat::WideFromUtf8(name, wide) &&
           base::file::IsSafeComponent(wide);
}

void SideFile_t::Renew() {
    mName = win::CreateGUID();
    mPath.clear();
}

bool SideFile_t::Exists() {
    if (!mPath.empty() && !win::FileExists(mPath)) {
        mPath.clear();
    }
    return !mPath.empty();
}

void SideFile_t::Remove() {
    if (Exists()) {
        win::RemoveFile(mPath);
        mPath.clear();
    }
}

void SideFile_t::Read(doc::Input_t& in, const std::wstring& sideFolder) {
    std::string name;
    in >> name;
    SideFile_t read;
    if (IsPlainFileName(name)) {
        read.mName = name;
        read.mPath = sideFolder + plat::ReadableWide(name);
    }
    in.Deliver(std::move(read), *this);
}

void SideFile_t::Write(doc::Output_t& out, const std::wstring& sideFolder,
                       const std::function<void(const std::wstring&)>& create) {
    out << mName;
    if (!HasName()) {
        return;
    }
    const std::wstring path = sideFolder + plat::ReadableWide(mName);
    if (!win::FileExists(path)) {
        create(path);
    }
    const bool isExport = path != mPath && Exists() && IsInWorkspace(mPath) && !IsInWorkspace(path);
    if (!isExport) {
        mPath = path;
    }
}

void SideFile_t::Push(thr::Stack_t& stack) const {
    stack << mName << mPath;
}

void SideFile_t::Pop(thr::Stack_t& stack) {
    stack >> mPath >> mName;
}

}  // namespace udb
