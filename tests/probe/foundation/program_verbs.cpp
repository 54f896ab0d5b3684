// The program itself: its files, settings, log and exceptions.
#include <functional>
#include <thread>

#include "GLO/exception.h"
#include "USG/usage_database.h"
#include "WIN/debug_server.h"
#include "WIN/error.h"
#include "WIN/files/folders.h"
#include "WIN/registry.h"
#include "base/metadata.h"
#include "base/settings.h"
#include "plat/crash.h"
#include "plat/defaults.h"
#include "plat/run_loop.h"
#include "plat/utf8.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// A row holds a function and not a finished path, so a path is worked out only when it is asked
// for and not while the table is set up.
struct Place_t {
    const char* name;
    std::string (*path)();
};

// Drops all slashes at the end: in "/a/b//" the last other character is at 3, so the text is cut
// to 4 characters, "/a/b". When the text is empty or holds only slashes, find_last_not_of gives
// npos, and npos + 1 wraps round to 0, which leaves an empty text.
std::string FolderWord(std::wstring folder) {
    folder.resize(folder.find_last_not_of(L'/') + 1);
    return plat::ReadableUtf8(folder);
}

constexpr Place_t cPlaces[] = {
    {"settings", [] { return plat::Defaults::Standard().Path(); }},
    {"log", [] { return plat::ReadableUtf8(win::DebugServer().Path()); }},
    {"reports", [] { return plat::crash::ReportFolder(); }},
    {"cache", [] { return FolderWord(win::ApplicationCachePath({})); }},
    {"data", [] { return FolderWord(win::AppDataPath(base::system::AppMetaData().productName)); }},
    {"temp", [] { return FolderWord(win::AppTempPath()); }},
    {"downloads", [] { return FolderWord(win::ApplicationCachePath(L"SoftwareUpdates")); }},
    {"usage", [] { return plat::ReadableUtf8(usg::DatabaseFilePath()); }},
    {"resources", [] { return FolderWord(win::AppResourcesPath()); }},
};

// With a name only the function of that row runs and the path stands alone in the answer. Without
// one every row is asked in the order of the table, and each line begins with the name.
void Where(const Arguments_t& arguments, Answer_t& answer) {
    if (!arguments.empty()) {
        answer.Line(TextWord(RowOf(cPlaces, arguments[0]).path()));
        return;
    }
    for (const Place_t& place : cPlaces) {
        answer.Line(place.name, TextWord(place.path()));
    }
}

void Wait(const Arguments_t& arguments, Answer_t& answer) {
    plat::RunLoop::Main().RunFor(std::chrono::milliseconds(NumberOf<unsigned int>(arguments[0])));
    answer.Ok();
}

// `A/B` is the value B in the sub-key A of the settings; `machine:NAME` is one of the local
// machine.
std::pair<win::RegKey_t, std::wstring> SettingOf(const std::string& word) {
    constexpr std::wstring_view cMachine = L"machine:";
    std::wstring path = TextOf(word);
    const bool isMachine = path.starts_with(cMachine);
    // The mark has to go before the path is divided, or it would become part of the sub-key:
    // "machine:A/B" must give the sub-key "A" and the value "B".
    if (isMachine) {
        path.erase(0, cMachine.size());
    }
    // The last slash divides, so "A/B/C" is the value "C" in the sub-key "A/B". Without a slash
    // the sub-key is empty and the whole word names a value directly under the root.
    const auto slash = path.rfind(L'/');
    const win::RegKey_t& root = isMachine ? win::BrelkoLocalMachineKey() : win::SettingsKey();
    return {win::RegKey_t(root, slash == path.npos ? L"" : path.substr(0, slash)),
            slash == path.npos ? path : path.substr(slash + 1)};
}

// The type is known only at run time, as a word such as "u16". WithType calls the generic lambda
// with a value of the matching C++ type, SetFromWord fills that value from the word, and Write is
// thereby compiled for each type that WithType offers.
void SettingsSet(const Arguments_t& arguments, Answer_t& answer) {
    auto [key, name] = SettingOf(arguments[0]);
    const auto [type, word] = TypeAndValue(arguments[1]);
    // The captures with initializers turn the structured bindings into ordinary references, since
    // not every compiler lets a lambda capture a structured binding by itself.
    WithType(type, [&, &key = key, &name = name, &word = word](auto value) {
        SetFromWord(word, value);
        win::stored::Write(key, name, value);
    });
    answer.Ok();
}

