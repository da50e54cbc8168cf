/*
 * Lays out the row of map controls at the top of the screen and keeps it inside the space that the
 * side panels leave free. Build makes the canvas and card, Fill and FillCut put the pieces in, and
 * presses go straight to the QueltTopView. The bar holds no state of its own about the map:
 * OnFrame reads the grid back every frame, while the cut is read back only when ShowCut is called.
 * Fit finds the pieces by node name, so the names in Spared must match those given in Fill and
 * FillCut.
 */
#include "app/making/topview/TopViewBar.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/QueltTooltip.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/screen/QueltFingerSize.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/BarWord.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/panels/CreatorPanel.h"
#include "app/making/panels/ObjectPanel.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/making/topview/QueltTopView.h"
#include "app/room/QueltSharedHud.h"
#include "app/room/RightPanels.h"
#include "base/Numbers.h"
#include "base/Text.h"
#include "engine/input/Keyboard.h"
#include "engine/interface/controls/Slider.h"

using namespace Quelt::Creator;
using Factory = Quelt::UI::QueltUIFactory;

namespace {

// From the last that one would miss to the first.
constexpr const char* Spared[] = {"Title", "Map", "Out", "In", "CutWords", "Bar", "TurnLeft", "Grid"};

void Rule(Node& row, std::string name) { Factory::Size(Factory::Divider(row, std::move(name), true), 1, 26, -1, 0); }

// Phones have no room for words.
bool HasWords() { return !Quelt::UI::QueltPhoneSize::IsPhone() && !DeviceManager::IsHeadset(); }

void AddWord(QueltButton& button, std::string_view key) {
  if (HasWords()) Quelt::UI::BarWord::AddToTop(button, key);
}

float Growth() { return DeviceManager::IsMobile() ? Quelt::UI::QueltSharedHud::Growth() : 1; }

// What the panel of a tool takes. It stands at the right edge, or beside the toolbox.
float TakenByTool() {
  // With a panel open and 300 already taken at the edge, the result is 300 + 12 plus the panel's
  // scaled width; with nothing taken, the screen's corner margin replaces the 312. Without an open
  // panel it is 0, so it drops out of the maximum in Fit.
  constexpr float Gap = 12, Width = Quelt::UI::RightPanels::Width;
  const float before = RightEdge::Taken();
  return CreatorPanel::AnyOpen() ? (before > 0 ? before + Gap : Quelt::UI::QueltSharedHud::Corner(0).x) +
                                       Width * Quelt::UI::QueltSharedHud::PanelGrowth(Width)
                                 : 0;
}

}  // namespace

TopViewBar& TopViewBar::Build(QueltTopView& top) {
  TopViewBar& bar = CreatorUI::Canvas("QueltTopViewBar", Order).node().Add<TopViewBar>();
  bar.top_ = top;
  Quelt::UI::QueltFingerSize::On(*bar.node().Get<Canvas>());
  Image& card = Factory::Panel(bar, "Card", ColorRole::Surface, 18);
  card.box().SetAnchors({0.5f, 1}).SetPivot({0.5f, 1});
  bar.card_ = card.box();
  card.node().SetLocalScale(One * Growth());  // before it has words: their letters depend on it
  if (HasWords())
    Factory::Row(card, 4, {8, 8, 6, 6});
  else
    Factory::Row(card, 8, {16, 10, 8, 8});
  // The card takes its width from the pieces that are active, which is why hiding some of them in
  // Fit makes it narrower.
  card.node().Need<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  CreatorUI::Loose(Factory::Outline(card, "Edge", ColorRole::Border, 18));
  // Has to come before the next two calls: ShowCut uses cut_ and words_, and OnFrame uses grid_,
  // all of which are set in here.
  bar.Fill(top);
  bar.ShowCut();
  // Places and trims the bar at once instead of leaving that to its first frame.
  bar.OnFrame();
  Quelt::UI::ScreenPieces::Add(card.box());
  return bar;
}

