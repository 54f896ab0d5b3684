#pragma once

#include <cstdint>
#include <set>
#include <string>

namespace bin {
class istream;
}

namespace tdb {

// The copyright lines of a product, in the order of their texts. Of two lines with one text the
// first stays.
class Copyright_t {
public:
    struct CopyrightInfo_t {
        explicit CopyrightInfo_t(const std::wstring& text);  // a line that is shown
        CopyrightInfo_t(const std::wstring& text, std::uint32_t flagWord);
        CopyrightInfo_t(const std::wstring& text, bool isHidden, bool isEnabled, bool flag2,
                        bool flag1, bool flag4, bool flag3, float number);

        bool IsShown() const { return isEnabled && !isHidden; }
        bool operator<(const CopyrightInfo_t& other) const { return text < other.text; }

        // The numbered flags and the number are carried for those who draw and print maps.
        bool flag1;
        bool flag2;
        bool flag3;
        bool flag4;
        bool isHidden;
        bool isEnabled;
        std::wstring text;
        float number;
    };

    // Replaces the lines by those of the next record, in the stream's encoding:
    //
    //     'C'   texts
    //     'D'   pairs of a 32-bit flag word and a text
    //
    // Throws BadProductInstallation_t for another type, and for a flag word without its text.
    void Read(bin::istream& in);

    void AddCopyright(const std::wstring& text) { mLines.emplace(text); }
    void AddShownCopyrights(const Copyright_t& other);  // their texts, without their flags

    auto begin() const { return mLines.begin(); }
    auto end() const { return mLines.end(); }
    std::size_t size() const { return mLines.size(); }
    bool empty() const { return mLines.empty(); }

private:
    void ReadPlainLines(bin::istream& record);
    void ReadFlaggedLines(bin::istream& record);

    std::set<CopyrightInfo_t> mLines;
};

// The line of a product whose file has none.
inline constexpr wchar_t gcDefaultCopyright[] = L"© 1995-1999 Brelko";

}  // namespace tdb
