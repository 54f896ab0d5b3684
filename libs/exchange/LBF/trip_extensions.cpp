/*
 * Makes the trip metadata that accompanies routes in a GPX export. It goes through the library's
 * routes and looks for a day that holds each, so a key in a day that names no route is never used.
 */
#include "LBF/trip_extensions.h"

#include <algorithm>
#include <xercesc/dom/DOMDocument.hpp>

#include "GPXEX/bindings/tmdx1.h"
#include "GPXEX/extension_document.h"
#include "GPXEX/values/times.h"
#include "LBF/database.h"

namespace lbf {

namespace {

std::unique_ptr<xml::DomDocument_t> DocumentOf(const TravelDay_t& day) {
    // Declared first, so it is destroyed after the extension.
    const xml::Lib_t hold;
    tmdx1::TripMetaDataExtension_t extension(xml::WritableText(day.tripName));
    extension.DayNumber(day.dayNumber);
    if (day.date) {
        extension.Date(gpxex::DateTimeOf(*day.date));
    }
    return std::make_unique<xml::DomDocument_t>(
        gpxex::MakeDocument(tmdx1::TripMetaData, extension, gpxex::gcTmdx1).release());
}

}  // namespace

void GetTripExtensions(const Database_t& library, gpxex::RouteExtensions_t& table) {
    for (const auto& route : library.UserData().Routes()) {
        // The map is sorted by identifier, so the first match has the lowest one.
        const auto day = std::ranges::find_if(library.TravelDays(), [&](const auto& entry) {
            return entry.second.routes.contains(route.first);
        });
        if (day != library.TravelDays().end()) {
            table.emplace(route.first, DocumentOf(day->second));
        }
    }
}

}  // namespace lbf
