/*
 * Writes the needed records to a new file, section after section: labels, information table, short
 * records, maps, countries, and at last the header into room left at the start. Each section's
 * place and size go into mTables, and later sections take their offsets and field widths from
 * there, so the order in WriteTables() can't be changed freely. Records get their new index before
 * anything is written, and their new offset when their long part is written. The fields mirror
 * those that the reader takes.
 */
#include "MIC/TRF/impl/writer.h"

#include <limits>
#include <set>

#include "MIC/TRF/error.h"

namespace trf {
namespace {

// Numbers the records in the order in which WriteRecords() later goes through them, so that
// `newIndex` is the place in the new table.
template <typename Records>
void Number(Records& records) {
    std::uint32_t index = 0;
    for (auto& [id, record] : records) {
        record.newIndex = index++;
    }
}

void AppendBytes(UTL::bit_buffer& record, std::uint32_t value, unsigned bytes) {
    record.append_value(value, 8 * bytes);
}

// To one of `count` records.
template <typename Record>
void AppendReference(UTL::bit_buffer& record, const Reference_t<Record>& reference,
                     std::size_t count) {
    // The width comes from the size of the new table, as the reader will work it out. The flags
    // are written apart from this, as they are, so `isSet` must agree with the flag of the
    // reference, and `record` must point to the kept one.
    if (reference.isSet) {
        AppendBytes(record, reference.record->newIndex, unt::BytesFor(count));
    }
}

}  // namespace

TRF_Writer_t::TRF_Writer_t(const std::wstring& path, const unt::TRF_wa_type& source,
                           const mic::TileIds_t& tiles)
    : mSource(source), mTiles(tiles), mFile(path) {
    Check(mFile.isopen(), L"Failed to open new TRF file in TRF_Writer_t constructor");
}

void TRF_Writer_t::WriteTables(NeededRecords_t& records) {
    // All three tables are numbered before the first record is written, because references go from
    // one table to another and also forward within one.
    for (Country_t& country : records.Countries()) {
        Number(country.points);
        Number(country.roads);
        Number(country.areas);
    }
    // Holds the place of the header, whose values are known only after all sections are written.
    const HeaderBytes_t room{};
    WriteBytes(room.data(), room.size());
    // Labels come first, since the records of the information table contain their new offsets, in
    // a width that follows from the size of the finished label table.
    WriteLabelTable(records.Labels());
    WriteInfoTable(records);
    WriteLocationTable(records.Countries());
    WriteMapTable();
    WriteCountryTable(records.Countries());
    WriteHeader();
}

void TRF_Writer_t::Close() {
    mFile.close();
    // Checked after closing, since output that is still buffered may fail only then.
    Check(!mFile.fail(), L"Failed to write to output file");
}

std::uint32_t TRF_Writer_t::GetCurrentSize() {
    const std::int64_t size = mFile.tellp();
    // A failed tellp() gives a negative number. The upper limit is there because offsets and sizes
    // are stored in 32 bits.
    Check(size >= 0 && size <= std::numeric_limits<std::uint32_t>::max(),
          L"Failed to write to output file");
    return static_cast<std::uint32_t>(size);
}

void TRF_Writer_t::WriteBytes(const void* bytes, std::size_t count) {
    mFile.write(bytes, count);
    Check(!mFile.fail(), L"Failed to write to output file");
}

void TRF_Writer_t::WriteRecord(const UTL::bit_buffer& record) {
    WriteBytes(record.bytes().data(), record.bytes().size());
}

template <typename Record>
void TRF_Writer_t::WriteInfo(Record& record, const Country_t& country) {
    // Noted before the record is written, so it is the place of its first byte. It counts from the
    // start of the whole table; WriteRecords() takes off the country's base later.
    record.newInfoOffset = GetCurrentSize() - mTables.info.offset;
    UTL::bit_buffer fields;
    AppendInfo(fields, record, country);
    WriteRecord(fields);
}

void TRF_Writer_t::EndSection(Section_t& section) {
    section.size = GetCurrentSize() - section.offset;
}

// A road's main name has a second text, which may be empty, where roads have options at all.
void TRF_Writer_t::WriteLabelTable(LabelSet_t& labels) {
    // AppendLabels() looks up new offsets through this pointer, so the set must live until the
    // information table is written.
    mLabels = &labels;
    mTables.labels.offset = GetCurrentSize();
    for (auto& [source, label] : labels) {
        Check(source.offset < mSource.trf_lbl_sz, L"Label ID too large!");
        label.newOffset = GetCurrentSize() - mTables.labels.offset;
        // ReadFileString() moves `pos` behind the first text, so a second call reads the text that
        // follows it.
        unt::FilePos_t pos = unt::FilePos_t{mSource.trf_lbl_ofs} + source.offset;
        mFile << ReadFileString(mSource.file, pos);
        if (label.isRoadMain && RoadOptionBits(mSource) != 0) {
            mFile << (label.isTwoPart ? ReadFileString(mSource.file, pos) : std::string());
        }
        Check(!mFile.fail(), L"Failed to write string");
    }
    EndSection(mTables.labels);
}

void TRF_Writer_t::WriteInfoTable(NeededRecords_t& records) {
    mTables.info.offset = GetCurrentSize();
    // Locations come first, grouped by map. Roads and areas follow, each country's in one run, so
    // that one base per country and table is enough.
    WritePointInfos(records);
    const auto writeAll = [this](const Country_t& country, auto& infos, std::uint32_t& base) {
        if (!infos.empty()) {
            // The base is where the country's first record begins, so that one gets reference 0.
            // Without records the base stays as it was, and no short record counts from it.
            base = GetCurrentSize() - mTables.info.offset;
        }
        for (auto* record : infos) {
            WriteInfo(*record, country);
        }
    };
    for (Country_t& country : records.Countries()) {
        writeAll(country, country.roadInfos, country.record.road_info_ofs);
    }
    for (Country_t& country : records.Countries()) {
        writeAll(country, country.areaInfos, country.record.area_info_ofs);
    }
    EndSection(mTables.info);
    // Maps behind the last that has locations begin at the end of the table.
    for (std::size_t i = mMaps.size(); i-- > 0 && records.PointInfos()[i + !mHasMapZero].empty();) {
        // This goes back from the last map and stops at the first that has locations. The range of
        // that one then runs on to the end, over the roads and areas, and the offsets stay in
        // order.
        mMaps[i].infoOffset = mTables.info.size;
    }
}

// Map by map. The references of a country's locations count from the first of them, and are as wide
// as the last one needs.
void TRF_Writer_t::WritePointInfos(const NeededRecords_t& records) {
    // The first group holds the locations that lie on no map. It gets an entry in the table of
    // maps only if there are any.
    mHasMapZero = !records.PointInfos().front().empty();
    if (mHasMapZero) {
        mMaps.push_back({});
    }
    for (const mic::TileId_t tile : mTiles) {
        mMaps.push_back({0, tile});
    }
    std::set<const Country_t*> begun;
    for (std::size_t group = 0; group < records.PointInfos().size(); ++group) {
        if (group > 0 || mHasMapZero) {
            // Without the entry for id 0 the groups are one ahead of the maps: group 1 is then map
            // 0. An empty group gets the same offset as the next one, which makes an empty range.
            mMaps[group - !mHasMapZero].infoOffset = GetCurrentSize() - mTables.info.offset;
        }
        for (const auto& [country, point] : records.PointInfos()[group]) {
            WriteInfo(*point, *country);
            unt::trf_cntry_tbl_rec_type& record = country->record;
            // The first record of a country, in whichever group it turns up, sets the base for all
            // its locations.
            if (begun.insert(country).second) {
                record.pnt_info_ofs = point->newInfoOffset;
            }
            // Offsets only grow, so the width that the last location leaves behind is enough for
            // the earlier ones too.
            const unsigned width = unt::BytesFor(point->newInfoOffset - record.pnt_info_ofs);
            // Changes the size of the short record by as much as the reference changes: from 3
            // bytes to 2, a record of 13 becomes 12. This must come before the new width is
            // stored, as InfoBytes() reads the old one from `info_widths`.
            record.pnt_rec_sz += width - InfoBytes(record, PointInfoWidth);
            record.info_widths =
                unt::WithBits(record.info_widths, PointInfoWidth, gcInfoWidthBits, width - 1);
        }
    }
}

void TRF_Writer_t::AppendLabels(UTL::bit_buffer& record, const LabelList_t& list) const {
    record.append_value(list.languageWidth, 2);
    for (const LabelLang_t& label : list.labels) {
        record.append_value(label.language, 2 * list.languageWidth);
        record.append_value(mLabels->at(label).newOffset, GetRequiredBits(mTables.labels.size));
        // Marks the last label by its address, so the loop has to go by reference; copies would
        // never match.
        record.append_value(&label == &list.labels.back(), 1);
    }
}

void TRF_Writer_t::AppendPaddedLabels(UTL::bit_buffer& record, const LabelList_t& list) const {
    AppendLabels(record, list);
    record.pad();
}

void TRF_Writer_t::AppendMapInfos(UTL::bit_buffer& record, const LocationRecord_t& point) const {
    // A copy, since the size in it is replaced. The new file may have another number of maps,
    // which changes the width of a stated map and so the size of a stretch.
    MapInfoWord_t word = point.mapInfoWord;
    // The list of maps is already complete here: WritePointInfos() fills it before it writes the
    // first record.
    const std::uint32_t size = word.GetMapInfoSize(LinkBits(mSource), mMaps.size());
    word.SetStoredSize(size);
    record.append_value(word.word, 16);
    // A size of 20 is stored as 16 and a byte of 4. A size of 16 gets a byte of 0, because the new
    // header says that sizes are stated.
    if (size >= MapInfoWord_t::cLongSize) {
        record.append_value(size - MapInfoWord_t::cLongSize, 8);
    }
    for (const MapInfo_t& info : point.mapInfos) {
        record.append_value(&info == &point.mapInfos.back(), 1);
        if (word.StatesMap()) {
            // Stated maps are counted without the entry for id 0. If there is one, it comes first
            // and moves the others up by one.
            record.append_value(info.map + mHasMapZero, GetRequiredBits(mMaps.size()));
        }
        record.append_value(info.direction, 1);
        record.append_value(info.link, LinkBits(mSource));
        for (const std::uint32_t segment : info.segments) {
            record.append_value(segment, word.SegmentBits());
        }
        for (const std::uint32_t value : info.box) {
            record.append_value(value, word.BoxBits());
        }
        // Fills the stretch up to the size stated above, so that the reader finds the next one
        // where it moves to.
        record.pad();
    }
}

void TRF_Writer_t::AppendInfo(UTL::bit_buffer& record, const LocationRecord_t& point,
                              const Country_t& country) const {
    AppendBytes(record, point.flags, 1);
    // Same order as in ReadLocation(): references, labels, stretches.
    AppendReference(record, point.area, country.areas.size());
    AppendReference(record, point.road, country.roads.size());
    AppendReference(record, point.positive, country.points.size());
    AppendReference(record, point.negative, country.points.size());
    if ((point.flags & LocationRecord_t::cLabels) != 0) {
        AppendPaddedLabels(record, point.labels);
    }
    if ((point.flags & LocationRecord_t::cMapInfos) != 0) {
        AppendMapInfos(record, point);
    }
}

void TRF_Writer_t::AppendInfo(UTL::bit_buffer& record, const RoadRecord_t& road,
                              const Country_t& country) const {
    AppendBytes(record, road.flags, 1);
    // Written as plain indices, without the surplus of older files; WriteHeader() sets the flag
    // that says so.
    AppendReference(record, road.positive, country.roads.size());
    AppendReference(record, road.negative, country.roads.size());
    AppendReference(record, road.location, country.points.size());
    for (const auto& [flag, labels] : {std::pair{RoadRecord_t::cMainLabels, &road.mainLabels},
                                       {RoadRecord_t::cSecondLabels, &road.secondLabels},
                                       {RoadRecord_t::cThirdLabels, &road.thirdLabels}}) {
        if ((road.flags & flag) != 0) {
            AppendPaddedLabels(record, *labels);
        }
    }
    if ((road.flags & RoadRecord_t::cExtended) == 0) {
        return;
    }
    // Nothing is padded from here on, just as ReadExtendedPart() expects it.
    record.append_value(road.extendedFlags, RoadRecord_t::cExtendedFlagBits);
    if (road.parent.isSet) {
        // The table has at least the road being written, so the subtraction can't wrap. With 300
        // roads the highest index is 299, which takes 9 bits.
        record.append_value(road.parent.record->newIndex,
                            GetRequiredBits(country.roads.size() - 1));
    }
    if ((road.extendedFlags & RoadRecord_t::cFourthLabels) != 0) {
        AppendLabels(record, road.fourthLabels);
    }
    if ((road.extendedFlags & RoadRecord_t::cFifthLabels) != 0) {
        AppendLabels(record, road.fifthLabels);
    }
    if ((road.flags & RoadRecord_t::cOptions) != 0) {
        record.append_value(road.options, RoadOptionBits(mSource));
    }
}

void TRF_Writer_t::AppendInfo(UTL::bit_buffer& record, const AreaRecord_t& area,
                              const Country_t& country) const {
    AppendBytes(record, area.flags, 1);
    for (const std::uint32_t corner : area.corners) {
        record.append_value(corner, country.record.posn_bits);
    }
    record.pad();
    if ((area.flags & AreaRecord_t::cLabels) != 0) {
        AppendPaddedLabels(record, area.labels);
    }
    if ((area.flags & AreaRecord_t::cParent) != 0) {
        // The parent is still the source's index, not one given by Number(), so it has to lie
        // within the new table.
        Check(area.parent < country.areas.size(), L"Area index is out of range!");
        record.append_value(area.parent, GetRequiredBits(country.areas.size() - 1));
    }
}

// The short records. Gives the place of the table among them.
template <typename Records>
std::uint32_t TRF_Writer_t::WriteRecords(const Records& records, std::uint32_t infoBase,
                                         unsigned infoBytes, std::size_t recordSize,
                                         unsigned positionBits) {
    // Taken before the first record. An empty table gets the place where it would begin.
    const std::uint32_t offset = GetCurrentSize() - mTables.records.offset;
    for (const auto& [id, record] : records) {
        const std::uint32_t info = record.newInfoOffset - infoBase;
        // The width of locations was fitted by WritePointInfos(), while roads and areas still have
        // the source's. An offset that is too large must not be cut off, as it would then lead to
        // another record.
        Check(unt::BytesFor(info) <= infoBytes,
              L"Location info offset does not fit in required byte size!");
        UTL::bit_buffer fields;
        AppendBytes(fields, id, sizeof id);
        AppendBytes(fields, info, infoBytes);
        // Decided when compiling: among the three kinds only locations have positions, so
        // `positionBits` has no effect on roads and areas.
        if constexpr (requires { record.positions; }) {
            for (const std::uint32_t position : record.positions) {
                fields.append_value(position, positionBits);
            }
        }
        // Readers find a record by its index times this size, so a single record of another length
        // would shift all that follow. An id of 2 bytes, a reference of 2 and two positions of 24
        // bits make 10.
        Check(fields.bytes().size() == recordSize,
              L"Wrote wrong number of bits for location table record");
        WriteRecord(fields);
    }
    return offset;
}

void TRF_Writer_t::WriteLocationTable(std::list<Country_t>& countries) {
    mTables.records.offset = GetCurrentSize();
    for (Country_t& country : countries) {
        unt::trf_cntry_tbl_rec_type& c = country.record;
        // Needs the bases and widths that WriteInfoTable() has set, and stores the offset that
        // WriteCountryTable() writes afterwards.
        c.pnt_tbl_ofs = WriteRecords(country.points, c.pnt_info_ofs, InfoBytes(c, PointInfoWidth),
                                     c.pnt_rec_sz, c.posn_bits);
        c.road_tbl_ofs = WriteRecords(country.roads, c.road_info_ofs, InfoBytes(c, RoadInfoWidth),
                                      c.road_rec_sz, c.posn_bits);
        c.area_tbl_ofs = WriteRecords(country.areas, c.area_info_ofs, InfoBytes(c, AreaInfoWidth),
                                      c.area_rec_sz, c.posn_bits);
    }
    EndSection(mTables.records);
}

void TRF_Writer_t::WriteMapTable() {
    // Made to hold the size itself and not just the last offset, since maps at the end without
    // locations begin right at the end of the table.
    const unsigned width = unt::BytesFor(mTables.info.size);
    mTables.maps.offset = GetCurrentSize();
    mTables.mapSize = width + sizeof(std::uint32_t);
    for (const MapRange_t& map : mMaps) {
        UTL::bit_buffer record;
        AppendBytes(record, map.infoOffset, width);
        AppendBytes(record, static_cast<std::uint32_t>(map.tile), sizeof map.tile);
        WriteRecord(record);
    }
    EndSection(mTables.maps);
}

void TRF_Writer_t::WriteCountryTable(const std::list<Country_t>& countries) {
    mTables.countries.offset = GetCurrentSize();
    for (const Country_t& country : countries) {
        UTL::bit_buffer record;
        AppendCountry(record, country.record);
        // The same for each country, because the widths in AppendCountry() depend on the source
        // and on whole sections, not on the country.
        mTables.countrySize = record.bytes().size();
        WriteRecord(record);
    }
    EndSection(mTables.countries);
}

void TRF_Writer_t::AppendCountry(UTL::bit_buffer& record,
                                 const unt::trf_cntry_tbl_rec_type& country) const {
    record.append_value(country.cntry_b2, 8);
    record.append_value(country.cntry_b5, 6);
    record.append_value(country.cntry_b3, 4);
    // Stored less one, so 5 bits hold widths from 1 to 32.
    record.append_value(country.posn_bits - 1, 5);
    record.pad();
    for (const std::uint64_t value :
         {country.cntry_v1, country.cntry_v2, country.cntry_v3, country.cntry_v4}) {
        // Keeps the upper `cntry_val_bits` bits of a 32-bit value: with 24, 0x12345600 becomes
        // 0x123456. The value is widened to 64 bits so that the shift to the left loses nothing.
        record.append_value(value << mSource.cntry_val_bits >> 32, mSource.cntry_val_bits);
    }
    record.pad();
    for (const auto& [offset, recordSize] : {std::pair{country.pnt_tbl_ofs, country.pnt_rec_sz},
                                             {country.road_tbl_ofs, country.road_rec_sz},
                                             {country.area_tbl_ofs, country.area_rec_sz}}) {
        // The size of the section sets the width, since an empty table at its end has an offset
        // equal to that size.
        AppendBytes(record, offset, unt::BytesFor(mTables.records.size));
        AppendBytes(record, recordSize, sizeof recordSize);
    }
    AppendBytes(record, country.info_widths, 1);
    for (const std::uint32_t base :
         {country.pnt_info_ofs, country.road_info_ofs, country.area_info_ofs}) {
        AppendBytes(record, base, unt::BytesFor(mTables.info.size));
    }
}

// All that is not said here stays as the source has it. The places are those that TRF_open() reads.
void TRF_Writer_t::WriteHeader() {
    // The five bits from bit 2 on, 0x7C. They must stay, since labels and options are written with
    // the source's number of option bits.
    constexpr std::uint32_t cKeptFlags = ((1u << gcRoadOptionBitsCount) - 1) << gcRoadOptionBitsAt;
    HeaderBytes_t header = ReadHeader(mSource);
    // Puts the lowest byte first, so 73 in two bytes becomes 0x49, 0x00.
    const auto put = [&header](std::size_t at, std::uint32_t value, std::size_t size = 4) {
        for (std::size_t i = 0; i < size; ++i) {
            header[at + i] = static_cast<std::uint8_t>(value >> 8 * i);
        }
    };
    // The full length is stated even if the source's header was shorter; ReadHeader() has filled
    // the rest with zeros.
    put(0, gcHeaderSize, 2);
    put(23, mTables.records.offset);
    put(27, mTables.records.size);
    put(31, mTables.labels.offset);
    put(35, mTables.labels.size);
    put(41, mTables.info.offset);
    put(45, mTables.info.size);
    put(49, mTables.countries.offset);
    put(53, mTables.countrySize, 2);
    put(55, mTables.countries.size);
    put(59, mTables.maps.offset);
    put(63, mTables.mapSize, 2);
    put(65, mTables.maps.size);
    // Both format flags are set whatever the source had, as the records are written in that form.
    // These four bytes are the last of the 73.
    put(69, (mSource.trf_flags & cKeptFlags) | gcPlainRoadReferences | gcStatedMapInfoSizes);
    // Must come last: after it tellp() no longer gives the size of the file, so GetCurrentSize()
    // would be wrong for a further section.
    mFile.seekp(std::uint64_t{0});
    WriteBytes(header.data(), header.size());
}

}  // namespace trf
