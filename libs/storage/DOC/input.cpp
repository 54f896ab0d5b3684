/*
 * Opens a document for reading, on a path or on a stream of the caller. The constructors for a
 * whole document read the header into mInfo at once.
 */
#include "DOC/input.h"

#include "BIN/fstream.h"

namespace doc {

Input_t::Input_t(bin::istream& in, bool distrustsMarks) : Input_t(in, {}, distrustsMarks, {}) {
    mStream >> mInfo;
}

Input_t::Input_t(const std::wstring& path, bool distrustsMarks)
    : Document_t(path, {}),
      mDistrustsMarks(distrustsMarks),
      mFile(std::make_unique<bin::ifstream>(path)),
      mStream(*mFile) {
    mStream >> mInfo;
}

Input_t::Input_t(bin::istream& in, const Info_t& info, bool distrustsMarks,
                 const std::wstring& folder)
    : Document_t(info, folder), mDistrustsMarks(distrustsMarks), mStream(in) {}

// Nothing is read here, since the header and the flag come from the enclosing document.
Input_t::Input_t(bin::istream& in, const Input_t& document)
    : Document_t(document), mDistrustsMarks(document.DistrustsMarks()), mStream(in) {}

Input_t::~Input_t() = default;

}  // namespace doc
