/*
 * Plays the layered states of a plan on a model. AdvanceAll runs Evaluate for the enabled
 * animators; layer by layer, that moves the time of the states on, follows at most one change,
 * writes clips straight to the nodes and works out a body pose. The poses are laid over one
 * another and written to the bones at the end. Parameters set in between are kept in values_, and
 * seen_ holds them as they were at the end of the last full Evaluate, so that a change can react
 * to a value that has just become something.
 */
#include "engine/animation/Animator.h"

#include "base/PerRun.h"
#include "base/Waiting.h"
#include "engine/scene/Clock.h"

namespace {
PerRun<std::vector<Ref<Animator>>> animators;
}

Animator::Animator(const Animator& other) : Component(other), speed(other.speed), body_(other.body_) {
  // SetPlan resets parameters and weights, so both are copied after it. What is playing isn't
  // copied: the copy starts in the first state of each layer.
  SetPlan(other.plan_);
  values_ = other.values_;
  for (size_t i = 0; i < layers_.size(); ++i) layers_[i].weight = other.layers_[i].weight;
}

void Animator::SetPlan(Own<AnimatorPlan> plan) {
  plan_ = std::move(plan);
  values_.clear();
  if (plan_) {
    for (const auto& parameter : plan_->parameters) values_.push_back(parameter.initial);
  }
  // Starting values don't count as a change, so a Became test doesn't hold for them.
  seen_ = values_;
  layers_.clear();
  shown_.clear();
  if (!plan_) return;
  for (const auto& plan : plan_->layers) {
    Layer& layer = layers_.emplace_back();
    layer.weight = plan.weight;
    layer.bound.resize(plan.states.size());
  }
  shown_.resize(layers_.size());
}

void Animator::SetBody(Own<Humanoid> body) {
  body_ = std::move(body);
  bound_ = false;
}

void Animator::Rebind() {
  // SetPlan puts the weights back to the plan's, so they are kept here. It also drops the bound
  // nodes of the clips, which are then looked up again.
  std::vector<float> weights;
  for (const Layer& layer : layers_) weights.push_back(layer.weight);
  SetPlan(plan_);
  for (size_t i = 0; i < weights.size(); ++i) layers_[i].weight = weights[i];
  bound_ = false;
}

Node* Animator::Bone(HumanBone bone) const {
  if (!body_) return nullptr;
  // Look again for missing nodes when something has come or gone.
  if (!bound_ || (!bones_.Valid() && treeSize_ != node().TreeSize())) {
    Animator* self = const_cast<Animator*>(this);
    self->bones_ = PoseHandler(body_, node());
    self->bound_ = true;
    self->treeSize_ = node().TreeSize();
  }
  return bones_.Bone(bone);
}

void Animator::Set(int32_t id, Kind kind, float value) {
  int index = plan_ ? plan_->IndexOf(id) : -1;
  if (index < 0 || plan_->parameters[static_cast<size_t>(index)].kind != kind || !std::isfinite(value)) return;
  values_[static_cast<size_t>(index)] = value;
}
float Animator::Get(int32_t id, Kind kind) const {
  int index = plan_ ? plan_->IndexOf(id) : -1;
  if (index < 0 || plan_->parameters[static_cast<size_t>(index)].kind != kind) return 0;
  return values_[static_cast<size_t>(index)];
}

float Animator::LayerWeight(int layer) const {
  return layer >= 0 && layer < LayerCount() ? layers_[static_cast<size_t>(layer)].weight : 0;
}
void Animator::SetLayerWeight(int layer, float weight) {
  if (layer >= 0 && layer < LayerCount() && std::isfinite(weight))
    layers_[static_cast<size_t>(layer)].weight = Clamp01(weight);
}

bool Animator::Play(std::string_view state, float time, float fade) {
  for (size_t i = 0; i < layers_.size(); ++i) {
    const auto& plan = plan_->layers[i];
    int found = plan.Find(state);
    if (found < 0) continue;
    Enter(layers_[i], plan, found, time, fade);
    return true;
  }
  return false;
}

bool Animator::Playing(std::string_view state, int layer) const {
  if (layer < 0 || layer >= LayerCount()) return false;
  const auto& plan = plan_->layers[static_cast<size_t>(layer)];
  int now = layers_[static_cast<size_t>(layer)].now.state;
  return now >= 0 && plan.states[static_cast<size_t>(now)].name == state;
}

