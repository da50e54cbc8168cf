#pragma once
#include <functional>

#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

// Stands in the place of the cards while there are none: says why, and what can be done. What couldn't be loaded is
// loaded again as soon as the line to the service is back.
class ListMessage final : public Component {
 public:
  enum State : uint8_t {
    Silent,
    NoSpaces,
    NoScenes,
    NoWorlds,
    NothingFound,
    Offline,
    Failed,
    ScenesOffline,
    ScenesFailed,
    WorldsOffline,
    WorldsFailed
  };
  std::function<State()> now;
  Ref<Node> message, again, instead;  // `instead`: what to look at while there are no spaces
  Ref<Label> title, body;
  Ref<Label> beside;  // the list's name: says it on screens that are too low for a message
  Ref<Image> icon;

  static bool HasCards(const Node* content);
  void OnCreate() override;
  void OnEnable() override;
  void OnLateFrame() override;

 private:
  void HearLine();
  void Say();
  void StandAbove(const Box& shelf);
  State said_ = Silent;
};
