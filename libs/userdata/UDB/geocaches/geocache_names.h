#pragma once

#include <map>
#include <string>

// The sizes and types of geocaches, and their names in listings. The names are never translated.
namespace udb {

enum class GeocacheSize_t : int { NotChosen, Virtual, Micro, Small, Regular, Large, Other };

enum class GeocacheType_t : int {
    Wherigo,
    MegaEvent,
    AdventuresExhibit,
    Earthcache,
    Unknown,
    LetterboxHybrid,
    ProjectApe,
    Traditional,
    Multi,
    Virtual,
    Event,
    CacheInTrashOut,
    Webcam
};

const std::map<GeocacheSize_t, std::wstring>& GeocacheSizeNames();
const std::map<GeocacheType_t, std::wstring>& GeocacheTypeNames();

// Case is ignored. What is not in the table counts as Other.
GeocacheSize_t GeocacheContainerSizeForString(const std::wstring& name);
const std::wstring& GeocacheContainerStringForSize(GeocacheSize_t size);

// Case counts. What is not in the table counts as Unknown.
GeocacheType_t GeocacheTypeForString(const std::wstring& name);
const std::wstring& GeocacheStringForType(GeocacheType_t type);

}  // namespace udb
