#pragma once

#include <cstddef>
#include <span>
#include <string>
#include <type_traits>
#include <vector>

#include "THR/exception.h"

namespace thr {

// Values on their way to another thread: a stack of bytes, from which they come off in the reverse
// order.
//
//     stack << name << count;
//     stack >> count >> name;
//
// A class that travels this way has operators or `Push` and `Pop` members of its own, which do the
// same with its fields. A list is its elements and then their number.
class Stack_t {
public:
    Stack_t() = default;
    explicit Stack_t(std::span<const unsigned char> bytes) : mBytes(bytes.begin(), bytes.end()) {}

    void Push(const void* source, std::size_t count);
    // Takes bytes off the end. When there are fewer it takes none and throws BadStackException_t,
    // which names the given place.
    void Pop(void* destination, std::size_t count, const char* sourceFile, unsigned short line);
    // Throws BadStackException_t with a dump of the stack.
    [[noreturn]] void ReportPopError(std::size_t count, const char* sourceFile,
                                     unsigned short line) const;

    bool empty() const { return mBytes.empty(); }
    std::size_t size() const { return mBytes.size(); }
    std::span<const unsigned char> Bytes() const { return mBytes; }

private:
    std::vector<unsigned char> mBytes;
};

// Types that are pushed as their bytes in memory. Character pointers are pushed as texts instead.
template <typename Type>
concept PlainValue_t = std::is_arithmetic_v<Type> || std::is_enum_v<Type> ||
    (std::is_pointer_v<Type> && !std::is_convertible_v<Type, std::string> &&
     !std::is_convertible_v<Type, std::wstring>);

template <PlainValue_t Type>
Stack_t& operator<<(Stack_t& stack, Type value) {
    stack.Push(&value, sizeof value);
    return stack;
}

template <PlainValue_t Type>
Stack_t& operator>>(Stack_t& stack, Type& value) {
    stack.Pop(&value, sizeof value, __FILE__, __LINE__);
    return stack;
}

// Texts travel as their characters and then their length.
Stack_t& operator<<(Stack_t& stack, const std::string& text);
Stack_t& operator<<(Stack_t& stack, const std::wstring& text);
Stack_t& operator>>(Stack_t& stack, std::string& text);
Stack_t& operator>>(Stack_t& stack, std::wstring& text);

}  // namespace thr

namespace base::except {

// Pushes everything but the recorded call stack.
thr::Stack_t& operator<<(thr::Stack_t& stack, const Exception_t& exception);
thr::Stack_t& operator>>(thr::Stack_t& stack, Exception_t& exception);

}  // namespace base::except
