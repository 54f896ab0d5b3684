#pragma once

#include <memory>
#include <string>
#include <utility>

#include "support/fickle_file.h"
#include "support/map_writer/map_writer.h"
#include "support/route_request.h"

// For tests only.
namespace unt::testing {

// In the units of a recipe, of about 2.39 m.
constexpr scposn_type Place(int east, int north) {
    return {north * 256, static_cast<std::int32_t>(static_cast<std::uint32_t>(east) * 256)};
}

class CountingHost_t : public FolderHost_t {
public:
    explicit CountingHost_t(Files_t files) : FolderHost_t(files), mFiles(std::move(files)) {}

    File_t OpenMapFile(const std::string& name) override {
        struct Counted_t : FickleFile_t {
            using FickleFile_t::FickleFile_t;
            std::shared_ptr<int> token;
        };
        if (!mFiles.contains(name)) {
            return {};
        }
        auto file = std::make_unique<Counted_t>(mFiles.at(name), 512);
        file->token = mToken;
        return File_t(std::move(file));
    }

    long OpenFiles() const { return mToken.use_count() - 1; }

private:
    Files_t mFiles;
    std::shared_ptr<int> mToken = std::make_shared<int>();
};

// Tiles, and a request over them. A tile's name is its id, and one named 9 is the base map.
struct Land_t {
    explicit Land_t(const std::string& recipe) : host(map_writer::MakeFiles(recipe, &ids)) {}

    // The names of the route's nodes.
    std::string Nodes() const {
        std::string names;
        for (const MDB_rte_node_id_type& node : request.Nodes()) {
            names += NameIn(ids.at(std::to_string(node.map_id)).nodes, node.node_id);
        }
        return names;
    }

    static std::string NameIn(const std::map<std::string, std::uint32_t>& names, std::uint32_t id) {
        for (const auto& [name, its] : names) {
            if (its == id) {
                return name;
            }
        }
        return "?";
    }

    map_writer::Ids_t ids;
    CountingHost_t host;
    RoutableMaps_t maps{host, "9"};
    RouteRequest_t request{maps, 2 << 20};
};

}  // namespace unt::testing
