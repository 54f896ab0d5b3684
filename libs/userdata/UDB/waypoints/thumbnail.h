#pragma once

#include <memory>
#include <string>

#include "DOC/fwd.h"
#include "GLO/auto_ptr.h"
#include "UDB/files/side_file.h"

namespace gdi {
class CoreGraphicsImage_t;
}

namespace udb {

// A small image of a waypoint's photo. Copies share it.
//
// A document with a folder keeps it as a PNG side file, which is read when it is first asked for;
// one in memory holds it itself. A missing or damaged file is still named when the thumbnail is
// written again. Since const members load and remember, only one thread may use the object at a
// time.
class Thumbnail_t {
public:
    static constexpr unsigned int gcMaxSize = 128;  // pixels, on the longer side

    Thumbnail_t() = default;
    // Shrinks the photo and turns it upright. Without an image when the file holds none.
    explicit Thumbnail_t(const std::wstring& photoPath);
    Thumbnail_t(glo::AutoPtr<gdi::CoreGraphicsImage_t> image, const std::wstring& photoPath);

    // It has neither an image nor the name of a file.
    bool empty() const { return !mImage && mSourcePath.empty() && !mFile.HasName(); }
    // False also when the side file is missing or damaged, and for an empty image.
    bool HasImage() const;
    const gdi::CoreGraphicsImage_t& Image() const;                  // ends the process without one
    const std::wstring& SourcePath() const { return mSourcePath; }  // of the photo

    const SideFile_t& ImageFile() const { return mFile; }
    // Makes the thumbnail independent of its side file, which may lie on a volume that goes away.
    void Duplicate();

    // Only for documents from version 112 on.
    void Read(doc::Input_t& in);
    // Throws base::file::Exception_t when the side file can't be written.
    void Write(doc::Output_t& out) const;

    // The image inside a document: its length in 32 bits, then the PNG.
    static void ReadImage(doc::Input_t& in, Thumbnail_t& thumbnail);
    void WriteImage(doc::Output_t& out) const;

private:
    using Image_t = std::shared_ptr<const gdi::CoreGraphicsImage_t>;

    mutable Image_t mImage;  // null or a picture, never empty
    std::wstring mSourcePath;
    mutable SideFile_t mFile;
};

}  // namespace udb
