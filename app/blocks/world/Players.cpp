/*
 * Lets scripts teleport players, hold them still and show them messages. The commands send
 * effects, and the Apply functions act on the player of the device where these arrive. Messages
 * wait in one queue that a single ReadOn works off; leaving the room empties it and completes
 * every waiting task, so no script hangs on a message that won't be read. A message that its
 * script waits for skips the effect and joins the queue directly.
 */
#include <deque>

#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/language/ScriptText.h"
#include "app/blocks/world/FreezePlayer.h"
#include "app/blocks/world/TeleportPlayer.h"
#include "app/blocks/world/World.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/questions/UnaskedQuestion.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/QueltMaterialize.h"
#include "app/space/nodes/UseWords.h"
#include "base/AlongGround.h"
#include "base/Text.h"

using Quelt::UI::Answer;
using Quelt::UI::QueltLoc;
using Quelt::UI::QueltParts;
using Quelt::UI::QueltPopup;
using Quelt::UI::UnaskedQuestion;

namespace {

// Names TriggeringPlayer as the fallback, where the other effects take ParseAudience's own
// default.
Audience ForPlayers(const Choice& audience) {
  return ScriptAuthority::ParseAudience(audience, Audience::TriggeringPlayer);
}

// ---- teleporting

std::optional<Bounds> Solid(const Node& thing) {
  // Colliders that are off don't count, and the drawn bounds are used only when no collider is
  // left. With neither, nothing comes back.
  std::optional<Bounds> box;
  for (const Collider* part : QueltParts::Colliders(&thing)) {
    if (!part->ActiveAndEnabled()) continue;
    Bounds one = part->bounds();
    if (box)
      box->Add(one);
    else
      box = one;
  }
  Bounds drawn;
  if (!box && QueltParts::DrawnBounds(&thing, drawn)) box = drawn;
  return box;
}

// On what is flat, beside what is not.
Vector3 StandingPlace(const Node& thing, Vector3 from) {
  std::optional<Bounds> box = Solid(thing);
  if (!box) return thing.position();
  Vector3 center = box->center(), half = box->size() * 0.5f;
  // A box less than 0.5 high counts as flat: with its top at 1, the player stands at 1.05 above
  // the centre.
  if (half.y * 2 < 0.5f) return {center.x, box->max.y + 0.05f, center.z};
  // Keeps to the side the player comes from; the thing's backward heading is handed over as the
  // fallback.
  const Vector3 away = HeadingOf(from - center, HeadingOf(-thing.forward()));
  // For a box 2 wide and 1 deep that is 1 + 0.8 = 1.8 from the centre, just above its bottom.
  return Vector3{center.x, box->min.y + 0.05f, center.z} + away * (std::max(half.x, half.z) + 0.8f);
}

void Teleport(ScriptRun run, Choice audience, Choice target) {
  if (Node* thing = run.Target(target, "Teleport")) {
    // Sends the thing's key and not a place, since each device works out the place from where its
    // own player stands.
    ScriptEffects::Send("teleport", SceneTargets::KeyOf(thing), ForPlayers(audience), &run);
  }
}

void ApplyTeleport(const std::string& key, const ScriptRun&) {
  if (Node* thing = SceneTargets::Find(key)) TeleportPlayer::To(*thing);
}

// ---- holding still

void Freeze(ScriptRun run, Choice action, Choice audience) {
  // Only a word that begins with "unfreeze" lets go; any other, an empty one too, holds the
  // player.
  bool lets = Text::Lower(Text::Trim(action)).starts_with("unfreeze");
  ScriptEffects::Send("freeze", lets ? "0" : "1", ForPlayers(audience), &run);
}

void ApplyFreeze(const std::string& payload, const ScriptRun&) { FreezePlayer::Set(payload == "1"); }

// ---- messages

// People read one after another. What a loop says again and again waits only once.
PerRun<std::deque<std::pair<std::string, TaskSource<>>>> messages;

PerRun<int> rooms;  // counts those that were left: their messages are no longer asked
PerRun<bool> isAsking;

Task<> ReadOn() {
  // Remembered to be compared after each wait: once the room was left, the queue is no longer this
  // reader's, and a new ReadOn may be at work on it.
  const int room = *rooms;
  while (!messages->empty()) {
    // Copied, because the queue may be emptied during the waits below.
    const std::string text = messages->front().first;
    Answer answer = Answer::Replaced;
    do {  // again, if something more urgent took its place
      co_await QueltPopup::Free();
      if (room != *rooms) co_return;
      // True only while the question is up, so that ForgetMessages closes a popup only if it shows
      // one of these messages.
      isAsking = true;
      answer = co_await UnaskedQuestion::Ask(
          {.title = QueltLoc::Get("cobble.message.title"), .message = text, .confirm = QueltLoc::Get("common.ok")});
      // Leaves isAsking as it is: ForgetMessages has cleared it already, and by now it may belong
      // to a newer reader.
      if (room != *rooms) co_return;
      isAsking = false;
    } while (answer == Answer::Replaced && QueltPopup::IsOpen() && PlayerNetworkSetup::Instance);
    // Taken off the queue before it completes. Whoever wakes up may show the same text again, and
    // would otherwise join the message that was just read.
    TaskSource<> read = std::move(messages->front().second);
    messages->pop_front();
    read.Complete();
  }
}

// They are about the room that was left.
void ForgetMessages(bool in) {
  if (in || messages->empty()) return;
  // Raised before any task completes, so that the reader under way finds its room gone.
  ++rooms.Get();
  // The queue is swapped for an empty one first, so a script that goes on and shows something
  // doesn't change the list being walked.
  for (auto& [text, read] : std::exchange(*messages, {})) read.Complete();
  if (std::exchange(isAsking.Get(), false)) QueltPopup::Close();
}

// Done when it was read.
Task<> Show(const std::string& text) {
  auto& waiting = *messages;
  // A text that is already waiting shares its task, so both callers go on when it is read once.
  if (auto same = std::ranges::find(waiting, text, [](const auto& one) { return one.first; }); same != waiting.end())
    return same->second.task();
  waiting.emplace_back(text, TaskSource<>());
  const Task<> read = waiting.back().second.task();
  // Only the first message starts a reader; with two or more waiting, one is at work already.
  if (waiting.size() == 1) ReadOn().Forget();
  return read;
}

// Waits only for the player of this device who caused it: nobody else can answer for them.
Task<> ShowMessage(ScriptRun run, std::string message, Choice audience, std::optional<Choice> wait) {
  std::string text = ScriptText::Fill(message, run);
  if (Text::IsBlank(text)) co_return;
  Audience reached = ForPlayers(audience);
  // Waiting needs all of it: the choice to wait, the triggering player as audience, an actor other
  // than 0, and a trigger on this device. Otherwise the message is sent and the script goes on at
  // once.
  if (!WaitChosen(wait) || reached != Audience::TriggeringPlayer || run.TriggerActor == 0 || !run.TriggeredHere()) {
    ScriptEffects::Send("message", text, reached, &run);
    co_return;
  }
  // The wait is tied to the run's token, but nothing here takes the message itself out of the
  // queue.
  co_await Show(text).Until(run.Token);
}

void ApplyMessage(const std::string& text, const ScriptRun&) {
  if (!Text::IsBlank(text)) Show(text).Forget();
}

}  // namespace

