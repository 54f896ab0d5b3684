#pragma once

#include <cstdint>
#include <string>

#include "base/metadata.h"
#include "base/os_version.h"
#include "base/thread.h"

// What the machine and the system are, for reports and usage statistics, and a few services that
// belong to no library in particular. May be called from any thread.
namespace win {

// The system and its kernel: "Debian GNU/Linux 12 kernel Linux 6.1.0-18-amd64".
std::wstring OsStr();
// Machine class, model, architecture and number of processors: "x86_64 Model 5 x86_64 8 CPU(s)".
std::wstring ProcessorStr();

using base::system::OsVersionIsElCapitanOrGreater;
using base::system::OsVersionIsLeopardOrGreater;
using base::system::OsVersionIsLionOrGreater;
using base::system::OsVersionIsMavericksOrGreater;
using base::system::OsVersionIsMountainLionOrGreater;
using base::system::OsVersionIsSnowLeopardOrGreater;
using base::system::OsVersionIsYosemiteOrGreater;

bool Is64bitKernel();
int NumberOfProcessors();          // as programs see them; 1 when unknown
int NumberOfPhysicalProcessors();  // 1 when unknown
float ProcessorSpeedInGHz();       // 0 when unknown
std::int64_t RamSizeKilobytes();   // 0 when unknown
std::wstring ProcessorType();      // the maker's name of it; empty when unknown
std::wstring MachineModel();       // empty when unknown
bool LaptopIsRunningOnBattery();

// Speed class of the USB device that holds a path. 3 for every path: whoever is careful with
// slow devices treats all but class 2 as one of limited bandwidth.
int UsbDeviceSpeed(const std::wstring& path);

// "2.6.13": the leading digits of each part, 0 where there are none. Unlike that of
// base/metadata.h no part moves up, and numbers above 65535 lose their upper bits.
base::system::Version_t StringToVersion(const std::wstring& text);

// Whether the part occurs in the text when letter case and accents are ignored. An empty part
// occurs nowhere.
bool CaseAndDiacriticInsensitiveStringContains(const std::wstring& text, const std::wstring& part);

// A new random identifier, "1B4E28BA-2FA1-41D2-883F-0016D3CCA427".
std::string CreateGUID();

using base::thread::StackTrace;

// Writes the text to the console and the debug log.
void Log(const std::wstring& text);

}  // namespace win
