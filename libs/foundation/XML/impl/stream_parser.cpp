/*
 * Sets up a SAX2 reader without validation or schemas, which gets an empty source for whatever a
 * document refers to, and checks paths before they are opened.
 */
#include "XML/impl/stream_parser.h"

#include "plat/fs.h"
#include "plat/utf8.h"

namespace xml {

using xercesc::XMLUni;

StreamParser_t::StreamParser_t() {
    setFeature(XMLUni::fgSAX2CoreValidation, false);
    setFeature(XMLUni::fgXercesSchema, false);
    setFeature(XMLUni::fgXercesLoadExternalDTD, false);
    setProperty(XMLUni::fgXercesSecurityManager, &mEntityLimit);
    setEntityResolver(&mResolver);
    setDeclarationHandler(&mNoDeclarations);  // or the entities would not be counted
}

xercesc::InputSource* StreamParser_t::Resolver_t::resolveEntity(const XMLCh* /*publicId*/,
                                                                const XMLCh* systemId) {
    // Must not be null, or the parser would open the address itself. The parser takes ownership of
    // the object.
    return new EmptyInputSource_t(systemId);
}

XercesString_t ReadablePath(const std::wstring& path) {
    plat::fs::Status status;
    // Only the kind Other is refused; other paths are returned converted.
    if (!plat::fs::GetStatus(plat::ReadableUtf8(path), status) &&
        status.kind == plat::fs::Kind::Other) {
        throw ParseException_t(__FILE__, __LINE__, L"Not a file: " + path);
    }
    return WideToXerces(path);
}

}  // namespace xml
