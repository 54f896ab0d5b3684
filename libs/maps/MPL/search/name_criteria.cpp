/*
 * Turns typed text into the form the engine searches for, and passes the engine its length and
 * search type. The constructor capitalises the text before Name() converts and shortens it.
 */
#include "MPL/search/name_criteria.h"

#include <algorithm>
#include <limits>

#include "GLO/text.h"
#include "UNT/core/text/characters.h"
#include "UNT/index/file/names.h"
#include "UNT/index/spell/spell_find.h"

namespace mpl {

NameCriteria_t::NameCriteria_t(const std::wstring& text, unsigned int encoding, SearchType_t type)
    : mEncoding(encoding), mType(type) {
    Name(glo::toupperstr(text));
}

void NameCriteria_t::Name(const std::wstring& text) {
    mName = glo::string(text, mEncoding);
    if (mName.size() > unt::gcLongestIndexName) {  // the engine would cut it inside a character
        // The wide text is trimmed and converted again, since the limit counts bytes of the
        // encoding and not characters.
        mName =
            glo::string(glo::TrimToByteLength(text, mEncoding, unt::gcLongestIndexName), mEncoding);
    }
}

void NameCriteria_t::PutInto(unt::SpellState_t& state,
                             const unt::MDB_srt_wa_tag_type& order) const {
    constexpr std::size_t cMostElements = std::numeric_limits<decltype(state.txt_elem_cnt)>::max();
    // The length is counted in collation elements, not bytes, and capped so that it can't wrap to
    // a small number in the state's field.
    state.txt_elem_cnt = std::min(MDB_chr_coll_elem_cnt(order, mName), cMostElements);
    state.flags = mType;
}

}  // namespace mpl
