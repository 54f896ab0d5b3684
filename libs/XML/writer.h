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

private:
    Lib_t mHold;
};

// The file is created, or emptied, when the stream is made, and complete once a document has been
// written. Throws xml::Exception_t when the file cannot be written.
class OFileStream_t : public OStream_t {
public:
    explicit OFileStream_t(const std::wstring& path);
    ~OFileStream_t() override;
    xercesc::XMLFormatTarget& OutputTarget() override;

private:
    class Target_t;
    glo::AutoPtr<Target_t> mTarget;
};

class OStringStream_t : public OStream_t {
public:
    OStringStream_t();
    ~OStringStream_t() override;
    xercesc::XMLFormatTarget& OutputTarget() override;

    std::string Str() const;  // what was written so far, in UTF-8

private:
    class Target_t;
    glo::AutoPtr<Target_t> mTarget;
};

class WriterImpl_t;

// Writes documents as UTF-8 without a byte-order mark, indented. One writer may write several, one
// after the other.
class Writer_t : public glo::NonCopyable_t {
public:
    Writer_t();
    ~Writer_t();

    // False when the document holds what XML has no form for, such as a control character; the
    // output then ends in the middle. Throws xml::Exception_t when the output fails.
    bool Write(OStream_t& output, const DomDocument_t& document) const;
    // What the parser library said about the last document that could not be written.
    const std::wstring& Error() const;

private:
    glo::AutoPtr<WriterImpl_t> mImplementation;
};

}  // namespace xml