void TopViewBar::Fill(QueltTopView& top) {
  Node& row = card_->node();
  Image& map = CreatorUI::Icon(row, "map", 24, ColorRole::Accent);
  map.node().name = "Map";
  map.pointerTarget = false;
  Label& title = CreatorUI::Label(row, "topview.title", TextRole::BodyStrong);
  title.node().name = "Title";
  title.SetWrap(false);
  Factory::Size(title, -1, 28);
  Rule(row, "Rule0");
  const bool words = HasWords();
  const ButtonVariant variant = words ? ButtonVariant::Ghost : ButtonVariant::Secondary;
  // `press` is copied into the action because it is a parameter and ends with this call, while the
  // button keeps the action.
  const auto button = [&](const char* name, std::string_view icon, std::string_view tip, void (*press)(QueltTopView&)) {
    QueltButton& made =
        CreatorUI::IconButton(row, name, icon, tip, {&top, [&top, press] { press(top); }}, ControlSize::Small, variant);
    // The word's key comes from the tip's key: "topview.zoomOut.tip" gives "topview.zoomOut.word".
    // A new button needs both texts.
    AddWord(made, Text::Replace(tip, ".tip", ".word"));
    return &made;
  };
  button("Out", "remove", "topview.zoomOut.tip", [](QueltTopView& view) { view.Zoom(-2, view.Middle()); });
  button("In", "add", "topview.zoomIn.tip", [](QueltTopView& view) { view.Zoom(2, view.Middle()); });
  button("Fit", "fullscreen", "topview.fit.tip", [](QueltTopView& view) { view.FitAll(); });
  const auto turn = [&](const char* name, std::string_view icon, const char* tip, Key key,
                        void (*press)(QueltTopView&)) {
    button(name, icon, tip, press)->node().Get<Quelt::UI::QueltTooltipTarget>()->SetKey(tip, {Keyboard::Label(key)});
  };
  turn("TurnLeft", "rotate_left", "topview.turnLeft.tip", Key::Q, [](QueltTopView& view) { view.Turn(-90); });
  turn("TurnRight", "rotate_right", "topview.turnRight.tip", Key::E, [](QueltTopView& view) { view.Turn(90); });
  // The press changes only the map view. The button's selected look follows in OnFrame, so it is
  // also right when the grid is switched elsewhere.
  grid_ = button("Grid", "grid_on", "topview.grid.tip", [](QueltTopView& view) { view.ShowGrid(!view.GridShown()); });
  Rule(row, "Rule1");
  FillCut(top);
  Rule(row, "Rule2");
  const Action<> leave([] { QueltTopView::Set(false); });
  if (words)
    AddWord(CreatorUI::IconButton(row, "topview.exit", "view_in_ar", "topview.exit.tip", leave), "topview.exit");
  else
    CreatorUI::Button(row, "topview.exit", ButtonVariant::Secondary, "view_in_ar", leave, ControlSize::Small,
                      "topview.exit.tip");
}

