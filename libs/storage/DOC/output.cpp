#include "DOC/output.h"

#include "BIN/fstream.h"
#include "base/files/file_error.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace doc {

namespace impl {

// Grows beside the file whose place it is to take.
class NewFile_t {
public:
    explicit NewFile_t(const std::wstring& path)
        : mPath(path),
          mTarget(plat::fs::AfterLinks(plat::ReadableUtf8(path))),
          mBeside(plat::fs::FreeNameBeside(mTarget)),
          mStream(plat::ReadableWide(mBeside)) {
        if (plat::fs::Status old; !plat::fs::GetStatus(mTarget, old)) {
            mIsLocked = plat::fs::IsLocked(old);
            plat::fs::SetMode(mBeside, old.mode);  // as private as the old one
        }
    }

    ~NewFile_t() {
        if (!mIsCommitted) {
            mStream.close();
            plat::fs::Remove(mBeside);
        }
    }

    bin::ostream& Stream() { return mStream; }

    void Commit() {
        const bool isWritten = !mStream.fail();
        mStream.close();
        if (!isWritten || mStream.fail() || mIsLocked || plat::fs::IsFolder(mTarget) ||
            plat::fs::Sync(mBeside) || plat::fs::Replace(mBeside, mTarget)) {
            plat::fs::Remove(mBeside);
            throw base::file::Exception_t(__FILE__, __LINE__, mPath);
        }
        mIsCommitted = true;
    }

private:
    const std::wstring mPath;
    const std::string mTarget;
    const std::string mBeside;
    bin::ofstream mStream;
    bool mIsLocked = false;  // against writing
    bool mIsCommitted = false;
};

}  // namespace impl

Output_t::Output_t(const Info_t& info, const std::wstring& path)
    : Document_t(info, FolderOf(path)),
      mFile(std::make_unique<impl::NewFile_t>(path)),
      mStream(mFile->Stream()) {
    mStream << info;
}

Output_t::Output_t(const Info_t& info, bin::ostream& out) : Output_t(out, info, {}) {
    mStream << info;
}

Output_t::Output_t(bin::ostream& out, const Info_t& info, const std::wstring& folder)
    : Document_t(info, folder), mStream(out) {}

Output_t::~Output_t() = default;

void Output_t::Commit() {
    if (!mFile) {
        throw base::except::Assert_t(__FILE__, __LINE__);
    }
    mFile->Commit();
}

}  // namespace doc
