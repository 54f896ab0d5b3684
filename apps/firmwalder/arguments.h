#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace app {

// What the command line asks for: switches, each followed by its parameters.
struct Arguments_t {
    bool isValid = true;
    bool isHelp = false;   // "/h"; what follows it is not looked at
    bool isDebug = false;  // "/debug"

    // "/unit ID=3900000000", and "/analytics 0", which forbids usage statistics for this run.
    bool hasUnit = false;
    std::optional<std::uint32_t> unitId;
    std::optional<bool> collectAnalytics;

    // "/autorun USB MassStorage FILE", all of them optional
    bool isAutorun = false;
    bool onlyUsb = false;
    bool onlyMassStorage = false;
    std::wstring updateFile;

    // "/upload_file rgn=14 path=FILE"
    bool isUpload = false;
    std::wstring uploadRegion;
    std::wstring uploadFile;
};

// The program's own path comes first. What is odd but harmless is told by `print`, in whole lines.
Arguments_t ParseArguments(const std::vector<std::wstring>& words,
                           const std::function<void(const std::wstring&)>& print);

}  // namespace app
