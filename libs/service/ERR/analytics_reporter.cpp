/*
 * Mails the content of the usage database and deletes the file once the server has confirmed it,
 * so that later rows start a new one. At startup the old content goes out first; a crash note, a
 * description of the computer and, on request, the installed maps are then written as new rows.
 * Reading and deleting run between the actions of the query queue but the upload does not, so rows
 * may still arrive while it lasts. The functions at the end shorten descriptions, tell a map's
 * origin and search nested values.
 */
#include "ERR/analytics_reporter.h"

#include <algorithm>
#include <sstream>

#include "ERR/machine_id.h"
#include "ERR/mail_dispatch.h"
#include "ERR/registry.h"
#include "GLO/base64.h"
#include "GLO/text.h"
#include "USG/analytics_collector.h"
#include "USG/query_queue.h"
#include "USG/usage_database.h"
#include "WIN/debug_server.h"
#include "WIN/system_info.h"
#include "base/files/path.h"
#include "base/thread.h"
#include "plat/fs.h"
#include "plat/locale.h"
#include "plat/machine.h"
#include "plat/notifications.h"
#include "plat/utf8.h"

using base::system::AppMetaData;

namespace {

constexpr win::Duration_t cUploadTimeout = 10000;

// An empty result means that there is nothing to send, which is how the caller treats a database
// without content.
std::string DatabaseContent() {
    std::string content;
    plat::fs::ReadFile(base::file::SystemPath(usg::DatabaseFilePath()), content);
    return content;
}

std::wstring AsMailBody(const std::string& content) {
    std::string text;
    glo::Base64Encode({content.begin(), content.end()}, text, {});
    return plat::ReadableWide(text);
}

// Compares the file with what was sent and removes it within one pause of the queue, so that no
// queued action can add a row between the two steps. If the content differs, the file stays and
// goes out whole with a later report.
void DeleteDatabaseWith(const std::string& content) {
    usg::QueryQueueManager().BetweenActions([&] {
        if (DatabaseContent() == content) {
            // Closed first, so that the database is not still open on a file that is being
            // removed.
            usg::AppUsageDatabase().Close();
            plat::fs::Remove(base::file::SystemPath(usg::DatabaseFilePath()));
            usg::AnalyticsCollector().Shutdown();  // the rows that it would update are gone
        }
    });
}

// Turns the first underscore into a hyphen: "en_US" becomes "en-US". A locale without one is kept
// as it is.
std::wstring LocaleName() {
    std::string locale = plat::UserLocale();
    if (const std::size_t underscore = locale.find('_'); underscore != locale.npos) {
        locale[underscore] = '-';
    }
    return plat::ReadableWide(locale);
}

std::wstring ProcessorSpeed() {
    std::wostringstream speed;
    // The classic locale keeps the decimal point, so 2.5 gives "2.5 GHz" whatever the global
    // locale is.
    speed.imbue(std::locale::classic());
    speed << win::ProcessorSpeedInGHz() << L" GHz";
    return speed.str();
}

void Log(const usg::SystemInfoData_t& info) {
    const std::pair<const char*, std::wstring> values[] = {
        {"[machine_model] ", info.mMachineModel.GetValue()},
        {"[os_version] ", info.mOsVersion.GetValue()},
        {"[cpu_type] ", info.mCpuType.GetValue()},
        {"[number_processors] ", info.mNumberOfProcessors.GetValue()},
        {"[processor_speed] ", info.mProcessorSpeed.GetValue()},
        {"[64bit] ", info.mIs64bitKernel.GetValue() ? L"YES" : L"NO"},
        {"[physical_memory] ", info.mPhysicalMemory.GetValue()},
        {"Locale :", info.mLocale.GetValue()},
        {"timezone name:", info.mTimeZone.GetValue()},
    };
    for (const auto& [name, value] : values) {
        win::DebugServer().PrintLine(name, plat::ReadableUtf8(value));
    }
}

// Tests which type is held and not its value, so 0 and false count as found.
bool IsTextOrNumber(const plat::Value& value) {
    return value.As<std::string>() || value.As<std::int64_t>() || value.As<double>() ||
           value.As<bool>();
}

// Works in mutual recursion with `valueForKey`: this one looks through the entries of one
// dictionary, the other through the elements of a list. An entry is either the match itself or, if
// it holds a list, a place to search further.
const plat::Value* ValueIn(const plat::Value::Dictionary& entries, const std::string& key) {
    for (const auto& [name, value] : entries) {
        if (name == key && IsTextOrNumber(value)) {
            return &value;
        }
        const auto* const list = value.As<plat::Value::Array>();
        const plat::Value* const found = list ? err::valueForKey(key, *list) : nullptr;
        // An empty text from an inner list does not end the search, since a later entry may have a
        // better one. A direct match above is returned even if it is empty.
        if (found != nullptr && !found->ToText().empty()) {
            return found;
        }
    }
    return nullptr;
}

}  // namespace

