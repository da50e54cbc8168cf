#pragma once
#include "app/interface/kit/QueltScreen.h"
#include "base/Only.h"
#include "engine/device/RenderTarget.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/graphics/Image.h"
#include "engine/render/Camera.h"

// Gives who wears a headset a screen: all flat canvases, those to come as well, are seen on a panel that floats before
// them, and a hand's ray is the mouse there.
class QueltVirtualScreen final : public Component, public Quelt::UI::IQueltScreenSurface {
 public:
  static constexpr int PixelWidth = 1920, PixelHeight = 1080;
  static constexpr float PanelWidthMetres = 1.6f, Distance = 1.35f, FollowAngle = 40, CornerRadius = 28,
                         ScanInterval = 1;
  static constexpr int CursorOrder = 32767, FloatingOrder = 1000;
  static inline Only<QueltVirtualScreen> Instance;
  static QueltVirtualScreen& Create(Node& head);

  Canvas* Panel() const { return panel_.Get(); }
  const Own<RenderTarget>& Picture() const { return texture_; }
  void Recenter();  // puts it before the head at once

  // What points at the panel: a pixel of it, and whether it is there at all.
  void PointerAt(Vector2 pixel, bool over);
  void PointerButton(bool down);
  void PointerScroll(Vector2 notches) { scroll_ += notches * 120; }

  int Width() const override { return PixelWidth; }
  int Height() const override { return PixelHeight; }
  bool HasPointer() const override { return hasPointer_; }
  Vector2 PointerPosition() const override { return pointer_; }
  bool PointerHeld() const override { return held_; }
  bool PointerPressedThisFrame() const override { return pressed_; }
  bool PointerReleasedThisFrame() const override { return released_; }

  void OnFrame() override;
  void OnDestroy() override;

 private:
  struct Pose {
    Vector3 position;
    Quaternion rotation;
  };
  void Build();
  void BuildPanel();
  void BuildCursor();
  void Adopt();
  void Follow();
  Pose Place() const;
  void KeepCurrent();
  void FeedMouse();
  void PlaceCursor();

  Ref<Node> head_;
  Ref<Camera> uiCamera_;
  Own<RenderTarget> texture_;
  Ref<Canvas> panel_, cursorCanvas_;
  Ref<Box> cursor_, cursorDot_;
  Ref<Mouse> mouse_;
  int scannedCount_ = -1;
  double nextScan_ = 0, flightEnds_ = 0;
  Pose from_, to_;
  Vector2 pointer_{-1, -1}, scroll_;
  bool hasPointer_ = false, held_ = false, pressed_ = false, released_ = false, downEvent_ = false, upEvent_ = false;
};

// The picture on the panel, which the rays hit.
class QueltVirtualScreenInput final : public Component,
                                      public ExitHandler,
                                      public MoveHandler,
                                      public DownHandler,
                                      public UpHandler,
                                      public DragHandler,
                                      public ScrollHandler {
 public:
  Ref<QueltVirtualScreen> screen;
  void OnPointerMove(PointerEvent& event) override { Track(event); }
  void OnDrag(PointerEvent& event) override { Track(event); }
  void OnPointerExit(PointerEvent&) override { screen->PointerAt({}, false); }
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerScroll(PointerEvent& event) override { screen->PointerScroll(event.scroll); }

 private:
  void Track(PointerEvent& event);
};
