#pragma once
#include "engine/interface/graphics/Label.h"

// Words that stand in a space. The size of their letters is in tenths of a metre.
class ElementText final : public Component {
 public:
  Ref<Label> label;
  bool isSign = true;                       // one reads it: whatever floats keeps off it
  static ElementText& Build(Node& parent);  // asleep with it

  void SetText(std::string_view text);
  void SetColor(const Color& color) { label->SetColor(color); }
  void SetSize(float size);
  float LetterSize() const;
  void SetVisible(bool visible);
  bool Visible() const;
  Vector2 Size() const;  // of the words as they stand there, in metres; nothing without any
};
