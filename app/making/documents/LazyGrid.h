#pragma once
#include <functional>

#include "engine/interface/controls/ScrollView.h"

namespace Quelt::Creator {

// Cards of one size in a list that scrolls, as many beside one another as fit; they share its width. Each is built when
// it comes into view, and only a few in a frame, so that thousands cost no more than what is seen.
class LazyGrid final : public Component, public SizeHandler {
 public:
  using Make = std::function<Box&(Node& place, size_t item)>;  // answers the card, which fills its place
  static LazyGrid& Build(Node& parent, std::string name, ScrollView& view, Vector2 cell, float spacing, size_t count,
                         Make make);
  bool Complete() const { return complete_; }  // all that is in view stands there
  Node* CardOf(size_t item) const { return item < cards_.size() && cards_[item] ? &cards_[item]->node() : nullptr; }

  void OnEnable() override { Fit(); }
  void OnResized() override { Fit(); }
  void OnLateFrame() override;

 private:
  void Fit();
  void Put(size_t item);
  size_t Rows() const { return (cards_.size() + columns_ - 1) / columns_; }

  Ref<ScrollView> view_;
  Vector2 cell_;
  float spacing_ = 0, step_ = 0;  // from one column to the next
  Make make_;
  std::vector<Ref<Box>> cards_;
  size_t columns_ = 1, first_ = 0, last_ = 0;  // the items that are on stage
  bool complete_ = false;
};

}  // namespace Quelt::Creator
