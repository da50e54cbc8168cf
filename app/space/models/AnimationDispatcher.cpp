/*
 * Starts, stops, pauses and awaits the animations of a thing, whether they are its NamedAnimations
 * or clips of the players below it. AskRoom hands a wish to the parts or the named animations,
 * while Apply carries an action out here, reckoning with how long ago it began. AwaitCompletion
 * watches the outcome frame by frame and has time limits, so that a script can't hang on an
 * animation that never starts or ends.
 */
#include "app/space/models/AnimationDispatcher.h"

#include <algorithm>

#include "app/space/models/ModelParts.h"
#include "app/space/models/NamedAnimations.h"
#include "base/Text.h"
#include "engine/animation/ClipPlayer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace {

constexpr double LongestWait = 60, StartPatience = 2;  // seconds

using End = AnimationClip::End;

// Gives each part its own layer, so that clips of one part share a layer and those of others are
// kept apart. Door_Open, Door_Close and Fan_Loop get the layers 1, 1 and 2. Opening and closing
// clips hold their last pose; the rest repeat.
void SortByPart(ClipPlayer& player) {
  std::vector<std::string_view> parts;
  for (const Own<AnimationClip>& clip : player.Clips()) {
    auto place = std::ranges::find(parts, AnimationDispatcher::PartOf(clip->name));
    ClipPlayer::State& state = *player.Find(clip->name);
    state.layer = static_cast<int>(place - parts.begin()) + 1;
    state.end = clip->name.ends_with("_Open") || clip->name.ends_with("_Close") ? End::Hold : End::Repeat;
    if (place == parts.end()) parts.push_back(AnimationDispatcher::PartOf(clip->name));
  }
}

ClipPlayer::State* Find(const Node& thing, std::string_view name) {
  for (ClipPlayer* player : thing.AllBelow<ClipPlayer>()) {
    if (ClipPlayer::State* state = player->Find(name)) return state;
  }
  return nullptr;
}

// A repeating animation counts as over after its first time.
Task<> AwaitOwn(Ref<Node> thing, std::string name, Cancel cancel) {
  const double begun = Clock::Time();
  for (bool started = false;;) {
    // Looked up anew in each frame, since the thing may be gone after a wait.
    const auto* own = thing ? thing->Get<NamedAnimations>() : nullptr;
    const bool moves = own && own->InFirstRound(name);
    const double waited = Clock::Time() - begun;
    // While it moves, only the long limit ends the wait. While it stands still, it is over if it
    // had started, and otherwise gets two seconds to begin.
    if (moves ? waited > LongestWait : started || waited > StartPatience) co_return;
    started = started || moves;
    co_await NextFrame(cancel);
  }
}

}  // namespace

std::string_view AnimationDispatcher::PartOf(std::string_view clip) {
  for (std::string_view ending : {"_Close", "_Open", "_Cycle", "_Loop"}) {
    // Only one ending is cut off: Door_Open gives Door, and a name without such an ending is a
    // part of its own.
    if (clip.ends_with(ending)) return clip.substr(0, clip.size() - ending.size());
  }
  return clip;
}

// The player must have a clip of this name, as the state is used unchecked; Apply makes sure of
// it.
void AnimationDispatcher::Start(ClipPlayer& player, const std::string& name, double at) {
  if (player.Find(Rest)) SortByPart(player);
  ClipPlayer::State* state = player.Find(name);
  state->enabled = false;  // it begins anew
  state->speed = 1;
  player.Play(name);
  // The lower bound keeps the division below from having a length of zero.
  const double length = std::max(state->length(), 0.01f);
  // With a length of 4 and a start 10 seconds ago, a repeating clip stands at 2 and a holding one
  // at its end, 4.
  state->time = static_cast<float>(state->end == End::Repeat ? std::fmod(at, length) : std::min(at, length));
}

