/*
 * Builds the list of waypoint pictures from built-in resources and the user's own files, and lets
 * two custom symbols exchange their files. The constructor adds the built-in pictures first and
 * then one file for each custom number found, so a built-in index equals its symbol's number and
 * custom ones come behind. A map from symbol to index and file name connects the two and is what
 * lookups consult. An exchange works out the new map, renames the files, checks the folder again,
 * and puts the new map in place last, so a failure on the way leaves the old map valid.
 */
#include "UDB/symbols/waypoint_images.h"

#include <algorithm>
#include <iterator>
#include <optional>
#include <tuple>
#include <vector>

#include "WIN/debug_server.h"
#include "WIN/files/folders.h"
#include "WIN/files/found_file.h"
#include "WIN/resource.h"
#include "base/files/file_error.h"
#include "base/files/file_operations.h"
#include "base/files/path.h"
#include "base/string.h"

namespace udb {

namespace {

using base::file::PathComponents_t;
using Hold_t = win::SmartReadWriteMutex_t;

// The numbers start at 0, so the count is also the index of the first custom picture.
constexpr unsigned int cBuiltInCount = static_cast<unsigned int>(Symbol_t::LastBuiltIn) + 1;
constexpr int cLastFileNumber =
    static_cast<int>(Symbol_t::LastCustom) - static_cast<int>(Symbol_t::FirstCustom);
constexpr int cLargestWidth = 16;

// The position of a name here becomes the index of its picture, so the order must be that of the
// symbols' numbers.
std::vector<std::wstring> BuiltInNames() {
    std::vector<std::wstring> names;
    for (unsigned int symbol = 0; symbol < cBuiltInCount; ++symbol) {
        names.push_back(L"wpt_" + std::to_wstring(symbol));
    }
    return names;
}

bool IsCustom(Symbol_t symbol) {
    return symbol >= Symbol_t::FirstCustom && symbol <= Symbol_t::LastCustom;
}

// The shortest form of the number, for a symbol without a file whose spelling could be kept: 507
// gives "7".
std::wstring FileNumber(Symbol_t symbol) {
    return std::to_wstring(static_cast<int>(symbol) - static_cast<int>(Symbol_t::FirstCustom));
}

// Leading zeros are allowed.
std::optional<Symbol_t> SymbolOfFile(const std::wstring& fileName) {
    const std::wstring stem = PathComponents_t(fileName).base;
    if (stem.empty()) {
        return {};
    }
    int number = 0;
    for (const wchar_t character : stem) {
        if (character < L'0' || character > L'9') {
            return {};
        }
        number = number * 10 + (character - L'0');
        // Checked after each digit, so the number can't overflow however long the name is. "0063"
        // passes through 0, 0, 6 and 63 and gives symbol 563, while "64" is refused.
        if (number > cLastFileNumber) {
            return {};
        }
    }
    return Symbol_t{static_cast<int>(Symbol_t::FirstCustom) + number};
}

// The lower, the better; nothing for files that are no pictures.
std::optional<std::size_t> RankOfType(const std::wstring& fileName) {
    constexpr const wchar_t* cExtensions[] = {L".png", L".tga", L".tif", L".tiff",
                                              L".bmp", L".jpg", L".jpeg"};
    const std::wstring extension = PathComponents_t(fileName).extension;
    const auto found = std::ranges::find_if(cExtensions, [&](const wchar_t* known) {
        return base::string::NoCaseEqual(known, extension);
    });
    if (found == std::end(cExtensions)) {
        return {};
    }
    return static_cast<std::size_t>(found - std::begin(cExtensions));
}

// The picture file that counts for each symbol.
std::map<Symbol_t, std::wstring> CustomSymbolFiles(const std::wstring& folder) {
    // By number, type and name, so that nothing depends on the order in which a folder is listed.
    std::vector<std::tuple<Symbol_t, std::size_t, std::wstring>> files;
    for (win::FoundFile_t found(folder + L"?*.*"); found.IsValid(); ++found) {
        const std::wstring name = found.Name();
        const std::optional<Symbol_t> symbol = SymbolOfFile(name);
        const std::optional<std::size_t> rank = RankOfType(name);
        if (symbol && rank && !found.IsDirectory()) {
            files.emplace_back(*symbol, *rank, name);
        }
    }
    // Sorts by symbol first, then rank, then name. With 3.jpg, 07.png and 7.png the order is
    // 3.jpg, 07.png, 7.png.
    std::ranges::sort(files);
    std::map<Symbol_t, std::wstring> first;
    for (const auto& [symbol, rank, name] : files) {
        // Does nothing when the symbol is already there, so the best file of each number stays:
        // 07.png hides 7.png.
        first.try_emplace(symbol, name);
    }
    return first;
}

// Opaque magenta stands for transparent in pictures of types without transparency.
void ClearMagenta(const gdi::Raster_t& pixels) {
    constexpr std::uint32_t cOpaqueMagenta = 0xFFFF00FF;
    // Replaces exact matches alone; a shade next to magenta keeps its colour.
    std::ranges::replace(pixels.Pixels(), cOpaqueMagenta, 0u);
}

gdi::CGImageRef LoadCustomSymbol(const std::wstring& path) {
    const gdi::CGImageRef file = gdi::CoreGraphicsImage_t(path, 0).Picture();
    const gdi::Raster_t pixels(file->Width(), file->Height());
    std::ranges::copy(file->Pixels(), pixels.Pixels().begin());
    // Has to come before the resizing, which would mix magenta with its neighbours and leave a
    // pink rim that no longer matches.
    ClearMagenta(pixels);
    // A picture of 16 by 40 is returned as it is, while one of 32 by 32 is shrunk to 16 by 16.
    const gdi::CGImageRef picture = gdi::CGImage::Adopt(pixels);
    // The height alone is no reason to shrink one.
    return picture->Width() > cLargestWidth ? picture->Resized(cLargestWidth, cLargestWidth)
                                            : picture;
}

struct Rename_t {
    std::wstring from;
    std::wstring to;
};

// Renames files of a folder, and takes all of it back unless told to keep it.
class Renames_t {
public:
    explicit Renames_t(std::wstring folder) : mFolder(std::move(folder)) {}
    ~Renames_t() {
        // Goes backwards, because a later rename may have taken a name that an earlier one had
        // freed. After Keep() the list is empty and nothing is moved.
        for (auto done = mDone.rbegin(); done != mDone.rend(); ++done) {
            base::file::Move(mFolder + done->to, mFolder + done->from);
        }
    }
    Renames_t(const Renames_t&) = delete;
    Renames_t& operator=(const Renames_t&) = delete;

