// The postal codes that a map's finder locates. Those of one finder record share a block record.
#include "MIC/MDR/version2/steps.h"
#include "UNT/index/record_reader.h"

namespace mdr {
namespace {

struct Block_t {
    std::uint32_t map = 0;
    std::uint32_t finder = 0;  // a record of the map
    // The number of an entry in Regions_t, from 1; 0 where the region has no entry.
    std::uint32_t region = 0;
};

struct Finder_t {
    std::uint32_t block = 0;  // from 0
    std::uint32_t sub_entry = 0;
    std::uint32_t mark = 0;
};

constexpr std::uint32_t cHasLabel = 0x1;
constexpr std::uint32_t cHasMark = 0x2;

// None without regions.
unsigned RegionBits(std::size_t count) {
    // Leaves room for 0 as well as for the numbers up to count: 4 regions need 3 bits, where the
    // numbers 0 to 3 would fit in 2.
    return static_cast<unsigned>(std::bit_width(count));
}

// Answers which block records stay.
KeptRecords_t pack_pcode_fndr_blk_tbl(Trim_t& trim, const Regions_t& regions) {
    const Source_t& source = trim.source;
    const unt::Table_t& blocks = source.pcode_fndr_blks;
    // The flags keep the width less one in their low five bits, so 15 there means 16 bits.
    const unsigned finderBits = unt::Bits(blocks.flags, 0, 5) + 1;
    const auto listed =
        FindersLieInCountries(source) ? unt::PlaceKind_t::Country : unt::PlaceKind_t::State;
    const unsigned regionBits = RegionBits(SpellingTable(source, listed).cnt);
    // The source's blocks may name countries while the new index lists states, or the other way
    // round. Their numbers then mean nothing among the new entries, so the region gets no bits.
    const bool hasRegions = listed == regions.kind;
    const RecordForm_t<Block_t> form({
        {unt::RecordNumberBits(trim.maps.size()), &Block_t::map},
        {finderBits, &Block_t::finder},
        {hasRegions ? RegionBits(regions.entries.size()) : 0, &Block_t::region},
    });
    KeptRecords_t kept = NoRecordsOf(source, blocks, true);
    TableWriter_t table(trim.out);
    for (std::uint32_t number = 1; number <= blocks.cnt; ++number) {
        auto in = unt::RecordReader_t::Packed(source.mdr_file, blocks, number);
        const std::uint32_t map =
            trim.maps.Find(in.TakeBits(unt::RecordNumberBits(source.maps.cnt)));
        const std::uint32_t finder = in.TakeBits(finderBits);
        // Read with the source's width even if it is not written.
        const std::uint32_t region = in.TakeBits(regionBits);
        Check(in.Status());
        if (map != 0) {
            kept.Add(number);
            form.Write({map, finder, hasRegions ? regions.EntryOf(region) : 0}, table);
        }
    }
    kept.Count();
    // The finder number keeps its width, so the source's flags still describe the new records.
    trim.index.pcode_fndr_blks = table.FinishPacked(form.Bits(), blocks.flags);
    return kept;
}

// Answers which records stay.
KeptRecords_t pack_pcode_fndr_tbl(Trim_t& trim, const KeptRecords_t& blocks) {
    const Source_t& source = trim.source;
    const unt::Table_t& finders = source.pcode_fndrs;
    // Without blocks there is nothing that a finder could point to. The empty answer also makes
    // the caller skip the lists of the regions.
    if (blocks.empty()) {
        return {};
    }
    const bool hasMark = HasFlag(finders, cHasMark);
    const RecordForm_t<Finder_t> form({
        {unt::mdb_mdr_get_offset_bit_sz(blocks.size()), &Finder_t::block},
        {8, &Finder_t::sub_entry},
        {hasMark ? 1u : 0, &Finder_t::mark, cHasMark},
    });
    KeptRecords_t kept = trim.maps.fetch_rnums(source, RecordKind_t::PostalFinders);
    TableWriter_t table(trim.out);
    kept.ForEach([&](std::uint32_t number) {
        auto in = unt::RecordReader_t::Packed(source.mdr_file, finders, number);
        // Stored from 0, while records count from 1. If blocks 2 and 5 stay, a stored 4 means
        // record 5, which is now the second and is written as 1.
        const std::uint32_t block =
            in.TakeBits(unt::mdb_mdr_get_offset_bit_sz(source.pcode_fndr_blks.cnt)) + 1;
        Finder_t finder{.sub_entry = in.Take(1)};
        // Read just to get past it to the mark; the new record has no field for a label.
        in.TakeIf(HasFlag(finders, cHasLabel), source.lbl_ofs_sz);
        finder.mark = in.TakeBits(hasMark ? 1 : 0);
        Check(in.Status());
        Check(blocks.contains(block), L"a postal code belongs to another map than is listed");
        finder.block = blocks.find_old_rnum_idx(block) - 1;
        form.Write(finder, table);
    });
    trim.index.pcode_fndrs = table.FinishPacked(form.Bits(), form.Flags());
    return kept;
}

// Answers which entries of the source's list stay.
KeptRecords_t PackFinderList(Trim_t& trim, const unt::Table_t& list, const KeptRecords_t& finders,
                             unt::Table_t& packed) {
    // Fits the new finder numbers, so it may be narrower than in the source.
    const unsigned width = unt::RecordNumberBits(finders.size());
    KeptRecords_t kept = NoRecordsOf(trim.source, list, true);
    TableWriter_t table(trim.out);
    for (std::uint32_t number = 1; number <= list.cnt; ++number) {
        auto in = unt::RecordReader_t::Packed(trim.source.mdr_file, list, number);
        // The record size of this list counts bits, and the whole record is one finder number.
        const std::uint32_t finder = finders.find_old_rnum_idx(in.TakeBits(list.rec_sz));
        Check(in.Status());
        // Entries of dropped finders vanish and later ones move up. `kept` remembers which stayed,
        // so that runs in the old list can be turned into runs in the new one.
        if (finder != 0) {
            kept.Add(number);
            table.Put(finder, width);
        }
    }
    kept.Count();
    packed = table.FinishPacked(width, 0);
    return kept;
}

// Those of each region, which its spelling leads into.
void PackFindersOfRegions(Trim_t& trim, Regions_t& regions, const KeptRecords_t& finders) {
    // The entries then keep the first_finder they had.
    if (finders.empty()) {
        return;
    }
    // A pointer to member picks the same table in the source and in the new index, so the two
    // can't get mixed up.
    const auto table =
        regions.AreStates() ? &unt::IndexTables_t::state_fndrs : &unt::IndexTables_t::cntry_fndrs;
    const unt::Table_t& list = trim.source.*table;
    const KeptRecords_t kept = PackFinderList(trim, list, finders, trim.index.*table);
    for (v2_sc_spell_type& entry : regions.entries) {
        unt::RecordRun_t run;
        // The search runs in the source, so it needs the spelling's old number and the old list. A
        // region without finders comes back as NotFound, which Checked turns into an empty run.
        const unt::Status_t status =
            FindSpellingSlice(trim.source, {entry.source, regions.kind},
                              &unt::Spelling_t::pcode_fndr_rnum, list, run);
        run = KeptRun(kept, Checked(status, run));
        entry.first_finder = run.IsEmpty() ? 0 : run.first;
    }
}

}  // namespace

// The order matters: finders are renumbered by the blocks that stayed, and the lists of the
// regions by the finders that stayed. The regions must already have their entries, since blocks
// refer to them and the last step fills in their first_finder.
void pack_v2_finders(Trim_t& trim, Regions_t& regions) {
    const KeptRecords_t blocks = pack_pcode_fndr_blk_tbl(trim, regions);
    PackFindersOfRegions(trim, regions, pack_pcode_fndr_tbl(trim, blocks));
}

}  // namespace mdr
