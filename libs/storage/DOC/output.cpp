#include "DOC/output.h"

#include <optional>

#include "BIN/fstream.h"
#include "base/files/file_error.h"
#include "base/files/replacement.h"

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
        const bool isWritten = !mStream.fail();
        mStream.close();
        if (!isWritten || mStream.fail()) {
            throw base::file::Exception_t(__FILE__, __LINE__, mPath);
        }
        mReplacement->Commit();
    }

private:
    const std::wstring mPath;
    std::optional<base::file::Replacement_t> mReplacement;
    bin::ofstream mStream;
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
    base::Assert(mFile);
    mFile->Commit();
}

}  // namespace doc