TSAnalyticsReporter& TSAnalyticsReporter::sharedInstance() {
    // Never deleted, so it can still be used while other static objects are destroyed, and the
    // task that captures `this` below cannot outlive it.
    static auto& reporter = *new TSAnalyticsReporter;
    return reporter;
}

void TSAnalyticsReporter::onAppStartup(bool recordsMaps) {
    if (willSendAppAnalytics()) {
        // Must come before the rows below are written, or they would go out, and be deleted, with
        // those of the earlier runs.
        sendUsageReportIfExists();  // what earlier runs have left
        if (mHasCrashed) {
            recordCrash();
        }
        collectSystemInfo();
        if (recordsMaps) {
            logMapsInfo();
        }
    }
    // Runs even if nothing may be collected, so whoever waits for the notification is not left
    // waiting. The flag is set before the post, so observers already find `isReady` true.
    base::thread::RunOnMainThread([this] {
        mIsReady = true;
        plat::Notifications::Main().Post("UsageAnalyticsReady");
    });
}

void TSAnalyticsReporter::onAppTerminate() {
    sendUsageReportIfExists();
}

bool TSAnalyticsReporter::willSendAppAnalytics() {
    return usg::AnalyticsCollector().ShouldCollectInfo();
}

void TSAnalyticsReporter::recordCrash() {
    mAppUsageDBMgr.createUsageHistory(L"crash_time", L"detected_on_startup");
    usg::AnalyticsCollector().RecordUsageData(L"crash_reported");
}

void TSAnalyticsReporter::sendUsageReportIfExists() {
    // Held during the whole upload, so a second caller waits and then reads what is left instead
    // of mailing the same content twice.
    const std::scoped_lock lock(mSending);
    if (!willSendAppAnalytics() || !err::HasMailDispatch()) {
        win::DebugServer().PrintLine("sendUsageReportIfExistsWithWait NOT allowed ");
        return;
    }
    const std::string path = base::file::SystemPath(usg::DatabaseFilePath());
    // Read between queued actions, so that the copy is not taken in the middle of one. The queue
    // goes on during the upload.
    const std::string content = usg::QueryQueueManager().BetweenActions(DatabaseContent);
    if (content.empty()) {
        win::DebugServer().PrintLine("sendUsageReport NO UsageDB: ", path);
        return;
    }
    win::DebugServer().PrintLine("UsageFile: ", path, " Length: ", content.size());
    const err::DispatchAnswer_t answer =
        err::SendMail({AsMailBody(content), AppMetaData().productName + L" AppUsage Report",
                       err::AnalyticsMailbox()},
                      cUploadTimeout);
    // Success alone is not enough: an answer without content keeps the database for the next
    // attempt.
    if (answer.IsSuccess() && answer.hasContent) {
        win::DebugServer().PrintLine("sync successfully sent DB file. Delete DB file: ", path);
        DeleteDatabaseWith(content);
    } else {
        win::DebugServer().PrintLine("Brelko Analytics Reporter failed to submit. Status: ",
                                     answer.status);
    }
}