// The value handed to the lambda serves only for its type, which decltype takes to choose the
// right ConstRegValue_t. HasValue is asked first, so Get runs only when there is something to
// read. The type is put in front again, so a stored 443 comes back as "u16:443", the form that
// SettingsSet accepts.
void SettingsGet(const Arguments_t& arguments, Answer_t& answer) {
    const auto [key, name] = SettingOf(arguments[0]);
    WithType(arguments[1], [&, &key = key, &name = name](auto value) {
        const win::ConstRegValue_t<decltype(value)> setting(key, name);
        answer.Line(setting.HasValue() ? arguments[1] + ":" + WordFrom(setting.Get()) : "none");
    });
}

void SettingsRemove(const Arguments_t& arguments, Answer_t& answer) {
    auto [key, name] = SettingOf(arguments[0]);
    key.Delete(name);
    answer.Ok();
}

// There is a separate setter for each type here, so the type is chosen by hand and not through
// WithType. A type other than the four throws before anything is stored.
void DefaultsSet(const Arguments_t& arguments, Answer_t& answer) {
    const std::string name = NarrowTextOf(arguments[0]);
    const auto [type, word] = TypeAndValue(arguments[1]);
    if (type == "bool") {
        base::settings::SetBool(name, TruthOf(word));
    } else if (type == "i32") {
        base::settings::SetInt32(name, NumberOf<int>(word));
    } else if (type == "f64") {
        base::settings::SetDouble(name, RealOf(word));
    } else if (type == "text") {
        base::settings::SetString(name, NarrowTextOf(word));
    } else {
        throw WrongArguments_t();
    }
    answer.Ok();
}

// The getters return the given default for a missing name, which looks just like a stored false, 0
// or empty text. So presence is asked separately at the end: for a name never set, type i32 first
// yields the word "0", but the answer is "none". The type is checked before that, so an unknown
// one throws even when the name is missing.
void DefaultsGet(const Arguments_t& arguments, Answer_t& answer) {
    const std::string name = NarrowTextOf(arguments[0]);
    const std::string& type = arguments[1];
    std::string word;
    if (type == "bool") {
        word = TruthWord(base::settings::GetBool(name, false));
    } else if (type == "i32") {
        word = NumberWord(base::settings::GetInt32(name, 0));
    } else if (type == "f64") {
        word = NumberWord(base::settings::GetDouble(name, 0));
    } else if (type == "text") {
        word = TextWord(base::settings::GetString(name, {}));
    } else {
        throw WrongArguments_t();
    }
    answer.Line(plat::Defaults::Standard().Get(name) ? type + ":" + word : "none");
}

// PrintStr gets the text with a line break added, so that the next text begins on a new line.
void LogPrint(const Arguments_t& arguments, Answer_t& answer) {
    win::DebugServer().PrintStr((TextOf(arguments[0]) + L"\n").c_str());
    answer.Ok();
}

void LogReset(const Arguments_t&, Answer_t& answer) {
    win::DebugServer().Reset();
    answer.Ok();
}

// Lets several threads build exceptions at the same time. Both numbers are read before the first
// thread starts, because an exception that left this function with a thread still running would
// destroy a joinable std::thread and end the process. The number of threads is read as an unsigned
// char, which holds at most 255.
void LogExceptions(const Arguments_t& arguments, Answer_t& answer) {
    const auto count = NumberOf<unsigned int>(arguments[1]);
    std::vector<std::thread> threads(NumberOf<unsigned char>(arguments[0]));
    for (std::size_t i = 0; i < threads.size(); ++i) {
        // The thread takes its number and the count by value, because i moves on while the thread
        // runs. Numbers start at 1, so the first thread's texts read "thread 1 number 1", "thread
        // 1 number 2" and so on.
        threads[i] = std::thread([number = i + 1, count] {
            const std::string start = "thread " + std::to_string(number) + " number ";
            for (unsigned int n = 1; n <= count; ++n) {
                // The exception is built and destroyed but never thrown; what its constructor does
                // is all that is wanted here.
                const glo::Exception_t exception(__FILE__, __LINE__, start + std::to_string(n));
            }
        });
    }
    // Every thread must be joined before the vector goes, and only then is ok true of all of them.
    for (std::thread& thread : threads) {
        thread.join();
    }
    answer.Ok();
}

// Gives constructors with different parameters one common signature. A raise function must throw
// and not return, because the verb writes its answer only in the handler.
struct ExceptionClass_t {
    const char* name;
    void (*raise)(const char* file, unsigned short line, const std::wstring& reason);
};

// For classes built from file, line and reason. Being a template over the class, it throws exactly
// that type, and since the lambda captures nothing it converts to the function pointer in the
// table.
template <typename Exception>
constexpr auto cWithReason = [](const char* file, unsigned short line, const std::wstring& reason) {
    throw Exception(file, line, reason);
};
// The same for classes whose constructor takes no reason; one given on the command line is
// dropped.
template <typename Exception>
constexpr auto cWithoutReason =
    [](const char* file, unsigned short line, const std::wstring&) { throw Exception(file, line); };

