#pragma once

#include <cstdint>
#include <string>
#include <xercesc/sax2/DefaultHandler.hpp>

#include "XML/xerces.h"

namespace xml {

// Gets what a document says in the order of the file, without a document type, and with the texts
// of its entities in their places. Names come as they are written, so they may have prefixes that
// are declared nowhere.
class PlainHandler_t : public xercesc::DefaultHandler {
public:
    virtual void Start(const XMLCh* name, const xercesc::Attributes& attributes) = 0;
    virtual void End(const XMLCh* name) = 0;
    virtual void Text(const XMLCh* text, XMLSize_t length) = 0;  // may be a piece of one

protected:
    // Counts comments and the like, for a handler that keeps them. Throws when entities have
    // multiplied the document.
    void Count(XMLSize_t length);

private:
    friend void ReadPlainly(const std::wstring& path, PlainHandler_t& handler);

    void startElement(const XMLCh* uri, const XMLCh* localName, const XMLCh* name,
                      const xercesc::Attributes& attributes) final;
    void endElement(const XMLCh* uri, const XMLCh* localName, const XMLCh* name) final;
    void characters(const XMLCh* text, XMLSize_t length) final;
    void ignorableWhitespace(const XMLCh* text, XMLSize_t length) final;
    void externalEntityDecl(const XMLCh* name, const XMLCh* publicId, const XMLCh* systemId) final;

    std::uint64_t mRoom = 0;
    int mDepth = 0;
};

// Throws xml::Exception_t for a damaged document, and for one whose entities stand for other files
// or for far more text than it has. What the handler throws passes.
void ReadPlainly(const std::wstring& path, PlainHandler_t& handler);

}  // namespace xml