    // A new name may be the old one of another, so all but the first file step aside before.
    void RenameAll(std::vector<Rename_t> files) {
        for (std::size_t index = 1; index < files.size(); ++index) {
            const std::wstring free = base::file::UniqueFileName(L"temp", mFolder);
            Rename({files[index].from, free});
            // The second loop must start from the temporary name, as the old one no longer exists.
            files[index].from = free;
        }
        for (const Rename_t& file : files) {
            Rename(file);
        }
    }
    void Keep() { mDone.clear(); }

private:
    void Rename(const Rename_t& file) {
        // A failed move throws before it is recorded, so the destructor takes back just the
        // renames that took place, steps to temporary names included.
        if (!base::file::Move(mFolder + file.from, mFolder + file.to)) {
            throw base::file::Exception_t(__FILE__, __LINE__, L"can't be renamed to " + file.to,
                                          mFolder + file.from);
        }
        mDone.push_back(file);
    }

    const std::wstring mFolder;
    std::vector<Rename_t> mDone;
};

}  // namespace

// The built-in pictures have to go in first, since lookups take their symbols' numbers as indexes.
WaypointImages_t::WaypointImages_t()
    : DynamicImageList_t(BuiltInNames().data(), cBuiltInCount, L"tiff") {
    LoadCustomSymbols();
}

std::wstring WaypointImages_t::CustomSymbolPath() {
    return win::AppDataPath(win::ResourceString(L"udb", L"IDS_UDB_510", __FILE__, __LINE__));
}

// Takes the lock for reading, so callers in this class must not already hold it for writing.
std::size_t WaypointImages_t::Count() const {
    const Hold_t hold(mLock, Hold_t::Reading);
    return mItems.size();
}

bool WaypointImages_t::IsValidCustomIndex(std::size_t index) const {
    return index >= cBuiltInCount && index < Count();
}

unsigned int WaypointImages_t::SymbolToImageIndex(Symbol_t symbol) const {
    if (symbol >= Symbol_t::FirstBuiltIn && symbol <= Symbol_t::LastBuiltIn) {
        return static_cast<unsigned int>(symbol);
    }
    // Whatever isn't built-in is looked up here, be it a custom symbol, a number from the gap or a
    // negative one, and falls back to the blue flag if absent.
    const auto custom = mCustomSymbols.find(symbol);
    return custom != mCustomSymbols.end() ? custom->second.index
                                          : static_cast<unsigned int>(Symbol_t::BlueFlag);
}

Symbol_t WaypointImages_t::ImageIndexToSymbol(unsigned int index) const {
    if (index < cBuiltInCount) {
        return Symbol_t{static_cast<int>(index)};
    }
    // The map is ordered by symbol, and an exchange can put the indexes out of order, so every
    // entry may have to be compared.
    const auto custom = std::ranges::find_if(
        mCustomSymbols, [&](const auto& entry) { return entry.second.index == index; });
    return custom != mCustomSymbols.end() ? custom->first : Symbol_t::BlueFlag;
}

glo::SmartPtr_t<gdi::DynamicImageListItem_t> WaypointImages_t::ImageItem(Symbol_t symbol) const {
    return DynamicImageList_t::ImageItem(SymbolToImageIndex(symbol));
}

void WaypointImages_t::LoadCustomSymbols() {
    const std::wstring folder = CustomSymbolPath();
    win::EnsureValidPath(folder);
    // The map yields ascending symbols, so a fresh list numbers its custom pictures in that order.
    for (const auto& [symbol, name] : CustomSymbolFiles(folder)) {
        try {
            glo::AutoPtr<gdi::CoreGraphicsImage_t> image =
                std::make_unique<gdi::CoreGraphicsImage_t>(LoadCustomSymbol(folder + name));
            mCustomSymbols[symbol] = {static_cast<unsigned int>(AddImpl(image)), name};
        } catch (const gdi::InvalidImage_t& error) {
            win::DebugServer().PrintStr(
                (L"Custom symbol image did not exist: " + error.Reason() + L"\n").c_str());
            // Thrown on from the constructor, so one unreadable picture means that no list comes
            // into being.
            throw;
        }
    }
}

void WaypointImages_t::ChangeCustomSymbolId(Symbol_t a, Symbol_t b) {
    if (a == b || !IsCustom(a) || !IsCustom(b)) {
        return;
    }
    // Worked out before any file is touched. The member map stays unchanged until all renames have
    // succeeded and been checked.
    CustomSymbols_t changed = Exchanged(a, b);
    std::vector<Rename_t> files;
    // Gives no entry, one or two: a symbol without a picture has no file to rename. The lookup
    // with at() can't fail, because the new map has an entry for each file found here.
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)}) {
        if (const auto own = mCustomSymbols.find(from); own != mCustomSymbols.end()) {
            files.push_back({own->second.fileName, changed.at(to).fileName});
        }
    }
    Renames_t renames(CustomSymbolPath());
    renames.RenameAll(std::move(files));
    // Must follow the renaming, since the folder is listed again, and come before Keep(), since an
    // exception here has to undo the renames.
    CheckThatFileCounts(a, changed);
    CheckThatFileCounts(b, changed);
    renames.Keep();
    mCustomSymbols = std::move(changed);
}

