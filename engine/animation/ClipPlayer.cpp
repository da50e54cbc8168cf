/*
 * Moves the clips of a model forward and writes them onto its node. Enabled players stand in a
 * shared list that AdvanceAll walks; each moves the times of its enabled states, applies them
 * layer by layer and then tells the events that were passed. Play and Stop only change a state's
 * flag and time, so the model shows the change at the next advance or Sample. A state is bound to
 * the nodes at its first use.
 */
#include "engine/animation/ClipPlayer.h"

#include "base/PerRun.h"
#include "base/Waiting.h"
#include "engine/scene/Clock.h"

namespace {
PerRun<std::vector<Ref<ClipPlayer>>> players;
}

ClipPlayer::State& ClipPlayer::Add(const Own<AnimationClip>& clip) {
  State* state = Find(clip->name);
  // A state of the same name is reset in its place, binding included, so the new clip is bound
  // afresh. A new one may move all states in memory, which ends the life of pointers from Find.
  if (!state) state = &states_.emplace_back();
  *state = State();
  state->clip = clip;
  state->end = clip->end;
  if (!defaultClip) defaultClip = clip;
  return *state;
}

const std::vector<Own<AnimationClip>> ClipPlayer::Clips() const {
  std::vector<Own<AnimationClip>> clips;
  for (const State& state : states_) clips.push_back(state.clip);
  return clips;
}

ClipPlayer::State* ClipPlayer::Find(std::string_view name) {
  for (State& state : states_) {
    if (state.name() == name) return &state;
  }
  return nullptr;
}

bool ClipPlayer::Play(std::string_view name) {
  State* state = Find(name);
  if (!state) return false;
  for (State& other : states_) {
    if (&other != state && other.layer == state->layer) other.enabled = false;
  }
  // One that is under way goes on, so calling this in each frame does no harm. One that was off,
  // or that holds at its end, begins again: held at 2 of 2 seconds, it goes back to 0.
  if (!state->enabled || (state->end != AnimationClip::End::Repeat && state->time >= state->length())) {
    state->time = state->speed < 0 ? state->length() : 0;
  }
  state->enabled = true;
  return true;
}

bool ClipPlayer::Play() { return defaultClip && Play(defaultClip->name); }

void ClipPlayer::Stop(std::string_view name) {
  if (State* state = Find(name)) {
    state->enabled = false;
    state->time = 0;
  }
}
void ClipPlayer::Stop() {
  for (State& state : states_) {
    state.enabled = false;
    state.time = 0;
  }
}

bool ClipPlayer::Playing(std::string_view name) const {
  return std::any_of(states_.begin(), states_.end(),
                     [&](const State& state) { return state.enabled && state.name() == name; });
}
bool ClipPlayer::Playing() const {
  return std::any_of(states_.begin(), states_.end(), [](const State& state) { return state.enabled; });
}

void ClipPlayer::Apply(State& state) {
  if (!std::exchange(state.bound, true)) state.nodes = state.clip->Bind(node());
  state.clip->Apply(state.nodes, state.time, state.weight);
}

void ClipPlayer::Sample() {
  for (State& state : states_) {
    if (state.enabled) Apply(state);
  }
}

bool ClipPlayer::Sample(std::string_view name, float time) {
  State* state = Find(name);
  if (!state) return false;
  if (!std::exchange(state->bound, true)) state->nodes = state->clip->Bind(node());
  state->clip->Apply(state->nodes, std::clamp(time, 0.0f, state->length()));
  return true;
}

void ClipPlayer::OnStart() {
  if (playOnStart) Play();
}
void ClipPlayer::OnEnable() { players->push_back(*this); }
void ClipPlayer::OnDisable() {
  std::erase_if(*players, [&](const Ref<ClipPlayer>& player) { return !player || player == this; });
}

void ClipPlayer::AdvanceAll() {
  // By index, since a listener of told may enable another player, and the growing list would leave
  // iterators dangling.
  for (size_t i = 0; i < players->size(); ++i) {
    ClipPlayer* player = (*players)[i].Get();
    try {
      if (player) player->Advance(Clock::Delta());
    } catch (...) {
      // The failure of one player does not keep the others from moving.
      LogEscaped("A clip player", std::current_exception());
    }
  }
}

void ClipPlayer::Advance(float delta) {
  if (!Playing()) return;
  // Lower layers first, so that higher ones have the last word.
  int layer = std::numeric_limits<int>::min();
  // Each round plays one layer and looks for the next higher one in use. With layers 0 and 5 the
  // rounds are the lowest int, which as a rule only searches, then 0, then 5.
  for (;;) {
    int next = std::numeric_limits<int>::max();
    bool any = false;
    for (size_t i = 0; i < states_.size(); ++i) {
      if (!states_[i].enabled || states_[i].layer < layer) continue;
      if (states_[i].layer > layer) {
        next = std::min(next, states_[i].layer);
        any = true;
        continue;
      }
      State& state = states_[i];
      const float before = state.time, length = std::max(state.length(), 0.0f);
      state.time += delta * state.speed;
      // At speed 0 it is never over and stands where it is.
      const bool over = state.speed > 0 ? state.time >= length : state.speed < 0 && state.time <= 0;
      if (over && state.end == AnimationClip::End::Repeat && length > 0) {
        // Floor serves both directions: with a length of 2, a time of 2.5 becomes 0.5 and one of
        // -0.5 becomes 1.5.
        state.time -= length * std::floor(state.time / length);
      } else if (over) {
        state.time = state.speed > 0 ? length : 0;
        if (state.end == AnimationClip::End::Stop) state.enabled = false;
      }
      // Also for a state that was just switched off, so that the model is left in its last pose.
      Apply(state);
      // Told from a copy, since a listener may add a clip and so move the states.
      if (!state.clip->events.empty()) TellEvents(State(state), before, state.time);
    }
    if (!any) break;
    layer = next;
  }
}

void ClipPlayer::TellEvents(const State& state, float from, float to) {
  for (const AnimationClip::Event& event : state.clip->events) {
    // One end of the span is left out, so an event on the border of two frames is told once.
    bool passed = state.speed < 0 ? event.time < from && event.time >= to : event.time >= from && event.time < to;
    // From 1.9 to 0.1, events at 1.95 and at 0.05 are both passed.
    if (state.speed > 0 && to < from) passed = event.time >= from || event.time < to;  // it began again
    // The span leaves out its end, yet no later frame would reach an event there. While the clip
    // holds, from equals to and it is not told again.
    if (state.speed > 0 && to >= state.length() && event.time == state.length()) passed = from < to;
    if (passed) told(event.name);
  }
}
