#pragma once
#include <functional>

#include "app/activity/screens/ScreenBlock.h"
#include "base/NamedList.h"
#include "base/PerRun.h"

namespace Quelt::Creator {

// Live values in the lines of screens: how many people are in a zone, what a switch shows. Features add their own
// kinds. A line keeps tokens, "players" or "zone.count:17", which are read anew each time it is drawn.
class ScreenValues {
 public:
  struct Module {
    std::string name;  // of the kind, as tokens begin
    std::string groupKey;
    // Reads the value of a target, by its id; none shows as "-". `room`: the value for everybody, where each person has
    // their own as well.
    std::function<std::optional<std::string>(const std::string& target, bool room)> read;
    std::function<std::string(const std::string& target)> say;    // what makers choose
    std::function<std::vector<std::string>()> targets = nullptr;  // none: there is only one such value
  };
  static inline PerRun<NamedList<Module>> Modules;
  static void Register(Module module);  // one of the same name goes

  static std::string Token(std::string_view kind, std::string_view target);
  static std::string Read(std::string_view token, bool room);
  static std::string Say(std::string_view token);
  struct Offered {
    std::string groupKey, token, words;
  };
  static std::vector<Offered> Offer();
  // The values of a line; whether any is another one than before.
  static bool Read(const std::vector<std::string>& tokens, bool room, std::vector<std::string>& values);
  // Puts them into its text. Markup in them reads as plain text.
  static std::string Fill(std::string text, const std::vector<std::string>& values);
  static std::string Plain(std::string_view text);  // for labels that read markup
  static std::string Words(const std::optional<std::string>& raw);

  static void Boot();
};

}  // namespace Quelt::Creator
