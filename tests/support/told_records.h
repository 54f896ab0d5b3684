#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "UDB/database/database.h"

// What a database tells the user, as plain texts. Merges are judged by it.

struct ToldRecord_t {
    // Empty for what it doesn't tell, and for values that also stand for an unknown one.
    std::string operator[](const std::string& field) const;

    std::string identity;  // its place, line or picture, which stay the same under whatever name
    std::string name;
    long changed = 0;  // 0 when a newer record of the place is another record
    std::map<std::string, std::string> fields = {};
};
using ToldRecords_t = std::vector<ToldRecord_t>;

// Places lie in a grid, whose cells are far wider than what any format rounds.
constexpr double gcCellsPerDegree = 2000;

ToldRecords_t RoutesIn(const udb::Database_t& database);
ToldRecords_t RecordsIn(const udb::Database_t& database);
// A line for each record, with its name and time stamp.
std::set<std::string> LinesOf(const udb::Database_t& database);

// What a merge of theirs into ours has lost, or nothing. Of two states of a place the newer one
// wins in all that it tells. Texts that a device has cut or put into capitals tell nothing new. Of
// two ways between the same places that have one name, ours stays.
std::string FirstLoss(const ToldRecords_t& ours, const ToldRecords_t& theirs,
                      const ToldRecords_t& merged);

std::string ContentOf(const std::wstring& path);
