/*
 * Hands an item from one player's bag to somebody near, with the room keeping it in between. For
 * the giver, Choose lists the people near, Give takes the item out and sends the offer, and
 * Answered tells the outcome. For the receiver, Boot's listener starts Ask, which opens a window,
 * while Count runs down the time and then answers no. Open offers stand in a map by id, which
 * keeps out repeats and lets all be dropped when the player leaves the room.
 */
#include "app/activity/hands/ItemGiving.h"

#include "app/activity/items/ItemDesk.h"
#include "app/activity/items/ItemFrame.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItemRoom.h"
#include "app/activity/items/QueltItems.h"
#include "app/interface/notices/PlayNotice.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/sound/QueltUISound.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/MyFeet.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::PlayNotice, UI::QueltUICue, UI::QueltUISound, UI::ToastKind;

namespace {

// Shared by the window, the countdown and Ask. Once answered is set, the countdown stops and later
// answers do nothing.
struct Offer final : Object {
  std::string id;
  ItemOnWay way;
  Own<CreatorModal> window;
  bool answered = false;

  // Only the first answer counts.
  void Answer(bool yes) {
    // Both buttons, the closing of the window and the end of the countdown all come here, and
    // hiding the window may bring one of them in again.
    if (std::exchange(answered, true)) return;
    // A yes without room in the bag is sent as a no, so the item isn't accepted where it has no
    // place.
    if (yes && QueltBag::Full(way.unit)) {
      PlayNotice::ShowKey("items.bag.full", ToastKind::Warning);
      yes = false;
    }
    Net::Request(ItemDesk::AskAnswer, ItemDesk::Answer{id, yes});
    window->Show(false);
  }
  // Ends the offer without sending an answer. Ask may still be waiting for the kind, and then
  // there is no window yet.
  void Forget() {
    answered = true;
    if (window) window->Show(false);
  }
};

PerRun<Own<CreatorModal>> chooser;
PerRun<std::map<std::string, Own<Offer>>> offers;  // to the player here, by their ids

// Holds the offer itself so that it lasts until the end, but only a Ref to the label, which may go
// earlier.
Task<> Count(Own<Offer> offer, Ref<Label> words) {
  constexpr float Step = 0.25f;  // metres
  // Ten seconds make 40 steps, so an answer ends the loop within a quarter of a second. Rounding
  // up shows 10 at 9.75 and 1 at 0.25, so 0 isn't shown.
  for (float left = ItemGiving::Seconds; left > 0 && !offer->answered; left -= Step) {
    if (words) words->SetText(UI::QueltLoc::Get("items.give.left", {static_cast<int>(std::ceil(left))}));
    co_await RealSeconds(Step);
  }
  // Has no effect if an answer was given. The entry is removed in either case, which frees the id.
  offer->Answer(false);
  offers->erase(offer->id);
}

Task<> Ask(std::string id, ItemOnWay way) {
  if (offers->contains(id)) co_return;
  // Entered in the map before the first wait, so that a repeated offer is dropped and leaving the
  // room reaches this one too.
  Own<Offer> offer = (*offers)[id] = Make<Offer>();
  offer->id = id;
  offer->way = way;
  // The room waits a little longer than the window: what takes long to be fetched is shown later.
  constexpr double Patience = 1.5;  // seconds
  Task<QueltItems::Typed> coming = QueltItems::Resolve(way.unit.type);
  for (const double until = Clock::RealTime() + Patience; !coming.Done() && Clock::RealTime() < until;)
    co_await NextFrame();
  if (offer->answered) {  // who has left the room is asked nothing
    // Count hasn't started yet and would otherwise remove the entry, so it is done here.
    offers->erase(id);
    co_return;
  }
  // Remembers which way was taken, because the task is awaited just once: at once if it is done,
  // or after the window is open.
  const bool late = !coming.Done();
  QueltItems::Typed def;
  if (!late) def = co_await coming;
  offer->window = CreatorUI::MakeModal("QueltItemOffer", "", 520, 0, false, CreatorUI::ModalOrder + 4);
  CreatorModal& modal = *offer->window;
  PlayPaper::Under(modal);
  modal.InPlay();
  modal.title->SetText(UI::QueltLoc::Get("items.give.offerTitle"));
  // The callbacks hold a plain pointer and are tied to the offer; Count's own hold keeps it there
  // while the window is open.
  modal.Closing.Listen(offer.Get(), [offer = offer.Get()] { offer->Answer(false); });
  Box& row = CreatorUI::Row(*modal.body, "Offer", 14, 72);
  Box& picture = CreatorUI::Card(row, "Picture", ColorRole::SurfaceSunken, 12, 0, 0);
  UI::QueltUIFactory::Size(picture, 72, 72, 0, 0);
  ItemFrame::Fill(picture, def, 48);
  const RoomPlayer* giver = Net::WhoIs(way.from);
  // Used twice: with "…" while the kind is still unknown, and again with the name once it has
  // come. A giver who has left has an empty name.
  const auto say = [by = giver ? Net::NameOf(giver) : ""](const QueltItems::Typed& item) {
    return UI::QueltLoc::Get("items.give.offer", {by, item ? item->Name() : "…"});
  };
  Label& words = CreatorUI::Words(row, say(def));
  words.SetWrap(true);
  UI::QueltUIFactory::FillWidth(words);
  Label& left = CreatorUI::Words(*modal.footer, "", TextRole::BodySmall, ColorRole::TextMuted);
  CreatorUI::Spring(*modal.footer);
  CreatorUI::Button(*modal.footer, "items.give.no", ButtonVariant::Secondary, "",
                    {offer.Get(), [offer = offer.Get()] { offer->Answer(false); }});
  CreatorUI::Button(*modal.footer, "items.give.accept", ButtonVariant::Primary, "check",
                    {offer.Get(), [offer = offer.Get()] { offer->Answer(true); }});
  modal.Show(true);
  QueltUISound::Play(QueltUICue::Notify);
  // Starts only once the window shows, so waiting for the kind takes nothing from the time to
  // answer.
  Count(offer, left).Forget();
  if (!late) co_return;
  // The window may close during the next wait. From there on only these Refs may be used, not the
  // plain references above.
  const Ref<Box> frame(picture);
  const Ref<Label> said(words);
  def = co_await coming;
  if (!def || !frame || !said) co_return;
  said->SetText(say(def));
  CreatorUI::Clear(*frame);
  ItemFrame::Fill(*frame, def, 48);
}

// Somebody who has left since is named by number, such as "#12". Only a yes raises Given, which
// the trigger for given items listens to.
void Answered(RoomPlayer*, const ItemDesk::OfferAnswered& answer) {
  const RoomPlayer* who = Net::WhoIs(answer.by);
  const std::string name = who ? Net::NameOf(who) : "#" + std::to_string(answer.by);
  PlayNotice::ShowKeyWith(answer.ok     ? "items.give.accepted"
                          : answer.late ? "items.give.noAnswer"
                                        : "items.give.declined",
                          answer.ok ? ToastKind::Success : ToastKind::Info, {name});
  if (answer.ok) (*ItemGiving::Given)(answer.unit, answer.by);
}

}  // namespace

