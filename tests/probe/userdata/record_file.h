#pragma once

#include <functional>
#include <string>

#include "DOC/input.h"
#include "DOC/output.h"
#include "probe/commands.h"

namespace udb {
class Track_t;
}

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

// Tracks are read from older versions than they can be written in.
void CheckVersionForTracks(const doc::Info_t& header);

void SimplifyTrack(udb::Track_t& track, std::size_t limit);  // to so many points at most

// Gives the header.
template <typename... Parts>
doc::Info_t ReadRecordFile(const std::string& word, Parts&... parts) {
    return ReadDocument(word, [&](doc::Input_t& in) { (in >> ... >> parts); });
}

template <typename... Parts>
void WriteRecordFile(const std::string& word, const doc::Info_t& header, Answer_t& answer,
                     const Parts&... parts) {
    if constexpr ((std::is_same_v<Parts, udb::Track_t> || ...)) {
        CheckVersionForTracks(header);
    }
    WriteDocument(word, header, answer, [&](doc::Output_t& out) { (out << ... << parts); });
}

template <typename Value>
std::string WordOrNone(const glo::Optional_t<Value>& value) {
    return value.IsKnown() ? WordFrom(value.GetValue()) : "none";
}

}  // namespace probe
