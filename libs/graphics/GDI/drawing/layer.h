#pragma once

#include "GDI/drawing/context.h"

namespace gdi {

// A transparent surface with as many pixels to the unit as the context that it is made for. Like
// any new context, its own has y growing upwards.
class Layer_t : public LayerIntf_t {
public:
    // Throws LayerFactoryException_t for a size without area, or too large.
    Layer_t(const Size_t& size, const CGContext* like);
    Layer_t(const Size_t& size, CoreGraphicsContext_t& like) : Layer_t(size, &like.Canvas()) {}

    RenderIntf_t& GetRender() override { return mRender; }
    Size_t Size() const override { return {mRender.Width(), mRender.Height()}; }

    void DrawInto(CGContext& canvas, Rect_t rect) const;

private:
    CoreGraphicsContext_t mRender;
};

}  // namespace gdi
