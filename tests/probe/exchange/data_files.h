#pragma once

#include <string>

#include "GPXEX/gpx_file.h"
#include "THR/cancel.h"
#include "UDB/database/database_file.h"
#include "UDB/database/route_profiles.h"
#include "probe/words.h"

// A word that names the user's data: a GPX file when it ends in ".gpx", else a database file.
namespace probe {

inline bool IsGpxFile(const std::string& word) {
    return word.ends_with(".gpx");
}

inline std::unique_ptr<udb::Database_t> DatabaseOf(const std::string& word) {
    if (!IsGpxFile(word)) {
        return udb::OpenDatabase(TextOf(word));
    }
    auto database = std::make_unique<udb::Database_t>();
    gpxex::ReadDatabaseFromDocument(TextOf(word), thr::CancelRequestedFunctor_t(), *database);
    udb::UpdateRoutesToDesiredCalculationMode(*database);  // which a database file does not store
    return database;
}

}  // namespace probe
