#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/blocks/language/ScriptEffects.h"
#include "app/blocks/language/ScriptText.h"
#include "app/blocks/world/FreezePlayer.h"
#include "app/blocks/world/TeleportPlayer.h"
#include "app/blocks/world/World.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltParts.h"
#include "app/interface/questions/QueltPopup.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/QueltMaterialize.h"
#include "base/Text.h"

using Quelt::UI::QueltLoc;
using Quelt::UI::QueltParts;
using Quelt::UI::QueltPopup;

namespace {

PerRun<bool> frozen{false};

Audience ForPlayers(const Choice& audience) {
  return ScriptAuthority::ParseAudience(audience, Audience::TriggeringPlayer);
}

std::string Word(const std::string& choice) { return Text::Lower(Text::Trim(choice)); }

// ---- teleporting

std::optional<Bounds> Solid(const Node& thing) {
  std::optional<Bounds> box;
  for (const Collider* part : QueltParts::Colliders(&thing)) {
    if (!part->enabled() || !part->node().shown()) continue;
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
  if (half.y * 2 < 0.5f) return {center.x, box->max.y + 0.05f, center.z};
  Vector3 away = from - center;
  away.y = 0;
  if (Dot(away, away) < 0.01f) away = -thing.forward();
  away.y = 0;
  return Vector3{center.x, box->min.y + 0.05f, center.z} + away.Unit() * (std::max(half.x, half.z) + 0.8f);
}

void Teleport(ScriptRun run, Choice audience, Choice target) {
  if (Node* thing = run.Target(target, "Teleport")) {
    ScriptEffects::Send("teleport", SceneTargets::KeyOf(thing), ForPlayers(audience), &run);
  }
}

void ApplyTeleport(const std::string& key, const ScriptRun&) {
  if (Node* thing = SceneTargets::Find(key)) TeleportPlayer::To(*thing);
}

// ---- holding still

void Freeze(ScriptRun run, Choice action, Choice audience) {
  bool lets = Word(action).starts_with("unfreeze");
  ScriptEffects::Send("freeze", lets ? "0" : "1", ForPlayers(audience), &run);
}

void ApplyFreeze(const std::string& payload, const ScriptRun&) { FreezePlayer::Set(payload == "1"); }

// ---- messages

void Notify(const std::string& text, Action<> closed = {}) {
  QueltPopup::Notify(QueltLoc::Get("cobble.message.title"), text, QueltLoc::Get("common.ok"), std::move(closed));
}

struct Answered final : Object {
  TaskSource<> task;
  void Complete() { task.Complete(); }
};

// Waits only for the player of this device who caused it: nobody else can answer for them.
Task<> ShowMessage(ScriptRun run, std::string message, Choice audience, std::optional<Choice> wait) {
  std::string text = ScriptText::Fill(message, run);
  if (Text::IsBlank(text)) co_return;
  Audience reached = ForPlayers(audience);
  if (!WaitChosen(wait) || reached != Audience::TriggeringPlayer || run.TriggerActor == 0 || !run.TriggeredHere()) {
    ScriptEffects::Send("message", text, reached, &run);
    co_return;
  }
  auto answered = Make<Answered>();
  Notify(text, {answered.Get(), &Answered::Complete});
  co_await answered->task.task().Until(run.Token);
}

void ApplyMessage(const std::string& text, const ScriptRun&) {
  if (!Text::IsBlank(text)) Notify(text);
}

}  // namespace

void TeleportPlayer::To(Node& thing) {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  PlayerMovement* movement = PlayerMovement::Instance();
  if (!player || !movement) return;
  Vector3 from = player->node().position();
  if (!(*placed)(thing)) movement->changeMyPosition(StandingPlace(thing, from));
  QueltMaterialize::AnnounceTeleport(player, from, player->node().position());
}

bool FreezePlayer::Frozen() { return *frozen; }

void FreezePlayer::Set(bool freeze) {
  frozen = freeze;
  if (PlayerMovement* movement = PlayerMovement::Instance()) movement->heldByScript = freeze;
}

void RegisterPlayerActions() {
  BlockCommandRegistry::Register("players_teleport", {"audience", "target"}, &Teleport);
  BlockCommandRegistry::Register("players_freeze", {"action", "audience"}, &Freeze);
  BlockCommandRegistry::Register("players_show_message", {"message", "audience", "wait"}, &ShowMessage);
  ScriptEffects::Register("teleport", &ApplyTeleport);
  ScriptEffects::Register("freeze", &ApplyFreeze);
  ScriptEffects::Register("message", &ApplyMessage);
}
