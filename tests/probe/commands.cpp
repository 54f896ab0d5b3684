/*
 * Turns a command, given as words, into a call of one verb and reports how it ended. The verbs
 * come from tables that the functions in cSources return; RunCommand finds the verb by its name,
 * checks the number of the remaining words against its usage text, and runs it with an Answer_t
 * that prints results as they come. Wrong usage and exceptions become a status, and mostly a line
 * of output with tabs between its fields. The same usage text thus serves for help, for checking
 * and for error messages.
 */
#include "probe/commands.h"

#include <algorithm>
#include <cstdio>
#include <optional>
#include <sstream>
#include <typeinfo>

#include "GLO/exception.h"
#include "base/except.h"

namespace probe {

namespace {

// Declared ahead because the table below points to Help, while Help reads all tables, this one
// among them.
void Help(const std::vector<std::string>& arguments, Answer_t& answer);

constexpr Verb_t cHelp[] = {{"help", "[WORD]", "every verb, or those that begin with WORD", Help}};

std::span<const Verb_t> HelpVerbs() {
    return cHelp;
}

// One a line, so that additions merge.
// clang-format off
constexpr std::span<const Verb_t> (*cSources[])() = {
    HelpVerbs,
    BinaryVerbs,
    AdventureVerbs,
    DiskVerbs,
    FileVerbs,
    FitVerbs,
    GeoVerbs,
    GpxVerbs,
    GridVerbs,
    ImageVerbs,
    ImageryVerbs,
    ProgramVerbs,
    ProtocolVerbs,
    QtVerbs,
    ControlVerbs,
    PictureVerbs,
    ProfileVerbs,
    DrawVerbs,
    DrawingVerbs,
    ViewVerbs,
    RecordVerbs,
    WayVerbs,
    DataVerbs,
    RegionVerbs,
    RegistryVerbs,
    ReportVerbs,
    RouteGroundVerbs,
    RouteEditVerbs,
    RouteVerbs,
    AutorouteVerbs,
    GuideVerbs,
    RuleVerbs,
    ServerVerbs,
    TextVerbs,
    ThreadVerbs,
    TileVerbs,
    SideVerbs,
    FindVerbs,
    MoveVerbs,
    NearestVerbs,
    GraphVerbs,
    LinkVerbs,
    MapVerbs,
    SearchVerbs,
    TimeVerbs,
    UsbVerbs,
    UsbDataVerbs,
    VolumeVerbs,
    MtpVerbs,
    DatabaseVerbs,
    DescriptionVerbs,
    DeviceVerbs,
    MapImageVerbs,
    MapTransferVerbs,
    TransferVerbs,
    TransitVerbs,
    TripVerbs,
    XmlVerbs,
};
// clang-format on

std::vector<Verb_t> Verbs() {
    // The order of cSources is the order of the help, and decides which verb wins if two have the
    // same name. Each source is called twice for one insertion, so it has to return the same
    // storage each time.
    std::vector<Verb_t> verbs;
    for (const auto source : cSources) {
        verbs.insert(verbs.end(), source().begin(), source().end());
    }
    return verbs;
}

std::string Usage(const Verb_t& verb) {
    return verb.name +
           (*verb.arguments == '\0' ? std::string() : " " + std::string(verb.arguments));
}

void Help(const std::vector<std::string>& arguments, Answer_t& answer) {
    // Compares with the start of the whole name, so "de" finds both "device list" and "description
    // info". Without a word the empty start matches every verb; a word that fits none prints
    // nothing and is no error.
    const std::string start = arguments.empty() ? "" : arguments.front();
    for (const Verb_t& verb : Verbs()) {
        if (std::string_view(verb.name).starts_with(start)) {
            answer.Line(Usage(verb), verb.answers);
        }
    }
}

// Counts the words of the usage text: "ROOT FROM PATH [SIZE]" takes 3 or 4, and "[FOLDER…]" any
// number. A bracketed word must not contain a space, since it would count as two.
bool TakesThatMany(const Verb_t& verb, std::size_t count) {
    std::size_t least = 0;
    std::size_t most = 0;
    std::istringstream words(verb.arguments);
    for (std::string word; words >> word; ++most) {
        const bool mayRepeat = word.find("…") != word.npos;
        least += word.starts_with('[') || mayRepeat ? 0 : 1;
        // There is no upper limit from here on. Words after this one are not looked at, so a
        // repeating word has to come last.
        if (mayRepeat) {
            return count >= least;
        }
    }
    return count >= least && count <= most;
}

// The verb that the words begin with, and how many of them are its name.
std::pair<std::optional<Verb_t>, std::size_t> FindVerb(const std::vector<std::string>& words) {
    const std::vector<Verb_t> verbs = Verbs();
    // Tries two words before one, so that a longer name wins over a shorter one that it begins
    // with. For "help device" no verb has both words as its name, so "help" is found with a length
    // of 1 and "device" stays as its argument. No words at all skip the loop.
    for (std::size_t count = std::min<std::size_t>(words.size(), 2); count > 0; --count) {
        const std::string name = count == 2 ? words[0] + " " + words[1] : words[0];
        const auto verb = std::find_if(verbs.begin(), verbs.end(),
                                       [&](const Verb_t& verb) { return verb.name == name; });
        if (verb != verbs.end()) {
            return {*verb, count};
        }
    }
    return {std::nullopt, 0};
}

Status_t WrongUsage(const std::string& help, bool toOutput) {
    if (toOutput) {
        Answer_t().Line("error", "usage", help);
    } else {
        std::fprintf(stderr, "%s\n", help.c_str());
    }
    return Status_t::Usage;
}

Status_t Failed(const std::string& name, const std::string& reason) {
    Answer_t().Line("error", name, reason);
    return Status_t::Error;
}

}  // namespace

void Answer_t::Line(const std::vector<std::string>& fields) {
    std::string line;
    for (const std::string& field : fields) {
        // The first field is told by its address, not its text, so an empty or repeated field
        // still gets its tab and the columns stay in place.
        line += (&field == &fields.front() ? "" : "\t") + field;
    }
    std::printf("%s\n", line.c_str());
    // Output to a pipe is buffered, so without this a reader would wait for lines until the buffer
    // is full or the program ends.
    std::fflush(stdout);
}

Status_t RunCommand(const std::vector<std::string>& words, bool toOutput) {
    const auto [verb, nameLength] = FindVerb(words);
    if (!verb) {
        return WrongUsage("no such verb; `help` lists them", toOutput);
    }
    const std::vector<std::string> arguments(words.begin() + nameLength, words.end());
    if (!TakesThatMany(*verb, arguments.size())) {
        return WrongUsage(Usage(*verb), toOutput);
    }
    // The first handler that fits is taken, so the more specific ones stand first. Lines that the
    // verb printed before it threw have already gone out, so an error line may follow results.
    try {
        Answer_t answer;
        verb->run(arguments, answer);
        return Status_t::Done;
    } catch (const WrongArguments_t&) {
        return WrongUsage(Usage(*verb), toOutput);
    } catch (const base::except::InvalidUserInput_t& error) {
        return Failed(error.ExceptionName(), TextWord(error.Message()));
    } catch (const base::except::Exception_t& error) {
        return Failed(error.ExceptionName(), TextWord(error.Reason()));
    } catch (const std::exception& error) {
        return Failed(base::except::ClassName(typeid(error)),
                      TextWord(std::string_view(error.what())));
    } catch (const EndedWithMessage_t& end) {
        // Answers under the same name as a plain ExitThread_t, so a caller has one name to look
        // for; only the text differs, which is empty below.
        return Failed("glo::ExitThread_t", TextWord(end.message));
    } catch (const glo::ExitThread_t&) {  // the user has been told why
        return Failed("glo::ExitThread_t", TextWord(std::string_view()));
    }
}

}  // namespace probe
