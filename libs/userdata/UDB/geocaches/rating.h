#pragma once

#include <optional>
#include <string>

// Old files hold the ratings of a geocache as texts, in steps of a half.
namespace udb {

std::wstring RatingText(float rating);                    // 3.4 is "3.5", and 2 is "2"
std::optional<float> RatingOf(const std::wstring& text);  // nothing when it is no number

}  // namespace udb
