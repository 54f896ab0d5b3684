// Geocache data on its way to another thread.
#include "UDB/geocaches/geocache_data.h"
#include "UDB/impl/stack_form.h"

namespace udb {

// The stack gives back last what was put on first, so each Pop() here takes the fields in the
// reverse of its Push(). A person pushed as id "1" and name "Bo" has "Bo" on top, and Pop() must
// take that first. Add or move a field in both methods together.
void GeocacheData_t::Person_t::Push(thr::Stack_t& stack) const {
    stack << id << name;
}

void GeocacheData_t::Person_t::Pop(thr::Stack_t& stack) {
    stack >> name >> id;
}

void GeocacheData_t::Text_t::Push(thr::Stack_t& stack) const {
    stack << text << encoded;
}

void GeocacheData_t::Text_t::Pop(thr::Stack_t& stack) {
    stack >> encoded >> text;
}

void GeocacheData_t::Description_t::Push(thr::Stack_t& stack) const {
    stack << text << isHtml;
}

void GeocacheData_t::Description_t::Pop(thr::Stack_t& stack) {
    stack >> isHtml >> text;
}

void GeocacheData_t::TravelBug_t::Push(thr::Stack_t& stack) const {
    stack << name << id << referenceCode;
}

void GeocacheData_t::TravelBug_t::Pop(thr::Stack_t& stack) {
    stack >> referenceCode >> id >> name;
}

void GeocacheData_t::Log_t::Push(thr::Stack_t& stack) const {
    stack << date << type << finders << texts << positions << id;
}

void GeocacheData_t::Log_t::Pop(thr::Stack_t& stack) {
    // Starts with id, the last field pushed, and ends with date, the first.
    stack >> id >> positions >> texts >> finders >> type >> date;
}

void GeocacheData_t::Push(thr::Stack_t& stack) const {
    stack << name << placedBy << owners << type << container;
    stack << difficulty << terrain << awesomeness << sizeRating;
    stack << country << state << shortDescriptions << longDescriptions << hints;
    stack << mLogs << mTravelBugs << tags;
    // mLogsFile travels with mLogs and mTravelBugs, so that a cache whose logs have not been read
    // yet can still supply them after Pop().
    stack << cacheId << available << archived << isStashfield << mLogsFile;
}

void GeocacheData_t::Pop(thr::Stack_t& stack) {
    // Mirrors Push() line by line, from its last statement up to its first.
    stack >> mLogsFile >> isStashfield >> archived >> available >> cacheId;
    stack >> tags >> mTravelBugs >> mLogs;
    stack >> hints >> longDescriptions >> shortDescriptions >> state >> country;
    stack >> sizeRating >> awesomeness >> terrain >> difficulty;
    stack >> container >> type >> owners >> placedBy >> name;
}

}  // namespace udb
