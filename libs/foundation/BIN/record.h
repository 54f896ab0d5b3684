#pragma once

#include "BIN/stringstream.h"

// Most binary files are sequences of records, each with a letter for its type, a length and the
// content. So a reader can read a record as a whole, and skip the types that it does not know.
//
//     bin::record_t record('A');            bin::record_t record('\0');
//     record << width << height;            in >> record;
//     out << record;                        if (!in.fail() && record.type == 'A') {
//                                               record >> width >> height;
//
// A reader checks the outer stream after reading the record, and the record after reading its
// fields. When those are damaged, it sets badbit on the outer stream.
namespace bin {

// A record: length in 32 bits, letter, content.
class record_t : public stringstream {
public:
    explicit record_t(const char& type) : type(type) {}
    char type;
};

// A record in the older form: letter, length in 16 bits, content.
class oldrecord_t : public stringstream {
public:
    explicit oldrecord_t(const char& type) : type(type) {}
    char type;
};

// Writing a record throws base::except::OutOfRange_t, and writes nothing, when the length does not
// fit.
ostream& operator<<(ostream& out, record_t& record);
ostream& operator<<(ostream& out, oldrecord_t& record);

// A record that is cut short sets badbit and failbit. It then holds the bytes that were there; when
// even its length or letter was missing, it stays as it was.
istream& operator>>(istream& in, record_t& record);
istream& operator>>(istream& in, oldrecord_t& record);

}  // namespace bin
