#include "IOA/protocols.h"

#include <gmock/gmock.h>

#include <sstream>

#include "IOA/candidates.h"
#include "IOA/exception.h"
#include "support/scripted_link.h"

using ioa::Protocols_t;

namespace {

Protocols_t List(const std::string& names) {
    Protocols_t protocols;
    std::istringstream text(names);
    ioa::ReadProtocols(text, protocols);
    return protocols;
}

}  // namespace

TEST(Protocols, DataTypesMustFollowAtOnce) {
    using Query_t = bool (Protocols_t::*)() const;
    constexpr Query_t cWaypoints = &Protocols_t::SupportsWaypointTransfer;
    constexpr Query_t cRoutes = &Protocols_t::SupportsRouteTransfer;
    enum Result_t { No, Yes, Throws };
    const struct {
        const char* list;
        Query_t query;
        Result_t result;
    } cases[] = {
        {"", cWaypoints, No},
        {"A100 D110", cWaypoints, Yes},
        {"A100 D999 D110", cWaypoints, No},
        {"A100 D999 A100 D110", cWaypoints, No},  // only the first counts
        {"A010 A100", cWaypoints, Throws},
        {"A100 A200 D110", cWaypoints, Throws},
        {"A200 D201 D108", cRoutes, Yes},
        {"A201 D202 D109 D210", cRoutes, Yes},
        {"A200 D999 A201 D202 D109 D210", cRoutes, Yes},
        {"A201 D202 D109 A300", cRoutes, Throws},
        {"A650 A900 D650", &Protocols_t::SupportsFlightTransfer, Yes},
        {"A650", &Protocols_t::SupportsFlightTransfer, No},
        {"A901 D901", &Protocols_t::SupportsAVDInfo, Yes},
        {"A901 D901", &Protocols_t::SupportsTawsInfo, No},
        {"A302 D311 D304 A906 D1015 A1000 D1009", &Protocols_t::SupportsFitnessHistoryTransfer,
         Yes},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.list);
        const Protocols_t protocols = List(c.list);
        if (c.result == Throws) {
            EXPECT_THROW((protocols.*c.query)(), ioa::Exception_t);
        } else {
            EXPECT_EQ(c.result == Yes, (protocols.*c.query)());
        }
    }
}

TEST(Protocols, AnEntryThatIsCutOffDoesNotCount) {
    Protocols_t protocols;
    protocols.AcceptFrame(Frame(253, std::string("L\1\0A\x0A\0D", 7)));
    EXPECT_EQ(List("L001 A010").entries, protocols.entries);
    EXPECT_EQ(std::string("L\1\0A\x0A\0", 6), BytesOf(protocols.ProduceFrame()));
}

TEST(Candidates, TheHighestVersionThatTheUnitHas) {
    const ioa::Candidates_t candidates(
        {"7   0 L001", "7 301 A301", "# words", "7 361 A361", "7 350 A350 x", "7 350 A999", "8 5"},
        "P000");
    using Result_t = ioa::Candidates_t::Result_t;
    const struct {
        int product;
        int version;
        Result_t result;
        const char* list;
    } cases[] = {
        {7, 300, Result_t::Found, "L001 P000"}, {7, 301, Result_t::Found, "A301 P000"},
        {7, 355, Result_t::Found, "A350 P000"}, {7, 999, Result_t::Found, "A361 P000"},
        {8, 5, Result_t::Found, "P000"},        {8, 4, Result_t::OlderVersion, ""},
        {9, 5, Result_t::UnknownProduct, ""},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.product << " " << c.version);
        ioa::Candidates_t::Candidate_t candidate;
        EXPECT_EQ(c.result, candidates.FindBest(c.product, c.version, candidate));
        EXPECT_EQ(List(c.list).entries, candidate.protocols.entries);
    }
}

// These products are in the tables that come with the program.
TEST(Candidates, ListsAreMadeUpOrCompleted) {
    const struct {
        unsigned short product;
        short version;
        const char* sent;
        const char* completed;
    } cases[] = {
        {9005, 0, "", "L001 A010 A100 D104 A200 D200 D104 A500 D550 P000 A000 A600 D600 A700 D700"},
        {9000, 0, "", ""},
        {9111, 201, "L001", "L001 A001"},
        {9111, 203, "L001", "L001 A900 A001"},
        {9111, 203, "A001 A900", "A001 A900"},
        {9111, 205, "L001", "L001 A001"},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(testing::Message() << c.product << " " << c.version);
        ioa::ProductData_t product;
        product.productId = c.product;
        product.softwareVersion = c.version;
        Protocols_t protocols = List(c.sent);
        if (protocols.entries.empty()) {
            ioa::SynthesizeMissingPcp(product, protocols);
        } else {
            ioa::AppendMissingProtocols(product, protocols);
        }
        EXPECT_EQ(List(c.completed).entries, protocols.entries);
    }
    EXPECT_EQ(8u, ioa::LegacyAvdProducts().size());
}
