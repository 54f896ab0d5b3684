// Devices that speak MTP. ID is a storage id of the first one.
#include "DXH/exception.h"
#include "DXH/finding/finders.h"
#include "DXH/mtp/mtp_devices.h"
#include "FIL/file.h"
#include "TUI/message_box.h"
#include "probe/commands.h"
#include "probe/devices/device_words.h"

namespace probe {

namespace {

using Arguments_t = std::vector<std::string>;

// Every call looks for devices anew, with a message box that shows nobody anything. The verbs
// therefore see what is plugged in now.
dxh::Devices_t Search() {
    dxh::Devices_t devices;
    dxh::AppendAvailableSmartMtpDevices(devices, tui::DummyMessageBox());
    return devices;
}

const dxh::MtpStorage_t& StorageOf(const glo::SmartPtr_t<dxh::Device_t>& device) {
    return device->GetIntf<dxh::MtpStorage_t>();
}

// They live until the next search.
const dxh::DeviceXferIntf_t& FilesOf(const std::string& word) {
    return MtpStorageAt(word)->GetFileXferIntf();
}

// What is neither of the two known classes is called "damaged", so a new class of MTP device needs
// its own test here.
const char* KindOf(const dxh::Device_t* device) {
    if (dynamic_cast<const dxh::BrelkoMtpDevice_t*>(device) != nullptr) {
        return "storage";
    }
    return dynamic_cast<const dxh::MtpRemovableMedia_t*>(device) != nullptr ? "media" : "damaged";
}

void List(const Arguments_t&, Answer_t& answer) {
    // The loop keeps the list that Search returns alive until it ends, and with it the files
    // reference taken from each device.
    for (const auto& device : Search()) {
        const dxh::DeviceXferIntf_t& files = device->GetFileXferIntf();
        answer.Line(TextWord(StorageOf(device).StorageObject().objectId), KindOf(device.Get()),
                    TextWord(device->DisplayName()), NumberWord(files.FreeSpace()),
                    NumberWord(files.TotalSpace()));
    }
}

void Files(const Arguments_t& arguments, Answer_t& answer) {
    // Fetched once and kept for all calls below. Another FilesOf in this function would search
    // again and end the life of this reference.
    const dxh::DeviceXferIntf_t& files = FilesOf(arguments[0]);
    dxh::DeviceXferIntf_t::Paths_t found;
    files.RecursiveFindFiles(TextOf(arguments[1]), found);
    // The search promises no order, so sorting makes the answer the same each time.
    std::ranges::sort(found);
    for (const std::wstring& path : found) {
        answer.Line(TextWord(path), NumberWord(files.FileSize(path)),
                    TimeWord(files.ModificationDate(path)));
    }
}

void Send(const Arguments_t& arguments, Answer_t& answer) {
    fil::File_t source(TextOf(arguments[1]));
    // SendFile wants a progress and a cancel request. These do nothing, so the answer is only
    // "ok".
    dxh::TransferProgress_t progress;
    thr::CancelRequestedFunctor_t nobodyCancels;
    FilesOf(arguments[0]).SendFile(source, TextOf(arguments[2]), progress, nobodyCancels);
    answer.Ok();
}

void Rename(const Arguments_t& arguments, Answer_t& answer) {
    FilesOf(arguments[0]).RenameFile(TextOf(arguments[1]), TextOf(arguments[2]));
    answer.Ok();
}

void Remove(const Arguments_t& arguments, Answer_t& answer) {
    const dxh::DeviceXferIntf_t& files = FilesOf(arguments[0]);
    const std::wstring path = TextOf(arguments[1]);
    // Folders and files need different calls. A path that isn't a folder goes to RemoveFile, also
    // when nothing is there.
    if (files.DirectoryExists(path)) {
        files.RemoveFolderAndContents(path);
    } else {
        files.RemoveFile(path);
    }
    answer.Ok();
}

void ReceiveRange(const Arguments_t& arguments) {
    // Both numbers are parsed before the device is searched for, so a malformed one fails early.
    const auto offset = NumberOf<std::uint64_t>(arguments[3]);
    const auto count = NumberOf<std::uint64_t>(arguments[4]);
    const auto file = FilesOf(arguments[0]).OpenReadOnlyFile(TextOf(arguments[1]));
    // A file that can't be opened comes back as null and not as an exception, so it is turned into
    // one here.
    if (!file) {
        throw dxh::FileNotFound_t(__FILE__, __LINE__);
    }
    // The size of the file bounds the buffer: a count of a million for a file of 300 bytes
    // allocates 300.
    Bytes_t bytes(std::min(count, file->Size()));
    // Near the end of the file fewer bytes may come than were asked for. If 100 of 300 are read,
    // the buffer shrinks to 100 and the target gets no padding.
    bytes.resize(file->ReadAt(offset, bytes.data(), bytes.size()));
    // Opened only after the reading, so a failure on the device leaves an existing target as it
    // was.
    fil::File_t target(TextOf(arguments[2]), fil::File_t::OpenForWrite);
    target.Write(bytes.data(), bytes.size());
    // Closed here so that the file is complete before Receive answers "ok".
    target.Close();
}

void Receive(const Arguments_t& arguments, Answer_t& answer) {
    // OFFSET and COUNT go together: three arguments receive the whole file, five a range, and four
    // are refused.
    if (arguments.size() == 3) {
        dxh::TransferProgress_t progress;
        thr::CancelRequestedFunctor_t nobodyCancels;
        FilesOf(arguments[0])
            .ReceiveFile(TextOf(arguments[1]), TextOf(arguments[2]), progress, nobodyCancels);
    } else if (arguments.size() == 5) {
        ReceiveRange(arguments);
    } else {
        throw WrongArguments_t();
    }
    answer.Ok();
}

constexpr Verb_t cVerbs[] = {
    {"mtp list", "", "ID; storage, damaged or media; name; free bytes; all bytes", List},
    {"mtp files", "ID PATTERN", "path, size, last change; subfolders included", Files},
    {"mtp send", "ID FROM PATH", "ok", Send},
    {"mtp rename", "ID PATH NEW", "ok", Rename},
    {"mtp remove", "ID PATH", "ok; a folder goes with its contents", Remove},
    {"mtp receive", "ID PATH TO [OFFSET] [COUNT]", "ok; a range is read through the page cache",
     Receive},
};

}  // namespace

glo::SmartPtr_t<dxh::Device_t> MtpStorageAt(const std::string& id) {
    // Object ids are texts, so the number is parsed and written again in decimal for the
    // comparison: 65537 looks for L"65537".
    const std::wstring wanted = std::to_wstring(NumberOf<std::uint32_t>(id));
    const dxh::Devices_t devices = Search();
    for (const auto& device : devices) {
        // Storages of one device share their PnpId, so only those of the first device found can
        // match. An equal id on a second device is passed over. With no device the loop doesn't
        // run, front() isn't touched, and the exception below follows.
        if (StorageOf(device).PnpId() == StorageOf(devices.front()).PnpId() &&
            StorageOf(device).StorageObject().objectId == wanted) {
            return device;
        }
    }
    throw dxh::CommunicationsError_t(__FILE__, __LINE__, L"There is no such storage");
}

std::span<const Verb_t> MtpVerbs() {
    return cVerbs;
}

}  // namespace probe
