#pragma once
#include "engine/interface/controls/Slider.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// A slider over a few named stops. Until one was chosen, it has an empty ring to take hold of in place of its handle.
class StopTrack final : public Component, public UpHandler {
 public:
  struct Look {
    int at = -1;               // the stop that is chosen; -1: none
    std::optional<bool> mark;  // whether it is right, once the answer is shown
    int rightAt = -1;          // a stop that would have been right
    bool locked = false;
  };
  Action<int> Picked;
  static StopTrack& Make(Node& parent, const std::vector<std::string>& labels, const Look& look);

  int at() const { return look_.at; }
  float Share(int stop) const { return count_ < 2 ? 0.5f : static_cast<float>(stop) / static_cast<float>(count_ - 1); }
  void Set(int stop, bool tell);
  void OnPointerUp(PointerEvent& event) override;

 private:
  void Build(const std::vector<std::string>& labels);
  void AddLabel(const std::string& text, int stop, int labels);
  void Follow(float value);
  Look look_;
  int count_ = 2;
  Ref<Slider> slider_;
  Ref<Image> fill_, grip_, handle_;
  std::vector<Ref<Image>> dots_;
  std::vector<Ref<Label>> names_;
};

}  // namespace Quelt::Creator
