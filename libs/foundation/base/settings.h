#pragma once

#include <string>
#include <vector>

// Small settings of the libraries, kept as entries of their own beside the registry
// (WIN/registry.h). Keys and texts are UTF-8. May be used from any thread; nothing is cached.
//
// A missing entry gives the default. One of another kind is converted and never gives the default:
// a text that is no number reads as 0.
namespace base::settings {

std::string GetString(const std::string& key, const std::string& otherwise);
int GetInt32(const std::string& key, int otherwise);
double GetDouble(const std::string& key, double otherwise);
bool GetBool(const std::string& key, bool otherwise);
std::vector<std::string> GetStrings(const std::string& key);  // empty for what is no list

void SetString(const std::string& key, const std::string& text);
void SetInt32(const std::string& key, int value);
void SetDouble(const std::string& key, double value);
void SetBool(const std::string& key, bool value);
void SetStrings(const std::string& key, const std::vector<std::string>& texts);

void RemoveSetting(const std::string& key);

}  // namespace base::settings
