#pragma once
#include "app/activity/clues/KitSettings.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// Where makers say what learners investigate with: tools, notebooks, categories, and clues that only scripts give. What
// they change goes to everybody half a second later.
class KitSettingsPanel final : public Component {
 public:
  static void Register();
  static bool IsOpen() { return instance_ && instance_->modal_ && instance_->modal_->IsShown(); }
  static void Toggle();
  static void Close();
  void OnFrame() override;
  void OnLateFrame() override;

 private:
  static constexpr double SaveAfter = 0.5;  // seconds
  void Show();
  void Flush();
  void Changed(bool redraw = true);
  void Follow();
  void Redraw();
  void Fill();

  void BuildTools(Node& page);
  void BuildOptions(Node& page);
  void BuildCategories(Node& page);
  void BuildCategory(Node& page, const ClueCategory& category);
  void BuildClues(Node& page);
  void BuildClue(Node& page, const ClueDef& clue);
  void AddCategory();
  void AddClue();
  template <class F>
  void EditCategory(F change);
  void Choice(Node& grid, const std::string& key, std::initializer_list<std::string> options, bool second,
              std::function<void(KitSettings&, bool)> set);

  static inline Only<KitSettingsPanel> instance_;
  Own<CreatorModal> modal_;
  Draft<KitSettings> draft_;
  double saveAt_ = -1;
  bool redraw_ = false;
  std::string category_, clue_, showNext_;  // those that are open, and what shall be in sight
};

}  // namespace Quelt::Creator
