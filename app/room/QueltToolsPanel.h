#pragma once
#include <functional>
#include <string>

#include "base/Only.h"
#include "engine/interface/controls/ScrollView.h"

// The card beside the rail of a room with what one needs less often: closer and further, whose eyes one sees through,
// and what features add. Whatever is chosen closes it.
class QueltToolsPanel final : public Component {
 public:
  struct Tool {
    std::string name, icon, key;
    Action<> press;
    std::function<bool()> shown;  // asked while the card is open; without it always
  };
  static constexpr float Width = 300, LowestList = 80, HighestList = 460;
  static inline Only<QueltToolsPanel> Instance;

  static void Add(Tool tool);  // for this room and all that follow; one of the same name takes the first one's place
  static QueltToolsPanel& Build(Node& screen);
  static bool IsOpen() { return Instance && Instance->card_->node().active(); }
  static void Toggle();
  void Open(bool open);

  void OnCreate() override { Instance = this; }
  void OnFrame() override;

 private:
  void AddRow(const Tool& tool);
  Ref<Box> card_, list_;
  Ref<ScrollView> view_;
  Ref<Node> nothing_;
};
