/*
 * Keeps the guides that are shown to the player here. Show hands its caller the owning handle and
 * lists only a reference, so a guide lasts as long as its owner holds it. For scripts that owner
 * is byScripts_: ShowFor and StopFor send notices, the handlers set up in Boot fill and empty the
 * list where these are heard, and EndWhatIsOver removes those whose task is over.
 */
#include "app/activity/guides/QueltGuide.h"

#include "app/activity/guides/GuideRunner.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltPaper.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char *ShowNotice = "guide.show", *StopNotice = "guide.stop";

struct Shown {
  std::string target;
  std::vector<std::string> aids;
  std::string until;
  FIELDS(Named("t", target), Named("a", aids), Named("u", until))
};

bool MayGuide(const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"guide_to", "guide_stop"}); }

}  // namespace

bool GuideHandle::Has(std::string_view aid) const { return std::ranges::count(aids, aid) > 0; }

Own<GuideHandle> QueltGuide::Show(std::string target, AidNames aids, std::optional<Color> colour, std::string key) {
  Own<GuideHandle> guide = Make<GuideHandle>();
  guide->target = std::move(target);
  guide->aids = std::move(aids);
  guide->colour = colour ? *colour : UI::QueltPaper::OnCards(UI::ColorRole::Accent);
  guide->key = std::move(key);
  // References to ended guides are dropped only here. Active() can hold empty ones in between, so
  // its readers must test each.
  std::erase_if(active_.Get(), [](const Ref<GuideHandle>& one) { return !one; });
  active_->emplace_back(guide);
  GuideRunner::Ensure();
  return guide;
}

void QueltGuide::ShowFor(const std::string& target, const AidNames& aids, const ForPeople::People& people,
                         const std::string& untilTask) {
  ForPeople::Tell(ShowNotice, target, Shown{target, aids, untilTask}, people);
}

void QueltGuide::EndWhatIsOver() {
  // Guides with an empty until are never asked about and stay in the list.
  std::erase_if(*byScripts_,
                [](const Own<GuideHandle>& one) { return !one->until.empty() && (*TaskIsOver)(one->until); });
}

void QueltGuide::StopFor(const ForPeople::People& people) { ForPeople::Tell(StopNotice, "", std::string("1"), people); }

void QueltGuide::Boot() {
  Net::KeepUntilHeard(StopNotice);
  ForPeople::HearAgain(ShowNotice);
  Net::OnNotice(
      ShowNotice,
      [](RoomPlayer*, const Shown& shown) {
        // Asked again, as a zone that is entered twice does, it would draw everything twice.
        std::erase_if(*byScripts_, [&](const Own<GuideHandle>& one) { return one->target == shown.target; });
        // No aids means all four, and without a colour Show takes the accent.
        byScripts_->push_back(Show(shown.target, shown.aids.empty() ? AllAids() : shown.aids, {}, Script));
        byScripts_->back()->until = shown.until;
      },
      &MayGuide);
  // Ends the script guides whatever their target; handles that others got from Show live on.
  Net::OnNotice(
      StopNotice,
      [](RoomPlayer*, const std::string&) {
        byScripts_->clear();
        ForPeople::Forget(ShowNotice);
      },
      &MayGuide);
}

}  // namespace Quelt::Creator
