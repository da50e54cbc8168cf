/*
 * Shows a small card while an agent works or is stopped, with a button to stop it or let it go on.
 * It listens to two events of QueltMcpLink, which set the words and the time to hide; OnFrame
 * carries out the hiding and keeps the buttons and the drawing order up to date. The card is built
 * when it is first shown, so card_ may be empty until then.
 */
#include "app/links/agents/QueltMcpChip.h"

#include "app/interface/kit/LocalizedText.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/screen/QueltPhoneSize.h"
#include "app/links/agents/QueltMcpLink.h"
#include "app/links/agents/play/QueltMcpPlayTest.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

using Quelt::Creator::CreatorUI;
using namespace Quelt::UI;

namespace Quelt::Mcp {

void QueltMcpChip::Boot() {
  // The node goes into the kept scene, and a second call of Boot adds no second chip.
  if (!instance) Scenes::Kept().Add("QueltMcpChip").Add<QueltMcpChip>();
}

void QueltMcpChip::OnCreate() {
  instance = this;
  QueltMcpLink::AgentActivity->Listen(this, &QueltMcpChip::OnActivity);
  QueltMcpLink::StoppedChanged->Listen(this, &QueltMcpChip::OnStopped);
}

void QueltMcpChip::Build() {
  Canvas& canvas = CreatorUI::Canvas("QueltMcpChipCanvas", ChipOrder);
  canvas.node().SetParent(&node());
  Box& card = CreatorUI::Card(canvas, "Chip", ColorRole::Surface, 14, 14, 8);
  CreatorUI::Loose(card);
  card.node().Add<ContentFitter>().SetWidth(ContentFitter::Preferred).SetHeight(ContentFitter::Preferred);
  // The card takes on half of the phone's growth: with a growth of 1.4 it is scaled by 1.2.
  card.node().SetLocalScale(One * ((1 + QueltPhoneSize::Growth()) / 2));
  card_ = card;
  // Nothing may hide the way to stop.
  ScreenPieces::Add(card, {.rank = ScreenRank::Standing,
                           .spots = {{.corner = {0.5f, 1}, .inwards = {0, 100}, .aside = 600, .down = 400}},
                           .covers = true});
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
  card_->node().SetActive(true);
}

void QueltMcpChip::ShowButtons() {
  const bool may = QueltMcpLink::CanStop(), stopped = QueltMcpLink::Stopped();
  // At most one of the two buttons is shown, and neither to someone who may not stop the agent.
  stop_->node().SetActive(may && !stopped);
  resume_->node().SetActive(may && stopped);
}

void QueltMcpChip::OnActivity(bool active, const std::string& name) {
  if (active) {
    // Below 0 means that no hiding is planned. New work has to clear the time left by the last, or
    // the card would vanish in the middle of it.
    hideAt_ = -1;
    Show("mcp.chip.working", {name.empty() ? QueltLoc::Get("mcp.chip.agent") : name});
  } else if (card_ && card_->node().active() && !QueltMcpLink::Stopped()) {
    // The card lingers for 2.5 seconds, so short pauses between two pieces of work don't make it
    // flicker. While stopped it stays, as it holds the button to go on.
    hideAt_ = Clock::RealTime() + LingerSeconds;
  }
}

void QueltMcpChip::OnStopped(bool stopped) {
  // Going on sets the time to now, so the next OnFrame hides the card unless an agent starts to
  // work before that.
  hideAt_ = stopped ? -1 : Clock::RealTime();
  if (stopped) Show("mcp.chip.stopped");
}

void QueltMcpChip::OnFrame() {
  // A play-through opens windows over the whole screen, and can be stopped there too.
  if (card_ && card_->node().active()) {
    card_->node().Above<Canvas>()->SetOrder(QueltMcpPlayTest::Running() ? OverWindows : ChipOrder);
    ShowButtons();  // the room may say later who may stop it
  }
  if (hideAt_ < 0 || Clock::RealTime() < hideAt_) return;
  hideAt_ = -1;
  if (card_) card_->node().SetActive(false);
}

}  // namespace Quelt::Mcp
