/*
 * Carries the metadata of adventures between the computer and a device, each time through a
 * temporary file on the computer. Sending writes that file first and then copies it over;
 * discovery fetches each .ADV file and parses the copy. The list that DiscoverAdventures() fills
 * is what AdventureComponentFiles() draws the names from, without asking the device again.
 */
#include "DXH/files/adventure_files.h"

#include "ADV/adventure.h"
#include "DXH/description/keywords.h"
#include "DXH/exception.h"
#include "DXH/files/device_xfer.h"
#include "GLO/text.h"
#include "THR/throw_if_cancelled.h"
#include "WIN/files/temp_file.h"

namespace dxh {

namespace {

constexpr wchar_t cTemporaryName[] = L"adv";

void WriteMetadata(const adv::Adventure_t& adventure, const std::wstring& path) {
    try {
        adventure.WriteAdvFile(path);
    } catch (const base::except::Exception_t& error) {
        throw CommunicationsError_t(__FILE__, __LINE__, error.Reason());  // which logs it
    }
}

glo::SmartPtr_t<adv::Adventure_t> ReceiveAdventure(const DeviceXferIntf_t& files,
                                                   const std::wstring& path) {
    const win::SmartTempFile_t copy(cTemporaryName, 0);
    TransferProgress_t progress;
    thr::CancelRequestedFunctor_t nobodyCancels;
    files.ReceiveFile(path, copy.Path(), progress, nobodyCancels);
    // The adventure is built before the temporary file's object goes out of scope.
    return new adv::Adventure_t(copy.Path());
}

}  // namespace

void SendAdvFile(const DeviceXferIntf_t& files, const adv::Adventure_t& adventure,
                 const std::wstring& path, const TransferContext_t& context) {
    const win::SmartTempFile_t metadata(cTemporaryName, 0);
    WriteMetadata(adventure, metadata.Path());
    SendLocalFile(files, files.DisplayName(), metadata.Path(), path, context);
    // A cancel can end SendLocalFile() without an exception, and the caller would then take the
    // file for sent.
    ThrowIfCancelled(context.cancelRequested);
}

void DiscoverAdventures(const DeviceXferIntf_t& files, Adventures_t& adventures) {
    adventures.clear();
    DeviceXferIntf_t::Paths_t found;
    files.RecursiveFindFiles(L"Brelko/Adventures/*.ADV", found);
    for (const std::wstring& path : found) {
        try {
            adventures.push_back(ReceiveAdventure(files, path));
        } catch (const CommunicationsError_t&) {
            // A single file that can't be fetched is skipped, but when the device is gone this
            // throws, so that a partial list isn't taken for the whole.
            files.RequireDevice();
        } catch (const base::except::Exception_t&) {  // this one is damaged; it is in the log
        }
    }
}

void AdventureComponentFiles(const Adventures_t& adventures, std::set<std::wstring>& names) {
    names.clear();
    const glo::WNoCaseEqualTo_t isSame;
    for (const auto& adventure : adventures) {
        for (const auto& [kind, name] : adventure->DeviceUserDataFiles()) {
            if (!isSame(kind, gcKmlOverlays) && !isSame(kind, gcJnxOverlays)) {
                // Upper case lets the set hold names that differ only in case once: "a.gpx" and
                // "A.GPX" both become "A.GPX".
                names.insert(glo::toupperstr(name));
            }
        }
    }
}

}  // namespace dxh
