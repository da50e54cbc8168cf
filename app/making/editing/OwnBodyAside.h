#pragma once
#include <optional>

#include "app/people/players/OwnBodyHide.h"

// Who flies over a space to edit it would have their own back before the middle of it: from near, one's own body and
// name are not seen meanwhile.
class OwnBodyAside final : public Component {
 public:
  static constexpr float Near = 5;  // metres from the camera
  static bool InTheWay();
  void OnLateFrame() override;

 private:
  Ref<Node> hidden_;
  Live<std::optional<OwnBodyHide>> body_;
};
