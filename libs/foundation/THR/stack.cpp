/*
 * Keeps values as bytes in a vector whose end is the top of the stack. Texts and exceptions are
 * built from the same Push and Pop, and each reader takes its fields off in the reverse order of
 * the writer. Every Pop checks the size first, and a shortage ends in ReportPopError.
 */
#include "THR/stack.h"

#include <algorithm>
#include <cstdint>
#include <sstream>

#include "GLO/hex_dump.h"

namespace thr {

namespace {

template <typename Text>
Stack_t& PushText(Stack_t& stack, const Text& text) {
    // The characters go first, so that the length is on top and PopText knows how much to take.
    stack.Push(text.data(), text.size() * sizeof(typename Text::value_type));
    return stack << std::uint64_t(text.size());
}

template <typename Text>
Stack_t& PopText(Stack_t& stack, Text& text) {
    constexpr std::size_t cCharacter = sizeof(typename Text::value_type);
    text.clear();
    std::uint64_t length = 0;
    stack >> length;
    // Compared in characters, because the product can wrap: 0x4000000000000001 characters of 4
    // bytes would come to 4 bytes. It also has to come before the resize, or a broken length would
    // decide how much memory is asked for.
    if (length > stack.size() / cCharacter) {
        stack.ReportPopError(length * cCharacter, __FILE__, __LINE__);
    }
    text.resize(length);
    stack.Pop(text.data(), length * cCharacter, __FILE__, __LINE__);
    return stack;
}

}  // namespace

void Stack_t::Push(const void* source, std::size_t count) {
    const auto* bytes = static_cast<const unsigned char*>(source);
    mBytes.insert(mBytes.end(), bytes, bytes + count);
}

void Stack_t::Pop(void* destination, std::size_t count, const char* sourceFile,
                  unsigned short line) {
    if (count > mBytes.size()) {
        ReportPopError(count, sourceFile, line);
    }
    // The block keeps its inner order; only whole values come off in reverse.
    std::copy(mBytes.end() - count, mBytes.end(), static_cast<unsigned char*>(destination));
    mBytes.resize(mBytes.size() - count);
}

void Stack_t::ReportPopError(std::size_t count, const char* sourceFile, unsigned short line) const {
    std::wostringstream dump;
    glo::HexValueDump(mBytes, dump, false);
    BadStackException_t error(sourceFile, line);
    error.AppendToWhat(L"Requested Data Size: " + std::to_wstring(count) + L"\nStack Size: " +
                       std::to_wstring(size()) + L"\nStack Contents:\n" + dump.str());
    throw error;
}

Stack_t& operator<<(Stack_t& stack, const std::string& text) {
    return PushText(stack, text);
}

Stack_t& operator<<(Stack_t& stack, const std::wstring& text) {
    return PushText(stack, text);
}

Stack_t& operator>>(Stack_t& stack, std::string& text) {
    return PopText(stack, text);
}

Stack_t& operator>>(Stack_t& stack, std::wstring& text) {
    return PopText(stack, text);
}

}  // namespace thr

namespace base::except {

thr::Stack_t& operator<<(thr::Stack_t& stack, const Exception_t& exception) {
    return stack << exception.Reason() << exception.SourceFile() << exception.Line()
                 << exception.SubId();
}

thr::Stack_t& operator>>(thr::Stack_t& stack, Exception_t& exception) {
    std::wstring reason;
    std::string sourceFile;
    // Has to be as wide as what Line() returns, or the fields below it come off shifted.
    unsigned short line = 0;
    std::string subId;
    stack >> subId >> line >> sourceFile >> reason;
    // Assigned only when all four fields are off, so a stack that is too short leaves `exception`
    // as it was.
    exception = Exception_t(sourceFile.c_str(), line, reason, subId);
    return stack;
}

}  // namespace base::except
