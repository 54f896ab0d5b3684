#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "BIN/fstream.h"
#include "MIC/TRF/impl/needed_records.h"
#include "MIC/bit_buffer.h"

namespace trf {

// A table of the new file.
struct Section_t {
    std::uint32_t offset = 0;
    std::uint32_t size = 0;
};

struct Tables_t {
    Section_t labels, info, records, maps, countries;
    std::uint16_t mapSize = 0, countrySize = 0;
};

// Writes the new file of traffic locations, from its beginning to its end:
//
//     header          made anew at the end, when the places of all tables are known
//     labels          texts that end with a zero byte
//     information     the long records: of the locations, map by map; of all roads; of all areas
//     records         the short ones: each country's locations, roads and areas
//     maps            u32 id, and in front of it where the information on its locations begins
//     countries       keys, boxes, and where their records and the information on these begin
//
// Failures are Assert_t.
class TRF_Writer_t {
public:
    TRF_Writer_t(const std::wstring& path, const unt::TRF_wa_type& source,
                 const mic::TileIds_t& tiles);

    // Changes the records: they learn their new places.
    void WriteTables(NeededRecords_t& records);
    void Close();

private:
    std::uint32_t GetCurrentSize();
    void WriteBytes(const void* bytes, std::size_t count);
    void WriteRecord(const UTL::bit_buffer& record);
    template <typename Record>
    void WriteInfo(Record& record, const Country_t& country);
    template <typename Records>
    std::uint32_t WriteRecords(const Records& records, std::uint32_t infoBase, unsigned infoBytes,
                               std::size_t recordSize, unsigned positionBits);
    void EndSection(Section_t& section);

    void WriteLabelTable(LabelSet_t& labels);
    void WriteInfoTable(NeededRecords_t& records);
    void WritePointInfos(const NeededRecords_t& records);
    void WriteLocationTable(std::list<Country_t>& countries);
    void WriteMapTable();
    void WriteCountryTable(const std::list<Country_t>& countries);
    void AppendCountry(UTL::bit_buffer& record, const unt::trf_cntry_tbl_rec_type& country) const;
    void WriteHeader();

    void AppendLabels(UTL::bit_buffer& record, const LabelList_t& list) const;
    void AppendPaddedLabels(UTL::bit_buffer& record, const LabelList_t& list) const;
    void AppendMapInfos(UTL::bit_buffer& record, const LocationRecord_t& point) const;
    void AppendInfo(UTL::bit_buffer& record, const LocationRecord_t& point,
                    const Country_t& country) const;
    void AppendInfo(UTL::bit_buffer& record, const RoadRecord_t& road,
                    const Country_t& country) const;
    void AppendInfo(UTL::bit_buffer& record, const AreaRecord_t& area,
                    const Country_t& country) const;

    const unt::TRF_wa_type& mSource;
    const mic::TileIds_t& mTiles;
    bin::ofstream mFile;
    Tables_t mTables;
    const LabelSet_t* mLabels = nullptr;
    std::vector<MapRange_t> mMaps;  // of the new file
    bool mHasMapZero = false;       // in front of the others, for locations that lie on none
};

}  // namespace trf
