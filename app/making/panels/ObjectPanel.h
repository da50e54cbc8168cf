#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/SideScroll.h"
#include "app/making/panels/InspectorTab.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/RightPanels.h"
#include "base/AnyOf.h"
#include "base/Only.h"

namespace Quelt::Creator {

struct ObjectRole;

// Shows the chosen thing: its name, which can be changed there, its tabs, the chips of its roles, and the open page.
class ObjectPanel final : public Component {
 public:
  static constexpr float Width = UI::RightPanels::Width, HeadHeight = 58;
  static constexpr double Every = 0.25;  // seconds
  static float Growth() { return UI::QueltSharedHud::PanelGrowth(Width); }
  static float TakenOnPhones() { return Width * Growth() + UI::QueltSharedHud::Corner(0).x; }  // of the right
  static inline Only<ObjectPanel> Instance;
  static inline PerRun<AnyOf<>> Waits;  // a thing is on its way: its panel would open over the place to which it goes
  static ObjectPanel& Make();
  static bool IsOpen() { return Instance && Instance->canvas_->enabled(); }

  void TakeTabs(const std::vector<Own<InspectorTab>>& tabs);
  void DropPage(std::string_view id);
  void Open(std::string_view id);
  void OpenSoon(std::string_view id);
  void Rebuild(std::string_view id);
  std::string Shown() const { return open_ ? std::string(open_->tab->Id()) : ""; }
  bool ShowsAll(const InspectorTab& tab);
  void KeepPage(const InspectorTab& tab);
  void OnLateFrame() override;

 private:
  struct Page {
    Own<InspectorTab> tab;
    Ref<QueltButton> button;
    Ref<Box> content;
    Ref<Node> heading;  // what it shows in place of the title
    const ObjectRole* role = nullptr;
    std::string said;
    bool applies = false, built = false;
    bool stale = false;  // to be built anew, once nobody uses it
  };
  void Build();
  void BuildHead(Node& card);
  float TabHeight() const;
  void AddPage(const Own<InspectorTab>& tab);
  Page* Find(std::string_view id);
  Page* WhatItDoes() const;
  template <class F>
  void DropPages(F unwanted);
  void Show(RuntimeMadeObject* object);
  void Look(bool chosen);  // which pages apply, and which is open
  std::string Said(const InspectorTab& tab) const;
  void Activate(Page* page);
  void ShowPage(bool look);
  void Fill(Page& page);
  void ShowTitle();
  void FitTitle(Node& pencil);
  void ShowLock();
  void SortTabs();
  float TabRoom() const;
  float SpaceTabs(float wide, Label* add);
  void FitAdded(float first);
  void FitHeight();
  void Rename(const std::string& typed);
  void BeginRename(bool begins);

  Ref<Canvas> canvas_;
  Ref<Box> card_, pages_, tabGround_;
  Ref<Box> firstRow_;  // "Add" stands at its end
  Ref<Box> tabs_;      // of every object
  Ref<Box> added_;     // what makes this one special: behind them, or below where that row is full
  Ref<Node> lockedNote_;
  Ref<Label> title_;
  Ref<TextField> name_;
  Ref<ScrollView> scroll_;
  Live<std::vector<std::unique_ptr<Page>>> all_;
  Page* open_ = nullptr;
  bool asked_ = false;  // for the open page: it stays while one goes from thing to thing
  Ref<RuntimeMadeObject> object_;
  Live<std::string> pending_;
  double nextLook_ = 0, pendingUntil_ = 0;
};

}  // namespace Quelt::Creator
