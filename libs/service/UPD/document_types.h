#pragma once

#include <optional>
#include <string>

#include "XML/members.h"

// What the two kinds of update documents have in common.
namespace upd {

struct PartNumber_t : xml::Pattern_t<L"[\\p{Lu}\\d]{3}-[\\p{Lu}\\d]{5}-[\\p{Lu}\\d]{2}"> {
    using Pattern_t::Pattern_t;
};

struct BuildType_t : xml::Pattern_t<L"Internal|Alpha|Beta|Release"> {
    using Pattern_t::Pattern_t;
};

using KiloBytes_t = xml::unsignedInt_t;

// Converts between the optional texts of documents and those of our own objects.
template <typename Type>
std::optional<std::wstring> TextFrom(const xml::Optional_t<Type>& member) {
    return member.IsKnown() ? std::optional(member.GetValue().Value) : std::nullopt;
}
template <typename Type>
xml::Optional_t<Type> MemberFrom(const std::optional<std::wstring>& text) {
    return text ? xml::Optional_t<Type>(*text) : xml::Optional_t<Type>();
}

}  // namespace upd
