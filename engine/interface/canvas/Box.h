#pragma once
#include <array>
#include <optional>

#include "base/Event.h"
#include "engine/scene/Node.h"
#include "engine/scene/View.h"

class LayoutGroup;

// Told when the size of its box has really changed, with the whole tree already in its new shape. Only those
// awake hear it: look at the size in OnEnable too.
class SizeHandler {
 public:
  virtual ~SizeHandler() = default;
  virtual void OnResized() = 0;
};

// The sizes that a node asks for along one axis (0 across, 1 up and down). Below 0: it doesn't mind.
struct Sizes {
  float min = -1, preferred = -1, flexible = -1;  // flexible: its share of what is left over
  bool operator==(const Sizes&) const = default;
};

// Values that the layout keeps with each box.
struct BoxLayout {
  Sizes wants[2];
  LayoutGroup* group = nullptr;
  uint32_t pass = 0;
  bool known[2] = {false, false};
  bool forFingers = false;  // it can be pressed, or holds what can be
  uint8_t waits = 0, laps = 0, fitters = 0;
};

// The rectangle of a node, in units of its canvas. Its corners hang on the anchors, which are shares of the
// parent's rectangle: where the two anchors differ, it grows with the parent. The pivot is its own share that
// sits on the node. It drives the node's local x and y; who moves the node moves the box.
class Box final : public Component {
 public:
  Box() = default;
  Box(const Box& other);

  Event<> resized;  // for those beside it; components of its own node are a SizeHandler

  Vector2 anchorMin() const { return anchorMin_; }
  Vector2 anchorMax() const { return anchorMax_; }
  Vector2 pivot() const { return pivot_; }
  Vector2 anchoredPosition() const;                 // of the pivot, from the same share of the anchors' rectangle
  Vector2 sizeDelta() const { return sizeDelta_; }  // by how much it is larger than the anchors' rectangle
  Vector2 offsetMin() const;                        // its lower left corner, from the lower anchor
  Vector2 offsetMax() const;                        // its upper right corner, from the upper anchor

  Box& SetAnchors(Vector2 min, Vector2 max);
  Box& SetAnchors(Vector2 both) { return SetAnchors(both, both); }
  Box& SetPivot(Vector2 pivot);
  Box& SetAnchoredPosition(Vector2 position);
  Box& SetSizeDelta(Vector2 delta);
  Box& SetOffsetMin(Vector2 offset);
  Box& SetOffsetMax(Vector2 offset);

  // As large as the parent, less the margins.
  Box& Fill(float left, float bottom, float right, float top);
  Box& Fill(float margin = 0) { return Fill(margin, margin, margin, margin); }
  Box& SetSize(Vector2 size);  // whatever the anchors are
  Box& SetSize(int axis, float size);
  // Hangs it on the parent's left (or upper) edge, as groups do: `inset` is counted inwards.
  void Place(int axis, float inset, float size);

  // All in one, for those that come as a record.
  struct Shape {
    Vector2 anchorMin{0.5f, 0.5f}, anchorMax{0.5f, 0.5f}, pivot{0.5f, 0.5f}, position, sizeDelta{100, 100};
    bool operator==(const Shape&) const = default;
  };
  Shape shape() const;
  Box& SetShape(const Shape& shape);

  Rect rect() const {  // around the pivot, which is 0
    if (stale_) const_cast<Box*>(this)->Refresh();
    return rect_;
  }
  Vector2 size() const { return rect().size(); }
  float width() const { return rect().width; }
  float height() const { return rect().height; }
  std::array<Vector3, 4> Corners() const;  // in the world: lower left, upper left, upper right, lower right

  // The point of its plane that is seen at a pixel; none when the plane is seen from its edge or lies behind.
  std::optional<Vector2> PointAt(Vector2 pixel, const View* view) const;
  std::optional<Vector2> PointAt(const Ray& ray) const;
  bool Contains(Vector2 pixel, const View* view) const;

  // Leaves it, with all below it, out of what its canvas draws and pointers hit. For rows of long lists that are far
  // from what is seen: nothing but the canvas notices. Copies are on stage.
  void SetOffstage(bool off);
  bool offstage() const { return *offstage_; }

  void OnCreate() override { Refresh(); }
  void OnParentChanged(Keep keep) override;
  void OnChildrenChanged() override;

 private:
  friend class LayoutPass;
  friend class LayoutGroup;
  friend class Fitter;
  friend class BoxChanges;
  Box* Above() const;
  void Follow();   // what others did to the node
  void Refresh();  // the rectangle, the node's place, and all boxes below that depend on it
  void Arrange(Rect outer);
  void Tell();

  Vector2 anchorMin_{0.5f, 0.5f}, anchorMax_{0.5f, 0.5f}, pivot_{0.5f, 0.5f}, position_, sizeDelta_{100, 100};
  Vector2 placed_;  // where it put the node
  Rect rect_, outer_;
  Vector2 told_;  // the size that handlers know of
  BoxLayout layout_;
  bool stale_ = true, untold_ = false;
  Live<bool> offstage_;
};

// While one lives, those who handle a new size wait: they hear only of what has changed in the end.
class BoxChanges {
 public:
  BoxChanges();
  ~BoxChanges();
  BoxChanges(const BoxChanges&) = delete;
};
