#pragma once
#include "app/people/pointing/ClickableThing.h"
#include "app/people/pointing/QueltWorldClicks.h"
#include "app/space/pictures/ViewImageOnClickManager.h"
#include "base/Only.h"
#include "engine/interface/graphics/SpriteRenderer.h"
#include "engine/physics/WorldPointer.h"

// A picture of a room that opens large when it is clicked from near enough. One that is still loading opens when it is
// there, if that doesn't take too long.
class ViewImageOnClick final : public Component, public PointerTarget, public WorldClickable, public ClickedFromNearby {
 public:
  static constexpr double WatchSeconds = 0.5, GrowWaitSeconds = 60;
  static inline Only<ViewImageOnClick> LastGrown;  // none once another picture was shown in another way

  Ref<SpriteRenderer> spriteRenderer;  // of its own node or below, if none is set
  float maxClickDistance = 2.5f;       // metres; 0: from anywhere, below 0: never

  void Grow();
  void GrowFromPrompt();
  void ForgetGrow() { growUntil_ = -1; }
  bool CanGrow() const { return maxClickDistance >= 0; }
  void SetReach(float metres) { maxClickDistance = metres; }
  static bool CanPressNow();
  bool ClickWouldOpen() override;
  bool OpensFromNearer() override;
  SpriteRenderer* Drawn();  // none while it has no picture
  std::string CaptionOf() const;

  void OnStart() override;
  void OnFrame() override;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override { return message == Press && CanGrow(); }

 private:
  void Watch();
  void PassClicksOn();
  void KeepPrompt();
  void Area(Bounds& area);
  bool Within() const;  // near enough to open it
  double nextWatch_ = 0, growUntil_ = -1;
  int watchedTree_ = -1;
};

// Passes clicks on a part of a picture on to the picture.
class ViewImageClickRelay final : public Component, public PointerTarget {
 public:
  Ref<ViewImageOnClick> owner;
  void OnPointer(Message message) override {
    if (owner) owner->OnPointer(message);
  }
  bool Hears(Message message) const override { return owner && owner->Hears(message); }
};
