#include "IOX/transfers/names_on_unit.h"

namespace iox {

udb::Name_t NamesOnUnit_t::NewName(const std::wstring& text) {
    const std::wstring cut = mCut(text, 0);
    return udb::Name_t(!cut.empty() && Take(cut) ? cut : Numbered(text));
}

// A number must not make a name that another record has. So first come those that fit, then those
// that are cut and still like no other, then those that end in a number of their own.
void NamesOnUnit_t::NameAll(const std::vector<udb::Name_t>& names) {
    std::map<std::wstring, std::vector<const udb::Name_t*>> cutNames;
    for (const udb::Name_t& name : names) {
        const udb::Name_t cut(mCut(name.Str(), 0));
        if (cut.Compare(name) == 0) {
            Take(cut.Str());
        } else {
            cutNames[cut.UpperStr()].push_back(&name);
        }
    }
    std::vector<const udb::Name_t*> alike;
    for (const auto& [cut, sharing] : cutNames) {
        if (cut.empty() || sharing.size() > 1 || !Take(cut)) {
            alike.insert(alike.end(), sharing.begin(), sharing.end());
        }
    }
    std::vector<const udb::Name_t*> without;
    for (const udb::Name_t* const name : alike) {
        const std::wstring numbered = WithItsNumber(name->Str());
        if (!numbered.empty() && Take(numbered)) {
            mRenamed.emplace(name->UpperStr(), numbered);
        } else {
            without.push_back(name);
        }
    }
    for (const udb::Name_t* const name : without) {
        mRenamed.emplace(name->UpperStr(), Numbered(name->Str()));
    }
}

// "CAMP12" for "Campsite 12". Empty for a name without a number, or with one that is too long.
std::wstring NamesOnUnit_t::WithItsNumber(const std::wstring& text) const {
    const std::size_t start = text.find_last_not_of(L"0123456789") + 1;
    const std::wstring number = text.substr(start);
    const std::wstring name = mCut(text.substr(0, start), number.size()) + number;
    return !number.empty() && mCut(name, 0) == name ? name : std::wstring();
}

// The first free one of "LIGHT1" to "LIGHT9", "LIGH10" and so on.
std::wstring NamesOnUnit_t::Numbered(const std::wstring& text) {
    int first = 1;
    for (std::size_t digits = 1;; ++digits, first *= 10) {
        const std::wstring start = mCut(text, digits);
        const auto count = std::pair(udb::Name_t(start).UpperStr(), digits);
        int& next = mNextNumbers.try_emplace(count, first).first->second;
        while (next < 10 * first) {
            const std::wstring name = start + std::to_wstring(next++);
            if (Take(name)) {
                return name;
            }
        }
    }
}

bool NamesOnUnit_t::Take(const std::wstring& name) {
    return mTaken.insert(udb::Name_t(name).UpperStr()).second;
}

}  // namespace iox
