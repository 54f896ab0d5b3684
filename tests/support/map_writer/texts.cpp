/*
 * Turns the texts of a tile into stored labels, and an order of characters into a sort file. The
 * constructor of Labels_t gathers each distinct text once, converts it to the code page and puts
 * single bytes for dictionary words. Only then can it build the Huffman code, which depends on how
 * often each byte occurs, and store the texts one by one under their references. SortFile stands
 * apart and shares only the conversion to the code page.
 */
#include "support/map_writer/texts.h"

#include <iconv.h>

#include <array>
#include <bit>
#include <sstream>
#include <string_view>
#include <vector>

#include "support/map_writer/bytes.h"
#include "support/map_writer/details.h"
#include "support/map_writer/guidance.h"
#include "support/map_writer/places.h"

namespace map_writer {
namespace {

using namespace std::string_view_literals;

// The code 27 shifts the next one into the second row, and 28 into the third.
std::string SixBit(const std::string& text) {
    // The place in a row is the code. The blanks at 27 and 28 of the first row keep the shift
    // codes free; a space is found at 0 before them.
    constexpr std::string_view cRows[] = {
        " ABCDEFGHIJKLMNOPQRSTUVWXYZ  \x1D\x1E\x1F"
        "0123456789\1\2\3\4\5\6"sv,
        "`abcdefghijklmnopqrstuvwxyz{|}~            \x1B\x1C"sv,
        "@!\"#$%&'()*+,-./          :;<=>?\xB0          [\\]^_"sv};
    Bits_t bits;
    for (const char c : text) {
        const auto row = std::ranges::find_if(cRows, [c](auto r) { return r.find(c) != r.npos; });
        Require(row != std::end(cRows), "six bits can't hold " + text);
        // The first row needs no shift, so it writes 0 bits. An `a` becomes 27 and then 1.
        bits.HighestFirst(26 + (row - cRows), row == cRows ? 0 : 6);
        bits.HighestFirst(row->find(c), 6);
    }
    // Six ones end the label, and ones fill up the last byte.
    bits.HighestFirst(-1, 6);
    bits.HighestFirst(-1, bits.Spare());
    return bits.Bytes();
}

std::string Coded(std::string text, int coding, const Huffman_t& huffman) {
    if (coding == 6) {
        return SixBit(text);
    }
    if (coding == 7) {
        // The top bit marks the last character, so the text must not be empty. LabelsInOrder
        // leaves out the empty label.
        text.back() |= '\x80';
        return text;
    }
    return coding >= 11 ? huffman.Coded(text) : text + '\0';
}

// The words of the dictionary take the bytes that labels can't hold.
constexpr int cFirstWordByte = 8;
// They are the bytes 8 to 26.
constexpr std::size_t cMostWords = 19;

std::string WithWordBytes(std::string text, const std::vector<std::string>& words) {
    // Earlier words are replaced first, so where two overlap in a text the order of the dictionary
    // decides.
    for (std::size_t i = 0; i < words.size(); ++i) {
        for (std::size_t at = 0; (at = text.find(words[i], at)) != text.npos;) {
            text.replace(at, words[i].size(), 1, static_cast<char>(cFirstWordByte + i));
        }
    }
    return text;
}

std::vector<std::string> LabelsInOrder(const Tile_t& tile) {
    std::vector<std::string> labels;
    // The empty label counts as used from the start, because it has the fixed reference 0.
    std::map<std::string, int> uses{{"", 1}};
    const auto add = [&](const std::vector<std::string>& texts) {
        std::ranges::copy_if(texts, std::back_inserter(labels),
                             [&](const std::string& text) { return uses[text]++ == 0; });
    };
    for (const Level_t& level : tile.levels) {
        for (const Region_t& region : level.regions) {
            for (const Feature_t& feature : region.features) {
                add(feature.Labels());
                add(DetailTexts(feature));
            }
        }
    }
    add(tile.copyrights);
    add(PlaceNames(tile));
    add(GuidanceTexts(tile));
    return labels;
}

}  // namespace

std::string InCodePage(std::string utf8, const Line_t& line) {
    const int number = line.Value("codepage", 1252);
    const std::string codePage = number == 65001 ? "UTF-8" : "CP" + std::to_string(number);
    const iconv_t converter = iconv_open(codePage.c_str(), "UTF-8");
    Require(converter != iconv_t(-1), "no such code page: " + codePage);
    std::string text(2 * utf8.size(), '\0');
    char* from = utf8.data();
    char* to = text.data();
    std::size_t left = utf8.size();
    std::size_t room = text.size();
    iconv(converter, &from, &left, &to, &room);
    iconv_close(converter);
    // The conversion stops at a character that it can't write, which leaves input over.
    Require(left == 0, codePage + " lacks a character of " + utf8);
    return text.substr(0, text.size() - room);
}

Huffman_t::Huffman_t(const std::string& allTexts) {
    std::array<std::size_t, 256> counts{};
    // The end mark and the space get a code even if no text has them, so there are at least two
    // symbols. The length is given because the literal begins with a zero byte.
    for (const unsigned char byte : allTexts + std::string("\0 ", 2)) {
        mSymbols += counts[byte]++ == 0 ? std::string(1, byte) : "";
    }
    std::ranges::stable_sort(mSymbols, std::greater(), [&](unsigned char c) { return counts[c]; });
    // Codes have two lengths, and the most frequent symbols get the shorter one. Six symbols need
    // up to 3 bits, and 8 - 6 = 2 of them make do with 2 bits.
    mLongest = std::bit_width(mSymbols.size() - 1);
    mShortCodes = (1 << mLongest) - mSymbols.size();
}

// The byte must be among the texts given to the constructor. With six symbols the first two are 00
// and 01, and the others run from 2 + 2 = 4, or 100, to 111, so no code begins another.
void Huffman_t::Put(Bits_t& bits, char byte) const {
    const int index = mSymbols.find(byte);
    const bool isShort = index < mShortCodes;
    bits.HighestFirst(isShort ? index : index + mShortCodes, mLongest - isShort);
}

std::string Huffman_t::Coded(const std::string& text) const {
    Bits_t bits;
    for (const char byte : text + '\0') {
        Put(bits, byte);
    }
    return bits.Bytes();
}

std::string Huffman_t::Table() const {
    const std::string count = VarNumber(mSymbols.size());
    const auto codes = [&](int first, int length, int index) {
        return Number(first, 1) + Number(length, 1) + Number(index, count.size());
    };
    // If the number of symbols is a power of two, all codes have the same length and the row of
    // short ones is left out.
    const bool hasShort = mShortCodes > 0;
    return WithLength(Number(0, 1) + Number(mLongest, 1) + Number(1 + hasShort, 1) + Number(8, 1) +
                      count + (hasShort ? codes(0, mLongest - 1, 0) : "") +
                      codes(2 * mShortCodes, mLongest, mShortCodes) + mSymbols);
}

Labels_t::Labels_t(const Tile_t& tile) : references{{"", 0}}, data(1, '\0') {
    const int coding = tile.Value("coding", 9);
    const int shift = tile.Value("shift", 0);
    Require(tile.dictionary.size() <= (coding == 12 ? cMostWords : 0), "too many words");
    const std::vector<std::string> labels = LabelsInOrder(tile);
    std::vector<std::string> words, texts;
    std::string all;
    // Words come first, since the labels are searched for them. They also go into `all`, as they
    // are stored with the same code.
    for (const std::string& word : tile.dictionary) {
        all += words.emplace_back(InCodePage(word, tile));
    }
    for (const std::string& label : labels) {
        all += texts.emplace_back(WithWordBytes(InCodePage(label, tile), words));
    }
    const Huffman_t huffman(all);
    const auto store = [&](const std::string& text) {
        // Rounds up to the next unit of 1 << shift bytes. With a shift of 2, data of 5 bytes gives
        // reference 2, at byte 8. The zero byte at the start keeps reference 0 for the empty
        // label.
        const std::size_t reference = ((data.size() - 1) >> shift) + 1;
        data.resize(reference << shift);
        data += Coded(text, coding, huffman);
        return reference;
    };
    for (std::size_t i = 0; i < labels.size(); ++i) {
        references[labels[i]] = store(texts[i]);
    }
    dictionary.resize(coding == 12 ? 3 * 256 : 0);
    for (std::size_t i = 0; i < words.size(); ++i) {
        // The table has 3 bytes for each byte value, so the first word has its reference at 3 * 8
        // = 24.
        dictionary.replace(3 * (cFirstWordByte + i), 3, Number(store(words[i]), 3));
    }
    huffmanTable = coding >= 11 ? huffman.Table() : "";
}

// One table of three levels. A character's weights are its group, its place in the group, and 1.
std::string SortFile(const Line_t& recipe) {
    constexpr std::size_t cRecordSize = 4, cTableHeaderLength = 92, cDirectoryRecordSize = 16;
    std::string records(255 * cRecordSize, '\0');
    // The space is the first group by itself, because reading the order splits it at spaces.
    std::vector<std::string> groups{" "};
    std::istringstream order(InCodePage(recipe.Text("order"), recipe));
    for (std::string group; order >> group;) {
        groups.push_back(group);
    }
    for (std::size_t group = 0; group < groups.size(); ++group) {
        for (std::size_t place = 0; place < groups[group].size(); ++place) {
            const unsigned char byte = groups[group][place];
            // Byte 0 has no record, hence the - 1, and the first byte of a record stays 0. In the
            // order "aA bB" the B has the weights 3, 2 and 1.
            records.replace((byte - 1) * cRecordSize + 1, 3,
                            Number(group + 1, 1) + Number(place + 1, 1) + Number(1, 1));
        }
    }
    std::string table = Number(cTableHeaderLength, 2) + Number(recipe.Value("id", 1), 2) +
                        Number(1, 2) + Number(recipe.Value("codepage", 1252), 2) +
                        Number(0x202, 4) + Number(cTableHeaderLength, 4) + Number(255, 4) +
                        Number(cRecordSize, 4);
    // The fields above take 24 bytes; zeros fill the rest of the header.
    table.resize(cTableHeaderLength);

    Subfile_t file("SRT", 37);
    file.Put(21, Number(1, 2) + Number(file.End(), 4) + Number(cDirectoryRecordSize, 2));
    // End is read before the append, so the table's position is that of this directory record plus
    // its own 16 bytes.
    file.Append(Number(0, 8) + Number(file.End() + cDirectoryRecordSize, 8));
    file.Append(table + records);
    return file.Bytes();
}

}  // namespace map_writer