usg::SystemInfoData_t TSAnalyticsReporter::collectSystemInfo() {
    constexpr int cKilobytesPerGigabyteBits = 20;
    usg::SystemInfoData_t info;
    info.mMachineUid = err::MachineUid();
    info.mMachinePlatform = plat::ReadableWide(plat::machine::KernelName());
    info.mMachineModel = win::MachineModel();
    info.mCpuType = err::ShortProcessorType(win::ProcessorType());
    info.mProcessorSpeed = ProcessorSpeed();
    // Shifting by 20 bits divides by 1048576 and rounds down: 16000000 kilobytes give "15 GB".
    info.mPhysicalMemory =
        std::to_wstring(win::RamSizeKilobytes() >> cKilobytesPerGigabyteBits) + L" GB";
    info.mNumberOfProcessors = std::to_wstring(win::NumberOfPhysicalProcessors());
    info.mIs64bitKernel = win::Is64bitKernel();
    info.mOsVersion = err::ShortSystemName(win::OsStr());
    info.mLocale = LocaleName();
    info.mTimeZone = plat::ReadableWide(plat::TimeZone());
    info.mAppName = AppMetaData().productName;
    info.mAppVersion = AppMetaData().FormattedVersion();
    Log(info);
    mAppUsageDBMgr.saveSystemInfoData(info);
    return info;
}

void TSAnalyticsReporter::saveMapInfo(const err::MapProduct_t& product) {
    usg::MapsInfoData_t info;
    info.mMapProductId = product.id;
    info.mFamilyId = product.familyId;
    info.mMapName = product.name;
    // Two spaces part the versions, as in "5.23  4.07".
    info.mMapVersion = product.version + L"  " + product.formatVersion;
    info.mIsDem = product.hasElevations;
    info.mOrigin = err::MapOrigin(product);
    info.mType = product.installType;
    info.mIsCustomDrawnMap = product.isCustomDrawn;
    if (mAppUsageDBMgr.saveMapInfoData(info) != 1) {
        win::DebugServer().PrintLine("saveMapInfo failed: ", plat::ReadableUtf8(product.name));
    }
}

// An exception ends the list but not the startup: maps saved before it stay, and the notification
// is still posted.
void TSAnalyticsReporter::logMapsInfo() {
    try {
        for (const err::MapProduct_t& product : err::InstalledMapProducts()) {
            saveMapInfo(product);
        }
    } catch (const std::exception& error) {
        win::DebugServer().PrintLine("logMapsInfo exception caught: ", error.what());
    }
}

namespace err {

std::wstring MapOrigin(const MapProduct_t& product) {
    std::wstring origin = L"Unknown";
    for (const MapProduct_t::Copyright_t& copyright : product.copyrights) {
        if (copyright.isHidden) {
            continue;
        }
        if (glo::tolowerstr(copyright.text).find(L"brelko") != std::wstring::npos) {
            return L"Brelko";
        }
        // Just the first text with the sign is kept; later ones find `origin` already changed.
        if (origin == L"Unknown" && copyright.text.find(L'©') != std::wstring::npos) {
            origin = copyright.text;
        }
    }
    return origin;
}

std::wstring ShortProcessorType(std::wstring type) {
    // The last '@' starts the clock speed. Only a text that has one is trimmed.
    if (const std::size_t clock = type.rfind(L'@'); clock != type.npos) {
        type = glo::TrimWhiteSpace(type.substr(0, clock));
    }
    const auto areBlanks = [](wchar_t a, wchar_t b) { return a == L' ' && b == L' '; };
    // Makes one blank of each run of them: "Core   5" becomes "Core 5". Other white space stays.
    type.erase(std::unique(type.begin(), type.end(), areBlanks), type.end());
    return type;
}

// A text without "kernel" is returned untouched, with any blanks at its end.
std::wstring ShortSystemName(const std::wstring& system) {
    const std::size_t kernel = system.find(L"kernel");
    return kernel == system.npos ? system : glo::TrimWhiteSpace(system.substr(0, kernel));
}

// Elements that are not dictionaries are skipped. The result points into `plist`, so it is valid
// only as long as that list lives unchanged.
const plat::Value* valueForKey(const std::string& key, const plat::Value::Array& plist) {
    for (const plat::Value& element : plist) {
        const auto* const entries = element.As<plat::Value::Dictionary>();
        if (const plat::Value* found = entries ? ValueIn(*entries, key) : nullptr) {
            return found;
        }
    }
    return nullptr;
}

}  // namespace err
