#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "BIN/ostream.h"
#include "DOC/document.h"
#include "GLO/smart_ptr.h"

namespace doc {

namespace impl {
class NewFile_t;
}

// Writes a binary document of the user's data: a header, then records.
//
// On a path, nothing is saved without Commit(): the destructor discards what was written, and the
// old file stays. The document is written beside the old file, and Commit() puts it in that file's
// place, with the same permissions.
class Output_t : public Document_t, public glo::NonCopyable_t {
public:
    // Writes the header. Throws base::file::Exception_t where no file can be made.
    Output_t(const Info_t& info, const std::wstring& path);
    Output_t(const Info_t& info, bin::ostream& out);
    // For a record inside a document: its content, written with the header of the whole.
    Output_t(bin::ostream& out, Output_t& document);
    // For a record outside of any document. Nothing commits it, so it doesn't hold back
    // AfterCommit().
    Output_t(bin::ostream& out, const Info_t& info, const std::wstring& folder);
    ~Output_t();

    bin::ostream& Stream() { return mStream; }

    // Only for a document on a path. When anything could not be written it throws
    // base::file::Exception_t, and the old file is still there. Only when the very last step fails,
    // which waits until the new name is on the medium, the new one is. See also LackSideFile().
    void Commit();

    // Makes a file that records of the document name. Commit() waits until it is on the medium
    // before the document takes its place. With a document that is never saved it is removed.
    // Throws base::file::Exception_t when it can't be written.
    void WriteSideFile(const std::wstring& path, const std::string& content);
    // Makes a folder for such files, if it can. One that can't be made shows when a file is to be
    // written there.
    void MakeSideFolder(const std::wstring& path);
    // For a file that records of the document name, and that can't be read where it has to be
    // copied from. No document is replaced by one that lacks it. Where there is none, Commit()
    // saves the new one all the same, since it may be the last copy, and then throws SavedInPart_t.
    void LackSideFile(const std::wstring& path);
    // For what must not happen unless the document is saved. The step runs at the end of Commit().
    void AfterCommit(std::function<void()> step);

private:
    std::wstring WhatIsLacking() const;

    std::unique_ptr<impl::NewFile_t> mFile;
    bin::ostream& mStream;
    Output_t* mDocument = nullptr;  // that this one is nested in
    std::vector<std::function<void()>> mStepsAfterCommit;
    std::vector<std::wstring> mLackingFiles;
};

template <PlainValue_t Value>
Output_t& operator<<(Output_t& out, const Value& value) {
    out.Stream() << value;
    return out;
}

template <typename Record>
requires requires(const Record& record, Output_t& out) {
    record.Write(out);
}
Output_t& operator<<(Output_t& out, const Record& record) {
    record.Write(out);
    return out;
}

}  // namespace doc
