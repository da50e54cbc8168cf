#pragma once
#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/scoring/ScoringSetup.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// One gauge: a bar, or a needle over five faces from very unhappy to very happy.
class GaugeView final : public Component {
 public:
  static constexpr float Unit = 0.028f, Wide = 30, Tall = 22, Low = 8;  // metres; the sizes of a dial and of a bar
  static GaugeView& OnScreen(const ScoreDef& score);
  static GaugeView& Over(const ScoreDef& score, QueltCharacter& character);
  void Follow(const ScoreDef& score, QueltCharacter* character);
  void OnLateFrame() override;

 private:
  void Build(Node& root, float unit, bool plate);
  Image& Part(Node& parent, const char* name, Vector2 size, Color colour, Vector2 place, bool round = true);
  ::Label& Words(const char* name, float width, float size, Vector2 place, Color colour);
  bool Place();  // beside its character; false: it isn't seen
  void Announce(float change);
  void Draw();

  ScoreDef score_;
  Ref<QueltCharacter> over_;
  Ref<Node> root_;
  Ref<Box> fill_, needle_;
  Ref<::Label> name_, value_;
  std::array<Ref<Image>, 5> faces_;
  Ref<Image> ring_, bar_;
  Ref<Group> fade_;
  std::string said_;
  float unit_ = 1;
  static constexpr float NotYet = std::numeric_limits<float>::quiet_NaN();
  float shown_ = NotYet, told_ = 0;  // the value that is drawn; the one last announced
  float drawn_ = NotYet, pulse_ = 0, shake_ = 0;
  bool isBar_ = false;
};

}  // namespace Quelt::Creator
