/*
 * Links an object to its number in the client and carries its calls and questions of ownership
 * over the line. SetId enters the view in the client's map, and without a number or a room nothing
 * is sent. A call either runs here at once or waits for the room to tell it in order. Those to be
 * kept in order stay in untold_ until NoteHeard sees them come back, and CallAgain repeats the
 * rest after a dropped line.
 */
#include "rooms/RoomView.h"

#include "base/Log.h"
#include "base/Waiting.h"
#include "rooms/RoomClient.h"

using Protocol::Say;

Calls::Outcome Calls::Run(std::string_view name, const RoomList& arguments, const SentBy& by) const {
  // The prefix is cut off and remembered as play, so actions are registered under the bare name.
  if (name.starts_with(ByPlay)) {
    SentBy player = by;
    player.play = true;
    return Run(name.substr(ByPlay.size()), arguments, player);
  }
  // Done here means only that the call is queued. Whether anything answers to it shows when GoOn
  // runs it.
  if (waits_) {
    // The caller may leave meanwhile.
    waiting_.push_back([this, name = std::string(name), arguments, by, sender = Own<RoomPlayer>(by.sender)] {
      if (Run(name, arguments, by) != Outcome::Done) Log::Warning("[Calls] \"" + name + "\" was called in vain.");
    });
    return Outcome::Done;
  }
  Outcome outcome = Outcome::Unknown;
  // By index and with the size read anew, as the list may grow during an action.
  for (size_t i = 0; i < entries_.size(); ++i) {
    if (entries_[i].name != name || !entries_[i].action) continue;
    auto action = entries_[i].action;  // it may add others while it runs
    bool fits = false;
    try {
      action(arguments, by, fits);
    } catch (...) {
      LogEscaped(std::string(name).c_str(), std::current_exception());
    }
    // One action that fits is enough for Done. Unfit means that the name was found but no
    // arguments suited, Unknown that there was no such name. An action that throws after setting
    // fits still counts.
    if (fits) outcome = Outcome::Done;
    if (!fits && outcome == Outcome::Unknown) outcome = Outcome::Unfit;
  }
  return outcome;
}

void Calls::GoOn() {
  // Must come first, or Run would only queue the calls again.
  waits_ = false;
  for (const Action<>& call : std::exchange(waiting_, {})) call();
}

// Takes the view out of the client's map, which holds a plain pointer to it.
RoomView::~RoomView() { SetId(0); }

void RoomView::SetId(int32_t id) {
  if (id == id_) return;
  // What was heard or is still untold belongs to the old number.
  ForgetHeard();
  auto& views = client_.views_;
  // Where the number was taken already, the entry is another view's and has to stay.
  if (auto found = views.find(id_); found != views.end() && found->second == this) views.erase(found);
  id_ = id;
  if (!id) return;
  if (!views.emplace(id, this).second)
    Log::Warning("[RoomView] The number " + std::to_string(id) + " is taken already.");
  // Taking and holding may have been set before there was a number, when nothing could be sent. So
  // they are told now.
  if (taking_ != Taking::OwnerAnswers) SetTaking(taking_);
  if (held_) Hold(true);
}

void RoomView::TakeFixed(int32_t id) {
  const RoomView* other = client_.FindView(id);
  Expect(!other || other == this, "The fixed number " + std::to_string(id) + " is taken twice");
  SetId(id);
}

int32_t RoomView::owner() const { return client_.owners_.Of(id_); }

int32_t RoomView::creator() const { return Protocol::Creator(id_); }

bool RoomView::IsMine() const {
  // Outside a room, an object without a number counts as one's own.
  return client_.room() ? client_.ActingOwner(id_) == client_.me().actor : id_ == 0 || owner() == client_.me().actor;
}

void RoomView::AskForIt() {
  if (!id_ || !client_.room() || owner() == client_.me().actor) return;
  if (taking_ == Taking::Free) return GiveTo(client_.me().actor);
  client_.Say(Say::AskOwner, [&](WireWriter& to) { to.Int(id_); });
}

void RoomView::GiveTo(int32_t actor) {
  if (!id_ || !client_.room()) return;
  client_.Say(Say::GiveOwner, [&](WireWriter& to) { to.Int(id_).Int(actor); });
  // A client that takes a free object moves it from this moment on; the others hear of it soon.
  if (taking_ == Taking::Free && actor == client_.me().actor) client_.OnOwner(id_, actor);
}

void RoomView::SetTaking(Taking taking) {
  taking_ = taking;
  if (!id_ || !client_.room() || !(IsMine() || client_.IsMaster())) return;
  // The room makes no difference between RoomAnswers and Free: both go out as 1. Only the client
  // that takes the object treats them differently, in GiveTo.
  client_.Say(Say::FreeForAll, [&](WireWriter& to) { to.Byte(taking != Taking::OwnerAnswers).Count(1).Int(id_); });
}

void RoomView::Hold(bool held) {
  held_ = held;
  if (id_ && client_.room() && IsMine()) client_.Say(Say::Hold, [&](WireWriter& to) { to.Byte(held).Int(id_); });
}

