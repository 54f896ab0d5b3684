#pragma once

#include <compare>
#include <string>

#include "DOC/fwd.h"
#include "UDB/values/key.h"

namespace udb {

// The key of a route. Keys are ordered and equal by their names alone, whatever the case.
class RouteId_t : public Key_t {
public:
    RouteId_t() = default;
    RouteId_t(const Name_t& name, bool isAutoNamed, bool isReadOnly = false)
        : mName(name), mIsAutoNamed(isAutoNamed), mIsReadOnly(isReadOnly) {}

    const Name_t& Name() const override { return mName; }
    void Name(const Name_t& name) { mName = name; }
    std::wstring String() const override { return L"Route: " + mName.Str(); }

    // Whether the database names the route itself.
    bool IsAutoNamed() const { return mIsAutoNamed; }
    void IsAutoNamed(bool isAutoNamed) { mIsAutoNamed = isAutoNamed; }

    // The database does not change such a route. Not stored: reading leaves it as it is.
    bool IsReadOnly() const { return mIsReadOnly; }
    void IsReadOnly(bool isReadOnly) { mIsReadOnly = isReadOnly; }

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    friend std::weak_ordering operator<=>(const RouteId_t& a, const RouteId_t& b) {
        return a.mName.Compare(b.mName);
    }
    friend bool operator==(const RouteId_t& a, const RouteId_t& b) { return (a <=> b) == 0; }

private:
    Name_t mName;
    bool mIsAutoNamed = true;
    bool mIsReadOnly = false;
};

// The route that a device was following.
struct Route0_t {
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    RouteId_t key;
    bool hasStoredTwin = false;  // the device also sent it as one of its stored routes
};

// Another key for a route whose own is taken: "Route 2".
RouteId_t NumberedRteKey(const RouteId_t& key, int number);

}  // namespace udb
