#pragma once
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// A field that opens a list to choose from, with a search: for choices that are too many for a drop-down. What belongs
// to this space stands first.
class CreatorPick {
 public:
  struct Option {
    std::string id, words;
    bool here = false;  // in this space
    std::string note;   // a second line
  };
  using Options = std::vector<Option>;
  using Picked = Action<const std::string&>;
  static QueltButton& Field(Node& parent, Options options, std::string current, Picked picked);
  static void Show(Box& anchor, Options options, std::string current, Picked picked);  // below it; one at a time
  // Few options, which may be long. Those that are `here` come first, the others below a heading.
  struct Plain {
    std::string_view otherKey, clearKey;
    Action<> cleared;  // none: there is no button for it
  };
  static void ShowPlain(Box& anchor, Options options, std::string current, Plain plain, Picked picked);
  static void Close();
  static bool IsOpen();
};

}  // namespace Quelt::Creator
