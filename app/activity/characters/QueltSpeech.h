#pragma once
#include "app/activity/voices/IVoiced.h"
#include "app/interface/kit/LocText.h"
#include "base/Task.h"
#include "engine/scene/Node.h"

namespace Quelt::Creator {

// Lets a body say something: its lips or its hands move, the voice comes from its head, and the words stand above it.
// Whatever it says later takes the place of that.
class QueltSpeech final : public Component {
 public:
  static constexpr float HeadRoom = 0.26f;  // metres between a head and the words above
  struct Line {
    LocText text;
    IVoiced voice;
    std::string gesture;                           // a motion of the upper body; none: it talks as usual
    std::string language;                          // empty: the one that suits the person here
    bool mouth = true;                             // or it moves its hands alone
    bool spatial = true;                           // the voice comes from there
    std::optional<float> seconds = {};             // that it takes without a voice; none: as long as one reads it
    float from = 0;                                // seconds into it: it has begun elsewhere
    std::optional<float> above = 1.8f + HeadRoom;  // where the words stand, in metres over its feet; none: nowhere
  };
  // Begins once the voice is here. Answers how many seconds are left of it; 0: something else was said meanwhile.
  static Task<float> Say(Ref<Node> body, Line line);
  static void Hush(const Node& body);

  static std::string LanguageFor(const LocText& text, const IVoiced& voice);
  static float Reading(std::string_view words);  // seconds
  static float Length(const LocText& text, const IVoiced& voice);

  void OnFrame() override;
  void OnDisable() override { Quiet(); }

 private:
  Task<float> Begin(Line line);
  void Quiet();
  int said_ = 0;  // counts its lines: an older one no longer begins
  double talksUntil_ = 0;
};

}  // namespace Quelt::Creator
