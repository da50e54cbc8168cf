#pragma once
#include "app/interface/kit/QueltThemed.h"
#include "base/AnyOf.h"
#include "base/PerRun.h"
#include "engine/interface/controls/ScrollView.h"

namespace Quelt::UI {

// The wheel glides a list instead of making it jump.
class QueltSmoothWheel final : public Component, public ScrollHandler, public DragBeginHandler, public DragHandler {
 public:
  static constexpr float Glide = 0.085f, Reach = 2.4f;
  static void On(ScrollView* list);
  float Most() const;  // the furthest place
  void Halt() { moving_ = false; }

  void OnStart() override;
  void OnDisable() override { Halt(); }
  void OnLateFrame() override;
  void OnPointerScroll(PointerEvent& event) override;
  void OnDragBegin(PointerEvent&) override { Halt(); }
  void OnDrag(PointerEvent&) override {}

 private:
  Ref<ScrollView> scroll_;
  float step_ = 0, target_ = 0, speed_ = 0;
  bool moving_ = false;
};

// An arrow at the foot of a scroll bar: there is more below.
class QueltScrollHint final : public Component, public ClickHandler {
 public:
  static constexpr float Width = 12, Height = 18;
  static void On(ScrollView* list);
  void OnLateFrame() override;
  void OnPointerClick(PointerEvent& event) override;

 private:
  Box* Area() const;
  Ref<ScrollView> scroll_;
  Ref<Group> group_;
  float target_ = -1, place_ = 0;  // where it goes, and where it has come
};

// A thin scrollbar that grows and brightens under the pointer.
class QueltScrollbarFeel final : public Component,
                                 public EnterHandler,
                                 public ExitHandler,
                                 public DownHandler,
                                 public UpHandler {
 public:
  static constexpr float Rest = 3, Lit = 1;
  static void On(Scrollbar* bar, float width = 12);
  void Apply(bool now);
  void OnLateFrame() override { Apply(false); }
  void OnDisable() override;
  void OnPointerEnter(PointerEvent&) override { over_ = true; }
  void OnPointerExit(PointerEvent&) override { over_ = false; }
  void OnPointerDown(PointerEvent&) override { held_ = true; }
  void OnPointerUp(PointerEvent&) override { held_ = false; }

 private:
  Ref<Box> slidingArea_;
  Ref<QueltThemedImage> themed_;
  bool over_ = false, held_ = false;
  float inset_ = Rest;
};

class QueltScrollCanvas {
 public:
  // Gives the content a canvas of its own, so that scrolling it redraws nothing else, and draws of its rows only
  // those near what is seen.
  static void Isolate(ScrollView* list);
};

class QueltRowsInView final : public Component {
 public:
  static constexpr float Margin = 120;  // for shadows, and for what grows under the pointer
  void OnEnable() override;
  void OnDisable() override;

 private:
  void Look();
  struct Seen {
    Vector2 place, size;
    uint32_t arranged = 0;
    size_t rows = 0;
    bool operator==(const Seen&) const = default;
  };
  Live<Seen> seen_;
};

// Closes a sheet when the user presses beside it.
class QueltSheetDismiss final : public Component {
 public:
  Ref<Node> sheet;  // what is hidden
  bool clickAway = true;
  std::vector<Ref<Box>> friends;  // a press there does not close it
  Ref<Component> owner;           // told by a message of that name
  std::string method;
  static inline PerRun<AnyOf<>> Covered;  // by something whose presses don't close it either
  void Close();
  void OnEnable() override;
  void OnFrame() override;

 private:
  bool LiesOver() const;  // what is pressed
  bool armed_ = false;
};

// Shows its children while another object is hidden, or while it is shown.
class QueltMirrorActive final : public Component {
 public:
  Ref<Node> target;
  bool invert = true;
  void OnEnable() override { primed_ = false; }
  void OnLateFrame() override;

 private:
  bool lastSeen_ = false, primed_ = false;
};

}  // namespace Quelt::UI
