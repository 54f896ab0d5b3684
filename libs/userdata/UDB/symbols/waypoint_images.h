#pragma once

#include <cstddef>
#include <map>
#include <string>

#include "GDI/images/dynamic_image_list.h"
#include "GLO/smart_ptr.h"
#include "UDB/waypoints/symbol.h"

namespace udb {

// The pictures of the waypoint symbols: one for each built-in symbol, at the symbol's number, and
// behind them the user's own.
//
// Those are picture files in the folder `CustomSymbolPath()`. The name is the number of the symbol,
// 0 to 63, which `Symbol_t` counts from FirstCustom: "7.png". Of several files with one number, the
// type decides: PNG, TGA, TIFF, BMP, JPEG. The list sees the folder as it was when the list was
// made; `ImageBroadcaster_t` hands out lists that are up to date.
//
// Any threads may share a list, but for `ChangeCustomSymbolId`.
class WaypointImages_t : public gdi::DynamicImageList_t, public glo::ThreadSafeRefCounter_t {
public:
    // Loads all pictures. Throws gdi::InvalidImage_t, whose reason is the path, when one of the
    // user's can't be read.
    WaypointImages_t();

    static std::wstring CustomSymbolPath();  // ends in "/"

    std::size_t Count() const;
    bool IsValidCustomIndex(std::size_t index) const;
    bool CustomSymbolExists(Symbol_t symbol) const { return mCustomSymbols.contains(symbol); }

    // What has no picture or no symbol counts as the blue flag.
    unsigned int SymbolToImageIndex(Symbol_t symbol) const;
    Symbol_t ImageIndexToSymbol(unsigned int index) const;

    glo::SmartPtr_t<gdi::DynamicImageListItem_t> ImageItem(Symbol_t symbol) const;

    // The two custom symbols exchange their pictures, and the files their names. No other file is
    // ever replaced. When a file can't be renamed, or an unused one would then count in its place,
    // all stays as it was, and a base::file::Exception_t tells which. Nothing happens to symbols
    // that aren't custom ones.
    void ChangeCustomSymbolId(Symbol_t a, Symbol_t b);

private:
    struct CustomSymbol_t {
        unsigned int index = 0;
        std::wstring fileName;
    };

    using CustomSymbols_t = std::map<Symbol_t, CustomSymbol_t>;

    void LoadCustomSymbols();
    CustomSymbols_t Exchanged(Symbol_t a, Symbol_t b) const;
    static void CheckThatFileCounts(Symbol_t symbol, const CustomSymbols_t& symbols);

    CustomSymbols_t mCustomSymbols;
};

}  // namespace udb
