/*
 * Shows a row of tabs with a page beneath it for the chosen one. Features register their tabs
 * through Add, which keeps them ordered in the list all; Build makes a button for each that is
 * there by then, so a tab added later is not in that row. Choose swaps the pages, remembers the
 * choice in Settings, and wakes the component for a few late frames that scroll the button into
 * view.
 */
#include "app/making/catalogue/QueltCatalogueTabs.h"

#include "app/interface/panels/SideScroll.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/making/library/QueltModelBrowser.h"
#include "base/data/Settings.h"

namespace Quelt::UI {

using Factory = QueltUIFactory;

namespace {
PerRun<std::vector<QueltCatalogueTabs::Tab>> all;
}

void QueltCatalogueTabs::Add(Tab tab) {
  // The upper bound puts a tab behind those of equal order: adding a second 20 to 10, 20, 30 gives
  // 10, 20, 20, 30.
  all->insert(std::ranges::upper_bound(*all, tab.order, {}, &Tab::order), std::move(tab));
}

float QueltCatalogueTabs::RowHeight() const { return QueltFingerSize::Apart(node(), 58); }

void QueltCatalogueTabs::Build(Node& page) {
  live = page.Add<QueltCatalogueTabs>();
  const float height = live->RowHeight(), around = DeviceManager::IsMobile() ? 2 : 4;
  Image& bar = Factory::Panel(page, "SubMenuBar", ColorRole::Surface, 0);
  bar.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetOffsetMin({0, -height}).SetOffsetMax({0, 0});
  Factory::Row(bar, 0, QueltModelBrowser::BarInside(around));
  Node& row = Creator::SideScroll::Build(bar, "Scroll", height - 2 * around, 6).content().node();
  row.name = RowName;
  for (const Tab& tab : *all) {
    QueltButton& button = QueltModelBrowser::Tab(
        row, tab.name, tab.key, {live.Get(), [name = tab.name, tabs = live.Get()] { tabs->Choose(name); }});
    live->tabs_.push_back({tab.name, button, {}, tab.build});
  }
  live->Choose(Settings::Text(Pref, LibraryName));
}

void QueltCatalogueTabs::Choose(std::string_view name) {
  auto chosen = std::ranges::find(tabs_, name, &Shown::name);
  // An unknown name, such as a remembered tab that no longer exists, falls back to the first tab.
  if (chosen == tabs_.end()) chosen = tabs_.begin();
  if (chosen == tabs_.end()) return;
  for (Shown& tab : tabs_) {
    tab.button->SetSelected(&tab == &*chosen);
    if (tab.page && &tab != &*chosen) tab.page->SetActive(false);
  }
  Settings::SetText(Pref, chosen->name);
  chosen_ = chosen->button;
  settling_ = 4;
  Wake();
  // Built at the first showing and kept, so later visits only switch it on.
  if (!chosen->page) {
    Box& page = Factory::Rect(*this, chosen->name + "Page");
    page.Fill(0, 0, 0, RowHeight());
    chosen->page = page.node();
    chosen->build(page.node());
  }
  chosen->page->SetActive(true);
}

// One sees the chosen tab also where there is no room for all. A new row takes some frames until it is laid out.
void QueltCatalogueTabs::OnLateFrame() {
  if (chosen_) chosen_->node().Above<Creator::SideScroll>()->Show(*chosen_->node().Get<Box>());
  if (--settling_ <= 0) Rest();
}

}  // namespace Quelt::UI
