#pragma once
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Sizes that follow a content where the layout alone can't. Each rests until its input changes.

class QueltAspectBox final : public Component, public SizeHandler {
 public:
  float ratio = 0.5625f;  // height by width
  float atLeast = 120;
  void OnResized() override { Wake(); }
  void OnLateFrame() override;

 private:
  float applied_ = -1;
};

class QueltBubbleWidth final : public Component {
 public:
  Ref<Label> label;  // its own, if none is set
  float atMost = 940;
  void OnLateFrame() override;
};

class QueltChipFit final : public Component {
 public:
  Ref<Label> label;
  Ref<Box> plate;
  float mark = 0, padding = 0, least = 0;
  void OnLateFrame() override;
};

// Keeps a button as wide as its words.
class QueltFitLabel final : public Component {
 public:
  Ref<Label> label;  // that of the button, if none is set
  float atLeast = 150, atMost = 420, room = 52;
  void OnEnable() override;
  void OnLateFrame() override;
};

// Makes a card smaller where its screen has no room for it.
class QueltFitOnScreen final : public Component {
 public:
  float margin = 16;  // kept free on every side, in the canvas's units
  static QueltFitOnScreen* On(Box* card, float margin = 16);
  void OnLateFrame() override;

 private:
  Ref<Box> area_;
};

class QueltClampWidth final : public Component {
 public:
  float min = 0, max = 260;
  void OnLateFrame() override;
};

class QueltEvenLines {
 public:
  // Breaks a centred text into lines of like length: no single word is left for the last one.
  static void Fit(Label& label, float width);
};

class QueltCoverFit {
 public:
  // Makes a picture cover its frame, which clips the rest. Answers the frame's size, or nothing done.
  static Vector2 Fit(Image* picture);
};

class QueltCoverPlaceholder final : public Component {
 public:
  Ref<Image> cover;
  Ref<Node> mark;  // shown while there is no picture
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  void Show();
};

}  // namespace Quelt::UI
