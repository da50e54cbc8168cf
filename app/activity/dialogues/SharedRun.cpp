/*
 * Keeps this device's copy of a run's record and turns it into what the person here sees. Texts
 * from the room enter through Hear, which replaces the state and has Read fetch the dialogue if it
 * isn't at hand. Show then compares the record's step with the one last shown, and either builds
 * the new step or refreshes the present one. On the driving device the driver changes the state
 * itself and calls Show from Publish. Picks and continues travel the other way, as values of the
 * player that carry the run and step.
 */
#include "app/activity/dialogues/SharedRun.h"

#include "app/activity/dialogues/DialogueMemory.h"
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/activity/motions/CharacterMotion.h"
#include "app/activity/players/QueltPlayers.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/Multiplayer.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltViewer.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;
using UI::QueltLoc;

// ---- people

int32_t SharedRun::Me() { return Net::MyNumber(); }

// Somebody whose line is down counts as not here, though the room still knows them. That is why a
// run gets a new driver before the old one has left the room.
bool SharedRun::IsHere(int32_t actor) {
  if (!Net::Online()) return true;
  const RoomPlayer* player = Net::WhoIs(actor);
  return player && !Net::IsAway(player);
}

std::string SharedRun::NameOf(int32_t actor) {
  const RoomPlayer* player = Net::WhoIs(actor);
  return player ? Net::NameOf(player) : Net::Online() ? "" : QueltLoc::Get("dialogues.play.you");
}

std::vector<int32_t> SharedRun::Present() const {
  std::vector<int32_t> here = state_.people;
  std::erase_if(here, [this](int32_t actor) { return !IsHere(actor) || HasLeft(actor); });
  return here;
}

// The value names the run that was left, so having left another talk doesn't count here.
bool SharedRun::HasLeft(int32_t actor) const { return Net::Info(Net::WhoIs(actor), LeftKey) == RunId; }

bool SharedRun::TakesPart() const { return state_.Has(Me()) && !HasLeft(Me()); }

GroupDecision::Picks SharedRun::Picks() const {
  GroupDecision::Picks picks;
  // In run ab12cd34 at step 7, the value ab12cd34|7|yes gives the reply yes, and at step 8 it
  // gives nothing. The bar at the end keeps step 1 from matching a pick of step 12.
  const std::string stamp = Stamp() + "|";
  for (int32_t actor : state_.people) {
    const RoomPlayer* player = Net::WhoIs(actor);
    // Outside a room the player is null for the person here, and their values are read all the
    // same. In a room, null means that the person is gone.
    if (Net::Online() && !player) continue;
    const std::string_view pick = Net::Info(player, PickKey);
    if (pick.starts_with(stamp)) picks[actor] = pick.substr(stamp.size());
  }
  return picks;
}

bool SharedRun::Continued() const {
  const std::string stamp = Stamp();
  // One person is enough to go on for the whole group. The value is the bare stamp, so it must
  // match in full.
  return std::ranges::any_of(state_.people, [&](int32_t actor) {
    const RoomPlayer* player = Net::WhoIs(actor);
    return (player || !Net::Online()) && Net::Info(player, ContinueKey) == stamp;
  });
}

// ---- what the person here does

void SharedRun::SendPick(const std::string& reply) {
  Net::SetInfo(Net::Me(), PickKey, Stamp() + "|" + reply);
  Multiplayer::Client().Flush();  // it may be the last that is missing
}
void SharedRun::SendContinue() {
  Net::SetInfo(Net::Me(), ContinueKey, Stamp());
  Multiplayer::Client().Flush();
}

void SharedRun::Leave() {
  // Let go before Drop, which may end the run and come back through Show: ShowEnd then finds no
  // follower to finish.
  follower_ = nullptr;
  if (state_.HasEnded()) return;
  Net::SetInfo(Net::Me(), LeftKey, RunId);
  // Takes effect here if this device drives. Otherwise the driver learns of it from LeftKey, in
  // SharedRuns::HearPlayer.
  driver_.Drop(Me());
}

