#pragma once

#include <gtest/gtest.h>

#include <string>
#include <string_view>

#include "BIN/stringstream.h"
#include "DOC/list.h"
#include "DOC/optional.h"
#include "UDB/doc_info.h"

// For the tests of records: their bytes in a document of a chosen form, without its header.
namespace udb::testing {

struct Form_t {
    unsigned short version = 188;
    unsigned short headerVersion = 102;
    std::wstring folder = {};

    doc::Info_t Header() const {
        doc::Info_t header = DatabaseInfo();
        header.dataVersion = {{version}};
        header.headerVersion = {headerVersion};
        return header;
    }
};

// Pairs of hexadecimal digits, and texts in single quotes, each with a zero byte behind it:
// "07000000 'Home' 01".
inline std::string Bytes(std::string_view listing) {
    std::string bytes;
    for (std::size_t at = 0; at < listing.size(); ++at) {
        if (listing[at] == '\'') {
            const std::size_t end = listing.find('\'', at + 1);
            bytes.append(listing.substr(at + 1, end - at - 1)).push_back('\0');
            at = end;
        } else if (listing[at] != ' ' && listing[at] != '\n') {
            const std::string digits(listing.substr(at++, 2));
            bytes.push_back(static_cast<char>(std::stoi(digits, nullptr, 16)));
        }
    }
    return bytes;
}

// What a document begins with.
inline std::string HeaderBytes(const Form_t& form = {}) {
    bin::stringstream stream;
    stream << form.Header();
    return stream.str();
}

template <typename Record>
std::string Written(const Record& record, const Form_t& form = {}) {
    bin::stringstream stream;
    doc::Output_t out(stream, form.Header(), form.folder);
    out << record;
    return stream.str();
}

// A database file with one record, which is made of these parts.
template <typename... Parts>
std::string FileWith(char type, const Parts&... parts) {
    const std::string content = (Written(parts) + ...);
    return HeaderBytes() + Written(static_cast<int>(content.size())) + type + content +
           Bytes("0a000000 58 'EndOfFile'");
}

// False when the stream failed.
template <typename Record>
bool ReadInto(Record& record, const std::string& bytes, const Form_t& form = {}) {
    bin::stringstream stream({bytes.begin(), bytes.end()});
    doc::Input_t in(stream, form.Header(), false, form.folder);
    in >> record;
    return !in.Failed();
}

template <typename Record>
Record Read(const std::string& bytes, const Form_t& form = {}) {
    Record record{};
    EXPECT_TRUE(ReadInto(record, bytes, form));
    return record;
}

// The record is written as these bytes, and what is read from them is written the same again. Cut
// anywhere they are refused, and leave their target as it was.
template <typename Record>
void ExpectStoredAs(const Record& record, const std::string& bytes, const Form_t& form = {}) {
    EXPECT_EQ(Written(record, form), bytes);
    EXPECT_EQ(Written(Read<Record>(bytes, form), form), bytes);
    const std::string untouched = Written(Record{});
    for (std::size_t length = 0; length < bytes.size(); ++length) {
        Record target{};
        EXPECT_FALSE(ReadInto(target, bytes.substr(0, length), form)) << "cut at " << length;
        EXPECT_EQ(Written(target), untouched) << "cut at " << length;
    }
}

}  // namespace udb::testing
