/*
 * Streams a file through a SAX2 parser and passes its elements and text on to a handler, within
 * limits on depth, attributes and total text. `ReadPlainly` sets the room for text from the size
 * of the file. Each event then takes its share before the handler's own method runs, so nothing
 * beyond the limit gets through to it.
 */
#include "XML/plain_reader.h"

#include <algorithm>
#include <xercesc/framework/LocalFileInputSource.hpp>
#include <xercesc/sax2/Attributes.hpp>
#include <xercesc/util/XMLString.hpp>

#include "XML/error.h"
#include "XML/impl/parser_call.h"
#include "XML/impl/stream_parser.h"
#include "XML/library.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace xml {

namespace {

// Entities that refer to each other could fill the disk, or memory.
std::uint64_t MostText(const std::wstring& path) {
    constexpr std::uint64_t cAlwaysAllowed = 10'000'000, cGrowth = 10;
    plat::fs::Status status;
    plat::fs::GetStatus(base::file::SystemPath(path), status);
    // A file of 100,000 bytes may give 10,000,000 characters, one of 5,000,000 bytes 50,000,000.
    return std::max(cAlwaysAllowed, cGrowth * status.size);
}

}  // namespace

void PlainHandler_t::startElement(const XMLCh* /*uri*/, const XMLCh* /*localName*/,
                                  const XMLCh* name, const xercesc::Attributes& attributes) {
    RefuseIf(++mDepth > gcDeepest, L"Too many elements within elements");
    RefuseIf(attributes.getLength() > gcMostAttributes, L"Too many attributes");
    // Counts both tags at once, so `endElement` counts nothing. For `<a b='c'/>` that is 2 + 5 for
    // the tags and 2 + 4 for the attribute, 13 in all.
    Count(2 * xercesc::XMLString::stringLen(name) + std::size("<></>") - 1);
    for (XMLSize_t i = 0; i < attributes.getLength(); ++i) {
        Count(xercesc::XMLString::stringLen(attributes.getQName(i)) +
              xercesc::XMLString::stringLen(attributes.getValue(i)) + std::size(" =''") - 1);
    }
    Start(name, attributes);
}

void PlainHandler_t::endElement(const XMLCh* /*uri*/, const XMLCh* /*localName*/,
                                const XMLCh* name) {
    --mDepth;
    End(name);
}

void PlainHandler_t::characters(const XMLCh* text, XMLSize_t length) {
    Count(length);
    Text(text, length);
}

// The parser reports white space here when a document type allows only elements in that place. It
// still belongs to the content.
void PlainHandler_t::ignorableWhitespace(const XMLCh* text, XMLSize_t length) {
    characters(text, length);
}

void PlainHandler_t::externalEntityDecl(const XMLCh* /*name*/, const XMLCh* /*publicId*/,
                                        const XMLCh* /*systemId*/) {
    // The declaration is enough: the document is refused even if it never uses the entity.
    RefuseIf(true, L"Entities that stand for other files");
}

void PlainHandler_t::Count(XMLSize_t length) {
    // Compared before the subtraction, because `mRoom` is unsigned and would wrap round to a huge
    // allowance.
    RefuseIf(length > mRoom, L"Entities that multiply the document");
    mRoom -= length;
}

void ReadPlainly(const std::wstring& path, PlainHandler_t& handler) {
    const Lib_t hold;
    CallParser([&] {
        const xercesc::LocalFileInputSource input(ReadablePath(path).c_str());
        // The room is zero until now, so without this the first element would be refused.
        handler.mRoom = MostText(path);
        StreamParser_t parser;
        // With namespaces on, a prefix that is declared nowhere would be an error.
        parser.setFeature(xercesc::XMLUni::fgSAX2CoreNameSpaces, false);
        parser.setContentHandler(&handler);
        parser.setLexicalHandler(&handler);
        parser.setDeclarationHandler(&handler);
        parser.setErrorHandler(&handler);  // which throws what can't be read on
        parser.parse(input);
    });
}

}  // namespace xml
