#pragma once
#include "base/Event.h"
#include "base/PerRun.h"
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Component.h"

// What a face shows: how somebody means what they say, or else what they do with their body. It comes and goes softly,
// also while they blink and speak.
class FaceExpression final : public Component {
 public:
  enum Mood : uint8_t { Neutral, Happy, Annoyed, Sad, Thinking, Surprised };
  static constexpr float UntilTheNext = 1e9f;  // seconds
  static FaceExpression& Of(Node& body) { return body.Need<FaceExpression>(); }
  static inline PerRun<Event<>> Changed;  // somebody's mood
  void Show(Mood mood);
  Mood Shown() const { return said_ != Neutral ? said_ : done_; }
  // What a mood makes of each part of a face that it may move.
  static std::vector<std::pair<std::string_view, float>> PercentsOf(Mood mood);
  // Who waves smiles, and who shakes their fists doesn't. The motion by its name; most have no face of their own.
  static void GoWith(Node& body, std::string_view motion, float seconds = UntilTheNext);

  void OnLateFrame() override;

  // After whatever else moves the face.
  static constexpr int Order = 100;

 private:
  void Aim();

  struct Part {
    Ref<SkinnedRenderer> skin;
    int shape = 0, lids = -1;     // what closes the eye whose lid it moves
    float wanted = 0, now = 0;    // percent; below 0 it does the opposite
    float others = 0, shown = 0;  // what the rest of the face makes of it, and the sum
  };
  std::vector<Part> parts_;
  Mood said_ = Neutral, done_ = Neutral, told_ = Neutral;
  double doneUntil_ = 0;
};
