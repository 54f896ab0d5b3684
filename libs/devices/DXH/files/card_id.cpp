/*
 * Reads and writes the small text file with a volume's id, through a temporary copy on the
 * computer. ReadCardIdFile() and CardIdIn() both parse with IdIn(), so the same limit and the same
 * end of text hold for a file on the device and for a local one. Errors on the device side are
 * swallowed: reading gives no id, and sending just ends.
 */
#include "DXH/files/card_id.h"

#include "BIN/fstream.h"
#include "DXH/files/device_xfer.h"
#include "WIN/encoding.h"
#include "WIN/files/temp_file.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace dxh {

namespace {

constexpr std::uint64_t cLongestFile = 4096;  // a longer file of that name holds something else

std::optional<std::wstring> IdIn(const std::wstring& localPath) {
    std::string text;
    // A true result means that reading failed.
    if (plat::fs::ReadFile(base::file::SystemPath(localPath), text, cLongestFile)) {
        return std::nullopt;
    }
    // Without a zero, find() gives npos and the whole text is kept; a file that begins with a zero
    // gives an empty id, not a missing one.
    return plat::ReadableWide(text.substr(0, text.find('\0')));  // not all end in a zero
}

}  // namespace

std::optional<std::wstring> ReadCardIdFile(const DeviceXferIntf_t& files,
                                           const std::wstring& path) {
    try {
        // Asking for the size first avoids fetching a long file for nothing.
        if (files.FileSize(path) <= cLongestFile) {
            const win::SmartTempFile_t copy(L"Id", 0);
            TransferProgress_t progress;
            thr::CancelRequestedFunctor_t nobodyCancels;
            files.ReceiveFile(path, copy.Path(), progress, nobodyCancels);
            return IdIn(copy.Path());  // the device may have stated another size
        }
    } catch (const base::except::Exception_t&) {
    }
    return std::nullopt;
}

void SendCardIdFile(const DeviceXferIntf_t& files, const std::wstring& id,
                    const std::wstring& path) {
    try {
        const win::SmartTempFile_t copy(L"Id", 0);
        bin::ofstream out(copy.Path());
        out.encodingp(win::Utf8Encoding());
        out << id;
        // Closed before it is opened again below, so that the whole text is in the file when it is
        // sent.
        out.close();
        fil::File_t source(copy.Path());
        TransferProgress_t progress;
        thr::CancelRequestedFunctor_t nobodyCancels;
        files.SendFile(source, path, progress, nobodyCancels);
    } catch (const base::except::Exception_t&) {  // a volume that can't be written gets no id
    }
}

std::wstring CardIdIn(const std::wstring& localPath) {
    return IdIn(localPath).value_or(std::wstring());
}

}  // namespace dxh
