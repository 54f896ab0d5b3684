#pragma once

#include <functional>
#include <iosfwd>
#include <map>
#include <stdexcept>

#include "FITEX/fit/mesg.h"

// Reading FIT files. Both classes read from the stream's position to its end.
namespace fit {

// All that a bad file can cause.
class RuntimeException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

class Decode {
public:
    // Whether the stream holds one or more whole files with the right checksums, and nothing else.
    // Their records are not looked at.
    bool CheckIntegrity(std::istream& in) const;
    // Hands over every message. Fields that the profile lacks, that have an unknown type, or whose
    // size does not fit their type are left out. Throws RuntimeException.
    void Read(std::istream& in, const std::function<void(const Mesg&)>& take) const;
};

template <MesgNum_t Kind>
class MesgListener_t {
public:
    virtual ~MesgListener_t() = default;
    virtual void OnMesg(MesgOf_t<Kind>& message) = 0;
};

using CourseMesgListener = MesgListener_t<MesgNum_t::Course>;
using GpsMetadataMesgListener = MesgListener_t<MesgNum_t::GpsMetadata>;
using LocationMesgListener = MesgListener_t<MesgNum_t::Location>;
using RecordMesgListener = MesgListener_t<MesgNum_t::Record>;
using SessionMesgListener = MesgListener_t<MesgNum_t::Session>;

// Gives each message of a file to the listeners of its kind, which it does not own.
class MesgBroadcaster {
public:
    template <MesgNum_t Kind>
    void AddListener(MesgListener_t<Kind>& listener) {
        mListeners.emplace(Kind, [&listener](const Mesg& message) {
            MesgOf_t<Kind> copy(message);
            listener.OnMesg(copy);
        });
    }

    void Run(std::istream& in) const;  // throws RuntimeException, and what the listeners throw

private:
    std::multimap<MesgNum_t, std::function<void(const Mesg&)>> mListeners;
};

}  // namespace fit
