/*
 * Holds a label in a buffer of its own while the options work on it, and converts it for the
 * caller at the end. Every step but the constructor and IsWanted() needs a target, so IsWanted()
 * has to be asked first. The code page travels with the text, since Replace() can change it and
 * later steps depend on it.
 */
#include "UNT/tile/names/label_text.h"

#include <algorithm>

#include "UNT/core/capabilities.h"
#include "UNT/core/text/collation.h"
#include "UNT/core/text/encoding.h"
#include "UNT/core/work_area.h"
#include "UNT/tile/names/corrected_labels.h"

namespace unt {

LabelText_t::LabelText_t(MDB_work_area_type& wa, std::span<char> target, std::uint32_t options)
    : mWa(wa),
      mTarget(target),
      mOptions(options),
      mText(target.empty() ? 0 : std::max(target.size(), gcLabelBufferSize), '\0'),
      mCodePage(wa.code_page) {
    PutSystemText(target, L"");
}

bool LabelText_t::IsWanted() const {
    return !mTarget.empty() && (!Has(lbl_option::gcPhonetic) || MDB_phonetics_royalty_supported());
}

Status_t LabelText_t::Decode(std::uint32_t label, MDB_lbl_extra_data_list_type* extraData) {
    UNT_TRY(get_label_offset(mWa, label, mText, mOptions, nullptr, extraData));
    if (IsCorrectedLabel(mWa.map_id, label)) {
        CutStrayCharacters(mText);
    }
    return Status_t::Ok;
}

// A caller who wants it raw can't be told of another code page.
void LabelText_t::Replace(const CodedText_t& text) {
    if (Has(lbl_option::gcRaw)) {
        PutText(mText, Narrowed(Widened(text.text, text.code_page), mCodePage, mText.size() - 1));
    } else {
        // Set before the next line, which needs the new code page to cut between whole characters.
        mCodePage = text.code_page;
        PutText(mText, WholeCharacters(text.text, mText.size() - 1, mCodePage));
    }
}

void LabelText_t::Prepend(std::wstring_view icon) {
    std::string whole = Narrowed(icon, mCodePage, mText.size()).append(TextIn(mText));
    // One byte is kept for the closing zero, so a text of exactly size() no longer fits and the
    // icon is dropped.
    if (whole.size() >= mText.size()) {
        whole = TextIn(mText);
    }
    if (mCodePage == mWa.code_page) {
        // For a text of blanks alone find_last_not_of() gives npos, npos + 1 is 0, and everything
        // is erased.
        whole.erase(whole.find_last_not_of(' ') + 1);
    }
    PutText(mText, whole);
}

Status_t LabelText_t::AdjustCase() {
    return Has(lbl_option::gcTitleCase) ? mdb_case_fltr_ex(mCodePage, mText, mWa) : Status_t::Ok;
}

void LabelText_t::Deliver() {
    // The sort table maps single bytes of the map's code page, so a text in another one is left
    // alone. This also has to precede the conversion to system text.
    if (Has(lbl_option::gcBaseCharacters) && mCodePage == mWa.code_page) {
        for (char& character : Buffer().first(TextIn(mText).size())) {
            character = MDB_chr_get_base_char(mWa.srt_wa, character);
        }
    }
    if (Has(lbl_option::gcRaw)) {
        PutText(mTarget, WholeCharacters(TextIn(mText), mTarget.size() - 1, mCodePage));
    } else {
        PutSystemText(mTarget, Widened(TextIn(mText), mCodePage));
    }
}

void CutStrayCharacters(std::span<char> text) {
    constexpr std::size_t cToColon = 4;
    const std::string_view label = TextIn(text);
    const std::size_t at = label.find('C');
    // In "ELM C123:9" the C is at 4 and the colon at 8, so the blank at 3 becomes the end.
    // "C123:9" has nothing before the C and stays whole.
    if (at != label.npos && at > 0 && at + cToColon < label.size() && label[at + cToColon] == ':') {
        text[at - 1] = '\0';
    }
}

}  // namespace unt
