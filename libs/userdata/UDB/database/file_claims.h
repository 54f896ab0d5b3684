#pragma once

#include <algorithm>
#include <functional>
#include <list>
#include <memory>
#include <set>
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
            a.mShared.push_back(std::make_shared<const Files_t>(files));
            b.mShared.push_back(a.mShared.back());
        }
    }
    // The same for a new copy of the database, which also shares what that shares with others.
    void ShareWithCopy(const Files_t& files, FileClaims_t& copy) {
        std::erase_if(mShared, std::not_fn(IsShared));  // with copies that are gone
        Share(files, *this, copy);
        copy.mShared = mShared;
    }

    Files_t SharedWith(const FileClaims_t& other) const {
        const std::set<Claim_t> theirs(other.mShared.begin(), other.mShared.end());
        Files_t files;
        for (const Claim_t& shared : mShared) {
            if (theirs.contains(shared)) {
                files.insert(files.end(), shared->begin(), shared->end());
            }
        }
        return files;
    }

    template <typename Predicate>
    bool AnyOf(const Predicate& matches) const {
        return std::ranges::any_of(
                   *mClaims,
                   [&](const Files_t& files) { return std::ranges::any_of(files, matches); }) ||
               std::ranges::any_of(mShared, [&](const Claim_t& shared) {
                   return IsShared(shared) && std::ranges::any_of(*shared, matches);
               });
    }

private:
    // Another database that has the claim still lives.
    static bool IsShared(const Claim_t& claim) { return claim.use_count() > 1; }

    std::shared_ptr<std::list<Files_t>> mClaims = std::make_shared<std::list<Files_t>>();
    std::vector<Claim_t> mShared;
};

}  // namespace udb
