#include <algorithm>
#include <filesystem>
#include <optional>

#include "BIN/stringstream.h"
#include "FIL/error.h"
#include "JNX/clip_image.h"
#include "JNX/file.h"
#include "base/files/path.h"
#include "plat/fs.h"

namespace jnx {

namespace {

template <typename Record>
std::vector<char> BytesOf(const Record& record) {
    bin::stringstream out;
    record.Write(out);
    return std::move(out.Buffer());
}

std::string WholeImage(const std::wstring& path) {
    std::string jpeg;
    if (plat::fs::ReadFile(base::file::SystemPath(path), jpeg)) {
        throw fil::FilePermissionError_t(__FILE__, __LINE__, path);
    }
    return jpeg;
}

// Empty when the image is of no use. The entry gets the size of one that was cut.
std::string ImageForTile(const std::wstring& path, const TileInfo_t& info, TileMetadata_t& entry) {
    const geo::Box_t clip = info.clipBox.Intersect(info.imageBox);
    if (info.clipBox.empty() || clip.Equals(info.imageBox)) {
        return WholeImage(path);
    }
    try {
        bin::stringstream jpeg;
        ClipImage(path, jpeg, info.imageBox, clip, entry.width, entry.height);
        return jpeg.str();
    } catch (const base::except::Exception_t&) {
        return {};
    }
}

}  // namespace

void File_t::DownloadCompleted(std::uint32_t id, const std::wstring& imagePath) {
    BeginUpdate();
    const TilePtr_t tile = GetTile(id);
    if (!tile) {
        return;
    }
    if (!tile->info) {
        throw InvalidFileException_t(__FILE__, __LINE__, mPath);
    }
    TileMetadata_t entry = tile->entry;
    const std::string jpeg = ImageForTile(imagePath, *tile->info, entry);
    const bool fits = std::in_range<std::uint32_t>(EndOfData() + jpeg.size());
    if (!jpeg.starts_with(gcStartOfImage) || jpeg == gcStartOfImage || !fits) {
        WriteState(*tile->info, DownloadState_t::Failed);
        return;
    }
    const auto data = std::span(jpeg).subspan(gcStartOfImage.size());
    entry.dataOffset = Stored(EndOfData());
    entry.dataSize = Stored(data.size());
    base::Assert(entry.recordPosition != 0);  // a tile that was added has to be written first

    // In this order, so that nothing points to what is not there yet.
    AppendData(data);
    mWriter->WriteAt(entry.recordPosition, BytesOf(entry));
    tile->entry = entry;
    WriteState(*tile->info, DownloadState_t::Complete);
}

bool File_t::QueueFailedDownloads() {
    BeginUpdate();
    const bool hasFailed = HasFailedDownloads();
    for (const TilePtr_t& tile : AllTiles()) {
        if (tile->IsIn(DownloadState_t::Failed)) {
            WriteState(*tile->info, DownloadState_t::Pending);
        }
    }
    return hasFailed;
}

bool File_t::HasFailedDownloads() const {
    return std::ranges::any_of(
        AllTiles(), [](const TilePtr_t& tile) { return tile->IsIn(DownloadState_t::Failed); });
}

bool File_t::HasIncompleteDownloads() const {
    return !std::ranges::all_of(AllTiles(),
                                [](const TilePtr_t& tile) { return tile->IsComplete(); });
}

// Our own tables keep their size whatever the states. Those of older files may grow.
void File_t::HideFailedDownloads() {
    BeginUpdate();
    std::uint64_t firstData = EndOfData();
    for (const TilePtr_t& tile : AllTiles()) {
        if (tile->entry.HasData()) {
            firstData = std::min<std::uint64_t>(firstData, tile->entry.dataOffset);
        }
    }
    mIsInStep = false;
    const std::vector<char> tables = Tables();
    if (tables.size() <= firstData) {
        mWriter->WriteAt(0, tables);
    } else {
        MoveDataBehindTables(firstData, tables.size());
    }
    mIsInStep = true;
}

void File_t::AllDownloadsCompleted() {
    HideFailedDownloads();
    if (mWriter) {
        mWriter->Close();
    }
    CloseFile();
}

void File_t::DrawOrder(int order) {
    mHeader.drawOrder = static_cast<std::uint32_t>(order);
    FileWriter_t writer(mPath, FileWriter_t::Mode_t::Update);
    writer.WriteAt(0, BytesOf(mHeader));
    writer.Close();
}

// Tables that are known only in part, or whose writing failed, must not be written back.
void File_t::BeginUpdate() {
    if (!mIsInStep) {
        Read(mPath);
    }
    mDataReader.reset();
    if (!mWriter) {
        mWriter = std::make_unique<FileWriter_t>(mPath, FileWriter_t::Mode_t::Update);
    }
}

std::uint64_t File_t::EndOfData() const {
    const bool hasMarker = mHeader.version >= gcFirstVersionWithEndMarker;
    return mWriter->Size() - (hasMarker ? gcEndMarker.size() : 0);
}

void File_t::ChangeState(std::uint32_t id, DownloadState_t state) {
    BeginUpdate();
    if (const TilePtr_t tile = GetTile(id); tile && tile->info) {
        WriteState(*tile->info, state);
    }
}

// Only the state: the stored entry may be longer than we would write it.
void File_t::WriteState(TileInfo_t& info, DownloadState_t state) {
    base::Assert(info.recordPosition != 0);  // a tile that was added has to be written first
    bin::stringstream bytes;
    bytes << static_cast<std::int32_t>(state);
    mWriter->WriteAt(info.recordPosition + TileInfo_t::gcOffsetOfState, bytes.Buffer());
    info.state = state;
}

// The data go where the end marker stands, and without one the whole file would be lost. So it is
// first written at its new place.
void File_t::AppendData(std::span<const char> data) {
    const std::uint64_t place = EndOfData();
    std::uint64_t soundSize = mWriter->Size();
    try {
        if (mHeader.version >= gcFirstVersionWithEndMarker) {
            mWriter->WriteAt(place + data.size(), gcEndMarker);
            soundSize = mWriter->Size();
        }
        mWriter->WriteAt(place, data);
    } catch (const FileWriteException_t&) {
        mWriter.reset();
        std::error_code ignored;  // drops half a marker
        std::filesystem::resize_file(base::file::SystemPath(mPath), soundSize, ignored);
        throw;
    }
}

}  // namespace jnx
