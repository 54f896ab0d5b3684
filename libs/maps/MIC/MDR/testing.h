#pragma once

#include <array>
#include <vector>

#include "MIC/MDR/trimmer.h"
#include "UNT/index/testing.h"
#include "support/damaged_input.h"
#include "support/test_folder.h"

namespace mdr::testing {

// For tests only: trims the index I.
class TrimTest_t : public TestFolder_t {
protected:
    using Files_t = map_writer::Files_t;

    // The same files with the index cut down to those maps.
    Files_t Trimmed(Files_t files, const std::vector<mic::TileId_t>& maps) {
        unt::testing::MadeIndex_t index(files);
        Trimmer_t(index).TrimMdr(mFolder + L"I.MDR", maps);
        files["I.MDR"] = Content(L"I.MDR");
        return files;
    }

    // Damaged copies of the index must be trimmed or refused.
    void TrimDamaged(const Files_t& sound, const std::vector<mic::TileId_t>& maps) {
        const auto trim = [&](const std::string& bytes) {
            Files_t files = sound;
            files["I.MDR"] = bytes;
            FolderHost_t host(files);
            unt::MDB_mdr_work_area_type index;
            const char* const sortFile = files.contains("I.SRT") ? "I" : "";
            if (MDB_mdr_open(index, "I", sortFile, host) != unt::Status_t::Ok) {
                return;
            }
            try {
                Trimmer_t trimmer(index);
                trimmer.SetTrimOptions(TrimmerOptions_t::CompanionFile);
                trimmer.TrimMdr(mFolder + L"I.MDR", maps);
            } catch (const Exception_t&) {
            }
        };
        ForEachDamaged(sound.at("I.MDR"), trim, {.cuts = 20, .mutations = 150, .places = {}});
    }
};

}  // namespace mdr::testing
