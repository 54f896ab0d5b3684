#pragma once

#include <cstdint>
#include <cstdio>
#include <memory>
#include <string>
#include <system_error>

namespace plat::fs {

// An open file. Like everything in plat/fs.h it returns the system's error code, false when all
// went well.
class File {
public:
    // The values are used by the libraries above.
    enum class Mode {
        Read,
        Write,   // makes a new file or empties an old one
        Append,  // writes go to the end
        ReadUpdate,
        WriteUpdate,
        AppendUpdate,
    };

    // Leaves the position at the start, or at the end of a file to append to. Folders and pipes
    // are refused.
    std::error_code Open(const std::string& path, Mode mode);
    bool IsOpen() const { return mStream != nullptr; }
    // From now on the system gets each write at once. For a file that was just opened.
    void WriteUnbuffered() { std::setvbuf(mStream.get(), nullptr, _IONBF, 0); }
    // From now on the system gets each write at once, and the write returns only when the one
    // before it is on the medium. So whoever counts the writes to a slow device counts what has
    // arrived there. The end still needs a sync.
    void WriteThrough();

    // Whatever happens, the file is closed afterwards. The last bytes may reach the disk only now,
    // so whoever has written must look at the result. The destructor closes too, but can't report
    // errors.
    std::error_code Close();
    // Waits until all that was written has reached the medium. Fails too if an earlier call lost
    // written bytes.
    std::error_code Sync();

    std::uint64_t Size() const { return mSize; }
    std::uint64_t Position() const { return mPosition; }

    // `done` tells how many bytes came: fewer than `count` only at the end of the file.
    std::error_code Read(void* destination, std::uint64_t count, std::uint64_t& done);
    // Asks the system at once, without a seek, and leaves the position where it is. For a file that
    // is only read: what still waits to be written is not seen.
    std::error_code ReadAt(std::uint64_t start, void* destination, std::uint64_t count,
                           std::uint64_t& done) const;
    std::error_code Write(const void* source, std::uint64_t count);
    std::error_code Seek(std::uint64_t position);  // may lie beyond the end

private:
    enum class Last { Neither, Read, Write };
    std::error_code MoveToEnd();
    std::error_code Turn(Last direction);
    std::error_code NoteWriteError();
    // Sends that piece on its way to the medium, and waits for the piece before it.
    std::error_code SendOn(std::uint64_t start, std::uint64_t size);

    struct Closer {
        void operator()(std::FILE* stream) const { std::fclose(stream); }
    };
    std::unique_ptr<std::FILE, Closer> mStream;
    bool mAppends = false;
    Last mLast = Last::Neither;
    std::error_code mWriteError;
    std::uint64_t mSize = 0;
    std::uint64_t mPosition = 0;
    bool mWritesThrough = false;
    std::uint64_t mStartOnItsWay = 0;
    std::uint64_t mSizeOnItsWay = 0;
};

}  // namespace plat::fs
