#pragma once

#include <map>
#include <string>

#include "GDI/drawing/render_intf.h"
#include "GDI/text/font.h"
#include "GLO/smart_ptr.h"

namespace map {

// The fonts that labels are set in, each made when it is first needed. A map view has one cache for
// each thread that draws.
//
// The kind of a label decides its size, and the user its family. Only the labels that a product
// draws in its own way follow the size of the font that was last given to `UpdateFont`; until then
// they have the default font.
//
// A family that the system does not have throws gdi::FontCreationException_t.
class FontCache_t : public glo::NonCopyable_t {
public:
    using FontType_t = int;
    static constexpr FontType_t cHighestType = 15;
    static constexpr FontType_t cCustomType = 16;

    // The size code is a product's: 2 is small, 4 is large. It counts for the custom type alone.
    struct FontDescriptor_t {
        int sizeCode = 0;
        FontType_t fontType = 0;
    };

    // The same object until the cache is cleared. There must be such a type.
    const gdi::Font_t& find(FontType_t type) const;
    const gdi::Font_t& find(const FontDescriptor_t& descriptor) const;

    void ClearCustomCache() { mCustom.clear(); }
    void ClearStandardCache() { mStandard.clear(); }

    // To be called when another product is selected, and when the user chose another font.
    void ProductUpdate() { ClearCustomCache(); }
    void UpdateFont();  // to map::Font()
    void UpdateFont(const gdi::FontDescription_t& font);

    // The room that the text takes. Leaves its font set.
    gdi::Size_t GetTextDimensions(const std::wstring& text, const FontDescriptor_t& descriptor,
                                  gdi::RenderIntf_t& render) const;

private:
    mutable std::map<FontType_t, gdi::Font_t> mStandard;
    mutable std::map<int, gdi::Font_t> mCustom;  // by size code
    gdi::FontDescription_t mBase;
};

}  // namespace map