void RoomView::Send(CallTo to, int32_t actor, std::string_view name, RoomList arguments) {
  if (!client_.room() || !id_) {
    Log::Warning("[RoomView] \"" + std::string(name) + "\" was called outside a room; nobody hears it.");
    return;
  }
  bool kept = to == CallTo::EveryoneKept || to == CallTo::EveryoneInOrderKept || to == CallTo::OthersKept;
  // For Everyone the room tells only the others, and the call runs here at the end.
  // EveryoneInOrder goes to all, us included, and so doesn't run here before the room tells it.
  bool here = to == CallTo::Everyone || to == CallTo::EveryoneKept;
  auto receivers = to == CallTo::Master                                                 ? Protocol::To::Master
                   : to == CallTo::One                                                  ? Protocol::To::Some
                   : to == CallTo::EveryoneInOrder || to == CallTo::EveryoneInOrderKept ? Protocol::To::All
                                                                                        : Protocol::To::Others;
  if (to == CallTo::EveryoneInOrderKept) {
    // Counts for just the next call of this kind. After ForgetCalls("Pose", 500), a "Pose" is
    // noted as alone and said at 500; with another name first, neither is.
    const auto forgotten = std::exchange(forgotten_, {});
    const bool alone = forgotten.name == name;
    untold_.push_back({std::string(name), arguments, alone, alone ? forgotten.saidAt : client_.Now()});
  }
  client_.Say(Say::Call, [&](WireWriter& writer) {
    writer.Int(id_).Text(name).Byte(static_cast<uint8_t>(receivers));
    if (to == CallTo::One) writer.Int(actor);
    writer.Byte(kept).PutAsValue(arguments);
  });
  // Comes after the sending, so whatever the action sends follows this call on the line.
  if (here) client_.Run(*this, name, arguments, {&client_.me(), client_.Now(), this});
}

void RoomView::ForgetCalls(std::string_view name, uint64_t saidAt) {
  DontCallAgain(name);
  if (!saidAt) saidAt = client_.Now();
  // Noted even outside a room, so that the next kept call by this name knows that it replaces the
  // earlier ones.
  forgotten_ = {std::string(name), saidAt};
  if (!client_.room() || !id_) return;
  client_.Say(Say::ForgetCalls, [&](WireWriter& to) { to.Int(id_).Byte(1).Text(name).Fixed(saidAt); });
}

void RoomView::ForgetAllCalls() {
  untold_.clear();
  if (client_.room() && id_) client_.Say(Say::ForgetCalls, [&](WireWriter& to) { to.Int(id_).Byte(0).Text({}); });
}

// --- Over a dropped line

void RoomView::CallAgain() {
  // Needs a room and a number, since Send drops the call otherwise. The list is emptied first
  // because ForgetCalls erases from it and Send adds to it. ForgetCalls also hands the old time on
  // to Send, so a call keeps its age if the line drops again.
  for (Untold& call : std::exchange(untold_, {})) {
    if (call.alone) ForgetCalls(call.name, call.at);
    Send(CallTo::EveryoneInOrderKept, 0, call.name, std::move(call.arguments));
  }
}

void RoomView::CallWhenBack(std::string_view name, RoomList arguments, uint64_t saidAt) {
  DontCallAgain(name);
  // At most one call by this name is left, and being alone it makes CallAgain have the earlier
  // ones forgotten first.
  untold_.push_back({std::string(name), std::move(arguments), true, saidAt ? saidAt : client_.Now()});
}

void RoomView::DontCallAgain(std::string_view name) {
  std::erase_if(untold_, [&](const Untold& call) { return call.name == name; });
}

bool RoomView::IsUntold(std::string_view name) const {
  return std::ranges::find(untold_, name, &Untold::name) != untold_.end();
}

void RoomView::ForgetHeard() {
  untold_.clear();
  heard_.clear();
  forgotten_ = {};
}

std::vector<RoomView::Untold>::const_iterator RoomView::FindUntold(std::string_view name,
                                                                   const RoomList& arguments) const {
  // The room may have told it as a deed of play.
  auto same = [&](std::string_view said) {
    return name == said || (name.starts_with(Calls::ByPlay) && name.substr(Calls::ByPlay.size()) == said);
  };
  return std::ranges::find_if(untold_,
                              [&](const Untold& call) { return same(call.name) && call.arguments == arguments; });
}

// Our own ran here when they were made, but for those that the room was to tell first.
bool RoomView::Heard(size_t record, bool ours, std::string_view name, const RoomList& arguments) const {
  // Ask this before NoteHeard, which takes our call off the list and so makes it count as heard.
  if (ours) return FindUntold(name, arguments) == untold_.end();
  auto known = heard_.find(std::string(name));
  return known != heard_.end() && std::ranges::find(known->second, record) != known->second.end();
}

void RoomView::NoteHeard(size_t record, bool ours, std::string_view name, const RoomList& arguments, uint64_t at) {
  if (!ours) {
    std::deque<size_t>& known = heard_[std::string(name)];
    known.push_back(record);
    // The 33rd record of a name pushes out its oldest.
    if (known.size() > MostHeard) known.pop_front();
    // Their later call replaces ours that hasn't been told yet.
    std::erase_if(untold_, [&](const Untold& call) { return call.alone && call.name == name && call.at < at; });
  } else if (auto told = FindUntold(name, arguments); told != untold_.end()) {
    // Only the first match goes, so two equal calls need to be told twice.
    untold_.erase(told);
  }
}
