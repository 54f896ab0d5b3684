/*
 * Reads and changes the activity profiles by commands made of words, and writes what comes of it
 * as lines of an Answer_t. All verbs work on the one ProfileManager, so a change made by one is
 * seen by the next. Preferences are reached by name through a table of getters and setters that
 * speak in words. Other changes are rows of a second table, run while a listener turns the
 * manager's events into the answer. Routes are tried in a database that lives only for one
 * command.
 */
#include <functional>

#include "PRO/profile_manager.h"
#include "UDB/database/database.h"
#include "UDB/database/route_profiles.h"
#include "UDB/routes/avoidances.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using pro::Preferences_t;
using pro::ProfileManager;

// Hides the type of a preference behind words, so that numbers, truths and enumerations fit in one
// table. RowOf finds a row by its name.
struct Preference_t {
    std::string name;
    std::function<std::string(const Preferences_t&)> get;
    std::function<void(Preferences_t&, const std::string&)> set;
};

// Getter and setter share a name in Preferences_t, and the two parameter types pick the right
// overload of each. Value comes from the getter alone, since the setter may take its argument in
// another form, such as a const reference.
template <typename Value, typename Argument>
Preference_t Named(const char* name, Value (Preferences_t::*get)() const,
                   void (Preferences_t::*set)(Argument)) {
    return {name, [get](const Preferences_t& of) { return WordFrom((of.*get)()); },
            [set](Preferences_t& of, const std::string& word) {
                // The word is turned into a value before the setter runs, so a word that throws
                // leaves the preference as it was.
                Value value{};
                SetFromWord(word, value);
                (of.*set)(value);
            }};
}

Preference_t Speed(int number) {
    // Names count from 1 and categories from 0: CustomSpeed1 is category 0 and CustomSpeed5 is
    // category 4. The functions below take the category by value because they outlive this call.
    const Preferences_t::CustomSpeedCat_t category{number - 1};
    return {"CustomSpeed" + std::to_string(number),
            [=](const Preferences_t& of) { return NumberWord(of.CustomSpeed(category)); },
            [=](Preferences_t& of, const std::string& word) {
                of.CustomSpeed(category, RealOf(word));
            }};
}

// The member is passed twice, once to be matched as the const getter and once as the setter.
// STORED uses the member's own name as the word, and STORED_AS is for preferences whose word
// differs, such as WeightTons for Weight.
#define STORED_AS(name, member) Named(name, &Preferences_t::member, &Preferences_t::member)
#define STORED(member) STORED_AS(#member, member)

std::vector<Preference_t> MakePreferences() {
    std::vector<Preference_t> preferences;
    // The avoidances come from the table in UDB with their names, so one added there can be read
    // and set here without a change.
    for (const udb::Avoidance_t& each : udb::gcAvoidances) {
        preferences.push_back(Named(each.name, each.get, each.set));
    }
    // clang-format off
    preferences.insert(preferences.end(), {
        STORED(UseAutoroute), STORED(CalcType), STORED(VehicleType),
        Speed(1), Speed(2), Speed(3), Speed(4), Speed(5),
        STORED(ElevationType), STORED(Height), STORED(Length), STORED(Width),
        STORED_AS("WeightTons", Weight), STORED(WeightPerAxle), STORED(NumberOfTrailers),
        STORED_AS("HazardType", HazmatType), STORED(TruckType),
    });
    // clang-format on
    return preferences;
}

// The order of the rows is the order of the lines that "profile get" gives without a name.
const std::vector<Preference_t> cPreferences = MakePreferences();

int Id(const std::string& word) {
    return NumberOf<int>(word);
}

void List(const Arguments_t&, Answer_t& answer) {
    for (const auto& [id, profile] : ProfileManager().Profiles()) {
        answer.Line(NumberWord(id), WordFrom(profile.Activity()), TextWord(profile.Name()),
                    TextWord(profile.ImageName()), TruthWord(profile.IsHidden()),
                    TruthWord(id == ProfileManager().CurrentProfile()));
    }
}

