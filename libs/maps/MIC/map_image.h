#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "MIC/image_content.h"

namespace thr {
class CancelRequested_t;
class Progress_t;
}  // namespace thr
namespace tui {
class MessageBoxIntf_t;
}

namespace mic {

// Told when each phase begins. The progress object starts anew with it.
class MapImagePhaseChangeIntf_t {
public:
    virtual ~MapImagePhaseChangeIntf_t() = default;
    virtual void BuildingMdr() = 0;  // the search indexes
    virtual void BuildingTrf() = 0;  // the traffic files
    virtual void BuildingImg() = 0;
};

struct ImageOptions_t : ImageContent_t {
    std::optional<std::uint64_t> sizeLimit{};  // the room for the image on its device
    std::optional<std::wstring> partNumber{};
    bool isWholeDisk = false;  // its partition takes all the room, not just what it needs
};

// Puts the maps of a database into one image for a device: their tiles, a search index, a traffic
// file and a city index for just these, the draw types, and a list of what is inside. When this
// returns, the image is safe in the file at `path`, whose old content is gone.
//
// Call tdb::ProductDir_t::AllowMapInstallation(true) before the product directory is first used, or
// the sizes of the maps are unknown.
//
// A failure that the user must hear of is shown in the box, and then thrown as glo::ExitThread_t.
// A cancel is that or glo::Terminate_t, and other errors are thrown as they are. After any of them
// a part of the image may be left for the caller to remove.
//
// `deviceName` is for a message. Of all programs of a user one builds at a time; others wait.
void CreateMapImage(tui::MessageBoxIntf_t& messageBox, thr::Progress_t& progress,
                    const thr::CancelRequested_t& cancelled, MapImagePhaseChangeIntf_t& listener,
                    const std::wstring& path, const udb::Database_t& maps,
                    const std::wstring& deviceName, const ImageOptions_t& options);

}  // namespace mic
