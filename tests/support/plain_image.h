#pragma once

#include <map>
#include <string>
#include <vector>

// Disk images for tests, written and read in the plainest way. It shares no code with DSK, so that
// each can check the other. For tests that use it: TEST_USES plain_image.
namespace plain_image {

// Contents by path: "A.TRE", "SUB/B.TXT". None is empty.
using Files_t = std::map<std::string, std::string>;

struct Partition_t {
    Files_t files = {};
    std::string label = "Maps";
    unsigned blockExponent = 0;
    unsigned blocks = 200;
    unsigned rootBlocks = 20;
    bool backwards = false;  // for writing: files take the blocks from the last one down
};

// An image of 4 MiB (16 sectors, 16 heads, 32 cylinders), version 1.05, made on 5 March 2026 at
// 09:07:30. It ends with the last block in use. In each partition the root's records begin at byte
// 4096, and the files lie in the order of their paths, each sub-directory behind what it holds.
std::string Write(const std::vector<Partition_t>& partitions);

// Throws std::runtime_error for whatever a careful writer would not have written: records out of
// order, a block in use twice or beyond the end, sizes that contradict each other.
std::vector<Partition_t> Read(const std::string& image);

// The image with every byte XOR the key.
std::string WithKey(std::string image, unsigned char key);

}  // namespace plain_image