void TopViewBar::FillCut(QueltTopView& top) {
  const bool words = HasWords();
  Box& row = CreatorUI::Row(card_->node(), "Cut", words ? 4 : 8, words ? 46 : 36);
  Label& name = CreatorUI::Label(row, "topview.cut", TextRole::BodySmall, ColorRole::TextSecondary);
  name.SetWrap(false);
  Quelt::UI::QueltTooltipTarget::Explain(&name, "topview.cut.tip");
  // Each step is seen: the value has one decimal.
  const auto step = [&](float by) {
    // Steps land on quarters even if the slider left the cut between them: from 1.37 a step of 0.5
    // gives 1.87, times 4 is 7.48, rounded 7, so 1.75.
    return Action<>(&top, [&top, by] { top.SetCut(Numbers::Round((top.Cut() + by) * 4) / 4); });
  };
  AddWord(CreatorUI::IconButton(row, "CutDown", "remove", "topview.cutDown.tip", step(-QueltTopView::CutStep),
                                ControlSize::Small),
          "topview.cutDown.word");
  Slider& bar = Factory::Slider(row, "Bar", top.Cut());
  bar.SetRange(QueltTopView::LowestCut, QueltTopView::HighestCut);
  Factory::Size(bar, DeviceManager::IsMobile() ? 90 : 140, 24);
  // Listens only after value and range are set, so that setting up the slider can't reach SetCut.
  bar.changed.Listen(Action<float>(&top, [&top](float metres) { top.SetCut(metres); }));
  cut_ = bar;
  AddWord(
      CreatorUI::IconButton(row, "CutUp", "add", "topview.cutUp.tip", step(QueltTopView::CutStep), ControlSize::Small),
      "topview.cutUp.word");
  words_ = CreatorUI::Words(row, "", TextRole::BodySmall, ColorRole::TextSecondary);
  words_->node().name = "CutWords";
  words_->SetAlign(AlignX::Right, AlignY::Middle).SetWrap(false);
  // The fixed width keeps the card's size the same whatever the value reads. Fit measures again
  // only when the free space changes, so it would not notice words that grew.
  Factory::Size(*words_, 64, 22);
}

// Must be called whenever the cut changes, since OnFrame does not look at it. The slider is set
// quietly because its `changed` leads back into SetCut.
void TopViewBar::ShowCut() {
  cut_->SetQuietly(top_->Cut());
  Quelt::UI::LocalizedText::Say(words_.Get(), "topview.cut.value", {top_->Cut()});
}

void TopViewBar::OnFrame() {
  if (!top_) return;
  if (grid_->selected() != top_->GridShown()) grid_->SetSelected(top_->GridShown());
  Fit();
}

void TopViewBar::Fit() {
  constexpr float Gap = 12, PanelLeft = 96;
  const bool phone = DeviceManager::IsMobile();
  const float growth = Growth(), screen = node().Get<Box>()->width();
  // With a growth of 1 and nothing selected this is 96 + 0 + 12 = 108. On phones the panel of the
  // selected thing counts at the right instead.
  const float left = PanelLeft * growth + (QueltInspectorTabs::Selected() && !phone ? ObjectPanel::Width : 0) + Gap;
  // A phone has the panel of what is selected at the right.
  const float panel = phone && QueltInspectorTabs::Selected() ? ObjectPanel::TakenOnPhones() : TakenByTool();
  const float right = std::max({RightEdge::Taken(), RightEdge::Side, panel}) + Gap;
  // Divided by the growth because the card's layout is measured before its scale: 1200 free at a
  // growth of 1.25 leaves room for 960.
  const float space = (screen - left - right) / growth;
  // The card hangs from the middle of the screen, so half the difference moves it to the middle of
  // the free space: on a width of 1920 with 108 left and 332 right it moves by -112, to 848. This
  // comes before the early return because left and right can change while the space between them
  // stays the same.
  card_->SetAnchoredPosition({(left - right) / 2, -RightEdge::Top});
  if (card_->node().localScale().x != growth) card_->node().SetLocalScale(One * growth);
  // Measuring is done only when the space differs from last time. space_ starts at 0, so the first
  // call with any room goes on.
  if (std::exchange(space_, space) == space) return;
  // All come back first, so that a space that has grown shows again what an earlier call had
  // hidden.
  for (const char* piece : Spared) card_->node().Find(piece)->SetActive(true);
  for (const char* piece : Spared) {
    // Measured anew after each piece that goes, so no more are hidden than needed. If all of them
    // are gone and it is still too wide, the rest stays as it is.
    if (Layout::Preferred(*card_, 0) <= space) break;
    card_->node().Find(piece)->SetActive(false);
  }
  // This divider parts the title and map icon from the buttons. The title goes before the icon, so
  // once the icon is hidden nothing is left for it to part.
  card_->node().Find("Rule0")->SetActive(card_->node().Find("Map")->active());
}
