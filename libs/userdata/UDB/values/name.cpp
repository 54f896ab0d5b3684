#include "UDB/values/name.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "GLO/text.h"
#include "UDB/values/string.h"
#include "plat/utf8.h"

namespace udb {

std::wstring Name_t::Str() const {
    return plat::ReadableWide(mText);
}

void Name_t::Str(const std::wstring& text) {
    // These six in every locale: a file must give the same keys wherever it is read.
    constexpr wchar_t cWhiteSpace[] = L" \t\n\v\f\r";
    const std::wstring trimmed = text.substr(0, text.find_last_not_of(cWhiteSpace) + 1);
    mText = plat::ReadableUtf8(trimmed);
    mUpper = plat::ReadableUtf8(glo::toupperstr(trimmed));
}

std::wstring Name_t::UpperStr() const {
    return plat::ReadableWide(mUpper);
}

void Name_t::Read(doc::Input_t& in) {
    String_t text;
    in >> text;
    in.Deliver(Name_t(text), *this);
}

void Name_t::Write(doc::Output_t& out) const {
    out << String_t(Str());
}

}  // namespace udb
