#pragma once

#include <cstddef>
#include <memory>
#include <span>
#include <string>
#include <vector>

#include "RTE/calculation/calculation.h"
#include "support/folder_host.h"

// Route calculations over the tiles of a folder. Link with `route_request`.
//
//     FolderHost_t host(map_writer::MakeFiles(recipe));
//     const RoutableMaps_t maps(host);
//     RouteRequest_t request(maps);
//     MakeExact(request.config);
//     ASSERT_EQ(unt::RouteCode_t::Ok, request.Calculate(from, to));

// The list of the tiles that can be opened. It keeps none of them open.
struct RoutableMaps_t {
    explicit RoutableMaps_t(FolderHost_t& host, const std::string& baseMap = {});

    std::vector<unt::MDB_rte_map_info_type> maps;
};

// A request as the application makes it, with a car's configuration. It offers every map, and its
// progress callback never cancels.
struct RouteRequest_t : unt::MDB_rte_srch_wa_type {
    static constexpr std::size_t cUsualSize = 16 << 20;

    explicit RouteRequest_t(const RoutableMaps_t& routable, std::size_t size = cUsualSize);
    RouteRequest_t(const RouteRequest_t&) = delete;
    RouteRequest_t& operator=(const RouteRequest_t&) = delete;

    void SetBufferSize(std::size_t size);
    unt::RouteCode_t Calculate(const scposn_type& from, const scposn_type& to);
    std::span<const unt::MDB_rte_node_id_type> Nodes() const;  // none without a route

    const RoutableMaps_t& routable;
    unt::MDB_rte_cfg_type config;
    std::size_t next_map = 0;  // of the enumeration

private:
    std::unique_ptr<std::byte[]> mMemory;
};

// Offers the folder's .JCV files to a request.
class ViewFiles_t {
public:
    explicit ViewFiles_t(FolderHost_t& host) : mHost(host), mNames(host.NamesEndingIn(".JCV")) {}

    unt::JunctionViewFiles_t Hook() { return {Open, this}; }

private:
    static unt::Status_t Open(bool first, unt::MDB_jcv_wa_type& wa, void* user);

    FolderHost_t& mHost;
    std::vector<std::string> mNames;
    std::size_t mNext = 0;
};

// Lets only the links' lengths and speeds cost.
void MakePlain(unt::MDB_rte_cfg_type& cfg);
// Lets only the links' lengths and speeds cost, and trades nothing for time, so that the cheapest
// route is found.
void MakeExact(unt::MDB_rte_cfg_type& cfg);