// Measures in a straight line, height included, from the feet of the player here. Without feet
// nobody is near, and players without an avatar are left out.
std::vector<RoomPlayer*> ItemGiving::Nearby() {
  std::vector<RoomPlayer*> near;
  const std::optional<Vector3> feet = MyFeet();
  if (!feet) return near;
  for (RoomPlayer* player : Net::Everyone()) {
    const PlayerNetworkSetup* avatar = player == Net::Me() ? nullptr : AvatarOf(player);
    if (avatar && Distance(avatar->node().position(), *feet) <= Near) near.push_back(player);
  }
  return near;
}

void ItemGiving::Choose(int slot) {
  const std::vector<BagSlot>& slots = QueltBag::Contents();
  if (slot < 0 || slot >= static_cast<int>(slots.size())) return;
  const ItemUnit unit = slots[static_cast<size_t>(slot)].back();  // the bag may change while one chooses
  const std::vector<RoomPlayer*> near = Nearby();
  if (near.empty()) return PlayNotice::ShowKey("items.give.nobody");
  // Made anew each time, because the people near differ from one opening to the next.
  chooser = CreatorUI::MakeModal("QueltItemGive", "items.give.title", 480, 0, true, CreatorUI::ModalOrder + 3);
  CreatorModal& modal = **chooser;
  PlayPaper::Under(modal);
  modal.InPlay();
  const auto close = [] { (*chooser)->Show(false); };
  modal.Closing.Listen(Action<>(close));
  CreatorUI::Hint(*modal.body, "items.give.hint");
  for (RoomPlayer* player : near) {
    QueltButton& button = CreatorUI::Button(*modal.body, "", ButtonVariant::Secondary, "person",
                                            Action<>([close, unit, actor = player->actor, name = Net::NameOf(player)] {
                                              close();
                                              if (RoomPlayer* to = Net::WhoIs(actor)) return Give(unit, *to);
                                              PlayNotice::ShowKeyWith("world.left", ToastKind::Info, {name});
                                            }));
    if (button.label) button.label->SetText(Net::NameOf(player));
    UI::QueltUIFactory::FillWidth(button);
  }
  CreatorUI::Spring(*modal.footer);
  CreatorUI::Button(*modal.footer, "common.cancel", ButtonVariant::Secondary, "", Action<>(close));
  modal.Show(true);
}

// From here on the room has it: if the line drops now, it still arrives, or comes back.
void ItemGiving::Give(const ItemUnit& wanted, RoomPlayer& to) {
  const std::vector<BagSlot>& slots = QueltBag::Contents();
  // The slot is searched anew, as it may have moved since the choice. If no slot has the unit
  // last, nothing is sent.
  const auto slot = std::ranges::find_if(slots, [&](const BagSlot& one) { return one.back().SameAs(wanted); });
  if (slot == slots.end()) return;
  // False keeps it out of the hand: it goes straight from the bag to the room.
  const std::optional<ItemUnit> unit = QueltBag::TakeOut(static_cast<int>(slot - slots.begin()), false);
  // The short random id ties the offer to its answer. The giver's position goes along, or zero
  // when there are no feet.
  Net::Request(ItemDesk::AskGive, ItemDesk::Offer{Secure::HexId().substr(0, 10), *unit, to.actor,
                                                  ItemDecision::Written(MyFeet().value_or(Vector3{}))});
  PlayNotice::ShowKeyWith("items.give.sent", ToastKind::Info, {Net::NameOf(&to)});
}

void ItemGiving::Boot() {
  // The room takes back what was offered to somebody who has left.
  Net::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (in) return;
    // Forget leaves the map alone, so the loop can go on; Count or Ask removes each entry
    // afterwards.
    for (const auto& [id, offer] : *offers) offer->Forget();
  }));
  Net::OnNotice(ItemDesk::Answered, &Answered, &Net::Anybody);
  QueltItemRoom::Offered->Listen(Action<const std::string&, const ItemOnWay&>(
      [](const std::string& id, const ItemOnWay& way) { Ask(id, way).Forget(); }));
}

}  // namespace Quelt::Creator
