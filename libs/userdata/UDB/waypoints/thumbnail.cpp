/*
 * Makes, loads and stores the small image of a photo. The image comes from the photo, from the
 * stream of a document or, at the first call of HasImage(), from a side file. Each of these ways
 * passes through UnlessEmpty(), which keeps mImage either null or a real picture. Read() and
 * Write() choose between side file and stream by the same test, UsesSideFile(), and must go on
 * doing so.
 */
#include "UDB/waypoints/thumbnail.h"

#include "BIN/stringstream.h"
#include "GDI/images/image.h"
#include "UDB/files/side_folders.h"
#include "UDB/files/workspace_paths.h"
#include "UDB/impl/stored_form.h"

namespace udb {

namespace {

using gdi::CoreGraphicsImage_t;

constexpr unsigned short cFirstVersionWithThumbnails = 112;
constexpr unsigned short cFirstVersionWithSourcePath = 114;
constexpr unsigned short cFirstVersionWithSideFile = 144;

constexpr unsigned int cFullSize = 0;

// Version 144 with a folder uses a side file. Version 143, or a document without a folder, has the
// image in its stream.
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

std::string Png(const CoreGraphicsImage_t& image) {
    bin::stringstream png;
    image.ImageToPngStream(png, false);
    return png.str();
}

}  // namespace

// The path is kept even when no image could be loaded, so such a thumbnail is not empty().
Thumbnail_t::Thumbnail_t(const std::wstring& photoPath)
    : mImage(photoPath.empty() ? nullptr : Loaded(photoPath, gcMaxSize)), mSourcePath(photoPath) {}

Thumbnail_t::Thumbnail_t(glo::AutoPtr<CoreGraphicsImage_t> image, const std::wstring& photoPath)
    : mImage(UnlessEmpty(std::shared_ptr<CoreGraphicsImage_t>(image.Release()))),
      mSourcePath(photoPath) {}

bool Thumbnail_t::HasImage() const {
    // Fills the mutable mImage, so later calls return at once without asking mFile again. The
    // result tells mFile whether its file held a usable image.
    const auto load = [this](const std::wstring& path) {
        mImage = Loaded(path, cFullSize);
        return mImage != nullptr;
    };
    return mImage || mFile.Load(L"A photo has no thumbnail.", load);
}

const CoreGraphicsImage_t& Thumbnail_t::Image() const {
    // This call also loads the image, so it must come before mImage is dereferenced.
    base::Assert(HasImage());
    return *mImage;
}

void Thumbnail_t::Duplicate() {
    // The image has to be in memory before the side file is given up. Without one, mFile stays as
    // it is.
    if (HasImage()) {
        mFile.Renew();
    }
}

void Thumbnail_t::Read(doc::Input_t& in) {
    base::Assert(in.DataVersion() >= cFirstVersionWithThumbnails);
    UseUtf8(in);
    bool isPresent = false;
    in >> isPresent;
    // Collects the parts in a fresh object, so nothing of the old thumbnail is mixed with the new.
    // If the flag says that none is present, the result is an empty thumbnail.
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
    // For a side file its name is enough, and nothing is loaded. In a stream the image itself must
    // follow the flag, so HasImage() has to load it now. A source path alone counts as absent and
    // isn't written.
    const bool isPresent = UsesSideFile(out) ? mImage || mFile.HasName() : HasImage();
    out << isPresent;
    if (!isPresent) {
        return;
    }
    if (out.DataVersion() >= cFirstVersionWithSourcePath) {
        WriteWorkspaceFilePath(mSourcePath, out);
    }
    if (UsesSideFile(out)) {
        // Hands over PNG data only if the image is in memory. An image that was never asked for
        // isn't loaded just to be written again.
        mFile.Write(out, ThumbnailFolder(out.Folder()),
                    [this] { return mImage ? std::optional(Png(*mImage)) : std::nullopt; });
    } else {
        WriteImage(out);
    }
}

void Thumbnail_t::ReadImage(doc::Input_t& in, Thumbnail_t& thumbnail) {
    const auto image = std::make_shared<CoreGraphicsImage_t>(in.Stream());
    // The stream is known to have failed only after the image was read from it, so the check comes
    // after the constructor.
    if (!in.Failed()) {
        thumbnail.mImage = UnlessEmpty(image);
    }
}

void Thumbnail_t::WriteImage(doc::Output_t& out) const {
    Image().ImageToPngStream(out.Stream(), true);
}

}  // namespace udb
