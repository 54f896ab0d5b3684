/*
 * Reads and writes single entries of the platform's standard defaults. Each getter fetches its
 * entry through Find and converts it, and each setter hands a value to Store, so failed writes are
 * reported in a single place. Callers are not told of them.
 */
#include "base/settings.h"

#include <optional>

#include "base/log.h"
#include "plat/defaults.h"

namespace base::settings {

namespace {

std::optional<plat::Value> Find(const std::string& key) {
    return plat::Defaults::Standard().Get(key);
}

// Passing no value removes the entry, which is how RemoveSetting works.
void Store(const std::string& key, std::optional<plat::Value> value) {
    if (const auto error = plat::Defaults::Standard().Set(key, std::move(value))) {
        // Straight to the console: the logger reads its levels from here.
        system::LogToConsole(system::LogLevel::Error,
                             "The setting " + key + " could not be stored in " +
                                 plat::Defaults::Standard().Path() + ": " + error.message());
    }
}

}  // namespace

std::string GetString(const std::string& key, const std::string& otherwise) {
    const auto value = Find(key);
    // Numbers and truth values are given as text too, so 5 reads as "5", but a list or another
    // kind gives the default.
    const bool isText =
        value && (value->As<std::string>() != nullptr || value->As<std::int64_t>() != nullptr ||
                  value->As<double>() != nullptr || value->As<bool>() != nullptr);
    return isText ? value->ToText() : otherwise;
}

int GetInt32(const std::string& key, int otherwise) {
    const auto value = Find(key);
    return value ? static_cast<int>(value->ToInteger()) : otherwise;
}

double GetDouble(const std::string& key, double otherwise) {
    const auto value = Find(key);
    return value ? value->ToDouble() : otherwise;
}

bool GetBool(const std::string& key, bool otherwise) {
    const auto value = Find(key);
    return value ? value->ToBool() : otherwise;
}

std::vector<std::string> GetStrings(const std::string& key) {
    const auto value = Find(key);
    // Points into the fetched value, which must therefore outlive the loop.
    const auto* list = value ? value->As<plat::Value::Array>() : nullptr;
    std::vector<std::string> texts;
    if (list != nullptr) {
        for (const plat::Value& text : *list) {
            // Entries that are not texts are converted, and empty ones are kept, so that positions
            // do not shift.
            texts.push_back(text.ToText());
        }
    }
    return texts;
}

void SetString(const std::string& key, const std::string& text) {
    Store(key, text);
}

void SetInt32(const std::string& key, int value) {
    Store(key, value);
}

void SetDouble(const std::string& key, double value) {
    Store(key, value);
}

void SetBool(const std::string& key, bool value) {
    Store(key, value);
}

void SetStrings(const std::string& key, const std::vector<std::string>& texts) {
    // Each text becomes a value of its own, in the same order.
    Store(key, plat::Value::Array(texts.begin(), texts.end()));
}

void RemoveSetting(const std::string& key) {
    Store(key, std::nullopt);
}

}  // namespace base::settings
