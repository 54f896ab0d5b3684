/*
 * Translates between the sizes and types of geocaches and their names in listings. One table for
 * each enum serves both directions: KindNamed() searches it for a name, and NameOf() looks up a
 * kind. Both fall back on a kind given by the caller, so neither direction reports an error.
 */
#include "UDB/geocaches/geocache_names.h"

namespace udb {

namespace {

template <typename Kind>
Kind KindNamed(const std::wstring& name, const std::map<Kind, std::wstring>& names,
               Kind otherwise) {
    // Goes through the names one by one, since the map is sorted by kind.
    for (const auto& [kind, itsName] : names) {
        if (itsName == name) {
            return kind;
        }
    }
    return otherwise;
}

template <typename Kind>
const std::wstring& NameOf(Kind kind, const std::map<Kind, std::wstring>& names, Kind otherwise) {
    // The fallback must itself be in the table, or at() throws.
    return names.at(names.contains(kind) ? kind : otherwise);
}

std::wstring AsciiLowerCase(std::wstring text) {
    for (wchar_t& character : text) {
        // Changes only A to Z, whatever the locale; other letters, such as Ä, stay as they are.
        if (character >= L'A' && character <= L'Z') {
            character += L'a' - L'A';
        }
    }
    return text;
}

}  // namespace

const std::map<GeocacheSize_t, std::wstring>& GeocacheSizeNames() {
    using enum GeocacheSize_t;
    // Made at the first call and never destroyed, so the references handed out stay valid even
    // while the program's static objects are being destroyed.
    static const auto& names = *new std::map<GeocacheSize_t, std::wstring>{
        {NotChosen, L"not chosen"}, {Virtual, L"virtual"}, {Micro, L"micro"}, {Small, L"small"},
        {Regular, L"regular"},      {Large, L"large"},     {Other, L"other"}};
    return names;
}

const std::map<GeocacheType_t, std::wstring>& GeocacheTypeNames() {
    using enum GeocacheType_t;
    static const auto& names = *new std::map<GeocacheType_t, std::wstring>{
        {Wherigo, L"Wherigo Cache"},
        {MegaEvent, L"Mega-Event Cache"},
        {AdventuresExhibit, L"GPS Adventures Exhibit"},
        {Earthcache, L"Earthcache"},
        {Unknown, L"Unknown Cache"},
        {LetterboxHybrid, L"Letterbox Hybrid"},
        {ProjectApe, L"Project APE Cache"},
        {Traditional, L"Traditional Cache"},
        {Multi, L"Multi-cache"},
        {Virtual, L"Virtual Cache"},
        {Event, L"Event Cache"},
        {CacheInTrashOut, L"Cache In Trash Out Event"},
        {Webcam, L"Webcam Cache"},
    };
    return names;
}

GeocacheSize_t GeocacheContainerSizeForString(const std::wstring& name) {
    // Only the name sought is put into lower case, so the names in the size table must be in lower
    // case already.
    return KindNamed(AsciiLowerCase(name), GeocacheSizeNames(), GeocacheSize_t::Other);
}

const std::wstring& GeocacheContainerStringForSize(GeocacheSize_t size) {
    return NameOf(size, GeocacheSizeNames(), GeocacheSize_t::Other);
}

GeocacheType_t GeocacheTypeForString(const std::wstring& name) {
    return KindNamed(name, GeocacheTypeNames(), GeocacheType_t::Unknown);
}

const std::wstring& GeocacheStringForType(GeocacheType_t type) {
    return NameOf(type, GeocacheTypeNames(), GeocacheType_t::Unknown);
}

}  // namespace udb
