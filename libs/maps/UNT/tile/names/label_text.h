#pragma once

#include <cstdint>
#include <span>
#include <string>

#include "UNT/core/host.h"
#include "UNT/tile/labels.h"

namespace unt {

// A label on its way to the caller, with room for all that the options add. It is in the map's code
// page, unless it was replaced.
class LabelText_t {
public:
    // Empties `target`, which Deliver() fills.
    LabelText_t(MDB_work_area_type& wa, std::span<char> target, std::uint32_t options);

    // False without a target, and for a transcription that this product may not give.
    bool IsWanted() const;
    bool Has(std::uint32_t anyOption) const { return (mOptions & anyOption) != 0; }
    void AddOptions(std::uint32_t options) { mOptions |= options; }

    Status_t Decode(std::uint32_t label, MDB_lbl_extra_data_list_type* extraData);
    void Replace(const CodedText_t& text);
    // Only if it fits. Blanks at the end of the whole go.
    void Prepend(std::wstring_view icon);
    bool IsEmpty() const { return mText[0] == '\0'; }

    std::span<char> Buffer() { return mText; }
    std::uint16_t CodePage() const { return mCodePage; }

    Status_t AdjustCase();
    void Deliver();

private:
    MDB_work_area_type& mWa;
    std::span<char> mTarget;
    std::uint32_t mOptions;
    std::string mText;
    std::uint16_t mCodePage;
};

// Cuts "NAME C123:…" behind the name.
void CutStrayCharacters(std::span<char> text);

}  // namespace unt
