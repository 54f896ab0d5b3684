#include "UDB/waypoints/thumbnail.h"

#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "UDB/files/workspace_paths.h"
#include "UDB/impl/stored_form.h"
#include "base/files/file_error.h"
#include "base/files/path.h"
#include "plat/fs.h"
#include "plat/utf8.h"

namespace udb {

namespace {

using gdi::CoreGraphicsImage_t;

constexpr unsigned short cFirstVersionWithThumbnails = 112;
constexpr unsigned short cFirstVersionWithSourcePath = 114;
constexpr unsigned short cFirstVersionWithSideFile = 144;

constexpr unsigned int cFullSize = 0;

bool UsesSideFile(const doc::Document_t& document) {
    return document.DataVersion() >= cFirstVersionWithSideFile && !document.Folder().empty();
}

std::shared_ptr<CoreGraphicsImage_t> UnlessEmpty(std::shared_ptr<CoreGraphicsImage_t> image) {
    return image && image->Picture() ? image : nullptr;
}

std::shared_ptr<CoreGraphicsImage_t> Loaded(const std::wstring& path, unsigned int maxSize) {
    try {
        return UnlessEmpty(std::make_shared<CoreGraphicsImage_t>(path, maxSize));
    } catch (const gdi::InvalidImage_t&) {
        return nullptr;
    }
}

void SavePng(const CoreGraphicsImage_t& image, const std::wstring& path) {
    bin::stringstream png;
    image.ImageToPngStream(png, false);
    if (const auto error = plat::fs::WriteFile(base::file::SystemPath(path), png.str())) {
        throw base::file::Exception_t(__FILE__, __LINE__, plat::ReadableWide(error.message()),
                                      path);
    }
}

}  // namespace

Thumbnail_t::Thumbnail_t(const std::wstring& photoPath)
    : mImage(photoPath.empty() ? nullptr : Loaded(photoPath, gcMaxSize)), mSourcePath(photoPath) {
    if (mImage) {
        mFile.Renew();
    }
}

Thumbnail_t::Thumbnail_t(glo::AutoPtr<CoreGraphicsImage_t> image, const std::wstring& photoPath)
    : mImage(UnlessEmpty(std::shared_ptr<CoreGraphicsImage_t>(image.Release()))),
      mSourcePath(photoPath) {
    mFile.Renew();
}

bool Thumbnail_t::HasImage() const {
    if (!mImage && mFile.Exists()) {
        mImage = Loaded(mFile.Path(), cFullSize);
    }
    return mImage != nullptr;
}

const CoreGraphicsImage_t& Thumbnail_t::Image() const {
    base::Assert(HasImage());
    return *mImage;
}

void Thumbnail_t::Duplicate() {
    HasImage();  // loads it while its file is still known
    mFile.Renew();
}

void Thumbnail_t::Cleanup() {
    mFile.Remove();
}

void Thumbnail_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= cFirstVersionWithThumbnails);
    UseUtf8(in);
    bool isPresent = false;
    in >> isPresent;
    Thumbnail_t read;
    if (isPresent) {
        if (in.DataVersion() >= cFirstVersionWithSourcePath) {
            read.mSourcePath = ReadWorkspaceFilePath(in);
        }
        if (UsesSideFile(in)) {
            read.mFile.Read(in, ThumbnailFolder(in.Folder()));
        } else {
            ReadImage(in, read);
        }
    }
    in.Deliver(std::move(read), *this);
}

void Thumbnail_t::Write(doc::Output_t& out) const {
    base::Assert(out.DataVersion() >= cFirstVersionWithThumbnails);
    UseUtf8(out);
    const bool isPresent = HasImage();
    out << isPresent;
    if (!isPresent) {
        return;
    }
    if (out.DataVersion() >= cFirstVersionWithSourcePath) {
        WriteWorkspaceFilePath(mSourcePath, out);
    }
    if (UsesSideFile(out)) {
        mFile.Write(out, ThumbnailFolder(out.Folder()),
                    [this](const std::wstring& path) { SavePng(*mImage, path); });
    } else {
        WriteImage(out);
    }
}

void Thumbnail_t::ReadImage(doc::Input_t& in, Thumbnail_t& thumbnail) {
    const auto image = std::make_shared<CoreGraphicsImage_t>(in.Stream());
    if (!in.Failed()) {
        thumbnail.mImage = UnlessEmpty(image);
        thumbnail.mFile.Renew();
    }
}

void Thumbnail_t::WriteImage(doc::Output_t& out) const {
    Image().ImageToPngStream(out.Stream(), true);
}

}  // namespace udb
