#pragma once
#include "app/interface/notices/ClearOfCards.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Group.h"

class Camera;

// Keeps a small label in the world readable: turned to whoever looks, no larger from near, gone from very near and
// behind the bars of the screen, and lifted where it would hide behind a nearer one.
class QueltTagFacing final : public Component {
 public:
  static constexpr float GoneWithin = 0.9f, FadeFrom = 1.8f, FullSizeFrom = 4;  // metres
  static constexpr int MostLifts = 3;
  float goneWithin = GoneWithin, fadeFrom = FadeFrom;
  // A step is how far one lift raises it, in the label's units; 0: it is never lifted.
  static QueltTagFacing* On(Node* tag, float step);

  bool HiddenForMe() const { return hiddenForMe_; }
  void SetHiddenForMe(bool hidden) { hiddenForMe_ = hidden; }

  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Driver;
  bool Face(const Node& eye);                         // whether it is seen
  std::optional<Rect> Band(const Camera& eye) const;  // that it takes on the screen without its lift
  void Lift(float delta);
  void GiveWayToBars(const Camera& eye, float delta);

  Ref<Canvas> canvas_;
  Ref<Box> root_;
  Ref<Group> fade_;
  Vector3 fullSize_ = One;
  float height_ = 1, step_ = 0, shift_ = 0, wanted_ = 0, distance_ = 0;
  float clear_ = 1;  // 0: gone behind a bar
  Quelt::UI::ClearOfCards::Cover cover_;
  bool hiddenForMe_ = false;
  Rect screen_;
};
