/*
 * Carries out orders that one person gives about another, and works out what each person may do.
 * Orders are kept as marks in the room's own properties, keyed by user, so they don't hang on a
 * body or a connection. Moderate writes the marks, and Weigh turns them, together with the rights
 * that front_ gives, into the flags on a peer. OnBody repeats standing orders for a new body, and
 * LiftOrders takes them back. Whoever changes a mark or empties known_ has to weigh again
 * afterwards, or the flags stay as they were.
 */
#include "rooms/wire/ShownOut.h"
#include "service/rooms/Marks.h"
#include "service/rooms/Room.h"
#include "service/rooms/RoomClock.h"

using Protocol::Tell;

namespace {

constexpr std::string_view Ban = "RPC_SetBanned", Promote = "RPC_SetAdmin";

// Orders about a person last as long as the room, whichever body he comes in.
struct Order {
  std::string_view call;
  // Builds the property key for a user. LiftOrders also calls it with an empty user to get the
  // beginning that all keys of this order share, so the user has to come last in the key.
  std::string (*mark)(std::string_view user);
};
constexpr Order Standing[] = {{"RPC_SetMuted", &Marks::Muted}, {"RPC_SetFrozen", &Marks::Frozen}};

}  // namespace

// A null value lifts the mark. Actor 0 stands for the room itself, and people hear of it only if
// SetProperties reports a change.
void Room::Mark(std::string key, RoomValue value) {
  const RoomTable changes{{std::move(key), std::move(value)}};
  if (state_->SetProperties(0, changes, {})) {
    Announce(Tell::Properties, [&](WireWriter& to) { to.Int(0).Put(changes); });
  }
}

bool Room::IsMarked(const std::string& key) const { return state_->properties().Find(std::string_view(key)); }

// Whether a call that keeps order does what it says; all others do nothing here. It is for the person who made the
// body, whoever has that now.
bool Room::Moderate(int32_t view, std::string_view name, std::string_view arguments) {
  if (!(rights_.Find(Rights::Call, name).who & Rights::Order)) return true;
  auto target = state_->places().find(Protocol::Creator(view));
  if (target == state_->places().end()) return false;
  const std::string user = target->second.user;
  const RoomValue value = WireReader(arguments).Get();
  const RoomList* list = value.As<RoomList>();
  // Stays null unless the first argument is a real bool; the orders that can be switched on and
  // off are then turned down before anything is marked.
  const bool* on = list && !list->empty() ? (*list)[0].As<bool>() : nullptr;
  if (name == Promote) {
    if (!on) return false;
    Mark(Marks::Promoted(user), *on ? RoomValue(true) : RoomValue());
  }
  for (const Order& order : Standing) {
    if (name != order.call) continue;
    if (!on) return false;
    // The second argument becomes the value of the mark, because OnBody has to send it again with
    // the order. If it is missing, an empty text still marks the person.
    const std::string by = list->size() > 1 ? (*list)[1].Or<std::string>("") : "";
    Mark(order.mark(user), *on ? RoomValue(by) : RoomValue());
  }
  if (name == Ban) {
    // Only rights from front_ protect here; a promotion within the room doesn't, and is taken away
    // with the next mark.
    if (RightsOf(user).keepsOrder) return false;
    Mark(Marks::Promoted(user), {});
    Mark(Marks::Banned(user), true);
    front_.SentOut(id(), user);
    // His program says goodbye and leaves; one that doesn't is shown out.
    loop_.After(Farewell, [self = weak_from_this(), user] {
      if (auto room = self.lock()) room->ShowOut(user);
    });
  }
  WeighAll();
  return true;
}

// Once all have left who could do it: nobody stays muted or held still for good.
void Room::LiftOrders() {
  // Somebody promoted in this room counts as well, so his presence alone keeps the orders
  // standing.
  const auto keepsOrder = [this](const auto& place) {
    return RightsOf(place.second.user).keepsOrder || IsMarked(Marks::Promoted(place.second.user));
  };
  if (std::ranges::any_of(state_->places(), keepsOrder)) return;
  std::vector<std::string> lifted;
  for (const auto& [key, value] : state_->properties()) {
    const bool stands = key.text() && std::ranges::any_of(Standing, [&](const Order& order) {
                          return key.text()->starts_with(order.mark(""));
                        });
    if (stands && !value.IsNull()) lifted.push_back(*key.text());
  }
  if (lifted.empty()) return;
  for (const auto& [actor, place] : state_->places()) {
    for (const Order& order : Standing) {
      // Compares the whole key, so only bodies of people whose own order is being lifted are told.
      if (!std::ranges::count(lifted, order.mark(place.user))) continue;
      for (const int32_t body : state_->BodiesOf(actor)) {
        std::string told;
        Protocol::Append(told, Tell::Call, [&](WireWriter& to) {
          to.Int(0).Fixed(RoomClock::Short(clock_.Now())).Int(body).Text(order.call).PutAsValue({false, std::string()});
        });
        log_.Add(told, 0, 0);
        // Otherwise the kept call that switched the order on would outlast the order.
        state_->ForgetCalls(body, [&](const RoomState::Kept& kept) { return kept.name == order.call; });
      }
    }
  }
  // The keys are moved away here, so this has to come after the loop that looks them up.
  for (std::string& key : lifted) Mark(std::move(key), {});
  WeighAll();
  Plan();
}

