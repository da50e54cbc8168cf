#pragma once
#include "app/blocks/pages/PageManager.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "base/Task.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

// The list of the scene's pages at the right: opens them, makes new ones, and shows which run.
class PagesBar final : public Component {
 public:
  static inline Only<PagesBar> Instance;
  static PagesBar& Build(Node& editor);
  static void Toggle();
  static void Rename(PageData& page);

  void OnEnable() override;
  void OnDisable() override;

 private:
  void Fill();
  void AddRow(Node& list, PageData& page);
  std::vector<Quelt::UI::QueltContextMenu::Item> Menu(const std::string& id);
  Task<> Delete(Own<PageData> page);
  void NewPage();
  void HearPage(PageData&) { Fill(); }
  void HearText(const std::string&) { Fill(); }
  Ref<Node> all_, running_, runningTitle_;
  Ref<TextField> search_;
};
