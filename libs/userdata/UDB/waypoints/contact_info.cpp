/*
 * Stores a contact as its value followed by its category, and spreads a list of contacts over the
 * separate texts of a caller. Reading and writing use the same order of fields and have to change
 * together. ContactInfo() looks up each category in lower case, so the names in its table must be
 * in lower case too.
 */
#include "UDB/waypoints/contact_info.h"

#include <map>

#include "DOC/input.h"
#include "DOC/output.h"
#include "GLO/text.h"
#include "UDB/values/string.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithContacts = 109;

}  // namespace

bool ContactInfo_t::LessThan(const ContactInfo_t& other) const {
    return value != other.value ? value < other.value : category.LessThan(other.category);
}

void ContactInfo_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= cFirstVersionWithContacts);
    String_t text;
    OptionalString_t kind;
    in >> text >> kind;
    in.Deliver(ContactInfo_t(text, kind), *this);
}

void ContactInfo_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= cFirstVersionWithContacts);
    out << String_t(value) << OptionalString_t(category);
}

void ContactInfo(std::wstring& phone, std::wstring& phone2, std::wstring& fax, std::wstring& email,
                 std::wstring& homepage, std::wstring& extraInfo,
                 const std::vector<ContactInfo_t>& entries) {
    const std::map<std::wstring, std::wstring*> fields = {{L"phone2", &phone2},
                                                          {L"fax", &fax},
                                                          {L"email", &email},
                                                          {L"homepage", &homepage},
                                                          {L"extrainfo", &extraInfo}};
    // Starting with both phones empty, the "phone" entries "1", "2" and "3" give phone "1" and
    // phone2 "2", and the third is dropped. A "phone2" entry goes through the table instead, so it
    // replaces the second phone even when that is filled.
    for (const ContactInfo_t& entry : entries) {
        if (!entry.category.IsKnown()) {
            continue;
        }
        const std::wstring category = glo::tolowerstr(entry.category.GetValue());
        if (const auto field = fields.find(category); field != fields.end()) {
            *field->second = entry.value;
        } else if (category == L"phone" && (phone.empty() || phone2.empty())) {
            (phone.empty() ? phone : phone2) = entry.value;
        }
    }
}

}  // namespace udb
