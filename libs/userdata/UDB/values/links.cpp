#include "UDB/values/links.h"

#include "DOC/list.h"
#include "UDB/values/string.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithOneLink = 106;
constexpr unsigned short cFirstVersionWithList = 109;

}  // namespace

void Links_t::Read(doc::Input_t& in) {
    std::vector<String_t> links;
    if (in.DataVersion() >= cFirstVersionWithList) {
        in >> links;
    } else if (in.DataVersion() >= cFirstVersionWithOneLink) {
        String_t link;
        in >> link;
        if (!link.empty()) {
            links.push_back(link);
        }
    }
    if (!in.Failed()) {
        assign(links.begin(), links.end());
    }
}

void Links_t::Write(doc::Output_t& out) const {
    if (out.DataVersion() >= cFirstVersionWithList) {
        out << std::vector<String_t>(begin(), end());
    } else if (out.DataVersion() >= cFirstVersionWithOneLink) {
        out << (empty() ? String_t() : String_t(front()));
    }
}

}  // namespace udb