void TeleportPlayer::To(Node& thing) {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  PlayerMovement* movement = PlayerMovement::Instance();
  if (!player || !movement) return;
  Vector3 from = player->node().position();
  // Whatever hangs on placed may move the player itself and return true; only otherwise is a
  // standing place worked out.
  if (!(*placed)(thing)) movement->changeMyPosition(StandingPlace(thing, from));
  // The old position was read before the move and the new one is read after it, as both are
  // announced.
  QueltMaterialize::AnnounceTeleport(player, from, player->node().position());
}

bool FreezePlayer::Frozen() { return *PlayerMovement::heldByScript; }
void FreezePlayer::Set(bool freeze) { PlayerMovement::heldByScript = freeze; }

void RegisterPlayerActions() {
  Quelt::Creator::QueltCreatorNet::InRoomChanged->Listen(Action<bool>(&ForgetMessages));
  BlockCommandRegistry::Register("players_teleport", {"audience", "target"}, &Teleport);
  UseWords::Add("players_teleport", "use.go", UseWords::AfterNames);
  BlockCommandRegistry::Register("players_freeze", {"action", "audience"}, &Freeze);
  BlockCommandRegistry::Register("players_show_message", {"message", "audience", "wait"}, &ShowMessage);
  ScriptEffects::Register("teleport", &ApplyTeleport, {"players_teleport"});
  using Lasting = ScriptEffects::Lasting;
  // The state names no thing, because a freeze concerns the player. "1" reads as held and any
  // other payload as free.
  ScriptEffects::Register(
      "freeze", &ApplyFreeze, {"players_freeze"},
      Lasting{"cn_fx_freeze",
              [](const std::string& payload) { return std::optional(Lasting::State{"", payload == "1"}); },
              [](const Lasting::State& frozen) { return std::string(frozen.on ? "1" : "0"); }});
  ScriptEffects::Register("message", &ApplyMessage, {"players_show_message"});
}
