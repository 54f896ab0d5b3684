#pragma once

#include <array>
#include <string>

#include "DOC/fwd.h"
#include "GLO/optional.h"
#include "GLO/time.h"

namespace thr {
class Stack_t;
}

namespace udb {

// The user was at a geocache, and noted it on a device.
struct GeocacheVisit_t {
    // Types up to Last that have no name here are only carried along. An undecided visit says
    // nothing about whether the cache has been found.
    enum class VisitType_t : int { None = 0, Found = 1, Undecided = 3, Last = 4 };
    using Value_t = glo::Optional_t<double>;

    GeocacheVisit_t() = default;
    GeocacheVisit_t(const std::wstring& cacheCode, VisitType_t type, const glo::Time_t& time,
                    const std::wstring& comment, const Value_t& first, const Value_t& second,
                    const Value_t& third, bool flag, const glo::Optional_t<std::wstring>& note);

    bool IsStashfield() const;  // the cache is one of that listing service

    // Unlike other records, a visit whose stream fails half way takes what was read, and the
    // defaults for the rest. An unknown type becomes None.
    void Read(doc::Input_t& in);
    // Throws base::except::OutOfRange_t for a time after January 2038.
    void Write(doc::Output_t& out) const;

    void Push(thr::Stack_t& stack) const;
    void Pop(thr::Stack_t& stack);

    friend bool operator==(const GeocacheVisit_t&, const GeocacheVisit_t&) = default;

    std::wstring cacheCode;  // the name of its waypoint
    VisitType_t type = VisitType_t::None;
    glo::Time_t time;
    std::wstring comment;
    // Values as the device gave them.
    std::array<Value_t, 3> values;
    bool flag = false;
    glo::Optional_t<std::wstring> note;
};

thr::Stack_t& operator<<(thr::Stack_t& stack, const GeocacheVisit_t& visit);
thr::Stack_t& operator>>(thr::Stack_t& stack, GeocacheVisit_t& visit);

}  // namespace udb
