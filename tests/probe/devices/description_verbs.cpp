// Devices as folders: the files on them, and the file that describes them.
#include "DXH/description/device_file.h"
#include "DXH/description/mstor.h"
#include "DXH/files/device_cache.h"
#include "DXH/files/device_paths.h"
#include "FIL/file.h"
#include "TUI/message_box.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;
using File_t = glo::SmartPtr_t<dxh::BrelkoDeviceFileIntf_t>;

// Asks a new factory for the file at each call, so a verb that wants to see its own change has to
// keep one File_t, as Rename does.
File_t FileOf(const std::string& path) {
    return dxh::BrelkoDeviceFileFactory_t().GetDeviceFile(TextOf(path)).Release();
}

// "none" stands for a text that is not known; a known but empty text goes through TextWord
// instead.
std::string WordOf(const glo::Optional_t<std::wstring>& text) {
    return text.IsKnown() ? TextWord(text.GetValue()) : "none";
}

void Info(const Arguments_t& arguments, Answer_t& answer) {
    const File_t file = FileOf(arguments[0]);
    // The schema is told by the type of the document's root: the cast gives null for any root
    // other than MSTOR1's, and that is answered as "2".
    const bool isFirst =
        dynamic_cast<const MSTOR1::Device_t*>(file->XmlDeviceDocument().Root.Get()) != nullptr;
    answer.Line(isFirst ? "1" : "2", TextWord(file->PartNumber()),
                VersionWord(file->ModelVersion()), NumberWord(file->UnitId()),
                TextWord(file->ModelDescription()), WordOf(file->DisplayName()));
}

void Capabilities(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(CapabilityWords(FileOf(arguments[0])->Capabilities(dxh::KnownIdentifiers())));
}

void Limits(const Arguments_t& arguments, Answer_t& answer) {
    const auto extension = FileOf(arguments[0])->DeviceLimitsExtension();
    // A file without the extension prints no lines and still counts as done.
    if (!extension.IsKnown()) {
        return;
    }
    const mstordl1::LimitExtension_t& limits = extension.GetValue();
    // Generic because the limits need not share a type. A limit that the file does not give is
    // left out rather than shown as zero, so a reader has to go by the names, not by the number of
    // lines.
    const auto show = [&](const char* name, const auto& limit) {
        if (limit.IsKnown()) {
            answer.Line(name, WordFrom(limit.GetValue().Value));
        }
    };
    show("MaxRoutes", limits.MaxRoutes);
    show("MaxRoutePts", limits.MaxRoutePts);
    show("MaxShapingPtsBetweenVias", limits.MaxShapingPtsBetweenVias);
    show("MaxRouteName", limits.MaxRouteName);
    show("MaxSysRtePts", limits.MaxSysRtePts);
    show("MaxWaypoints", limits.MaxWaypoints);
    show("MaxWptName", limits.MaxWptName);
    show("WptNameUnique", limits.WptNameUnique);
    show("MaxTracks", limits.MaxTracks);
    show("MaxTrackPts", limits.MaxTrackPts);
    show("MaxTrackName", limits.MaxTrackName);
    show("MaxMapTilesPerFile", limits.MaxMapTilesPerFile);
    show("MaxImgFileMbSize", limits.MaxImgFileMbSize);
    show("MaxJnxFiles", limits.MaxJnxFiles);
    show("MaxJnxTiles", limits.MaxJnxTiles);
}

void Inventory(const Arguments_t& arguments, Answer_t& answer) {
    // Held by value, because trimming changes the list before it is printed.
    ioa::ProductInventory_t inventory = FileOf(arguments[0])->ProductInventory();
    inventory.TrimInventoryList();
    InventoryLines(inventory, answer);
}

void Version(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(VersionWord(FileOf(arguments[0])->CurrentVersion(TextOf(arguments[1]))));
}

void Place(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(WordOf(FileOf(arguments[0])->LocationForPartNumber(TextOf(arguments[1]))));
}

void Update(const Arguments_t& arguments, Answer_t& answer) {
    // Part, folder and name are passed on in the order of the usage text. The verb "device update"
    // gives a fixed folder and name instead.
    answer.Line(TextWord(
        FileOf(arguments[0])
            ->LocationForUpdate(TextOf(arguments[1]), TextOf(arguments[2]), TextOf(arguments[3]))));
}

void Rename(const Arguments_t& arguments, Answer_t& answer) {
    const File_t file = FileOf(arguments[0]);
    file->Rename(TextOf(arguments[1]));
    // Asks the same object that was renamed, so this shows what the reader answers after the
    // change without opening the file again.
    answer.Line(WordOf(file->DisplayName()));
}

// The files of a device that is any folder.
dxh::DeviceXfer_t FilesOf(const std::string& root) {
    const std::wstring path = FolderOf(root);
    return {path, path};
}

