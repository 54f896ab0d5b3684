/*
 * Stores and loads a map as two ids, three texts and a list of numbers that a 0 closes. Reading
 * fills a separate object and hands it over at the end, so a record cut short leaves the target as
 * it was.
 */
#include "UDB/maps/map.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/values/string.h"

namespace udb {

namespace {

constexpr std::uint32_t cEndOfNumbers = 0;

// A record may also end before the list begins.
std::vector<std::uint32_t> ReadExtraNumbers(doc::Input_t& in) {
    std::vector<std::uint32_t> numbers;
    if (in.Stream().eof()) {
        return numbers;
    }
    std::uint32_t number = cEndOfNumbers;
    // Input that ends before the closing 0 also stops the loop, but leaves the input failed: a
    // lone 7 is no complete list.
    for (in >> number; !in.Failed() && number != cEndOfNumbers; in >> number) {
        numbers.push_back(number);
    }
    return numbers;
}

}  // namespace

Map_t::Map_t(std::uint32_t mapId, const std::wstring& mapName, std::uint32_t productId,
             const std::wstring& productName, const std::wstring& regionName)
    : mMapId(mapId),
      mName(mapName),
      mProductId(productId),
      mProductName(productName),
      mRegionName(regionName) {}

void Map_t::Read(doc::Input_t& in) {
    std::uint32_t productId = 0;
    std::uint32_t mapId = 0;
    String_t productName, mapName, regionName;
    in >> productId >> mapId >> productName >> mapName >> regionName;
    Map_t read(mapId, mapName, productId, productName, regionName);
    read.mExtraNumbers = ReadExtraNumbers(in);
    in.Deliver(std::move(read), *this);
}

void Map_t::Write(doc::Output_t& out) const {
    // The product id goes first, unlike in the constructor.
    out << mProductId << mMapId << String_t(mProductName) << mName << String_t(mRegionName);
    for (const std::uint32_t number : mExtraNumbers) {
        out << number;
    }
    out << cEndOfNumbers;
}

}  // namespace udb
