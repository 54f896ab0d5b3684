// The context's images, bitmaps and layers.
#include "GDI/drawing/context.h"
#include "GDI/drawing/layer.h"

namespace gdi {

namespace {

// Takes a part whose y counts up from the bottom row and turns it into the top-down y that Cropped
// expects. For a bitmap two pixels high and the part {2, 0, 2, 1}, the bottom is 1 and top is 2 -
// 1 = 1, which is the lower row.
CGImageRef PartOf(const Bitmap_t& bitmap, const Rect_t& fromBottom) {
    const double top = static_cast<double>(bitmap.Height()) - fromBottom.GetBottom();
    return CoreGraphicsImage_t(bitmap).Picture()->Cropped(
        {Point_t{fromBottom.x, top}, fromBottom.Size()});
}

}  // namespace

void CoreGraphicsContext_t::DrawImage(const Point_t& topLeft, const CoreGraphicsImage_t& image) {
    DrawImage(Rect_t(topLeft, image.Size()), image);
}

void CoreGraphicsContext_t::DrawImage(const Rect_t& rect, const CoreGraphicsImage_t& image) {
    // The flip below must not outlive the call. Under it y is mirrored, so a target from y 20 to
    // 22 is given as -22 with height 2 and lands at 20 to 22 again, with the picture itself turned
    // over.
    const SavedState_t saved(*mCanvas);
    mCanvas->Scale(1, -1);
    mCanvas->DrawImage({rect.x, -rect.GetBottom(), rect.width, rect.height}, image.Picture());
}

void CoreGraphicsContext_t::DrawBitmap(const Point_t& point, const Bitmap_t& bitmap) {
    DrawBitmap(Rect_t(point, Size_t(bitmap.Width(), bitmap.Height())), bitmap);
}

void CoreGraphicsContext_t::DrawBitmap(const Rect_t& rect, const Bitmap_t& bitmap) {
    // There is no flip here, unlike in DrawImage, so where an image stands upright a bitmap comes
    // out upside down.
    mCanvas->DrawImage(rect, CoreGraphicsImage_t(bitmap).Picture());
}

void CoreGraphicsContext_t::DrawBitmap(const Point_t& point, const Rect_t& part,
                                       const Bitmap_t& bitmap) {
    const CoreGraphicsImage_t cut(PartOf(bitmap, part));
    mCanvas->DrawImage({point, cut.Size()}, cut.Picture());
}

void CoreGraphicsContext_t::DrawBitmap(const Rect_t& rect, const Rect_t& part,
                                       const Bitmap_t& bitmap) {
    mCanvas->DrawImage(rect, PartOf(bitmap, part));
}

void CoreGraphicsContext_t::DrawLayer(const Rect_t& rect, const LayerIntf_t& layer) {
    // Only a Layer_t can be drawn, which is what CreateLayer makes; another implementation of the
    // interface fails the assertion.
    const auto* const ours = dynamic_cast<const Layer_t*>(&layer);
    base::Assert(ours);
    const SavedState_t saved(*mCanvas);
    mCanvas->SetBlending(true);
    ours->DrawInto(*mCanvas, rect);
}

void CoreGraphicsContext_t::DrawLayer(const Point_t& point, const Rect_t& part,
                                      const LayerIntf_t& layer) {
    const SavedState_t saved(*mCanvas);
    // The state is saved first so that this clip ends with the call. The whole layer is then
    // shifted until the part's corner meets the point: for point {10, 60} and part {6, 1, 2, 5}
    // the layer goes to {4, 59}, and the clip hides the rest.
    SetClip(Rect_t(point, part.Size()));
    DrawLayer(layer, point - Size_t(part.x, part.y));
}

void CoreGraphicsContext_t::DrawLayer(const LayerIntf_t& layer, const Point_t& point) {
    DrawLayer(Rect_t(point, layer.Size()), layer);
}

glo::AutoPtr<LayerIntf_t> CoreGraphicsContext_t::CreateLayer(const Size_t& size) {
    return std::make_unique<Layer_t>(size, *this);
}

}  // namespace gdi
