/*
 * An extension that is stored with its record: Extensions_t files it under its GUID and a number,
 * and calls Read and Write when it converts the payload.
 */
#pragma once

#include <cstdint>
#include <string>

#include "UDB/extensions/extensions.h"

namespace udb {

// The adventure that a waypoint belongs to.
struct AdventureMetadata_t : base::containers::Extension_t, SerializableIntf_t {
    // Part of the stored data. With another value, records already written would count as an
    // unknown kind.
    static const char* Guid() { return "FD5F1AD9-B980-42F3-88F9-2D99AA627DE8"; }

    // Extensions_t::Find() needs this to make an empty object before reading.
    AdventureMetadata_t() = default;
    AdventureMetadata_t(const std::string& id, const std::wstring& title,
                        const std::wstring& description, const std::wstring& type,
                        std::uint32_t difficulty)
        : id(id), title(title), description(description), type(type), difficulty(difficulty) {}

    std::shared_ptr<Extension_t> Clone() const override;
    bool IsSerializable() const override { return true; }
    void Read(doc::Input_t& in) override;
    void Write(doc::Output_t& out) const override;

    std::string id;
    std::wstring title;
    std::wstring description;
    std::wstring type;
    std::uint32_t difficulty = 0;
};

}  // namespace udb
