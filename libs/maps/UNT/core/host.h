#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>

#include "UNT/core/feature_ref.h"
#include "UNT/core/file.h"
#include "UNT/core/status.h"

namespace mdb {
class SqlFileSystem_t;
}

namespace unt {

struct MDB_mdr_work_area_type;
struct MDB_work_area_type;

// A narrow text and the code page that it is written in.
struct CodedText_t {
    std::string text;
    std::uint16_t code_page = 0;
};

// The place of a SID file in the list of its product.
using SidHandle_t = std::int32_t;

inline constexpr std::uint8_t gcLanguageEnglish = 4;

// All that the engine asks of the layer above. A work area keeps its host as the user handle, so
// the host must outlive it. Members may throw: the engine calls them only through the functions
// below, which answer Status_t::Failure then.
class HostIntf_t {
public:
    virtual ~HostIntf_t() = default;

    // A file of the map, by its exact name, wherever the product keeps it; empty if there is none.
    virtual File_t OpenMapFile(const std::string& name) = 0;
    // A plain file in the map's folder.
    virtual File_t OpenFolderFile(const std::string& name) = 0;
    // Whether the subfiles of each tile lie together in one .QMP file.
    virtual bool UsesContainers() = 0;

    // The number by which maps mark texts in the user's language.
    virtual std::uint8_t Language() = 0;
    // What to call a feature that has no name.
    virtual CodedText_t GenericLabel(std::uint16_t family, FeatureKind_t kind, std::uint16_t type,
                                     std::uint8_t subtype) = 0;
    // What stands in a text for a road shield (codes 1 to 6) or an exit sign (32).
    virtual std::wstring IconText(std::uint8_t code, bool firstForm) = 0;
    virtual std::string TitleCase(const CodedText_t& text) = 0;

    // The first sound SID file of the type at or after `first`.
    virtual std::optional<SidHandle_t> FindSidFile(std::uint16_t type, SidHandle_t first) = 0;
    // The file stays the host's, and the engine gives it back with CloseSidFile().
    virtual File_t OpenSidFile(SidHandle_t handle) = 0;
    virtual void CloseSidFile(const File_t& file) = 0;

    // The SQL files that are open for the calling thread; see side/sql/db_lookup.h.
    virtual mdb::SqlFileSystem_t& SqlFiles() = 0;

    // The open tile of a map that a search index names by its record; null if there is none, as
    // for a host that opens no index. It stays the host's, and open until it is released.
    virtual MDB_work_area_type* LoadIndexedMap(const MDB_mdr_work_area_type&, std::uint32_t) {
        return nullptr;
    }
    virtual void ReleaseIndexedMap(const MDB_mdr_work_area_type&) {}
    // Whether a search over many maps may go on without one that it could not read. Not when the
    // next would fail as well, because a medium has gone or something has run short.
    virtual bool PassesOver(const MDB_mdr_work_area_type&, std::uint32_t /*map*/) { return true; }
};

// Failure when there is no such file, or when `file` is not empty: it is never overwritten.
Status_t mdb_fopen(HostIntf_t& host, File_t& file, const std::string& name);
Status_t standard_fopen(HostIntf_t& host, File_t& file, const std::string& name);

Status_t mdb_is_qmp_file(HostIntf_t& host, bool& isContainer);

Status_t MDB_get_language(HostIntf_t& host, std::uint8_t& language);
Status_t mdb_typ_get_generic_lbl(HostIntf_t& host, std::uint16_t family, FeatureKind_t kind,
                                 std::uint16_t type, std::uint8_t subtype, CodedText_t& label);
Status_t mdb_get_icon_txt(HostIntf_t& host, std::uint8_t code, bool firstForm, std::wstring& text);

// Turns the zero-terminated text in `text` into title case. A result that does not fit is cut.
Status_t mdb_case_fltr(HostIntf_t& host, std::uint16_t codePage, std::span<char> text);

// Readies a handle for a walk over the SID files of one type. A step that answers NotFound leaves
// the handle as it was.
inline void MDB_sid_init_hndl(SidHandle_t& handle) {
    handle = 0;
}
Status_t MDB_sid_iterate_first(HostIntf_t& host, std::uint16_t type, SidHandle_t& handle);
Status_t MDB_sid_iterate_next(HostIntf_t& host, std::uint16_t type, SidHandle_t& handle);

Status_t mdb_sid_open(HostIntf_t& host, SidHandle_t handle, File_t& file);
// Gives the file back and empties `file`.
Status_t mdb_sid_close(HostIntf_t& host, File_t& file);

// Makes a map the index's current one, until MDB_mdr_rel_usr_data() lets go of it. Use both through
// WithMap().
Status_t MDB_mdr_load_usr_data(MDB_mdr_work_area_type& index, std::uint32_t map);
Status_t MDB_mdr_rel_usr_data(MDB_mdr_work_area_type& index);

// For searches over many maps: a failure that comes from one map, without which the search may go
// on, becomes NotFound. All else stays as it is.
Status_t PassingOverMaps(MDB_mdr_work_area_type& index, Status_t status);

}  // namespace unt
