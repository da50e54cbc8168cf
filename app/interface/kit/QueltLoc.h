#pragma once
#include <array>
#include <string>
#include <string_view>
#include <vector>

#include "base/Event.h"
#include "base/Numbers.h"

namespace Quelt::UI {

// Every text that the system shows, by key and language. The tables stand in assets/text, a folder for each
// language and in it a file for each feature.
class QueltLoc {
 public:
  using Arguments = std::vector<Numbers::Filling>;
  struct LanguageOption {
    std::string_view code, nativeName;
  };
  static constexpr std::string_view FallbackLanguage = "en", PrefKey = "QUELT.Language";
  static constexpr std::array<LanguageOption, 2> Available{{{"en", "English"}, {"fr", "Français"}}};

  static const std::string& Language();
  static void SetLanguage(std::string_view code);  // kept for the next start

  // A missing key shows itself, and says so once in the log.
  static std::string Get(std::string_view key);
  static std::string Get(std::string_view key, const Arguments& arguments);
  static std::string GetIn(std::string_view code, std::string_view key, const Arguments& arguments = {});
  static std::string Plural(std::string_view key, int count, const Arguments& arguments);
  static std::string PluralKey(std::string_view key, int count);
  static bool Exists(std::string_view key);  // in this language or in English
  static bool Has(std::string_view key);     // in this language
  static bool IsAnyTranslationOf(std::string_view key, std::string_view text);

  static void Reload();
  static Event<>& Changed();  // the language, or the tables
};

// Names that the system gives to new things, shown in today's language whatever language they were saved in.
class QueltDefaultNames {
 public:
  static constexpr std::array<std::string_view, 11> Keys{
      "objects.type.spawnpoint", "objects.default.cube", "objects.default.sphere", "objects.default.capsule",
      "objects.default.light",   "objects.default.text", "worlds.name.studio",     "worlds.name.laboratory",
      "worlds.name.escape",      "worlds.name.museum",   "worlds.name.practical"};
  static std::string Show(std::string_view saved);
};

}  // namespace Quelt::UI
