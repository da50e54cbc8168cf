#pragma once
#include "app/interface/panels/FaceDisc.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// What somebody says, on the screen: white like the bubbles in the room, with a picture of who speaks.
//
//   SaidLine& line = SaidLine::On(card.body(), 22);
//   line.SetWho("Ada");
//   line.words().SetText("Who switches on the sky?");
class SaidLine final : public Component {
 public:
  static constexpr Color Paper{0.984f, 0.961f, 0.922f, 1}, Ink{0.024f, 0.133f, 0.165f, 1},
      NameInk{0.03f, 0.42f, 0.52f, 1};

  // One hears one voice at a time: somebody asks, or people see how it ended. What was said before needs no subtitle.
  static inline PerRun<AnyOf<>> AreOver;

  // Turns a plate with a column into such a line. `letters`: the size of the words.
  static SaidLine& On(Node& plate, float letters);
  Label& who() const { return *who_; }
  Label& words() const { return *words_; }
  // With their face, if they have one here. Somebody who plays has none, though a character may have the same name.
  void SetWho(const std::string& name, bool plays = false);
  void Hug();                // no wider than its words: it hides less of the room
  void FitIn(float widest);  // the same, with a width that its owner knows. Again after new words

 private:
  Ref<Label> who_, words_;
  Ref<FaceDisc> face_;
};

}  // namespace Quelt::Creator
