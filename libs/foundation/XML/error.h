#pragma once

#include "GLO/exception.h"
#include "XML/xerces.h"

namespace xml {

// Whatever goes wrong with a document: it cannot be read, is not valid, or cannot be written.
class Exception_t : public glo::Exception_t {
public:
    Exception_t(const char* sourceFile, unsigned short line, const std::wstring& reason)
        : glo::Exception_t(sourceFile, line, reason) {}
};

// The document is damaged, or its schema does not allow it. The reason tells the place.
class ParseException_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// The document's tree does not allow an operation, such as a name with a blank in it.
class DomException_t : public Exception_t {
public:
    DomException_t(const char* sourceFile, unsigned short line, const std::wstring& reason,
                   short code)
        : Exception_t(sourceFile, line, reason), mCode(code) {}

    short Code() const { return mCode; }  // the parser library's

private:
    short mCode;
};

// The parser or the writer gave up.
class DomLSException_t : public DomException_t {
public:
    using DomException_t::DomException_t;
};

class SaxException_t : public Exception_t {
public:
    using Exception_t::Exception_t;
};

// Throws an exception of the parser library on as ours. The document is named in the reason unless
// its name is empty.
[[noreturn]] void ConvertXmlException(const xercesc::XMLException& error,
                                      const std::wstring& document);
[[noreturn]] void ConvertDomException(const xercesc::DOMException& error,
                                      const std::wstring& document);
[[noreturn]] void ConvertDomLSException(const xercesc::DOMLSException& error,
                                        const std::wstring& informationFromHandler);
[[noreturn]] void ConvertSaxException(const xercesc::SAXException& error,
                                      const std::wstring& document);

}  // namespace xml
