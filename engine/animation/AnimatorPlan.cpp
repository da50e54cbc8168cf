/*
 * Builds the description that an Animator plays: parameters, and layers of states with a motion or
 * a clip. Lookups go through the lists from the front, so of two entries with the same name or
 * number the first is found.
 */
#include "engine/animation/AnimatorPlan.h"

#include <algorithm>

Own<BodyMotion> BodyMotion::Make(std::string name, float length, bool repeats, Function pose) {
  // Wraps a plain function of time and body as a motion; it keeps nothing between calls, so the
  // memory is ignored.
  struct Plain final : BodyMotion {
    Function pose;
    HumanPose At(const Moment& moment, Memory*) const override { return pose(moment.time, moment.body); }
  };
  // The leading colons are needed, because Make alone would mean this method.
  auto made = ::Make<Plain>();
  made->name = std::move(name);
  made->length = length;
  made->repeats = repeats;
  made->pose = std::move(pose);
  return made;
}

AnimatorPlan::State& AnimatorPlan::Layer::Add(std::string stateName, Own<BodyMotion> motion) {
  State& state = states.emplace_back();
  state.name = std::move(stateName);
  state.motion = std::move(motion);
  return state;
}
AnimatorPlan::State& AnimatorPlan::Layer::Add(std::string stateName, Own<AnimationClip> clip) {
  State& state = Add(std::move(stateName));
  state.clip = std::move(clip);
  return state;
}
int AnimatorPlan::Layer::Find(std::string_view wanted) const {
  for (size_t i = 0; i < states.size(); ++i) {
    if (states[i].name == wanted) return static_cast<int>(i);
  }
  return -1;
}

void AnimatorPlan::Add(std::string parameter, Kind kind, float initial) {
  // Taken before the name is moved away in the next line.
  int32_t id = ParameterId(parameter);
  parameters.push_back({std::move(parameter), kind, initial, id});
}

AnimatorPlan::Layer& AnimatorPlan::AddLayer(std::string layer, BodyMask parts) {
  Layer& added = layers.emplace_back();
  added.name = std::move(layer);
  added.parts = parts;
  return added;
}

std::vector<std::string> AnimatorPlan::ClipNames() const {
  std::vector<std::string> names;
  for (const Layer& layer : layers) {
    for (const State& state : layer.states) {
      // A motion goes before a clip, as it does for lengths in Animator.
      const std::string* played = state.motion ? &state.motion->name : state.clip ? &state.clip->name : nullptr;
      if (played && std::find(names.begin(), names.end(), *played) == names.end()) names.push_back(*played);
    }
  }
  return names;
}

int AnimatorPlan::IndexOf(int32_t parameter) const {
  for (size_t i = 0; i < parameters.size(); ++i) {
    if (parameters[i].id == parameter) return static_cast<int>(i);
  }
  return -1;
}
