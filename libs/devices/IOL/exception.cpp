/*
 * Builds the reason of BadFrame_t from a dump of the frame, made while the exception is
 * constructed.
 */
#include "IOL/exception.h"

#include <sstream>

#include "IOL/frame.h"

namespace iol {

namespace {

std::wstring Dump(const Frame_t& frame) {
    std::wostringstream text;
    // Another global locale could group the digits of an id above 999.
    text.imbue(std::locale::classic());
    frame.Write(text);
    return text.str();
}

}  // namespace

BadFrame_t::BadFrame_t(const Frame_t& frame, const char* sourceFile, unsigned short line)
    : Exception_t(sourceFile, line, Dump(frame)) {}

}  // namespace iol
