// The blocks that tell characters what to do.
#include "app/activity/characters/CharacterBlocks.h"

#include "app/activity/characters/CharacterTriggers.h"
#include "app/activity/motions/QueltAnimations.h"
#include "app/activity/paths/QueltPath.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/blocks/language/BlockCommandRegistry.h"
#include "app/blocks/language/DynamicDropdownRegistry.h"
#include "app/blocks/language/ObjectSelectorRegistry.h"
#include "app/blocks/language/ScriptEngine.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "app/people/players/AvatarOf.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "base/Text.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Blocks = CharacterFlowBlocks;
using UI::QueltLoc;

// The blocks below take null as nothing to do, so a script goes on past a character that is gone.
QueltCharacter* Blocks::Of(std::string_view nameOrId, std::string_view block) {
  QueltCharacter* character = QueltCharacter::Get(nameOrId);
  if (!character && !nameOrId.empty())
    Log::Warning("[Flow] " + std::string(block) + ": the character is not in the room.");
  return character;
}

Node* Blocks::BodyOf(const RoomPlayer* player) {
  PlayerNetworkSetup* avatar = AvatarOf(player);
  return avatar ? &avatar->node() : nullptr;
}

// Whoever caused the run wins, however far away; distances count when that person isn't found.
// Without a character there is nothing to measure from, and the result is null.
RoomPlayer* Blocks::PlayerFor(const ScriptRun& run, const QueltCharacter* character) {
  if (!QueltCreatorNet::Online()) return nullptr;
  for (RoomPlayer* player : QueltCreatorNet::EveryoneNow()) {
    if (run.TriggerActor && run.IsAbout(player->actor)) return player;
  }
  RoomPlayer* nearest = nullptr;
  float least = 1e9f;
  for (RoomPlayer* player : QueltCreatorNet::EveryoneNow()) {
    const Node* body = character ? BodyOf(player) : nullptr;
    // A player without a body gets 1e9, the same value that least begins with. As the comparison
    // is strict, such a player is never chosen.
    const float away = body ? Distance(body->position(), character->node().position()) : 1e9f;
    if (away < least) nearest = player, least = away;
  }
  return nearest;
}

// Cuts off the prefix and looks up the rest, so "point:p7" asks for the point "p7". Text with no
// known prefix gives an empty Target. A player can be found while place is still null, as long as
// there is no avatar, so callers have to test place before they use it.
Blocks::Target Blocks::Resolve(std::string_view target, const ScriptRun& run, const QueltCharacter* character) {
  const auto rest = [&](std::string_view beginning) -> std::optional<std::string_view> {
    return target.starts_with(beginning) ? std::optional(target.substr(beginning.size())) : std::nullopt;
  };
  Target found;
  if (target == "@player") {
    found.player = PlayerFor(run, character);
    found.place = BodyOf(found.player);
  } else if (const auto id = rest("point:")) {
    found.point = QueltPoints::Get(*id);
    if (found.point) found.place = &found.point->node();
  } else if (const auto name = rest("char:")) {
    if (QueltCharacter* other = QueltCharacter::Get(*name)) found.place = &other->node();
  } else if (const auto thing = rest("obj:")) {
    found.place = ObjectSelectorRegistry::GetObject(std::string(*thing));
  }
  return found;
}

