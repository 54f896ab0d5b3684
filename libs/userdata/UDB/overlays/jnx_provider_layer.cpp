#include "UDB/overlays/jnx_provider_layer.h"

#include "DOC/input.h"
#include "DOC/output.h"
#include "UDB/values/string.h"

namespace udb {

void JnxProviderLayer_t::Read(doc::Input_t& in) {
    String_t first, second, third;
    std::uint32_t layer = 0;
    in >> first >> second >> third >> layer;
    in.Deliver(JnxProviderLayer_t(first, second, third, layer), *this);
}

void JnxProviderLayer_t::Write(doc::Output_t& out) const {
    for (const std::wstring& text : texts) {
        out << String_t(text);
    }
    out << number;
}

}  // namespace udb
