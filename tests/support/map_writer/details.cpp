/*
 * Turns the details of points into bytes in three forms: records in a shared table, blocks held by
 * extended points themselves, and lists that make several points into one. The constructor first
 * reads the whole tile to learn which options are in use, since that mask decides which fields and
 * presence bits are written later. Stored then goes through a region's features, gathers standard
 * records in mRecords and puts the other forms into the features' options as hex. AddTables writes
 * what was gathered, so it comes last. The given labels must already hold what DetailTexts lists.
 */
#include "support/map_writer/details.h"

#include <bit>
#include <cmath>
#include <string_view>
#include <utility>

namespace map_writer {
namespace {

// The bits of the tile's mask, by the options that need them. Up to Brand they are the fields of a
// standard record.
enum Field_t {
    House,
    Street,
    Town,
    Code,
    Phone,
    Exit,
    Categories,
    Photos,
    Second = 13,
    Brand = 19
};
enum { Translated = 21, Format = 23 };
// Read in rising order of bits, which StandardRecord makes the order of its fields.
const std::map<int, std::string> cOptions = {{House, "number"},
                                             {Street, "street"},
                                             {Town, "town"},
                                             {Code, "code"},
                                             {Phone, "phone"},
                                             {Exit, "exit"},
                                             {Categories, "categories"},
                                             {Photos, "photos"},
                                             {Second, "second"},
                                             {Brand, "brand"},
                                             {Translated, "translated"},
                                             {Format, "format"}};

constexpr int cLabelBits = 22, cBrandBits = 12, cExplicitFormatBits = 4;
constexpr int cListType = 0x10A, cFirstItemType = 0x10B;

bool HasDetails(const Feature_t& feature) {
    return feature.kind == Point &&
           (feature.Has("dial") || feature.Has("inline") ||
            std::ranges::any_of(cOptions, [&](const auto& o) { return feature.Has(o.second); }));
}

bool CanBePacked(const std::string& number) {
    return number.find_first_not_of("0123456789-") == number.npos;
}

// Of `LANGUAGE:TEXT`.
std::int64_t LanguageIn(const std::string& name) {
    return NumberOf(name.substr(0, name.find(':')));
}
std::string TextIn(const std::string& name) {
    return name.substr(name.find(':') + 1);
}

std::string HexOf(const std::string& bytes) {
    constexpr std::string_view cDigits = "0123456789abcdef";
    std::string hex;
    for (const unsigned char byte : bytes) {
        hex += {cDigits[byte >> 4], cDigits[byte & 15]};
    }
    return hex;
}

void PutBytes(Bits_t& bits, const std::string& bytes) {
    for (const char byte : bytes) {
        bits.LowestFirst(byte, 8);
    }
}

void PutOptional(Bits_t& bits, bool isThere, std::int64_t value, int width) {
    // The flag is the lowest bit and so goes first: value 5 of width 12 becomes 11 in 13 bits. An
    // absent value takes one zero bit, whatever its width.
    bits.LowestFirst(value << 1 | isThere, isThere ? width + 1 : 1);
}

// So many ones, and a zero.
void PutUnary(Bits_t& bits, int count) {
    bits.LowestFirst((1 << count) - 1, count + 1);
}

std::size_t IndexBytes(std::size_t count) {
    // Places are numbered from 1, so the last of 255 still fits one byte, and with 256 it needs
    // two.
    return count < 1 << 8 ? 1 : count < 1 << 16 ? 2 : 3;
}

}  // namespace

std::vector<std::string> DetailTexts(const Feature_t& feature) {
    std::vector<std::string> texts;
    for (const char* option : {"number", "street", "phone", "exit", "second"}) {
        // What Text gives for a missing option is listed too, because the writers look up some
        // labels before they test whether the option is there.
        texts.push_back(feature.kind == Point ? feature.Text(option) : "");
    }
    for (const char* option : {"aliases", "translated"}) {
        for (const std::string& name : feature.Texts(option)) {
            texts.push_back(TextIn(name));
        }
    }
    return texts;
}

// Besides the options' bits the mask holds the count of digits from bit 9, and the width of a
// brand less one, 11, from bit 14. The arguments are kept as references and must outlive this
// object.
Details_t::Details_t(const Tile_t& tile, const Labels_t& labels, ShapeCodes_t& codes)
    : mTile(tile),
      mLabels(labels),
      mCodes(codes),
      mMask(tile.Value("digits", 4) << 9 | (cBrandBits - 1) << 14) {
    // One point with an option declares it for the whole tile, and other points must then say
    // whether they have it. So this has to be finished before the first record is made.
    for (const Level_t& level : tile.levels) {
        for (const Region_t& region : level.regions) {
            for (const Feature_t& feature : region.features) {
                for (const auto& [bit, option] : cOptions) {
                    mMask |= (feature.kind == Point && feature.Has(option)) << bit;
                }
            }
        }
    }
}

Region_t Details_t::Stored(const Region_t& region) {
    Region_t stored{region, {}};
    for (auto next = region.features.begin(); next != region.features.end();) {
        if (next->Has("list")) {
            // A list is a run of neighbours with the same `list=`. If another feature comes
            // between, the rest becomes a list of its own.
            const auto end = std::find_if(next, region.features.end(), [&](const Feature_t& f) {
                return f.Text("list") != next->Text("list");
            });
            stored.features.push_back(List({std::exchange(next, end), end}));
            continue;
        }
        Feature_t& feature = stored.features.emplace_back(*next++);
        if (feature.Has("aliases")) {
            feature.options["field" + std::to_string(gcAliasField[feature.kind])] =
                HexOf(Aliases(feature));
        }
        if (HasDetails(feature) && feature.IsExtended()) {
            // Embedded reads the label and writes it into the block, so the option is erased after
            // the call.
            feature.options["class"] = HexOf(Embedded(feature));
            feature.options.erase("label");
        } else if (HasDetails(feature)) {
            // The reference is the record's offset, so it is taken before the record is appended.
            feature.options["poi"] = std::to_string(mRecords.size());
            mRecords += StandardRecord(feature);
        }
    }
    return stored;
}

void Details_t::AddTables(Subfile_t& lbl) const {
    lbl.Table(87, mRecords, Number(0, 1) + Number(mMask, 4));
    std::string highways, photos, starts;
    for (const Line_t& highway : mTile.places.All("highway")) {
        highways += Number(mLabels.references.at(highway.Word(0)), 3) + Number(1, 3);
    }
    lbl.Table(128, highways, Number(6, 2));
    for (const Line_t& photo : mTile.places.All("photo")) {
        starts += Number(photos.size(), 4);
        photos += BytesOf(photo.Word(0));
    }
    lbl.Table(388, starts, Number(4, 2));
    // End is where the photos will begin, so it is read before Append moves it.
    lbl.Put(402, Number(lbl.End(), 4) + Number(photos.size(), 4));
    lbl.Append(photos);
    AddPhoneTables(lbl);
}

std::int64_t Details_t::Label(const Line_t& line, const std::string& option) const {
    return mLabels.references.at(line.Text(option));
}

std::string Details_t::PackedNumber(const std::string& number) const {
    // Other texts are put as a label, highest byte first. A label of 22 bits leaves the top bit of
    // that byte clear, while a packed number sets it, which tells the two apart.
    if (!CanBePacked(number)) {
        const std::int64_t label = mLabels.references.at(number);
        return Number(label >> 16, 1) + Number(label, 2);
    }
    // Two symbols share a byte in base 11, with 10 for a hyphen or filling. So `12-5` gives 13 and
    // 115, and with the marks 0x8D and 0xF3. The greatest pair gives 120, which leaves the top bit
    // free to mark the first and last bytes; there are at least two, so the marks never share one.
    const auto symbol = [&](std::size_t i) {
        return i < number.size() && number[i] != '-' ? number[i] - '0' : 10;
    };
    std::string bytes;
    for (std::size_t i = 0; i < std::max<std::size_t>(number.size(), 4); i += 2) {
        bytes += static_cast<char>(symbol(i) * 11 + symbol(i + 1));
    }
    bytes.front() |= '\x80';
    bytes.back() |= '\x80';
    return bytes;
}

std::string Details_t::Aliases(const Feature_t& feature) const {
    std::string field = Number(feature.Value("language", 0) | 1 << 6, 1);
    for (const std::string& name : feature.Texts("aliases")) {
        // The label starts at bit 0, the language at bit 24, and `typed` is bit 30, so languages
        // must stay below 64. The top bit of the field's last byte then marks its end.
        field += Number(mLabels.references.at(TextIn(name)) | LanguageIn(name) << 24 |
                            feature.Has("typed") << 30,
                        4);
    }
    field.back() |= '\x80';
    return field;
}

std::string Details_t::StandardField(const Feature_t& point, int bit) const {
    const std::string& option = cOptions.at(bit);
    switch (bit) {
        case House:
        case Phone:
            return PackedNumber(point.Text(option));
        case Town:
        case Code:
            return Number(point.Value(option, 0), IndexBytes(mTile.places.All(option).size()));
        case Exit:
            return Number(Label(point, option), 3) + Number(point.Value("highway", 1), 1);
        case Categories:
            return Number((point.Value(option, 0) & 3) << 4 | 0x80, 1);
        case Photos: {
            std::string block = Number(0x80, 1) + Number(point.Values(option).size(), 1);
            for (const std::int64_t reference : point.Values(option)) {
                block += Number(reference, 4);
            }
            return WithLength(block);
        }
        case Brand:
            return Number(point.Value(option, 0), 2);
        default:
            return Number(Label(point, option), 3);
    }
}

std::string Details_t::StandardRecord(const Feature_t& point) const {
    std::string fields;
    std::int64_t present = 0;
    int declared = 0;
    for (const auto& [bit, option] : cOptions) {
        if (bit <= Brand && Declares(bit)) {
            // A field's bit is its rank among the declared ones, not its bit in the mask. With
            // number, phone and brand declared, a point that lacks the phone gets 0b101, written
            // as 0x85.
            present |= point.Has(option) << declared++;
            fields += point.Has(option) ? StandardField(point, bit) : "";
        }
    }
    // A point with all declared fields needs no word, and bit 23 of the label tells the reader so.
    // A byte of the word holds seven fields and its top bit marks the last byte; at most ten can
    // be declared, so two bytes are enough.
    const bool lacksSome = std::popcount<std::uint64_t>(present) < declared;
    const std::string word = present < 0x80
                                 ? Number(present | 0x80, 1)
                                 : Number(present & 0x7F, 1) + Number(present >> 7 | 0x80, 1);
    return Number(Label(point, "label") | lacksSome << 23, 3) + (lacksSome ? word : "") + fields;
}

void Details_t::PutPhone(const Feature_t& point, Bits_t& bits) const {
    if (!point.Has("dial")) {
        // The shift puts a zero below the label, so a label begins with the bits 1 and 0, and a
        // dialled number with 1 and 1. No phone is a single zero.
        PutOptional(bits, point.Has("phone"), Label(point, "phone") << 1, 1 + cLabelBits);
        return;
    }
    const std::vector<Line_t> countries = mTile.places.All("dialling");
    const std::vector<std::int64_t> dial = point.Values("dial");
    const auto limit = static_cast<std::uint64_t>(std::pow(10, mTile.Value("digits", 4)));
    bits.LowestFirst(0b11, 2);
    if (countries.size() > 1) {
        PutUnary(bits, dial.at(0));
    }
    // The first word is the country's code, so the highest area is `size - 2`: five areas take 3
    // bits, and one takes none. A dialled country must have at least one, or the subtraction
    // wraps.
    bits.LowestFirst(dial.at(1), std::bit_width(countries.at(dial[0]).words.size() - 2));
    bits.LowestFirst(dial.at(2), std::bit_width(limit - 1));
}

// The first six formats are counted in ones.
void Details_t::PutFromPhoneOn(const Feature_t& point, Bits_t& bits) const {
    PutPhone(point, bits);
    PutOptional(bits, point.Has("brand"), point.Value("brand", 0), cBrandBits);
    if (Declares(Second)) {
        PutOptional(bits, point.Has("second"), Label(point, "second"), cLabelBits);
    }
    if (Declares(Translated) && !point.Has("list")) {
        const std::vector<std::string> names = point.Texts("translated");
        // A one comes before each name, then 22 bits of label and 6 of language. The closing zero
        // is written even when there are no names.
        for (const std::string& name : names) {
            PutOptional(bits, true, mLabels.references.at(TextIn(name)) | LanguageIn(name) << 22,
                        28);
        }
        bits.LowestFirst(0, 1);
    }
    if (const std::int64_t format = point.Value("format", 0); format >= 1 && format < 7) {
        PutUnary(bits, format);
    } else if (Declares(Format)) {
        // This zero is a count of no ones; formats from 7 on follow in four bits. Format 9 gives
        // 0, 1 and the number 2, while no format gives two zeros.
        bits.LowestFirst(0, 1);
        PutOptional(bits, format != 0, format - 7, cExplicitFormatBits);
    }
}

std::string Details_t::Embedded(const Feature_t& point) const {
    const bool isInline = point.Has("inline");
    Require(!isInline || mTile.Value("coding", 9) == 9, "a name in RGN needs coding 9");
    Bits_t bits;
    PutBytes(bits, isInline ? InCodePage(point.Text("label"), mTile) + '\0' : "");
    bits.LowestFirst(Label(point, "label"), isInline ? 0 : cLabelBits);
    bits.LowestFirst(point.Has("number"), 1);
    PutBytes(bits, point.Has("number") ? PackedNumber(point.Text("number")) : "");
    PutOptional(bits, point.Has("street"), Label(point, "street"), cLabelBits);
    for (const char* place : {"town", "code"}) {
        // Places are stored from 0, with the bits that the greatest needs: 3 for five towns. In a
        // tile without places the width means nothing, but a point without the option does not use
        // it.
        PutOptional(bits, point.Has(place), point.Value(place, 1) - 1,
                    std::bit_width(mTile.places.All(place).size() - 1));
    }
    PutFromPhoneOn(point, bits);
    return Number(0xF0 | isInline, 1) + WithLength(bits.Bytes());
}

// Its size takes two bytes, which have room for the first four bits of what follows the name. The
// label's three bytes have room for two more.
std::string Details_t::NameSegment(const Feature_t& item) const {
    constexpr unsigned cValueBits = 4;
    Bits_t bits;
    bits.LowestFirst(item.Value("value", 0), item.Has("value") ? cValueBits : 0);
    bits.LowestFirst(
        item.Value("side", 0) | item.Value("slot", 0) << 1 | item.Value("hops", 0) << 3, 6);
    if (const std::int64_t offset = item.Value("offset", 0); item.Has("offset")) {
        // Offset 300 does not fit 8 bits, so it takes form 1: the bits 1 and 0, then 12 bits.
        // Three ones, which no form begins with, are left to mean no offset.
        const int form = offset < 1 << 8 ? 0 : offset < 1 << 12 ? 1 : 2;
        PutUnary(bits, form);
        bits.LowestFirst(offset, 8 + 4 * form);
    } else {
        bits.LowestFirst(0b111, 3);
        bits.LowestFirst(item.Has("number") ? Label(item, "number") << 1 : 1,
                         item.Has("number") ? 1 + cLabelBits : 1);
    }
    PutFromPhoneOn(item, bits);

    const bool isInline = item.Has("inline");
    const std::string& attributes = bits.Bytes();
    // The attributes had to be made first, because they are split: the lower half of their first
    // byte goes into the header, the rest behind the name.
    Bits_t body;
    PutBytes(body, isInline ? InCodePage(item.Text("label"), mTile) + '\0' : "");
    body.LowestFirst(Label(item, "label"), isInline ? 0 : cLabelBits);
    body.LowestFirst(attributes[0] >> 4, 4);
    PutBytes(body, attributes.substr(1));
    // With the shift below, the body's size fills the upper byte, so a body may have 255 bytes at
    // most.
    const std::int64_t header =
        isInline | item.Has("value") << 1 | (attributes[0] & 15) << 2 | body.Bytes().size() << 6;
    return Number(header << 2 | 1, 2) + body.Bytes();
}

// Every item has its own slot and hops, and every step its own signs.
Feature_t Details_t::List(const std::vector<Feature_t>& items) {
    constexpr int cLead = 0xE0 | 1 << 1 | 1 << 2, cOwnSlotsAndHops = 3 << 2 | 1 << 4;
    constexpr std::size_t cCountFollows = 31;
    Require(mTile.Has("huffman") && items.size() <= 256, "a list needs huffman, and 256 at most");
    Feature_t list{{"point", {}, items[0].positions, {}}, Point, cListType};
    // The subtype is the count less one: 10 items give 9. From 32 items on it stays 31, and a byte
    // with the count less one follows.
    list.subtype = std::min(items.size() - 1, cCountFollows);
    std::string body = Number(items[0].Value("list", 1) - 1, 2) +
                       Number(items.size() - 1, list.subtype == cCountFollows) +
                       Number(cOwnSlotsAndHops, 1);
    std::string types;
    Bits_t steps;
    steps.HighestFirst(0, items.size() > 1 ? 2 : 0);
    for (std::size_t i = 0; i < items.size(); ++i) {
        body += NameSegment(items[i]);
        types += Number((items[i].type - cFirstItemType) << 5 | items[i].subtype, 1);
        if (i > 0) {
            // Steps lead from item to item, so they must keep the order of the names and types.
            const Position_t from = items[i - 1].positions[0], to = items[i].positions[0];
            mCodes.PutDifference(steps, to.east - from.east);
            mCodes.PutDifference(steps, to.north - from.north);
        }
    }
    list.options["class"] = HexOf(Number(cLead, 1) + WithLength(body + types + steps.Bytes()));
    return list;
}

// Codes have up to four digits.
void Details_t::AddPhoneTables(Subfile_t& lbl) const {
    const auto padded = [](const std::string& code) { return (code + Number(0, 4)).substr(0, 4); };
    std::string countries, areas, patterns;
    for (const Line_t& country : mTile.places.All("dialling")) {
        // The index of the country's first area, taken before its own are added: countries with 3
        // and 2 areas get 0 and 3.
        countries += padded(country.Word(0)) + Number(areas.size() / 4, 1);
        for (std::size_t i = 1; i < country.words.size(); ++i) {
            areas += padded(country.words[i]);
        }
    }
    for (const Line_t& pattern : mTile.places.All("pattern")) {
        patterns += Number(mLabels.references.at(pattern.Word(0)), 3);
    }
    lbl.Table(306, countries, Number(5, 2) + Number(4 | 1 << 3, 4));
    lbl.Table(320, areas, Number(4, 2) + Number(4, 4));
    lbl.Table(458, patterns, Number(3, 2) + Number(cExplicitFormatBits << 1, 4));
}

}  // namespace map_writer
