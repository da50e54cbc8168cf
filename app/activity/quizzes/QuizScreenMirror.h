#pragma once
#include "app/people/pointing/Readable.h"
#include "base/Only.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// Shows the quiz card on the flat face of the thing with which the quiz was opened, as if it ran there. In a headset,
// where the card floats on a screen, that screen hangs there instead. Only the person here sees it.
class QuizScreenMirror final : public Component, public Readable {
 public:
  static constexpr float UsedWithin = 15, Near = 4, PixelsPerMetre = 1000;  // seconds, metres

  struct Face {
    Vector3 centre, normal, up;
    float width = 0, height = 0;  // metres
  };
  static std::optional<Face> FindFace(const Node& thing);  // the largest one that is flat
  static std::optional<Face> FaceOf(const Node& node, const Bounds& bounds);

  static void Begin(Box& card);
  static void End();

  std::optional<Words> ToRead() const override;
  void OnLateFrame() override;

 private:
  void Attach(Box& card, const Face& face);
  void Copy();
  static bool Follow(const Node& from, Node& to, bool top);  // false: they differ in more than values
  static void DockHeadset(const Face& face, Box& card);
  static void Undock();

  static inline Only<QuizScreenMirror> instance_;
  static inline PerRun<Ref<Node>> dock_;  // on which the headset's screen hangs
  Ref<Box> card_, fit_, copy_;
  Vector2 face_;  // in units
};

}  // namespace Quelt::Creator
