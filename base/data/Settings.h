#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// Small values by key that the program remembers on this device from run to run. They are one file, written on Save and
// when the program is left, hidden or ended. Secrets belong into base/Credentials.h.
namespace Settings {

// The fallback where there is none, or one of another sort.
std::string Text(std::string_view key, std::string_view fallback = {});
int32_t Int(std::string_view key, int32_t fallback = 0);
float Float(std::string_view key, float fallback = 0);
bool Has(std::string_view key);

void SetText(std::string_view key, std::string_view value);
void SetInt(std::string_view key, int32_t value);
void SetFloat(std::string_view key, float value);
void Remove(std::string_view key);
void RemoveAll();
bool Save();  // does nothing when nothing changed

}  // namespace Settings
