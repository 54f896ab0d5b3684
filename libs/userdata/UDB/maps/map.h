#pragma once

#include <compare>
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "DOC/fwd.h"
#include "UDB/values/key.h"

namespace udb {

// A map of an installed product that the user's data goes with. It is its own key: maps are ordered
// and told apart by product and map id alone.
class Map_t : public Key_t {
public:
    Map_t() = default;
    Map_t(std::uint32_t mapId, const std::wstring& mapName, std::uint32_t productId,
          const std::wstring& productName, const std::wstring& regionName);

    const Name_t& Name() const override { return mName; }
    std::wstring String() const override { return L"Map: " + mName.Str(); }

    std::uint32_t MapId() const { return mMapId; }
    std::uint32_t ProductId() const { return mProductId; }
    const std::wstring& ProductName() const { return mProductName; }
    const std::wstring& RegionName() const { return mRegionName; }  // that holds it; may be empty

    // Only carried along. A 0 ends the stored list: what follows it is not read back.
    const std::vector<std::uint32_t>& ExtraNumbers() const { return mExtraNumbers; }
    void ExtraNumbers(std::vector<std::uint32_t> numbers) { mExtraNumbers = std::move(numbers); }

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    friend std::weak_ordering operator<=>(const Map_t& a, const Map_t& b) {
        return std::pair(a.mProductId, a.mMapId) <=> std::pair(b.mProductId, b.mMapId);
    }
    friend bool operator==(const Map_t& a, const Map_t& b) { return (a <=> b) == 0; }

private:
    std::uint32_t mMapId = 0;
    Name_t mName;
    std::uint32_t mProductId = 0;
    std::wstring mProductName;
    std::wstring mRegionName;
    std::vector<std::uint32_t> mExtraNumbers;
};

}  // namespace udb
