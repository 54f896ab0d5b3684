#pragma once

#include <algorithm>
#include <list>
#include <memory>
#include <string>
#include <vector>

namespace udb {

// Files that must stay although no stored record names them: those of records that Undo or Redo can
// bring back, and those that another database in memory has taken over or given.
class FileClaims_t {
public:
    using Files_t = std::vector<std::wstring>;  // paths
    using Claim_t = std::shared_ptr<const Files_t>;

    // The claim holds for as long as a copy of the result lives, which may be longer than this
    // object.
    Claim_t Add(Files_t files) {
        if (files.empty()) {
            return nullptr;
        }
        const auto entry = mClaims->insert(mClaims->end(), std::move(files));
        return {&*entry, [claims = mClaims, entry](const Files_t*) { claims->erase(entry); }};
    }

    void AddForGood(const Files_t& files) { mClaims->push_back(files); }

    // Claims files that two databases both name from now on, so that neither deletes what the other
    // needs. This holds for as long as both live; they may end on other threads.
    static void Share(const Files_t& files, FileClaims_t& a, FileClaims_t& b) {
        if (!files.empty()) {
            const auto shared = std::make_shared<const Files_t>(files);
            a.mShared.push_back({shared, b.mLife});
            b.mShared.push_back({shared, a.mLife});
        }
    }

    Files_t SharedWith(const FileClaims_t& other) const {
        Files_t files;
        for (const Shared_t& shared : mShared) {
            if (shared.other.lock() == other.mLife) {
                files.insert(files.end(), shared.files->begin(), shared.files->end());
            }
        }
        return files;
    }

    template <typename Predicate>
    bool AnyOf(const Predicate& matches) const {
        return std::ranges::any_of(
                   *mClaims,
                   [&](const Files_t& files) { return std::ranges::any_of(files, matches); }) ||
               std::ranges::any_of(mShared, [&](const Shared_t& shared) {
                   return !shared.other.expired() && std::ranges::any_of(*shared.files, matches);
               });
    }

private:
    struct Shared_t {
        std::shared_ptr<const Files_t> files;
        std::weak_ptr<const int> other;
    };

    std::shared_ptr<std::list<Files_t>> mClaims = std::make_shared<std::list<Files_t>>();
    std::vector<Shared_t> mShared;
    std::shared_ptr<const int> mLife = std::make_shared<const int>();
};

}  // namespace udb
