/*
 * Describes the system and the machine as texts and numbers, mostly by passing on what
 * plat::machine reports in the units and string type that callers want. Beside that stand helpers
 * that share no state with it: reading versions, comparing text loosely, making GUIDs and logging.
 */
#include "WIN/system_info.h"

#include <unicode/normalizer2.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cstdio>
#include <cwchar>
#include <random>

#include "GLO/utf16.h"
#include "WIN/debug_server.h"
#include "base/log.h"
#include "plat/machine.h"
#include "plat/utf8.h"

namespace win {

namespace {

namespace machine = plat::machine;

// Without case and accents: letters fall into a base and its marks, and the marks go.
icu::UnicodeString Plain(const std::wstring& text) {
    UErrorCode status = U_ZERO_ERROR;
    const icu::Normalizer2* decomposer = icu::Normalizer2::getNFDInstance(status);
    icu::UnicodeString letters = glo::Utf16FromWide(text);
    letters.foldCase();
    icu::UnicodeString plain;
    // Without a decomposer the accents stay, and only case is ignored.
    if (U_SUCCESS(status)) {
        letters = decomposer->normalize(letters, status);
    }
    // Steps by whole code points, so a character made of two UTF-16 units is not torn apart.
    for (int32_t i = 0; i < letters.length(); i = letters.moveIndex32(i, 1)) {
        const UChar32 letter = letters.char32At(i);
        if (u_charType(letter) != U_NON_SPACING_MARK) {
            plain.append(letter);
        }
    }
    return plain;
}

}  // namespace

std::wstring OsStr() {
    return plat::ReadableWide(machine::SystemName() + " kernel " + machine::KernelName() + " " +
                              machine::KernelRelease());
}

std::wstring ProcessorStr() {
    const std::string architecture = machine::Architecture();
    return plat::ReadableWide(architecture + " " + machine::Model() + " " + architecture + " " +
                              std::to_string(NumberOfProcessors()) + " CPU(s)");
}

bool Is64bitKernel() {
    // Goes by the end of the name, which fits "x86_64" as well as "aarch64".
    return machine::Architecture().ends_with("64");
}

int NumberOfProcessors() {
    // Never less than one, so callers can divide by it or start that many threads.
    return std::max(1, machine::Processors());
}

int NumberOfPhysicalProcessors() {
    return std::max(1, machine::PhysicalProcessors());
}

float ProcessorSpeedInGHz() {
    return static_cast<float>(machine::ProcessorHertz() / 1e9);
}

std::int64_t RamSizeKilobytes() {
    return static_cast<std::int64_t>(machine::MemoryBytes() / 1024);
}

std::wstring ProcessorType() {
    return plat::ReadableWide(machine::ProcessorName());
}

std::wstring MachineModel() {
    return plat::ReadableWide(machine::Model());
}

bool LaptopIsRunningOnBattery() {
    return machine::IsOnBattery();
}

int UsbDeviceSpeed(const std::wstring&) {
    return 3;
}

base::system::Version_t StringToVersion(const std::wstring& text) {
    unsigned short parts[4] = {};
    std::size_t start = 0;
    for (unsigned short& part : parts) {
        part = static_cast<unsigned short>(std::wcstol(text.c_str() + start, nullptr, 10));
        // After the last point, find() gives npos, and adding 1 wraps that to 0, which ends the
        // loop. So "10.4" gives 10, 4, 0, 0, and anything after a fourth number is ignored.
        start = text.find(L'.', start) + 1;
        if (start == 0) {
            break;
        }
    }
    return {parts[0], parts[1], parts[2], parts[3]};
}

bool CaseAndDiacriticInsensitiveStringContains(const std::wstring& text, const std::wstring& part) {
    // Both sides are reduced alike, so "Café" contains "CAFE". An empty part is found nowhere.
    return !part.empty() && Plain(text).indexOf(Plain(part)) >= 0;
}

std::string CreateGUID() {
    thread_local std::random_device random;  // making one costs more than its numbers
    const unsigned first = random();
    // Clears one hex digit and puts the 4 there: 0x12345678 becomes 0x12344678, printed as
    // "1234-4678".
    const unsigned second = (random() & 0xFFFF0FFF) | 0x4000;      // version 4: random
    const unsigned third = (random() & 0x3FFFFFFF) | 0x80000000u;  // variant of RFC 4122
    const unsigned fourth = random();
    // Room for 32 hex digits, 4 hyphens and the closing zero.
    char text[37];
    std::snprintf(text, sizeof text, "%08X-%04X-%04X-%04X-%04X%08X", first, second >> 16,
                  second & 0xFFFF, third >> 16, third & 0xFFFF, fourth);
    return text;
}

void Log(const std::wstring& text) {
    base::system::LogToConsole(base::system::LogLevel::Info, L"Log: " + text);
    // The debug server gets its own line break; the console call is given none.
    DebugServer().PrintStr((L"Log: " + text + L"\n").c_str());
}

}  // namespace win
