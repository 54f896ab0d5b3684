#include "XML/plain_copy.h"

#include <algorithm>
#include <fstream>
#include <xercesc/framework/LocalFileInputSource.hpp>
#include <xercesc/framework/XMLFormatter.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>

#include "XML/error.h"
#include "XML/impl/parser_call.h"
#include "XML/impl/stream_parser.h"
#include "XML/library.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace xml {

namespace {

using xercesc::XMLFormatter;

// Entities that refer to each other could fill the disk.
std::uint64_t LargestCopy(const std::wstring& path) {
    constexpr std::uint64_t cAlwaysAllowed = 10'000'000, cGrowth = 10;
    plat::fs::Status status;
    plat::fs::GetStatus(base::file::SystemPath(path), status);
    return std::max(cAlwaysAllowed, cGrowth * status.size);
}

class LimitedFile_t : public xercesc::XMLFormatTarget {
public:
    LimitedFile_t(const std::wstring& path, std::uint64_t largest)
        : mFile(base::file::SystemPath(path), std::ios::binary), mRoom(largest) {}

    void writeChars(const XMLByte* bytes, XMLSize_t count, XMLFormatter* /*formatter*/) override {
        RefuseIf(count > mRoom, L"Entities that multiply the document");
        mRoom -= count;
        mFile.write(reinterpret_cast<const char*>(bytes), static_cast<std::streamsize>(count));
    }
    void Close() {
        mFile.close();
        if (!mFile) {
            throw Exception_t(__FILE__, __LINE__, L"Cannot write the copy of a document");
        }
    }

private:
    std::ofstream mFile;
    std::uint64_t mRoom;
};

class Copier_t : public xercesc::DefaultHandler {
public:
    explicit Copier_t(LimitedFile_t& file) : mOut("UTF-8", &file) {}

    void startElement(const XMLCh* /*uri*/, const XMLCh* /*localName*/, const XMLCh* name,
                      const xercesc::Attributes& attributes) override {
        RefuseIf(attributes.getLength() > gcMostAttributes, L"Too many attributes");
        mOut << XMLFormatter::NoEscapes << u"<" << name;
        for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
            mOut << XMLFormatter::NoEscapes << u" " << attributes.getQName(i) << u"=\""
                 << XMLFormatter::AttrEscapes << attributes.getValue(i) << XMLFormatter::NoEscapes
                 << u"\"";
        }
        mOut << u">";
    }
    void endElement(const XMLCh* /*uri*/, const XMLCh* /*localName*/, const XMLCh* name) override {
        mOut << XMLFormatter::NoEscapes << u"</" << name << u">";
    }
    void characters(const XMLCh* text, XMLSize_t length) override {
        mOut.formatBuf(text, length, XMLFormatter::CharEscapes);
    }
    void ignorableWhitespace(const XMLCh* text, XMLSize_t length) override {
        characters(text, length);
    }
    void comment(const XMLCh* text, XMLSize_t /*length*/) override {
        mOut << XMLFormatter::NoEscapes << u"<!--" << text << u"-->";
    }
    void processingInstruction(const XMLCh* target, const XMLCh* data) override {
        mOut << XMLFormatter::NoEscapes << u"<?" << target << u" " << data << u"?>";
    }

    void externalEntityDecl(const XMLCh* /*name*/, const XMLCh* /*publicId*/,
                            const XMLCh* /*systemId*/) override {
        RefuseIf(true, L"Entities that stand for other files");
    }

private:
    XMLFormatter mOut;
};

}  // namespace

void WritePlainCopy(const std::wstring& from, const std::wstring& to) {
    const Lib_t hold;
    CallParser([&] {
        const xercesc::LocalFileInputSource input(ReadablePath(from).c_str());
        LimitedFile_t output(to, LargestCopy(from));
        Copier_t copier(output);
        StreamParser_t parser;
        parser.setFeature(xercesc::XMLUni::fgSAX2CoreNameSpaces, false);
        parser.setContentHandler(&copier);
        parser.setLexicalHandler(&copier);
        parser.setDeclarationHandler(&copier);
        parser.setErrorHandler(&copier);  // which throws what can't be read on
        parser.parse(input);
        output.Close();
    });
}

}  // namespace xml
