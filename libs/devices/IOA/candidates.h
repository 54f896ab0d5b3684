#pragma once

#include <functional>
#include <istream>
#include <map>
#include <string>
#include <vector>

#include "IOA/avd_info.h"
#include "IOA/product_data.h"
#include "IOA/protocols.h"

// Protocol lists for units that report none, or an incomplete one.
namespace ioa {

// A table of protocol lists, by product and the lowest software version that each is for.
//
// Its lines read `PRODUCT VERSION PROTOCOL…`, such as "9001 250 L001 A010 A100 D104".
class Candidates_t {
public:
    struct Candidate_t {
        int productId = 0;
        int softwareVersion = 0;
        Protocols_t protocols;
    };
    enum class Result_t : int { Found = 0, UnknownProduct = 1, OlderVersion = 2 };

    // The common entries are appended to those of each line.
    Candidates_t(const std::vector<std::string>& lines, const std::string& common);

    // Finds the list with the highest version that is not above the given one. The candidate is
    // filled only when there is one.
    Result_t FindBest(int productId, int softwareVersion, Candidate_t& candidate) const;

private:
    void Add(const Candidate_t& candidate);  // the first one for a version wins

    std::map<int, std::map<int, Candidate_t, std::greater<>>> mCandidates;
};

// Appends entries as long as there are any.
void ReadProtocols(std::istream& text, Protocols_t& protocols);

// The lists for units that send none. The lines are in the resource `products.txt`.
const Candidates_t& NoPcpCandidates();
// Protocols that units leave out of their list.
const Candidates_t& IncompletePcpCandidates();
// Units for aviation that do not report it.
const std::map<unsigned short, UnitAVDInfo_t>& LegacyAvdProducts();

// Fills in the list of a unit that sent none; it stays empty for one that the table does not know.
void SynthesizeMissingPcp(const ProductData_t& product, Protocols_t& protocols);
// Completes the list that a unit sent.
void AppendMissingProtocols(const ProductData_t& product, Protocols_t& protocols);

}  // namespace ioa
