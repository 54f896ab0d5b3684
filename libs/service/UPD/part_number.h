#pragma once

#include <string>
#include <vector>

namespace upd {

// The part number with its last letters replaced: "006-A0123-05" for "006-A0123-00" and "05".
std::wstring AdjustPartNumber(const std::wstring& partNumber, const std::wstring& suffix);

// The part numbers under which a program is published for this system, the best first.
std::vector<std::wstring> OSPartNumbers(const std::wstring& partNumber);

}  // namespace upd
