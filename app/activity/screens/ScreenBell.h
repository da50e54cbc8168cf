#pragma once
#include "app/activity/screens/QueltObjectScreen.h"
#include "app/people/pointing/Readable.h"

class Image;

namespace Quelt::Creator {

// The bell over a screen that has something new. It goes once the player here has come near; until then, bubbles and
// cards keep off it as they do off signs.
class ScreenBell final : public Component, public Readable {
 public:
  static constexpr float Unit = 0.0065f;  // metres
  static ScreenBell& Over(const QueltObjectScreen& screen, Action<> seen);
  std::optional<Words> ToRead() const override;
  void OnLateFrame() override;

 private:
  Vector3 BesideWords(Vector3 place);

  Ref<Node> over_;
  Action<> seen_;
  float top_ = 0.35f;  // above the place of the screen's thing
  float aside_ = 0;
  Ref<Image> ring_;
};

}  // namespace Quelt::Creator
