#pragma once

#include <functional>
#include <vector>

#include "XML/xerces.h"

namespace xml {

// An element that is handed over when it ends, as a tree of its own that is gone afterwards. So a
// document may be of any length, as long as its parts are short.
//
// A document is described by its root, which is not handed over but stays to the end, with all that
// belongs to no part. Parts may have parts, which are handed over before them and are not in their
// trees. All have the namespace of the root, and count only right within the element that they are
// listed with.
struct Part_t {
    const char16_t* name;  // without a prefix
    std::function<void(const xercesc::DOMElement&)> take = {};
    std::vector<Part_t> parts = {};
};

}  // namespace xml
