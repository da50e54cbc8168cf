/*
 * Shows a short sequence of tips the first time a person opens a tool, and removes it when read or
 * no longer fitting. FirstOpen decides whether to show, then Make finds or creates the one
 * instance, Build picks panel or card, Fill creates the controls and Say writes the current step.
 * This order matters: Build needs panel_, and Say needs the labels from Fill. OnLateFrame then
 * places the card, or watches the panel.
 */
#include "app/making/guidance/QueltToolTour.h"

#include "app/backend/session/UserData.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/widgets/QueltSwitch.h"
#include "app/making/editing/EditBar.h"
#include "base/data/Settings.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

// For a person with id 7 and the tool "zones" the key is "QUELT.ToolTour.7.zones"; with nobody
// known the id is left empty. Off holds no id, so switching tours off applies to whoever uses
// these settings.
std::string QueltToolTour::Seen(const std::string& tool) {
  const UserData* person = UserData::Instance.Get();
  return "QUELT.ToolTour." + (person ? person->id : "") + "." + tool;
}

void QueltToolTour::FirstOpen(const std::string& tool) {
  if (Instance && Instance->tool_ != tool) Hide();  // it tells of another tool
  if ((*UI::ScreenNews::Wait)()) return;            // the next time, then
  if (!QueltLoc::Exists("tour." + tool + ".title") || Settings::Int(Off) == 1 || Settings::Int(Seen(tool)) == 1) return;
  // Stored before anything is shown, so a tour that is closed at once does not come again. The
  // return for waiting news stands above this, so a tour that was put off is not counted as seen.
  Settings::SetInt(Seen(tool), 1);
  Settings::Save();
  Hide();
  QueltToolTour& tour = Make();
  tour.tool_ = tool;
  tour.at_ = 1;
  const Node* panel = Scenes::Find("Quelt_" + tool + "_panel");
  tour.panel_ = panel ? panel->Get<Canvas>() : nullptr;
  // A panel that is not enabled can't show the lines, so the tour falls back to its own card.
  if (tour.panel_ && !tour.panel_->enabled()) tour.panel_ = nullptr;
  tour.Build();
  tour.Say();
  // Lines in a panel are drawn by the panel's canvas, so the tour's own canvas stays off.
  if (tour.panel_) return;
  tour.node().Get<Canvas>()->SetEnabled(true);
  CreatorUI::Arrive(&tour.node());
}

// Removes the page but keeps the instance and its canvas for the next tool. Calling it with
// nothing shown does nothing, which lets many events lead here.
void QueltToolTour::Hide() {
  if (!Instance || !Instance->page_) return;
  Node& page = Instance->page_->node();
  // Cleared before the page is destroyed, so OnLateFrame and a second Hide find nothing to work
  // on.
  Instance->page_ = nullptr;
  page.SetActive(false);
  Destroy(page);  // it may be its own button that was pressed
  Instance->node().Get<Canvas>()->SetEnabled(false);
}

QueltToolTour& QueltToolTour::Make() {
  constexpr int Order = 29020;
  if (!Instance) {
    Canvas& canvas = CreatorUI::Canvas("QueltToolTourUI", Order);
    canvas.SetEnabled(false);
    UI::QueltPhoneSize::On(canvas, {Width, 0});
    Instance = canvas.node().Add<QueltToolTour>();
  }
  return *Instance;
}

void QueltToolTour::Build() {
  if (panel_) {
    Node& card = CreatorUI::FindCard(panel_->node())->node();
    Box& lines = CreatorUI::Column(card, "Tip", 6);
    // Moves the lines directly below the panel's head, as a new child would otherwise not stand
    // there.
    lines.node().SetIndex(card.Child("Head")->index() + 1);
    return Fill(lines);
  }
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::SurfaceRaised, 16, 16, 8);
  card.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({Width, 100});
  card.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  CreatorUI::Edge(card, CreatorUI::C(ColorRole::Accent).WithAlpha(0.45f), 1);
  UI::ScreenPieces::Add(card, {.rank = UI::ScreenRank::Invitation});  // notices keep off it
  Fill(card);
}

