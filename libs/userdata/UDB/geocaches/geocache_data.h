#pragma once

#include <optional>
#include <string>
#include <vector>

#include "DOC/fwd.h"
#include "GEO/position.h"
#include "UDB/files/side_file.h"

namespace udb {

struct GeocacheData100to143_t;

// What a listing service tells about a geocache. A text that it does not give is empty.
//
// Logs and travel bugs can be many. A document with a folder keeps them in a side file, which is
// read when they are first asked for; one in memory holds them itself. A missing or damaged file is
// still named when the record is written again. Since const members load and remember, only one
// thread may use the record at a time.
class GeocacheData_t {
public:
    struct Person_t {
        std::wstring id;
        std::wstring name;

        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;
        void Push(thr::Stack_t& stack) const;
        void Pop(thr::Stack_t& stack);
        bool operator==(const Person_t&) const = default;
    };

    struct Text_t {
        std::wstring text;
        std::wstring encoded;  // whether it is, in the listing's words

        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;
        void Push(thr::Stack_t& stack) const;
        void Pop(thr::Stack_t& stack);
        bool operator==(const Text_t&) const = default;
    };

    struct Description_t {
        std::wstring text;
        bool isHtml = false;

        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;
        void Push(thr::Stack_t& stack) const;
        void Pop(thr::Stack_t& stack);
        bool operator==(const Description_t&) const = default;
    };

    struct TravelBug_t {
        std::wstring name;
        std::wstring id;
        std::wstring referenceCode;

        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;
        void Push(thr::Stack_t& stack) const;
        void Pop(thr::Stack_t& stack);
        bool operator==(const TravelBug_t&) const = default;
    };

    struct Log_t {
        std::wstring date;
        std::wstring type;
        std::vector<Person_t> finders;
        std::vector<Text_t> texts;
        std::vector<geo::Position_t> positions;
        std::wstring id;

        void AddFinder(const Person_t& finder) { finders.push_back(finder); }
        void AddText(const Text_t& text) { texts.push_back(text); }

        void Read(doc::Input_t& in);
        void Write(doc::Output_t& out) const;
        void Push(thr::Stack_t& stack) const;
        void Pop(thr::Stack_t& stack);
        bool operator==(const Log_t&) const = default;
    };

    static constexpr float gcUnknownRating = 0;

    GeocacheData_t() = default;
    explicit GeocacheData_t(const GeocacheData100to143_t& old);

    void AddOwner(const Person_t& owner) { owners.push_back(owner); }
    void AddTag(const std::wstring& tag) { tags.push_back(tag); }

    // Logs and travel bugs are empty when their file is missing or damaged.
    const std::vector<Log_t>& Logs() const;
    const std::vector<TravelBug_t>& TravelBugs() const;
    void AddLog(const Log_t& log);
    void AddTravelBug(const TravelBug_t& travelBug);

    const SideFile_t& LogsFile() const { return mLogsFile; }
    // Replaces the two lists by those of the side file, if there is one.
    void LazyLoadLogs() const;
    // Makes the record independent of its side file, which may lie on a volume that goes away.
    void Duplicate();

    // A document before version 146 has no tags and only the first two ratings, in steps of a half.
    void Read(doc::Input_t& in);
    // Throws base::file::Exception_t when the side file can't be written.
    void Write(doc::Output_t& out) const;

    // Sends the record to another thread. Logs that are not loaded stay so.
    void Push(thr::Stack_t& stack) const;
    void Pop(thr::Stack_t& stack);

    std::wstring name;
    std::wstring placedBy;
    std::vector<Person_t> owners;
    std::wstring type;       // see GeocacheTypeForString()
    std::wstring container;  // see GeocacheContainerSizeForString()
    float difficulty = gcUnknownRating;
    float terrain = gcUnknownRating;
    float awesomeness = gcUnknownRating;  // only Stashfield gives this, the next, and tags
    float sizeRating = gcUnknownRating;
    std::wstring country;
    std::wstring state;
    std::vector<Description_t> shortDescriptions;
    std::vector<Description_t> longDescriptions;
    std::wstring hints;  // encoded
    std::vector<std::wstring> tags;
    std::wstring cacheId;
    std::wstring available;  // in the listing's words
    std::wstring archived;
    bool isStashfield = false;  // the listing service that it comes from

private:
    bool HoldsLogs() const { return !mLogs.empty() || !mTravelBugs.empty(); }
    void LoadLogsOnce() const;

    void ReadRatings(doc::Input_t& in);
    void WriteRatings(doc::Output_t& out) const;
    void ReadLogs(doc::Input_t& in);
    void WriteLogs(doc::Output_t& out) const;
    void ReadLogsSection(doc::Input_t& in) const;
    void WriteLogsSection(doc::Output_t& out) const;
    std::optional<std::string> LogsForFile() const;

    mutable std::vector<Log_t> mLogs;
    mutable std::vector<TravelBug_t> mTravelBugs;
    mutable SideFile_t mLogsFile;
};

}  // namespace udb
