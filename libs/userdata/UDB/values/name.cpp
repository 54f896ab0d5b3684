#include "UDB/values/name.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "GLO/text.h"
#include "UDB/values/string.h"
#include "plat/utf8.h"

namespace udb {

namespace {

// UTF-8 has no form for half of a surrogate pair, say. Such names still differ from each other, so
// that none takes the place of another.
std::string DistinctUtf8(const std::wstring& text) {
    std::string bytes = plat::ReadableUtf8(text);
    if (!plat::IsText(text)) {
        const auto* const characters = reinterpret_cast<const char*>(text.data());
        bytes.append("\xFF").append(characters, text.size() * sizeof(wchar_t));
    }
    return bytes;
}

}  // namespace

void Name_t::Str(const std::wstring& text) {
    // These six in every locale: a file must give the same keys wherever it is read.
    constexpr wchar_t cWhiteSpace[] = L" \t\n\v\f\r";
    mText = text.substr(0, text.find_last_not_of(cWhiteSpace) + 1);
    mUpper = DistinctUtf8(UpperStr());
}

std::wstring Name_t::UpperStr() const {
    return glo::toupperstr(mText);
}

void Name_t::Read(doc::Input_t& in) {
    String_t text;
    in >> text;
    in.Deliver(Name_t(text), *this);
}

void Name_t::Write(doc::Output_t& out) const {
    out << String_t(mText);
}

}  // namespace udb
