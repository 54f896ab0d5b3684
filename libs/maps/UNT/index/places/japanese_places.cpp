// A record has the displayed label, the label to search by, and then for a parent its first child
// and the place of its sort keys, or for a housing area two coordinates.
#include "UNT/index/places/japanese_places.h"

#include <bit>

#include "UNT/core/work_area.h"
#include "UNT/index/record_reader.h"

namespace unt {
namespace {

// Bits of a table's flags. Each says that its records lack something.
enum Lacks_t : unsigned {
    DisplayLabel,
    SearchLabel,
    Children,
    // Shares bit 2 with Children, as a table has either children or coordinates. Bit 3 has two
    // uses as well: in a parent's table it is the lowest bit of the sort key size.
    FirstCoordinate = Children,
    SecondCoordinate
};

// Answers whether it is an alias, which shares the children of another record.
bool TakeNames(RecordReader_t& in, const Table_t& table, JapaneseNames_t& names) {
    const auto take = [&](Lacks_t lacks, std::uint32_t& label) {
        // Three bytes hold the label in their low 22 bits and the alias mark in bit 23. A stored
        // 0x800005 is label 5 of an alias.
        const std::uint32_t stored = in.TakeIf(!Bit(table.flags, lacks), 3);
        label = Bit(table.flags, lacks) ? gcNone : Bits(stored, 0, 22);
        return Bit(stored, 23);
    };
    // The display label comes first in the record, so it has to be taken first. Only its mark
    // counts; that of the search label is dropped.
    const bool isAlias = take(DisplayLabel, names.disp_lbl);
    take(SearchLabel, names.srch_lbl);
    return isAlias;
}

Status_t CheckNumber(const Table_t& table, std::uint32_t number) {
    // A table with bytes but no record size is damaged, which is a Failure and not a missing
    // record.
    if (table.sz != 0 && table.rec_sz == 0) {
        return Status_t::Failure;
    }
    return RecordRun_t::Of(table).Contains(number) ? Status_t::Ok : Status_t::NotFound;
}

class ParentTable_t {
public:
    ParentTable_t(const MDB_work_area_type& wa, const Table_t& parents, const Table_t& children,
                  const Table_t& sortKeys)
        : mFile(wa.lbl_file), mParents(parents), mChildren(children), mSortKeys(sortKeys) {}

    Status_t Get(std::uint32_t number, JapaneseParent_t& parent) const {
        parent = {};
        UNT_TRY(CheckNumber(mParents, number));
        // Without a single child record there is no run to give, so the parent counts as not
        // found.
        UNT_TRY(CheckNumber(mChildren, 1));
        // Read takes the first child without looking at the flags, so a table that lacks the field
        // has to be turned away before it.
        if (Bit(mParents.flags, DisplayLabel) || Bit(mParents.flags, Children)) {
            return Status_t::NotFound;
        }
        Stored_t stored, next;
        UNT_TRY(Read(number, stored));
        // An alias keeps its own names. Only its children and sort keys come from the record that
        // it stands for.
        static_cast<JapaneseNames_t&>(parent) = stored.names;
        if (stored.is_alias) {
            // The number moves along too, because the search for the next owner has to start
            // behind the record that owns the children.
            number = stored.first_child;
            UNT_TRY(Read(number, stored));
        }
        UNT_TRY(ReadNextOwner(number, next));
        if (SortKeySize() != 0) {
            parent.skey_ofs = stored.sort_keys;
            // The keys end where the next owner's begin: from 40 to 46 they take 6 bytes. If the
            // next value is smaller, max makes the length 0 where the unsigned subtraction would
            // wrap.
            parent.skey_len = std::max(next.sort_keys, stored.sort_keys) - stored.sort_keys;
        }
        // The end is exclusive. With first children 10 here and 15 at the next owner, the run is
        // 10 to 14.
        return CheckedRun(stored.first_child, next.first_child, mChildren.cnt, parent.children);
    }

private:
    struct Stored_t {
        JapaneseNames_t names = {};
        bool is_alias = false;
        std::uint32_t first_child = 0;  // of an alias: the record that it stands for
        std::uint32_t sort_keys = 0;
    };

    // Bits 3 to 5 of the flags give the size in bytes, 0 to 7, of the field that places the sort
    // keys. With 0 the parent keeps gcNone as its offset.
    unsigned SortKeySize() const { return Bits(mParents.flags, 3, 3); }

    Status_t Read(std::uint32_t number, Stored_t& stored) const {
        RecordReader_t in(mFile, mParents, number);
        stored.is_alias = TakeNames(in, mParents, stored.names);
        // The field holds a child's number or, in an alias, a parent's, so it is wide enough for
        // the larger of the two tables.
        stored.first_child = in.Take(BytesFor(std::max(mParents.cnt, mChildren.cnt)));
        stored.sort_keys = in.Take(SortKeySize());
        return in.Status();
    }

