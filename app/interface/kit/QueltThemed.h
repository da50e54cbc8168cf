#pragma once
#include <functional>

#include "app/interface/kit/QueltTheme.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/Image.h"
#include "engine/interface/graphics/Label.h"

namespace Quelt::UI {

// Keeps a label in the style of its role, through every change of the theme.
class QueltThemedText final : public Component {
 public:
  TextRole role = TextRole::Body;
  ColorRole colorOverride = ColorRole::None;
  bool keepAuthoredSize = false, manageColor = true;
  Ref<Label> label;  // that of its own node, if none is set

  void Apply();
  void SetColor(ColorRole color);
  void OnEnable() override;
  void OnDisable() override;
};

// Keeps a graphic in the colour of its role.
class QueltThemedImage final : public Component {
 public:
  ColorRole role = ColorRole::Surface;
  float opacity = 1;
  Ref<Graphic> graphic;  // that of its own node, if none is set

  // While it answers true, everything in the overlay's colour is clear: for a headset that shows cards alone.
  static inline PerRun<AnyOf<>> ClearOverlays;

  void Apply();
  void SetRole(ColorRole newRole);
  void OnEnable() override;
  void OnDisable() override;

 private:
  void RepairOutline();
};

}  // namespace Quelt::UI
