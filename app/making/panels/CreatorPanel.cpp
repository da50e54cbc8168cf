/*
 * Runs a card that lists what a tool has to offer. Begin builds the card once on a canvas that is
 * off, and has to run before Open, which turns that canvas on. While it is on, OnFrame places the
 * card and lets Fill ask Entries anew once `nextLook_` is due; Refresh only makes it due. Fill
 * filters and sorts, puts what it would show into one string, and rebuilds the rows only if that
 * differs from what is shown. FitList then gives the list the height that the screen leaves.
 */
#include "app/making/panels/CreatorPanel.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/panels/CardGround.h"
#include "app/interface/panels/CreatorLists.h"
#include "app/interface/panels/PanelCards.h"
#include "app/interface/panels/WayBack.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltButtonGround.h"
#include "app/making/panels/FoldsForThing.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/panels/WorkCanvas.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/RightPanels.h"
#include "base/Text.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/controls/TextField.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

// What stands above a panel's list may come and go, such as the tip for newcomers, and so may the tools below the
// panel: the list takes what is left.
class TakesWhatIsLeft final : public Component {
 public:
  std::function<void()> fit;
  void OnLateFrame() override {
    // All that isn't list, in the card's own units: a card of 500, a list of 300 and 112 below it
    // at scale 1 give 312. When only the list grows, the card grows as much and this stays the
    // same, so a fit doesn't set off the next one.
    const Node& card = *node().parent();
    const float others = card.Get<Box>()->height() - node().Get<Box>()->height(),
                taken = others + CreatorPanel::Below() / card.localScale().y;
    if (std::abs(std::exchange(taken_, taken) - taken) > 0.5f) fit();
  }

 private:
  float taken_ = 0;
};

}  // namespace

void CreatorPanel::Begin(std::string name, std::string titleKey) {
  Canvas& canvas = WorkCanvas(std::move(name));
  canvas.SetEnabled(false);
  canvas_ = canvas;
  Box& card = CreatorUI::Card(canvas, "Card", ColorRole::Surface, 16, 14, 10);
  card.SetAnchors({1, 1}).SetPivot({1, 1}).SetSize({UI::RightPanels::Width, 100});
  card_ = card;
  card.node().Add<UI::QueltCalmPanel>();
  card.node().Add<FoldsForThing>();
  card.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  Box& head = CreatorUI::Row(card, "Head", 8, 36);
  Factory::Size(CreatorUI::Label(head, titleKey, TextRole::Subheading), -1, 30, 1);
  CreatorUI::IconButton(head, "Close", "close", "common.close", {this, &CreatorPanel::Close}, ControlSize::Small);
  Build(card);
  // Typing only notes the words, goes to the top and makes the list due; the next frame filters
  // it.
  search_ = CreatorUI::SearchRow(CreatorUI::SearchBox(card, {this, [this](const std::string& typed) {
                                                               *typed_ = typed;
                                                               scroll_->Get<ScrollView>()->SetPosition({0, 1});
                                                               Refresh();
                                                             }}));
  search_->SetActive(false);
  CreatorUI::List list = CreatorUI::Scroll(card, "List");
  list.content.node().Get<ColumnLayout>()->SetSpacing(6);
  list_ = list.content;
  scroll_ = list.view.node();
  BuildFoot(card);
  UI::ScreenPieces::Add(card);
}

bool CreatorPanel::IsOpen() const { return canvas_ && canvas_->enabled(); }

bool CreatorPanel::ComesBack() { return IsOpen() && FoldsForThing::ComesBack(canvas_->node()); }

void CreatorPanel::Open() {
  if (IsOpen()) return;
  *newest_ = this;
  canvas_->SetEnabled(true);
  // Before Fill, as FitList divides by the scale that is set here.
  Place();
  // What Fill compares with this holds at least a number, so it never equals an empty text and the
  // rows are made anew.
  said_->clear();
  Fill();
  CreatorUI::Arrive(&canvas_->node());
}

