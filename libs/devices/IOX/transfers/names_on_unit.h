#pragma once

#include <cstddef>
#include <functional>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "UDB/values/name.h"

namespace iox {

// The names that records get on a unit, whose layout may cut them.
//
// Names that would be the same there get numbers: "Lighthouse North" and "Lighthouse South" become
// "LIGHT1" and "LIGHT2". The numbers depend on the whole table, not on what of it is sent, so a
// waypoint has the same name in each transfer, and again the next time.
class NamesOnUnit_t {
public:
    // The layout must outlive it.
    template <typename Table, typename Layout>
    NamesOnUnit_t(const Table& table, const Layout& layout)
        : mCut([&layout](const std::wstring& name, std::size_t freeBytes) {
              return layout.NameOnUnit(name, freeBytes);
          }) {
        std::vector<udb::Name_t> names;
        for (const auto& [key, record] : table) {
            names.push_back(key.Name());
        }
        NameAll(names);
    }

    // A key of the table, with the name to be sent.
    template <typename Key>
    Key KeyFor(Key key) const {
        const auto renamed = mRenamed.find(key.Name().UpperStr());
        if (renamed != mRenamed.end()) {
            key.Name(renamed->second);
        }
        return key;
    }

    // A name that nothing else has, for what is not in the table.
    udb::Name_t NewName(const std::wstring& text);

private:
    void NameAll(const std::vector<udb::Name_t>& names);
    std::wstring WithItsNumber(const std::wstring& text) const;
    std::wstring Numbered(const std::wstring& text);
    bool Take(const std::wstring& name);

    std::function<std::wstring(const std::wstring& name, std::size_t freeBytes)> mCut;
    std::set<std::wstring> mTaken;                 // in upper case, like the keys of the next one
    std::map<std::wstring, udb::Name_t> mRenamed;  // the others are sent as they are
    // The next number to try behind a beginning, by that and the count of digits. Thousands of
    // names may have the same beginning.
    std::map<std::pair<std::wstring, std::size_t>, int> mNextNumbers;
};

}  // namespace iox
