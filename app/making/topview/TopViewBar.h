#pragma once
#include "app/interface/panels/CreatorUI.h"

class QueltTopView;

// The controls of the map, between the panels at the sides of the screen. Where there is little room, what keys and
// fingers can do as well goes first.
class TopViewBar final : public Component {
 public:
  static constexpr int Order = 100;
  static TopViewBar& Build(QueltTopView& top);
  void ShowCut();
  void OnFrame() override;

 private:
  void Fill(QueltTopView& top);
  void FillCut(QueltTopView& top);
  void Fit();
  Ref<QueltTopView> top_;
  Ref<Box> card_;
  Ref<Slider> cut_;
  Ref<Label> words_;
  Ref<Quelt::UI::QueltButton> grid_;
  float space_ = 0;
};
