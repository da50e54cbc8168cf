#pragma once
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Writes one piece of advice after another under the loading bar, in an order of chance.
class QueltLoadingTips final : public Component {
 public:
  static constexpr std::string_view KeyPrefix = "loading.tip.";  // and a number, from 1

  Ref<Label> label;  // that of its own node, if none is set
  float seconds = 6;
  std::string formatKey = "loading.tip";
  std::vector<std::string> overrideTips;  // shown as they are, in place of the texts

  void OnEnable() override;
  void OnDisable() override;

 private:
  Routine Cycle();
  void Redraw();
  Group* Around() const;  // fades with the words
  std::vector<std::string> order_;
  size_t next_ = 0;
  bool fromKeys_ = false;
  std::string showing_;
};

// Some features still write English words into a label: puts those of the language in their place.
class QueltLoadingWords final : public Component {
 public:
  static std::string Translate(std::string_view text);
  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;

 private:
  void Forget() {
    said_.clear();
    Wake();
  }
  Ref<Label> label_;
  std::string said_;
};

}  // namespace Quelt::UI