// His new body is told what was ordered before he left and came again.
void Room::OnBody(Peer& peer, int32_t view) {
  if (!state_->IsBody(view)) return;
  for (int32_t older : state_->BodiesOf(peer.actor)) {
    if (older != view) EndBody(peer.actor, older);
  }
  for (const Order& order : Standing) {
    const RoomValue* by = state_->properties().Find(std::string_view(order.mark(peer.user)));
    if (!by) continue;
    std::string told;
    Protocol::Append(told, Tell::Call, [&](WireWriter& to) {
      // The same shape as the call that Moderate reads: the switch first, then the text kept in
      // the mark.
      to.Int(0).Fixed(RoomClock::Short(clock_.Now())).Int(view).Text(order.call).PutAsValue({true, *by});
    });
    log_.Add(told, 0, 0);
    state_->KeepCall(view, std::string(order.call), std::move(told));
  }
  Plan();
}

// Nobody has two.
void Room::EndBody(int32_t actor, int32_t view) {
  // Serves twice: it picks out the kept spawn event of this view, and it is the content of the
  // deletion that all are told.
  const RoomTable named{{"photonviewid", view}};
  state_->ForgetEvents(Protocol::Spawned, named);
  state_->ForgetCalls(view, [](const RoomState::Kept&) { return true; });
  Announce(Tell::Event, [&](WireWriter& to) { to.Int(actor).Byte(Protocol::Deleted).Put(RoomValue(named)); });
}

void Room::ShowOut(const std::string& user) {
  // Collected first, since leaving may change the places that are being walked through.
  std::vector<int32_t> actors;
  for (auto& [actor, place] : state_->places()) {
    if (place.user == user) actors.push_back(actor);
  }
  for (int32_t actor : actors) {
    // This own pointer keeps the peer alive until OnLeave returns, even if the member lets go of
    // it.
    if (std::shared_ptr<Peer> peer = members_[actor].peer) {
      OnLeave(*peer, false);
    } else {
      Lapse(actor);
    }
  }
}

// --- What people may

const RoomRights& Room::RightsOf(const std::string& user) {
  // Asks front_ once per user and answers from known_ after that. The reference dies when
  // ReadRights empties known_, so don't hold it across that.
  auto known = known_.find(user);
  if (known == known_.end()) known = known_.emplace(user, front_.RightsOf(user, scene_)).first;
  return known->second;
}

// The actor needs a place already, as at() throws without one.
void Room::Weigh(int32_t actor) {
  Member& member = members_[actor];
  const std::string& user = state_->places().at(actor).user;
  const RoomRights& rights = RightsOf(user);
  state_->SetNew(user, rights.isNew);
  member.muted = IsMarked(Marks::Muted(user));
  if (member.peer) {
    member.peer->may = Rights::Of(rights, IsMarked(Marks::Promoted(user)));
    member.peer->frozen = IsMarked(Marks::Frozen(user));
  }
  RoomTable changes;
  for (const auto& [key, has] : ToldOf(rights)) {
    const RoomValue* told = state_->places().at(actor).properties.Find(key);
    // Only differences are sent. A key that is due but absent is set to true, one that is present
    // but no longer due is set to null, and one that is present and due is left out.
    if (bool(told) != has) changes[std::string(key)] = has ? RoomValue(true) : RoomValue();
  }
  if (!changes.empty() && state_->SetProperties(actor, changes, {}))
    Announce(Tell::Properties, [&](WireWriter& to) { to.Int(actor).Put(changes); });
}

void Room::WeighAll() {
  for (auto& [actor, member] : members_) Weigh(actor);
}

// Reads the rights at once. After ten readings within a second, the next one waits for the room's own round.
void Room::RightsChanged() {
  if (!ended_ && ++readings_ <= MostReadings) ReadRights();
}

void Room::ReadRights() {
  std::set<std::string> users, out;
  for (auto& [actor, place] : state_->places()) users.insert(place.user);
  // Must be emptied before the loop, or RightsOf would answer with the old rights.
  known_.clear();
  for (const std::string& user : users) {
    if (!RightsOf(user).enter) out.insert(user);
  }
  for (const std::string& user : out) {
    namespace Why = Protocol::ShownOut;
    // Told before ShowOut, while the connection is still there to carry the reason.
    const RoomTable why{{Why::Key, std::string(known_.at(user).gone ? Why::Deleted : Why::Closed)}};
    for (auto& [actor, member] : members_) {
      if (member.peer && !member.IsNew() && state_->places().at(actor).user == user)
        member.peer->Tell(Tell::Properties, [&](WireWriter& to) { to.Int(0).Put(why); });
    }
    ShowOut(user);
  }
  WeighAll();
}
