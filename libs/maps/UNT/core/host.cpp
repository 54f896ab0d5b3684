/*
 * Stands between the engine and its host: each call to the host runs inside Guarded(), which turns
 * a standard exception into a status. Opening and searching add their own rules for handles and
 * for answers that are empty. The last three functions look after the current map of a search
 * index, which is loaded, used and released in turn, and decide whether a search may go on after a
 * map has failed.
 */
#include "UNT/core/host.h"

#include <algorithm>
#include <exception>
#include <limits>
#include <utility>

#include "UNT/index/file/work_area.h"

namespace unt {
namespace {

// Where the call assigns the host's answer, a throw from the host comes before the assignment, so
// the caller's variable keeps its value. Exceptions that don't derive from std::exception pass
// through.
template <typename Call>
Status_t Guarded(Call call) {
    try {
        call();
        return Status_t::Ok;
    } catch (const std::exception&) {
        return Status_t::Failure;
    }
}

template <typename Open>
Status_t OpenInto(File_t& file, Open open) {
    // Tested before the host is asked, so a handle in use costs no second open file.
    if (file) {
        return Status_t::Failure;
    }
    UNT_TRY(Guarded([&] { file = open(); }));
    return file ? Status_t::Ok : Status_t::Failure;
}

// `first` is a copy, so callers may pass the same variable as `handle`, which is written when a
// file is found and not otherwise.
Status_t FindSidFile(HostIntf_t& host, std::uint16_t type, SidHandle_t first, SidHandle_t& handle) {
    std::optional<SidHandle_t> found;
    UNT_TRY(Guarded([&] { found = host.FindSidFile(type, first); }));
    if (!found) {
        return Status_t::NotFound;
    }
    handle = *found;
    return Status_t::Ok;
}

}  // namespace

Status_t mdb_fopen(HostIntf_t& host, File_t& file, const std::string& name) {
    return OpenInto(file, [&] { return host.OpenMapFile(name); });
}

Status_t standard_fopen(HostIntf_t& host, File_t& file, const std::string& name) {
    return OpenInto(file, [&] { return host.OpenFolderFile(name); });
}

Status_t mdb_is_qmp_file(HostIntf_t& host, bool& isContainer) {
    return Guarded([&] { isContainer = host.UsesContainers(); });
}

Status_t MDB_get_language(HostIntf_t& host, std::uint8_t& language) {
    return Guarded([&] { language = host.Language(); });
}

Status_t mdb_typ_get_generic_lbl(HostIntf_t& host, std::uint16_t family, FeatureKind_t kind,
                                 std::uint16_t type, std::uint8_t subtype, CodedText_t& label) {
    return Guarded([&] { label = host.GenericLabel(family, kind, type, subtype); });
}

Status_t mdb_get_icon_txt(HostIntf_t& host, std::uint8_t code, bool firstForm, std::wstring& text) {
    return Guarded([&] { text = host.IconText(code, firstForm); });
}

Status_t mdb_case_fltr(HostIntf_t& host, std::uint16_t codePage, std::span<char> text) {
    // Without room for the final zero, size() - 1 below would wrap round to a huge number.
    if (text.empty()) {
        return Status_t::Ok;
    }
    return Guarded([&] {
        const std::string stored(text.begin(), std::ranges::find(text, '\0'));
        const std::string changed = host.TitleCase({stored, codePage});
        // copy() returns how many characters it wrote, which is where the zero goes: in a span of
        // 4, "Main" becomes "Mai" and a zero.
        text[changed.copy(text.data(), text.size() - 1)] = '\0';
    });
}

Status_t MDB_sid_iterate_first(HostIntf_t& host, std::uint16_t type, SidHandle_t& handle) {
    return FindSidFile(host, type, handle, handle);
}

Status_t MDB_sid_iterate_next(HostIntf_t& host, std::uint16_t type, SidHandle_t& handle) {
    // Adding 1 to the highest handle would overflow a signed number, which is undefined.
    if (handle == std::numeric_limits<SidHandle_t>::max()) {
        return Status_t::NotFound;
    }
    return FindSidFile(host, type, handle + 1, handle);
}

Status_t mdb_sid_open(HostIntf_t& host, SidHandle_t handle, File_t& file) {
    return OpenInto(file, [&] { return host.OpenSidFile(handle); });
}

Status_t mdb_sid_close(HostIntf_t& host, File_t& file) {
    // The caller's handle is emptied first, so it is empty even if the host throws; `borrowed`
    // keeps the file for the call.
    const File_t borrowed = std::exchange(file, {});
    return Guarded([&] { host.CloseSidFile(borrowed); });
}

Status_t MDB_mdr_load_usr_data(MDB_mdr_work_area_type& index, std::uint32_t map) {
    if (!index.usr_hndl) {
        return Status_t::Failure;
    }
    UNT_TRY(Guarded([&] { index.usr_map_wa = index.usr_hndl->LoadIndexedMap(index, map); }));
    return index.usr_map_wa ? Status_t::Ok : Status_t::Failure;
}

Status_t MDB_mdr_rel_usr_data(MDB_mdr_work_area_type& index) {
    // Clearing the pointer before the call makes a second release do nothing, even when the first
    // one failed.
    if (!std::exchange(index.usr_map_wa, nullptr)) {
        return Status_t::Ok;
    }
    return Guarded([&] { index.usr_hndl->ReleaseIndexedMap(index); });
}

Status_t PassingOverMaps(MDB_mdr_work_area_type& index, Status_t status) {
    // Taken and reset at once, so that a later failure isn't blamed on this map; 0 stands for no
    // map.
    const std::uint32_t map = std::exchange(index.failed_map, 0);
    bool isPassedOver = false;
    if (map != 0 && (status == Status_t::Failure || status == Status_t::Full)) {
        // With map 7 and Full, a yes from the host gives NotFound and a no leaves Full. If the
        // host throws, the answer is Failure.
        UNT_TRY(Guarded([&] { isPassedOver = index.usr_hndl->PassesOver(index, map); }));
    }
    return isPassedOver ? Status_t::NotFound : status;
}

}  // namespace unt
