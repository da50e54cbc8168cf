#pragma once
#include "app/interface/notices/RoomLabel.h"
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"
#include "engine/scene/Component.h"

namespace Quelt::Creator {

// A score that floats for a moment above the character who asked, or the thing with which the quiz was started, else
// before the eyes. Only the person here sees it.
class QuizScoreFloat final : public Component {
 public:
  static constexpr float Seconds = 2.8f, FadeIn = 0.18f, FadeOut = 0.7f;
  static constexpr float Rise = 0.3f, MetresPerUnit = 0.0015f, ReadingDistance = 1.8f, AskerReach = 4.5f;  // metres
  enum class Tone { Plain, Passed, Short, Waiting };
  static void Show(const std::string& words, Tone tone, const std::string& unit = {});  // what is counted
  void OnLateFrame() override;

 private:
  void Build(const std::string& words, Tone tone, const std::string& unit);
  void Anchor();
  void Place();
  static Node* Asker();

  static inline Only<QuizScoreFloat> showing_;
  Ref<Node> anchor_, pill_;
  Vector3 lift_, fixed_;
  double born_ = 0;
  Ref<Group> group_;
  UI::RoomLabel place_{UI::RoomLabel::Rank::Prompt};  // names beneath it hide
};

}  // namespace Quelt::Creator
