#pragma once
#include "engine/animation/AnimatorPlan.h"
#include "engine/animation/PoseHandler.h"

// Moves a model as its plan says. Each frame it writes every bone of its body anew, so that what others lay
// over the pose afterwards never adds up. It never moves its own node.
class Animator final : public Component {
 public:
  Animator() = default;
  Animator(const Animator& other);

  float speed = 1;

  const Own<AnimatorPlan>& plan() const { return plan_; }
  void SetPlan(Own<AnimatorPlan> plan);  // begins anew, parameters too
  // The body can stand anywhere below: it is found by what its description calls the joints.
  const Own<Humanoid>& body() const { return body_; }
  void SetBody(Own<Humanoid> body);
  // Begins anew and finds the bones again, after the model below was changed.
  void Rebind();
  bool Ready() const { return plan_ && !layers_.empty(); }

  bool IsHuman() const { return static_cast<bool>(body_); }
  float HumanScale() const { return body_ ? body_->size : 1; }
  Node* Bone(HumanBone bone) const;

  // Parameters, by name or number. What is missing, or of another kind, answers 0 and stays as it is.
  void SetFloat(int32_t id, float value) { Set(id, Kind::Float, value); }
  void SetInt(int32_t id, int value) { Set(id, Kind::Int, static_cast<float>(value)); }
  void SetBool(int32_t id, bool value) { Set(id, Kind::Bool, value); }
  void SetTrigger(int32_t id) { Set(id, Kind::Trigger, 1); }
  void ResetTrigger(int32_t id) { Set(id, Kind::Trigger, 0); }
  float GetFloat(int32_t id) const { return Get(id, Kind::Float); }
  int GetInt(int32_t id) const { return static_cast<int>(Get(id, Kind::Int)); }
  bool GetBool(int32_t id) const { return Get(id, Kind::Bool) != 0; }
  void SetFloat(std::string_view name, float value) { SetFloat(ParameterId(name), value); }
  void SetInt(std::string_view name, int value) { SetInt(ParameterId(name), value); }
  void SetBool(std::string_view name, bool value) { SetBool(ParameterId(name), value); }
  void SetTrigger(std::string_view name) { SetTrigger(ParameterId(name)); }
  void ResetTrigger(std::string_view name) { ResetTrigger(ParameterId(name)); }
  float GetFloat(std::string_view name) const { return GetFloat(ParameterId(name)); }
  int GetInt(std::string_view name) const { return GetInt(ParameterId(name)); }
  bool GetBool(std::string_view name) const { return GetBool(ParameterId(name)); }

  int LayerCount() const { return static_cast<int>(layers_.size()); }
  float LayerWeight(int layer) const;
  void SetLayerWeight(int layer, float weight);

  // A state at once, in the first layer that has it. False where none has.
  bool Play(std::string_view state, float time = 0, float fade = 0);
  bool Playing(std::string_view state, int layer = 0) const;
  // Shows the pose now, without waiting for the frame.
  void Evaluate(float delta = 0);

  void OnEnable() override;
  void OnDisable() override;
  static void AdvanceAll();  // all of them, once a frame

 private:
  using Kind = AnimatorPlan::Kind;
  using Change = AnimatorPlan::Change;
  struct Played {
    int state = -1;
    float time = 0;
    std::unique_ptr<BodyMotion::Memory> memory;
  };
  struct Layer {
    Played now, before;
    std::optional<HumanPose> left;  // a pose that a change was interrupted in
    float fade = 0, fading = 0;
    float weight = 1;
    std::vector<AnimationClip::Bound> bound;  // by state
  };
  void Set(int32_t id, Kind kind, float value);
  float Get(int32_t id, Kind kind) const;
  bool Holds(const Change& change, const Layer& layer, const AnimatorPlan::Layer& plan, bool anywhere) const;
  void Follow(Layer& layer, const AnimatorPlan::Layer& plan);
  void Enter(Layer& layer, const AnimatorPlan::Layer& plan, int state, float time, float fade);
  void Move(Played& played, const AnimatorPlan::Layer& plan, float delta);
  std::optional<HumanPose> PoseOf(Played& played, const AnimatorPlan::Layer& plan, float delta);
  void ShowClips(Layer& layer, const AnimatorPlan::Layer& plan, float share);
  Footing ObjectNow() const;

  Own<AnimatorPlan> plan_;
  Own<Humanoid> body_;
  std::vector<float> values_, seen_;  // of the parameters; as they were last looked at
  std::vector<Layer> layers_;
  PoseHandler bones_;
  std::vector<std::optional<HumanPose>> shown_;  // by layer
  bool bound_ = false, warned_ = false;
  int treeSize_ = 0;
};
