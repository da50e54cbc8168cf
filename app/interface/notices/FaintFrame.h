#pragma once
#include "app/interface/kit/QueltPaper.h"
#include "base/AnyOf.h"
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/Image.h"

namespace Quelt::UI {

// What frames the view of a room, its bars, steps back for who plays. In a light room it is pale with dark signs, while
// one edits or in a dark one it is slate; under a finger or the pointer, a plate is clearer. Hardly anything of the
// room shows between the letters of its words. While something in the middle has one's eye, or once nobody has touched
// anything for a while, its signs turn faint, too. It can be used all the same, and comes back under a finger or the
// pointer; after a mere rest, any key, touch or movement of the mouse brings it back.
class FaintFrame final : public Component {
 public:
  static void Add(Image& plate);
  static void Wake();                          // there is news on it
  static inline PerRun<AnyOf<>> HasEye;        // a card, say, on which people work; `ScreenBusy` counts anyway
  static inline PerRun<AnyOf<>> IsPointedOut;  // a tour speaks of it: it stays
  static inline PerRun<AnyOf<>> FacesTalker;   // the view is on who talks with the person here: see AwayInTalk
  // Makes a ground as light or dark as that of the bars is now. Once it has turned, what lies on it is painted anew.
  static bool Follow(QueltPaper& ground);  // whether it has turned
  static inline PerRun<Event<Node&>> Turned;
  static float Gone();                    // how far it has gone for them, up to 1
  static bool WakeUnder(const Box& box);  // if the pointer or a finger is there

  void OnStart() override;
  void OnFrame() override;

 private:
  void StepBack();
  void Paint();
  Color Resting() const;
  Ref<QueltPaper> ground_;  // none: it lies on a light card, and is always light
  double solidUntil_ = 0;
  float faint_ = 0;  // 0 to 1
  Ref<Image> veil_;  // in the colour of the plate, over all that lies on it
};

}  // namespace Quelt::UI
