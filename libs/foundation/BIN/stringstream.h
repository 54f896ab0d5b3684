#pragma once

#include <string>
#include <vector>

#include "BIN/iostream.h"
#include "GLO/smart_ptr.h"

namespace bin {

// Reads and writes its own buffer, with separate read and write positions.
class stringstream : public glo::NonCopyable_t, public iostream {
public:
    stringstream() = default;
    explicit stringstream(const std::vector<char>& bytes) : mBuffer(bytes) {}

    std::vector<char>& Buffer() { return mBuffer; }
    const std::vector<char>& Buffer() const { return mBuffer; }
    std::string str() const { return {mBuffer.begin(), mBuffer.end()}; }

    istream& ignore(std::uint64_t count) override;
    istream& ignore_string() override;
    int peek() override;
    istream& seekg(std::uint64_t position) override;
    std::int64_t tellg() override;
    void BinInput(void* destination, std::uint64_t count) override;
    std::uint64_t RemainingSize() override;
    void StringInput(std::string& text) override;

    // Seeking beyond the end fills the gap with zeros.
    ostream& seekp(std::uint64_t position) override;
    std::int64_t tellp() override;
    void BinOutput(const void* source, std::uint64_t count) override;

private:
    bool CanRead(std::uint64_t count);  // sets failbit when not
    void Advance(std::uint64_t count);

    std::vector<char> mBuffer;
    std::uint64_t mGet = 0;
    std::uint64_t mPut = 0;
};

}  // namespace bin
