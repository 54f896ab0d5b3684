#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "DXH/maps/img_file_info.h"

namespace tdb {
class Product_t;
}

// What the records of map images tell together, and what goes with them.
namespace dxh {

// Whether the images hold all maps of a product.
bool ImgFilesAreFullInstallOfProduct(const ImgFileInfos_t& images, const tdb::Product_t& product);

// The images of a device, and of a memory card if there is one, but for those that came with them.
struct RecognizedImgFiles_t {
    ImgFileInfos_t recognized;  // all their products are installed on this computer
    ImgFileInfos_t others;
    std::uint64_t sizeOfOthers = 0;
};
RecognizedImgFiles_t GetRecognizedProductInfos(const Device_t& device, const Device_t* card);

// A line for each product, by ascending id: its name, and whether some of its maps are missing.
std::vector<std::wstring> DescriptionForImgContents(const ImgFileInfos_t& images);
std::wstring DescriptionStringForImgContents(const ImgFileInfos_t& images);  // each ends with "\n"

// Adds the installed maps that the images hold, but for images that came with the device, and ends
// the transaction.
void AddImgFilesToDatabase(const ImgFileInfos_t& images, udb::Database_t& maps);

// Appends absolute paths of the files that go when an image is removed from a device, which must
// show its files: the image itself, if it is there, and its additional files, unless another image
// uses them that is not among the paths.
void FilesToRemoveForImg(const Device_t& device, const ImgFileInfo_t& image,
                         std::vector<std::wstring>& paths);
// Appends the absolute paths of the image's additional files.
void AdditionalFilesForImg(const Device_t& device, const ImgFileInfo_t& image,
                           std::vector<std::wstring>& paths);

}  // namespace dxh