void CreatorPanel::Close() {
  if (!IsOpen()) return;
  canvas_->SetEnabled(false);
  CreatorUI::LetGoOfKeyboard(canvas_->node());
  if (back_) Destroy(*back_);  // it may be just pressed
  back_ = nullptr;
}

// Does nothing unless a panel is open. A second call replaces the row of the first. The panel
// closes before `go` runs, so `go` starts with none open.
void CreatorPanel::OfferBack(std::string_view key, const Action<>& go) {
  if (!AnyOpen()) return;
  CreatorPanel& panel = **newest_;
  if (panel.back_) DestroyNow(*panel.back_);
  Box& row = CreatorUI::Row(panel.card_->node(), "WayBack", 8, 36);
  row.node().SetIndex(0);
  panel.back_ = row.node();
  WayBack::Add(row, key,
               {&panel,
                [&panel, go] {
                  panel.Close();
                  go();
                }},
               ControlSize::Small);
}

void CreatorPanel::OnFrame() {
  if (!IsOpen()) return;
  if (!EditMode::IsOn()) return Close();
  Place();
  if (Clock::RealTime() >= nextLook_) Fill();
}

// On phones, the bar of tools ends beside panels.
float CreatorPanel::Below() {
  constexpr float Air = 12, Foot = 14;
  // With tools that reach 100 up, panels end at 112; with no `toolsTop` set, at 12.
  return UI::QueltPhoneSize::IsPhone() ? Foot : (*toolsTop ? (*toolsTop)() : 0) + Air;
}

void CreatorPanel::Place() {
  constexpr float Gap = 12;
  const float over = *taken ? (*taken)() : 0;
  card_->node().SetLocalScale(One * UI::QueltSharedHud::PanelGrowth(UI::RightPanels::Width));
  // With 326 taken at the right, the card's right edge stands 338 from that of the canvas.
  card_->SetAnchoredPosition({over > 0 ? -over - Gap : -UI::QueltSharedHud::Corner(0).x, -UI::RightPanels::Top()});
  // A phone has room for one panel: that of the thing that is selected.
  const bool room = !DeviceManager::IsMobile() || !QueltInspectorTabs::Selected();
  // Only the card goes, not the canvas: IsOpen stays true, and the card comes back by itself once
  // nothing is selected.
  if (room != card_->node().active()) card_->node().SetActive(room);
}

void CreatorPanel::Fill() {
  nextLook_ = Clock::RealTime() + Every;
  std::vector<Entry> entries = Entries();
  for (Entry& entry : entries) entry.name = UI::QueltDefaultNames::Show(entry.name);
  // Counted before the filter, or the search box would go away as soon as few entries matched.
  search_->SetActive(CreatorUI::IsLong(entries.size()));
  if (search_->active())
    std::erase_if(entries, [&](const Entry& entry) {
      return !CreatorUI::Finds(entry.name + " " + entry.about + " " + entry.group, *typed_);
    });
  const auto named = [this](const Entry& entry) { return CreatorUI::Finds(entry.name, *typed_); };
  // Grouped entries come first, those without a group last. Within a group, a hit in the name
  // beats one elsewhere, whatever the ranks: with "door" typed, a "door" of rank 5 stands above a
  // "key" of rank 0 whose `about` has "door" in it. Then rank and name decide, and full ties keep
  // the order of Entries.
  std::ranges::stable_sort(entries, [&](const Entry& a, const Entry& b) {
    if (a.group.empty() != b.group.empty()) return b.group.empty();
    if (const int groups = Text::Order(a.group, b.group); groups != 0) return groups < 0;
    if (named(a) != named(b)) return named(a);
    if (a.rank != b.rank) return a.rank < b.rank;
    return Text::Order(a.name, b.name) < 0;
  });
  // The language and `documentsRead` are part of it, so that a change of either rebuilds the rows
  // even if the entries are the same.
  std::string said = QueltLoc::Language() + std::to_string(CreatorLists::documentsRead);
  for (const Entry& entry : entries)
    said += "|" + entry.group + "/" + entry.name + "/" + entry.about + "/" + std::to_string(entry.chosen);
  // While the list is in use, `said_` stays as it was: the next look finds the difference again,
  // so the rebuild is only put off.
  if (*said_ == said || CreatorUI::InUse(*list_)) return;
  *said_ = said;
  CreatorUI::Clear(*list_);
  // Sorting has put entries without a group last. If the first has none, no entry has one, and
  // there are no headings.
  const bool grouped = !entries.empty() && !entries.front().group.empty();
  const std::string* group = nullptr;
  for (const Entry& entry : entries) {
    if (grouped && (!group || Text::Order(*group, entry.group) != 0)) {
      Label& head = CreatorUI::Overline(*list_, entry.group.empty() ? NoGroupKey() : "");
      if (!entry.group.empty()) head.SetText(Text::Upper(entry.group));
    }
    group = &entry.group;
    AddRow(*list_, entry);
  }
  // Also reached when a search leaves nothing. Without an EmptyKey, the whole list is hidden
  // instead.
  if (entries.empty() && !EmptyKey().empty()) CreatorUI::Hint(*list_, EmptyKey());
  scroll_->SetActive(!entries.empty() || !EmptyKey().empty());
  Layout::Rebuild(*list_);
  FitList(*scroll_, *list_);
}

