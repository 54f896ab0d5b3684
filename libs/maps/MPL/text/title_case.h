#pragma once

#include <string>

// Maps store most labels in capitals. These give them the case of a title:
//
//     LAKE OF THE WOODS   Lake of the Woods      small words go down, except as the first word
//     MCAS MIRAMAR        MCAS Miramar           known acronyms stay
//     MCDONALD'S          McDonald's
//     I-95 NORTH          I-95 North
//
// Small words and acronyms are known only in capitals.
namespace mpl {

void TitleCase(std::wstring& text);

// Writes over a text that ends with a zero, and never makes it longer: what grew is cut off between
// two characters.
void TitleCase(wchar_t* text);
// Writes over a narrow text as the other form does over a wide one, and changes only UTF-8 and
// Windows Latin-1 (WIN/encoding.h).
void TitleCase(char* text, unsigned int encoding);

}  // namespace mpl
