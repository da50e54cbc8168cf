#pragma once
#include "engine/render/SkinnedRenderer.h"
#include "engine/scene/Component.h"

// What a face shows: how somebody means what they say, or else what they do with their body. It comes and goes softly,
// also while they blink and speak.
class FaceExpression final : public Component {
 public:
  enum Mood : uint8_t { Neutral, Happy, Annoyed, Sad, Thinking, Surprised };
  static constexpr float UntilTheNext = 1e9f;  // seconds
  static FaceExpression& Of(Node& body) { return body.Need<FaceExpression>(); }
  void Show(Mood mood);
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
  Mood said_ = Neutral, done_ = Neutral;
  double doneUntil_ = 0;
};
