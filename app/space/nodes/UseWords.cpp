#include "app/space/nodes/UseWords.h"

#include <algorithm>
#include <vector>

#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

using Quelt::UI::QueltLoc;

namespace {

struct Use {
  std::string_view words;
  std::vector<std::string_view> kinds, names;  // names: in any language, since people name things in their own
};

// The first that fits. What opens a window or begins something is said before what moves.
const std::vector<Use>& Uses() {
  static const std::vector<Use> uses{
      {"use.film", {"present_cutscene"}, {}},
      {"use.quiz", {"quiz_start"}, {}},
      {"use.talk", {"dialogues_start"}, {}},
      {"use.read", {"docs_open", "info_open", "present_card"}, {}},
      {"use.look", {"inspect_open", "screens_grow"}, {}},
      {"use.role", {"players_open_picker"}, {}},
      {"use.results", {"score_results", "score_end"}, {}},
      {"use.bell", {}, {"bell", "cloche", "clochette", "sonnette"}},
      {"use.gate", {}, {"gate", "portail", "portillon"}},
      {"use.door", {"zones_open_gate"}, {"door", "porte"}},
      {"use.chest", {}, {"chest", "coffre"}},
      {"use.dice", {"dice"}, {"die", "dice", "dé", "dés"}},
      {"use.mirror", {"mirror"}, {"mirror", "miroir"}},
      {"use.globe", {}, {"globe"}},
      {"use.lever", {}, {"lever", "levier"}},
      {"use.switch", {}, {"switch", "interrupteur"}},
      {"use.button", {}, {"button", "bouton"}},
      {"use.go", {"players_teleport", "present_teleport_fade"}, {}},
      {"use.press", {"mytext"}, {}},  // its words stand on it
  };
  return uses;
}

std::vector<std::string> WordsOf(std::string_view name) {
  std::vector<std::string> words(1);
  for (const char32_t character : Text::Characters(name)) {
    if (Text::IsLetter(character))
      Text::Add(words.back(), Text::Lower(character));
    else if (!words.back().empty())
      words.emplace_back();
  }
  return words;
}

}  // namespace

std::string UseWords::Of(std::string_view name, std::span<const std::string_view> kinds) {
  constexpr size_t Longest = 32;  // a prompt is read in passing
  const std::vector<std::string> words = WordsOf(name);
  for (const Use& use : Uses()) {
    if (std::ranges::find_first_of(use.kinds, kinds) != use.kinds.end() ||
        std::ranges::find_first_of(use.names, words) != use.names.end())
      return QueltLoc::Get(use.words);
  }
  if (name.empty() || Text::Length(name) > Longest) return QueltLoc::Get("use.thing");
  return QueltLoc::Get("use.named", {std::string(name)});
}
