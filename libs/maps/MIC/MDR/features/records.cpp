/*
 * Copies kept features field by field, giving new numbers to the map, the next feature, the city
 * and the extension they refer to. The constructor settles the widths of the fields from the
 * source's flags. Each Add then writes one record, enters its name for the accelerator and
 * remembers any extension it needs. Finish closes the table and puts the number of the new
 * accelerator into its flags. PackExtensions comes after the last Add and writes the remembered
 * extensions in the order in which they were numbered.
 */
#include "MIC/MDR/features/records.h"

#include "UNT/index/record_reader.h"

namespace mdr {
namespace {

namespace feature_flag = unt::feature_flag;

constexpr unsigned cKeySize = 4;  // of the accelerator
constexpr std::uint32_t cAcceleratorBits = 7u << gcAcceleratorBit;
constexpr std::uint32_t cLargestExtension = 18;

unsigned LabelBits(const unt::Table_t& features) {
    return HasFlag(features, feature_flag::gcWideLabel) ? 32 : 24;
}

// Like the other optional widths, 0 when the source lacks the field; such a field takes no room in
// the record.
unsigned ContainerBits(const unt::Table_t& features) {
    return HasFlag(features, feature_flag::gcContainer) ? 8 * (unt::Bits(features.flags, 2, 2) + 2)
                                                        : 0;
}

unsigned NextBits(const unt::Table_t& features) {
    return 8 * unt::Bits(features.flags, 14, 3);
}
unsigned ValueBits(const unt::Table_t& features) {
    return 8 * unt::Bits(features.flags, 17, 3);
}

}  // namespace

FeaturePacker_t::FeaturePacker_t(Trim_t& trim, const KeptRecords_t& features)
    : mTrim(trim),
      mSourceTable(trim.source.features),
      mFeatures(features),
      mCities(trim.maps.fetch_rnums(trim.source, RecordKind_t::Cities)),
      mForm(FormOf(trim)),
      mTable(trim.out),
      mKeys(trim.source, cKeySize, features.size()) {}

// The fields must stand in the order in which Read takes them, because the flags kept from the
// source describe that layout. Only the index label is left out, and the map number may change its
// width.
RecordForm_t<FeaturePacker_t::Record_t> FeaturePacker_t::FormOf(const Trim_t& trim) {
    const unt::Table_t& features = trim.source.features;
    return RecordForm_t<Record_t>({
        {8 * trim.maps.Width(), &Record_t::map},
        {HasFlag(features, feature_flag::gcWideKey) ? 32u : 24, &Record_t::key},
        {LabelBits(features), &Record_t::label},
        {ContainerBits(features), &Record_t::container},
        {HasFlag(features, feature_flag::gcNameForm) ? 8u : 0, &Record_t::form},
        {NextBits(features), &Record_t::next},
        {ValueBits(features), &Record_t::value},
    });
}

FeaturePacker_t::Record_t FeaturePacker_t::Read(std::uint32_t number) const {
    const unt::Table_t& features = mSourceTable;
    unt::RecordReader_t in(mTrim.source.mdr_file, features, number);
    Record_t record;
    record.map = in.Take(mTrim.source.map_rnum_sz);
    record.key = in.Take(HasFlag(features, feature_flag::gcWideKey) ? 4 : 3);
    record.label = in.TakeBits(LabelBits(features));
    record.container = in.TakeBits(ContainerBits(features));
    // The label is not kept, but it must be stepped over or all later fields would be read from
    // the wrong place.
    in.Skip(HasFlag(features, feature_flag::gcLabel) ? mTrim.source.lbl_ofs_sz : 0);
    record.form = in.TakeIf(HasFlag(features, feature_flag::gcNameForm), 1);
    record.next = in.TakeBits(NextBits(features));
    record.value = in.TakeBits(ValueBits(features));
    Check(in.Status());
    return record;
}

void FeaturePacker_t::Add(std::uint32_t number) {
    Record_t record = Read(number);
    record.map = mTrim.maps.Renumber(record.map);
    // Becomes 0 when the feature referred to is not kept.
    record.next = mFeatures.find_old_rnum_idx(record.next);
    record.label = WithNewExtension(record.label);
    record.container = WithNewCity(record.container);
    mForm.Write(record, mTable);

    unt::MDB_mdr_ufeat_type feature;
    std::string name;
    // The name is looked up in the source, so this takes the old number, while the accelerator
    // gets the new one. Counting the calls gives that number because they come in rising order.
    Check(MDB_mdr_get_feat_ex(mTrim.source, feature, number, false));
    Check(ReadName(mTrim.source, feature, name));
    mKeys.Add(name, ++mCount);
}

// With the bit below its top one, a label reference is the number of an extension record.
std::uint32_t FeaturePacker_t::WithNewExtension(std::uint32_t label) {
    // Bit 22 of a label of 24 bits, or bit 30 of one of 32.
    const std::uint32_t mark = 1u << (LabelBits(mSourceTable) - 2);
    if (!HasFlag(mSourceTable, feature_flag::gcExtension) || (label & mark) == 0) {
        return label;
    }
    const std::uint32_t number = label & (mark - 1);
    Check(number != 0 && number <= mTrim.source.feat_ext.cnt,
          L"a feature refers to a label that does not exist");
    // Each reference gets its own copy, even when two features share an extension. The first one
    // in a label of 24 bits becomes 0x400001.
    mExtensions.push_back(number);
    // A number that reached the mark's bit could no longer be told from it.
    Check(mExtensions.size() < mark, L"the new index has too many labels of features");
    return mark | static_cast<std::uint32_t>(mExtensions.size());
}

std::uint32_t FeaturePacker_t::WithNewCity(std::uint32_t container) const {
    const std::uint32_t isCity = ContainerCityBit(mTrim.source);
    if (!HasFlag(mSourceTable, feature_flag::gcCitiesOfIndex) || (container & isCity) == 0) {
        return container;
    }
    const std::uint32_t city = mCities.find_old_rnum_idx(container & ~isCity);
    // A feature of a kept map must lie in a city that is kept too; otherwise the index contradicts
    // itself.
    if (city == 0) {
        throw Assert_t(__FILE__, __LINE__, L"a feature lies in a city of another map");
    }
    return city | isCity;
}

void FeaturePacker_t::Finish() {
    // The flags also say what searches may expect of the records; only labels are gone.
    const std::uint32_t flags = mSourceTable.flags & ~(feature_flag::gcLabel | cAcceleratorBits);
    // The old accelerator number was cleared above, as the new index numbers its accelerators
    // afresh. An empty table has the number 0.
    mTrim.index.features = mTable.Finish(
        mForm.Bytes(), flags | mTrim.accelerators.Add(mKeys.Table()) << gcAcceleratorBit);
}

void FeaturePacker_t::PackExtensions() {
    const unt::Table_t& source = mTrim.source.feat_ext;
    // Must come before the span is taken, which may not be longer than the buffer.
    Check(source.rec_sz <= cLargestExtension, L"a feature's label is too long");
    TableWriter_t table(mTrim.out);
    std::array<std::uint8_t, cLargestExtension> bytes;
    const auto record = std::span(bytes).first(source.rec_sz);
    for (const std::uint32_t number : mExtensions) {
        // References count from 1, positions of records from 0.
        Check(mdb_fread(mTrim.source.mdr_file, source.RecordPos(number - 1), record));
        table.Put(record);
    }
    mTrim.index.feat_ext = table.Finish(source.rec_sz, source.flags);
}

}  // namespace mdr
