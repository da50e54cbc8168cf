#pragma once
#include "app/interface/screen/QueltScreen.h"
#include "base/Only.h"
#include "base/PerRun.h"
#include "engine/device/RenderTarget.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Events.h"
#include "engine/interface/canvas/RayModule.h"
#include "engine/interface/graphics/Image.h"
#include "engine/render/Camera.h"

// On a canvas that belongs to the window alone: who wears a headset doesn't see it.
class InWindowOnly final : public Component {};

// On a canvas for which the panel comes in a room although there is nothing to press.
class ForWearersToo final : public Component {};

// Gives who wears a headset a screen: all flat canvases, those to come as well, are seen on a panel, and a hand's ray
// is the mouse there. It floats before them, or hangs on a dock in the space until something needs them. In a room it
// only shows when there is something to press, or a window has the keyboard; notices float alone.
class QueltVirtualScreen final : public Component, public Quelt::UI::IQueltScreenSurface {
 public:
  static constexpr int PixelWidth = 1920, PixelHeight = 1080;
  static constexpr float PanelWidthMetres = 1.6f, Distance = 1.35f, FollowAngle = 40, CornerRadius = 28,
                         ScanInterval = 1, FlightSeconds = 0.55f;
  static constexpr int AttentionOrder = 28500, CursorOrder = 32767, FloatingOrder = 1000, DockedOrder = 50;
  static inline Only<QueltVirtualScreen> Instance;
  static QueltVirtualScreen& Create(Node& head);

  Canvas* Panel() const { return panel_.Get(); }
  const Own<RenderTarget>& Picture() const { return texture_; }
  Camera* UICamera() const { return uiCamera_.Get(); }
  bool IsShowing() const { return shown_; }
  void Recenter();  // puts it where it belongs at once

  // ---- a place in the space: it hangs there, as wide as that, and its front looks against the node's forward axis
  void Dock(Node* anchor, float widthMetres);  // none: floats again
  bool HasDock() const { return bool(dock_); }
  bool IsDocked() const { return dock_ && !floating_; }
  bool InFlight() const { return flightEnds_ > 0; }
  void SetFloating(bool floating);  // as its wearer wants it
  Event<bool> FloatingChanged;

  // ---- what points at it: a pixel, and whether it is there at all
  void PointerAt(Vector2 pixel, bool over);
  void PointerButton(bool down);
  void PointerScroll(Vector2 notches) { scroll_ += notches * 120; }
  bool PointerOverScrollable() const { return overScrollable_; }
  static inline PerRun<std::vector<Ref<Box>>> Nearer;  // cards within reach: notices float above them
  static bool Overflows(Node* thing);                  // it is in a list that can be scrolled

  int Width() const override { return PixelWidth; }
  int Height() const override { return PixelHeight; }
  bool HasPointer() const override { return hasPointer_; }
  Vector2 PointerPosition() const override { return pointer_; }
  bool PointerHeld() const override { return held_; }
  bool PointerPressedThisFrame() const override { return pressed_; }
  bool PointerReleasedThisFrame() const override { return released_; }

  void DrawIfChanged();  // its picture, just before the frame is drawn
  void OnFrame() override;
  void OnDestroy() override;

 private:
  struct Pose {
    Vector3 position;
    Quaternion rotation;
    float scale = 1;
  };
  void Build();
  void BuildPanel();
  void BuildCursor();
  void Adopt();
  void AdoptNew();
  bool Wanted();
  bool Asks() const;
  bool CardsOnly() const { return cardsOnly_; }
  void Apply(bool shown);
  void ShowCardsOnly(bool only);
  void ReachThrough();
  void FloatForAttention();
  void Float(bool floating);
  void Follow();
  void Put(const Pose& pose);
  void Fly(float seconds);
  Pose Place() const;
  bool DockSeen() const;
  bool MayBeSeen() const;
  void KeepCurrent();
  void FeedMouse();
  void PlaceCursor();
  void PlaceNotices();
  float AboveNearer() const;
  void ProbeScrollable();

  Ref<Node> head_, dock_;
  Ref<Camera> uiCamera_;
  Own<RenderTarget> texture_;
  Ref<Canvas> panel_, cursorCanvas_;
  Ref<Box> cursor_, cursorDot_;
  Ref<Node> frame_, edge_;
  Ref<TextureImage> shownPicture_;
  Ref<Mouse> mouse_;
  std::vector<Ref<Canvas>> attention_;
  struct Notice {  // what floats alone while the panel is away
    Ref<Canvas> canvas;
    Canvas::Scaler scaler;
    int order = 0;
    bool inWorld = false;
  };
  std::vector<Notice> notices_;
  uint64_t drawn_ = 0;  // what the picture shows
  int scannedCount_ = -1;
  double nextScan_ = 0, nextProbe_ = 0, pointedAt_ = -10, flightEnds_ = 0;
  float flight_ = 0, dockWidth_ = 0;
  Pose from_, to_;
  Vector2 pointer_{-1, -1}, scroll_;
  bool hasPointer_ = false, held_ = false, pressed_ = false, released_ = false, downEvent_ = false, upEvent_ = false;
  bool shown_ = false, cardsOnly_ = false, overScrollable_ = false;
  bool floating_ = false, floatedForAttention_ = false, sentBack_ = false, asks_ = false;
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
  void OnPointerExit(PointerEvent& event) override {
    if (event.id == hand_) screen->PointerAt({}, false);
  }
  void OnPointerDown(PointerEvent& event) override;
  void OnPointerUp(PointerEvent& event) override;
  void OnPointerScroll(PointerEvent& event) override { screen->PointerScroll(event.scroll); }

 private:
  void Track(PointerEvent& event);
  int hand_ = RayModule::FirstHand + 1;  // the one that pressed last: both may point here, but there is one mouse
};
