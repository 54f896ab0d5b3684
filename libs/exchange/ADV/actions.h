#pragma once

#include <memory>
#include <string>

#include "ADV/metadata.h"
#include "JNL/action.h"

// What an adventure journals beside the changes of its records. Each finds its adventure through
// the manager, and is undone by the ordinary operation, which records the way back.
namespace adv {

class JournalAction_t : public jnl::Action_t {
protected:
    explicit JournalAction_t(const std::string& id) : mId(id) {}
    std::string mId;
};

// Does nothing for an adventure that the manager does not have.
class MetadataChanged_t : public JournalAction_t {
public:
    MetadataChanged_t(const std::string& id, const AdventureMetadata_t& before, MetadataType_t type)
        : JournalAction_t(id), mBefore(before), mType(type) {}
    void Undo() const override;
    std::unique_ptr<Action_t> Clone() const override {
        return std::make_unique<MetadataChanged_t>(*this);
    }

private:
    AdventureMetadata_t mBefore;
    MetadataType_t mType;
};

// Undo throws adv::KeyNotFound_t for an adventure that the manager does not have.
class AddedAdventure_t : public JournalAction_t {
public:
    explicit AddedAdventure_t(const std::string& id) : JournalAction_t(id) {}
    void Undo() const override;
    std::unique_ptr<Action_t> Clone() const override {
        return std::make_unique<AddedAdventure_t>(*this);
    }
};

// Undo throws like that of AddedAdventure_t.
class DeletedAdventure_t : public JournalAction_t {
public:
    explicit DeletedAdventure_t(const std::string& id) : JournalAction_t(id) {}
    void Undo() const override;
    std::unique_ptr<Action_t> Clone() const override {
        return std::make_unique<DeletedAdventure_t>(*this);
    }
};

}  // namespace adv
