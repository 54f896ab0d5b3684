#include "MIC/TRF/trimmer.h"

#include <algorithm>

#include "MIC/TRF/error.h"
#include "MIC/TRF/impl/needed_records.h"
#include "MIC/TRF/impl/writer.h"

namespace trf {
namespace {

// Counts the source's locations.
class ProgressMeter_t {
public:
    ProgressMeter_t(const unt::TRF_wa_type& source, const Trimmer_t::Progress_t& report)
        : mReport(report) {
        for (std::uint16_t i = 0; i < source.cntry_cnt; ++i) {
            mTotal += ReadCountryRec(source, i).pnt_cnt;
        }
    }

    void Step() {
        ++mDone;
        Report();
    }
    void Finish() {
        mDone = mTotal;
        Report();
    }

private:
    void Report() const {
        const std::uint64_t percent = mTotal == 0 ? 0 : mDone * 100 / mTotal;
        if (mReport && !mReport(static_cast<unsigned char>(percent))) {
            throw Abort_t(__FILE__, __LINE__);
        }
    }

    const Trimmer_t::Progress_t& mReport;
    std::uint64_t mTotal = 0;
    std::uint64_t mDone = 0;
};

// Those that the source knows, ascending and each once. 0 is no map.
mic::TileIds_t CleanUpTrimMapList(const mic::TileIds_t& tiles, mic::TileIds_t known) {
    std::ranges::sort(known);
    mic::TileIds_t kept;
    std::ranges::copy_if(tiles, std::back_inserter(kept), [&](mic::TileId_t tile) {
        return tile != mic::TileId_t{} && std::ranges::binary_search(known, tile);
    });
    std::ranges::sort(kept);
    const auto repeated = std::ranges::unique(kept);
    kept.erase(repeated.begin(), repeated.end());
    return kept;
}

}  // namespace

Trimmer_t::Trimmer_t(const unt::TRF_wa_type& source) : mSource(source) {
    Check(MDB_fopen_chk(source.file), L"TRF file pointer is NULL in trf::Trimmer_t constructor");
}

void Trimmer_t::TrimTrf(const std::wstring& path, const mic::TileIds_t& tiles,
                        const Progress_t& progress) {
    ProgressMeter_t meter(mSource, progress);
    mic::TileIds_t known;
    GetMapIds(known);
    const mic::TileIds_t kept = CleanUpTrimMapList(tiles, std::move(known));
    NeededRecords_t records(mSource, kept);
    if (!kept.empty()) {
        records.GetAllNeededRecords([&meter] { meter.Step(); });
    }
    if (!records.Countries().empty()) {
        TRF_Writer_t writer(path, mSource, kept);
        writer.WriteTables(records);
        writer.Close();
    }
    noOutput = records.Countries().empty();
    meter.Finish();
}

std::uint32_t Trimmer_t::EstimateSize(const mic::TileIds_t& tiles) const {
    constexpr float cReserve = 1.1f;
    if (mSource.info_sz == 0) {
        return 0;
    }
    const double share =
        GetInfoBytesForMapId(mSource, tiles) / static_cast<double>(mSource.info_sz);
    const auto size = static_cast<std::uint32_t>(share * mSource.file.Size());
    return static_cast<std::uint32_t>(static_cast<float>(size) * cReserve);
}

void Trimmer_t::GetMapIds(mic::TileIds_t& tiles) const {
    tiles.clear();
    for (const MapRange_t& map : ReadMapRanges(mSource)) {
        tiles.push_back(map.tile);
    }
}

}  // namespace trf
