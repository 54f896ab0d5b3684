#pragma once

#include <algorithm>
#include <cwchar>
#include <map>
#include <string>

#include "UDB/values/name.h"

namespace udb {

// Where the search for the first free number of a name may begin. Thousands of routes can have the
// same ends, and so one name but for the number behind it.
//
// It only has to hear of each name that goes. A number too low costs time and nothing else.
class FreeNumbers_t {
public:
    // The number to begin with: all lower ones are taken.
    int LowestOf(const Name_t& name) const {
        const auto entry = mLowest.find(name.UpperStr());
        return entry == mLowest.end() ? 1 : entry->second;
    }
    // The number to begin with if `gone` were free.
    int LowestWithout(const Name_t& gone, const Name_t& name) const {
        const Numbered_t own(gone);
        const int lowest = LowestOf(name);
        return own.name == name.UpperStr() ? std::min(lowest, own.number) : lowest;
    }

    void AreTakenBelow(int number, const Name_t& name) {
        int& lowest = mLowest[name.UpperStr()];
        lowest = std::max(lowest, number);
    }
    void Release(const Name_t& gone) {
        const Numbered_t own(gone);
        if (const auto entry = mLowest.find(own.name); entry != mLowest.end()) {
            entry->second = std::min(entry->second, own.number);
        }
    }
    void ReleaseAll() { mLowest.clear(); }

private:
    // "TO THE LAKE 12" is number 12 of "TO THE LAKE". What has no number counts as the first.
    struct Numbered_t {
        explicit Numbered_t(const Name_t& whole) {
            const std::wstring text = whole.UpperStr();
            const std::size_t space = std::min(text.rfind(L' '), text.size());
            name = text.substr(0, space);
            number = static_cast<int>(
                std::clamp(std::wcstol(text.c_str() + space, nullptr, 10), 1L, 1'000'000'000L));
        }
        std::wstring name;
        int number;
    };

    std::map<std::wstring, int> mLowest;
};

}  // namespace udb
