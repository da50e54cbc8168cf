#pragma once
#include "app/activity/animations/AnimationSystem.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator shows a thing how to move: put it somewhere, add a step, put it elsewhere, add the next.
class AnimationsTab final : public FeatureTab<Keyframes> {
 public:
  AnimationsTab() : FeatureTab(Keyframes::Kind, "animations.tab") {}
  std::string Said(const RuntimeMadeObject& object) const override;
  static void Register();  // the page, and the ways to it

 protected:
  void Show(Node& page, Keyframes& keyframes) override;

 private:
  AnimationSystem* System() const { return feature() ? feature()->node().Get<AnimationSystem>() : nullptr; }
  const CustomAnimation* Open() const { return System() ? System()->GetAnimationByName(open_) : nullptr; }
  void ShowList(Node& page);
  void AddFiles(Node& page);
  void ShowAnimation(Node& page, const CustomAnimation& animation);
  void AddStep(Node& page, const CustomAnimation& animation, size_t index);
  void AddPlaying(Node& page, const CustomAnimation& animation);
  void AddAnimation();
  void TakeStep();
  template <class F>
  void Change(F change);  // the open one
  void OpenOne(std::string name);
  Ref<Keyframes> of_;
  std::string open_;  // by name; empty: all are listed
  bool showsOne_ = false;
};

}  // namespace Quelt::Creator
