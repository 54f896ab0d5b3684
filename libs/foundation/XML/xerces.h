#pragma once

#include <xercesc/util/XercesDefs.hpp>

// The classes of the parser library that our headers name, without its own large headers. A source
// that calls them includes <xercesc/dom/DOM.hpp>.
XERCES_CPP_NAMESPACE_BEGIN
class DOMAttr;
class DOMDocument;
class DOMElement;
class DOMException;
class DOMLSException;
class DOMLSInput;
class DOMNode;
class DOMText;
class MemBufFormatTarget;
class SAXException;
class XMLException;
class XMLFormatTarget;
XERCES_CPP_NAMESPACE_END
