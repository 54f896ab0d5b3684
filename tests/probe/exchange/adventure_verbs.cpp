/*
 * Proposes, makes, shows, edits, saves and packs adventures on text commands. Apart from
 * proposing, undo and redo, the commands work on one manager, which LoadedManager fills from the
 * adventures folder on first use, so a change by one command is seen by the next in the same
 * process. An ID word leads through AdventureOf to the manager's own object; a source word leads
 * through RecipesOf to recipes, from which an adventure can be made. An edit ends its transaction,
 * and undo and redo step through the superjournal.
 */
#include <algorithm>

#include "ADV/bundle.h"
#include "ADV/manager.h"
#include "ADV/recipe.h"
#include "UDB/database/database_file.h"
#include "probe/commands.h"
#include "probe/exchange/data_files.h"
#include "probe/userdata/record_keys.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using Words_t = std::span<const std::string>;
using adv::Adventure_t;

// The folder is read once in a process, when the static is initialized; if that throws, the next
// call tries again. Go through here rather than adv::Manager(), which may not have been filled
// yet.
adv::Manager_t& LoadedManager() {
    static adv::Manager_t& manager = []() -> adv::Manager_t& {
        adv::Manager().AddFromDirectory(adv::RootAdventuresFolderPath());
        return adv::Manager();
    }();
    return manager;
}

// Gives the object that the manager holds, not a copy, so a change through the reference is what
// later commands show, save or pack. An unknown ID throws instead of giving an empty adventure.
Adventure_t& AdventureOf(const std::string& word) {
    const auto entry = LoadedManager().Find(NarrowTextOf(word));
    if (entry == LoadedManager().end()) {
        throw adv::KeyNotFound_t(__FILE__, __LINE__, NarrowTextOf(word));
    }
    return *entry->second;
}

std::set<adv::AdventureRecipe_t> RecipesOf(const std::string& source) {
    std::set<adv::AdventureRecipe_t> recipes;
    // The database is a temporary that goes at the end of this statement; the recipes outlive it.
    // As they sit in a set, they come out in the recipes' own order, and equal ones fall together.
    adv::PossibleAdventures(*DatabaseOf(source), recipes);
    return recipes;
}

void Propose(const Arguments_t& arguments, Answer_t& answer) {
    for (const adv::AdventureRecipe_t& recipe : RecipesOf(arguments[0])) {
        answer.Line(NumberWord(recipe.Score()), NameWord(recipe.MainTrackId()),
                    TextWord(recipe.Synopsis()));
    }
}

void Make(const Arguments_t& arguments, Answer_t& answer) {
    const std::string id = NarrowTextOf(arguments[2]);
    if (LoadedManager().AdventureExists(id)) {  // making it would write over that one's bundle
        throw adv::KeyExists_t(__FILE__, __LINE__, id);
    }
    // The recipes are worked out again from the source, and the first in set order with this main
    // track wins. A later recipe for the same track cannot be reached from here.
    for (const adv::AdventureRecipe_t& recipe : RecipesOf(arguments[0])) {
        if (recipe.MainTrackId() == TrackKey(arguments[1])) {
            // The manager takes the new adventure before it is written, so if Write throws, the ID
            // stays taken for the rest of the process.
            const Adventure_t& adventure =
                *LoadedManager().Add(id, new Adventure_t(recipe, id))->second;
            adventure.Write();
            answer.Line(TextWord(adventure.RootFolderPath()));
            return;
        }
    }
    // Also reached when the source has the track but no recipe uses it as the main one.
    throw udb::KeyNotFound_t(TextOf(arguments[1]), __FILE__, __LINE__);
}

void Describe(const Adventure_t& adventure, Answer_t& answer) {
    answer.Line("title", TextWord(adventure.Title()));
    answer.Line("main", NameWord(adventure.MainTrackId()));
    answer.Line("length", NumberWord(adventure.Length()));
    answer.Line("score", NumberWord(adventure.Score()));
    const auto& cover = adventure.CoverPhotoId();
    answer.Line("cover", cover.IsKnown() ? NameWord(cover.GetValue()) : "none");
    const udb::Database_t& database = adventure.Database();
    for (const auto& [key, track] : database.Tracks()) {
        // Points with a known time, listed beside the number of all points: a track of three
        // points without times gives 3 and 0.
        const auto timed =
            std::count_if(track.begin(), track.end(),
                          [](const udb::Trackpoint_t& point) { return point.Time.IsKnown(); });
        answer.Line("track", NameWord(key), NumberWord(track.size()), NumberWord(timed));
    }
    for (const auto& [meters, key] : adventure.WaypointOrder()) {
        // The order can name a waypoint that the database does not hold; it still gets its line,
        // with "none" for the photo.
        const auto stored = database.wpt_find(key);
        answer.Line("waypoint", NameWord(key), WordFrom(key.Type().Type()), NumberWord(meters),
                    stored == database.wpt_end() ? "none" : TextWord(stored->second.PhotoPath()));
    }
}

