/*
 * Writes log lines to a file that is opened with the first print, and keeps the prints of
 * different threads and logs apart with one lock. PrintStr, PrintException and the header's
 * templates end in Print, which makes banner and stamp, takes the lock, opens a pending run, puts
 * the time before a new line and flushes at a line's end. Two thread-local marks deal with
 * re-entry: one drops prints made during a print, the other tells that the log itself is in the
 * making.
 */
#include "WIN/debug_server.h"

#include <filesystem>
#include <string_view>

#include "GLO/time.h"
#include "WIN/registry.h"
#include "base/except.h"
#include "base/files/path.h"
#include "base/metadata.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace win {

namespace {

// A count rather than a flag, so that nested DebugServerStart_t objects end the state only with
// the outermost one.
thread_local int gStarting = 0;
thread_local bool gIsPrinting = false;

// Clears the mark also when a print is left by an exception; otherwise this thread would log
// nothing more.
class PrintingMark_t {
public:
    PrintingMark_t() { gIsPrinting = true; }
    ~PrintingMark_t() { gIsPrinting = false; }
};

std::string LineStamp() {
    const std::wstring time =
        glo::Time_t().ToStringLocal(glo::Time_t::NoDate, glo::Time_t::MediumTime);
    return (time.empty() ? "00:00:00  " : plat::ReadableUtf8(time)) + ": ";
}

std::string Banner() {
    const auto& application = base::system::AppMetaData();
    return plat::ReadableUtf8(
        glo::Time_t().ToStringLocal(glo::Time_t::ShortDate, glo::Time_t::MediumTime) +
        L" ***************** New Run ****************************\nApplication Version: " +
        base::system::StringFromVersion(application.version) + L" " + application.buildType +
        L"\n");
}

}  // namespace

DebugServer_t::DebugServer_t() : DebugServer_t({}, DefaultDebugToOn()) {}

// Working out the path makes the folder even when the log is off. The file waits for the first
// print.
DebugServer_t::DebugServer_t(const std::wstring& name, bool enabled)
    : mEnabled(enabled), mPath(DebugFilePath({}, name)) {}

DebugServer_t::~DebugServer_t() = default;

// One print gets at most one stamp, at its front: in "a\nb\n" the second line has none.
void DebugServer_t::PrintStr(const char* text) {
    if (mEnabled) {
        Print(text, std::string_view(text).find('\n') != std::string_view::npos);
    }
}

void DebugServer_t::PrintStr(const wchar_t* text) {
    if (mEnabled) {
        PrintStr(plat::ReadableUtf8(text).c_str());
    }
}

void DebugServer_t::PrintException(const base::except::Exception_t& exception) {
    PrintException(exception, {});
}

void DebugServer_t::PrintException(const base::except::Exception_t& exception,
                                   const std::string& extra) {
    if (mEnabled) {
        const std::string line = "Error: " + exception.SourceFile() + " " +
                                 std::to_string(exception.Line()) + " SubId: " + exception.SubId() +
                                 " " + plat::ReadableUtf8(exception.Reason()) +
                                 (extra.empty() ? "" : "  " + extra) + "\n";
        PrintStr(line.c_str());
    }
}

void DebugServer_t::Print(const std::string& text, bool endsLine) {
    // Must come before the mark is set: a nested mark would clear the flag at its end while the
    // outer print is still running.
    if (gIsPrinting) {
        return;
    }
    const PrintingMark_t mark;
    // Made before the lock: what they need may be in the making on a thread that wants to print.
    const std::string banner = mNewRunPending ? Banner() : std::string();
    const std::string stamp = LineStamp();
    const SmartCriticalSection_t lock(DebugServerCriticalSection());
    // Asked again under the lock, since another thread may have opened the run meanwhile; the
    // banner made above is then left unused.
    if (mNewRunPending) {
        OpenRun(banner);
    }
    // PrintTime takes no argument, so the stamp made before the lock reaches it through this
    // member. It is cleared afterwards so that a direct call to PrintTime makes a fresh one.
    mStamp = stamp;
    PrintTime();
    mStamp.clear();
    *mStream << text;
    // A piece without a line feed leaves mTimePrinted set, so the next piece joins the line
    // without a second stamp.
    if (endsLine) {
        mStream->flush();
        mTimePrinted = false;
    }
}

void DebugServer_t::PrintTime() {
    if (mEnabled && !mTimePrinted && mStream) {
        *mStream << (mStamp.empty() ? LineStamp() : mStamp);
        mTimePrinted = true;
    }
}

void DebugServer_t::PrintNewRun() {
    const std::string banner = Banner();
    const SmartCriticalSection_t lock(DebugServerCriticalSection());
    OpenRun(banner);
}

// The caller holds the lock. Append mode keeps the earlier runs in the file.
void DebugServer_t::OpenRun(const std::string& banner) {
    const std::filesystem::path path = base::file::SystemPath(mPath);
    mStream = std::make_unique<std::ofstream>(path, std::ios::app | std::ios::binary);
    *mStream << banner;
    mNewRunPending = !mStream->is_open();  // then the next print tries again
}

void DebugServer_t::Reset() {
    const SmartCriticalSection_t lock(DebugServerCriticalSection());
    const std::string path = base::file::SystemPath(mPath);
    plat::fs::Replace(path, path + ".previous");
    mTimePrinted = false;
    // mStream still belongs to the file moved aside; this flag makes the next print open a new one
    // before it writes.
    mNewRunPending = true;
}

DebugServer_t& DebugServer() {
    static DebugServer_t& server = []() -> DebugServer_t& {
        const DebugServerStart_t starting;
        // Never deleted, so code that runs while the program ends can still log. The mark above
        // covers the constructor, which reads the setting.
        return *new DebugServer_t;
    }();
    return server;
}

bool IsDebugServerStarting() {
    return gStarting > 0;
}

DebugServerStart_t::DebugServerStart_t() {
    ++gStarting;
}

DebugServerStart_t::~DebugServerStart_t() {
    --gStarting;
}

CriticalSection_t& DebugServerCriticalSection() {
    static auto& section = *new CriticalSection_t;
    return section;
}

// A setting without a value counts as off.
bool DefaultDebugToOn() {
    const auto& setting = Registry().mShowDebug;
    return setting.HasValue() && setting.Get();
}

std::wstring DebugFileDirectory() {
    return plat::ReadableWide(plat::fs::Folder(plat::fs::Place::Cache)) + L"/Brelko/";
}

std::wstring DebugFilePath(const std::wstring& suffix, const std::wstring& name) {
    const std::wstring folder = DebugFileDirectory();
    constexpr unsigned cOfThisUserAlone = 0700;  // a log names devices and addresses
    // The folder ends with a slash, which is cut off here. A given name replaces the product name
    // and the suffix alike, so "Lines.txt" becomes "Lines.txt.log".
    plat::fs::CreateFolders(base::file::SystemPath(folder.substr(0, folder.size() - 1)),
                            cOfThisUserAlone);
    return folder + (name.empty() ? base::system::AppMetaData().productName + suffix : name) +
           L".log";
}

}  // namespace win
