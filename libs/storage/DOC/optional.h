#pragma once

#include "DOC/input.h"
#include "DOC/output.h"
#include "GLO/optional.h"
#include "GLO/time_span.h"

// Values that may be unknown: a flag byte, then the value if it is known. Documents with an old
// header hold a filler in the place of an unknown one, which readers drop.
//
// It works for every type with document operators of its own; a new value of that type is the
// filler.
namespace doc {

// A span is stored as its seconds, in a double.
inline Output_t& operator<<(Output_t& out, const glo::TimeSpan_t& span) {
    return out << span.Seconds();
}
inline Input_t& operator>>(Input_t& in, glo::TimeSpan_t& span) {
    double seconds = 0;
    in >> seconds;
    in.Deliver(glo::TimeSpan_t(seconds), span);
    return in;
}

template <typename Value>
Output_t& operator<<(Output_t& out, const glo::Optional_t<Value>& optional) {
    out << optional.IsKnown();
    if (optional.IsKnown()) {
        out << optional.GetValue();
    } else if (out.HasFillers()) {
        out << Value();
    }
    return out;
}

// A time has 32 bits. One that lies beyond them, in 2038 or later, is written as unknown: a single
// one must not keep the rest of the document from being saved.
Output_t& operator<<(Output_t& out, const glo::Optional_t<glo::Time_t>& time);

// The target changes only when all could be read.
template <typename Value>
Input_t& operator>>(Input_t& in, glo::Optional_t<Value>& optional) {
    bool isKnown = false;
    in >> isKnown;
    glo::Optional_t<Value> read;
    if (!in.Stream().fail() && (isKnown || in.HasFillers())) {
        Value value{};
        in >> value;
        if (isKnown) {
            read = value;
        }
    }
    if (!in.Stream().fail()) {
        optional = read;
    }
    return in;
}

// An unknown value of a type that the writer does not know. Since it can't write the filler, the
// process ends on a document that needs one.
void OutputUnknownOptional(Output_t& out);

}  // namespace doc
