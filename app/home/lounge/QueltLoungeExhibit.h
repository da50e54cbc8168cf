#pragma once
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"
#include "engine/physics/WorldPointer.h"

// A thing on show: a small brass plate names it, and whoever points at it reads more on a card above.
class QueltLoungeExhibit final : public Component, public PointerTarget {
 public:
  static constexpr float CardWidth = 660, CardPadding = 34, TitleHeight = 64, TextWidth = CardWidth - 2 * CardPadding;
  std::string key = "lounge.exhibit.museum";  // its texts are key.title and key.body
  float cardHeight = 1.25f;                   // metres
  Vector3 plaqueOffset{0, 0.86f, 0.25f};
  float visible() const { return visible_; }

  void OnStart() override;
  void OnFrame() override;
  void OnPointer(Message message) override;
  bool Hears(Message message) const override { return message == Enter || message == Leave; }

 private:
  void BuildPlaque();
  void BuildCard();
  void Relabel();
  void Fit();
  Ref<Group> card_;
  Ref<Node> cardRoot_;
  Ref<Box> shadow_, edge_, back_, accent_;
  Ref<Label> title_, body_, plaqueTitle_;
  int hovering_ = 0;
  double shownAt_ = -10;
  float visible_ = 0;
};
