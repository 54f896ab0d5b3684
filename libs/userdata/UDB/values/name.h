#pragma once

#include <compare>
#include <string>

#include "DOC/fwd.h"

namespace udb {

// The name of a record. It never ends in white space, and U+FFFD stands for what is no character.
//
// Keys ignore case: they go by an upper-cased copy, which is the same in every language. There is
// no operator ==, so that callers say which equality they mean.
class Name_t {
public:
    Name_t() = default;
    explicit Name_t(const std::wstring& text) { Str(text); }

    std::wstring Str() const;
    void Str(const std::wstring& text);
    std::wstring UpperStr() const;

    bool Equals(const Name_t& other) const { return mText == other.mText; }  // case counts

    // The order of keys.
    std::weak_ordering Compare(const Name_t& other) const { return mUpper <=> other.mUpper; }
    bool LessThan(const Name_t& other) const { return Compare(other) < 0; }

    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

private:
    // Both in UTF-8, whose order is that of the characters. Usual names then lie in the object
    // itself, so that copying a key, or looking for one in a large table, reads no other memory.
    std::string mText;
    std::string mUpper;
};

}  // namespace udb
