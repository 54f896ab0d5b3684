/*
 * Answers questions about products for the rest of the program: which installed regions a line
 * meets, what a report says, and which name the editions of a map have in common. The name
 * functions build on each other: GetVersionedProductName cuts a name at its version or year,
 * NameOfEditions puts back those later words that do not mark an edition, and
 * AddProductToVersionedProducts groups products by the result. Products and families are looked up
 * in ProductDir(), and InstalledMaps() tells which regions are present.
 */
#include "TDB/utilities.h"

#include <algorithm>
#include <regex>
#include <string_view>

#include "FIL/error.h"
#include "GEO/polyline.h"
#include "GLO/text.h"
#include "TDB/impl/paths.h"
#include "TDB/installed_maps.h"
#include "TDB/map_access.h"
#include "TDB/product_dir.h"
#include "TDB/texts.h"
#include "WIN/encoding.h"
#include "WIN/files/file_operations.h"
#include "base/files/path.h"

namespace tdb {

namespace {

// Erases from a local vector, so the region tree of the product stays as it is.
std::vector<const LeafRegion_t*> InstalledLeaves(const Product_t& product) {
    auto leaves = product.RegionDir()->Leaves();
    std::erase_if(leaves, [&](const LeafRegion_t* leaf) {
        return !InstalledMaps().Contain(product.Id(), leaf->Id());
    });
    return leaves;
}

// A line of n points gives n - 1 boxes; one with fewer than two points gives none, as the loop
// starts at 1.
std::vector<BoundingBox_t> SegmentBoxes(const geo::Polyline_t& line) {
    std::vector<BoundingBox_t> boxes;
    for (std::size_t i = 1; i < line.size(); ++i) {
        geo::Box_t box(line[i - 1], line[i]);
        box.Minimize();
        boxes.emplace_back(box);
    }
    return boxes;
}

bool IsByMaker(const Product_t& product) {
    return std::ranges::any_of(product.Copyrights(), [](const Copyright_t::CopyrightInfo_t& line) {
        return glo::toupperstr(line.text).find(L"BRELKO") != std::wstring::npos;
    });
}

std::wstring TypeInReport(const Product_t& product) {
    if (product.IsCardProduct()) {
        return L"Card";
    }
    const InstallType_t type = product.InstallType();
    // The remaining install types are reported as "Unknown", even though InstallTypeToString has
    // names for them.
    const bool isInstalled = type == InstallType_t::Legacy || type == InstallType_t::Bundle;
    return isInstalled ? InstallTypeToString(type) : L"Unknown";
}

const wchar_t* YesOrNo(bool value) {
    return value ? L"Yes" : L"No";
}

std::wstring Paragraph(const Product_t& product) {
    std::wstring text = L"Map Name: " + product.Name();
    text += IsByMaker(product) ? L" (Brelko Product)" : L"";
    text += L"\nMap Id: " + std::to_wstring(product.Id());
    text += L"\nMap Version: " + product.Version().String();
    text += L"\nMap Type: " + TypeInReport(product);
    text += L"\nCustom Drawn Map: ";
    text += YesOrNo(MapAccess().IsCustomDrawn(product.FamilyId()));
    text += L"\nDigital Elevation Model: ";
    text += YesOrNo(product.HasElevationModel());
    return text + L"\n\n";
}

// Where the name first matches a pattern in which "#" stands for any digit.
std::size_t FindPattern(const std::wstring& name, std::wstring_view pattern) {
    const auto found = std::ranges::search(name, pattern, [](wchar_t letter, wchar_t wanted) {
        return wanted == L'#' ? letter >= L'0' && letter <= L'9' : letter == wanted;
    });
    return found.empty() ? name.npos : found.begin() - name.begin();
}

// What editions of one map differ by: "v3", "2012", "4.10", or the data format. Any other number
// may be a scale, or that of a part or a chart.
bool IsOfEdition(const std::wstring& word) {
    const bool isNamed = word.starts_with(L'v');
    // The bool counts as 1 or 0, so just a leading "v" is skipped. A lone "v" leaves an empty
    // number and is not an edition.
    const std::wstring number = word.substr(isNamed);
    if (number.empty() || number.find_first_not_of(L"0123456789.") != number.npos) {
        return word == L"NT";
    }
    // Without a point, find gives npos, which min turns into the full length. "4.10" has 1 digit
    // before the point and 4 - 1 = 3 characters from there on, so it has two decimals; "24" gives
    // 2 - 2 = 0 and is no edition.
    const std::size_t whole = std::min(number.find(L'.'), number.size());
    const bool isYear = whole == 4 && (number.starts_with(L"19") || number.starts_with(L"20"));
    const bool hasTwoDecimals = number.size() - whole == 3;
    return isNamed || isYear || hasTwoDecimals;
}

// Only whole dates, such as "2024-05-12" or "20240512": a month alone may be a part. One that is a
// version, as in "v2024.05.12", becomes "v0".
std::wstring WithoutDates(const std::wstring& text) {
    const auto dateBehind = [](const std::wstring& before) {
        // The separator is captured and repeated by \2, so "2024-05.12" is no date. That number
        // counts on exactly one group in the text passed as before.
        return new std::wregex(before +
                               L"20[0-9]{2}([-./]?)(0[1-9]|1[0-2])\\2(0[1-9]|[12][0-9]|3[01])"
                               L"(?![0-9])");
    };
    static const auto& version = *dateBehind(L"( v)");
    static const auto& date = *dateBehind(L"(^|[^0-9])");
    // Versions have to go first. The date pattern would keep the "v" of " v2024.05.12" as the
    // character before the date, and a lone "v" would then stay in the name; " v0" is recognized
    // as an edition and dropped.
    return std::regex_replace(std::regex_replace(text, version, L" v0"), date, L"$1");
}

// Points separate words just as spaces do, so "UR 4.1" becomes "Urbiscope", "4" and "1".
std::vector<std::wstring> ComparableWords(const std::wstring& name) {
    std::vector<std::wstring> words = glo::StrTokenize(name, L" .");
    if (words.empty()) {
        return words;
    }
    if (words.front() == L"UR") {
        words.front() = L"Urbiscope";
    }
    words.back() = words.back().substr(0, words.back().rfind(L'0'));
    return words;
}

}  // namespace

// Appends to what the caller's vector already holds, in the order of the leaves.
void GetRegions(const Product_t& product, std::vector<std::uint32_t>& regionIds) {
    for (const LeafRegion_t* leaf : InstalledLeaves(product)) {
        regionIds.push_back(leaf->Id());
    }
}

void GetIntersectingRegions(const geo::Polyline_t& line, const Product_t& product,
                            std::vector<std::uint32_t>& regionIds) {
    // A single point has no segment, so no region could ever match.
    base::Assert(line.size() >= 2);
    const BoundingBox_t whole{geo::Box_t(line)};
    const std::vector<BoundingBox_t> segments = SegmentBoxes(line);
    for (const LeafRegion_t* leaf : InstalledLeaves(product)) {
        const auto meets = [&](const BoundingBox_t& box) {
            return leaf->BoundingBox().Overlaps(box);
        };
        // The box of the whole line is a quick first test. The segment boxes then rule out regions
        // that lie only in an empty corner of it, as beside an L-shaped line. Since boxes are
        // compared, a region that a slanting segment just misses can still be reported.
        if (meets(whole) && std::ranges::any_of(segments, meets)) {
            regionIds.push_back(leaf->Id());
        }
    }
    // Sorting brings equal ids together, as unique removes only neighbours. Ids that the caller
    // passed in are sorted and merged as well.
    std::ranges::sort(regionIds);
    regionIds.erase(std::ranges::unique(regionIds).begin(), regionIds.end());
}

std::wstring FindNoticeFile(const std::wstring& path) {
    const std::wstring language = FindLangCode();
    if (language.empty()) {
        return path;
    }
    const base::file::PathComponents_t parts(path);
    // For "notice.txt" and the language "enu", this looks for "lang/enu/notice.txt" below the
    // directory of the original. If there is none, the original path is returned without a check
    // that it exists.
    const auto translation =
        impl::FindOnDisk(parts.directory + L"lang/" + language + L"/" + parts.BaseExtension());
    return translation && win::FileExists(*translation) ? *translation : path;
}

std::wstring GetProductsString() {
    try {
        std::wstring text = L"\nInstalled Map Products:\n\n";
        for (const Product_t* product : ProductDir().Products()) {
            if (product->Id() != gcNoMapProductId) {
                text += Paragraph(*product);
            }
        }
        return text;
    } catch (const fil::FileNotFound_t&) {
        return L"None specified by application";
    } catch (const std::exception&) {
        return L"None";
    }
}

std::wstring GetVersionedProductName(const Product_t& product) {
    const std::wstring& name = product.Name();
    // The whole name is searched for " v#" before "####" is tried, so "Topo 2012 v3" is cut to
    // "Topo 2012".
    for (const std::wstring_view version : {L" v#", L"####"}) {
        if (const std::size_t start = FindPattern(name, version); start != name.npos) {
            const std::wstring before = name.substr(0, start);
            // If nothing but spaces comes before the match, find_last_not_of gives npos, and
            // adding 1 wraps to 0: the result is empty.
            return before.substr(0, before.find_last_not_of(L' ') + 1);
        }
    }
    return name;
}

std::wstring NameOfEditions(const Product_t& product) {
    std::wstring name = GetVersionedProductName(product);
    // "Topo 1:25000 2012" was cut at its first four digits, to "Topo 1:". The first word of the
    // rest, "25000", is therefore joined on without a space or a test, and "2012" is dropped as a
    // year, which leaves "Topo 1:25000".
    bool isScale = name.ends_with(L"1:");  // it was cut within one
    const std::wstring rest = WithoutDates(product.Name().substr(name.size()));
    for (const std::wstring& word : glo::StrTokenize(rest, L" _-/,()\u00A0")) {
        if (isScale || !IsOfEdition(word)) {
            name += (isScale ? L"" : L" ") + word;
        }
        isScale = false;
    }
    return name.empty() ? product.Name() : name;  // one that is called by its date alone
}

void AddProductToVersionedProducts(const Product_t& product, VersionedProducts_t& products) {
    const std::wstring name = NameOfEditions(product);
    // A new group is made only if the name has none yet; in both cases the iterator leads to the
    // group that takes the product.
    products.try_emplace(name, name).first->second.AddProduct(product);
}

bool NameMatch(const std::wstring& a, const std::wstring& b) {
    const std::vector<std::wstring> words = ComparableWords(a);
    // A name without words matches nothing, not even another such name.
    return !words.empty() && words == ComparableWords(b);
}

bool SupportsNamedTrails(std::uint32_t productId) {
    const Family_t* const family = ProductDir().FamilyIfAny(FamilyIdOf(productId));
    return family != nullptr && family->NamedTrailsFile().has_value();
}

unsigned int ProductEncoding(std::uint32_t productId) {
    try {
        // A missing product and a failed lookup both end at the system's encoding.
        if (const Product_t* product = ProductDir().ProductIfAny(productId)) {
            return product->Encoding();
        }
    } catch (const base::except::Exception_t&) {  // a device's list is read without any product too
    }
    return win::SystemEncoding();
}

}  // namespace tdb
