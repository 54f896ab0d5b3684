#include "firmwalder/arguments.h"

#include <algorithm>
#include <sstream>

#include "GLO/text.h"
#include "WIN/files/file_operations.h"
#include "WIN/files/folders.h"

namespace app {

namespace {

using Words_t = std::vector<std::wstring>;
using Print_t = std::function<void(const std::wstring&)>;

bool IsWord(const std::wstring& word, const wchar_t* expected) {
    return glo::WNoCaseEqualTo_t()(word, expected);
}

// Each takes the parameters of its switch, and is false for wrong ones.
bool TakeAnalytics(const Words_t& parameters, Arguments_t& arguments, const Print_t&) {
    if (parameters.size() != 1 || (parameters[0] != L"0" && parameters[0] != L"1")) {
        return false;
    }
    arguments.collectAnalytics = parameters[0] == L"1";
    return true;
}

// "NAME=VALUE"; false unless there is exactly one "=".
bool Split(const std::wstring& word, std::wstring& name, std::wstring& value) {
    const std::size_t sign = word.find(L'=');
    if (sign == word.npos || word.find(L'=', sign + 1) != word.npos) {
        return false;
    }
    name = word.substr(0, sign);
    value = word.substr(sign + 1);
    return true;
}

bool TakeUnit(const Words_t& parameters, Arguments_t& arguments, const Print_t& print) {
    std::wstring name;
    std::wstring value;
    if (parameters.size() != 1 || !Split(parameters[0], name, value) || !IsWord(name, L"ID")) {
        return false;
    }
    arguments.hasUnit = true;
    if (value.empty()) {
        print(L"No Unit ID specified, hence ignoring the /unit flag. \n");
        return true;
    }
    std::wistringstream number(value);
    number.imbue(std::locale::classic());
    std::uint32_t unitId = 0;
    number >> unitId;
    if (unitId == 0) {
        print(L"Invalid Unit ID, ignoring the /unit flag. \n");
    } else {
        arguments.unitId = unitId;
    }
    return true;
}

std::wstring WithHome(const std::wstring& path) {
    const std::wstring home = L"~/";
    return path.starts_with(home) ? win::UserHomePath({}) + path.substr(home.size()) : path;
}

// False when it was given before.
bool SetOnce(bool& flag) {
    return !std::exchange(flag, true);
}

bool TakeAutorun(const Words_t& parameters, Arguments_t& arguments, const Print_t& print) {
    arguments.isAutorun = true;
    if (parameters.size() > 2) {
        return false;
    }
    return std::ranges::all_of(parameters, [&](const std::wstring& parameter) {
        if (IsWord(parameter, L"MassStorage")) {
            return SetOnce(arguments.onlyMassStorage);
        }
        if (IsWord(parameter, L"USB")) {
            return SetOnce(arguments.onlyUsb);
        }
        const std::wstring path = WithHome(parameter);
        if (!win::FileExists(path)) {
            print(
                L"Either device type or file path is incorrect. Please provide correct "
                L"values.\n");
            return false;
        }
        const bool isFirst = arguments.updateFile.empty();
        arguments.updateFile = path;
        return isFirst;
    });
}

bool TakeUpload(const Words_t& parameters, Arguments_t& arguments, const Print_t& print) {
    arguments.isUpload = true;
    if (parameters.size() != 2) {
        return false;
    }
    bool hasRegion = false;
    for (const std::wstring& parameter : parameters) {
        std::wstring name;
        std::wstring value;
        if (!Split(parameter, name, value)) {
            continue;
        }
        if (IsWord(name, L"rgn")) {
            arguments.uploadRegion = value;
            hasRegion = true;
        } else if (IsWord(name, L"path")) {
            const std::wstring path = WithHome(value);
            if (win::FileExists(path)) {
                arguments.uploadFile = path;
            } else {
                print(L"File doesn't exists. Please provide valid file path.\n");
            }
        }
    }
    return hasRegion && !arguments.uploadFile.empty();
}

bool TakeDebug(const Words_t&, Arguments_t& arguments, const Print_t&) {
    arguments.isDebug = true;
    return true;
}

bool TakeHelp(const Words_t&, Arguments_t& arguments, const Print_t&) {
    arguments.isHelp = true;
    return true;
}

struct Switch_t {
    const wchar_t* name;
    bool hasParameters;
    bool (*take)(const Words_t& parameters, Arguments_t& arguments, const Print_t& print);
};
constexpr Switch_t cSwitches[] = {
    {L"/analytics", true, TakeAnalytics},
    {L"/unit", true, TakeUnit},
    {L"/h", false, TakeHelp},
    {L"/debug", false, TakeDebug},
    {L"/autorun", true, TakeAutorun},
    {L"/upload_file", true, TakeUpload},
};

const Switch_t* FindSwitch(const std::wstring& word) {
    const auto found =
        std::ranges::find_if(cSwitches, [&](const Switch_t& s) { return IsWord(word, s.name); });
    return found == std::end(cSwitches) ? nullptr : found;
}

}  // namespace

Arguments_t ParseArguments(const Words_t& words, const Print_t& print) {
    Arguments_t arguments;
    auto word = words.empty() ? words.end() : words.begin() + 1;
    while (word != words.end() && arguments.isValid && !arguments.isHelp) {
        const Switch_t* found = FindSwitch(*word++);
        Words_t parameters;
        while (found != nullptr && found->hasParameters && word != words.end() &&
               FindSwitch(*word) == nullptr) {
            parameters.push_back(*word++);
        }
        arguments.isValid = found != nullptr && found->take(parameters, arguments, print);
    }
    return arguments;
}

}  // namespace app
