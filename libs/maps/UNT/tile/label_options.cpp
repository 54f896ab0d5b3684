/*
 * Cuts a label's stored text down to the part and form that the option bits ask for, working on a
 * copy that is written back at the end. The part is chosen first, then a leading shield code
 * becomes an icon, and only then are the abbreviation marks used or spelled out. The shield step
 * may put in a start mark that the form step acts on, so the two cannot change places. The result
 * has to fit the buffer less its closing zero, and is cut between whole characters.
 */
#include "UNT/tile/label_options.h"

#include <algorithm>
#include <string>

#include "UNT/core/host.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"

// No byte of a longer character is a control byte in any code page, so marks are found byte by
// byte.
namespace unt {

namespace {

using namespace lbl_option;

constexpr char cStarts[] = {lbl_mark::gcShortStart, lbl_mark::gcShortStartBlank, 0};
constexpr char cEnds[] = {lbl_mark::gcShortEnd, lbl_mark::gcShortEndBlank, 0};

struct Options_t {
    std::uint32_t bits;

    bool Any(std::uint32_t of) const { return (bits & of) != 0; }
};

void ChoosePart(std::string& text, Options_t options) {
    const std::size_t mark = text.find(lbl_mark::gcSecondPart);
    if (mark == text.npos) {
        if (options.Any(gcOnlySecondPart)) {
            text.clear();
        }
    } else if (options.Any(gcSecondPart | gcOnlySecondPart)) {
        text.erase(0, mark + 1);
    } else {
        text.resize(mark);
    }
}

// `room` is at least 1, since the shield's code fitted.
Status_t ReplaceShield(HostIntf_t* host, std::uint16_t codePage, std::string& text,
                       std::size_t room, Options_t options) {
    const bool hasStart = text.find_first_of(cStarts) != text.npos;
    std::string icon = " ";
    if (!options.Any(gcAbbreviated)) {
        std::wstring wide;
        UNT_TRY(host ? mdb_get_icon_txt(*host, text[0], !options.Any(gcSecondIconForm), wide)
                     : Status_t::Failure);
        icon = Narrowed(wide, codePage, room);
    }
    if (!hasStart && options.Any(gcMarkAfterIcon)) {
        // Leaves a byte for the mark: with room for 3, the icon [2] shrinks to [2 and the mark
        // still fits.
        icon.resize(WholeCharacters(icon, room - 1, codePage).size());
        icon += lbl_mark::gcShortStart;
    } else if (!hasStart && options.Any(gcAbbreviated)) {
        // Lets Abbreviate() take what follows the shield as the short form and drop this byte:
        // shield, 7, end mark, MAIN gives 7.
        icon = lbl_mark::gcShortStartBlank;
    }
    text.replace(0, 1, icon);
    return Status_t::Ok;
}

void Abbreviate(std::string& text) {
    const std::size_t start = text.find_first_of(cStarts);
    const std::size_t end = text.find_first_of(cEnds);
    text.resize(std::min(end, text.size()));
    // A missing mark is npos, the largest value, so a start without an end passes and a text
    // without either stays whole. If an end comes before the first start, what stands before that
    // end is the result.
    if (start < end) {
        const std::size_t kept = IsShieldCode(text[0]) ? 1 : 0;
        // With a shield at 0 and the start at 4, the four bytes from 1 on go and the shield stays.
        text.erase(kept, start + 1 - kept);
    }
}

void KeepWhatFollowsShortForm(std::string& text) {
    const std::size_t end = text.find_first_of(cEnds);
    if (end == text.npos) {
        text.clear();
    } else {
        text.replace(0, end + 1, text[end] == lbl_mark::gcShortEndBlank ? " " : "");
    }
}

void SpellOutMarks(std::string& text) {
    std::erase(text, lbl_mark::gcShortStart);
    std::erase(text, lbl_mark::gcShortEnd);
    std::ranges::replace(text, lbl_mark::gcShortStartBlank, ' ');
    std::ranges::replace(text, lbl_mark::gcShortEndBlank, ' ');
}

void ChooseForm(std::string& text, Options_t options) {
    if (options.Any(gcAbbreviated)) {
        Abbreviate(text);
    } else if (options.Any(gcOnlyAfterShortForm)) {
        KeepWhatFollowsShortForm(text);
    } else if (options.Any(gcHasElevation | gcHasDepth)) {
        // The other mark stays, to say where the number begins.
        std::ranges::replace(text, lbl_mark::gcShortStartBlank, ' ');
    } else if (!options.Any(gcKeepMarks | gcMarkAfterIcon)) {
        SpellOutMarks(text);
    }
}

}  // namespace

Status_t mdb_lbl_apply_options(const MDB_work_area_type& wa, std::span<char> text,
                               std::uint32_t options) {
    return mdb_lbl_apply_options(wa.user_hndl, wa.code_page, text, options);
}

Status_t mdb_lbl_apply_options(HostIntf_t* host, std::uint16_t codePage, std::span<char> buffer,
                               std::uint32_t optionBits) {
    if (buffer.empty()) {
        return Status_t::Ok;
    }
    const Options_t options{optionBits};
    const std::size_t room = buffer.size() - 1;
    std::string text(TextIn(buffer.first(room)));
    if (!options.Any(gcKeepMarks)) {
        ChoosePart(text, options);
    }
    // An empty string still has a zero at [0], which is no shield code.
    if (options.Any(gcShieldAsIcon) && IsShieldCode(text[0])) {
        UNT_TRY(ReplaceShield(host, codePage, text, room, options));
    }
    if (!options.Any(gcIsElevation | gcIsDepth)) {
        ChooseForm(text, options);
    }
    // The icon can make the text longer than it was: with room for 4, [2]75 is cut to [2]7.
    PutText(buffer, WholeCharacters(text, room, codePage));

    if (options.Any(gcIsElevation)) {
        mdb_cnvt_elev_str(buffer, !options.Any(gcAbbreviated));
    } else if (options.Any(gcIsDepth)) {
        mdb_cnvt_dpth_str(buffer, !options.Any(gcAbbreviated));
    }
    return Status_t::Ok;
}

}  // namespace unt
