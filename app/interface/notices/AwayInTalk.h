#pragma once
#include "engine/scene/Component.h"

namespace Quelt::UI {

// On a bar or the map of a room, beside `FaintFrame`: while the view is on who talks with the person here, one sees
// that face, not the bars. They keep their places, and come back under the pointer or a finger.
class AwayInTalk final : public Component {
 public:
  void OnFrame() override;

 private:
  float gone_ = 0;
};

// On a button of such a bar that one needs while one talks: it stays, on a plate of its own.
class StaysInTalk final : public Component {
 public:
  void OnStart() override;
  void OnFrame() override;

 private:
  Ref<Node> plate_;
};

}  // namespace Quelt::UI
