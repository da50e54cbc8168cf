#pragma once
#include "app/activity/characters/studio/CharacterStudio.h"

namespace Quelt::Creator {

// How a character stands, walks, runs and talks, and which gestures it knows.
class MotionsPage final : public CharacterPage {
 public:
  explicit MotionsPage(CharacterStudio& studio);
  void Show() override { Rebuild(); }
  void Rebuild() override { CreatorUI::Refill(*page_, {this, &MotionsPage::Build}); }

  static std::string NameOf(const std::string& motion);  // or that it is being read, or gone

 private:
  struct Slot {
    const char *id, *category;
    std::string CharacterAnimations::* motion;
    CharacterMotion::Slot shows;
  };
  static const std::array<Slot, 4> Slots;
  const CharacterAnimations& motions() const { return studio_->character().animations; }
  void Build();
  void BuildSlot(const Slot& slot);
  void BuildGestures();
  void AddGesture(const std::string& motion);
  void AddPicture(Node& area, const std::string& motion, bool closer = false);
  static void AddSource(Node& parent, const std::string& motion);

  Ref<CharacterStudio> studio_;
  Ref<Box> page_, base_, gestures_;
};

}  // namespace Quelt::Creator