// As high as what it holds, but the panel ends above the tools at the foot of the screen.
void CreatorPanel::FitList(Node& list, Box& content) const {
  constexpr float Lowest = 60, Highest = 560;
  Box& seen = *list.Get<Box>();
  // What the card needs apart from the list. Before the first layout the list has no height to
  // subtract, so the preferred heights are used.
  const float besides = seen.height() > 1 ? card_->height() - seen.height()  // fingers make some of it higher
                                          : Layout::Preferred(*card_, 1) - Layout::Preferred(seen, 1);
  const bool flat = canvas_->kind() != Canvas::Kind::World;
  // Divided by the card's scale, to compare with heights inside the card. A canvas 600 high, with
  // 80 above, 112 below and 200 besides, leaves 208 at scale 1.
  const float room =
      flat ? (canvas_->node().Get<Box>()->height() - UI::RightPanels::Top() - Below()) / card_->node().localScale().y -
                 besides
           : Highest;
  // On a phone, a tip for newcomers may leave no room for what they came for.
  if (Node* tip = card_->node().Child("Tip"); tip && room < Lowest) tip->SetActive(false);
  // In a room of 208, content of 900 gets 208 and content of 90 gets 90. `Lowest` is applied last
  // and wins: even a room of 20 gives 60.
  Factory::Size(list, -1, std::max(std::min({Layout::Preferred(content, 1), room, Highest}), Lowest), 1);
  auto& rest = list.Need<TakesWhatIsLeft>();
  if (!rest.fit) rest.fit = [this, &list, &content] { FitList(list, content); };
}

void CreatorPanel::AddRow(Node& list, const Entry& entry) {
  constexpr float MostAbout = 170;
  // A press may change what is chosen, so the entries are read again in the next frame and not up
  // to half a second later.
  Box& row = ListRow(list, "Row", 38, {this, [this, press = entry.press] {
                                         press();
                                         Refresh();
                                       }});
  if (entry.colour) CreatorUI::Dot(row, *entry.colour, 10);
  Label& name = CreatorUI::Words(row, entry.name, TextRole::BodySmall);
  name.SetWrap(false).SetOverflow(Overflow::Ellipsis);
  Factory::Size(name, -1, 22, 1).SetMinWidth(0);
  if (!entry.about.empty()) {
    Label& about = CreatorUI::Words(row, entry.about, TextRole::Caption, ColorRole::TextMuted);
    about.SetWrap(false).SetOverflow(Overflow::Ellipsis).SetAlign(AlignX::Right, AlignY::Middle);
    // The name gets the width that this leaves: a text 79 wide takes 80, one of 300 is cut at 170.
    Factory::Size(about, std::min(about.Preferred().x + 1, MostAbout), 22, 0);
  }
  if (entry.chosen) ShowChosen(row);
}

}  // namespace Quelt::Creator