bool SharedRun::MayStop() const { return QueltPlayers::HostsHere() || state_.starter == Me(); }

void SharedRun::StopForAll() {
  if (state_.HasEnded()) return;
  if (driver_.IsMine()) return driver_.End(DialogueRun::Left, DialogueRun::Neutral);
  // HearStop checks the right to do so again where the request arrives.
  Net::Request("dialogue.stop", RunId);
}

// ---- what the room says

void SharedRun::Begin(SharedState state, Dialogue dialogue) {
  state_ = std::move(state);
  def_ = std::move(dialogue);
  known_ = true;
  // Comes last, as Publish shows the run at once and needs the state and the dialogue in place.
  driver_.Publish();
}

void SharedRun::Hear(const std::string& text) {
  if (driver_.Sort(text) != SharedDriver::Heard::Newer) return;
  Reading<SharedState> read = Record::Read<SharedState>(text);
  // The state stays as it was, and the next readable record replaces it whole.
  if (!read) return Log::Warning("[Dialogues] unreadable shared state " + RunId + ": " + read.why);
  const bool first = !std::exchange(known_, true);
  state_ = std::move(*read);
  // Nothing is remembered or announced then of a talk that was over when this device first heard
  // of it.
  if (first && state_.HasEnded() && !state_.Has(Me())) endShown_ = true;  // before one came
  RememberPicks();
  if (def_ && def_->id == state_.dialogue && def_->version == state_.version) return Show();
  // One reading at a time is enough: records that come meanwhile renew the state, and Read shows
  // the newest when it is done.
  if (!reading_) Read().Forget();
}

Task<> SharedRun::Read() {
  constexpr float Again = 2;  // seconds: the group may depend on this device
  reading_ = true;
  const std::string id = state_.dialogue;
  // The wait may outlast the run. Looking it up by id also tells whether another run object has
  // taken its place.
  const auto goesOn = [this] { return SharedRuns::Find(RunId) == this && !state_.HasEnded(); };
  Dialogue read;
  for (bool said = false; !read; said = true) {
    // The version of the record is asked for first, as in talk@3, and the bare id if that gives
    // nothing.
    read = co_await QueltDialogues::Resolve(id + "@" + std::to_string(state_.version));
    if (!read) read = co_await QueltDialogues::Resolve(id);
    if (read || !goesOn()) break;
    if (!said) Log::Warning("[Dialogues] shared dialogue " + id + " could not be read; trying again");
    co_await RealSeconds(Again);
  }
  reading_ = false;
  if (!read || Ended()) co_return;
  def_ = std::move(read);
  Show();
}

// Also of steps that went by while the line was down.
void SharedRun::RememberPicks() const {
  for (const auto& [choice, offer] : state_.choices) {
    if (!offer.reply.empty()) DialogueMemory::Pick(state_.dialogue, choice, offer.reply);
  }
}

void SharedRun::Gone() {
  // Taken out of the member before Finish runs, so that whatever Finish sets off finds no follower
  // any more. A run that ended properly has given it up in ShowEnd already.
  if (const Own<DialogueRun> follower = std::exchange(follower_, {})) follower->Finish("", "");
  if (def_) DialogueStage(def_, Cast()).LookAway();
}

// ---- showing it

const DialogueLine& SharedRun::LineOf(const DialogueNode& node) const {
  // The node is a line itself and serves when the number fits no variant: with two variants, 0 and
  // 1 pick one, while -1 and 2 give the node.
  const bool varies = state_.variant >= 0 && static_cast<size_t>(state_.variant) < node.variants.size();
  return varies ? node.variants[static_cast<size_t>(state_.variant)] : node;
}

Node* SharedRun::Listener() const {
  // The speaker turns to whoever has to choose, and to the starter when nobody in particular has
  // to.
  const int32_t actor = state_.chooser ? state_.chooser : state_.starter;
  if (!Net::Online() || actor == Me()) return QueltViewer::Eye();
  const RoomPlayer* player = Net::WhoIs(actor);
  const PlayerNetworkSetup* avatar = player ? AvatarOf(player) : nullptr;
  return avatar ? &avatar->node() : nullptr;
}

