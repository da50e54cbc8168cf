#pragma once
#include <set>

#include "app/blocks/pages/PageManager.h"
#include "app/interface/widgets/QueltContextMenu.h"
#include "base/Task.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"

// The list of the scene's pages at the right, in foldable groups: opens them, makes new ones, runs and stops them. Only
// the rows in sight are built; those of pages that run stay at the foot.
class PagesBar final : public Component {
 public:
  static inline Only<PagesBar> Instance;
  static PagesBar& Build(Node& editor);
  static void Toggle();
  static void Rename(PageData& page);
  void Arrange();  // in a window of another size

  void OnEnable() override;
  void OnDisable() override;

 private:
  using Pages = std::vector<Own<PageData>>;
  struct Row {
    Own<PageData> page;  // none: the head of a group
    std::string group;
    size_t count = 0;
    bool runs = false;
  };
  void Fill();
  void List(const Pages& found);
  void Place();
  void HearScroll(Vector2) { Place(); }
  Node& AddPage(Node& list, PageData& page, bool indented);
  Node& AddGroup(Node& list, const Row& row);
  void Fold(const std::string& group);
  void RunGroup(const std::string& group, bool run);
  Routine RunAll(Pages pages, bool run);
  std::vector<Quelt::UI::QueltContextMenu::Item> Menu(const std::string& id);
  Task<> Delete(Own<PageData> page);
  void NewPage();
  void ShowOpen();  // where it stands in the list
  void HearPage(PageData&) { Fill(); }
  void HearText(const std::string&);

  Ref<ScrollView> scroll_;
  Ref<Node> all_, running_, runningTitle_;
  Ref<Box> above_, below_;  // as high as the rows that aren't built
  Ref<TextField> search_;
  std::vector<Row> rows_;
  std::map<size_t, Ref<Node>> built_;
  std::set<std::string> folded_, seen_;  // groups; each begins folded
  bool grouped_ = false;
};
