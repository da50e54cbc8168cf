#pragma once
#include "app/activity/clues/KitSettings.h"
#include "app/activity/players/SetupWindow.h"

namespace Quelt::Creator {

// Where makers say what learners investigate with: tools, notebooks, categories, and clues that only scripts give.
class KitSettingsPanel final : public SetupWindow<KitSettingsPanel, KitSettings> {
 public:
  static constexpr const char* Tool = "kit";
  static void Register();
  static void Open();
  KitSettings Now() const { return KitSettings::Now() ? *KitSettings::Now() : KitSettings(); }
  void Save() { KitSettings::Save(draft_); }
  void Fill();
  void OnLateFrame() override;

 private:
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

  bool newCategory_ = false;                // it is named at once
  std::string category_, clue_, showNext_;  // those that are open, and what shall be in sight
};

}  // namespace Quelt::Creator
