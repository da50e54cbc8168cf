/*
 * Decides on which device a script runs, whom an effect reaches and which player a run is about.
 * Outside a room this device does everything; inside one the master runs what concerns the room,
 * or a thing's owner where the scope asks for that. Runs carry the number of the player who caused
 * them, and a player may return under another number, so those comparisons go through IsNow. An
 * actor of 0 stands for having no player here and is let through rather than shut out.
 */
#include "app/blocks/language/ScriptAuthority.h"

#include "app/blocks/language/ExecutableContext.h"
#include "app/blocks/language/SceneTargets.h"
#include "app/network/Multiplayer.h"
#include "app/network/NetView.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "base/Text.h"

using Quelt::Creator::QueltCreatorNet;

const Audience Audience::Everyone, Audience::TriggeringPlayer{Kinds::TriggeringPlayer, {}};

// False as well for a group while no Membership function is set.
bool Audience::Contains(int32_t actor) const { return IsGroup() && *Membership && (*Membership)(*this, actor); }

bool Audience::IsPersonalFor(const ScriptRun* run) const {
  return IsGroup() || (Kind == Kinds::TriggeringPlayer && run && run->IsPersonal());
}

std::string Audience::Write() const {
  // These texts must stay readable for ParseAudience, which finds "all" in the first and "trigger"
  // in the second once they are in lower case.
  switch (Kind) {
    case Kinds::Everyone: return "All users connected";
    case Kinds::TriggeringPlayer: return "User who triggered event";
    case Kinds::Role: return "role:" + Id;
    case Kinds::Team: return "team:" + Id;
  }
  return {};
}

bool ScriptAuthority::Online() { return Multiplayer::InRoom(); }

int32_t ScriptAuthority::LocalActor() {
  const RoomPlayer* me = QueltCreatorNet::Me();
  return me ? me->actor : 0;
}

// While the line is down nobody here decides for the room, even a device that was its master.
bool ScriptAuthority::RunsRoomScripts() { return !Away.Get() && (!Online() || Multiplayer::Client().IsMaster()); }

bool ScriptAuthority::RunsHere(TriggerScope scope, const Node* target) {
  // Comes before the test of Away, so local triggers go on while the line is down.
  if (scope == TriggerScope::Local) return true;
  if (Away.Get()) return false;
  if (!Online()) return true;
  if (scope == TriggerScope::Owner && target) {
    const auto* pose = target->Above<QueltNetworkTransform>();
    if (pose && pose->KeepsOwnCopy()) return true;  // nobody else sees what this one does
    if (const NetView* view = target->Above<NetView>()) {
      const RoomPlayer* owner = Multiplayer::Client().room()->Find(view->view().owner());
      // An owner who is absent or inactive can't run anything, so the choice falls to the master
      // below.
      if (owner && !owner->inactive) return view->IsMine();
    }
  }
  return Multiplayer::Client().IsMaster();
}

bool ScriptAuthority::Reaches(const Audience& audience, const ScriptRun* run) {
  if (audience.IsGroup()) return audience.Contains(LocalActor());
  if (audience == Audience::Everyone) return true;
  // Without a run or a local player there is nobody to compare with, and the effect is let
  // through.
  return !run || !LocalActor() || run->IsAbout(LocalActor());
}

Audience ScriptAuthority::ParseAudience(std::string_view text, Audience fallback) {
  std::string value = Text::Trim(text);
  // Tested before the text is put in lower case, so that ids keep their letters: "role:Red" gives
  // "Red".
  if (value.starts_with("role:")) return {Audience::Kinds::Role, value.substr(5)};
  if (value.starts_with("team:")) return {Audience::Kinds::Team, value.substr(5)};
  value = Text::Lower(value);
  auto holds = [&](std::string_view word) { return value.find(word) != std::string::npos; };
  // Goes before the search for "all" and "every", so a text that holds both "all" and "trigger"
  // means the triggering player.
  if (holds("trigger") || value == "me" || value.starts_with("user who")) return Audience::TriggeringPlayer;
  return holds("every") || holds("all") ? Audience::Everyone : fallback;
}

ScriptRun ScriptRun::For(TriggerScope scope, Cancel token, int32_t depth) {
  int32_t actor = scope == TriggerScope::Local ? ScriptAuthority::LocalActor() : 0;
  return {.Token = std::move(token), .TriggerActor = actor, .Depth = depth};
}

// The first run that it causes has no depth.
ScriptRun ScriptRun::About(const RoomPlayer* player) {
  // Next adds one to the depth, so -1 here becomes 0 in the run that follows.
  return {.TriggerActor = player ? player->actor : ScriptAuthority::LocalActor(), .Depth = -1};
}

ScriptRun ScriptRun::About(const std::vector<RoomPlayer*>& players) {
  // One player is kept as TriggerActor, as in a run about a single person. With none or several,
  // TriggerActor keeps its default and the numbers go into Together.
  if (players.size() == 1) return About(players.front());
  ScriptRun cause{.Depth = -1};
  for (const RoomPlayer* player : players) cause.Together.push_back(player ? player->actor : 0);
  return cause;
}

namespace {

// Whoever comes back after a crash, or goes on at another device, has a new number.
bool IsNow(int32_t actor, int32_t then) {
  // Equal numbers settle it without a lookup, so this holds even for a player who can't be found
  // any more.
  if (actor == then) return true;
  const RoomPlayer* player = QueltCreatorNet::Find(actor);
  return player && player->Is(then);
}

}  // namespace

bool ScriptRun::IsAbout(int32_t actor) const {
  // A run that isn't personal is about everybody.
  return !IsPersonal() || IsNow(actor, TriggerActor) ||
         std::ranges::any_of(Together, [actor](int32_t then) { return IsNow(actor, then); });
}

ScriptRun ScriptRun::Next(Cancel token) const {
  ScriptRun next = *this;
  next.Token = std::move(token);
  ++next.Depth;
  return next;
}

bool ScriptRun::TriggeredHere() const {
  const int32_t here = ScriptAuthority::LocalActor();
  return !here || IsNow(here, TriggerActor);
}

Node* ScriptRun::Target(std::string_view selector, std::string_view block) const {
  Node* target = SceneTargets::Resolve(selector, block);
  // In a clone's script, a block that names the thing it was cloned from acts on the clone
  // instead. Other names are left as they resolve, and so is this one once the clone is gone.
  if (target && Context && Context->IsClone && Context->SceneObject && Context->CloneSource == target) {
    return Context->SceneObject.Get();
  }
  return target;
}