    // The next record that has children of its own, or else the ends of the tables.
    Status_t ReadNextOwner(std::uint32_t number, Stored_t& next) const {
        // Aliases are skipped because their field names another parent and says nothing of where a
        // run ends.
        while (number < mParents.cnt) {
            UNT_TRY(Read(++number, next));
            if (!next.is_alias) {
                return Status_t::Ok;
            }
        }
        // Records count from 1, so the end behind the last child is the count plus one. The sort
        // keys end at the size of their table in bytes.
        next = {.first_child = mChildren.cnt + 1, .sort_keys = mSortKeys.sz};
        return Status_t::Ok;
    }

    const File_t& mFile;
    const Table_t &mParents, &mChildren, &mSortKeys;
};

}  // namespace

Status_t MDB_get_prefecture_rec(const MDB_work_area_type& wa, std::uint32_t number,
                                MDB_unpacked_prefecture_type& prefecture) {
    return ParentTable_t(wa, wa.prefecture, wa.pref_city, wa.pref_city_skey)
        .Get(number, prefecture);
}

Status_t MDB_get_prefecture_city_rec(const MDB_work_area_type& wa, std::uint32_t number,
                                     MDB_unpacked_prefecture_city_type& city) {
    // The city table, which holds the children in the function above, is the parents' table here.
    return ParentTable_t(wa, wa.pref_city, wa.housing_area, wa.housing_area_skey).Get(number, city);
}

Status_t MDB_get_housing_area_rec(const MDB_work_area_type& wa, std::uint32_t number,
                                  MDB_unpacked_housing_area_type& area) {
    const Table_t& table = wa.housing_area;
    area = {};
    UNT_TRY(CheckNumber(table, number));
    RecordReader_t in(wa.lbl_file, table, number);
    MDB_unpacked_housing_area_type read;
    TakeNames(in, table, read);
    // The shift brings the sign of the 24 bits to the top of the 32, so 0xFFFFFF becomes -256. A
    // stored 0x800000 comes out equal to gcNoCoordinate.
    read.coord_a = Bit(table.flags, FirstCoordinate) ? gcNoCoordinate : in.Take(3) << 8;
    read.coord_b = Bit(table.flags, SecondCoordinate) ? gcNoCoordinate : in.Take(3) << 8;
    return in.Deliver(read, area);
}

Status_t GetJapaneseNames(const MDB_work_area_type& wa, const Table_t& table, std::uint32_t number,
                          JapaneseNames_t& names) {
    // Names stand at the start of a record in all three tables, so nothing behind them matters
    // here. An alias gives its own names, and a table without children will do.
    UNT_TRY(CheckNumber(table, number));
    RecordReader_t in(wa.lbl_file, table, number);
    TakeNames(in, table, names);
    return in.Status();
}

// A sort key counts from the parent's first child, in as many bits as the last one needs.
Status_t GetChildByRank(const MDB_work_area_type& wa, const Table_t& sortKeys,
                        const JapaneseParent_t& parent, std::uint32_t rank, std::uint32_t& child) {
    // This also keeps out a count of 0, for which the subtraction below would wrap.
    if (rank >= parent.children.count) {
        return Status_t::NotFound;
    }
    // Five children have keys 0 to 4, which need 3 bits. A single child would need none, but its
    // key still takes one bit.
    const unsigned width = std::max<unsigned>(std::bit_width(parent.children.count - 1), 1);
    // The offset is in bytes and the keys are packed in bits: offset 10, rank 2 and width 3 give
    // bit 86. The sum is in 64 bits because eight times a 32-bit offset can overflow.
    const std::uint64_t firstBit = std::uint64_t{8} * parent.skey_ofs + std::uint64_t{rank} * width;
    RecordReader_t in(wa.lbl_file, sortKeys.ofs, firstBit, width);
    child = parent.children.first + in.TakeBits(width);
    // The key has to lie within the table and lead to a child of this parent. With five children a
    // key of 7 fits the 3 bits but is a Failure.
    const bool isSound =
        firstBit + width <= std::uint64_t{8} * sortKeys.sz && parent.children.Contains(child);
    return isSound ? in.Status() : Status_t::Failure;
}

Status_t MDB_get_pref_city_id_by_skey(const MDB_work_area_type& wa,
                                      const MDB_unpacked_prefecture_type& prefecture,
                                      std::uint32_t rank, std::uint32_t& city) {
    // The offset in a parent counts within the key table that it was read with, so a prefecture
    // goes with pref_city_skey and a city with housing_area_skey.
    return GetChildByRank(wa, wa.pref_city_skey, prefecture, rank, city);
}

Status_t MDB_get_housing_area_id_by_skey(const MDB_work_area_type& wa,
                                         const MDB_unpacked_prefecture_city_type& city,
                                         std::uint32_t rank, std::uint32_t& area) {
    return GetChildByRank(wa, wa.housing_area_skey, city, rank, area);
}

}  // namespace unt
