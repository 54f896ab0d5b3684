#include "UDB/values/string.h"

#include "DOC/optional.h"
#include "WIN/encoding.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionInUtf8 = 109;

unsigned int EncodingOf(const doc::Document_t& document) {
    return document.DataVersion() >= cFirstVersionInUtf8 ? win::Utf8Encoding()
                                                         : win::SystemEncoding();
}

}  // namespace

void String_t::Read(doc::Input_t& in) {
    in.Stream().encodingg(EncodingOf(in));
    in.Stream() >> *this;
}

void String_t::Write(doc::Output_t& out) const {
    out.Stream().encodingp(EncodingOf(out));
    out.Stream() << *this;
}

void OptionalString_t::Read(doc::Input_t& in) {
    glo::Optional_t<String_t> text;
    in >> text;
    if (text.IsKnown()) {
        SetValue(text.GetValue());
    }
}

void OptionalString_t::Write(doc::Output_t& out) const {
    glo::Optional_t<String_t> text;
    if (IsKnown()) {
        text = String_t(GetValue());
    }
    out << text;
}

}  // namespace udb
