/*
 * Gives each kind of data that the program puts on the clipboard or drags a fixed wide text as its
 * type name. Each function returns a string literal, so the pointer stays valid for the whole run,
 * needs no release and can be used in constant expressions. Both sides of an exchange have to use
 * the same function, since a name that differs in one letter is another type. Compare the texts
 * and not the pointers: equal literals need not share an address.
 */
#pragma once

// The type names of our own data on the clipboard and in drag and drop.
namespace win {

constexpr const wchar_t* PasteboardDraggingData() {
    return L"Brelko Dragging Data";
}
constexpr const wchar_t* PasteboardFolderData() {
    return L"Brelko Folder Data";
}
constexpr const wchar_t* PasteboardViaPointData() {
    return L"Brelko Via Point Data";
}
constexpr const wchar_t* PasteboardFindResultData() {
    return L"Brelko Find Results Data";
}
constexpr const wchar_t* PasteboardMultiCacheData() {
    return L"Brelko Multi-cache Data";
}
constexpr const wchar_t* PasteboardEditingData() {
    return L"Brelko Editing Data";
}
constexpr const wchar_t* PasteboardDeviceFolder() {
    return L"Brelko Device Folder";
}
constexpr const wchar_t* PasteboardNamedTrailData() {
    return L"Brelko Named Trail Data";
}
constexpr const wchar_t* PasteboardWaypointNamesData() {
    return L"Pasteboard Data Waypoint Names";
}
constexpr const wchar_t* PasteboardRouteNamesData() {
    return L"Pasteboard Data Route Names";
}
constexpr const wchar_t* PasteboardTrackNamesData() {
    return L"Pasteboard Data Track Names";
}
constexpr const wchar_t* PasteboardKmlOverlayDataNamesData() {
    return L"Pasteboard Data KmlOverlayData Names";
}
constexpr const wchar_t* PasteboardJnxOverlayDataNamesData() {
    return L"Pasteboard Data JnxOverlayData Names";
}
// The text lacks the word Day that the function's name has, so a search for one does not find the
// other.
constexpr const wchar_t* PasteboardTripDayData() {
    return L"Pasteboard Trip Data";
}
constexpr const wchar_t* PasteboardLumetraMovieInfo() {
    return L"Pasteboard Lumetra MovieInfo";
}
constexpr const wchar_t* PasteboardLumetraMusicInfo() {
    return L"Pasteboard Lumetra MusicInfo";
}
constexpr const wchar_t* PasteboardLumetraGaugeItem() {
    return L"Pasteboard Lumetra Gauge Item";
}
constexpr const wchar_t* PasteboardLumetraGaugeItemValueDescriptorKey() {
    return L"Pasteboard Lumetra Gauge Item ValueDescriptor Key";
}
constexpr const wchar_t* PasteboardLumetraGaugeItemFilenameKey() {
    return L"Pasteboard Lumetra Gauge Item Filename Key";
}
constexpr const wchar_t* PasteboardLumetraGaugeItemHasGraph() {
    return L"Pasteboard Lumetra Gauge Item Has Graph";
}

}  // namespace win
