/*
 * Cuts the tables of phone numbers down to the kept maps and copies the area codes whole. For each
 * of two parts, PackNumbers() copies the numbers whose map stays, with the map renumbered in a
 * field just wide enough, and returns which it kept. PackStarts() needs that result to move the
 * places where a search begins. Both append to the same output, so one table is finished before
 * the next begins.
 */
#include "MIC/MDR/special/special.h"

namespace mdr {
namespace {

constexpr unsigned cMapWidthBit = 24;  // in the flags of both parts,
constexpr unsigned cMapWidthBits = 6;

// A phone number has its map amid other fields. In bits.
struct PhoneForm_t {
    std::uint32_t before_map = 0;
    std::uint32_t map = 0;
    std::uint32_t after_map = 0;
};

PhoneForm_t FormOf(const Source_t& source) {
    const std::uint32_t flags = source.phones0.flags;
    const std::uint32_t number = unt::Bits(flags, 5, 6), kind = unt::Bits(flags, 11, 5);
    const std::uint32_t extensions =
        (unt::Bits(flags, 17, 5) + 1) * (unt::Bit(flags, 22) + unt::Bit(flags, 23));
    const std::uint32_t features = 2 * unt::Bits(source.phone_widths, 0, 6);
    const PhoneForm_t form{number + kind, unt::Bits(flags, cMapWidthBit, cMapWidthBits)};
    const std::uint32_t known = form.before_map + form.map + extensions + features;
    // Keeps the subtraction below from wrapping. With 36 + 3 bits before the map, 3 for the map, 2
    // of extensions and 2 of features, 46 must fit into a record of 48; 6 bits then follow the
    // map.
    Check(known <= source.phones0.rec_sz, L"a phone number is too short for its fields");
    return {form.before_map, form.map, source.phones0.rec_sz - form.before_map - form.map};
}

// Where a search that began at a dropped number begins now: at the next one. Before the first there
// is none.
std::uint32_t NewStart(const KeptRecords_t& kept, std::uint32_t sourceCount, std::uint32_t start) {
    Check(start <= sourceCount + 1, L"a phone number does not exist");
    const std::uint32_t next = kept.FirstFrom(start);
    // With numbers 2 and 4 kept out of 5, the starts 0 to 6 become 0, 0, 1, 2, 2, 3, 3. The last
    // is one past the end and no number itself, so it must not turn into 0 even when nothing is
    // kept.
    const bool isBeforeFirst = next == 1 && start <= sourceCount && !kept.contains(start);
    return start == 0 || isBeforeFirst ? 0 : next;
}

// Each stays when its map does.
KeptRecords_t PackNumbers(Trim_t& trim, const unt::Table_t& numbers, unt::Table_t& packed) {
    // The form comes from phones0 for the second part too, so both parts must share one layout.
    const PhoneForm_t form = FormOf(trim.source);
    // New map numbers run from 1 up, as 0 means a dropped map: five maps take 3 bits, one takes 1.
    const unsigned mapBits = std::bit_width(trim.maps.size());
    const unt::File_t& file = trim.source.mdr_file;
    KeptRecords_t kept = NoRecordsOf(trim.source, numbers);
    TableWriter_t table(trim.out);
    for (std::uint32_t number = 1; number <= numbers.cnt; ++number) {
        // Counted in bits, hence the 64-bit product. Record 2 of 48 bits has its map at 48 + 39 =
        // 87.
        const std::uint64_t at = std::uint64_t{number - 1} * numbers.rec_sz + form.before_map;
        unt::RecordReader_t inMap(file, numbers.ofs, at, form.map);
        const std::uint32_t map = trim.maps.Find(inMap.TakeBits(form.map));
        Check(inMap.Status());
        if (map == 0) {
            continue;
        }
        auto in = unt::RecordReader_t::Packed(file, numbers, number);
        table.Copy(in, form.before_map);
        in.TakeBits(form.map);
        table.Put(map, mapBits);
        table.Copy(in, form.after_map);
        kept.Add(number);
    }
    kept.Count();
    // The record size is in bits: 48 - 3 + 1 = 46. The flags must tell the same map width, or the
    // fields after it would be read from the wrong place.
    packed = table.Finish(
        numbers.rec_sz - form.map + mapBits,
        unt::WithBits(trim.source.phones0.flags, cMapWidthBit, cMapWidthBits, mapBits));
    return kept;
}

void PackStarts(Trim_t& trim, const KeptRecords_t& kept, std::uint32_t sourceCount,
                const unt::Table_t& starts, unt::Table_t& packed) {
    TableWriter_t table(trim.out);
    for (std::uint32_t number = 1; number <= starts.cnt; ++number) {
        unt::RecordReader_t in(trim.source.mdr_file, starts, number);
        const std::uint32_t start = in.Take(starts.rec_sz);
        Check(in.Status());
        // Dropping numbers can only lower a start, so the old width still holds it.
        table.Put(NewStart(kept, sourceCount, start), 8 * starts.rec_sz);
    }
    packed = table.Finish(starts.rec_sz, starts.flags);
}

}  // namespace

void pack_phone_num_tbls(Trim_t& trim) {
    const Source_t& source = trim.source;
    // Without phones0 there is no form to read the second part by, so both are left out.
    if (source.phones0.rec_sz == 0) {
        return;
    }
    NewIndex_t& index = trim.index;
    index.phone_widths = source.phone_widths;
    const auto pack = [&](auto numbers, auto starts) {
        const KeptRecords_t kept = PackNumbers(trim, source.*numbers, index.*numbers);
        PackStarts(trim, kept, (source.*numbers).cnt, source.*starts, index.*starts);
    };
    using unt::IndexTables_t;
    pack(&IndexTables_t::phones0, &IndexTables_t::phones1);
    pack(&IndexTables_t::phones0_part2, &IndexTables_t::phones1_part2);
}

void pack_phone_acode_tbl(Trim_t& trim) {
    trim.index.phone_area_codes =
        trim.out.copy_tbl(trim.source.mdr_file, trim.source.phone_area_codes);
}

}  // namespace mdr
