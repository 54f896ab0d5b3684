#include "DOC/exception.h"

#include <locale>
#include <sstream>

#include "GLO/text.h"

namespace doc {

namespace {

std::wstring TypeText(char type) {
    std::wostringstream text;
    text.imbue(std::locale::classic());
    const auto byte = static_cast<unsigned char>(type);
    if (glo::IsPrintable(type, win::AsciiEncoding())) {
        text << static_cast<wchar_t>(byte);
    } else {
        text << L"Control Character hex value = " << std::hex << static_cast<unsigned int>(byte);
    }
    return text.str();
}

}  // namespace

InvalidRecordTypeException_t::InvalidRecordTypeException_t(const char* sourceFile,
                                                           unsigned short line, char encountered,
                                                           char expected,
                                                           const std::wstring& message)
    : Exception_t(sourceFile, line,
                  L"Encountered an invalid record type. \nEncountered Type: " +
                      TypeText(encountered) + L"\nExpected Type: " +
                      static_cast<wchar_t>(expected) + L"\n" + message) {}

InvalidVersionException_t::InvalidVersionException_t(const char* sourceFile, unsigned short line,
                                                     Version_t received, Version_t expected,
                                                     const std::wstring& message)
    : Exception_t(sourceFile, line,
                  L"Encountered an incompatible version.\nReceived Version: " + received.String() +
                      L"\nExpected Version: " + expected.String() + L"\n" + message) {}

}  // namespace doc
