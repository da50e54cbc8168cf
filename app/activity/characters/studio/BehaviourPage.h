#pragma once
#include "app/activity/characters/studio/CharacterStudio.h"

namespace Quelt::Creator {

// What a character does when one talks to it, how it gets about, and what it does by itself.
class BehaviourPage final : public CharacterPage {
 public:
  explicit BehaviourPage(CharacterStudio& studio);
  void Show() override;
  void Rebuild() override { CreatorUI::Refill(*page_, {this, &BehaviourPage::Build}); }

 private:
  const CharacterBehaviour& behaviour() const { return studio_->character().behaviour; }
  using Change = std::function<void(CharacterBehaviour&)>;
  void Do(const Change& change);
  Toggle& Turn(Node& card, const std::string& key, bool on, std::function<void(CharacterBehaviour&, bool)> set);
  static Box& Below(Node& card, Toggle& turn, std::string name);  // for what matters only while that is on
  struct Range {
    float least, most, step;
  };
  void Slide(Node& card, const std::string& key, Range range, float value, CreatorUI::Say say,
             std::function<void(CharacterBehaviour&, float)> set);

  void Build();
  void BuildTalking(Node& card);
  void BuildMoving(Node& card);
  void BuildIdle(Node& card);
  void BuildBarks();

  Ref<CharacterStudio> studio_;
  Ref<Box> page_, barks_;
};

}  // namespace Quelt::Creator