void Get(const Arguments_t& arguments, Answer_t& answer) {
    const Preferences_t& preferences = ProfileManager().Preferences(Id(arguments[0]));
    // With a name the answer is the bare value, and without one each line needs the name before
    // the value to tell them apart.
    if (arguments.size() > 1) {
        answer.Line(RowOf(cPreferences, arguments[1]).get(preferences));
        return;
    }
    for (const Preference_t& each : cPreferences) {
        answer.Line(each.name, each.get(preferences));
    }
}

void Set(const Arguments_t& arguments, Answer_t& answer) {
    // The setter works on the manager's own preferences and not on a copy, so the new value stays
    // after the command. No Reporter_t listens here, so the answer is a plain "ok".
    RowOf(cPreferences, arguments[1])
        .set(ProfileManager().Preferences(Id(arguments[0])), arguments[2]);
    answer.Ok();
}

// Answers what it hears while it lives.
class Reporter_t : public pro::ProfileListener_t {
public:
    // The manager holds a bare pointer to the listener. Adding it here and removing it in the
    // destructor keeps that pointer from outliving the object, even when a change throws.
    explicit Reporter_t(Answer_t& answer) : mAnswer(answer) { ProfileManager().AddListener(this); }
    ~Reporter_t() override { ProfileManager().RemoveListener(this); }
    bool HasHeard() const { return mHasHeard; }

    void CurrentProfileChanged() override { Report("current"); }
    void ProfileAdded(int id) override { Report("added", id); }
    void ProfileRemoved(int id) override { Report("removed", id); }
    void ProfileUpdated(int id) override { Report("updated", id); }
    void ProfileMigrated(const int& from, const int& to) override { Report("migrated", from, to); }

private:
    // Each id becomes a column after the event: Report("migrated", 4, 1000) gives the line
    // "migrated 4 1000" with tabs between.
    template <typename... Ids>
    void Report(const char* event, Ids... ids) {
        mAnswer.Line(std::string(event), NumberWord(ids)...);
        mHasHeard = true;
    }

    Answer_t& mAnswer;
    bool mHasHeard = false;
};

using Words_t = std::span<const std::string>;

// The count is the number of words after the step's name, and run gets just those words. Change
// checks the count first, so a step may index its words without looking. The lambdas capture
// nothing, which lets them be plain function pointers in a constexpr table.
constexpr struct {
    const char* name;
    std::size_t count;
    void (*run)(Words_t);
} cChanges[] = {
    {"create", 3,
     [](Words_t w) {
         ProfileManager().CreateProfile(TextOf(w[0]), TextOf(w[1]),
                                        pro::ProfileVehicleType_t{NumberOf<int>(w[2])});
     }},
    {"rename", 2, [](Words_t w) { ProfileManager().RenameProfile(Id(w[0]), TextOf(w[1])); }},
    {"image", 2, [](Words_t w) { ProfileManager().ChangeProfileImage(Id(w[0]), TextOf(w[1])); }},
    {"remove", 1, [](Words_t w) { ProfileManager().RemoveProfile(Id(w[0])); }},
    {"hide", 1, [](Words_t w) { ProfileManager().HideProfile(Id(w[0])); }},
    {"restore", 1, [](Words_t w) { ProfileManager().RestoreProfile(Id(w[0])); }},
    {"reset", 1, [](Words_t w) { ProfileManager().ResetProfile(Id(w[0])); }},
    {"current", 1, [](Words_t w) { ProfileManager().CurrentProfile(Id(w[0])); }},
    {"split", 0, [](Words_t) { ProfileManager().MigrateCustomPreferencesOfProfiles(); }},
    {"upgrade", 1,
     [](Words_t w) { pro::FixProfileSettingsOnUpgrade(base::system::VersionFromString(w[0])); }},
};

