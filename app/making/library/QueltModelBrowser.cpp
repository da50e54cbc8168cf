/*
 * Collects pages from other features and shows them as tabs of one overlay window. The window is
 * made at the first Open and reads the list of pages just that once, so they have to be added
 * before. After that, opening and closing only switch its node on and off. A page's content is
 * built when its tab is first shown and is then hidden rather than destroyed, so it keeps its
 * state between visits.
 */
#include "app/making/library/QueltModelBrowser.h"

#include "app/interface/cards/QueltCardFactory.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/focus/QueltMoveLock.h"
#include "app/interface/panels/QueltPointerMode.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFairSize.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltOverlay.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/interface/widgets/QueltPanelParts.h"

namespace Quelt::UI {

using Cards = QueltCardFactory;
using Factory = QueltUIFactory;

namespace {
PerRun<std::vector<QueltModelBrowser::Page>> pages;
PerRun<std::string> last;  // the page that was shown last
}  // namespace

// Keeps the list sorted by order. Equal orders stay as they were added: a new 10 among 0, 10, 20
// goes between 10 and 20.
void QueltModelBrowser::Add(Page page) {
  auto before = std::ranges::upper_bound(*pages, page.order, {}, &Page::order);
  pages->insert(before, std::move(page));
}

bool QueltModelBrowser::IsOpen() { return Instance && Instance->node().active(); }

void QueltModelBrowser::Open(std::string_view page) {
  // Without pages there is nothing to show, and front() below needs at least one.
  if (pages->empty()) return;
  if (!Instance) {
    Canvas& canvas = MakeOverlay("ObjectsMenus", Order, false);
    canvas.node().Add<QueltFairSize>();
    QueltFingerSize::On(canvas);
    Instance = canvas.node().Add<QueltModelBrowser>();
    Instance->Build();
  }
  Instance->node().SetActive(true);
  // The named page comes first, then the one shown last, then the leftmost.
  Instance->Show(!page.empty() ? page : last->empty() ? std::string_view(pages->front().name) : *last);
}

void QueltModelBrowser::Close() {
  if (Instance) Instance->node().SetActive(false);
}

// While it covers the room, the mouse points and the player stands still.
void QueltModelBrowser::OnEnable() {
  // Held and dropped with the node's active state rather than in Open and Close, so hiding the
  // window in another way frees the player as well.
  QueltPointerMode::Hold(this);
  QueltMoveLock::Hold(this, true);
}

void QueltModelBrowser::OnDisable() {
  QueltPointerMode::Drop(this);
  QueltMoveLock::Drop(this);
}

void QueltModelBrowser::Build() {
  node().Add<QueltHoldsFocus>([](QueltHoldsFocus& focus) { focus.escape = Action<>(&QueltModelBrowser::Close); });
  Image& ground = Factory::Panel(*this, "ObjectsMenu", ColorRole::Background, 0);
  Factory::Stretch(ground.box());
  // Catches presses between the controls, which would otherwise go through to what lies beneath.
  ground.pointerTarget = true;
  window_ = ground.node();
  Image& bar = Factory::Panel(ground, "TopMenu", ColorRole::Surface, 0);
  bar.box().SetAnchors({0, 1}, {1, 1}).SetPivot({0.5f, 1}).SetOffsetMin({0, -TopHeight}).SetOffsetMax({0, 0});
  Factory::Row(bar, 6, BarInside(10));
  for (const Page& page : *pages) {
    // The name is copied into the action, since `page` refers into a list that a later Add may
    // shift.
    QueltButton& tab = Tab(bar, page.name, page.key, {this, [this, name = page.name] { Show(name); }});
    places_.push_back({page.name, tab, {}, page.build});
  }
  QueltPanelParts::Spacer(bar);
  Cards::Button(bar, "Exit", "models.close", "close", ButtonVariant::Secondary, 1, 50, 17)
      .clicked.Listen(Action<>(&QueltModelBrowser::Close));
}

// An unknown name changes nothing: the page in view stays and is still remembered as the last.
void QueltModelBrowser::Show(std::string_view name) {
  auto found = std::ranges::find(places_, name, &Place::name);
  if (found == places_.end()) return;
  // Open may pass a view into `last` itself. The copy is made before the assignment, but
  // afterwards `name` may point at overwritten text, so the lines below use found->name.
  last = std::string(name);
  for (Place& place : places_) {
    const bool shown = &place == &*found;
    place.tab->SetSelected(shown);
    if (place.page && !shown) place.page->SetActive(false);
  }
  if (!found->page) {
    Box& page = Factory::Rect(*window_, found->name + "Page");
    page.Fill(0, 0, 0, TopHeight);
    found->page = page.node();
    found->build(page.node());
  }
  found->page->SetActive(true);
}

// ---- tabs

float QueltModelBrowser::Side() { return DeviceManager::IsMobile() ? 20 : 40; }

// The words of the first tab line up with the page below: on a wide screen 40 - 16 = 24 of padding
// plus 16 inside the button make 40 again; on mobile it is 4 + 16 = 20.
Padding QueltModelBrowser::BarInside(float above) {
  constexpr float BesideWords = 16;  // in the button of a tab
  return {Side() - BesideWords, Side(), above, above};
}

// A press only calls `chosen`. Marking the tab as selected is left to the caller, as Show does for
// the window's own tabs.
QueltButton& QueltModelBrowser::Tab(Node& bar, std::string name, std::string_view key, const Action<>& chosen) {
  QueltButton& tab = Cards::Button(bar, std::move(name), key, "", ButtonVariant::Ghost, 1, 50, 17);
  Factory::Size(tab, -1, 50);
  QueltButtonGround::Set(tab, QueltButtonGround::Kind::Tab);
  tab.clicked.Listen(chosen);
  return tab;
}

}  // namespace Quelt::UI