void Animator::Enter(Layer& layer, const AnimatorPlan::Layer& plan, int state, float time, float fade) {
  // The layer has to be an element of layers_, since its index comes from its address.
  size_t index = static_cast<size_t>(&layer - layers_.data());
  if (fade > 0 && layer.now.state >= 0) {
    layer.left =
        layer.fading < layer.fade ? shown_[index] : std::nullopt;  // from where it is, in the middle of a change
    layer.before = std::move(layer.now);
  } else {
    fade = 0;
    layer.before = {};
  }
  layer.fade = fade;
  layer.fading = 0;
  layer.now = {};
  layer.now.state = state;
  layer.now.time = time;
  if (const Own<BodyMotion>& motion = plan.states[static_cast<size_t>(state)].motion)
    layer.now.memory = motion->Begin(*this);
}

bool Animator::Holds(const Change& change, const Layer& layer, const AnimatorPlan::Layer& plan, bool anywhere) const {
  const auto& state = plan.states[static_cast<size_t>(layer.now.state)];
  if (change.after >= 0) {
    float length = state.motion ? state.motion->Length(layer.now.memory.get()) : state.clip ? state.clip->length : 0;
    // The number in after is a share of the length: 0.75 of a 2 second state holds from 1.5
    // seconds on. The small slack allows for rounding.
    if (layer.now.time < change.after * length - 1e-4f) return false;
  }
  bool became = false;
  for (const auto& condition : change.when) {
    int index = plan_->IndexOf(condition.parameter);
    if (index < 0) return false;
    float value = values_[static_cast<size_t>(index)], before = seen_[static_cast<size_t>(index)];
    switch (condition.test) {
      case AnimatorPlan::Test::Is:
        if (value != condition.value) return false;
        break;
      case AnimatorPlan::Test::IsNot:
        if (value == condition.value) return false;
        break;
      case AnimatorPlan::Test::Above:
        if (value <= condition.value) return false;
        break;
      case AnimatorPlan::Test::Below:
        if (value >= condition.value) return false;
        break;
      case AnimatorPlan::Test::Became:
        if (value != condition.value || before == value) return false;
        became = true;
    }
  }
  // From anywhere, a change to the state that already plays holds only with a Became test.
  // Otherwise it would start that state again each frame while its conditions last.
  return !anywhere || became || state.name != change.to;
}

void Animator::Follow(Layer& layer, const AnimatorPlan::Layer& plan) {
  if (plan.states.empty()) return;
  if (layer.now.state < 0) Enter(layer, plan, 0, 0, 0);
  auto take = [&](const Change& change, bool anywhere) {
    if (!Holds(change, layer, plan, anywhere)) return false;
    int to = plan.Find(change.to);
    if (to < 0) return false;
    for (const auto& condition : change.when) {
      size_t index = static_cast<size_t>(plan_->IndexOf(condition.parameter));
      // A trigger is used up by the change that it sets off, so later layers see 0 in the same
      // frame. If the target isn't found, it stays set.
      if (plan_->parameters[index].kind == Kind::Trigger) values_[index] = 0;
    }
    Enter(layer, plan, to, 0, change.fade);
    return true;
  };
  for (const Change& change : plan.fromAnywhere) {
    if (take(change, true)) return;
  }
  for (const Change& change : plan.states[static_cast<size_t>(layer.now.state)].changes) {
    if (take(change, false)) return;
  }
}

void Animator::Move(Played& played, const AnimatorPlan::Layer& plan, float delta) {
  if (played.state < 0) return;
  const auto& state = plan.states[static_cast<size_t>(played.state)];
  played.time += delta * state.speed;
  float length = state.motion ? state.motion->Length(played.memory.get()) : state.clip ? state.clip->length : 0;
  bool repeats = state.motion ? state.motion->repeats : state.clip && state.clip->end == AnimationClip::End::Repeat;
  if (length <= 0) return;
  // Works backwards too: with a length of 2, 2.5 becomes 0.5 and -0.5 becomes 1.5. Without
  // repeating, the time stays at either end, for Stop as for Hold.
  if (repeats)
    played.time -= length * std::floor(played.time / length);
  else
    played.time = std::clamp(played.time, 0.0f, length);
}

