#pragma once

#include <chrono>
#include <cstddef>
#include <optional>
#include <string>
#include <vector>

namespace win {

enum class Icon_t { Information, Warning, Stop };

// What a message box shows. All texts are plain, never HTML.
struct Question_t {
    std::wstring message{};
    std::wstring details{};
    std::vector<std::wstring> buttons{};  // at least one, in their order; the first is the default
    Icon_t icon = Icon_t::Information;
    // The button that Escape and closing stand for. Without it, they work only when there is no
    // choice.
    std::optional<std::size_t> escapeButton{};
    std::chrono::duration<double> timeout{};  // the default button answers after it; 0 for never
};

}  // namespace win
