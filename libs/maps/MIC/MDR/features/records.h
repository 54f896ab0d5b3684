#pragma once

#include <vector>

#include "MIC/MDR/trim.h"

namespace mdr {

// Writes features in the form that the source has them, without their index labels. What they refer
// to gets its new number: other features, cities, and the extension table.
class FeaturePacker_t {
public:
    // `features` are all that will be written.
    FeaturePacker_t(Trim_t& trim, const KeptRecords_t& features);

    // Call it in rising order. The numbers are those of the source.
    void Add(std::uint32_t number);

    void Finish();
    // The labels that the features refer to. Other tables may stand before it.
    void PackExtensions();

private:
    // As it is stored; the decoded form leaves out where it came from.
    struct Record_t {
        std::uint32_t map = 0, key = 0, label = 0, container = 0, form = 0, next = 0, value = 0;
    };

    Record_t Read(std::uint32_t number) const;
    std::uint32_t WithNewExtension(std::uint32_t label);
    std::uint32_t WithNewCity(std::uint32_t container) const;
    static RecordForm_t<Record_t> FormOf(const Trim_t& trim);

    Trim_t& mTrim;
    const unt::Table_t& mSourceTable;
    const KeptRecords_t& mFeatures;
    KeptRecords_t mCities;
    RecordForm_t<Record_t> mForm;
    TableWriter_t mTable;
    AcceleratorEntries_t mKeys;
    std::uint32_t mCount = 0;
    std::vector<std::uint32_t> mExtensions;  // by number in the source
};

}  // namespace mdr
