#pragma once
#include "engine/animation/AnimationClip.h"
#include "engine/animation/BodyMotion.h"
#include "engine/animation/BodyPart.h"

// The number by which a parameter is known between devices.
constexpr int32_t ParameterId(std::string_view name) {
  uint32_t hash = 2166136261u;
  for (char letter : name) hash = (hash ^ static_cast<uint8_t>(letter)) * 16777619u;
  return static_cast<int32_t>(hash);
}

// A plan of states: what each plays, and when one gives way to another. Layers lie over each other. Written in code,
// shared by all animators that follow it.
class AnimatorPlan final : public Object {
 public:
  enum class Kind : uint8_t { Float, Int, Bool, Trigger };
  struct Parameter {
    std::string name;
    Kind kind;
    float initial = 0;
    int32_t id = 0;
  };
  // Became: has just taken this value.
  enum class Test : uint8_t { Is, IsNot, Above, Below, Became };
  struct Condition {
    int32_t parameter;
    Test test = Test::Is;
    float value = 1;
  };
  struct Change {
    std::string to;
    std::vector<Condition> when;  // all of them
    float fade = 0.2f;            // seconds
    float after = -1;             // not before this share of the state has played
  };
  struct State {
    std::string name;
    Own<BodyMotion> motion;   // of a human body
    Own<AnimationClip> clip;  // or of any model
    float speed = 1;
    std::vector<Change> changes;
  };
  struct Layer {
    std::string name;
    float weight = 1;
    BodyMask parts;
    std::vector<State> states;         // the first one is where it begins; one that plays nothing shows what is below
    std::vector<Change> fromAnywhere;  // looked at first; not into the state that it is in, unless it `Became`

    State& Add(std::string name, Own<BodyMotion> motion = {});
    State& Add(std::string name, Own<AnimationClip> clip);
    int Find(std::string_view name) const;  // -1 if missing
  };

  std::string name;
  std::vector<Parameter> parameters;
  std::vector<Layer> layers;

  void Add(std::string name, Kind kind, float initial = 0);
  Layer& AddLayer(std::string name, BodyMask parts = {});
  std::vector<std::string> ClipNames() const;  // of all that its states play
  int IndexOf(int32_t parameter) const;        // -1 if missing
};
