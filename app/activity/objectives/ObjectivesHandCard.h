#pragma once
#include "app/activity/objectives/ObjectiveBlock.h"
#include "app/room/RoomTool.h"
#include "base/Only.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::Creator {

// A small card over the right hand of who wears a headset: which list it is, how far they are, and what to do now.
class ObjectivesHandCard final : public Component {
 public:
  static constexpr float UnitsWide = 400, MetresWide = 0.22f, Above = 0.075f, Back = 0.03f, OverThings = 0.12f;
  static void Ensure();
  // The task whose quiz or other window can be opened from the wrist: a hand can't press anything on the card. None:
  // there is nothing to open.
  static const TaskDef* Opens();  // none: there is nothing to open
  static RoomTool::Face Face();
  static void Open();
  void OnCreate() override;
  void OnLateFrame() override;
  static constexpr int Order = 210;  // once the hands are where they are seen

 private:
  static inline Only<ObjectivesHandCard> instance_;
  struct Said {
    std::string list, figure, tasks, details;
    bool operator==(const Said&) const = default;
  };
  static Said Words();  // none: there is nothing to show
  void Look();
  bool Shown() const;
  void KeepOffSigns();
  Ref<Node> card_;
  Ref<Label> list_, figure_, tasks_, details_;
  Said says_;
  double next_ = 0, nextSigns_ = 0;
  float lower_ = 0;          // metres
  std::vector<Rect> signs_;  // that stand in the room, in pixels
};

}  // namespace Quelt::Creator
