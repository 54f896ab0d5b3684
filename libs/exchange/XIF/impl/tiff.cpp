#include "XIF/impl/tiff.h"

#include <algorithm>
#include <cstdint>
#include <exiv2/types.hpp>
#include <functional>
#include <set>
#include <stdexcept>

namespace xif::impl {

namespace {

using Numbers_t = std::vector<std::size_t>;

// The header ends with the place of the first page. Each page, and each picture below one, is a
// count of entries, those, and the place of the next page. An entry is a tag, a type, the number of
// its values, and these or else their place.
class TiffReader_t {
public:
    explicit TiffReader_t(std::string_view file)
        : mFile(file), mOrder(file.front() == 'I' ? Exiv2::littleEndian : Exiv2::bigEndian) {
        constexpr std::size_t cFirstLinkAt = 4;
        Numbers_t places = Numbers(cFirstLinkAt, cLongSize, 1);
        while (!places.empty()) {
            const std::size_t place = places.back();
            places.pop_back();
            if (place != 0 && Holds(place, cCountSize) && mFound.insert(place).second) {
                AddPicture(place, places);
            }
        }
    }
    const std::vector<std::string_view>& Data() const { return mData; }

private:
    static constexpr std::size_t cShortSize = 2, cLongSize = 4, cCountSize = 2;
    static constexpr std::size_t cEntrySize = 12, cTypeAt = 2, cValueCountAt = 4, cValueAt = 8;
    static constexpr std::uint16_t cShort = 3, cPicturesBelow = 0x014A;

    // The tags of the places and sizes of a picture's pieces: strips, tiles, or one JPEG stream.
    // The tables of early JPEG pictures have only places.
    static constexpr std::uint16_t cNoTag = 0;
    static constexpr std::pair<std::uint16_t, std::uint16_t> cPieces[] = {
        {0x0111, 0x0117}, {0x0144, 0x0145}, {0x0201, 0x0202},
        {0x0207, cNoTag}, {0x0208, cNoTag}, {0x0209, cNoTag}};

    bool Holds(std::size_t place, std::size_t size) const {
        return place <= mFile.size() && size <= mFile.size() - place;
    }
    std::size_t Short(std::size_t place) const { return Exiv2::getUShort(At(place), mOrder); }
    std::size_t Long(std::size_t place) const { return Exiv2::getULong(At(place), mOrder); }
    const Exiv2::byte* At(std::size_t place) const {
        return reinterpret_cast<const Exiv2::byte*>(mFile.data()) + place;
    }

    // Damage may lead to the same bytes again and again.
    void CountRead(std::size_t size) {
        constexpr std::size_t cMostReads = 4;
        mReadSize += size;
        if (mReadSize / cMostReads > mFile.size()) {
            throw std::runtime_error("the pictures hold more than the file");
        }
    }

    // None when the file is too short for them.
    Numbers_t Numbers(std::size_t place, std::size_t size, std::size_t count) {
        Numbers_t numbers;
        if (Holds(place, size * count)) {
            CountRead(size * count);
            for (; numbers.size() < count; place += size) {
                numbers.push_back(size == cShortSize ? Short(place) : Long(place));
            }
        }
        return numbers;
    }

    // The values of the tag, in the picture at that place.
    Numbers_t Values(std::size_t picture, std::uint16_t tag) {
        std::size_t entry = picture + cCountSize;
        for (std::size_t left = Short(picture); left > 0 && Holds(entry, cEntrySize); --left) {
            if (Short(entry) == tag) {
                const std::size_t size = Short(entry + cTypeAt) == cShort ? cShortSize : cLongSize;
                const std::size_t count = Long(entry + cValueCountAt);
                const bool isWithin = size * count <= cLongSize;
                return Numbers(isWithin ? entry + cValueAt : Long(entry + cValueAt), size, count);
            }
            entry += cEntrySize;
        }
        return {};
    }

    void AddPicture(std::size_t picture, Numbers_t& furtherPlaces) {
        const std::size_t end = picture + cCountSize + Short(picture) * cEntrySize;
        CountRead(end - picture);
        mData.emplace_back();
        for (const auto& [placesTag, sizesTag] : cPieces) {
            const Numbers_t places = Values(picture, placesTag);
            const Numbers_t sizes = Values(picture, sizesTag);
            if (places.size() != sizes.size()) {
                throw std::runtime_error("a picture has not as many sizes as places");
            }
            // Some old programs left them at 0. Single pieces may be left out, to save room.
            constexpr std::logical_not<std::size_t> cIsZero;
            if (std::ranges::all_of(sizes, cIsZero) && !std::ranges::all_of(places, cIsZero)) {
                throw std::runtime_error("a picture tells no sizes");
            }
            for (std::size_t index = 0; index < places.size(); ++index) {
                const std::size_t start = std::min(places[index], mFile.size());
                mData.push_back(mFile.substr(start, sizes[index]));
                CountRead(mData.back().size());
            }
        }
        for (const Numbers_t& places :
             {Values(picture, cPicturesBelow), Numbers(end, cLongSize, 1)}) {
            furtherPlaces.insert(furtherPlaces.end(), places.begin(), places.end());
        }
    }

    std::string_view mFile;
    Exiv2::ByteOrder mOrder;
    std::set<std::size_t> mFound;
    std::vector<std::string_view> mData;
    std::size_t mReadSize = 0;
};

}  // namespace

std::vector<std::string_view> TiffPictures(std::string_view file) {
    using namespace std::string_view_literals;
    constexpr std::string_view cBeginnings[] = {"II*\0"sv, "MM\0*"sv, "IIRO"sv, "IIRS"sv, "MMOR"sv};
    const bool isTiff = std::ranges::any_of(
        cBeginnings, [&](std::string_view beginning) { return file.starts_with(beginning); });
    return isTiff ? TiffReader_t(file).Data() : std::vector<std::string_view>();
}

}  // namespace xif::impl
