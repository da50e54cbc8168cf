/*
 * Shows cards at the side of the screen for the hunts that run, and drives what hunts show in the
 * space. Events and a check four times a second only set a flag; the next step of OnFrame then
 * rebuilds all cards at once, so many changes in one frame cost one redraw. Headsets get no cards
 * and use the line from OnWrist instead.
 */
#include "app/activity/hunts/HuntCard.h"

#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/ProgressBar.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/screen/DeviceManager.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;
using UI::ScreenPlace, UI::ScreenPlaces;

namespace {
// A hunt that asks for nothing doesn't count as running, so it gets neither a card nor a line on
// the wrist.
bool Runs(const QueltHunt* hunt) { return hunt->Total() >= 1 && hunt->Running(); }
}  // namespace

void HuntCard::OnCreate() {
  const auto stale = [this] { stale_ = true; };
  QueltHunt::Changed->Listen(this, stale);
  QueltHunt::ProgressChanged->Listen(this, stale);
  QueltLoc::Changed().Listen(this, stale);
  QueltPlayers::SetupChanged->Listen(this, stale);
}

// LookAfterAll is called before anything asks about headsets or the network, so marks and rings
// are kept up where no cards are drawn. The number of running hunts is compared because a hunt may
// start or stop without one of the events.
void HuntCard::OnFrame() {
  if (Clock::RealTime() >= next_) {
    next_ = Clock::RealTime() + 0.25;
    QueltHunt::LookAfterAll();
    const auto running = static_cast<size_t>(std::ranges::count_if(QueltHunt::Present(), &Runs));
    if (std::exchange(running_, running) != running) stale_ = true;
  }
  if (std::exchange(stale_, false)) Redraw();
}

void HuntCard::Redraw() {
  // The list is emptied before the cards are destroyed, and a card that is already gone is
  // skipped. Clearing comes before the early return, so going offline also removes what was shown.
  for (const Ref<UI::ScreenCard>& card : std::exchange(cards_, {})) {
    if (card) DestroyNow(card->node());
  }
  if (!QueltCreatorNet::Online() || DeviceManager::IsHeadset()) return;
  std::vector<const QueltHunt*> hunts;
  std::ranges::copy_if(QueltHunt::Present(), std::back_inserter(hunts), &Runs);
  // A finished one doesn't take the place of one that people still play.
  std::ranges::stable_partition(hunts, [](const QueltHunt* hunt) { return !hunt->IsDone(); });
  // Cut only after the sorting: with A done and B and C still open, the order becomes B, C, A, and
  // A is dropped.
  if (hunts.size() > Most) hunts.resize(Most);
  for (const QueltHunt* hunt : hunts) {
    UI::ScreenCard& card = ScreenPlaces::Add(ScreenPlace::Right, "Hunt_" + hunt->Id());
    Fill(card, *hunt);
    cards_.emplace_back(card);
  }
}

void HuntCard::Fill(UI::ScreenCard& card, const QueltHunt& hunt) {
  const int found = hunt.FoundCount(), total = hunt.Total();
  const std::string figure = std::to_string(found) + " / " + std::to_string(total);
  const char* icon = found < total ? "explore" : "check_circle";
  card.SetShort(icon, figure, hunt.Title());
  card.body().Get<ColumnLayout>()->SetPadding({14, 14, 8, 12});
  const auto fit = [](Label& words, float most) {  // the card is no wider than they need
    words.SetWrap(false).SetOverflow(Overflow::Ellipsis);
    Factory::Size(words, std::min(std::ceil(words.Preferred().x), most), -1, 0);
  };

  Box& head = CreatorUI::Row(card.body(), "Head", 8, 26);
  CreatorUI::Icon(head, icon, 20, ColorRole::TextSecondary);
  Label& title = CreatorUI::Words(head, hunt.Title(), TextRole::BodyStrong);
  fit(title, 200);
  CreatorUI::Words(head, figure, TextRole::BodyStrong, ColorRole::TextSecondary).SetWrap(false);
  Factory::Size(head, -1, 26, 0);

  auto& bar =
      UI::ProgressBar::Add(card.body(), "Bar", static_cast<float>(found) / static_cast<float>(std::max(total, 1)));
  // The bar takes its width from the head, so the head has to be filled and sized first.
  Factory::Size(bar, Layout::Preferred(head, 0), -1, 0);

  const std::string& scope = hunt.block().scope;
  if (scope == HuntBlock::Each) return;  // what others find is nothing to who hunts alone
  const std::string_view team = scope == HuntBlock::Team ? QueltPlayers::TeamOf() : "";
  std::string words = team.empty() ? QueltLoc::Get("items.hunt.scope." + scope) : QueltPlayers::TeamName(team);
  // The last finder may be unknown here, for instance after leaving; then the line names only the
  // scope or team.
  const RoomPlayer* last = QueltCreatorNet::WhoIs(hunt.Progress().last);
  if (last) words += " · " + QueltLoc::Get("items.hunt.lastBy", {QueltCreatorNet::NameOf(last)});
  fit(CreatorUI::Words(card.body(), words, TextRole::Caption, ColorRole::TextSecondary), 260);
}

// Gives an empty text when no running hunt is left to finish.
std::string HuntCard::OnWrist() {
  for (const QueltHunt* hunt : QueltHunt::Present()) {
    if (Runs(hunt) && !hunt->IsDone())
      return QueltLoc::Get("items.hunt.wrist", {hunt->Title(), hunt->FoundCount(), hunt->Total()});
  }
  return {};
}

}  // namespace Quelt::Creator