void DevicePath(const Arguments_t& arguments, Answer_t& answer) {
    const dxh::DeviceXfer_t files = FilesOf(arguments[0]);
    const std::wstring path = TextOf(arguments[1]);
    // The same path goes through both conversions, whichever kind it is, so one call shows how
    // each of them treats it.
    answer.Line(TextWord(files.AbsolutePath(path)), TextWord(files.RelativePath(path)));
}

void DeviceSpace(const Arguments_t& arguments, Answer_t& answer) {
    const dxh::DeviceXfer_t files = FilesOf(arguments[0]);
    // The usage "ROOT [PATH]" lets one or two words through, so the second is touched only when it
    // is there.
    answer.Line(NumberWord(arguments.size() < 2 ? files.FreeSpace()
                                                : files.FreeSpace(TextOf(arguments[1]))));
}

// Asks to cancel once so many bytes are done.
class CancellingProgress_t : public dxh::TransferProgress_t {
public:
    // SIZE is the fourth word of both "device send" and "device sync", hence the fixed index.
    // mIsLimited has to stay declared before mLimit, whose initializer reads it.
    CancellingProgress_t(const Arguments_t& arguments, thr::CancelRequested_t& cancel)
        : mIsLimited(arguments.size() > 3),
          mLimit(mIsLimited ? NumberOf<std::uint32_t>(arguments[3]) : 0),
          mCancel(cancel) {
        // Checks once before anything is sent, so that a SIZE of 0 asks to cancel from the start.
        Update();
    }
    // The limit is looked at only when progress is reported. With a SIZE of 1000 and reports at
    // 800 and 1600 bytes, the request comes at 1600, so more than SIZE may be done by then.
    // Without a SIZE it never cancels.
    void Update() const override {
        if (mIsLimited && Completed() >= mLimit) {
            mCancel.Set();
        }
    }

private:
    bool mIsLimited;
    std::uint32_t mLimit;
    // A reference to the caller's object, which has to outlive this one; both callers declare it
    // first. It also lets the const Update set the request.
    thr::CancelRequested_t& mCancel;
};

void DeviceSend(const Arguments_t& arguments, Answer_t& answer) {
    const dxh::DeviceXfer_t files = FilesOf(arguments[0]);
    fil::File_t source(TextOf(arguments[1]));
    thr::CancelRequestedFunctor_t cancel;
    CancellingProgress_t progress(arguments, cancel);
    // The verb starts the phase itself, with the size of the source as the total, before it hands
    // the progress to SendFile.
    progress.Phase(thr::TransferPhase_t::Data, static_cast<std::uint32_t>(source.Size()));
    files.SendFile(source, TextOf(arguments[2]), progress, cancel);
    // Tells only whether a cancel was requested. A failure that throws does not get here and is
    // answered by RunCommand.
    answer.Line(TruthWord(!cancel()));
}

void DeviceSync(const Arguments_t& arguments, Answer_t& answer) {
    thr::CancelRequestedFunctor_t cancel;
    CancellingProgress_t progress(arguments, cancel);
    tui::ConsoleMessageBox_t box;
    // Here the answer is the library's own result, not the state of the cancel request as in
    // DeviceSend. The message box is there for what the library has to tell the user on the way.
    answer.Line(
        TruthWord(dxh::SyncCacheFileToDevice(FilesOf(arguments[0]), TextOf(arguments[1]),
                                             TextOf(arguments[2]), {cancel, progress, box})));
}

void DeviceModel(const Arguments_t& arguments, Answer_t& answer) {
    answer.Line(TextWord(dxh::CleanupModelDescription(TextOf(arguments[0]))));
}

// The usage texts guard the functions: RunCommand counts words by them, so arguments[2] is there
// only because three words stand outside brackets. Change a text and the indexes in its function
// together. A name may have two words at most, as FindVerb tries no more.
constexpr Verb_t cVerbs[] = {
    {"description info", "FILE",
     "schema version, part number, software version, unit id, model, display name", Info},
    {"description capabilities", "FILE", "numbers, as fields", Capabilities},
    {"description limits", "FILE", "a line a limit: name, number", Limits},
    {"description inventory", "FILE", "a line a region, as usb inventory", Inventory},
    {"description version", "FILE PART", "the installed version", Version},
    {"description place", "FILE PART", "where the update lies, as the file writes it", Place},
    {"description update", "FILE PART FOLDER NAME", "where an update goes, with these defaults",
     Update},
    {"description rename", "FILE NAME", "the name that the same reader still answers", Rename},
    {"device path", "ROOT PATH", "absolute, relative", DevicePath},
    {"device space", "ROOT [PATH]", "free bytes, or those for a new file in PATH's place",
     DeviceSpace},
    {"device send", "ROOT FROM PATH [SIZE]", "true when copied; cancelled after SIZE bytes",
     DeviceSend},
    {"device sync", "ROOT FROM PATH [SIZE]", "the same, only when the file changed", DeviceSync},
    {"device model", "TEXT", "the model description, cleaned", DeviceModel},
};

}  // namespace

std::span<const Verb_t> DescriptionVerbs() {
    return cVerbs;
}

}  // namespace probe
