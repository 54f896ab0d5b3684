#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "MIC/MDR/address/streets.h"
#include "UNT/index/file/street_lists.h"

// The codes of streets' names. Streets are sorted by the body of their names, and codes tell apart
// the prefixes, and the suffixes, that occur with one body.
namespace mdr {

// A street on its way into the new table.
struct Street_t {
    std::uint32_t number = 0;  // in the source
    unt::MDB_mdr_ustreet_type record = {};
    std::string body = {}, prefix = {}, suffix = {};

    std::uint32_t prefix_code = 0, suffix_code = 0;
    bool begins_body = false;
    bool begins_name = false;
};

// Brings the kept streets of a table into the order of the new one, and finds their codes. An index
// that has codes keeps them; otherwise the streets whose bodies sort alike are coded together.
class StreetCoder_t {
public:
    // `kind` is None for the table of all streets.
    StreetCoder_t(Source_t& source, unt::PlaceKind_t kind);

    // The layout of the records that it reads.
    const unt::StreetLayout_t& Layout() const { return mLayout; }
    bool HasCodes() const { return mLayout.code_bytes != 0; }

    // Calls `use` with each street, and with whether it is the first of a place. Only streets of
    // one body are in memory.
    template <typename Use>
    void ForEach(const PlaceLists_t& lists, Use use) {
        auto nextPlace = lists.Starts().begin();
        bool beginsPlace = true;
        const auto finish = [&] {
            CodeGroup();
            for (const Street_t& street : mGroup) {
                use(street, std::exchange(beginsPlace, false));
            }
            mGroup.clear();
        };
        lists.Records().ForEach([&](std::uint32_t number) {
            Street_t street = Read(number);
            bool isInOther = false;
            for (; nextPlace != lists.Starts().end() && *nextPlace <= number; ++nextPlace) {
                isInOther = true;
            }
            if (!mGroup.empty() && (isInOther || !AreAlike(mGroup.back(), street))) {
                finish();
            }
            beginsPlace = beginsPlace || isInOther;
            mGroup.push_back(std::move(street));
        });
        finish();
    }

private:
    Street_t Read(std::uint32_t number);
    int Compare(const std::string& a, const std::string& b, unsigned level) const;
    bool AreAlike(const Street_t& a, const Street_t& b) const;
    void CodeGroup();
    void CodeParts(std::span<Street_t> streets) const;
    void CodePart(std::span<Street_t> streets, std::string Street_t::*part,
                  std::uint32_t Street_t::*code) const;

    Source_t& mSource;
    unt::StreetList_t mList;
    unt::StreetLayout_t mLayout;
    std::vector<Street_t> mGroup;
};

// Remembers the order and the codes of all streets until it is known how many bits the codes take:
// about three bytes for each.
class CodedStreets_t {
public:
    void Add(const Street_t& street);

    // Adds to the layout how the codes are stored.
    unt::StreetLayout_t GetBodyFlagsFieldSize(unt::StreetLayout_t layout) const;

    // Calls `use` with each street, which lacks its record and its names.
    template <typename Use>
    void ForEach(Use use) const {
        std::uint32_t number = 0;
        for (std::size_t at = 0; at < mBytes.size();) {
            Street_t street = Take(at, number);
            number = street.number;
            use(street);
        }
    }

private:
    void Put(std::uint64_t value);
    std::uint64_t TakeNumber(std::size_t& at) const;
    Street_t Take(std::size_t& at, std::uint32_t numberBefore) const;

    std::vector<std::uint8_t> mBytes;
    std::uint32_t mLast = 0;
    std::uint32_t mPrefixes = 0, mSuffixes = 0;
};

}  // namespace mdr
