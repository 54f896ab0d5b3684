#include "DOC/output.h"

#include <exception>
#include <optional>
#include <utility>

#include "BIN/fstream.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "base/files/replacement.h"
#include "plat/fs.h"

namespace doc {

namespace impl {

class NewFile_t {
public:
    explicit NewFile_t(const std::wstring& path) : mPath(path) {
        try {
            mStream.open(mReplacement.emplace(path).Path());
        } catch (const base::file::Exception_t&) {  // Commit() reports every failure
            mStream.setstate(bin::ios::failbit);
        }
    }

    bin::ostream& Stream() { return mStream; }

    void Commit() {
        Close();
        mReplacement->Commit();
    }

    void Finish() {
        Close();
        if (plat::fs::Sync(base::file::SystemPath(mReplacement->Path()))) {
            throw base::file::Exception_t(__FILE__, __LINE__, mPath);
        }
    }

private:
    void Close() {
        if (mIsClosed) {
            return;
        }
        const bool isWritten = !mStream.fail();
        mStream.close();
        if (!isWritten || mStream.fail()) {
            throw base::file::Exception_t(__FILE__, __LINE__, mPath);
        }
        mIsClosed = true;
    }

    const std::wstring mPath;
    std::optional<base::file::Replacement_t> mReplacement;
    bin::ofstream mStream;
    bool mIsClosed = false;  // with everything written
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

Output_t::Output_t(bin::ostream& out, Output_t& document)
    : Document_t(document.Info(), document.Folder()), mStream(out), mDocument(&document) {}

Output_t::Output_t(bin::ostream& out, const Info_t& info, const std::wstring& folder)
    : Document_t(info, folder), mStream(out) {}

Output_t::~Output_t() = default;

void Output_t::Commit() {
    base::Assert(mFile);
    mFile->Commit();
    std::exception_ptr failure;
    for (const std::function<void()>& step : std::exchange(mStepsAfterCommit, {})) {
        try {
            step();
        } catch (...) {
            failure = failure ? failure : std::current_exception();
        }
    }
    if (failure) {
        std::rethrow_exception(failure);
    }
}

void Output_t::Finish() {
    base::Assert(mFile);
    mFile->Finish();
}

void Output_t::AfterCommit(std::function<void()> step) {
    if (mDocument) {
        mDocument->AfterCommit(std::move(step));
    } else if (mFile) {
        mStepsAfterCommit.push_back(std::move(step));
    } else {
        step();
    }
}

}  // namespace doc
