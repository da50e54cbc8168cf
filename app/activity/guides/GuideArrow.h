#pragma once
#include "app/interface/notices/RoomLabel.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// Points at something: from the edge of the screen while it is out of view, else from above it. In a headset a small
// chevron before the chest turns there.
class GuideArrow {
 public:
  struct Aim {
    Vector3 place;
    Node* shape;  // none: just a place
    float away;   // metres
  };
  explicit GuideArrow(Color colour) : colour_(colour) {}
  ~GuideArrow();
  void Point(const Aim& aim, float fade);
  // Beside the metres. One alone leads to what the task names; of several, nobody would know which leads where.
  void SayWhere(bool wanted, std::string_view target);

 private:
  void PointFromChest(const Aim& aim, float fade);
  void Build();
  void PointFromEdge(const Aim& aim, Vector2 towards, Vector2 screen, float fade);
  float BesideNames(Vector2 mark, float lowest, Vector2 pixels, Vector2 screen);
  Color colour_;
  Ref<Box> arrow_, chevron_;
  Ref<Label> distance_;
  Ref<Node> icon_, chest_;
  int shown_ = -1;  // metres
  bool saysWhere_ = false;
  std::string where_;
  UI::RoomLabel place_{UI::RoomLabel::Rank::Mark};  // names and prompts come first
  bool beside_ = false;
};

}  // namespace Quelt::Creator
