/*
 * Stores a visit in a document and carries it between threads. Read() and Write() use the same
 * order of fields, while Pop() reverses that of Push(), since a stack returns the last value
 * first. The stack operators only call these two.
 */
#include "UDB/geocaches/geocache_visit.h"

#include <string_view>

#include "UDB/impl/stack_form.h"
#include "UDB/impl/stored_form.h"

namespace udb {

GeocacheVisit_t::GeocacheVisit_t(const std::wstring& cacheCode, VisitType_t type,
                                 const glo::Time_t& time, const std::wstring& comment,
                                 const Value_t& first, const Value_t& second, const Value_t& third,
                                 bool flag, const glo::Optional_t<std::wstring>& note)
    : cacheCode(cacheCode),
      type(type),
      time(time),
      comment(comment),
      values{first, second, third},
      flag(flag),
      note(note) {}

bool GeocacheVisit_t::IsStashfield() const {
    constexpr std::wstring_view cPrefix = L"OX";
    // A code that is nothing but the prefix does not count.
    return cacheCode.size() > cPrefix.size() && cacheCode.starts_with(cPrefix);
}

void GeocacheVisit_t::Read(doc::Input_t& in) {
    // A stream that has failed already leaves the visit as it was; the reset comes only after
    // this.
    if (in.Failed()) {
        return;
    }
    UseUtf8(in);
    *this = GeocacheVisit_t();
    int number = 0;
    in >> cacheCode >> number >> time >> comment;
    in >> values[0] >> values[1] >> values[2] >> flag >> note;
    // 2 has no name but is kept, being between Found and Last. 7 is out of range, so the type
    // stays at the None of the reset.
    if (const VisitType_t read{number}; read >= VisitType_t::Found && read <= VisitType_t::Last) {
        type = read;
    }
}

void GeocacheVisit_t::Write(doc::Output_t& out) const {
    UseUtf8(out);
    out << cacheCode << static_cast<int>(type) << time << comment;
    out << values[0] << values[1] << values[2] << flag << note;
}

void GeocacheVisit_t::Push(thr::Stack_t& stack) const {
    // Whole seconds in 64 bits, so a time too late for Write() still gets across.
    stack << cacheCode << type << std::int64_t{time.Seconds()} << comment;
    stack << values[0] << values[1] << values[2] << flag << note;
}

void GeocacheVisit_t::Pop(thr::Stack_t& stack) {
    std::int64_t seconds = 0;
    stack >> note >> flag >> values[2] >> values[1] >> values[0];
    stack >> comment >> seconds >> type >> cacheCode;
    time = glo::Time_t(seconds);
}

thr::Stack_t& operator<<(thr::Stack_t& stack, const GeocacheVisit_t& visit) {
    visit.Push(stack);
    return stack;
}

thr::Stack_t& operator>>(thr::Stack_t& stack, GeocacheVisit_t& visit) {
    visit.Pop(stack);
    return stack;
}

}  // namespace udb
