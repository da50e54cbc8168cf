#pragma once
#include "base/Event.h"
#include "engine/animation/AnimationClip.h"
#include "engine/scene/Node.h"

// Plays the named clips of a model on it. Clips of different layers move side by side; those of one layer take
// turns. What is stopped stays as it stands.
class ClipPlayer final : public Component {
 public:
  struct State {
    Own<AnimationClip> clip;
    AnimationClip::End end = AnimationClip::End::Stop;
    int layer = 0;
    float speed = 1, weight = 1;
    float time = 0;
    bool enabled = false;
    const std::string& name() const { return clip->name; }
    float length() const { return clip->length; }

   private:
    friend class ClipPlayer;
    AnimationClip::Bound nodes;
    bool bound = false;
  };

  bool playOnStart = false;
  Own<AnimationClip> defaultClip;
  Event<const std::string&> told;  // the events within clips

  State& Add(const Own<AnimationClip>& clip);           // one of that name is replaced
  const std::vector<Own<AnimationClip>> Clips() const;  // in the order in which they came
  State* Find(std::string_view name);                   // none if missing; kept by nobody past the current call
  // Stops the others of its layer. False where there is no such clip.
  bool Play(std::string_view name);
  bool Play();  // the default clip
  void Stop(std::string_view name);
  void Stop();
  bool Playing(std::string_view name) const;
  bool Playing() const;
  // Shows what the enabled clips say now, without waiting for the frame.
  void Sample();
  // Shows a clip at a time on the model, whether or not anything plays.
  bool Sample(std::string_view name, float time);

  void OnStart() override;
  void OnEnable() override;
  void OnDisable() override;
  static void AdvanceAll();  // all that play, once a frame

 private:
  void Advance(float delta);
  void Apply(State& state);
  void TellEvents(const State& state, float from, float to);
  std::vector<State> states_;
};
