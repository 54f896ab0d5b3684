#pragma once

#include <string>
#include <utility>
#include <xercesc/dom/DOMErrorHandler.hpp>

#include "XML/xerces.h"

namespace xml {

// Records what the parser library reports about a document. A warning is no error and lets it go
// on; anything else stops it. A handler keeps its record for good: it belongs to one parser.
class DomErrorHandler_t : public xercesc::DOMErrorHandler {
public:
    bool handleError(const xercesc::DOMError& error) override;

    bool ErrorSeen() const { return mErrorSeen; }
    const std::wstring& Record() const { return mRecord; }  // the last error, with its place

private:
    bool mErrorSeen = false;
    std::wstring mRecord;
};

// Throws the parser library's exception that is being handled on as one of XML/error.h, with what
// the error handler recorded. Any other exception passes unchanged.
[[noreturn]] void ConvertCurrentException(const DomErrorHandler_t* errors);

// Every call of the parser library that can fail goes through here.
template <typename Call>
decltype(auto) CallParser(Call&& call, const DomErrorHandler_t* errors = nullptr) {
    try {
        return std::forward<Call>(call)();
    } catch (...) {
        ConvertCurrentException(errors);
    }
}

}  // namespace xml
