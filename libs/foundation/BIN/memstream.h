#pragma once

#include <limits>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "GLO/smart_ptr.h"

// Streams over memory that belongs to the caller and must outlive them.
namespace bin {

// Without a size it reads whatever it is asked for, and never fails by itself: only for memory that
// we filled ourselves. Always pass the size for bytes from outside. It never sets eof().
class imemstream : public glo::NonCopyable_t, public istream {
public:
    static constexpr std::uint64_t gcUnknownSize = std::numeric_limits<std::uint64_t>::max();

    explicit imemstream(const void* first, std::uint64_t size = gcUnknownSize)
        : mFirst(static_cast<const char*>(first)), mSize(size) {}

    istream& ignore(std::uint64_t count) override;
    istream& ignore_string() override;
    int peek() override;
    istream& seekg(std::uint64_t position) override;
    std::int64_t tellg() override;
    void BinInput(void* destination, std::uint64_t count) override;
    std::uint64_t RemainingSize() override;
    void StringInput(std::string& text) override;

private:
    bool CanRead(std::uint64_t count);  // sets failbit when not

    const char* mFirst;
    std::uint64_t mSize;
    std::uint64_t mPosition = 0;
};

// Checks neither bounds nor its error state: the caller must provide enough memory.
class omemstream : public glo::NonCopyable_t, public ostream {
public:
    explicit omemstream(void* first) : mFirst(static_cast<char*>(first)) {}

    ostream& seekp(std::uint64_t position) override;
    std::int64_t tellp() override;
    void BinOutput(const void* source, std::uint64_t count) override;

private:
    char* mFirst;
    std::uint64_t mPosition = 0;
};

}  // namespace bin
