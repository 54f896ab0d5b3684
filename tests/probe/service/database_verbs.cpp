// Usage records and undo journals.
#include "GLO/exception.h"
#include "SQL/journaling_database.h"
#include "USG/analytics_collector.h"
#include "USG/query_queue.h"
#include "USG/report_controller.h"
#include "USG/usage_database.h"
#include "USG/usage_facade.h"
#include "plat/utf8.h"
#include "probe/commands.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Stores usage records and drives an undo journal over a database, each step as a command of its
// own. The usage verbs hand their recording to one helper, which allows it, runs it and answers ok
// only if the usage database has changed. The journal verbs share one journal that lives as long
// as the process, so it has to be opened before statements can be run, undone, redone or listed.
class AlwaysAllowed_t : public usg::AnalyticsPermissionIntf_t {
public:
    bool AllowAppAnalytics() override { return true; }
};

// Grows with each change that another connection makes.
std::int64_t DataVersion(sql::DatabaseIntf_t& database) {
    const auto query = database.MakeQuery("pragma data_version");
    query->GotoNextRow();
    return query->GetLong(0);
}

// Records something as if it were allowed, and makes sure that it has arrived.
template <typename Record>
void Store(Answer_t& answer, Record record) {
    // Static, so that the collector may go on referring to it after this call.
    static AlwaysAllowed_t allowed;
    usg::AnalyticsCollector().SetPermission(allowed);
    // Both readings have to come from this connection: data_version leaves out a connection's own
    // changes, and its values cannot be compared between connections.
    const auto database = usg::AppUsageDatabase().NewConnection(false);
    const std::int64_t before = DataVersion(*database);
    record();
    // The second reading waits until the manager has been started and shut down, so that records
    // still in the queue have had their chance to be written.
    TSAppUsageDBManager::sharedInstance().ensureStart();
    TSAppUsageDBManager::sharedInstance().shutDown();
    // An unchanged version means that no other connection has written, and the command fails
    // instead of answering ok.
    if (DataVersion(*database) == before) {
        throw glo::Exception_t(__FILE__, __LINE__, L"not stored; the debug log knows why");
    }
    answer.Ok();
}

// Asks the report controller and not AlwaysAllowed_t, so the answer may be no although the other
// usage verbs store their records.
void UsageAllowed(const Arguments_t&, Answer_t& answer) {
    answer.Line(TruthWord(usg::AppUsageReportController().AllowAppAnalytics()));
}

void UsageCounter(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring name = TextOf(arguments[0]);
    const auto value = NumberOf<std::int64_t>(arguments[1]);
    Store(answer, [&] { usg::AnalyticsCollector().RecordCounter(name, value); });
}

void UsageEvent(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring name = TextOf(arguments[0]);
    // Without the second word the shorter overload is called, so a missing text is not recorded as
    // an empty one.
    Store(answer, [&] {
        if (arguments.size() > 1) {
            usg::AnalyticsCollector().RecordUsageData(name, TextOf(arguments[1]));
        } else {
            usg::AnalyticsCollector().RecordUsageData(name);
        }
    });
}

// Takes the same words as UsageEvent, but goes through the collector's calls for heavy usage data.
void UsageRepeat(const Arguments_t& arguments, Answer_t& answer) {
    const std::wstring name = TextOf(arguments[0]);
    Store(answer, [&] {
        if (arguments.size() > 1) {
            usg::AnalyticsCollector().RecordHeavyUsageData(name, TextOf(arguments[1]));
        } else {
            usg::AnalyticsCollector().RecordHeavyUsageData(name);
        }
    });
}

void UsageHash(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(
        TextWord(usg::AnalyticsCollector_t::HashDeviceId(NumberOf<unsigned int>(arguments[0]))));
}

// Holds the journal between commands and is empty until one is opened. It returns a reference so
// that JournalOpen can replace what it holds.
glo::AutoPtr<sql::JournalingDatabase_t>& Journal() {
    static glo::AutoPtr<sql::JournalingDatabase_t> journal;
    return journal;
}

// The journal verbs other than open come through here, so using one too early gives an error and
// not an access through an empty pointer.
sql::JournalingDatabase_t& OpenJournal() {
    if (!Journal()) {
        throw glo::Exception_t(__FILE__, __LINE__, L"no journal is open");
    }
    return *Journal();
}

void JournalOpen(const Arguments_t& arguments, Answer_t& answer) {
    auto database = std::make_unique<sql::Database_t>(TextOf(arguments[0]));
    // The journal takes over the database, and opening another one replaces the journal held so
    // far.
    Journal().Reset(new sql::JournalingDatabase_t(std::move(database)));
    // The words after the path are the tables whose changes are journaled.
    Journal()->AddJournaling({arguments.begin() + 1, arguments.end()}, "Probe", true);
    answer.Ok();
}

void AnswerRows(sql::Query_t& query, Answer_t& answer) {
    int columns = 0;
    const auto names = query.ColumnNames();
    // Takes the highest index plus one as the number of columns: indexes 0, 1 and 2 give 3.
    for (const std::string& name : *names) {
        columns = std::max(columns, query.GetColumnIndex(name) + 1);
    }
    // A statement without columns, such as an insert, answers ok. A select that finds no rows does
    // have columns, so its answer stays empty.
    if (columns == 0) {
        answer.Ok();
    }
    while (query.GotoNextRow()) {
        std::vector<std::string> fields;
        for (int i = 0; i < columns; ++i) {
            // A null in the database prints as "none", which sets it apart from an empty text.
            const auto value = query.GetOptionalNarrowString(i);
            fields.push_back(value ? TextWord(std::string_view(*value)) : "none");
        }
        answer.Line(fields);
    }
}

void JournalRun(const Arguments_t& arguments, Answer_t& answer) {
    const auto query = OpenJournal().MakeQuery(NarrowTextOf(arguments[0]));
    query->Execute();
    AnswerRows(*query, answer);
}

void JournalUndo(const Arguments_t&, Answer_t& answer) {
    OpenJournal().Undo();
    answer.Ok();
}

void JournalRedo(const Arguments_t&, Answer_t& answer) {
    OpenJournal().Redo();
    answer.Ok();
}

void JournalList(const Arguments_t&, Answer_t& answer) {
    // The query is a temporary that lives to the end of this statement, long enough for its rows
    // to be read.
    AnswerRows(*OpenJournal().MakeQuery("select Sql from JournalEntries order by ItemId"), answer);
}

constexpr Verb_t cVerbs[] = {
    {"usage allowed", "", "the server's permission", UsageAllowed},
    {"usage counter", "NAME NUMBER", "ok once stored, as if allowed", UsageCounter},
    {"usage event", "NAME [INFO]", "ok once stored, as if allowed", UsageEvent},
    {"usage repeat", "NAME [INFO]", "ok once stored, as if allowed", UsageRepeat},
    {"usage hash", "ID", "a device id as stored", UsageHash},
    {"journal open", "PATH TABLE…", "ok", JournalOpen},
    {"journal run", "SQL", "ok, or the rows that SQL selects", JournalRun},
    {"journal undo", "", "ok", JournalUndo},
    {"journal redo", "", "ok", JournalRedo},
    {"journal list", "", "the reversing statements, oldest first", JournalList},
};

}  // namespace

std::span<const Verb_t> DatabaseVerbs() {
    return cVerbs;
}

}  // namespace probe
