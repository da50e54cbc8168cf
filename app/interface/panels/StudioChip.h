#pragma once
#include "app/interface/panels/Studio.h"

namespace Quelt::Creator {

// A small sign in the bar of a studio: whether all is saved, and what is still to do.
class StudioChip final : public Component {
 public:
  Ref<Image> icon;
  Ref<Label> words;
  static StudioChip& Build(Node& parent, std::string name, Action<> press);
  // One that only tells something has no plate: it would look like a button.
  void LetPress(bool can);
  void Say(std::string_view picture, std::string_view key, ColorRole role, const QueltLoc::Arguments& arguments = {});
  void Say(Studio::SavedMark mark);  // "Not saved" can be pressed
};

}  // namespace Quelt::Creator