void Show(const Arguments_t& arguments, Answer_t& answer) {
    if (!arguments.empty()) {
        Describe(AdventureOf(arguments[0]), answer);
        return;
    }
    for (const auto& [id, adventure] : LoadedManager()) {
        // The manager can still hold an adventure that was deleted, so the list has to pass over
        // it. A request by ID does not make this check.
        if (!adventure->IsDeleted()) {
            answer.Line(TextWord(id), TextWord(adventure->Title()));
        }
    }
}

// The count is of the words after the step's name, and the functions get just those: for photo,
// w[0] is the name, w[1] the position and w[2] the image file. They index without a check and rely
// on Edit to have compared the count.
constexpr struct {
    const char* name;
    std::size_t count;
    void (*run)(Adventure_t&, Words_t);
} cSteps[] = {
    {"title", 1, [](Adventure_t& a, Words_t w) { a.Title(TextOf(w[0])); }},
    {"difficulty", 1,
     [](Adventure_t& a, Words_t w) { a.Difficulty(NumberOf<unsigned int>(w[0])); }},
    {"main", 1, [](Adventure_t& a, Words_t w) { a.MainTrackId(TrackKey(w[0])); }},
    {"photo", 3,
     [](Adventure_t& a, Words_t w) {
         a.AddPhoto(TextOf(w[0]), PositionOf(w[1]), TextOf(w[2]), {});
     }},
    {"replace", 2,
     [](Adventure_t& a, Words_t w) { a.UpdatePhoto(TextOf(w[0]), TextOf(w[1]), {}); }},
    {"drop", 1, [](Adventure_t& a, Words_t w) { a.RemovePhoto(TextOf(w[0])); }},
    {"merge", 1, [](Adventure_t& a, Words_t w) { a.Merge(*DatabaseOf(w[0])); }},
    {"delete", 0, [](Adventure_t& a, Words_t) { LoadedManager().Remove(a.Id()); }},
};

void Edit(const Arguments_t& arguments, Answer_t& answer) {
    Adventure_t& adventure = AdventureOf(arguments[0]);
    // Stands outside the table because it answers with the new ID instead of ok, and because the
    // copy, not the adventure named, is what changes.
    if (arguments.size() == 2 && arguments[1] == "duplicate") {
        const adv::AdventurePtr_t copy = new Adventure_t(adventure);
        copy->Duplicate();
        answer.Line(TextWord(LoadedManager().Add(copy->Id(), copy)->first));
        return;
    }
    const auto& step = RowOf(cSteps, arguments[1]);
    // The two extra words are the ID and the step: photo takes 3, so it needs 5 in all. This must
    // come before the step runs, as the step reads its words by index.
    if (arguments.size() != step.count + 2) {
        throw WrongArguments_t();
    }
    step.run(adventure, Words_t(arguments).subspan(2));
    // Closes the edit as a step of its own, so one undo takes back one edit: after titles Old and
    // New, it brings back Old. It also runs after delete, so the object must outlive its removal
    // from the manager.
    adventure.TransactionComplete();
    answer.Ok();
}

// The table holds plain functions, which cannot carry a captured value. With the journal's method
// as a template argument, undo and redo each become a function of their own.
template <void (jnl::Superjournal_t::*step)()>
void Play(const Arguments_t&, Answer_t& answer) {
    (jnl::Superjournal().*step)();
    answer.Ok();
}

void Save(const Arguments_t&, Answer_t& answer) {
    LoadedManager().WriteDirtyAdventures();
    LoadedManager().RemoveInactivesFromDirectory();
    answer.Ok();
}

void Pack(const Arguments_t& arguments, Answer_t& answer) {
    AdventureOf(arguments[0]).WriteArchive(TextOf(arguments[1]));
    answer.Ok();
}

// The functions read their needed arguments by index, so a change to a pattern here has to go
// together with the function beside it.
constexpr Verb_t cVerbs[] = {
    {"adventure propose", "SOURCE", "a line a recipe: score, main track, synopsis", Propose},
    {"adventure make", "SOURCE TRACK ID", "the path of the new bundle", Make},
    {"adventure show", "[ID]", "a line an adventure, or all about one", Show},
    {"adventure edit", "ID STEP ARG…",
     "ok after title, difficulty, main, photo, replace, drop, merge or delete; the id of a "
     "duplicate",
     Edit},
    {"adventure undo", "", "ok", Play<&jnl::Superjournal_t::Undo>},
    {"adventure redo", "", "ok", Play<&jnl::Superjournal_t::Redo>},
    {"adventure save", "", "ok; writes the changed ones and purges the deleted", Save},
    {"adventure pack", "ID PATH", "ok", Pack},
};

}  // namespace

std::span<const Verb_t> AdventureVerbs() {
    return cVerbs;
}

}  // namespace probe
