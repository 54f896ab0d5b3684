/*
 * Supplies protocols and aviation data for units that don't report them in full, looked up by
 * product. `Candidates_t` parses lines of product id, software version and protocols, and
 * `FindBest` picks the entry that suits a unit's version. `SynthesizeMissingPcp` replaces a unit's
 * list with the entry found, while `AppendMissingProtocols` only adds to it. The tables are built
 * on first use and then shared by all callers.
 */
#include "IOA/candidates.h"

#include <algorithm>
#include <sstream>

#include "plat/bundle.h"
#include "plat/fs.h"

namespace ioa {

namespace {

// What every unit speaks that sends no list.
constexpr char cCommonProtocols[] = "P000 A000 A600 D600 A700 D700";

// Some leave out A903. Others have A900 for a while only: a line without protocols ends that.
constexpr const char* cIncompletePcpProducts[] = {
    "9101   0 A903", "9102   0 A903", "9103   0 A903", "9104   0 A903", "9105   0 A903",
    "9106   0 A903", "9107   0 A903", "9108   0 A903", "9109   0 A903", "9111 202 A900",
    "9111 205",      "9112 230 A900", "9112 240",      "9113 300 A900", "9113 320",
    "9114 210 A900", "9114 215",      "9115 400 A900", "9115 410",
};

constexpr auto cFirst = UnitAVDInfo_t::TransferProtocol_t::First;
constexpr auto cSecond = UnitAVDInfo_t::TransferProtocol_t::Second;
// Holds only what differs between the products; `LegacyAvdProducts` fills in the other fields.
constexpr struct {
    unsigned short productId;
    unsigned int first;
    unsigned int third;
    UnitAVDInfo_t::Bytes_t bytes;
    UnitAVDInfo_t::TransferProtocol_t protocol;
} cLegacyAvdProducts[] = {
    {9201, 0x10000, 0x20000, {1, 0, 0, 0, 0, 0, 0}, cFirst},
    {9202, 0x10000, 0x20000, {2, 0, 0, 0, 0, 0, 0}, cFirst},
    {9203, 0x20000, 0x40000, {3, 0, 0, 0, 0, 0, 0}, cFirst},
    {9204, 0x20000, 0x40000, {4, 0, 0, 0, 0, 0, 0}, cFirst},
    {9205, 0x20000, 0x80000, {5, 0, 0, 0, 0, 0, 0}, cSecond},
    {9206, 0x40000, 0x80000, {6, 0, 0, 0, 0, 0, 0}, cSecond},
    {9207, 0x40000, 0x80000, {7, 0, 0, 0, 0, 0, 0}, cSecond},
    {9208, 0x40000, 0x80000, {8, 0, 0, 0, 0, 0, 0}, cSecond},
};

// If the resource isn't found, the content stays empty and there are no lines. The table built
// from them then knows no product.
std::vector<std::string> LinesOfResource(const std::string& name) {
    std::string content;
    if (const auto path = plat::Bundle::Main().Resource(name)) {
        plat::fs::ReadFile(*path, content);
    }
    std::vector<std::string> lines;
    std::istringstream text(content);
    for (std::string line; std::getline(text, line);) {
        lines.push_back(line);
    }
    return lines;
}

// Keeps the order of the entries that are there and adds no duplicate.
void AppendMissing(const Protocol_t& entry, Protocols_t& protocols) {
    if (protocols.find(entry) == protocols.entries.end()) {
        protocols.entries.push_back(entry);
    }
}

}  // namespace

Candidates_t::Candidates_t(const std::vector<std::string>& lines, const std::string& common) {
    for (const std::string& text : lines) {
        std::istringstream line(text);
        Candidate_t candidate;
        // "9112 230 A900" gives product 9112, version 230 and, from the rest of the line, A900. An
        // empty line fails here as well and is skipped.
        if (line >> candidate.productId >> candidate.softwareVersion) {  // else a comment
            ReadProtocols(line, candidate.protocols);
            // Made anew for each line, because `ReadProtocols` reads a stream until it fails.
            std::istringstream rest(common);
            ReadProtocols(rest, candidate.protocols);
            Add(candidate);
        }
    }
}

void Candidates_t::Add(const Candidate_t& candidate) {
    // `emplace` doesn't overwrite: of two lines with the same product and version, the first one
    // counts.
    mCandidates[candidate.productId].emplace(candidate.softwareVersion, candidate);
}

Candidates_t::Result_t Candidates_t::FindBest(int productId, int softwareVersion,
                                              Candidate_t& candidate) const {
    const auto product = mCandidates.find(productId);
    if (product == mCandidates.end()) {
        return Result_t::UnknownProduct;
    }
    // Finds the highest listed version that isn't above the unit's. With 202 and 205 listed,
    // version 204 gets the entry of 202, 205 gets its own, and 201 gets `OlderVersion`. This
    // relies on the descending order of the inner map.
    const auto best = product->second.lower_bound(softwareVersion);  // highest versions first
    if (best == product->second.end()) {
        return Result_t::OlderVersion;
    }
    // The caller's candidate is written only here, so it keeps its content when nothing is found.
    candidate = best->second;
    return Result_t::Found;
}

void ReadProtocols(std::istream& text, Protocols_t& protocols) {
    // Stops at the end of the text or at the first piece that isn't a tag with a number; the
    // entries before it are kept.
    for (Protocol_t entry; text >> entry.tag >> entry.number;) {
        protocols.entries.push_back(entry);
    }
}

const Candidates_t& NoPcpCandidates() {
    // Built by the first call and never destroyed, so the reference stays valid even while other
    // static objects are torn down at exit.
    static const auto& candidates =
        *new Candidates_t(LinesOfResource("products.txt"), cCommonProtocols);
    return candidates;
}

const Candidates_t& IncompletePcpCandidates() {
    static const auto& candidates = *new Candidates_t(
        {std::begin(cIncompletePcpProducts), std::end(cIncompletePcpProducts)}, "");
    return candidates;
}

const std::map<unsigned short, UnitAVDInfo_t>& LegacyAvdProducts() {
    static const auto& products = *[] {
        auto* const map = new std::map<unsigned short, UnitAVDInfo_t>;
        for (const auto& product : cLegacyAvdProducts) {
            // The type and the second number are 0 for all of these products, and the flag is set.
            map->emplace(product.productId, UnitAVDInfo_t(0, product.first, 0, product.third,
                                                          product.bytes, product.protocol, true));
        }
        return map;
    }();
    return products;
}

void SynthesizeMissingPcp(const ProductData_t& product, Protocols_t& protocols) {
    Candidates_t::Candidate_t candidate;
    // When nothing is found, the caller's protocols stay as they are.
    if (NoPcpCandidates().FindBest(product.productId, product.softwareVersion, candidate) ==
        Candidates_t::Result_t::Found) {
        protocols = candidate.protocols;
    }
}

void AppendMissingProtocols(const ProductData_t& product, Protocols_t& protocols) {
    Candidates_t::Candidate_t candidate;
    // The result can be ignored: if nothing is found, the candidate's list is still empty and the
    // loop adds nothing. Product 9111 gets A900 at version 203, but nothing from the table at 205.
    IncompletePcpCandidates().FindBest(product.productId, product.softwareVersion, candidate);
    for (const Protocol_t& entry : candidate.protocols.entries) {
        AppendMissing(entry, protocols);
    }
    // Added for every product, whether or not the table has it.
    AppendMissing({'A', 1}, protocols);
}

}  // namespace ioa
