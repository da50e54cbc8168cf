#pragma once
#include "engine/interface/canvas/Box.h"

namespace Quelt::UI {

// Lets a panel be made for a screen 1920 wide and fit any canvas: it is scaled to fill its parent, and stays fitted.
class QueltDesignSpace final : public Component, public SizeHandler {
 public:
  static constexpr float DesignWidth = 1920;
  float designWidth = DesignWidth;

  static QueltDesignSpace* Named(std::string_view name);  // among those that are shown; none if there is none
  static void ForgetShown();
  void Apply();
  float Factor() const;

  void OnEnable() override;
  void OnDisable() override;
  void OnLateFrame() override;
  void OnResized() override { Apply(); }
  void OnParentChanged(Keep) override {
    Apply();
    Wake();
  }

 private:
  Box* Above() const;
  Vector2 lastParent_{-1, -1};
};

}  // namespace Quelt::UI
