#pragma once
#include "app/room/RoomTool.h"
#include "base/Only.h"
#include "engine/interface/controls/ScrollView.h"

// The card beside the rail of a room with the tools that one needs less often, those of `RoomTool::Group::Card`.
// Whatever is chosen closes it.
class QueltToolsPanel final : public Component {
 public:
  static constexpr float Width = 300, LowestList = 80, HighestList = 460;
  static inline Only<QueltToolsPanel> Instance;

  static QueltToolsPanel& Build(Node& screen);
  static bool IsOpen() { return Instance && Instance->card_->node().active(); }
  static void Toggle();
  void Open(bool open);

  void OnCreate() override { Instance = this; }
  void OnFrame() override;

 private:
  void AddRow(const KeptTool& tool);
  Ref<Box> card_, list_;
  Ref<ScrollView> view_;
  Ref<Node> nothing_;
};