void SharedRun::Show() {
  if (!def_) return;
  // Holds the run for the length of this call, even if something set off below takes it out of
  // SharedRuns.
  const Own<SharedRun> keep(this);
  if (state_.HasEnded()) return ShowEnd();
  if (TakesPart() && !follower_ && state_.phase != SharedState::Start) {
    // The step may have been marked as shown while there was no window. Forgetting it lets the new
    // follower begin with the present step.
    shownStep_ = -1;
    follower_ = QueltDialogues::Follow(def_, Cast(), *this);
  }
  const DialogueNode* node = def_->Node(state_.node);
  if (!node) return;
  // With step 4 shown, a record of step 5 builds the new step. A second record of step 5, say with
  // another chooser, just refreshes the window below.
  if (std::exchange(shownStep_, state_.step) != state_.step) return ShowStep(*node);
  if (!follower_) return;
  if (state_.phase == SharedState::Line) follower_->ShowWaits(state_.waitContinue);
  ShowPicks();
}

void SharedRun::ShowStep(const DialogueNode& node) {
  const float elapsed = SharedDriver::SecondsSince(state_.since);
  if (state_.phase == SharedState::Line) {
    const DialogueLine& line = LineOf(node);
    if (!follower_) return Watch(line);
    // A device that comes in late starts as far into the line as the others are. The time is held
    // at 0 or more, because this device's clock may lag behind the one that wrote the start.
    follower_->ShowLine({&node, &line, std::max(elapsed, 0.0f), state_.length, state_.waitContinue}, Listener());
  } else if (state_.IsChoosing()) {
    if (!follower_) return;
    std::vector<const DialogueReply*> offered;
    // Goes through the node's replies rather than the offered ids, so they keep the order of the
    // dialogue.
    for (const DialogueReply& reply : node.replies) {
      if (std::ranges::find(state_.offered, reply.id) != state_.offered.end()) offered.push_back(&reply);
    }
    follower_->ShowChoice(node, std::move(offered), Card());
  } else if (state_.phase == SharedState::Picked) {
    const DialogueReply* reply = node.Reply(state_.reply);
    QueltDialogues::ReplyPicked.Get()(state_.dialogue, node.id, state_.reply, true);
    if (!reply) return;
    DialogueRun::ReplyChosen.Get()(*def_, *reply);
    // In a room, 0 says that no single person decided. Outside one, 0 is the person here, so the
    // second case applies.
    const std::string by = !state_.by && Net::Online() ? QueltLoc::Get("dialogues.shared.group")
                           : state_.by == Me()         ? QueltLoc::Get("dialogues.play.you")
                                                       : NameOf(state_.by);
    if (follower_) follower_->ShowPicked(*reply, by);
  }
}

void SharedRun::ShowPicks() {
  // Until ShowStep has built this step there is no choice in the window whose card could be
  // renewed.
  if (follower_ && state_.IsChoosing() && shownStep_ == state_.step) follower_->ShowCard(Card());
}

void SharedRun::ShowEnd() {
  // Show may come here again with later records of the ended run, but memory and listeners get the
  // end once.
  if (!std::exchange(endShown_, true)) {
    DialogueMemory::End(state_.dialogue, state_.outcome, state_.points);
    QueltDialogues::Ended.Get()(state_.dialogue, state_.outcome, true);
  }
  if (const Own<DialogueRun> follower = std::exchange(follower_, {})) follower->Finish(state_.outcome, state_.tone);
}

// People who don't take part still see the speaker talk with the others.
void SharedRun::Watch(const DialogueLine& line) const {
  const DialogueStage stage(def_, Cast());
  const QueltCharacter* speaker = stage.SpeakerOf(line);
  if (!speaker) return;
  stage.Look(line, Listener());
  if (speaker->Motion() && !line.gesture.empty()) speaker->Motion()->Play(line.gesture, {.upperBody = true});
}

}  // namespace Quelt::Creator
