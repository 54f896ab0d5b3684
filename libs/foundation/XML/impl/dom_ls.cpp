/*
 * Looks up the load and save implementation in the registry of Xerces, and throws instead of
 * returning null.
 */
#include "XML/impl/dom_ls.h"

#include "XML/error.h"

namespace xml {

xercesc::DOMImplementationLS& DomLS() {
    auto* implementation = xercesc::DOMImplementationRegistry::getDOMImplementation(u"LS");
    if (implementation == nullptr) {
        throw Exception_t(__FILE__, __LINE__, L"Dom LS API not supported");
    }
    return *implementation;
}

}  // namespace xml
