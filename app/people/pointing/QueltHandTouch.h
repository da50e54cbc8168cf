#pragma once
#include "app/people/pointing/QueltFocusHighlight.h"
#include "base/Event.h"

// Lets who wears a headset reach for a thing: near it their hand feels that something is there, and its grip uses it.
//
//   node.Add<QueltHandTouch>([&](QueltHandTouch& touch) {
//     touch.area = {this, [this](Bounds& area) { area = Seen(); }};
//     touch.available = {this, &Card::MayTouch};            // void MayTouch(bool& may)
//     touch.Gripped.Listen(this, &Card::OnGripped);         // void OnGripped(bool leftHand)
//   });
class QueltHandTouch final : public Component {
 public:
  Action<Bounds&> area;
  Action<bool&> available;
  Event<bool> Gripped;  // the left hand?

  void OnFrame() override;
  void OnDisable() override { Light(false); }

 private:
  void Light(bool on);
  Ref<QueltFocusHighlight> light_;
  double nextLook_ = 0;
  bool may_ = false, near_ = false;
};
