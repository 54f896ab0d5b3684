#pragma once

#include <string>

#include "UNT/core/text/srt_work_area.h"

// Compare names as a sort file orders them, at its first level: usually without regard to accents
// and case. Without a sort file they compare bytes. The work area must outlive them.
//
// Where a letter sorts as two, or the file is damaged, "less than" is no strict order. So sort with
// std::stable_sort, which stays within its range all the same.
namespace mpl {

// NameEqual_t, NamePartialEqual_t and NameLessThan_t take texts in the map's code page.

struct NameEqual_t {  // never for texts of different lengths
    bool operator()(const std::string& a, const std::string& b) const;

    const unt::MDB_srt_wa_tag_type& order;
};

struct NamePartialEqual_t {  // one begins with the other
    bool operator()(const std::string& a, const std::string& b) const;

    const unt::MDB_srt_wa_tag_type& order;
};

struct NameLessThan_t {
    bool operator()(const std::string& a, const std::string& b) const;

    const unt::MDB_srt_wa_tag_type& order;
};

// WNameEqual_t, WNamePartialEqual_t and WNameLessThan_t convert both texts to the map's encoding,
// at every call.

struct WNameEqual_t {
    bool operator()(const std::wstring& a, const std::wstring& b) const;

    const unt::MDB_srt_wa_tag_type& order;
    unsigned int encoding;
};

struct WNamePartialEqual_t {
    bool operator()(const std::wstring& a, const std::wstring& b) const;

    const unt::MDB_srt_wa_tag_type& order;
    unsigned int encoding;
};

struct WNameLessThan_t {
    bool operator()(const std::wstring& a, const std::wstring& b) const;

    const unt::MDB_srt_wa_tag_type& order;
    unsigned int encoding;
};

}  // namespace mpl
