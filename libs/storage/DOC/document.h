#pragma once

#include <concepts>
#include <string>

#include "BIN/ios.h"
#include "DOC/info.h"
#include "GLO/time.h"

namespace doc {

// What Input_t and Output_t share: the versions and the folder, which records need.
class Document_t {
public:
    const Info_t& Info() const { return mInfo; }
    unsigned short DataVersion() const { return mInfo.dataVersion.version.number; }
    unsigned short HeaderVersion() const { return mInfo.headerVersion.number; }

    // Where the document's file lies, ending in "/". Records keep their larger parts in files
    // beside it. Empty for a document in memory, whose records hold everything themselves.
    const std::wstring& Folder() const { return mFolder; }
    // Where the link lies that led to the file. Earlier versions kept such files there. As a rule
    // it is empty.
    const std::wstring& LinkFolder() const { return mLinkFolder; }

    // Whether unknown values are followed by a filler of the same form, as old headers demand.
    bool HasFillers() const { return HeaderVersion() <= 101; }

protected:
    Document_t(const Info_t& info, const std::wstring& folder) : mInfo(info), mFolder(folder) {}
    // On a path.
    Document_t(const std::wstring& path, const Info_t& info);
    ~Document_t() = default;

    Info_t mInfo;

private:
    std::wstring mFolder;
    std::wstring mLinkFolder;
};

// Types that are stored in a document just as in any binary stream. The form of a record depends on
// the document's versions, so it has either operators of its own or the members
// `Read(doc::Input_t&)` and `Write(doc::Output_t&) const`.
template <typename Value>
concept PlainValue_t = bin::Number_t<Value> || std::same_as<Value, std::string> ||
    std::same_as<Value, std::wstring> || std::same_as<Value, glo::Time_t>;

}  // namespace doc
