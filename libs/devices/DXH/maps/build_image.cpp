/*
 * Runs mic::CreateMapImage() with a listener that turns its build steps into phases of the
 * caller's progress.
 */
#include "DXH/maps/build_image.h"

#include "WIN/files/temp_file.h"

namespace dxh {

namespace {

using thr::TransferPhase_t;

class MapPhaseChange_t : public mic::MapImagePhaseChangeIntf_t {
public:
    explicit MapPhaseChange_t(TransferProgress_t& progress) : mProgress(progress) {}
    void BuildingMdr() override { mProgress.Phase(TransferPhase_t::BuildMapIndex, 0); }
    void BuildingTrf() override { mProgress.Phase(TransferPhase_t::BuildTrafficTables, 0); }
    void BuildingImg() override { mProgress.Phase(TransferPhase_t::BuildMap, 0); }

private:
    TransferProgress_t& mProgress;
};

}  // namespace

void BuildImage(const udb::Database_t& maps, const win::SmartTempFile_t& image,
                const std::wstring& deviceName, const mic::ImageOptions_t& options,
                const TransferContext_t& context) {
    // The listener holds a reference to the same progress object that the next call also receives
    // directly, so phases and advance arrive in one place. It lives only as long as this call.
    MapPhaseChange_t phases(context.progress);
    mic::CreateMapImage(context.box, context.progress, context.cancelRequested, phases,
                        image.Path(), maps, deviceName, options);
}

}  // namespace dxh
