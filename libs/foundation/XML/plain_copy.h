#pragma once

#include <string>

namespace xml {

// Writes the document that our parser reads from one file into another: in UTF-8, without a
// document type, and with the texts of its entities in their places. Names may have prefixes that
// are declared nowhere.
//
// This is for programs that parse XML by themselves. They could read the same bytes as another
// document, with entities that stand for the content of any file.
//
// Throws xml::Exception_t for a damaged document, for one whose entities stand for other files or
// for far more text than it has, and when the copy can't be written.
void WritePlainCopy(const std::wstring& from, const std::wstring& to);

}  // namespace xml
