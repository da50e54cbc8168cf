#pragma once
#include "base/Action.h"
#include "engine/scene/Component.h"

// The large view of a picture, a film or a web page, on the node with its canvas. While it is shown, the mouse points
// and the player stands still. Escape closes it, and so does a window that comes to everybody. A film for everybody
// puts it away until that is over.
class LargeView final : public Component {
 public:
  Action<> close;

  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void Close() { close(); }
  void MakeRoom(bool film);
  void Hold(bool on);
  bool away_ = false;
};
