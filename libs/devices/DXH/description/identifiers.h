#pragma once

#include <string>

#include "plat/maker.h"

// How device description files name the formats of files. They are compared exactly.
namespace dxh {

// A name on the maker's schema host.
class SchemaIdentifier_t {
public:
    consteval explicit SchemaIdentifier_t(const char* path) {
        std::size_t length = 0;
        for (const char* part : {"http://", plat::maker::gcSchemaHost, path}) {
            for (; *part != '\0'; ++part) {
                mText[length++] = *part;
            }
        }
    }
    operator std::wstring() const { return mText; }

private:
    wchar_t mText[200]{};
};

inline constexpr wchar_t gcIMG[] = L"IMG";
inline constexpr wchar_t gcIMGFormat1[] = L"IMG-Format1";
inline constexpr wchar_t gcIMGFormat2[] = L"IMG-Format2";
inline constexpr wchar_t gcGPX[] = L"http://www.topografix.com/GPX/1/1";
inline constexpr wchar_t gcADM[] = L"ADM 1.1 Default";
inline constexpr wchar_t gcQPI[] = L"QPI0.0";
inline constexpr SchemaIdentifier_t gcSDX("/xmlschemas/StridehallDatabase/v2");
inline constexpr wchar_t gcJPG[] = L"JPG";
inline constexpr wchar_t gcJCV[] = L"JCV";
inline constexpr wchar_t gcJNX[] = L"JNX";
inline constexpr wchar_t gcJNX4[] = L"JNX 4";
inline constexpr wchar_t gcKML[] = L"http://www.opengis.net/kml/2.2";
inline constexpr wchar_t gcGCVTXT[] = L"TXT";
inline constexpr wchar_t gcFIT[] = L"FIT";
inline constexpr wchar_t gcADV[] = L"ADV";
inline constexpr wchar_t gcFDBK[] = L"FDBK";
inline constexpr wchar_t gcSTTS[] = L"STTS";
inline constexpr wchar_t gcFCD[] = L"FCD";
inline constexpr wchar_t gcERR_RPT[] = L"ERR_RPT";
inline constexpr wchar_t gcSLR[] = L"SLR";
inline constexpr wchar_t gcRDS[] = L"RDS";
inline constexpr wchar_t gcNTRL[] = L"NTRL";
inline constexpr wchar_t gcXML[] = L"XML";
inline constexpr wchar_t gcRSD[] = L"RSD";
inline constexpr wchar_t gcAPT[] = L"APT";

}  // namespace dxh
