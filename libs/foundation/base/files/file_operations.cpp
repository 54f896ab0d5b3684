#include "base/files/file_operations.h"

#include <algorithm>
#include <chrono>
#include <thread>

#include "base/files/file_error.h"
#include "base/files/file_search.h"
#include "base/files/found_file.h"
#include "base/files/path.h"
#include "base/log.h"
#include "base/resource.h"
#include "base/string.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace base::file {

namespace {

// True when all went well; else the log tells what happened.
bool Succeeded(const std::error_code& error, const std::string& what) {
    if (error) {
        system::Log(system::LogLevel::Error, what + ": " + error.message());
    }
    return !error;
}

constexpr string::TextTable_t Text("Common");

std::wstring ShortNumber(double number, bool wholeNumbers) {
    return wholeNumbers ? std::to_wstring(static_cast<std::uint64_t>(number))
                        : string::FixedNumber(number, number < 10 ? 2 : 1);
}

}  // namespace

bool Exists(const std::wstring& path) {
    plat::fs::Status status;
    return !plat::fs::GetStatus(string::WStrToStr(path), status) &&
           status.kind != plat::fs::Kind::Folder;
}

bool DirectoryExists(const std::wstring& path) {
    return plat::fs::IsFolder(string::WStrToStr(path));
}

std::optional<std::uint64_t> Size(const std::wstring& path) {
    plat::fs::Status status;
    if (plat::fs::GetStatus(string::WStrToStr(path), status) ||
        status.kind == plat::fs::Kind::Folder) {
        return std::nullopt;
    }
    return status.size;
}

std::optional<std::uint64_t> ModificationTimeStamp(const std::wstring& path) {
    const FoundFile_t found(path);
    if (!found.IsValid() || found.IsDirectory()) {
        return std::nullopt;
    }
    return static_cast<std::uint64_t>(std::max(0.0, found.ModificationDate()));
}

bool IsFilePathAccessible(const std::wstring& path, int accessMode) {
    return plat::fs::IsAccessible(string::WStrToStr(path), accessMode);
}

bool Copy(const std::wstring& from, const std::wstring& to) {
    const std::string source = string::WStrToStr(from);
    return plat::fs::Exists(source) && !plat::fs::CopyOver(source, string::WStrToStr(to));
}

bool Move(const std::wstring& from, const std::wstring& to) {
    const std::string source = string::WStrToStr(from);
    const std::string target = string::WStrToStr(to);
    return Succeeded(plat::fs::Move(source, target),
                     "Error moving file " + source + " to " + target);
}

bool Remove(const std::wstring& path) {
    return !Exists(path) || Succeeded(plat::fs::Remove(string::WStrToStr(path)),
                                      "error occurred in base::file::Remove()");
}

bool RemoveDirectory(const std::wstring& path) {
    return !DirectoryExists(path) || Succeeded(plat::fs::RemoveAll(string::WStrToStr(path)),
                                               "error occurred in base::file::Remove()");
}

bool CreateDirectory(const std::wstring& path) {
    return DirectoryExists(path) ||
           Succeeded(plat::fs::CreateFolders(string::WStrToStr(path)),
                     "Error occured in base::file::CreateDirectoryAtPath()");
}

bool EnsureValidPath(const std::wstring& filePath) {
    const std::wstring folder = PathComponents_t(filePath).directory;
    return folder.empty() || CreateDirectory(folder);
}

std::vector<std::wstring> EnumerateSubFolders(const std::wstring& folder) {
    const std::string path = string::WStrToStr(folder);
    std::vector<std::string> names;
    Succeeded(plat::fs::List(path, names), "Error occured in base::file::EnumerateSubFolders");
    std::vector<std::wstring> subfolders;
    for (const std::string& name : names) {
        std::wstring wide;
        const std::string subfolder = path + (path.ends_with('/') ? "" : "/") + name;
        if (plat::fs::IsFolder(subfolder) && plat::WideFromUtf8(subfolder, wide)) {
            subfolders.push_back(wide);
        }
    }
    return subfolders;
}

std::vector<std::wstring> RecursiveFindFile(const std::wstring& folder,
                                            const std::optional<std::wstring>& extension,
                                            unsigned int maximumDepth,
                                            const std::set<std::wstring>& foldersToSkip) {
    auto files = FindFiles(folder + L"/", {extension, maximumDepth, foldersToSkip});
    for (std::wstring& file : files) {
        file = NormalizePath(file);
    }
    return files;
}

std::wstring UniqueFileName(const std::wstring& name, const std::wstring& folder) {
    std::wstring candidate = name;
    while (Exists(folder + L"/" + candidate)) {
        candidate = IncrementFileName(candidate);
    }
    return candidate;
}

std::wstring FileSizeString(std::uint64_t bytes, bool wholeNumbers) {
    constexpr double cMegabyte = 1 << 20;
    constexpr double cGigabyte = 1 << 30;
    const auto size = static_cast<double>(bytes);
    if (size >= cGigabyte) {
        return Text("gigabytes", ShortNumber(size / cGigabyte, wholeNumbers));
    }
    if (size >= cMegabyte) {
        return Text("megabytes", ShortNumber(size / cMegabyte, wholeNumbers));
    }
    return Text("kilobytes", std::to_wstring((bytes + 512) / 1024));
}

std::uint64_t AvailableStorageSpaceAtPath(const std::wstring& path) {
    plat::fs::Space space;
    Succeeded(plat::fs::GetSpace(string::WStrToStr(path), space),
              "Error occured in base::file::AvailableFreeDiskSpace");
    return space.available;
}

File_t OpenFileWithTimeout(const std::wstring& path, unsigned int timeoutMilliseconds,
                           OpenMode_t openMode, ShareMode_t shareMode) {
    constexpr int cAttempts = 11;
    for (int attempt = 0; attempt < cAttempts; ++attempt) {
        try {
            return File_t(path, openMode, shareMode);
        } catch (const Exception_t&) {
            std::this_thread::sleep_for(std::chrono::milliseconds(timeoutMilliseconds / 10));
        }
    }
    throw std::exception();
}

void writeFileAttribute(const std::wstring& name, const std::wstring& value,
                        const std::wstring& path) {
    plat::fs::SetAttribute(string::WStrToStr(path), string::WStrToStr(name),
                           string::WStrToStr(value));
}

std::optional<std::wstring> valueForFileAttribute(const std::wstring& name,
                                                  const std::wstring& path) {
    std::string value;
    std::wstring text;
    plat::fs::GetAttribute(string::WStrToStr(path), string::WStrToStr(name), value);
    return plat::WideFromUtf8(value, text) && !text.empty() ? std::optional(text) : std::nullopt;
}

}  // namespace base::file
