#include "IOX/transfers/names_on_unit.h"

#include <algorithm>

namespace iox {

udb::Name_t NamesOnUnit_t::NewName(const std::wstring& text, const geo::Position_t& place) {
    const std::wstring cut = mCut(text, 0);
    return udb::Name_t(!cut.empty() && Take(cut, {place}) ? cut : Numbered(text, {place}));
}

// A number must not make a name that another record has. So first come those that fit, then those
// that are cut and still like no other, then those that end in a number of their own.
void NamesOnUnit_t::NameAll(std::vector<Record_t> records) {
    std::ranges::stable_sort(records, std::less(), &Record_t::created);
    std::map<std::wstring, int> sharing;
    std::vector<const Record_t*> tooLong;
    for (Record_t& record : records) {
        record.cut = udb::Name_t(mCut(record.name.Str(), 0));
        if (record.cut.Compare(record.name) == 0) {
            mTaken.emplace(record.cut.UpperStr(), record.place);
        } else {
            ++sharing[record.cut.UpperStr()];
            tooLong.push_back(&record);
        }
    }
    std::vector<const Record_t*> alike;
    for (const Record_t* const record : tooLong) {
        const std::wstring cut = record->cut.UpperStr();
        if (cut.empty() || sharing[cut] > 1 || !Take(cut, record->place)) {
            alike.push_back(record);
        }
    }
    std::vector<const Record_t*> without;
    for (const Record_t* const record : alike) {
        const std::wstring numbered = WithItsNumber(record->name.Str());
        if (!numbered.empty() && Take(numbered, record->place)) {
            mRenamed.emplace(record->name.UpperStr(), numbered);
        } else {
            without.push_back(record);
        }
    }
    for (const Record_t* const record : without) {
        mRenamed.emplace(record->name.UpperStr(), Numbered(record->name.Str(), record->place));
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
std::wstring NamesOnUnit_t::Numbered(const std::wstring& text, const Place_t& place) {
    int first = 1;
    for (std::size_t digits = 1;; ++digits, first *= 10) {
        const std::wstring start = mCut(text, digits);
        const auto count = std::pair(udb::Name_t(start).UpperStr(), digits);
        int& next = mNextNumbers.try_emplace(count, first).first->second;
        while (next < 10 * first) {
            const std::wstring name = start + std::to_wstring(next++);
            if (Take(name, place)) {
                return name;
            }
        }
    }
}

// A name that fits may be taken once more, at the same place.
bool NamesOnUnit_t::Take(const std::wstring& name, const Place_t& place) {
    const auto [owner, isNew] = mTaken.try_emplace(udb::Name_t(name).UpperStr());
    const bool isCopy = !isNew && !place.empty() && owner->second == place;
    if (isCopy) {
        owner->second.clear();
    }
    return isNew || isCopy;
}

}  // namespace iox
