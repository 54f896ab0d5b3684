#pragma once

#include <string>
#include <vector>

#include "UNT/road/config/config.h"

// The members of a route's configuration that hold numbers, by name. An unknown one is a wrong
// argument.
namespace probe {

scposn_type PlaceOf(const std::string& word);

// `car`, `walk`, `walk:A:B`, `within:METRES` or `activity:TYPE:SUBTYPE`.
unt::MDB_rte_cfg_type ConfigOfKind(const std::string& word);

std::vector<std::string> RouteSettingNames();
std::vector<std::string> RouteSettingWords(const unt::MDB_rte_cfg_type& cfg,
                                           const std::string& name);

// `MEMBER=NUMBER`, or `MEMBER.N=NUMBER` for an array's element.
void ApplyRouteSetting(const std::string& word, unt::MDB_rte_cfg_type& cfg);

}  // namespace probe
