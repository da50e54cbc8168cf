/*
 * Picks the prompt for a thing from what features have registered and from the words in its name.
 * Of goes from the strongest hint to the weakest: deeds that come before names, known words in the
 * name, deeds that come after names, and at last the name itself or a general phrase. Each result
 * is looked up through QueltLoc.
 */
#include "app/space/nodes/UseWords.h"

#include <algorithm>
#include <map>
#include <vector>

#include "app/interface/kit/QueltLoc.h"
#include "base/PerRun.h"
#include "base/Text.h"

using Quelt::UI::QueltLoc;

namespace {

struct Deed {
  std::string words;
  UseWords::Order order;
};
PerRun<std::map<std::string, Deed, std::less<>>> deeds;  // by the kind

// In any language, since people name things in their own.
struct NamedThing {
  std::string_view words;
  std::vector<std::string_view> names;
};
const std::vector<NamedThing>& Things() {
  static const std::vector<NamedThing> things{
      {"use.bell", {"bell", "cloche", "clochette", "sonnette"}},
      {"use.gate", {"gate", "portail", "portillon"}},
      {"use.door", {"door", "porte"}},
      {"use.chest", {"chest", "coffre"}},
      {"use.dice", {"die", "dice", "dé", "dés"}},
      {"use.mirror", {"mirror", "miroir"}},
      {"use.globe", {"globe"}},
      {"use.lever", {"lever", "levier"}},
      {"use.switch", {"switch", "interrupteur"}},
      {"use.button", {"button", "bouton"}},
  };
  return things;
}

// "Front Door 2" gives "front", "door" and an empty word, since the space after "Door" opens a
// word that no letter fills. The empty one matches nothing in Things.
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

void UseWords::Add(std::string_view kind, std::string_view words, Order order) {
  // A kind that is registered again gets the new words and order in place of the old.
  deeds->insert_or_assign(std::string(kind), Deed{std::string(words), order});
}

std::string UseWords::Of(std::string_view name, std::span<const std::string_view> kinds) {
  constexpr size_t Longest = 32;  // a prompt is read in passing
  // The kinds are tried in the caller's order, and the first one registered with the wanted order
  // wins.
  const auto deed = [&](Order order) -> const Deed* {
    for (const std::string_view kind : kinds) {
      if (const auto known = deeds->find(kind); known != deeds->end() && known->second.order == order)
        return &known->second;
    }
    return nullptr;
  };
  if (const Deed* begins = deed(BeforeNames)) return QueltLoc::Get(begins->words);
  const std::vector<std::string> words = WordsOf(name);
  for (const NamedThing& thing : Things()) {
    // Whole words are compared, so "doorbell" is neither a door nor a bell. If several match, the
    // order in Things decides: "Door with bell" is a bell.
    if (std::ranges::find_first_of(thing.names, words) != thing.names.end()) return QueltLoc::Get(thing.words);
  }
  if (const Deed* moves = deed(AfterNames)) return QueltLoc::Get(moves->words);
  if (name.empty() || Text::Length(name) > Longest) return QueltLoc::Get("use.thing");
  return QueltLoc::Get("use.named", {std::string(name)});
}