Footing Animator::ObjectNow() const {
  const Matrix4& world = node().world();
  Vector3 ahead = world.Direction(Forward), up = world.Direction(Up);
  return {world.place(), std::atan2(ahead.x, ahead.z) * ToDegrees, up.Length()};
}

std::optional<HumanPose> Animator::PoseOf(Played& played, const AnimatorPlan::Layer& plan, float delta) {
  if (played.state < 0) return {};
  const auto& state = plan.states[static_cast<size_t>(played.state)];
  if (!state.motion) return {};
  HumanPose pose =
      state.motion->At({played.time, delta * state.speed, *body_, *this, ObjectNow()}, played.memory.get());
  // A pose with a number that isn't finite counts as none, so it reaches neither the blend nor the
  // bones.
  if (!pose.Finite()) return {};
  return pose;
}

void Animator::ShowClips(Layer& layer, const AnimatorPlan::Layer& plan, float share) {
  auto show = [&](const Played& played, float weight) {
    if (played.state < 0 || weight <= 0) return;
    const auto& state = plan.states[static_cast<size_t>(played.state)];
    if (!state.clip) return;
    AnimationClip::Bound& bound = layer.bound[static_cast<size_t>(played.state)];
    if (bound.empty()) bound = state.clip->Bind(node());
    state.clip->Apply(bound, played.time, weight);
  };
  // The old state is written first and the new one mixed over it by its share, so at 0.25 with
  // full layer weight a value is a quarter new.
  if (share < 1) show(layer.before, layer.weight);
  show(layer.now, layer.weight * share);
}

void Animator::Evaluate(float delta) {
  if (!Ready()) return;
  Footing object = ObjectNow();
  // One NaN or infinity is enough to make the sum no finite number, so this tests all five at
  // once.
  if (!std::isfinite(object.place.x + object.place.y + object.place.z + object.heading + object.scale)) {
    if (!std::exchange(warned_, true))
      Log::Warning("[Animator] " + node().name + " stands at a place that is no number");
    return;
  }
  delta *= speed;
  HumanPose pose;
  bool any = false;
  for (size_t i = 0; i < layers_.size(); ++i) {
    Layer& layer = layers_[i];
    const auto& plan = plan_->layers[i];
    // Times move before Follow, so a change sees the time of this frame, and a state entered now
    // is shown at its starting time. The old state goes on moving while it fades.
    Move(layer.now, plan, delta);
    Move(layer.before, plan, delta);
    layer.fading += delta;
    Follow(layer, plan);
    const float share = layer.fading < layer.fade ? SmoothStep(0, layer.fade, layer.fading) : 1;
    if (share >= 1) {
      layer.before = {};
      layer.left.reset();
    }
    ShowClips(layer, plan, share);
    if (!body_) continue;

    std::optional<HumanPose> now = PoseOf(layer.now, plan, delta), before = layer.left;
    if (!before && share < 1) before = PoseOf(layer.before, plan, delta);
    float weight = layer.weight;
    if (now && before) {
      now = Blend(*before, *now, share);
    } else if (before) {
      // Only the old state has a pose, so it fades out: at a share of 0.25 a full weight becomes
      // 0.75.
      now = before;
      weight *= 1 - share;
    } else if (share < 1) {
      weight *= share;
    }
    shown_[i] = now;
    if (!now) continue;
    // The first pose is the base and is taken whole, without its weight or parts; later layers are
    // laid over it.
    if (any)
      Overlay(pose, *now, plan.parts, weight);
    else
      pose = *now;
    any = true;
  }
  // Comes after all layers, so that each can notice the same change.
  seen_ = values_;
  // Bone looks the bones up if need be, so the call has to come before Write.
  if (any && Bone(HumanBone::Hips)) bones_.Write(pose);
}

void Animator::OnEnable() { animators->push_back(*this); }
void Animator::OnDisable() {
  std::erase_if(*animators, [&](const Ref<Animator>& animator) { return !animator || animator == this; });
}

void Animator::AdvanceAll() {
  // Goes by index, because an animator that is enabled during Evaluate makes the list grow.
  for (size_t i = 0; i < animators->size(); ++i) {
    Animator* animator = (*animators)[i].Get();
    if (!animator) continue;
    try {
      animator->Evaluate(Clock::Delta());
    } catch (...) {
      LogEscaped("An animator", std::current_exception());
    }
  }
}
