#pragma once

#include <cstdint>
#include <string>

#include "BIN/istream.h"
#include "BIN/ostream.h"
#include "DSK/impl/file_buffer.h"

// Streams over an open file buffer, each with a position of its own. Unlike other streams they let
// the errors of the buffer and its storage pass as exceptions.
namespace dsk {

class IFileBufStream_t : public glo::NonCopyable_t, public bin::istream {
public:
    IFileBufStream_t(FileBuffer_t& buffer, std::uint64_t position)
        : mBuffer(buffer), mPosition(position) {}

    bin::istream& ignore(std::uint64_t count) override;
    bin::istream& ignore_string() override;
    int peek() override;
    bin::istream& seekg(std::uint64_t position) override;  // fails beyond the end
    std::int64_t tellg() override;
    void BinInput(void* destination, std::uint64_t count) override;
    std::uint64_t RemainingSize() override;
    void StringInput(std::string& text) override;  // the end of the file ends a text too
    bool isopen() const override { return mBuffer.IsOpen(); }

private:
    void NoteEnd();

    FileBuffer_t& mBuffer;
    std::uint64_t mPosition;
};

// Writing at the end makes the file grow.
class OFileBufStream_t : public glo::NonCopyable_t, public bin::ostream {
public:
    OFileBufStream_t(FileBuffer_t& buffer, std::uint64_t position)
        : mBuffer(buffer), mPosition(position) {}

    bin::ostream& seekp(std::uint64_t position) override;  // fails beyond the end
    std::int64_t tellp() override;
    void BinOutput(const void* source, std::uint64_t count) override;
    bool isopen() const override { return mBuffer.IsOpen(); }

private:
    FileBuffer_t& mBuffer;
    std::uint64_t mPosition;
};

}  // namespace dsk
