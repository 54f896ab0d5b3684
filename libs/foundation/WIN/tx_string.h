#pragma once

#include <unicode/unistr.h>

#include <cstdarg>
#include <string>
#include <string_view>
#include <vector>

namespace plat {
class Bundle;
}

// The texts of the settings store: UTF-16 with the operations of a desktop string class. Positions
// and lengths count UTF-16 units; a search that finds nothing gives -1. Elsewhere wide strings are
// used, and only made from and into these.
//
// Narrow input is taken as ISO Latin-1, narrow output is in the system encoding.
class TXString {
public:
    TXString() = default;
    TXString(char character);
    TXString(unsigned short unit);
    TXString(wchar_t character);
    TXString(const char* text);
    TXString(const std::string& text);
    TXString(const unsigned short* text);
    TXString(const wchar_t* text);
    TXString(const std::wstring& text);
    explicit TXString(const icu::UnicodeString& text) : mText(text) {}

    template <typename... Arguments>
    bool SetFrom(const Arguments&... arguments) {
        mText = TXString(arguments...).mText;
        return true;
    }
    bool SetFrom(const unsigned short* units, int count);
    bool SetFrom(const wchar_t* characters, int count);
    bool SetFrom(long number);
    bool SetFrom(double number);  // with six digits behind the point
    void Empty() { mText.remove(); }

    const icu::UnicodeString& GetAsNative() const { return mText; }
    std::wstring GetAsWide() const;
    std::string GetAsUtf8() const;
    // The characters stay valid until the next such call on the same object.
    const char* GetAsChars() const;
    const unsigned short* GetAsShorts() const;
    const int* GetAsInts() const;
    explicit operator const char*() const { return GetAsChars(); }
    explicit operator const unsigned short*() const { return GetAsShorts(); }
    explicit operator const int*() const { return GetAsInts(); }
    bool GetAs(long& number) const;    // the number that the text begins with, or 0
    bool GetAs(double& number) const;  // likewise
    int GetLength() const { return mText.length(); }
    bool IsEmpty() const { return mText.isEmpty(); }
    char operator[](int index) const { return GetAsChars()[index]; }

    int Find(const TXString& text, int start = 0) const;
    int ReverseFind(const TXString& text, int start = -1) const;
    int FindNoCase(const TXString& text, int start = 0) const;
    int ReverseFindNoCase(const TXString& text, int start = -1) const;
    int FindOneOf(const TXString& set, int start = 0) const;
    int ReverseFindOneOf(const TXString& set, int start = -1) const;
    int FindOneNotOf(const TXString& set, int start = 0) const;
    int ReverseFindOneNotOf(const TXString& set, int start = -1) const;

    TXString Mid(int first, int count) const;
    TXString Mid(int first) const { return Mid(first, GetLength() - first); }
    TXString Left(int count) const { return Mid(0, count); }
    TXString Right(int count) const { return Mid(GetLength() - count, count); }
    void MakeUpper();
    void MakeLower();
    void MakeReverse();
    int Replace(const TXString& old, const TXString& replacement);  // gives the number replaced
    int Remove(const TXString& text) { return Replace(text, TXString()); }
    void TrimLeft(const TXString& set);
    void TrimRight(const TXString& set);
    void Trim(const TXString& set);
    TXString& operator+=(const TXString& other);

    int Compare(const TXString& other) const;
    int CompareNoCase(const TXString& other) const;

    // Becomes the text for that number in the bundle's main table, or the number itself when there
    // is none. A null bundle is the program's own.
    bool LoadString(int number, const plat::Bundle* bundle = nullptr);
    void Format(const char* format, ...) __attribute__((format(printf, 2, 3)));
    void FormatV(const char* format, va_list arguments);
    // Takes the text of LoadString as the printf format. Narrow arguments are UTF-8 here.
    void Format(int number, const plat::Bundle* bundle, ...);
    void FormatMessage(int number, const plat::Bundle* bundle, ...);

    // Room for writing the narrow form by hand. `ReleaseBuffer` takes it over as the text.
    char* GetBufferSetLength(int length);
    char* GetBuffer(int minimumLength);
    void ReleaseBuffer(int length = -1);
    // Copies as many whole units as fit, of 1, 2 or 4 bytes, and no terminator.
    void FillBuffer(void* destination, int size, int unitSize) const;

    void Debug() const;  // to the standard output

private:
    template <typename Matches>
    int FirstUnit(int start, Matches matches) const;
    template <typename Matches>
    int LastUnit(int start, Matches matches) const;
    void FormatLoaded(int number, const plat::Bundle* bundle, va_list arguments);
    bool Holds(char16_t unit) const { return mText.indexOf(unit) >= 0; }

    icu::UnicodeString mText;
    mutable std::vector<char> mScratch;
};

inline TXString operator+(TXString a, const TXString& b) {
    return a += b;
}
inline bool operator==(const TXString& a, const TXString& b) {
    return a.Compare(b) == 0;
}
inline auto operator<=>(const TXString& a, const TXString& b) {
    return a.Compare(b) <=> 0;
}
