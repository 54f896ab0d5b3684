#pragma once

#include <cstdint>
#include <ios>
#include <string>

#include "BIN/istream.h"
#include "FIL/file.h"

// The two halves of the file streams. Each has a position of its own in the file, and turns what
// the file throws into the state of the stream.
namespace bin::impl {

class FileReader_t {
public:
    // The bytes read ahead are those of the stream.
    FileReader_t(fil::File_t& file, ios& state, ReadAhead_t& ahead)
        : mFile(file), mState(state), mAhead(ahead) {}

    void Start(std::uint64_t position);  // in a file that was just opened
    void FileChanged();                  // somebody wrote to it

    void Read(void* destination, std::uint64_t count);
    void ReadString(std::string& text);
    void Skip(std::uint64_t count);
    int Peek();
    void Seek(std::uint64_t position);
    void Seek(std::int64_t offset, std::ios_base::seekdir direction);
    std::int64_t Tell() const;  // -1 when the stream is closed or has failed
    std::uint64_t Remaining() const;

private:
    static constexpr std::uint64_t cWindowSize = 16'384;

    std::uint64_t Position() const { return mWindowEnd - (mAhead.last - mAhead.next); }
    void EmptyWindow(std::uint64_t position);  // and goes on from there
    void MoveTo(std::uint64_t position);
    bool CanRead(std::uint64_t count);  // sets failbit when not
    void LookAhead(std::uint64_t count);
    void ReadFile(void* destination, std::uint64_t count);

    fil::File_t& mFile;
    ios& mState;
    ReadAhead_t& mAhead;           // lies in the window
    std::uint64_t mWindowEnd = 0;  // in the file
    char mWindow[cWindowSize];
};

class FileWriter_t {
public:
    FileWriter_t(fil::File_t& file, ios& state) : mFile(file), mState(state) {}

    void Start(std::uint64_t position) { mPosition = position; }
    void Write(const void* source, std::uint64_t count);
    void Seek(std::uint64_t position);
    void Seek(std::int64_t offset, std::ios_base::seekdir direction);
    std::int64_t Tell() const;  // -1 when the stream is closed or has failed

private:
    fil::File_t& mFile;
    ios& mState;
    std::uint64_t mPosition = 0;
};

// False, and badbit, when the file can't be opened.
bool OpenFile(fil::File_t& file, ios& state, const std::wstring& path,
              fil::FileIntf_t::OpenFor_t mode, fil::FileIntf_t::ShareMode_t share);

// Clears the state and sets badbit when the last bytes could not be written.
void CloseFile(fil::File_t& file, ios& state);

}  // namespace bin::impl
