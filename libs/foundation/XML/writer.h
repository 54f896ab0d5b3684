#pragma once

#include <string>

#include "GLO/auto_ptr.h"
#include "GLO/smart_ptr.h"
#include "XML/document.h"
#include "XML/library.h"

namespace xml {

// Where a document is written to.
class OStream_t : public glo::NonCopyable_t {
public:
    virtual ~OStream_t() = default;
    virtual xercesc::XMLFormatTarget& OutputTarget() = 0;
    // Called when a document has been written to the end.
    virtual void Complete() {}

private:
    Lib_t mHold;
};

class OStringStream_t : public OStream_t {
public:
    OStringStream_t();
    ~OStringStream_t() override;
    xercesc::XMLFormatTarget& OutputTarget() override;

    std::string Str() const;  // what was written so far, in UTF-8

private:
    glo::AutoPtr<xercesc::MemBufFormatTarget> mTarget;
};

// Writes a file, which takes the place of the old one once the whole document is there. Until then,
// and whenever something fails, the old file stays as it is.
class OFileStream_t : public OStream_t {
public:
    explicit OFileStream_t(const std::wstring& path) : mPath(path) {}
    xercesc::XMLFormatTarget& OutputTarget() override { return mContent.OutputTarget(); }
    void Complete() override;  // throws xml::Exception_t when the file cannot be written

private:
    std::wstring mPath;
    OStringStream_t mContent;
};

class WriterImpl_t;

// Writes documents as UTF-8 without a byte-order mark, indented. One writer may write several, one
// after the other.
class Writer_t : public glo::NonCopyable_t {
public:
    Writer_t();
    ~Writer_t();

    // Throws xml::Exception_t, also when the document holds a character that XML can't represent;
    // see WritableText.
    void Write(OStream_t& output, const DomDocument_t& document) const;

private:
    glo::AutoPtr<WriterImpl_t> mImplementation;
};

}  // namespace xml
