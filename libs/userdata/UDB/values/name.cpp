#include "UDB/values/name.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/values/string.h"
#include "base/string.h"
#include "plat/utf8.h"

namespace udb {

std::wstring Name_t::Str() const {
    return base::string::StrToWStr(mText);
}

void Name_t::Str(const std::wstring& text) {
    // These six in every locale: a file must give the same keys wherever it is read.
    constexpr wchar_t cWhiteSpace[] = L" \t\n\v\f\r";
    mText = plat::ReadableUtf8(text.substr(0, text.find_last_not_of(cWhiteSpace) + 1));
    mUpper = base::string::ToUpper(mText);
}

std::wstring Name_t::UpperStr() const {
    return base::string::StrToWStr(mUpper);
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
