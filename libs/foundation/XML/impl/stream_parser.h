#pragma once

#include <string>
#include <xercesc/parsers/SAX2XMLReaderImpl.hpp>
#include <xercesc/sax/EntityResolver.hpp>
#include <xercesc/sax/InputSource.hpp>
#include <xercesc/sax2/DefaultHandler.hpp>

#include "XML/impl/limited_parser.h"
#include "XML/string.h"

namespace xml {

// What the parser gets in place of anything that a document asks for by an address.
class EmptyInputSource_t : public xercesc::InputSource {
public:
    explicit EmptyInputSource_t(const XMLCh* address) : InputSource(address) {}
    xercesc::BinInputStream* makeStream() const override { return nullptr; }
};

// Hands over what it reads as it goes, without a tree. Knows no schema, and fetches nothing.
class StreamParser_t : public WithCountedEntities_t<xercesc::SAX2XMLReaderImpl> {
public:
    StreamParser_t();

private:
    class Resolver_t : public xercesc::EntityResolver {
    public:
        xercesc::InputSource* resolveEntity(const XMLCh* publicId, const XMLCh* systemId) override;
    };

    xercesc::DefaultHandler mNoDeclarations;
    EntityLimit_t mEntityLimit;
    Resolver_t mResolver;
};

// For opening a file. Throws xml::ParseException_t for a pipe, on which the parser would wait for
// ever.
XercesString_t ReadablePath(const std::wstring& path);

}  // namespace xml
