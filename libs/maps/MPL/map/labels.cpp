// The texts of a map, and their cache.

#include <array>
#include <sstream>

#include "GLO/hex_dump.h"
#include "MPL/exception.h"
#include "MPL/impl/reason.h"
#include "MPL/map/map.h"
#include "MPL/text/title_case.h"
#include "UNT/core/text/encoding.h"
#include "UNT/tile/names/feature_names.h"
#include "UNT/tile/opening/headers.h"

namespace mpl {
namespace {

using impl::Reason;
using unt::Status_t;
namespace lbl_option = unt::lbl_option;

// What a text follows from beside its label and the options. A type may add a sign or keep a mark,
// and a feature may have other names in place of the label.
using Origin_t = std::array<std::uint32_t, 3>;

// Kind, type and subtype share one number without overlap, because the type has 16 bits and the
// subtype 8. A point (kind 4) of type 0x64 and subtype 1 gives 0x04006401. The two positions tell
// apart features that have the same label but different other names.
Origin_t OriginOf(unsigned kind, std::uint16_t type, std::uint8_t subtype,
                  const unt::MDB_lcl_field_type& fields) {
    return {kind << 24 | type << 8 | subtype, fields.alias_pos, fields.name_info_pos};
}

// For each kind of record that has a label: its number in error reports, where it keeps the id of
// the label, and what an error says about it.
template <typename Record>
struct Labelled_t;

template <>
struct Labelled_t<unt::mdb_ual_type_tag> {
    static constexpr unsigned cKind = 0;
    static std::uint32_t Id(const unt::mdb_ual_type_tag& area) { return area.label_ref; }
    static Origin_t Origin(const unt::mdb_ual_type_tag& area) {
        return OriginOf(cKind, area.type, area.subtype, area.local_fields);
    }
    static std::wstring Context(const unt::mdb_ual_type_tag& area) {
        return Reason("Error while finding area label\nArea id: ", area.feature_ref,
                      "\nArea lbl id: ", area.label_ref, "\n");
    }
};

template <>
struct Labelled_t<unt::MDB_uline_type> {
    static constexpr unsigned cKind = 2;
    static std::uint32_t Id(const unt::MDB_uline_type& line) { return line.shape.label_ref; }
    static Origin_t Origin(const unt::MDB_uline_type& line) {
        return OriginOf(cKind, line.shape.type, line.shape.subtype, line.shape.local_fields);
    }
    static std::wstring Context(const unt::MDB_uline_type& line) {
        return Reason("mpl::Map_t::GetLabelAndId\nLine feature link id: ", line.net_ofs, "\n");
    }
};

template <>
struct Labelled_t<unt::MDB_nrst_line_type> {
    static constexpr unsigned cKind = 3;
    static std::uint32_t Id(const unt::MDB_nrst_line_type& line) { return line.label_ref; }
    static Origin_t Origin(const unt::MDB_nrst_line_type& line) {
        // This record brings no local fields to the key, so empty ones stand in. Its own kind
        // keeps its texts apart from those of a full line with the same label id.
        return OriginOf(cKind, line.line_type, line.line_subtype, {});
    }
    static std::wstring Context(const unt::MDB_nrst_line_type& line) {
        return Reason("Error while finding line label\nLine id: ", line.feature_ref,
                      "\nLink id: ", line.net_ofs, "\n");
    }
};

template <>
struct Labelled_t<unt::MDB_upnt_type> {
    static constexpr unsigned cKind = 4;
    static std::uint32_t Id(const unt::MDB_upnt_type& point) { return point.label_ref; }
    static Origin_t Origin(const unt::MDB_upnt_type& point) {
        return OriginOf(cKind, point.type, point.subtype, point.local_fields);
    }
    static std::wstring Context(const unt::MDB_upnt_type& point) {
        return Reason("mpl::Map_t::GetLabelAndId\nPoint id: ", point.feature_ref,
                      "\nPoint lbl id: ", point.label_ref, "\n");
    }
};

template <>
struct Labelled_t<std::uint32_t> {
    static constexpr unsigned cKind = 5;
    static std::uint32_t Id(std::uint32_t id) { return id; }
    static Origin_t Origin(std::uint32_t /*id*/) { return OriginOf(cKind, 0, 0, {}); }
    static std::wstring Context(std::uint32_t id) {
        return Reason("Error while finding label ", id, "\n");
    }
};

// With an empty `text` the engine only fills in the record's label id.
template <typename Record>
void AskEngine(const Map_t& map, Record& record, std::span<char> text, std::uint32_t options) {
    const Status_t status = unt::MDB_get_lbl_id_ex(map.WorkArea(), record, text, options);
    if (status == Status_t::Ok) {
        return;
    }
    std::wostringstream dump;
    glo::HexValueDump({reinterpret_cast<const unsigned char*>(&record), sizeof record}, dump, true);
    throw MdbException_t(__FILE__, __LINE__, status,
                         Reason("Product id: ", map.ProductId(), "\nMap id: ", map.Id(),
                                "\nImage: ", map.Database().Path(), "\nRecord type: ",
                                Labelled_t<Record>::cKind, "\nRecord:\n", dump.str()));
}

// Title case is made here, on the wide text, so that it works in every code page.
template <typename Record>
std::wstring ReadLabel(const Map_t& map, Record& record, std::uint32_t options) {
    constexpr std::size_t cLongestLabel = 150;
    // Room for 150 characters and a terminator, each as wide as a wchar_t: where that has two
    // bytes, as on Windows, 151 * 2 = 302 bytes.
    std::array<char, (cLongestLabel + 1) * sizeof(wchar_t)> buffer{};
    // The flag is taken only from what the engine gets. The caller's options keep it, so the cache
    // key still separates the two forms.
    AskEngine(map, record, buffer, options & ~lbl_option::gcTitleCase);
    std::wstring text = unt::SystemTextIn(buffer);
    if ((options & lbl_option::gcTitleCase) != 0) {
        TitleCase(text);
    }
    return text;
}

}  // namespace

// Finds the id first, then the text. The record is changeable because the engine may write the id
// into it, which is why callers with a const feature pass a copy. The body stands here and not in
// the header, so a call from another source file would not link without an explicit instantiation.
template <typename Record>
std::wstring Map_t::CachedLabel(Record& record, std::uint32_t options) const {
    using Labelled = Labelled_t<Record>;
    try {
        // A bare id of gcNone has no record behind it in which to look for another, so it goes on
        // to ReadLabel as it is.
        if (Labelled::Id(record) == unt::gcNone && !std::is_integral_v<Record>) {
            AskEngine(*this, record, {}, options);
        }
        // A generic label follows from the type, and a direction from the line.
        const std::uint32_t id = Labelled::Id(record);
        // The key holds nothing of a line's course. Were the suffix cached, two lines with the
        // same label and type but opposite directions would get one text.
        if (id == 0 || id == unt::gcNone || (options & lbl_option::gcDirectionSuffix) != 0) {
            return ReadLabel(*this, record, options);
        }
        const CacheKey_t key(id, options, Labelled::Origin(record));
        auto cached = mLabels.find(key);
        if (cached == mLabels.end()) {
            // ReadLabel runs before the entry is made, so when it throws nothing is left behind
            // and the next call asks the engine again. An empty text is kept like any other.
            cached = mLabels.emplace(key, ReadLabel(*this, record, options)).first;
        }
        return cached->second;
    } catch (MdbException_t& error) {
        // The context is built after the failure, so it has the label id if the first step found
        // it. The bare throw passes on the same exception object, with the added text.
        error.AppendToWhat(Labelled::Context(record));
        throw;
    }
}

std::wstring Map_t::GetLabel(std::uint32_t labelId, std::uint32_t options) const {
    return CachedLabel(labelId, options);
}

std::wstring Map_t::GetLabelAbbrOrText(std::uint32_t labelId) const {
    // Each form is cached under its own options, an empty abbreviation too, so for an ordinary id
    // later calls need no new read even when the label has no abbreviation.
    const std::wstring abbreviation = GetLabel(labelId, lbl_option::gcOnlySecondPart);
    return abbreviation.empty() ? GetLabel(labelId, lbl_option::gcTitleCase) : abbreviation;
}

// The TRE header leads to a table whose records begin with a label id of three bytes.
std::vector<std::wstring> Map_t::Copyrights() const {
    constexpr std::size_t cTableAt = 49, cShortestHeader = 63, cIdSize = 3;
    const unt::MDB_work_area_type& wa = WorkArea();
    unt::Header_t header;
    // A header that does not reach byte 63 is treated like one that can't be read: the result is
    // empty. A label that can't be read is different: GetLabel() throws, and the exception leaves
    // this method.
    if (ReadTreHeader(wa, header) != Status_t::Ok || !header.Reaches(cShortestHeader)) {
        return {};
    }
    const unt::Table_t table = header.Table(cTableAt);
    std::vector<std::wstring> lines;
    std::uint32_t id = 0;
    for (std::uint32_t i = 0; i < table.cnt && mdb_fread_number(wa.tre_file, table.RecordPos(i), id,
                                                                cIdSize) == Status_t::Ok;
         ++i) {
        if (const std::wstring text = GetLabel(id, 0); !text.empty()) {
            lines.push_back(text.starts_with(L'©') ? text : L"© " + text);
        }
    }
    return lines;
}

std::wstring Map_t::GetLabel(unt::mdb_ual_type_tag& area, std::uint32_t options) const {
    return CachedLabel(area, options);
}

std::wstring Map_t::GetLabel(const unt::mdb_ual_type_tag& area, std::uint32_t options) const {
    // The engine may write only into the copy. An id found there is lost with it, so the next call
    // for this area looks for it again.
    unt::mdb_ual_type_tag copy = area;
    return CachedLabel(copy, options);
}

Map_t::LabelAndId_t Map_t::GetLabelAndId(unt::MDB_uline_type& line, std::uint32_t options) const {
    std::wstring text = CachedLabel(line, options);
    // The id is read only after CachedLabel() has run, since it may still have been gcNone before.
    return {std::move(text), line.shape.label_ref};
}

Map_t::LabelAndId_t Map_t::GetLabelAndId(const unt::MDB_uline_type& line,
                                         std::uint32_t options) const {
    // The copy is not const, so the call below picks the overload above. With the const line
    // itself, the method would call itself without end.
    unt::MDB_uline_type copy = line;
    return GetLabelAndId(copy, options);
}

std::wstring Map_t::GetLabel(const unt::MDB_nrst_line_type& line, std::uint32_t options) const {
    unt::MDB_nrst_line_type copy = line;
    return CachedLabel(copy, options);
}

std::wstring Map_t::GetLabel(const unt::MDB_upnt_type& point, std::uint32_t options) const {
    return GetLabelAndId(point, options).first;
}

Map_t::LabelAndId_t Map_t::GetLabelAndId(const unt::MDB_upnt_type& point,
                                         std::uint32_t options) const {
    unt::MDB_upnt_type copy = point;
    std::wstring text = CachedLabel(copy, options);
    return {std::move(text), copy.label_ref};
}

}  // namespace mpl
