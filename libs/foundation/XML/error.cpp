/*
 * Turns exceptions of Xerces into the program's own types. CallParser hands what it caught to
 * ConvertCurrentException, which sorts it by type and passes it to one of the converters; each of
 * them builds a reason and throws. The error handler works beside this: the parser calls it during
 * a parse, and its record later goes into the reason for a DOMLSException.
 */
#include "XML/error.h"

#include <xercesc/dom/DOMError.hpp>
#include <xercesc/dom/DOMException.hpp>
#include <xercesc/dom/DOMImplementation.hpp>
#include <xercesc/dom/DOMLSException.hpp>
#include <xercesc/dom/DOMLocator.hpp>
#include <xercesc/sax/SAXException.hpp>
#include <xercesc/util/OutOfMemoryException.hpp>
#include <xercesc/util/XMLException.hpp>

#include "XML/impl/parser_call.h"
#include "XML/string.h"

namespace xml {

namespace {

// The catalogue's text for an error of a document's tree, "" when it has none.
std::wstring CatalogueText(short code) {
    // The limit passed is one less than the buffer's size, which leaves room for the terminating
    // zero.
    XMLCh text[2048] = {};
    const bool isKnown = xercesc::DOMImplementation::loadDOMExceptionMsg(code, text, 2047);
    return isKnown ? XercesToWide(text) : std::wstring();
}

// Kind "Error" and document "a.xml" give "Error in document: 'a.xml'" with a line break. An empty
// name gives an empty text, so callers can put the result in front without a test.
std::wstring InDocument(const wchar_t* kind, const std::wstring& document) {
    return document.empty() ? std::wstring() : kind + (L" in document: '" + document) + L"'\n";
}

}  // namespace

void ConvertXmlException(const xercesc::XMLException& error, const std::wstring& document) {
    std::wstring reason = InDocument(L"Error", document);
    if (error.getMessage() != nullptr) {
        reason += L"Exception message is: " + XercesToWide(error.getMessage());
    }
    base::except::ExceptionBase_t::CreateMiniDump(nullptr);
    throw Exception_t(__FILE__, __LINE__, reason);
}

void ConvertDomException(const xercesc::DOMException& error, const std::wstring& document) {
    std::wstring reason = InDocument(L"Dom Error", document) + L"Dom Exception code is: " +
                          std::to_wstring(error.code);
    if (const std::wstring text = CatalogueText(error.code); !text.empty()) {
        reason += L"\nDom Exception Message is: " + text;
    }
    // The code also goes along as a number, so that a catcher can test Code() instead of searching
    // the text.
    throw DomException_t(__FILE__, __LINE__, reason, error.code);
}

void ConvertDomLSException(const xercesc::DOMLSException& error,
                           const std::wstring& informationFromHandler) {
    std::wstring reason = L"DomLSException code is: " + std::to_wstring(error.code);
    if (const std::wstring text = CatalogueText(error.code); !text.empty()) {
        reason += L"\nDomLSException Exception Message is: " + text;
    }
    if (!informationFromHandler.empty()) {
        reason += L"DomLSException info from error handler: '" + informationFromHandler + L"'\n";
    }
    throw DomLSException_t(__FILE__, __LINE__, reason, error.code);
}

void ConvertSaxException(const xercesc::SAXException& error, const std::wstring& document) {
    throw SaxException_t(__FILE__, __LINE__,
                         InDocument(L"Sax Error", document) + L"Sax Exception message is: " +
                             XercesToWide(error.getMessage()));
}

void ConvertCurrentException(const DomErrorHandler_t* errors) {
    try {
        // Rethrows so that the clauses below can sort by type. This needs an exception that is
        // being handled: without one, the program ends here.
        throw;
    } catch (const xercesc::OutOfMemoryException&) {
        throw Exception_t(__FILE__, __LINE__, L"The document needs more memory than it may have");
    } catch (const xercesc::DOMLSException& error) {
        // DOMLSException derives from DOMException, so its clause has to stand first, or the
        // handler's record would be left out.
        ConvertDomLSException(error, errors == nullptr ? std::wstring() : errors->Record());
    } catch (const xercesc::DOMException& error) {
        ConvertDomException(error, {});
    } catch (const xercesc::SAXException& error) {
        ConvertSaxException(error, {});
    } catch (const xercesc::XMLException& error) {
        ConvertXmlException(error, {});
    }
}

bool DomErrorHandler_t::handleError(const xercesc::DOMError& error) {
    if (error.getSeverity() == xercesc::DOMError::DOM_SEVERITY_WARNING) {
        return true;
    }
    const bool isFatal = error.getSeverity() == xercesc::DOMError::DOM_SEVERITY_FATAL_ERROR;
    // Assigned, not appended: a later error replaces an earlier one, while a warning has returned
    // above and leaves the record alone.
    mRecord = isFatal ? L"Fatal Error: " : L"Error: ";
    const xercesc::DOMLocator* place = error.getLocation();
    if (const std::wstring uri = place == nullptr ? L"" : XercesToWide(place->getURI());
        !uri.empty()) {
        // A URI that is not empty also proves that place is not null here.
        mRecord += L"\nFile Path: " + uri + L", line: " + std::to_wstring(place->getLineNumber()) +
                   L", char: " + std::to_wstring(place->getColumnNumber());
    }
    if (const std::wstring message = XercesToWide(error.getMessage()); !message.empty()) {
        mRecord += L"\nMessage: " + message;
    }
    mErrorSeen = true;
    return false;
}

}  // namespace xml
