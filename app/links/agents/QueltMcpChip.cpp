#include "app/links/agents/QueltMcpChip.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/ClearOfCards.h"
#include "app/interface/notices/QueltStandingNotice.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/links/agents/QueltMcpLink.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

using Quelt::Creator::CreatorUI;
using namespace Quelt::UI;

namespace Quelt::Mcp {

void QueltMcpChip::Boot() {
  if (!instance) Scenes::Kept().Add("QueltMcpChip").Add<QueltMcpChip>();
}

void QueltMcpChip::OnCreate() {
  instance = this;
  QueltMcpLink::AgentActivity->Listen(this, &QueltMcpChip::OnActivity);
  QueltMcpLink::StoppedChanged->Listen(this, &QueltMcpChip::OnStopped);
  QueltStandingNotice::Others->Listen(this, &QueltMcpChip::KeepToastsBelow);
}

namespace {

constexpr float FromTop = QueltStandingNotice::From;

Rect AreaOf(const Box& card) {
  const std::array<Vector3, 4> corners = card.Corners();
  const Vector2 screen = Screen::Size();
  return ScreenPlaces::AreaOfShare({corners[0].x / screen.x, corners[0].y / screen.y,
                                    (corners[2].x - corners[0].x) / screen.x,
                                    (corners[2].y - corners[0].y) / screen.y});
}

}  // namespace

// Other notices stand at the same place, and must not hide the way to stop.
void QueltMcpChip::FindPlace() {
  constexpr float Step = 12, Lowest = 400;
  const float top = FromTop + QueltStandingNotice::Reach(), now = -card_->anchoredPosition().y;
  const Rect area = AreaOf(*card_);
  const auto isFree = [&](float down) {
    return ScreenPlaces::IsFree({area.x, area.y + down - now, area.width, area.height});
  };
  float down = top;
  while (down <= Lowest && !isFree(down)) down += Step;
  if (down > Lowest) down = top;
  if (down != now) card_->SetAnchoredPosition({0, -down});
}

void QueltMcpChip::KeepToastsBelow(float left, float& down) {
  if (!card_ || !card_->node().active()) return;
  const Rect area = AreaOf(*card_);
  if (area.right() > left) down = std::max(down, area.top());
}

void QueltMcpChip::Build() {
  Canvas& canvas = CreatorUI::Canvas("QueltMcpChipCanvas", ChipOrder);
  canvas.node().SetParent(&node());
  Box& card = CreatorUI::Card(canvas, "Chip", ColorRole::Surface, 14, 14, 8);
  CreatorUI::Loose(card);
  card.SetAnchors({0.5f, 1}).SetPivot({0.5f, 1}).SetAnchoredPosition({0, -FromTop});
  card.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  card_ = card;
  ClearOfCards::AddNotice(card);
  Box& row = CreatorUI::Row(card, "Row", 12);
  CreatorUI::Icon(row, "auto_awesome", 20, ColorRole::Accent);
  words_ = CreatorUI::Words(row, "", TextRole::BodySmall).SetWrap(false);
  auto button = [&](const char* key, const char* icon, void (*press)()) -> QueltButton& {
    return CreatorUI::Button(row, key, ButtonVariant::Secondary, icon, press, ControlSize::Small);
  };
  stop_ = button("mcp.chip.stop", "stop", &QueltMcpLink::PressStop);
  resume_ = button("mcp.chip.resume", "play_arrow", &QueltMcpLink::PressResume);
  card.node().SetActive(false);
}

void QueltMcpChip::Show(std::string_view key, const QueltLoc::Arguments& arguments) {
  if (!card_) Build();
  LocalizedText::Say(words_.Get(), key, arguments);
  ShowButtons();
  if (!card_->node().active()) card_->SetAnchoredPosition({0, -FromTop});
  card_->node().SetActive(true);
}

void QueltMcpChip::ShowButtons() {
  const bool may = QueltMcpLink::CanStop(), stopped = QueltMcpLink::Stopped();
  stop_->node().SetActive(may && !stopped);
  resume_->node().SetActive(may && stopped);
}

void QueltMcpChip::OnActivity(bool active, const std::string& name) {
  if (active) {
    hideAt_ = -1;
    Show("mcp.chip.working", {name.empty() ? QueltLoc::Get("mcp.chip.agent") : name});
  } else if (card_ && card_->node().active() && !QueltMcpLink::Stopped()) {
    hideAt_ = Clock::RealTime() + LingerSeconds;
  }
}

void QueltMcpChip::OnStopped(bool stopped) {
  hideAt_ = stopped ? -1 : Clock::RealTime();
  if (stopped) Show("mcp.chip.stopped");
}

void QueltMcpChip::OnFrame() {
  if (card_ && card_->node().active()) {
    // A play-through opens windows over the whole screen, and can be stopped there too.
    card_->node().Above<Canvas>()->SetOrder(QueltMcpPlayTest::Running() ? OverWindows : ChipOrder);
    FindPlace();
  }
  if (hideAt_ < 0 || Clock::RealTime() < hideAt_) return;
  hideAt_ = -1;
  if (card_) card_->node().SetActive(false);
}

}  // namespace Quelt::Mcp
