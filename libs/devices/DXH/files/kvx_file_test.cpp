#include "DXH/files/kvx_file.h"

#include <gtest/gtest.h>

#include "BIN/record.h"

namespace {

std::string Record(char type, const std::string& content) {
    bin::stringstream record;
    record << type << static_cast<std::uint16_t>(content.size());
    return record.str() + content;
}

const std::string cVolume = Record('V', std::string("Card\0\1", 6));
const std::string cMap =
    Record('L', std::string("\7\0\0\0\3\0\0\0Trails\0North\0Land\0\x2A\0\0\0\0\0\0\0", 34));

bool Read(const std::string& file, dxh::KvxList_t& list) {
    bin::stringstream in(std::vector<char>(file.begin(), file.end()));
    return dxh::ReadKvx(in, list);
}

TEST(KvxFile, ListsVolumesAndMaps) {
    dxh::KvxList_t list;
    ASSERT_TRUE(Read(cVolume + Record('?', "unknown") + cMap, list));
    EXPECT_EQ(L"Card", list.volumes.at(0).label);
    EXPECT_TRUE(list.volumes.at(0).flag);
    EXPECT_EQ(L"North", list.maps.at(0).name);
    EXPECT_EQ(std::vector<std::uint32_t>{42}, list.maps.at(0).numbers);
    dxh::KvxList_t none;
    EXPECT_TRUE(Read("", none));
}

TEST(KvxFile, KeepsNoMapOfADamagedList) {
    for (const std::string& file :
         {cMap + cMap.substr(0, 20), cMap + Record('L', "short"), Record('?', "unknown")}) {
        dxh::KvxList_t list;
        EXPECT_FALSE(Read(file, list));
        EXPECT_TRUE(list.maps.empty());
    }
}

}  // namespace