// Most rows use the two templates. InvalidUserInput_t has a lambda of its own because it takes the
// message first, and LocaleDoesNotExist_t because it takes its text as a narrow string. A class
// added here should derive from base::except::Exception_t, the only type that the verb catches.
constexpr ExceptionClass_t cExceptions[] = {
    {"base::except::Exception_t", cWithReason<base::except::Exception_t>},
    {"base::except::OutOfRange_t", cWithReason<base::except::OutOfRange_t>},
    {"base::except::IllegalArgument_t", cWithReason<base::except::IllegalArgument_t>},
    {"base::except::IllegalOperation_t", cWithReason<base::except::IllegalOperation_t>},
    {"base::except::IllegalState_t", cWithReason<base::except::IllegalState_t>},
    {"base::except::InvalidUserInput_t",
     [](const char* file, unsigned short line, const std::wstring& message) {
         throw base::except::InvalidUserInput_t(message, file, line);
     }},
    {"glo::Exception_t", cWithReason<glo::Exception_t>},
    {"glo::Terminate_t", cWithoutReason<glo::Terminate_t>},
    {"glo::CommunicationsError_t", cWithReason<glo::CommunicationsError_t>},
    {"glo::Timeout_t", cWithoutReason<glo::Timeout_t>},
    {"glo::WindowDoesNotExist_t", cWithoutReason<glo::WindowDoesNotExist_t>},
    {"glo::DefunctSingleton_t", cWithoutReason<glo::DefunctSingleton_t>},
    {"glo::LocaleDoesNotExist_t",
     [](const char* file, unsigned short line, const std::wstring& locale) {
         throw glo::LocaleDoesNotExist_t(file, line, plat::ReadableUtf8(locale));
     }},
    {"win::Error_t", cWithoutReason<win::Error_t>},
    {"win::RegException_t", cWithReason<win::RegException_t>},
};

// Throws the chosen class and reads its text in three ways: through the reference that was caught,
// through a copy made as the base type, and through std::exception. The copy shows whether the
// text survives when the derived part is cut off, the last whether what() is still reached through
// the root class.
void Exception(const Arguments_t& arguments, Answer_t& answer) {
    const ExceptionClass_t& known = RowOf(cExceptions, arguments[0]);
    // Kept in a local outside the try block, so that the pointer given to the exception is still
    // good when the handler asks for the text.
    const std::string file = NarrowTextOf(arguments[1]);
    const std::wstring reason = arguments.size() > 3 ? TextOf(arguments[3]) : std::wstring();
    try {
        known.raise(file.c_str(), NumberOf<unsigned short>(arguments[2]), reason);
    } catch (const base::except::Exception_t& caught) {
        const base::except::Exception_t copy = caught;
        const std::exception& root = caught;
        answer.Line(TextWord(std::string_view(caught.what())),
                    TextWord(std::string_view(copy.what())),
                    TextWord(std::string_view(root.what())));
    }
}

// The line is written only if the assertion arrives here as an ordinary exception. By the table
// the process ends first, so seeing this answer means that it did not.
void Assert(const Arguments_t&, Answer_t& answer) {
    try {
        throw base::except::Assert_t(__FILE__, __LINE__);
    } catch (...) {
        answer.Line("the assertion was caught");
    }
}

// An empty text in the second place marks a verb without arguments, such as "log reset"; its
// function leaves the parameter unnamed.
constexpr Verb_t cVerbs[] = {
    {"where", "[NAME]", "name and path of each file and folder in use; with NAME the path", Where},
    {"wait", "MS", "ok, after running the main loop that long", Wait},
    {"settings set", "KEY VALUE", "ok; KEY as in A/B or machine:NAME, VALUE as in u16:443",
     SettingsSet},
    {"settings get", "KEY TYPE", "the value, or none; TYPE as in u16", SettingsGet},
    {"settings remove", "KEY", "ok", SettingsRemove},
    {"defaults set", "NAME VALUE", "ok; VALUE as in i32:5; types: bool i32 f64 text", DefaultsSet},
    {"defaults get", "NAME TYPE", "the value, or none", DefaultsGet},
    {"log print", "TEXT", "ok; a line in the debug log when ShowDebug is on", LogPrint},
    {"log reset", "", "ok, after moving the log aside", LogReset},
    {"log exceptions", "THREADS COUNT", "ok, after each thread built COUNT exceptions",
     LogExceptions},
    {"exception", "CLASS FILE LINE [REASON]",
     "its text, a copy's, and the text seen by its base class", Exception},
    {"assert", "", "nothing: the process ends", Assert},
};

}  // namespace

std::span<const Verb_t> ProgramVerbs() {
    return cVerbs;
}

}  // namespace probe
