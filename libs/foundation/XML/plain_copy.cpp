/*
 * Turns a document's parse events straight back into markup, so no tree of it is built.
 * `ReadPlainly` drives the copier, whose formatter encodes what it is given as UTF-8 and passes
 * the bytes on to the output file. What the copier doesn't write is missing from the copy, such as
 * the XML declaration and the document type. The file must be closed explicitly at the end, since
 * write errors are reported only there.
 */
#include "XML/plain_copy.h"

#include <fstream>
#include <xercesc/framework/XMLFormatter.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/util/XMLString.hpp>

#include "XML/error.h"
#include "XML/library.h"
#include "XML/plain_reader.h"
#include "base/files/path.h"

namespace xml {

namespace {

using xercesc::XMLFormatter;

class File_t : public xercesc::XMLFormatTarget {
public:
    explicit File_t(const std::wstring& path)
        : mFile(base::file::SystemPath(path), std::ios::binary) {}

    void writeChars(const XMLByte* bytes, XMLSize_t count, XMLFormatter* /*formatter*/) override {
        mFile.write(reinterpret_cast<const char*>(bytes), static_cast<std::streamsize>(count));
    }
    void Close() {
        mFile.close();
        // A failed write only marks the stream, and closing flushes what is still buffered, so one
        // check here covers both.
        if (!mFile) {
            throw Exception_t(__FILE__, __LINE__, L"Cannot write the copy of a document");
        }
    }

private:
    std::ofstream mFile;
};

class Copier_t : public PlainHandler_t {
public:
    explicit Copier_t(File_t& file) : mOut("UTF-8", &file) {}

    void Start(const XMLCh* name, const xercesc::Attributes& attributes) override {
        mOut << XMLFormatter::NoEscapes << u"<" << name;
        for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
            mOut << XMLFormatter::NoEscapes << u" " << attributes.getQName(i) << u"=\""
                 << XMLFormatter::AttrEscapes << attributes.getValue(i) << XMLFormatter::NoEscapes
                 << u"\"";
        }
        mOut << u">";
    }
    // Written for an empty element too: `<b/>` becomes `<b></b>`.
    void End(const XMLCh* name) override {
        mOut << XMLFormatter::NoEscapes << u"</" << name << u">";
    }
    void Text(const XMLCh* text, XMLSize_t length) override {
        mOut.formatBuf(text, length, XMLFormatter::CharEscapes);
    }
    void comment(const XMLCh* text, XMLSize_t length) override {
        // The base class counts only elements and text, so without this an entity could repeat
        // comments beyond the limit.
        Count(length);
        mOut << XMLFormatter::NoEscapes << u"<!--" << text << u"-->";
    }
    void processingInstruction(const XMLCh* target, const XMLCh* data) override {
        Count(xercesc::XMLString::stringLen(data));
        mOut << XMLFormatter::NoEscapes << u"<?" << target << u" " << data << u"?>";
    }

private:
    XMLFormatter mOut;
};

}  // namespace

void WritePlainCopy(const std::wstring& from, const std::wstring& to) {
    // Comes first, so that the parser library runs before the formatter is made and until it is
    // gone.
    const Lib_t hold;
    File_t output(to);
    Copier_t copier(output);
    ReadPlainly(from, copier);
    output.Close();
}

}  // namespace xml
