#pragma once

#include <functional>
#include <string>

#include "DOC/input.h"
#include "DOC/output.h"
#include "probe/commands.h"

// A record file is a document's header and one record, with its key before it if it has one.
//
//     const doc::Info_t header = ReadRecordFile(from, key, waypoint);
//     WriteRecordFile(to, header, answer, key, waypoint);
//
// A stream that fails throws udb::BadStream_t, and a data version that records don't have
// doc::InvalidVersionException_t.
namespace probe {

// The word is a path. With "@" before it, the file is read as a document without a folder.
doc::Info_t ReadDocument(const std::string& word, const std::function<void(doc::Input_t&)>& read);

// The word is a path, whose side folders are made, and the answer is "ok". For "-" the answer is
// the bytes of a document without a folder.
void WriteDocument(const std::string& word, const doc::Info_t& header, Answer_t& answer,
                   const std::function<void(doc::Output_t&)>& write);

// Gives the header.
template <typename... Parts>
doc::Info_t ReadRecordFile(const std::string& word, Parts&... parts) {
    return ReadDocument(word, [&](doc::Input_t& in) { (in >> ... >> parts); });
}

template <typename... Parts>
void WriteRecordFile(const std::string& word, const doc::Info_t& header, Answer_t& answer,
                     const Parts&... parts) {
    WriteDocument(word, header, answer, [&](doc::Output_t& out) { (out << ... << parts); });
}

}  // namespace probe
