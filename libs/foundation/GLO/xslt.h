#pragma once

#include <map>
#include <string>
#include <utility>

#include "GLO/exception.h"

// Turns one XML file into another by a style sheet (XSLT 1.0). The exchange formats bring older and
// foreign documents into the form that their readers know this way. The calls run the system's XSLT
// processor as a child process and wait for it. It gets what our own parser reads from the file, so
// that no entity brings the content of another one into the result.
namespace glo {

// The reason is the path of the file that it concerns.
class XsltException_t : public Exception_t {
public:
    XsltException_t(const std::wstring& reason, const char* sourceFile, unsigned short line)
        : Exception_t(sourceFile, line, reason) {}
};

class XsltOutOfMemoryException_t : public XsltException_t {
public:
    using XsltException_t::XsltException_t;
};

// A sheet among the program's resources: the library that it belongs to, and its file name, which
// alone finds it: {L"dxh", L"SW2toGPX11.xsl"}.
using XsltSheet_t = std::pair<const wchar_t*, const wchar_t*>;

using XsltParameters_t = std::map<std::wstring, std::wstring>;

void TransformXmlFile(const std::wstring& from, const std::wstring& to, const XsltSheet_t& sheet);
// Transforms a file in place. A failure leaves it as it was.
void TransformXmlFile(const std::wstring& path, const XsltSheet_t& sheet);
// Transforms a file with a sheet from a file URL, escaped or not; base::file::Exception_t when the
// sheet cannot be read. The sheet gets the parameters as texts, whatever they hold.
void TransformXmlFile(const std::wstring& from, const std::wstring& to,
                      const std::wstring& sheetUrl, const XsltParameters_t& parameters);

}  // namespace glo

class GLOXmlTransformer {
public:
    enum Result_t : int { Done = 0, Failed = 1, CannotWrite = 2, OutOfMemory = 3 };
    static int transformXmlFile(const std::wstring& from, const std::wstring& to,
                                const std::wstring& sheetText,
                                const glo::XsltParameters_t& parameters);
};