void Change(const Arguments_t& arguments, Answer_t& answer) {
    const auto& change = RowOf(cChanges, arguments[0]);
    // The step's own name is one argument more: create has a count of 3 and needs 4 arguments.
    if (arguments.size() != change.count + 1) {
        throw WrongArguments_t();
    }
    // It has to listen before the step runs, because the events come during the call. Made after
    // the checks, it isn't registered at all for a wrong command.
    Reporter_t reporter(answer);
    change.run(Words_t(arguments).subspan(1));
    // Some steps cause no event, such as an upgrade, and still need an answer.
    if (!reporter.HasHeard()) {
        answer.Ok();
    }
}

// The number of arguments and the second word choose the form: ID alone lists, add takes a name
// and a box, remove takes a name. Anything else is refused. A profile without areas gives no
// lines.
void Areas(const Arguments_t& arguments, Answer_t& answer) {
    const int id = Id(arguments[0]);
    if (arguments.size() == 1) {
        for (const auto& [name, box] : ProfileManager().AreaAvoidancesForProfile(id)) {
            answer.Line(TextWord(name), BoxWord(box));
        }
    } else if (arguments.size() == 4 && arguments[1] == "add") {
        // The name in the answer can differ from the one asked for: a second Lake in the same
        // profile becomes "Lake 1".
        answer.Line(TextWord(
            ProfileManager().AddAreaAvoidance(id, TextOf(arguments[2]), BoxOf(arguments[3]))));
    } else if (arguments.size() == 3 && arguments[1] == "remove") {
        ProfileManager().DeleteAreaAvoidance(id, TextOf(arguments[2]));
        answer.Ok();
    } else {
        throw WrongArguments_t();
    }
}

void Routes(const Arguments_t& arguments, Answer_t& answer) {
    udb::Database_t database;
    // All the routes share this waypoint, which goes into the database before any route refers to
    // it.
    const udb::WaypointId_t start(udb::Name_t(L"Start"), udb::WaypointType_t::User);
    database.wpt_insert(start, udb::Waypoint_t());
    int number = 1'000'000;  // names of one length sort as their numbers do
    for (const std::string& argument : arguments) {
        // In "4:1" the profile is 4 and the calculation type it should have is 1.
        const auto [id, type] = TypeAndValue(argument);
        udb::Route_t route;
        route.push_front({start, {}}, true);
        route.ProfileId(Id(id));
        route.DesiredCalcType(Preferences_t::CalcType_t{NumberOf<int>(type)});
        // The number must stay the route's name, as the loop below reads the routes in the order
        // of their keys and the answer is to follow the order of the arguments.
        database.rte_insert_noAutoname({udb::Name_t(std::to_wstring(number++)), false}, route);
    }
    // This may add profiles and ask the user about them, and it changes the profile ids inside the
    // routes. They are therefore read back from the database afterwards and not from the
    // arguments.
    udb::UpdateRoutesToDesiredCalculationMode(database);
    std::vector<std::string> ids;
    for (const auto& [key, route] : database.Routes()) {
        ids.push_back(NumberWord(route.ProfileId()));
    }
    answer.Line(ids);
}

constexpr Verb_t cVerbs[] = {
    {"profile list", "", "a line a profile: id, activity, name, image, hidden, current", List},
    {"profile get", "ID [NAME]", "the preference, or name and value of all", Get},
    {"profile set", "ID NAME VALUE", "ok", Set},
    {"profile change", "STEP ARG…",
     "what a listener hears of create, rename, image, remove, hide, restore, reset, current, split "
     "or upgrade",
     Change},
    {"profile areas", "ID [add/remove] [NAME] [BOX]", "a line an area; the name used; ok", Areas},
    {"profile routes", "ID:TYPE…", "the profiles that fit such routes", Routes},
};

}  // namespace

// The table has static storage, so the span stays valid for as long as the program runs.
std::span<const Verb_t> ProfileVerbs() {
    return cVerbs;
}

}  // namespace probe
