/*
 * Chooses which of a road's names to show, and adds a compass letter to a finished text. The
 * search starts at the caller's link, rates its names one by one and, if allowed, goes on along
 * the chain of links until a name gets the top rating or the chain ends. The best name so far is
 * kept in the caller's link id, label and slot, which change only when a better one turns up. The
 * two append functions differ in the encoding of the text and share one template.
 */
#include "UNT/tile/names/road_names.h"

#include <algorithm>
#include <array>
#include <string>
#include <string_view>
#include <utility>

#include "UNT/core/host.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/road/addresses/address_header.h"
#include "UNT/tile/labels.h"

namespace unt {
namespace {

// By the direction code, from 1: four in English, and twice four with "O" for west.
constexpr std::string_view _mdb_drctn_str = "NSEWNSEONSEO";

// What road numbers begin with that have no shield.
constexpr std::string_view pseudo_icon_strs[] = {"BIA-", "BLM-",           "CO HWY ",     "CO RD ",
                                                 "CR-",  "FOREST RTE ",    "INDIAN RTE ", "NF-",
                                                 "SH ",  "STATE HIGHWAY ", "SR-",         "TH "};

// The low bits of `lbl_info`: from 1 to 4, the first name that is a number; 6: all are.
constexpr unsigned cOnlyNumbers = 6;
constexpr char cInterstateShield = 1, cMainRoadShield = 4;

bool BeginsLikeRoadNumber(const MDB_work_area_type& wa, std::string_view name) {
    // The prefixes are compared in Latin 1 only; under another code page no name counts as a road
    // number here.
    return wa.code_page == gcCodePageLatin1 &&
           std::ranges::any_of(pseudo_icon_strs, [&](std::string_view prefix) {
               return mdb_chr_strncmp_lvls(wa.srt_wa, name, prefix, prefix.size(), 0) == 0;
           });
}

// The largest roads have no other name than their plain number.
bool IsLocal(const MDB_work_area_type& wa, unsigned kind, std::size_t slot, std::string_view name) {
    // With a kind of 3, slots 0 and 1 may still hold local names, while slots 2 and 3 are numbers.
    // An empty name has to leave here, because its first character is read next.
    if (kind == cOnlyNumbers || (kind >= 1 && kind <= gcLinkLabels && slot + 1 >= kind) ||
        name.empty()) {
        return false;
    }
    if (name[0] == cInterstateShield || (name[0] == cMainRoadShield && kind != 0)) {
        // Shield 1 followed by "80" passes, but a blank or hyphen after the number does not. Only
        // the characters that Judge() has read are tested.
        return std::ranges::all_of(name.substr(1),
                                   [&](char c) { return UNI_isalnum_cp(c, wa.code_page); });
    }
    return !IsShieldCode(name[0]) && !BeginsLikeRoadNumber(wa, name);
}

// From worst to best. Of equal names the first counts.
enum class Fitness_t { Any, InLanguage, Local, Best };

Status_t Judge(MDB_work_area_type& wa, const MDB_ulnk_hdr_type& link, std::size_t slot,
               std::uint8_t language, bool takesShield, Fitness_t& fitness) {
    std::array<char, 16> start{};
    const Status_t status = get_label_offset(wa, link.lbl[slot].lbl_ref, start, lbl_option::gcRaw);
    // Full is no error here: the start of a name is enough, as the longest prefix to compare has
    // 14 characters.
    UNT_TRY(status == Status_t::Full ? Status_t::Ok : status);
    const bool isInLanguage = language == 0 || link.lbl_extra[slot] == language;
    if (takesShield && IsShieldCode(start[0])) {
        fitness = Fitness_t::Best;
    } else if (IsLocal(wa, link.lbl_info & lbl_info_bits::gcKind, slot, TextIn(start))) {
        // With a language set, a local name in another one still beats a number in the right one,
        // since Local ranks above InLanguage.
        fitness = isInLanguage ? Fitness_t::Best : Fitness_t::Local;
    } else {
        fitness = isInLanguage ? Fitness_t::InLanguage : Fitness_t::Any;
    }
    return Status_t::Ok;
}

// 0 when the link states none for the line's label.
char DirectionLetter(MDB_work_area_type& wa, const MDB_uline_type& line) {
    MDB_ulnk_hdr_type link;
    if (line.shape.label_ref == gcNone || ReadLink(wa, line.net_ofs, link) != Status_t::Ok) {
        return 0;
    }
    const auto name =
        std::ranges::find(link.lbl, line.shape.label_ref, &MDB_ulnk_hdr_type::Label_t::lbl_ref);
    const std::size_t code = name != link.lbl.end() ? link.lbl_nibble[name - link.lbl.begin()] : 0;
    // Code 4 gives "W" and code 8 gives "O"; 0 and codes above 12 give no letter.
    return code >= 1 && code <= _mdb_drctn_str.size() ? _mdb_drctn_str[code - 1] : 0;
}

// `size` is in characters.
template <typename Text>
bool AppendDirection(MDB_work_area_type& wa, const MDB_uline_type& line, std::size_t size,
                     Text& text) {
    constexpr std::size_t cRoomNeeded = 4;
    // The size is tested first, so the link is not read for a text that is empty or too long. With
    // a size of 20, a text of 16 characters gets its letter and one of 17 does not.
    const char letter =
        !text.empty() && text.size() + cRoomNeeded <= size ? DirectionLetter(wa, line) : 0;
    if (letter != 0) {
        text.append(1, ' ').append(1, letter);
    }
    return letter != 0;
}

}  // namespace

Status_t LinkChain_t::Next(MDB_work_area_type& wa, MDB_ulnk_hdr_type& link) {
    std::uint32_t next = link.rel_lnk_id;
    // Outside the second format, a link with this flag has its successor in the address header,
    // and `rel_lnk_id` is not used.
    if (!wa.nod_wa.IsFormat2() && (link.lbl_info & lbl_info_bits::gcHasNextLink) != 0) {
        mdb_uadr_hdr_type addresses;
        UNT_TRY(mdb_get_adr_hdr(wa, link, addresses));
        next = addresses.adr_id24;
    }
    if (next == gcNone) {
        return Status_t::NotFound;
    }
    // The current link is noted before the test, so that a link naming itself ends the chain too.
    // For A, B, A the walk stops at B.
    mSeen.insert(link.lnk_id);
    return mSeen.contains(next) ? Status_t::NotFound : ReadLink(wa, next, link);
}

Status_t mdb_get_local_name(MDB_work_area_type& wa, std::uint32_t& linkId, std::uint32_t& label,
                            std::uint8_t& slot, bool followChain, bool shieldFirst) {
    MDB_ulnk_hdr_type link;
    Status_t status = ReadLink(wa, linkId, link);
    // The first name is the answer when no other rates above Any.
    label = link.lbl[0].lbl_ref;
    slot = 0;
    UNT_TRY(status);
    std::uint8_t language = 0;
    UNT_TRY(wa.user_hndl ? MDB_get_language(*wa.user_hndl, language) : Status_t::Ok);

    Fitness_t best = Fitness_t::Any;
    for (LinkChain_t chain; status == Status_t::Ok; status = chain.Next(wa, link)) {
        for (std::size_t i = 0; i < link.LabelCount() && best != Fitness_t::Best; ++i) {
            Fitness_t fitness = Fitness_t::Any;
            // The exchange clears `shieldFirst` after one use, so only the first name of the first
            // link can win by its shield.
            UNT_TRY(Judge(wa, link, i, language, std::exchange(shieldFirst, false), fitness));
            if (fitness > best) {
                best = fitness;
                linkId = link.lnk_id;
                label = link.lbl[i].lbl_ref;
                slot = i;
            }
        }
        // A link with a free slot is the last to be searched, since names go on in another link
        // only when this one is full.
        if (best == Fitness_t::Best || !followChain || link.LabelCount() < gcLinkLabels) {
            break;
        }
    }
    // The end of the chain is a normal end of the search; other errors are passed on.
    return status == Status_t::NotFound ? Status_t::Ok : status;
}

bool MDB_append_direction(MDB_work_area_type& wa, const MDB_uline_type& line, std::span<char> text,
                          std::uint16_t codePage) {
    if (codePage == gcCodePageWide) {
        return mdb_append_direction_sys_cp(wa, line, text);
    }
    std::string name(TextIn(text));
    const bool isAppended = AppendDirection(wa, line, text.size(), name);
    PutText(text, name);
    return isAppended;
}

bool mdb_append_direction_sys_cp(MDB_work_area_type& wa, const MDB_uline_type& line,
                                 std::span<char> text) {
    std::wstring name = SystemTextIn(text);
    // The template counts characters, but the span counts bytes.
    const bool isAppended = AppendDirection(wa, line, text.size() / sizeof(wchar_t), name);
    PutSystemText(text, name);
    return isAppended;
}

}  // namespace unt
