#pragma once

#include <string>
#include <vector>

#include "DOC/fwd.h"
#include "GLO/optional.h"

namespace udb {

// One way to reach the people at a waypoint: a phone number, an address on the web, or free text.
struct ContactInfo_t {
    ContactInfo_t() = default;
    ContactInfo_t(const std::wstring& value, const glo::Optional_t<std::wstring>& category)
        : value(value), category(category) {}

    bool Equals(const ContactInfo_t& other) const { return *this == other; }
    bool LessThan(const ContactInfo_t& other) const;  // by value, then by category
    friend bool operator==(const ContactInfo_t&, const ContactInfo_t&) = default;

    // Only for documents from version 109 on.
    void Read(doc::Input_t& in);
    void Write(doc::Output_t& out) const;

    std::wstring value;
    glo::Optional_t<std::wstring> category;  // what the value is: "phone", "email" ...
};

// Sorts entries by their categories, whatever the case. A later entry replaces an earlier one,
// except that a "phone" takes the first of the two phones that is still empty. Texts without an
// entry stay as they are.
void ContactInfo(std::wstring& phone, std::wstring& phone2, std::wstring& fax, std::wstring& email,
                 std::wstring& homepage, std::wstring& extraInfo,
                 const std::vector<ContactInfo_t>& entries);

}  // namespace udb
