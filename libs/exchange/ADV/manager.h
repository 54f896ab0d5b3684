#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "ADV/adventure.h"

namespace adv {

using AdventurePtr_t = glo::SmartPtr_t<Adventure_t>;

// Hears of the manager's changes, and of single adventures only DatabaseUpdated and
// MetadataUpdated.
class ManagerObserver_t : public Observer_t {
public:
    virtual void AdventureAdded(const Adventure_t&) {}  // or brought back
    virtual void AdventureDeleted(const std::string& /*id*/) {}
    virtual void ClearAdventureCollection() {}
};

class ManagerBroadcaster_t : public Broadcaster_t {
public:
    void AdventureAdded(const Adventure_t& adventure) {
        NotifyThose(&ManagerObserver_t::AdventureAdded, adventure);
    }
    void AdventureDeleted(const std::string& id) {
        NotifyThose(&ManagerObserver_t::AdventureDeleted, id);
    }
    void ClearAdventureCollection() { NotifyThose(&ManagerObserver_t::ClearAdventureCollection); }
};

// The user's adventures, by id. Their changes can be undone through jnl::Superjournal().
//
// A removed adventure is only marked as deleted, so that Undo can bring it back. It stays in the
// collection and on the disk until RemoveInactivesFromDirectory. There is no lock.
//
// Clear and Shutdown write nothing: call WriteDirtyAdventures first, or the latest edits are lost.
class Manager_t : public Observer_t {
public:
    using Collection_t = std::map<std::string, AdventurePtr_t>;
    using const_iterator = Collection_t::const_iterator;

    void Attach(ManagerObserver_t& observer) { mBroadcaster.Attach(&observer); }
    void Detach(ManagerObserver_t& observer) { mBroadcaster.Detach(&observer); }

    // Goes through all adventures, deleted ones included.
    const_iterator begin() const { return mAdventures.begin(); }
    const_iterator end() const { return mAdventures.end(); }
    const_iterator Find(const std::string& id) const { return mAdventures.find(id); }
    bool AdventureExists(const std::string& id) const { return mAdventures.contains(id); }

    // Loads the bundles of a folder, and tells nobody. One that can't be read, has no track, or
    // whose id is taken, stays where it is; the log tells why.
    void AddFromDirectory(const std::wstring& folder);

    // Throws adv::KeyExists_t when an adventure that is not deleted has the id.
    const_iterator Add(const std::string& id, const AdventurePtr_t& adventure);
    // False for an unknown id.
    bool Remove(const std::string& id);
    bool Reactivate(const std::string& id);
    void Clear();  // forgets them all; their bundles stay

    std::vector<std::string> GetDirtyAdventures() const;
    void ResetDirtyFlags();
    void WriteDirtyAdventures();  // stops at the first FailedWrite_t

    // Deletes the bundles of the deleted ones for good. A failure is logged, and tried again later.
    void RemoveInactivesFromDirectory();
    void CleanUpAfterBulkImport() { RemoveInactivesFromDirectory(); }
    void Shutdown();  // stops watching, and does the same

    void DatabaseUpdated(const Adventure_t& adventure) override {
        mBroadcaster.DatabaseUpdated(adventure);
    }
    void MetadataUpdated(const Adventure_t& adventure, const MetadataType_t& type) override {
        mBroadcaster.MetadataUpdated(adventure, type);
    }

private:
    void Load(const std::wstring& bundle);
    const_iterator Keep(const std::string& id, const AdventurePtr_t& adventure);
    const_iterator Drop(const_iterator entry);

    Collection_t mAdventures;
    ManagerBroadcaster_t mBroadcaster;
};

Manager_t& Manager();

// Null when the manager has none.
AdventurePtr_t AdventureFromId(const std::string& id);
AdventurePtr_t AdventureFromId(const glo::Optional_t<std::string>& id);

// Counts the adventures that are complete and not deleted. The second count is always 0.
void AdventureCounts(std::int64_t& complete, std::int64_t& second);

}  // namespace adv
