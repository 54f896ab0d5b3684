#pragma once

#include <string>

#include "NET/binary_http_file.h"

namespace upd {

// The last name in an address, decoded: where a downloaded file belongs below its folder. Empty
// when that is not a safe file name, such as "..". Throws net::InvalidFileUrl_t for an invalid
// address.
std::wstring DownloadFileName(const std::wstring& url);

// Downloads a file whose address came from the update server, over HTTPS whatever the address says,
// and blocks meanwhile. The progress may be missing. The server may send on to a mirror that speaks
// only HTTP, so the caller checks the file by its digest or signature.
//
// The target changes only when the whole file has arrived: another program may be reading the old
// one. Throws net::Exception_t otherwise, and glo::Terminate_t when cancelled.
void DownloadFile(const std::wstring& url, const std::wstring& target, net::Progress_t* progress,
                  const thr::CancelRequested_t& cancelled);

}  // namespace upd
