/*
 * Checks how lines, companies, systems, labels and strands are read from tables written byte by
 * byte. Each test puts the widths of its references and the raw records into a TransitFile_t,
 * opens it and reads records at their byte offset, which serves as their number. Good records
 * stand next to ones that are too full, cut short or past the end, so the expected offsets depend
 * on the length of all records before them.
 */
#include "RTE/transit/tables/lines.h"

#include <numeric>

#include "RTE/transit/tables/strands.h"
#include "RTE/transit/testing.h"

namespace unt::testing {
namespace {

using enum Status_t;

using Refs_t = std::vector<std::uint32_t>;

// Puts the tag above the low 16 bits, so tag 1 with label 0x10 gives 0x10010. Empty places are
// left out, which lets a list be compared without its padding.
Refs_t RefsOf(const TransitLabels_t& labels) {
    Refs_t refs;
    for (const TransitLabel_t& label : labels) {
        if (label.label != gcNone) {
            refs.push_back(label.lbl_tag << 16 | label.label);
        }
    }
    return refs;
}

// A list's size has a set lowest bit here, as it is below 128.
const std::string cFourLabels = Hex("19 01 1000 02 2000 03 3000 04 4000");
// 1F is 15 * 2 + 1, for five entries of three bytes: a tag, and a reference with its low byte
// first.
const std::string cFiveLabels = Hex("1F 01 1000 02 2000 03 3000 04 4000 05 5000");

TEST(TransitLines, HaveWhatTheirFlagsSay) {
    TransitFile_t file;
    file.Put(LabelLayout, Hex("01"));   // references of two bytes
    file.Put(SystemLayout, Hex("02"));  // and of three
    const std::string bare = Hex("00 07 01"),
                      full = Hex("0F 08") + cFourLabels + Hex("09 9000 A1A2A3 55 010203");
    file.Table(Lines, bare + full + Hex("00 07") + cFiveLabels + Hex("0F 08 01 09"));
    const _MDB_multi_nod_wa_type wa = file.Opened();

    MDB_multi_line_info_type line;
    ASSERT_EQ(Ok, MDB_get_multi_line_info(0, wa, line));
    // Without flags nothing is read after the labels, and the references keep gcNone.
    EXPECT_EQ(std::tuple(7, Refs_t(), gcNone, gcNone, gcNone),
              std::tuple(line.line_type, RefsOf(line.labels), line.extra_label.label, line.company,
                         line.system));
    ASSERT_EQ(Ok, MDB_get_multi_line_info(3, wa, line));
    EXPECT_EQ((Refs_t{0x10010, 0x20020, 0x30030, 0x40040}), RefsOf(line.labels));
    EXPECT_EQ(std::tuple(3u, 0x90u, 9, 0xA1, 0xA3, 0x55u, 0x030201u),
              std::tuple(line.line, line.extra_label.label, line.extra_label.lbl_tag,
                         line.line_triplet[0], line.line_triplet[2], line.company, line.system));

    const std::uint32_t withFive = bare.size() + full.size();
    // A line does not drop its fifth label, as companies and systems do, but is refused.
    EXPECT_EQ(Full, MDB_get_multi_line_info(withFive, wa, line));
    // The record with five labels takes 18 bytes. The one behind it promises an extra label and
    // ends after its tag.
    EXPECT_EQ(Failure, MDB_get_multi_line_info(withFive + 18, wa, line)) << "the table ends";
    EXPECT_EQ(Failure, MDB_get_multi_line_info(gcNone, wa, line));
}

TEST(TransitLines, CompaniesAndSystemsKeepFourLabels) {
    TransitFile_t file;
    file.Put(LabelLayout, Hex("01"));
    // The first company takes 1 + 16 + 4 = 21 bytes, so the second is number 21.
    file.Table(Companies, Hex("01") + cFiveLabels + Hex("07 06 6000") + Hex("00 01"));
    file.Table(Systems, Hex("01") + cFiveLabels + Hex("77"));
    const _MDB_multi_nod_wa_type wa = file.Opened();

    const Refs_t firstFour = {0x10010, 0x20020, 0x30030, 0x40040};
    MDB_multi_company_info_type company;
    ASSERT_EQ(Ok, MDB_get_multi_company_info(0, wa, company));
    EXPECT_EQ(firstFour, RefsOf(company.labels));
    // Comes out right only if the fifth label, though not kept, has been skipped.
    EXPECT_EQ(Refs_t{0x60060}, RefsOf(company.more_labels));
    ASSERT_EQ(Ok, MDB_get_multi_company_info(21, wa, company));
    EXPECT_EQ(Refs_t(), RefsOf(company.more_labels));
    EXPECT_EQ(NotFound, MDB_get_multi_company_info(gcNone, wa, company));

    MDB_multi_system_info_type system;
    ASSERT_EQ(Ok, MDB_get_multi_system_info(0, wa, system));
    // The company's reference also lies behind the fifth label.
    EXPECT_EQ(std::pair(firstFour, 0x77u), std::pair(RefsOf(system.labels), system.company));
    // 0 is a valid reference, so NotFound comes from the missing table.
    EXPECT_EQ(NotFound, MDB_get_multi_system_info(0, TransitFile_t(150).Opened(), system));
}

TEST(TransitLines, LabelsAreMaskedAndFitOrDoNot) {
    TransitFile_t file;
    // This byte is the mask. It turns the stored "TRA" into "tra", as 0x54 ^ 0x20 is 0x74.
    file.Put(35, "\x20");
    file.Put(LabelLayout, Hex("04"));  // lengths of two bytes
    // Label 0 is empty and takes two bytes, label 2 takes five, and the table ends at 7.
    file.Table(Labels, Hex("0000 0300") + "TRA");
    const _MDB_multi_nod_wa_type wa = file.Opened();
    const auto read = [&](std::uint32_t label, std::size_t room) {
        // Filled with question marks, so that one sees whether the rest is really set to zeros.
        std::string text(room, '?');
        const Status_t status = MDB_get_multi_lbl(label, wa, text);
        return std::pair(status, text);
    };
    EXPECT_EQ(std::pair(Ok, std::string("tra\0\0", 5)), read(2, 5));
    // Three letters fill the room, and no zero follows.
    EXPECT_EQ(std::pair(Ok, std::string("tra")), read(2, 3));
    EXPECT_EQ(Full, read(2, 2).first);
    EXPECT_EQ(std::pair(Ok, std::string(2, '\0')), read(0, 2));
    EXPECT_EQ(Failure, read(7, 9).first);
}

// Stops of 7 bytes in two maps, and one line.
TransitFile_t FileWithStrands(const std::string& strands) {
    // An entry in the stop table takes 8 bytes here. The first map has 16 bytes of it, so stops 1
    // and 2, and the second has the other 298, so stops 3 to 300.
    TransitFile_t file;
    file.Table(Lines, Hex("00 07 01"));
    file.Table(Stops, std::string(300 * 8, '\0'), Stored(8, 2));
    file.Table(Maps, StoredMap(5, 0, 16, 0, 0) + StoredMap(6, 16, 298 * 8, 0, 0), Stored(20, 2));
    file.Put(StrandLayout, Hex("04"));  // numbers of two bytes
    file.Table(Strands, strands);
    return file;
}

TEST(TransitStrands, FollowEachOther) {
    // The strands take 7, 3 and 5 bytes, so they start at 0, 7 and 10, and the table ends at 15.
    // The second has no stops.
    const std::string strands = Hex("FF 00 09 0200 0300") + Hex("FF 00 01") + Hex("FF 00 05 0100");
    const _MDB_multi_nod_wa_type wa = FileWithStrands(strands).Opened();
    std::vector<std::string> found;
    // Starts at a number that is no strand here, so the first call has to set it.
    std::uint32_t next = 99;
    MDB_multi_link_info_type info;
    Status_t status = MDB_get_first_strand(wa, next, info);
    for (; status == Ok; status = MDB_get_next_strand(wa, next, info)) {
        std::string text = std::to_string(info.strand) + ":";
        for (std::size_t i = 0; i < info.stop_count; ++i) {
            text += ' ' + std::to_string(info.stops[i].map_id) + '/' +
                    std::to_string(info.stops[i].number);
        }
        found.push_back(text);
        EXPECT_EQ(7, info.line.line_type);
    }
    // The end of the table is NotFound and not Failure, with `next` left at the table's size.
    EXPECT_EQ(std::pair(NotFound, 15u), std::pair(status, next));
    EXPECT_EQ((std::vector<std::string>{"0: 5/2 6/3", "7:", "10: 5/1"}), found);
    ASSERT_EQ(Ok, MDB_get_multi_link_info(0, wa, info));
    EXPECT_EQ(std::tuple(0u, 2, 3u),
              std::tuple(info.strand, info.stop_count, info.stops[1].number));
}

TEST(TransitStrands, HaveStopsThatExist) {
    const auto statusOf = [](const std::string& strand) {
        _RTE_multi_strand_type info;
        return RTE_get_strand_info(0, FileWithStrands(strand).Opened(), info);
    };
    const auto withStops = [](int count) {
        // From 128 on a size needs two bytes, marked by the low bits 10: 256 stops are 512 bytes,
        // stored as 512 * 4 + 2 = 2050.
        std::string strand = Hex("FF 00") + Stored(2 * count << 2 | 2, 2);
        for (int i = 0; i < count; ++i) {
            strand += Stored(i + 1, 2);
        }
        return strand;
    };
    EXPECT_EQ(Ok, statusOf(withStops(256)));
    // Stop 257 exists, so it is the count that is refused and not the number.
    EXPECT_EQ(Full, statusOf(withStops(257)));
    // Stops are numbered from 1, so 0 is not one of them.
    EXPECT_EQ(Failure, statusOf(Hex("FF 00 05 0000"))) << "no stop";
    EXPECT_EQ(Failure, statusOf(Hex("FF 00 05 2D01"))) << "number 301 of 300";
    // The size promises four bytes, but two follow.
    EXPECT_EQ(Failure, statusOf(Hex("FF 00 09 0100"))) << "cut short";
    EXPECT_EQ(NotFound, statusOf(""));
}

}  // namespace
}  // namespace unt::testing
