#pragma once

#include <algorithm>
#include <list>
#include <memory>
#include <string>
#include <vector>

namespace udb {

// Files that must stay although no stored record names them: those of erased records that can still
// come back, and those of another database.
class FileClaims_t {
public:
    using Files_t = std::vector<std::wstring>;  // paths, and names of side files
    using Claim_t = std::shared_ptr<const Files_t>;

    // Holds for as long as a copy of the result lives, which may be longer than this object.
    Claim_t Add(Files_t files) {
        if (files.empty()) {
            return nullptr;
        }
        const auto entry = mClaims->insert(mClaims->end(), std::move(files));
        return {&*entry, [claims = mClaims, entry](const Files_t*) { claims->erase(entry); }};
    }
    void AddForGood(const Files_t& files) { mClaims->push_back(files); }

    template <typename Predicate>
    bool AnyOf(const Predicate& matches) const {
        return std::ranges::any_of(
            *mClaims, [&](const Files_t& files) { return std::ranges::any_of(files, matches); });
    }

private:
    std::shared_ptr<std::list<Files_t>> mClaims = std::make_shared<std::list<Files_t>>();
};

}  // namespace udb