namespace {

// A missing choice is read as an empty one, with Everyone as the fallback.
Audience For(const std::optional<Choice>& audience) {
  return ScriptAuthority::ParseAudience(audience.value_or(Choice()), Audience::Everyone);
}
// " Running" counts as well as "run": spaces and capitals are dropped first, and the beginning
// decides. A missing pace means walking.
bool Runs(const std::optional<Choice>& pace) {
  return Text::Lower(Text::Trim(pace.value_or(Choice()))).starts_with("run");
}

// Waits for one particular move, by its id. An empty id means that none was started, and the wait
// ends at once. The Ref is tested here because the character may have gone while the caller was
// suspended.
Task<> WaitForMove(Ref<QueltCharacter> character, std::string id, Cancel cancel) {
  constexpr float ShownWithin = 5;  // seconds
  auto* mover = character ? character->node().Get<QueltMover>() : nullptr;
  if (mover && !id.empty()) co_await mover->WaitFor(std::move(id), std::move(cancel), ShownWithin);
}

// The run is taken by value and so lives in this coroutine's frame: the pointer to it that GoTo
// gets stays valid while this is suspended. The same holds for FollowPath.
Task<> GoToPoint(ScriptRun run, Choice who, Choice point, std::optional<Choice> pace, std::optional<Choice> audience,
                 std::optional<Choice> wait) {
  const Ref<QueltCharacter> character(Blocks::Of(who, "Go to a point"));
  if (!character) co_return;
  // This yields the id of the move. Waiting for its end is a step of its own, so without "wait"
  // the script goes on while the character walks.
  std::string id = co_await character->GoTo(QueltPoints::Get(point), Runs(pace), For(audience), &run);
  if (WaitChosen(wait)) co_await WaitForMove(character, std::move(id), run.Token);
}

// One that goes round has no end to wait for.
Task<> FollowPath(ScriptRun run, Choice who, Choice path, std::optional<Choice> pace, std::optional<Choice> audience,
                  std::optional<Choice> wait) {
  const Ref<QueltCharacter> character(Blocks::Of(who, "Follow a path"));
  if (!character) co_return;
  std::string id = co_await character->FollowPath(QueltPaths::Get(path), Runs(pace), {}, For(audience), &run);
  // Looked up after the await, since a plain pointer fetched before it might outlive the path.
  const QueltPath* way = QueltPaths::Get(path);
  if (WaitChosen(wait) && (!way || way->block().repeat == PathBlock::Once))
    co_await WaitForMove(character, std::move(id), run.Token);
}

// The target's position is read once. If the target moves afterwards, the character goes on facing
// the old place.
void TurnTowards(ScriptRun run, Choice who, Choice target) {
  QueltCharacter* character = Blocks::Of(who, "Turn towards");
  const Node* place = character ? Blocks::Resolve(target, run, character).place : nullptr;
  if (place) character->Face(place->position());
}

// Here the wait is a length of time, not the end of a move. Without a character the length is 0
// and nothing is waited for. The character isn't touched after the await, so a plain pointer is
// enough.
Task<> SayPhrase(ScriptRun run, Choice who, Choice phrase, std::optional<Choice> audience, std::optional<Choice> wait) {
  QueltCharacter* character = Blocks::Of(who, "Say a phrase");
  const float seconds = character ? character->Say(phrase, For(audience), &run) : 0;
  if (seconds > 0 && WaitChosen(wait)) co_await ScriptEngine::Speak(seconds, run.Token);
}

// An empty gesture has the length 0, so even with "wait" the script goes straight on.
Task<> DoGesture(ScriptRun run, Choice who, Choice gesture, std::optional<Choice> audience,
                 std::optional<Choice> wait) {
  QueltCharacter* character = Blocks::Of(who, "Do a gesture");
  const float seconds = character ? character->Do(gesture, For(audience), &run) : 0;
  if (seconds > 0 && WaitChosen(wait)) co_await Seconds(seconds, run.Token);
}

// The choice that takes an ordered pose back. It is handed on as an empty string, on which
// QueltCharacter::Stand falls back to the held pose, the placed one or plain standing.
constexpr const char* Stand = "stand";

void TakePose(ScriptRun, Choice who, Choice pose) {
  if (QueltCharacter* character = Blocks::Of(who, "Take a pose")) character->Pose(pose == Stand ? std::string() : pose);
}

// Without a distance 1.5 metres are used. Whatever the block gives is later held between 0.8 and
// 10 metres by QueltCharacter, so a distance of 0 becomes 0.8.
Task<> Follow(ScriptRun run, Choice who, Choice target, std::optional<float> distance) {
  constexpr float Usual = 1.5f;  // metres
  QueltCharacter* character = Blocks::Of(who, "Follow");
  const Blocks::Target found = character ? Blocks::Resolve(target, run, character) : Blocks::Target();
  // This also covers a player who has no body yet: no order is given, and an earlier one stays in
  // force.
  if (!found.place) co_return;
  // A point is gone to, at walking pace, instead of being followed, and the distance plays no
  // part.
  if (found.point)
    co_await character->GoTo(found.point, false, Audience::Everyone, &run);
  else if (target == "@player")
    character->Follow(found.player, distance.value_or(Usual));
  else
    character->Follow(*found.place, distance.value_or(Usual));
}

void Stop(ScriptRun, Choice who) {
  if (QueltCharacter* character = Blocks::Of(who, "Stop")) character->Stop();
}

// ---- what one can choose

template <class List, class Add>
void EachByName(List all, Add add) {
  // The list was taken by value, so sorting leaves the caller's alone. Equal names keep the order
  // in which they came.
  std::ranges::stable_sort(all, [](auto* a, auto* b) { return Text::Order(a->Name(), b->Name()) < 0; });
  for (const auto* one : all) {
    // Choices are stored by id, so one without an id could not be found again.
    if (!one->Id().empty()) add(one->Id());
  }
}

// An empty id stays empty, as nothing is chosen yet; an id that no present character has is shown
// as gone.
std::string NameOf(const std::string& id) {
  const QueltCharacter* character = QueltCharacter::Get(id);
  return id.empty() ? id : character ? character->Name() : QueltLoc::Get("flow.characters.gone");
}

// Writes the same prefixes that Resolve reads and SayTarget shows. A new kind of target has to be
// added in all three.
std::vector<std::string> AllTargets() {
  std::vector<std::string> targets{"@player"};
  EachByName(QueltPoints::All(), [&](const std::string& id) { targets.push_back("point:" + id); });
  EachByName(QueltCharacter::Present(), [&](const std::string& id) { targets.push_back("char:" + id); });
  const DropdownList* things = DynamicDropdownRegistry::Get("scene_objects");
  // The list of things is registered elsewhere. If it isn't there or has no options, the targets
  // end with the characters.
  for (const std::string& thing : things && things->options ? things->options() : std::vector<std::string>()) {
    if (!thing.empty()) targets.push_back("obj:" + ObjectSelectorRegistry::KeyOf(thing));
  }
  return targets;
}

// The numbers passed to substr are the lengths of the prefixes: 6 for "point:", 5 for "char:", 4
// for "obj:". Text with none of them is shown unchanged, and a target that can't be found gets
// words that say so.
std::string SayTarget(const std::string& target, const std::string&) {
  if (target == "@player") return QueltLoc::Get("flow.characters.target.player");
  if (target.starts_with("point:")) {
    const QueltPoint* point = QueltPoints::Get(target.substr(6));
    return point ? QueltLoc::Get("flow.characters.target.point", {UI::QueltDefaultNames::Show(point->Name())})
                 : QueltLoc::Get("flow.creator.pointGone");
  }
  if (target.starts_with("char:")) return NameOf(target.substr(5));
  if (!target.starts_with("obj:")) return target;
  const Node* thing = ObjectSelectorRegistry::GetObject(target.substr(4));
  return thing ? ObjectSelectorRegistry::LabelOf(thing) : QueltLoc::Get("flow.missingObject");
}

void RegisterLists() {
  using Options = DropdownList::Options;
  // For lists that depend on the chosen character: without one they offer nothing, and optionsFor
  // does the work.
  const auto none = [] { return Options(); };
  // Null for a character that isn't present, so each use below has to test it. The lambdas copy
  // this one instead of referring to it, since they live on after RegisterLists has returned.
  const auto definition = [](const std::string& id) {
    const QueltCharacter* character = QueltCharacter::Get(id);
    return character ? character->Def() : nullptr;
  };
  const auto sayMotion = [](const std::string& id, const std::string&) { return QueltAnimations::NameOf(id); };
  DynamicDropdownRegistry::Register("creator.characters",
                                    {.options =
                                         [] {
                                           Options ids;
                                           EachByName(QueltCharacter::Present(), [&](auto& id) { ids.push_back(id); });
                                           return ids;
                                         },
                                     .say = [](const std::string& id, const std::string&) { return NameOf(id); }});
  DynamicDropdownRegistry::Register(
      "creator.character_phrases",
      {.options = none,
       .optionsFor =
           [definition](const std::string& character) {
             Options ids;
             const QueltCharacter::Definition def = definition(character);
             for (const CharacterPhrase& phrase : def ? def->phrases : std::vector<CharacterPhrase>()) {
               if (!phrase.id.empty()) ids.push_back(phrase.id);
             }
             return ids;
           },
       .sayFor =
           [definition](const std::string& id, const std::string& character) {
             const QueltCharacter::Definition def = definition(character);
             const CharacterPhrase* phrase = def ? def->Phrase(id) : nullptr;
             if (!phrase) return QueltLoc::Get("flow.missingName", {id});
             // The first variant speaks for the whole phrase.
             const std::string words = phrase->variants.empty() ? "" : phrase->variants.front().text.Get();
             // A text of 40 letters shows its first 30 and three dots, one of 32 is shown whole,
             // and a phrase without words shows its id.
             return words.empty() ? id : Text::Length(words) > 32 ? Text::Cut(words, 30) + "..." : words;
           }});
  DynamicDropdownRegistry::Register("creator.character_gestures",
                                    {.options = none,
                                     .optionsFor =
                                         [definition](const std::string& character) {
                                           const QueltCharacter::Definition def = definition(character);
                                           return def ? def->animations.gestures : Options();
                                         },
                                     .say = sayMotion});
  DynamicDropdownRegistry::Register("creator.poses",
                                    {.options =
                                         [] {
                                           Options poses = QueltAnimations::Poses();
                                           // This entry is added by hand and isn't a motion, so
                                           // say below has to catch it before sayMotion looks for
                                           // a name.
                                           poses.insert(poses.begin(), Stand);
                                           return poses;
                                         },
                                     .say =
                                         [sayMotion](const std::string& pose, const std::string& block) {
                                           return pose == Stand ? QueltLoc::Get("flow.characters.pose.stand")
                                                                : sayMotion(pose, block);
                                         }});
  DynamicDropdownRegistry::Register("creator.character_targets", {.options = &AllTargets, .say = &SayTarget});
  QueltAnimations::Library().MineChanged.Listen(&QueltAnimations::Library(),
                                                [] { DynamicDropdownRegistry::Changed("creator.poses"); });
  // Phrases and gestures are read from present characters, so they are renewed together with the
  // list of characters and the targets. Poses come from the library and have their own listener
  // above.
  const auto changed = [] {
    for (const char* list :
         {"creator.characters", "creator.character_phrases", "creator.character_gestures", "creator.character_targets"})
      DynamicDropdownRegistry::Changed(list);
  };
  QueltCharacter::PresentChanged->Listen(Action<>(changed));
  QueltPaths::Changed->Listen(Action<>([] { DynamicDropdownRegistry::Changed("creator.character_targets"); }));
}

}  // namespace

void Blocks::Register() {
  RegisterLists();
  using Registry = BlockCommandRegistry;
  // The names stand in the order of the function's parameters after the run, here and in the lines
  // below. Whoever adds or moves a parameter must change both.
  Registry::Register("characters_go_to", {"character", "point", "pace", "audience", "wait"}, &GoToPoint);
  Registry::Register("characters_follow_path", {"character", "path", "pace", "audience", "wait"}, &FollowPath);
  Registry::Register("characters_turn", {"character", "target"}, &TurnTowards);
  Registry::Register("characters_say", {"character", "phrase", "audience", "wait"}, &SayPhrase);
  Registry::Register("characters_do", {"character", "gesture", "audience", "wait"}, &DoGesture);
  Registry::Register("characters_pose", {"character", "pose"}, &TakePose);
  Registry::Register("characters_follow", {"character", "target", "distance"}, &Follow);
  Registry::Register("characters_stop", {"character"}, &Stop);
  RegisterCharacterTriggers();
}

}  // namespace Quelt::Creator