void QueltToolTour::Fill(Box& page) {
  page_ = page;
  Box& head = CreatorUI::Row(page, "Head", 8, 28);
  title_ = CreatorUI::Words(head, "", TextRole::BodyStrong);
  Factory::Size(*title_, -1, 26, 1);
  step_ = CreatorUI::Words(head, "", TextRole::Caption, ColorRole::TextMuted);
  words_ = CreatorUI::Words(page, "", panel_ ? TextRole::BodySmall : TextRole::Body, ColorRole::TextSecondary);
  Box& foot = CreatorUI::Row(page, "Foot", 8, 36);
  foot_ = foot.node();
  CreatorUI::Button(foot, "tour.off", ButtonVariant::Ghost, "", Action<>([] {
                      Settings::SetInt(Off, 1);
                      Settings::Save();
                      Hide();
                    }),
                    ControlSize::Small);
  CreatorUI::Spring(foot);
  next_ = CreatorUI::Button(foot, "common.next", ButtonVariant::Primary, "", {this, &QueltToolTour::Next},
                            ControlSize::Small);
  next_->node().Need<UI::QueltPressLock>().cooldown = 0;  // who knows a tip goes on at once
  // What follows is for lines in a panel; on the card unfold_ and list_ are not set by this call,
  // and folding is not used.
  if (!panel_) return;
  unfold_ = CreatorUI::IconButton(head, "Unfold", "expand_more", "common.moreBelow.tip",
                                  {this, [this] { Fold(false); }}, ControlSize::Small, ButtonVariant::Ghost)
                .node();
  const auto* list = CreatorUI::FindCard(panel_->node())->node().Below<ScrollView>();
  // Without a scroll view there is no list, the position counts as 0, and scrolling never folds
  // the tip.
  list_ = list ? list->content() : nullptr;
  scrolled_ = 0;
  Fold(UI::QueltPhoneSize::IsPhone());  // panels are low there
}

// To its title, which leaves the room to what the panel is for.
void QueltToolTour::Fold(bool fold) {
  words_->node().SetActive(!fold);
  foot_->SetActive(!fold);
  unfold_->SetActive(fold);
}

// Whoever scrolls through the panel has read it.
void QueltToolTour::FoldOnceRead() {
  const float scrolled = list_ ? list_->anchoredPosition().y : 0;
  // Folds only when the position has changed since the last frame. Going from 0 to 40 folds it; if
  // it is then unfolded while the list rests at 40, it stays open until the list moves again.
  if (std::exchange(scrolled_, scrolled) != scrolled && scrolled > 1) Fold(true);
}

// Below an open window it stands at the very edge: further up, an empty library has the button with which it begins.
void QueltToolTour::OnLateFrame() {
  constexpr float Edge = 20, AboveTools = 8, Usual = 150;
  if (!page_) return;
  // The tip in a panel goes with the panel, even if that was closed without any word to the tour.
  if (panel_) return panel_->enabled() ? FoldOnceRead() : Hide();
  const float tools = std::max(Usual, Editing::EditBar::Top() + AboveTools);
  // With the edit bar's top at 160 the card would stand at 168, with the top at 100 at the usual
  // 150. That height is divided by the phone factor, so 168 becomes 112 at a factor of 1.5.
  const float up = UI::QueltHoldsFocus::Current() ? Edge : tools / UI::QueltPhoneSize::Of(*node().Get<Canvas>());
  page_->SetAnchoredPosition({0, up});
}

void QueltToolTour::Next() {
  // The step is raised before the test: pressing on step 3 gives 4, which is past Steps, and the
  // tour ends.
  if (++at_ > Steps) return Hide();
  Say();
}

// For "zones" at step 2 this shows "tour.zones.title", "tour.zones.2" and "2 / 3". The last step
// has "tour.done" on its button, as the next press closes the tour.
void QueltToolTour::Say() {
  const std::string key = "tour." + tool_ + ".";
  UI::LocalizedText::Say(title_.Get(), key + "title");
  UI::LocalizedText::Say(words_.Get(), key + std::to_string(at_));
  step_->SetText(std::to_string(at_) + " / " + std::to_string(Steps));
  UI::LocalizedText::Say(next_->label.Get(), at_ == Steps ? "tour.done" : "common.next");
  if (!panel_) UI::QueltMotion::Pop(&page_->node(), 0.012f);
}

}  // namespace Quelt::Creator
