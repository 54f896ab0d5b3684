#pragma once

#include <compare>
#include <string>

#include "DOC/fwd.h"
#include "UDB/values/key.h"

namespace udb {

class TrackType_t {
public:
    enum Type_t : int { User = 0, Other = 1 };

    TrackType_t(Type_t type = User) : mType(type) {}

    Type_t Type() const { return mType; }
    bool IsUser() const { return mType == User; }
    // The type's name in the user's language. Throws base::except::OutOfRange_t for a number that
    // is no type.
    const std::wstring& String() const;

    bool Equals(const TrackType_t& other) const { return *this == other; }
    bool LessThan(const TrackType_t& other) const { return *this < other; }
    friend auto operator<=>(const TrackType_t&, const TrackType_t&) = default;

    // Stored in 32 bits. A number that is no type fails the stream.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    Type_t mType;
};

// The key of a track. Keys are ordered and equal by their names alone, whatever the case.
class TrackId_t : public Key_t {
public:
    TrackId_t() = default;
    TrackId_t(const Name_t& name, TrackType_t type, bool isReadOnly = false)
        : mName(name), mType(type), mIsReadOnly(isReadOnly) {}

    const Name_t& Name() const override { return mName; }
    void Name(const Name_t& name) { mName = name; }
    std::wstring String() const override { return L"Track: " + mName.Str(); }

    TrackType_t Type() const { return mType; }
    void Type(TrackType_t type) { mType = type; }

    // The database does not change such a track. Not stored: reading leaves it as it is.
    bool IsReadOnly() const { return mIsReadOnly; }
    void IsReadOnly(bool isReadOnly) { mIsReadOnly = isReadOnly; }

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    friend std::weak_ordering operator<=>(const TrackId_t& a, const TrackId_t& b) {
        return a.mName.Compare(b.mName);
    }
    friend bool operator==(const TrackId_t& a, const TrackId_t& b) { return (a <=> b) == 0; }

private:
    Name_t mName;
    TrackType_t mType;
    bool mIsReadOnly = false;
};

// Another key for a track whose own is taken: "Track 007".
TrackId_t NumberedTrkKey(const TrackId_t& key, int number);

}  // namespace udb
