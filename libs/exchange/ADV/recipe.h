#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <set>
#include <string>

#include "UDB/database/database.h"

namespace adv {

// What could become an adventure: a private copy of some of the user's data, and its main track.
class AdventureRecipe_t : public glo::RefCounter_t {
public:
    AdventureRecipe_t() = default;
    explicit AdventureRecipe_t(const udb::TrackId_t& mainTrackId) : mMainTrackId(mainTrackId) {}
    AdventureRecipe_t(const udb::Database_t& source, const udb::TrackId_t& mainTrackId);
    AdventureRecipe_t(const AdventureRecipe_t& other);
    AdventureRecipe_t(AdventureRecipe_t&&) = default;
    AdventureRecipe_t& operator=(AdventureRecipe_t other);

    const udb::Database_t& Database() const { return *mDatabase; }
    udb::Database_t& Database();
    const udb::TrackId_t& MainTrackId() const { return mMainTrackId; }
    void MainTrackId(const udb::TrackId_t& key);

    const std::wstring& DeviceName() const;  // that recorded the main track; looked up once
    std::uint32_t Score() const;
    std::wstring Synopsis() const;

    // The poorer one first, then by the main track's name. The score is remembered until the
    // database is next asked for to be changed.
    friend bool operator<(const AdventureRecipe_t& a, const AdventureRecipe_t& b);

private:
    std::unique_ptr<udb::Database_t> mDatabase = std::make_unique<udb::Database_t>();
    udb::TrackId_t mMainTrackId;
    mutable std::optional<std::wstring> mDeviceName;
    mutable std::optional<std::uint32_t> mRank;
};

// Adds a recipe for each track, with the user's waypoints within about 100 metres of it. A cancel
// throws glo::Terminate_t and leaves those that were added.
void PossibleAdventures(const udb::Database_t& database, std::set<AdventureRecipe_t>& recipes,
                        const std::function<bool()>& isCancelled = {});

// How much there is to see: up to 50 for the main track, and up to 50 for the waypoints.
std::uint32_t DatabaseScore(const udb::Database_t& database, const udb::TrackId_t& mainTrackId);
// One line for the user. Empty without that track.
std::wstring DatabaseSynopsis(const udb::Database_t& database, const udb::TrackId_t& mainTrackId);

// Erases the tracks that ended before the limit, and those without times.
void TrimOldTracks(udb::Database_t& database, const glo::Time_t& limit);

}  // namespace adv