// Each file gets the other's number as it was written, and keeps its type.
WaypointImages_t::CustomSymbols_t WaypointImages_t::Exchanged(Symbol_t a, Symbol_t b) const {
    // Reads the member map and not the changed copy, from which both symbols are erased below.
    const auto numberOf = [this](Symbol_t symbol) {
        const auto own = mCustomSymbols.find(symbol);
        return own == mCustomSymbols.end() ? FileNumber(symbol)
                                           : PathComponents_t(own->second.fileName).base;
    };
    CustomSymbols_t changed = mCustomSymbols;
    changed.erase(a);
    changed.erase(b);
    for (const auto& [from, to] : {std::pair(a, b), std::pair(b, a)}) {
        if (const auto own = mCustomSymbols.find(from); own != mCustomSymbols.end()) {
            const auto& [index, fileName] = own->second;
            // The index goes with the file, so no picture has to be loaded again. From 5.png and
            // 009.jpg come 009.png for the second symbol and 5.jpg for the first.
            changed[to] = {index, numberOf(to) + PathComponents_t(fileName).extension};
        }
    }
    return changed;
}

// An unused file may come before one that has just taken its number.
void WaypointImages_t::CheckThatFileCounts(Symbol_t symbol, const CustomSymbols_t& symbols) {
    const auto own = symbols.find(symbol);
    if (own == symbols.end()) {
        return;
    }
    const std::wstring folder = CustomSymbolPath();
    const auto files = CustomSymbolFiles(folder);
    if (const auto first = files.find(symbol);
        first != files.end() && first->second != own->second.fileName) {
        throw base::file::Exception_t(__FILE__, __LINE__, L"would hide " + own->second.fileName,
                                      folder + first->second);
    }
}

}  // namespace udb
