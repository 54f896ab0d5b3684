#pragma once

#include <ios>
#include <string>

#include "BIN/impl/file_access.h"
#include "BIN/iostream.h"
#include "FIL/file.h"

// Streams over a file. They throw nothing: a file that can't be opened, read or written sets
// badbit. Closing clears the state, and sets badbit again when the last bytes could not be written:
// to know that a file is complete, close it and then check fail().
namespace bin {

// Unlike std::ifstream, a read of 0 bytes fails: test a count before you read that many. open()
// does not clear the state, so a stream that has failed stays failed.
class ifstream : public glo::NonCopyable_t, public istream {
public:
    using ShareMode_t = fil::FileIntf_t::ShareMode_t;

    ifstream() = default;
    explicit ifstream(const std::wstring& path, ShareMode_t share = fil::FileIntf_t::ShareRead);

    void open(const std::wstring& path, ShareMode_t share = fil::FileIntf_t::ShareRead);
    void close();
    bool isopen() const override { return mFile.IsOpen(); }
    std::uint64_t size() const { return isopen() ? mFile.Size() : 0; }

    istream& ignore(std::uint64_t count) override;
    istream& ignore_string() override;
    int peek() override;
    istream& seekg(std::uint64_t position) override;  // sets or clears eof()
    std::int64_t tellg() override;
    void BinInput(void* destination, std::uint64_t count) override;  // fails for 0 bytes too
    std::uint64_t RemainingSize() override;
    void StringInput(std::string& text) override;

private:
    fil::File_t mFile;
    impl::FileReader_t mReader{mFile, *this, mAhead};
};

// Makes a new file or empties an old one.
class ofstream : public glo::NonCopyable_t, public ostream {
public:
    using ShareMode_t = fil::FileIntf_t::ShareMode_t;

    ofstream() = default;
    explicit ofstream(const std::wstring& path, ShareMode_t share = fil::FileIntf_t::ShareRead);

    void open(const std::wstring& path, ShareMode_t share = fil::FileIntf_t::ShareRead);
    virtual void close();
    bool isopen() const override { return mFile.IsOpen(); }

    ostream& seekp(std::uint64_t position) override;  // fails beyond the end
    std::int64_t tellp() override;
    void BinOutput(const void* source, std::uint64_t count) override;

    virtual ostream& seekp(std::int64_t offset, std::ios_base::seekdir direction);
    // Makes the file longer by bytes of one value; the position stays.
    virtual ostream& expand(std::uint64_t count, unsigned char byte);

private:
    fil::File_t mFile;
    impl::FileWriter_t mWriter{mFile, *this};
};

// Reads and writes one file, with separate read and write positions.
class fstream : public iostream {
public:
    using ShareMode_t = fil::FileIntf_t::ShareMode_t;

    fstream() = default;
    // The modes of the standard streams: `in`, `out`, both, with `trunc`, `app` and `ate`. Opened
    // for `out` alone a file is emptied, for both it is not.
    fstream(const std::wstring& path, std::ios_base::openmode mode,
            ShareMode_t share = fil::FileIntf_t::ShareRead);

    void open(const std::wstring& path, std::ios_base::openmode mode,
              ShareMode_t share = fil::FileIntf_t::ShareRead);
    void close();
    bool isopen() const override { return mFile.IsOpen(); }
    std::uint64_t size() const { return isopen() ? mFile.Size() : 0; }

    istream& ignore(std::uint64_t count) override;
    istream& ignore_string() override;
    int peek() override;
    istream& seekg(std::uint64_t position) override;
    std::int64_t tellg() override;
    void BinInput(void* destination, std::uint64_t count) override;
    std::uint64_t RemainingSize() override;
    void StringInput(std::string& text) override;

    ostream& seekp(std::uint64_t position) override;
    std::int64_t tellp() override;
    void BinOutput(const void* source, std::uint64_t count) override;

    virtual ostream& seekp(std::int64_t offset, std::ios_base::seekdir direction);
    virtual istream& seekg(std::int64_t offset, std::ios_base::seekdir direction);
    virtual ostream& expand(std::uint64_t count, unsigned char byte);

private:
    fil::File_t mFile;
    impl::FileReader_t mReader{mFile, *this, mAhead};
    impl::FileWriter_t mWriter{mFile, *this};
};

}  // namespace bin