bool AnimationDispatcher::HasAny(const Node& thing) {
  const auto* own = thing.Get<NamedAnimations>();
  return (own && !own->Names().empty()) ||
         std::ranges::any_of(thing.AllBelow<ClipPlayer>(), [](ClipPlayer* one) { return !one->Clips().empty(); });
}

std::vector<std::string> AnimationDispatcher::Names(const Node& thing) {
  const auto* own = thing.Get<NamedAnimations>();
  std::vector<std::string> names = own ? own->Names() : std::vector<std::string>();
  for (const ClipPlayer* player : thing.AllBelow<ClipPlayer>()) {
    for (const Own<AnimationClip>& clip : player->Clips()) {
      const bool known = std::ranges::find(names, clip->name) != names.end();
      // A name that several players share is listed once; Apply likewise acts on the first player
      // that has it.
      if (!clip->name.empty() && clip->name != Rest && !known) names.push_back(clip->name);
    }
  }
  return names;
}

bool AnimationDispatcher::IsStart(std::string_view action) { return Text::EqualIgnoringCase(action, "start"); }

bool AnimationDispatcher::AskRoom(const Node& thing, std::string_view action, const std::string& name) {
  auto* parts = thing.Get<ModelParts>();
  auto* own = thing.Get<NamedAnimations>();
  // The named animations are asked only if the parts didn't take the wish.
  return (parts && parts->Ask(action, name)) || (own && own->Ask(action, name));
}

bool AnimationDispatcher::Apply(const Node& thing, std::string_view action, const std::string& wanted, double ago) {
  if (action.empty()) return false;
  if (auto* own = thing.Get<NamedAnimations>(); own && own->Show(action, wanted, ago)) return true;
  for (ClipPlayer* player : thing.AllBelow<ClipPlayer>()) {
    std::string name = wanted;
    // A start without a name means the default clip, but not in a player with a Rest clip.
    if (name.empty() && IsStart(action) && !player->Find(Rest) && player->defaultClip) name = player->defaultClip->name;
    ClipPlayer::State* state = player->Find(name);
    // A name this player doesn't know may belong to the next one. Without a name, the first player
    // takes the action.
    if (!state && !name.empty()) continue;
    const bool pauses = Text::EqualIgnoringCase(action, "pause"), resumes = Text::EqualIgnoringCase(action, "resume");
    if (Text::EqualIgnoringCase(action, "stop")) {
      name.empty() ? player->Stop() : player->Stop(name);
    } else if (state && (IsStart(action) || (ago > 0 && (pauses || resumes)))) {
      Start(*player, name, pauses ? 0 : ago);
    }
    // Must come after Start, which sets the speed to 1.
    if (state && (pauses || resumes)) state->speed = pauses ? 0.f : 1.f;
    return true;
  }
  return false;
}

// It may start a moment later, when the room has heard of it.
Task<> AnimationDispatcher::AwaitCompletion(Ref<Node> thing, std::string name, Cancel cancel) {
  const double begun = Clock::Time();
  if (const auto* own = thing ? thing->Get<NamedAnimations>() : nullptr;
      own && std::ranges::count(own->Names(), name) > 0)
    co_return co_await AwaitOwn(thing, name, cancel);
  for (bool started = false;;) {
    const ClipPlayer::State* clip = thing ? Find(*thing, name) : nullptr;
    const double waited = Clock::Time() - begun;
    // A repeating clip has no end to wait for, so one length counted from the call is enough: 3
    // seconds for a clip of 3. A thing or clip that is gone ends the wait as well.
    if (!clip || waited > LongestWait || (clip->end == End::Repeat && waited >= clip->length())) co_return;
    // A clip that holds its last pose may stay enabled, so its time is compared with its length
    // too.
    const bool moves = clip->enabled && clip->time < clip->length();
    started = started || moves;
    if (!moves && (started || waited > StartPatience)) co_return;
    co_await NextFrame(cancel);
  }
}
