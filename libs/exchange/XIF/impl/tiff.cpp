#include "XIF/impl/tiff.h"

#include <cstdint>
#include <exiv2/types.hpp>
#include <set>
#include <vector>

namespace xif::impl {

namespace {

// The header ends with the place of the first page. Each page, and each image below one, is a count
// of entries, those, and the place of the next page. An entry is a tag, a type, the number of its
// values, and these or else their place.
class TiffImages_t {
public:
    explicit TiffImages_t(std::string_view file)
        : mFile(file), mOrder(file.front() == 'I' ? Exiv2::littleEndian : Exiv2::bigEndian) {
        AddFrom(cFirstLinkAt);
    }
    std::size_t Count() const { return mFound.size(); }

private:
    static constexpr std::size_t cFirstLinkAt = 4, cLinkSize = 4, cCountSize = 2;
    static constexpr std::size_t cEntrySize = 12, cValueCountAt = 4, cValueAt = 8;
    static constexpr std::uint16_t cImagesBelow = 0x014A;
    static constexpr std::size_t cEnough = 1000;  // a damaged file may lead anywhere

    bool Holds(std::size_t place, std::size_t size) const {
        return place <= mFile.size() && size <= mFile.size() - place;
    }
    const Exiv2::byte* At(std::size_t place) const {
        return reinterpret_cast<const Exiv2::byte*>(mFile.data()) + place;
    }

    // Follows the link, and those that it leads to.
    void AddFrom(std::size_t firstLink) {
        std::vector<std::size_t> links{firstLink};
        while (!links.empty() && mFound.size() < cEnough) {
            const std::size_t link = links.back();
            links.pop_back();
            const std::size_t image =
                Holds(link, cLinkSize) ? Exiv2::getULong(At(link), mOrder) : 0;
            if (image == 0 || !Holds(image, cCountSize) || !mFound.insert(image).second) {
                continue;
            }
            std::size_t entry = image + cCountSize;
            const std::size_t end = entry + Exiv2::getUShort(At(image), mOrder) * cEntrySize;
            for (; entry < end && Holds(entry, cEntrySize); entry += cEntrySize) {
                if (Exiv2::getUShort(At(entry), mOrder) == cImagesBelow) {
                    AddLinksOf(entry, links);
                }
            }
            links.push_back(end);
        }
    }

    void AddLinksOf(std::size_t entry, std::vector<std::size_t>& links) const {
        const std::size_t count = Exiv2::getULong(At(entry + cValueCountAt), mOrder);
        const std::size_t first =
            count == 1 ? entry + cValueAt : Exiv2::getULong(At(entry + cValueAt), mOrder);
        for (std::size_t index = 0; index < count && links.size() < cEnough; ++index) {
            links.push_back(first + index * cLinkSize);
        }
    }

    std::string_view mFile;
    Exiv2::ByteOrder mOrder;
    std::set<std::size_t> mFound;
};

}  // namespace

std::size_t TiffImageCount(std::string_view file) {
    const bool isTiff = file.starts_with("II*") || file.starts_with(std::string_view("MM\0*", 4));
    return isTiff ? TiffImages_t(file).Count() : 0;
}

}  // namespace xif::impl
