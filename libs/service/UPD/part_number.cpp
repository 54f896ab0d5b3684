/*
 * Derives part numbers by overwriting the end of a given one, and lists those that suit the
 * running system, highest suffix first.
 */
#include "UPD/part_number.h"

#include "base/os_version.h"

namespace upd {

std::wstring AdjustPartNumber(const std::wstring& partNumber, const std::wstring& suffix) {
    // A suffix longer than the number replaces nothing and is appended whole: "06" with "012"
    // gives "06012". The check also keeps the unsigned subtraction from wrapping.
    const std::size_t kept =
        suffix.size() <= partNumber.size() ? partNumber.size() - suffix.size() : partNumber.size();
    return partNumber.substr(0, kept) + suffix;
}

std::vector<std::wstring> OSPartNumbers(const std::wstring& partNumber) {
    std::vector<std::wstring> partNumbers;
    if (base::system::OsVersionIsSnowLeopardOrGreater()) {
        partNumbers.push_back(AdjustPartNumber(partNumber, L"06"));
    }
    if (base::system::OsVersionIsLeopardOrGreater()) {
        partNumbers.push_back(AdjustPartNumber(partNumber, L"05"));
    }
    // Added whatever the system is, so the list is never empty.
    partNumbers.push_back(AdjustPartNumber(partNumber, L"04"));
    return partNumbers;
}

}  // namespace upd
