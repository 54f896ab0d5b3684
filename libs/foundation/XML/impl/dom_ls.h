#pragma once

#include <memory>
#include <xercesc/dom/DOM.hpp>

namespace xml {

// The part of the parser library that reads and writes documents. Throws xml::Exception_t when it
// was built without.
xercesc::DOMImplementationLS& DomLS();

// For what the parser library makes and wants back by `release`.
struct Release_t {
    template <typename Object>
    void operator()(Object* object) const {
        object->release();
    }
};
template <typename Object>
using Released_t = std::unique_ptr<Object, Release_t>;

}  // namespace xml
