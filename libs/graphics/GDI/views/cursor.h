#pragma once

#include <any>
#include <string>
#include <utility>

#include "GDI/geometry.h"

namespace gdi {

// Qt's cursor, for the widgets to unpack.
using NSCursor = std::any;

// A shape of the mouse pointer. For the main thread of a program with windows.
class CocoaCursor_t {
public:
    explicit CocoaCursor_t(NSCursor cursor) : mCursor(std::move(cursor)) {}
    // A shape from a picture in the top resource folder; the arrow when that is missing.
    CocoaCursor_t(const std::wstring& imageName, Point_t hotSpot);

    static CocoaCursor_t ArrowCursor();
    static CocoaCursor_t OpenHandCursor();
    static CocoaCursor_t ClosedHandCursor();
    static CocoaCursor_t PointingHandCursor();

    // Shows this shape over all our windows. Setting the arrow gives them their own cursors back.
    void Set() const;
    const NSCursor& GetCursor() const { return mCursor; }

private:
    NSCursor mCursor;
};

}  // namespace gdi
