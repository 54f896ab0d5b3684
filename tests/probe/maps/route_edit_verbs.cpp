// Editing a route of the user's, whose legs are calculated in the background.

#include <optional>

#include "ART/background/waiting_display.h"
#include "ART/job/route_waypoints.h"
#include "ART/routers/auto_router.h"
#include "probe/maps/route_points.h"

namespace probe {
namespace {

// Prints what it hears. A calculation without a result is no error of the verb.
class PrintingDisplay_t : public art::WaitingDisplay_t {
public:
    // The limit is shared with the editor by reference: a `cancel` step sets it there, and the
    // display clears it here.
    explicit PrintingDisplay_t(Answer_t& answer, std::optional<std::uint32_t>& cancelAt)
        : mAnswer(answer), mCancelAt(cancelAt) {}

    void CalculationStarted() override {
        mAnswer.Line("started");
        // An exception from the waiting would end the verb, although the display has already
        // printed how the calculation went. So it is dropped, and the next step can follow.
        try {
            WaitingDisplay_t::CalculationStarted();
        } catch (const glo::Exception_t&) {
        }
        // Clears a limit that the calculation didn't reach, which would otherwise cancel a later
        // one.
        mCancelAt.reset();
    }
    void CalculationCompleted() override {
        mAnswer.Line("completed");
        WaitingDisplay_t::CalculationCompleted();
    }
    void CalculationCancelled() override {
        mAnswer.Line("cancelled");
        WaitingDisplay_t::CalculationCancelled();
    }
    void CalculationFailed(const base::except::Exception_t& error) override {
        mAnswer.Line("failed", TextWord(error.Reason()));
        WaitingDisplay_t::CalculationFailed(error);
    }
    void ProgressChanged(std::uint32_t percentage) override {
        mAnswer.Line("progress", NumberWord(percentage));
        // Progress can jump, so the limit needn't be met exactly: with `cancel:50`, a step from 48
        // to 55 cancels at 55. The limit is cleared before the abort, so that progress heard
        // during or after it doesn't abort again.
        if (mCancelAt && percentage >= *mCancelAt) {
            mCancelAt.reset();
            art::AutoRouteManager().AbortRouting();
        }
    }
    void SegmentChanged(const std::wstring& text) override {
        mAnswer.Line("segment", TextWord(text));
    }

private:
    Answer_t& mAnswer;
    std::optional<std::uint32_t>& mCancelAt;
};

// Has calculations printed for as long as it lives.
class Printing_t {
public:
    // The manager takes over the display, which refers to the answer and the limit. Both must
    // therefore outlive this object.
    Printing_t(Answer_t& answer, std::optional<std::uint32_t>& cancelAt) {
        art::AutoRouteManager().Display(
            glo::AutoPtr<art::RouteDisplayIntf_t>(new PrintingDisplay_t(answer, cancelAt)));
    }
    // The manager is shared and lives on, so it must not keep a display whose references are about
    // to end.
    ~Printing_t() { art::AutoRouteManager().Display({}); }
};

// Holds one route with all that its router needs. The order of the members matters: the router
// refers to the route, the factory and the database, and the display to the limit. As they are
// destroyed in reverse, the router goes while the display is still in place, and the limit goes
// last.
class Editor_t {
public:
    Editor_t(std::uint32_t product, int profile, Answer_t& answer)
        : mAnswer(answer), mPrinting(answer, mCancelAt) {
        // Product and profile are set before the first step, since a step can already start a
        // calculation.
        mFactory.ChangeProduct(product);
        mRoute.ProfileId(profile);
    }

    // Each step goes to the router, which changes the route and has the legs calculated; the
    // display prints what happens meanwhile.
    void Take(const std::string& step) {
        const std::vector<std::string> parts = PartsOf(step, ':');
        const std::string& what = parts[0];
        // A step must match in its name and in its number of parts. `insert:1:POS` has three,
        // while `insert:1` matches nothing and is refused by the last branch.
        const auto is = [&](const char* name, std::size_t count) {
            return what == name && parts.size() == count;
        };
        if (is("add", 2)) {
            mRouter.push_back(NewWaypoint(parts[1]));
        } else if (is("insert", 3)) {
            mRouter.insert(Via(parts[1]), NewWaypoint(parts[2]));
        } else if (is("replace", 3)) {
            mRouter.replace(Via(parts[1]), NewWaypoint(parts[2]));
        } else if (is("remove", 2)) {
            mRouter.erase(Via(parts[1]));
        } else if (is("reverse", 1)) {
            mRouter.reverse();
        } else {
            // Whatever reached this branch is either `cancel` with its percentage or an error. The
            // limit only waits here for the next calculation and starts nothing.
            RequireArguments(is("cancel", 2));
            mCancelAt = NumberOf<std::uint32_t>(parts[1]);
        }
    }

    void ListPoints() {
        art::RouteWaypoints_t waypoints;
        // The listing takes its waypoints from a collection of its own, so those of the database
        // are copied into it first.
        waypoints.waypoints.insert(mDatabase.wpt_begin(), mDatabase.wpt_end());
        ListRoutePoints(mRoute, waypoints, mAnswer);
    }

private:
    // The base map is that of the first position.
    udb::WaypointId_t NewWaypoint(const std::string& word) {
        const geo::Position_t position = PositionOf(word);
        mFactory.OpenBaseMap(position, unt::gcFullResolution, {});
        return NewVia(position, mDatabase).key;
    }
    // Or the end.
    udb::Route_t::via_iterator Via(const std::string& word) {
        // The number counts from 0 and may equal the number of points: in a route of three,
        // `insert:3:POS` appends.
        return mRoute.Via(UnsignedOf(word, mRoute.via_size()));
    }

    Answer_t& mAnswer;
    std::optional<std::uint32_t> mCancelAt;  // percent of the next calculation
    Printing_t mPrinting;
    // An object of the editor's own, made from the common factory, which ChangeProduct is then
    // called on.
    mpl::MapFactory_t mFactory = mpl::MapFactory();
    udb::Database_t mDatabase;
    udb::Route_t mRoute;
    art::AutoRouter_t mRouter{mRoute, mFactory, mDatabase};
};

void Edit(const std::vector<std::string>& arguments, Answer_t& answer) {
    Editor_t editor(NumberOf<std::uint32_t>(arguments[0]), NumberOf<int>(arguments[1]), answer);
    // The steps follow the product and the profile. A wrong one throws when its turn comes, after
    // those before it have been carried out, and then no points are listed.
    for (std::size_t i = 2; i < arguments.size(); ++i) {
        editor.Take(arguments[i]);
    }
    editor.ListPoints();
}

constexpr Verb_t cVerbs[] = {
    {"route edit", "PRODUCT PROFILE STEP…",
     "what a display hears of the calculations, then the points as `route directions`. Steps: "
     "add:POS insert:N:POS replace:N:POS remove:N reverse, and cancel:PERCENT for the next one",
     Edit},
};

}  // namespace

std::span<const Verb_t> RouteEditVerbs() {
    return cVerbs;
}

}  // namespace probe
