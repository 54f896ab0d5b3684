#pragma once

#include <span>
#include <string>
#include <vector>

#include "probe/words.h"

namespace probe {

// What a verb prints: a line a result, each at once.
class Answer_t {
public:
    // Words that are already in the form of answers (probe/words.h).
    void Line(const std::vector<std::string>& fields);
    template <typename... Fields>
    void Line(const std::string& field, const Fields&... fields) {
        Line(std::vector<std::string>{field, fields...});
    }
    void Ok() { Line("ok"); }
};

// What a verb throws when an operation has told the user something and then ended the thread. It is
// answered like an error, with that message.
struct EndedWithMessage_t {
    std::wstring message;
};

// One service of the libraries. `arguments` also tells how many there may be: a word in brackets
// may be missing, one with "…" may be missing or stand several times.
struct Verb_t {
    const char* name;  // one or two words
    const char* arguments;
    const char* answers;
    void (*run)(const std::vector<std::string>& arguments, Answer_t& answer);
};

// Each library's verbs stand in a source of their own; `cSources` in commands.cpp joins them.
std::span<const Verb_t> AutorouteVerbs();
std::span<const Verb_t> BinaryVerbs();
std::span<const Verb_t> AdventureVerbs();
std::span<const Verb_t> DiskVerbs();
std::span<const Verb_t> FileVerbs();
std::span<const Verb_t> FitVerbs();
std::span<const Verb_t> GeoVerbs();
std::span<const Verb_t> GpxVerbs();
std::span<const Verb_t> GridVerbs();
std::span<const Verb_t> ImageVerbs();
std::span<const Verb_t> ImageryVerbs();
std::span<const Verb_t> MapVerbs();
std::span<const Verb_t> SearchVerbs();
std::span<const Verb_t> MtpVerbs();
std::span<const Verb_t> ProgramVerbs();
std::span<const Verb_t> ProtocolVerbs();
std::span<const Verb_t> QtVerbs();
std::span<const Verb_t> ControlVerbs();
std::span<const Verb_t> PictureVerbs();
std::span<const Verb_t> ProfileVerbs();
std::span<const Verb_t> DrawVerbs();
std::span<const Verb_t> DrawingVerbs();
std::span<const Verb_t> RecordVerbs();
std::span<const Verb_t> RegionVerbs();
std::span<const Verb_t> RegistryVerbs();
std::span<const Verb_t> ReportVerbs();
std::span<const Verb_t> RouteGroundVerbs();
std::span<const Verb_t> RouteEditVerbs();
std::span<const Verb_t> RouteVerbs();
std::span<const Verb_t> GuideVerbs();
std::span<const Verb_t> RuleVerbs();
std::span<const Verb_t> ServerVerbs();
std::span<const Verb_t> TextVerbs();
std::span<const Verb_t> ThreadVerbs();
std::span<const Verb_t> SideVerbs();
std::span<const Verb_t> FindVerbs();
std::span<const Verb_t> GraphVerbs();
std::span<const Verb_t> LinkVerbs();
std::span<const Verb_t> TileVerbs();
std::span<const Verb_t> MoveVerbs();
std::span<const Verb_t> NearestVerbs();
std::span<const Verb_t> TimeVerbs();
std::span<const Verb_t> UsbDataVerbs();
std::span<const Verb_t> ViewVerbs();
std::span<const Verb_t> UsbVerbs();
std::span<const Verb_t> VolumeVerbs();
std::span<const Verb_t> DescriptionVerbs();
std::span<const Verb_t> DeviceVerbs();
std::span<const Verb_t> MapImageVerbs();
std::span<const Verb_t> MapTransferVerbs();
std::span<const Verb_t> TransferVerbs();
std::span<const Verb_t> TransitVerbs();
std::span<const Verb_t> TripVerbs();
std::span<const Verb_t> DatabaseVerbs();
std::span<const Verb_t> DataVerbs();
std::span<const Verb_t> WayVerbs();
std::span<const Verb_t> XmlVerbs();

enum class Status_t { Done = 0, Error = 1, Usage = 2 };

// Runs a command given as its words. `toOutput` tells whether wrong arguments are answered like
// errors, or printed to the standard error output.
Status_t RunCommand(const std::vector<std::string>& words, bool toOutput);

}  // namespace probe
