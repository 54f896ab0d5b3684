#pragma once

#include <set>
#include <string>
#include <vector>

#include "GDI/drawing/render_intf.h"
#include "MAP/paints/font_cache.h"
#include "MAP/symbols/road_shields.h"
#include "probe/maps/looks.h"

namespace probe {

// Writes on a map where there is room. Names come only once, numbers as often as they are wanted.
class MapLabels_t {
public:
    MapLabels_t(gdi::RenderIntf_t& render, const map::FontCache_t& fonts)
        : mRender(render), mFonts(fonts), mFrame(0, 0, render.Width(), render.Height()) {}

    int Count() const { return mCount; }

    // Takes the room, unless something is there already.
    bool Claim(const gdi::Rect_t& room) { return Claim(std::vector<gdi::Rect_t>{room}); }

    void WriteAt(const gdi::Point_t& middle, const std::wstring& text, const TextLook_t& look);
    void WriteBeside(const gdi::Rect_t& symbol, const std::wstring& text, const TextLook_t& look);
    void WriteAlong(const gdi::PointBuffer_t& line, const std::wstring& text,
                    const TextLook_t& look);
    // The name of a numbered road: the code of its shield, and the number that stands in there.
    void DrawShield(const gdi::PointBuffer_t& line, const std::wstring& name,
                    const map::RoadShieldImages_t& shields);

private:
    bool Claim(const std::vector<gdi::Rect_t>& rooms);
    bool IsWanted(const std::wstring& text) const;
    void Note(const std::wstring& written);
    gdi::Size_t SizeOf(const std::wstring& text, const TextLook_t& look);
    bool WriteIn(const gdi::Rect_t& room, const std::wstring& text, const TextLook_t& look);

    gdi::RenderIntf_t& mRender;
    const map::FontCache_t& mFonts;
    gdi::Rect_t mFrame;
    std::vector<gdi::Rect_t> mTaken;
    std::set<std::wstring> mWritten;
    int mCount = 0;
};

}  // namespace probe
