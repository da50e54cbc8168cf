#include "app/making/guidance/QueltToolTour.h"

#include "app/backend/session/UserData.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/LocalizedText.h"
#include "app/interface/kit/QueltMotion.h"
#include "app/interface/notices/ScreenNews.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/making/editing/EditBar.h"
#include "app/making/editing/RightEdge.h"
#include "app/making/panels/ObjectPanel.h"
#include "base/data/Settings.h"
#include "engine/interface/canvas/LayoutGroup.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

std::string QueltToolTour::Seen(const std::string& tool) {
  const UserData* person = UserData::Instance.Get();
  return "QUELT.ToolTour." + (person ? person->id : "") + "." + tool;
}

void QueltToolTour::FirstOpen(const std::string& tool) {
  if (Instance && Instance->tool_ != tool) Hide();  // it tells of another tool
  if ((*UI::ScreenNews::Wait)()) return;            // the next time, then
  if (!QueltLoc::Exists("tour." + tool + ".title") || Settings::Int(Off) == 1 || Settings::Int(Seen(tool)) == 1) return;
  Settings::SetInt(Seen(tool), 1);
  Settings::Save();
  QueltToolTour& tour = Make();
  tour.tool_ = tool;
  tour.at_ = 1;
  const Node* panel = Scenes::Find("Quelt_" + tool + "_panel");
  tour.panel_ = panel ? CreatorUI::FindCard(*panel) : nullptr;
  // It stays while somebody draws, though the panel gives way to that.
  const Node* close = tour.panel_ ? tour.panel_->node().Find("Close") : nullptr;
  if (auto* button = close ? close->Get<QueltButton>() : nullptr)
    button->clicked.Listen(Action<>(&QueltToolTour::Hide));
  tour.node().Get<Canvas>()->SetEnabled(true);
  tour.Say();
  CreatorUI::Arrive(&tour.node());
}

void QueltToolTour::Hide() {
  if (Instance) Instance->node().Get<Canvas>()->SetEnabled(false);
}

QueltToolTour& QueltToolTour::Make() {
  constexpr int Order = 29020;
  if (!Instance) {
    Canvas& canvas = CreatorUI::Canvas("QueltToolTourUI", Order);
    UI::QueltPhoneSize::On(canvas, {Width, 0});
    Instance = canvas.node().Add<QueltToolTour>();
    Instance->Build();
  }
  return *Instance;
}

void QueltToolTour::Build() {
  Box& card = CreatorUI::Card(node(), "Card", ColorRole::SurfaceRaised, 16, 16, 8);
  card.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetSize({Width, 100});
  card.node().Need<ContentFitter>().SetHeight(ContentFitter::Preferred);
  CreatorUI::Edge(card, CreatorUI::C(ColorRole::Accent).WithAlpha(0.45f), 1);
  card_ = card;
  UI::ScreenPieces::Add(card, {.rank = UI::ScreenRank::Invitation});  // notices keep off it
  Box& head = CreatorUI::Row(card, "Head", 8, 28);
  title_ = CreatorUI::Words(head, "", TextRole::BodyStrong);
  Factory::Size(*title_, -1, 26, 1);
  step_ = CreatorUI::Words(head, "", TextRole::Caption, ColorRole::TextMuted);
  words_ = CreatorUI::Words(card, "", TextRole::Body, ColorRole::TextSecondary);
  Box& foot = CreatorUI::Row(card, "Foot", 8, 36);
  CreatorUI::Button(foot, "tour.off", ButtonVariant::Ghost, "", Action<>([] {
                      Settings::SetInt(Off, 1);
                      Settings::Save();
                      Hide();
                    }),
                    ControlSize::Small);
  CreatorUI::Spring(foot);
  next_ = CreatorUI::Button(foot, "common.next", ButtonVariant::Primary, "", {this, &QueltToolTour::Next},
                            ControlSize::Small);
}

// In small windows it gives way to the panel of what somebody chooses, unless an open window covers that anyway.
bool QueltToolTour::InTheWay() const {
  if (UI::QueltHoldsFocus::Current()) return false;
  const Node* panel = ObjectPanel::Instance ? &ObjectPanel::Instance->node() : nullptr;
  const Box* chosen = panel && panel->Get<Canvas>()->enabled() ? CreatorUI::FindCard(*panel) : nullptr;
  if (!chosen) return false;
  const auto other = UI::QueltScreen::ScreenCorners(*chosen), own = UI::QueltScreen::ScreenCorners(*card_);
  return own[0].x < other[2].x && other[0].x < own[2].x && own[0].y < other[2].y && other[0].y < own[2].y;
}

// Left of what stands at the right of the tool's own panel, and beside that panel where it reaches down here. Below an
// open window it stands at the very edge: further up, an empty library has the button with which it begins.
void QueltToolTour::OnLateFrame() {
  constexpr float Gap = 12, Edge = 20, AboveTools = 8, Usual = 150;
  if (!node().Get<Canvas>()->enabled()) return;
  const Vector2 screen = node().Get<Box>()->size();
  const float larger = UI::QueltPhoneSize::Of(*node().Get<Canvas>());  // than what it keeps off
  const float middle = (screen.x - Width) / 2 - Gap;                   // of the card, where it ends at the right edge
  float most = std::min(Aside, middle - RightEdge::Taken() / larger);
  if (panel_) {
    const Vector2 size = panel_->size() * (panel_->node().localScale().x / larger),
                  at = panel_->anchoredPosition() / larger;
    most = std::min(most, middle + at.x);
    if (size.y - at.y + card_->height() + card_->anchoredPosition().y > screen.y)
      most = std::min(most, middle + at.x - size.x);
  }
  most = std::max(most, (Width - screen.x) / 2 + UI::ScreenPlaces::BesideRail() / larger);
  const float tools = std::max(Usual, Editing::EditBar::Top() + AboveTools) / larger;
  const float up = UI::QueltHoldsFocus::Current() ? Edge : tools;
  card_->SetAnchoredPosition({most, up});
  card_->node().SetActive(!InTheWay());
}

void QueltToolTour::Next() {
  if (++at_ > Steps) return Hide();
  Say();
}

void QueltToolTour::Say() {
  const std::string key = "tour." + tool_ + ".";
  UI::LocalizedText::Say(title_.Get(), key + "title");
  UI::LocalizedText::Say(words_.Get(), key + std::to_string(at_));
  step_->SetText(std::to_string(at_) + " / " + std::to_string(Steps));
  UI::LocalizedText::Say(next_->label.Get(), at_ == Steps ? "tour.done" : "common.next");
  UI::QueltMotion::Pop(&card_->node(), 0.012f);
}

}  // namespace Quelt::Creator
