#pragma once
#include "base/Event.h"
#include "base/Only.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/LayoutGroup.h"

// Nothing in the program uses these now. They stay for older scenes that are brought along.
// Small parts of older scenes.

// Tells others when its node is shown and hidden.
class EnableEvent final : public Component {
 public:
  Event<> onEnable, onDisable;
  void OnEnable() override { onEnable(); }
  void OnDisable() override { onDisable(); }
};

// Makes the cells of a grid so large that its columns and rows fill it.
class ResponsiveGridLayout final : public Component, public SizeHandler {
 public:
  int columns = 2;
  void AdjustCellSize();
  void OnStart() override { AdjustCellSize(); }
  void OnResized() override { AdjustCellSize(); }
};

// The camera that draws a scene's interface, and the canvases that wait for it.
class UiCameraGetter final : public Component {
 public:
  static inline Only<UiCameraGetter> Instance;
  Ref<Component> myCamera;
  void OnCreate() override {
    if (!Instance.Get()) Instance = this;
  }
};

class UiCameraSetter final : public Component {
 public:
  static constexpr uint8_t Layer = 4;
  Ref<Canvas> canvas;
  void OnStart() override;
  void OnFrame() override;
  void OnDestroy() override;
};
