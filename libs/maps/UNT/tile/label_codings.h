#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "UNT/core/file.h"

// The ways in which a tile stores the text of its labels. Callers use labels.h.
namespace unt {

struct MDB_work_area_type;

// Says that `size` bytes of data lie behind the label's text.
struct LabelMarker_t {
    std::uint8_t kind = 0;
    std::uint8_t size = 0;
};

struct DecodedLabel_t {
    std::string text;  // in the map's code page, with its control bytes
    std::vector<LabelMarker_t> markers;
    FilePos_t end = 0;  // behind the text; of one that was cut, behind what was taken
};

// Where the label of a reference other than 0 lies: NotFound beyond the label data.
Status_t FindLabel(const MDB_work_area_type& wa, std::uint32_t reference, File_t& file,
                   FilePos_t& pos);

// Decodes at most `room` bytes of text; an unknown coding gives none. A longer text is cut, which
// in the Huffman codings is Full. So are too many markers.
Status_t DecodeLabel(MDB_work_area_type& wa, const File_t& file, FilePos_t pos, std::size_t room,
                     DecodedLabel_t& label);

// Decodes the phonetic transcription at `pos` and moves behind it. Its first character names the
// alphabet. The text is empty when the label or the tile has no transcription.
Status_t DecodeTranscription(MDB_work_area_type& wa, const File_t& file, FilePos_t& pos,
                             std::size_t room, std::string& text);

// The character of a 6-bit code without a shift before it. Failure above 63.
Status_t mdb_lbl_get_6bit_prim(std::uint8_t code, char& character);

}  // namespace unt
