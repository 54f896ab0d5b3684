#pragma once

#include <memory>
#include <optional>
#include <string>

namespace kml::impl {

// A KML document and the files that it may refer to: the entries of its KMZ, or what lies in and
// below the folder of a plain file. A name is a path among those, without "." and "..".
class Source_t {
public:
    static std::unique_ptr<Source_t> Open(const std::wstring& path);  // by content, not by name
    virtual ~Source_t() = default;

    virtual std::string Document() = 0;

    // The name of the file that the document refers to so. None when it is missing, or lies
    // outside.
    std::optional<std::wstring> Find(const std::wstring& reference) const;
    virtual void CopyOut(const std::wstring& name, const std::wstring& path) = 0;

    // The document and at least the files that were copied out, as a KMZ.
    virtual void WriteKmz(const std::wstring& path) = 0;

protected:
    virtual std::wstring FolderOfDocument() const = 0;  // empty, or ending in "/"
    virtual bool Has(const std::wstring& name) const = 0;
};

}  // namespace kml::impl
