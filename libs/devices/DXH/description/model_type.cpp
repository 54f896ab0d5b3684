#include "DXH/description/model_type.h"

#include <algorithm>
#include <vector>

#include "base/string.h"

namespace dxh {

namespace {

using Words_t = std::vector<std::wstring>;

struct Family_t {
    Words_t words;
    int type;
};

constexpr int cNumberedFamily = 2;  // told apart further by its model numbers

// In the order in which they are looked for: a word may be part of a later one.
const std::vector<Family_t>& Families() {
    static const std::vector<Family_t> families = {
        {{L"Ridgeline"}, 1},
        {{L"Wayfare"}, cNumberedFamily},
        {{L"Harbor"}, 6},
        {{L"Stridemark"}, 3},
        {{L"Montée Plus", L"Montee Plus"}, 5},
        {{L"Montée", L"Montee"}, 4},
        {{L"Véloce", L"Veloce", L"Race Edition"}, 7},
        {{L"Fjäll", L"Fjall"}, 10},
        {{L"QX"}, 11},
        {{L"Skylark"}, 12},
        {{L"Cadence", L"Tempo", L"Lapwing", L"Élan", L"Elan", L"Sprint"}, 13},
        {{L"Trail Scout"}, 4},
    };
    return families;
}

struct Numbers_t {
    Words_t numbers;
    int type;
};

// The longer numbers begin with the shorter ones, so they come first.
const std::vector<Numbers_t>& NumberedModels() {
    static const std::vector<Numbers_t> models = {
        {{L" 200", L" 205", L" 300", L" 4000", L" 4005"}, 2},
        {{L" 20", L" 30", L" 40"}, 8},
        {{L" 50", L" 60"}, 9},
    };
    return models;
}

}  // namespace

int ModelTypeOf(const std::wstring& displayName, const std::wstring& modelDescription) {
    const std::wstring names[] = {base::string::ToUpper(displayName),
                                  base::string::ToUpper(modelDescription)};
    const auto isNamed = [&](const std::wstring& word) {
        return std::ranges::any_of(names, [upper = base::string::ToUpper(word)](const auto& name) {
            return name.find(upper) != name.npos;
        });
    };
    const auto family = std::ranges::find_if(
        Families(), [&](const Family_t& f) { return std::ranges::any_of(f.words, isNamed); });
    if (family == Families().end()) {
        return 0;
    }
    if (family->type == cNumberedFamily) {
        for (const Numbers_t& model : NumberedModels()) {
            if (std::ranges::any_of(model.numbers, isNamed)) {
                return model.type;
            }
        }
    }
    return family->type;
}

}  // namespace dxh
