/*
 * Keeps the adventures by id and ties each to the superjournal and to the manager as its observer.
 * Keep and Drop are the two ends of that tie, and entries come and go only through them. Remove
 * merely marks an adventure as deleted, so that Reactivate can bring it back; its folder and entry
 * go later, in RemoveInactivesFromDirectory. Add, Remove, Reactivate and Clear tell the observers,
 * while loading from a directory is silent.
 */
#include "ADV/manager.h"

#include <algorithm>

#include "ADV/actions.h"
#include "ADV/bundle.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"
#include "WIN/system_info.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace adv {

namespace {

// False when it is still there, or never was.
bool DeleteBundle(const std::wstring& folder) {
    if (!win::IsDirectory(folder)) {
        return false;
    }
    try {
        win::RemoveFolderAndContents(folder);
        return true;
    } catch (const base::except::Exception_t& error) {
        // Logged and not thrown, so that one folder that cannot be deleted does not stop the
        // others. Its entry stays for a later attempt.
        win::Log(L"Failed to delete: \"" + folder + L"\"; Reason:" + error.Reason());
        return false;
    }
}

}  // namespace

void Manager_t::AddFromDirectory(const std::wstring& folder) {
    const std::wstring parent = win::NormalizePath(folder + L"/");
    std::vector<std::string> names;
    plat::fs::List(base::file::SystemPath(folder), names);
    // Load keeps the first of two bundles with the same id, so sorting makes the choice
    // repeatable: of "a" and "b", "a" stays and "b" is skipped.
    std::ranges::sort(names);
    for (const std::string& name : names) {
        const std::wstring bundle = parent + plat::ReadableWide(name);
        if (!win::IsDirectory(bundle)) {
            continue;
        }
        try {
            Load(bundle);
        } catch (const FailedRead_t& error) {
            win::Log(error.Reason());
        } catch (const std::exception& error) {
            win::Log(L"Adventure can't be read, skipping: \"" + bundle + L"\"; Reason: " +
                     plat::ReadableWide(error.what()));
        }
    }
}

Manager_t::const_iterator Manager_t::Add(const std::string& id, const AdventurePtr_t& adventure) {
    const AdventurePtr_t added = adventure;  // the given pointer may be the entry that goes
    // The given id may be the key of the entry that Drop erases, so it is copied as well.
    const std::string key = id;
    // A deleted adventure gives up its id to the new one, while a live one makes the call fail
    // before anything has changed.
    if (const auto old = Find(key); old != end()) {
        if (!old->second->IsDeleted()) {
            throw KeyExists_t(__FILE__, __LINE__, key);
        }
        Drop(old);
    }
    const const_iterator entry = Keep(key, added);
    added->mIsDeleted = false;
    // Recorded after Keep has added the adventure to the superjournal, and completed at once so
    // that later edits do not join the addition.
    added->Record(std::make_unique<AddedAdventure_t>(key));
    added->TransactionComplete();
    mBroadcaster.AdventureAdded(*added);
    return entry;
}

bool Manager_t::Remove(const std::string& id) {
    const auto entry = Find(id);
    if (entry == end()) {
        return false;
    }
    entry->second->IsDeleted(true);
    entry->second->Detach(*this);
    mBroadcaster.AdventureDeleted(id);
    return true;
}

bool Manager_t::Reactivate(const std::string& id) {
    const auto entry = Find(id);
    if (entry == end()) {
        return false;
    }
    entry->second->IsDeleted(false);
    entry->second->Attach(*this);
    mBroadcaster.AdventureAdded(*entry->second);
    return true;
}

void Manager_t::Clear() {
    if (mAdventures.empty()) {
        return;
    }
    for (auto entry = begin(); entry != end();) {
        // Drop gives the entry after the erased one, so the loop must not advance by itself.
        entry = Drop(entry);
    }
    mBroadcaster.ClearAdventureCollection();
}

std::vector<std::string> Manager_t::GetDirtyAdventures() const {
    std::vector<std::string> ids;
    for (const auto& [id, adventure] : mAdventures) {
        if (adventure->Dirty()) {
            ids.push_back(id);
        }
    }
    return ids;
}

void Manager_t::ResetDirtyFlags() {
    for (const auto& [id, adventure] : mAdventures) {
        adventure->Dirty(false);
    }
}

void Manager_t::WriteDirtyAdventures() {
    // Works on a list of ids made beforehand. A write that fails ends the loop by its exception,
    // and the adventures not yet written stay dirty.
    for (const std::string& id : GetDirtyAdventures()) {
        mAdventures.at(id)->Write();
    }
}

void Manager_t::RemoveInactivesFromDirectory() {
    for (auto entry = begin(); entry != end();) {
        // Both must hold: a deleted adventure whose folder could not be removed, or never existed,
        // keeps its entry.
        const bool isGone =
            entry->second->IsDeleted() && DeleteBundle(entry->second->RootFolderPath());
        entry = isGone ? Drop(entry) : std::next(entry);
    }
}

void Manager_t::Shutdown() {
    for (const auto& [id, adventure] : mAdventures) {
        adventure->Detach(*this);
    }
    RemoveInactivesFromDirectory();
}

void Manager_t::Load(const std::wstring& bundle) {
    win::RemoveFile(bundle + L"/" + gcServerAdvFilename);
    const AdventurePtr_t adventure = new Adventure_t(bundle);
    // Checked here because Keep does not replace an entry that exists.
    if (AdventureExists(adventure->Id())) {
        win::Log(L"Adventure has duplicate ID, skipping: \"" + bundle + L"\"");
    } else if (adventure->HasMainTrack()) {
        Keep(adventure->Id(), adventure);
    } else {
        win::Log(L"Adventure has no track, skipping: \"" + bundle + L"\"");
    }
}

Manager_t::const_iterator Manager_t::Keep(const std::string& id, const AdventurePtr_t& adventure) {
    adventure->Attach(*this);
    // The superjournal is given a plain pointer, so the entry has to hold the adventure for as
    // long as it is registered.
    jnl::Superjournal().AddDb(adventure.Get());
    return mAdventures.emplace(id, adventure).first;
}

Manager_t::const_iterator Manager_t::Drop(const_iterator entry) {
    // Has to come before the erase, which may release the last reference to the adventure.
    jnl::Superjournal().RemoveDb(entry->second.Get());
    entry->second->Detach(*this);
    return mAdventures.erase(entry);
}

Manager_t& Manager() {
    // Never destroyed, so it can be used until the very end of the process. Closing work therefore
    // belongs in Shutdown and not in a destructor.
    static auto& manager = *new Manager_t;
    return manager;
}

AdventurePtr_t AdventureFromId(const std::string& id) {
    // Deleted adventures are found too, for as long as their entries remain.
    const auto entry = Manager().Find(id);
    return entry == Manager().end() ? nullptr : entry->second;
}

AdventurePtr_t AdventureFromId(const glo::Optional_t<std::string>& id) {
    return id.IsKnown() ? AdventureFromId(id.GetValue()) : nullptr;
}

void AdventureCounts(std::int64_t& complete, std::int64_t& second) {
    complete = std::count_if(Manager().begin(), Manager().end(), [](const auto& entry) {
        return !entry.second->IsDeleted() && entry.second->IsComplete();
    });
    second = 0;
}

}  // namespace adv
