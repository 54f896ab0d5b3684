/*
 * Keeps the palette of named colours and stores a colour as the number of its enumerator. Writing
 * and reading both replace None by a substitute, so a stored colour has an entry in the palette.
 */
#include "UDB/values/color.h"

#include "UDB/impl/stored_form.h"
#include "UDB/impl/texts.h"
#include "base/except.h"

namespace udb {

namespace {

constexpr unsigned short cFirstVersionWithTransparent = 106;
constexpr Color_t cSubstitute = Color_t::DarkGrey;

}  // namespace

ColorInfo_t::ColorInfo_t(const char* textKey, std::uint32_t value)
    : name(Text(textKey)), value(value) {}

const std::map<Color_t, ColorInfo_t>& Colors() {
    // Built on the first call and never destroyed, so references to it stay valid even during
    // program exit. Values hold red in the high byte, then green and blue: 0x4040FF is blue
    // lightened by 0x40 of both others. Transparent shares 0x000000 with Black, so the value alone
    // can't tell them apart.
    static const auto& palette = *new std::map<Color_t, ColorInfo_t>{
        {Color_t::Black, {"IDS_UDB_2", 0x000000}},
        {Color_t::DarkRed, {"IDS_UDB_3", 0x600000}},
        {Color_t::DarkGreen, {"IDS_UDB_4", 0x006000}},
        {Color_t::DarkYellow, {"IDS_UDB_5", 0x808000}},
        {Color_t::DarkBlue, {"IDS_UDB_6", 0x000060}},
        {Color_t::DarkMagenta, {"IDS_UDB_7", 0x600060}},
        {Color_t::DarkCyan, {"IDS_UDB_8", 0x008080}},
        {Color_t::LightGrey, {"IDS_UDB_9", 0xC0C0C0}},
        {Color_t::DarkGrey, {"IDS_UDB_10", 0x606060}},
        {Color_t::Red, {"IDS_UDB_11", 0xFF0000}},
        {Color_t::Green, {"IDS_UDB_12", 0x00FF00}},
        {Color_t::Yellow, {"IDS_UDB_13", 0xF0F000}},
        {Color_t::Blue, {"IDS_UDB_14", 0x4040FF}},
        {Color_t::Magenta, {"IDS_UDB_15", 0xFE01FE}},
        {Color_t::Cyan, {"IDS_UDB_16", 0x00FFFF}},
        {Color_t::White, {"IDS_UDB_17", 0xFFFFFF}},
        {Color_t::Transparent, {"IDS_UDB_410", 0x000000}},
    };
    return palette;
}

std::uint32_t ColorValue(const Color_t& color) {
    const auto found = Colors().find(color);
    if (found == Colors().end()) {
        // None has no entry and ends here too.
        throw base::except::OutOfRange_t(__FILE__, __LINE__, {});
    }
    return found->second.value;
}

doc::Output_t& operator<<(doc::Output_t& out, const Color_t& color) {
    // At version 105 Transparent is written as DarkGrey and comes back as that; from 106 on it
    // survives.
    const bool isTooNew =
        color == Color_t::Transparent && out.DataVersion() < cFirstVersionWithTransparent;
    return out << static_cast<int>(color == Color_t::None || isTooNew ? cSubstitute : color);
}

doc::Input_t& operator>>(doc::Input_t& in, Color_t& color) {
    const Color_t read = ReadEnumeration(in, Color_t::Transparent);
    in.Deliver(read == Color_t::None ? cSubstitute : read, color);
    return in;
}

}  // namespace udb
