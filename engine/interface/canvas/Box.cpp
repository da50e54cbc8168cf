/*
 * Works out rectangles from the parent's rectangle, the anchors, the pivot and the size delta, and
 * moves the nodes to match. Setters store their values and call Refresh, which runs Arrange on the
 * box and, where its rectangle changed, on the boxes of its children. Boxes with a new size join
 * one shared queue, and the outermost BoxChanges to end tells their handlers, once the arranging
 * is done. Moves that others make to a node are taken up by Follow before a position is read or
 * reckoned anew.
 */
#include "engine/interface/canvas/Box.h"

#include "base/PerRun.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/interface/canvas/Layout.h"

namespace {

struct Changed {
  std::vector<Own<Box>> boxes, told;
  int depth = 0;
  bool telling = false;
};
PerRun<Changed> changed;

Vector2 Low(const Rect& rect) { return {rect.x, rect.y}; }

}  // namespace

BoxChanges::BoxChanges() { ++changed->depth; }

BoxChanges::~BoxChanges() {
  Changed& all = changed;
  // Inner ones only count down. While handlers run, `telling` sends the changes they cause back
  // from here, so those boxes wait for the next round instead of nesting calls.
  if (--all.depth > 0 || all.telling) return;
  all.telling = true;
  // Handlers may change further boxes, even their own. Those that are never content go on in the next frame.
  for (int round = 0; round < 30 && !all.boxes.empty(); ++round) {
    // Handlers push to `boxes` while `told` is walked, so the two lists must be apart.
    std::swap(all.boxes, all.told);
    for (size_t i = 0; i < all.told.size(); ++i) all.told[i]->Tell();
    all.told.clear();
  }
  all.telling = false;
}

void Box::Tell() {
  // Cleared before the handlers run, so that one of them can queue this same box again.
  untold_ = false;
  // A box that went from 100 to 120 and back to 100 before its turn stays silent.
  if (std::exchange(told_, size()) == size()) return;
  for (size_t i = 0; i < node().components().size(); ++i) {
    Own<Component> component = node().components()[i];
    auto* handler = As<SizeHandler>(*component);
    if (!handler || !component->ActiveAndEnabled()) continue;
    try {
      handler->OnResized();
    } catch (...) {
      // One handler that throws doesn't keep the others from hearing. The call comes from a
      // destructor, where an escaping exception would end the program.
      LogEscaped(component->type().Name().c_str(), std::current_exception());
    }
  }
  resized();
}

// The layout values and the stale, untold and offstage flags start afresh: the copy isn't in the
// queue, and `untold_` taken over as true would keep it out.
Box::Box(const Box& other)
    : Component(other),
      resized(other.resized),
      anchorMin_(other.anchorMin_),
      anchorMax_(other.anchorMax_),
      pivot_(other.pivot_),
      position_(other.position_),
      sizeDelta_(other.sizeDelta_),
      placed_(other.placed_),
      rect_(other.rect_),
      outer_(other.outer_),
      told_(other.told_) {}

void Box::SetOffstage(bool off) {
  if (std::exchange(*offstage_, off) == off) return;
  if (Canvas* canvas = Canvas::Of(node())) canvas->MarkTree();
}

Box* Box::Above() const {
  Node* parent = node().parent();
  return parent ? parent->Get<Box>() : nullptr;
}

void Box::Follow() {
  Vector3 now = node().localPosition();
  if (now.x == placed_.x && now.y == placed_.y) return;
  // With the node put at x 40 and found at 55, the anchored position grows by 15.
  position_ += Vector2{now.x, now.y} - placed_;
  placed_ = {now.x, now.y};
}

void Box::Refresh() {
  Box* above = Above();
  Arrange(above ? above->rect() : Rect{});
}

void Box::Arrange(Rect outer) {
  Follow();
  stale_ = false;
  outer_ = outer;
  Vector2 anchors = anchorMax_ - anchorMin_;
  // In a parent 400 wide that begins at -200, anchors 0 and 1, a delta of -20 and a middle pivot
  // give a width of 380, a place of 0 and a rectangle from -190.
  Vector2 size = outer.size() * anchors + sizeDelta_;
  Vector2 place = Low(outer) + outer.size() * (anchorMin_ + anchors * pivot_) + position_;
  if (place != placed_) {
    placed_ = place;
    node().SetLocalPosition({place.x, place.y, node().localPosition().z});
  }
  Rect rect{-pivot_.x * size.x, -pivot_.y * size.y, size.x, size.y};
  // Boxes below depend on this rectangle alone, so a mere move ends here.
  if (rect == rect_) return;
  // Lives until the children are arranged too, which keeps handlers from seeing a half-finished
  // tree.
  BoxChanges changes;
  bool wider = rect.width != rect_.width, higher = rect.height != rect_.height;
  rect_ = rect;
  if (wider || higher) {
    if (!std::exchange(untold_, true)) changed->boxes.push_back(Own<Box>(this));
    Layout::Resized(*this, wider, higher);
  }
  for (Node* child : node().children()) {
    if (Box* box = child->Get<Box>()) box->Arrange(rect);
  }
}

void Box::OnParentChanged(Keep keep) {
  Box* above = Above();
  Rect outer = above ? above->rect() : Rect{};
  if (outer == outer_ && !stale_) return;  // only one further up is new
  if (keep == Keep::World && !stale_) {
    // It stays where it is: its position is what the new parent makes of that.
    Vector2 anchors = anchorMax_ - anchorMin_;
    Vector3 now = node().localPosition();
    placed_ = {now.x, now.y};
    // This is the sum in Arrange solved for the position, so Arrange then finds the node where it
    // already stands.
    position_ = placed_ - Low(outer) - outer.size() * (anchorMin_ + anchors * pivot_);
  }
  Arrange(outer);
}

void Box::OnChildrenChanged() {
  if (Canvas* canvas = Canvas::Of(node())) canvas->MarkTree();
}

Vector2 Box::anchoredPosition() const {
  const_cast<Box*>(this)->Follow();
  return position_;
}
Vector2 Box::offsetMin() const { return anchoredPosition() - sizeDelta_ * pivot_; }
Vector2 Box::offsetMax() const { return anchoredPosition() + sizeDelta_ * (Vector2{1, 1} - pivot_); }

Box& Box::SetAnchors(Vector2 min, Vector2 max) {
  if (min == anchorMin_ && max == anchorMax_) return *this;
  Follow();
  anchorMin_ = min;
  anchorMax_ = max;
  Refresh();
  return *this;
}

Box& Box::SetPivot(Vector2 pivot) {
  if (pivot == pivot_) return *this;
  Follow();
  pivot_ = pivot;
  Refresh();
  return *this;
}

Box& Box::SetAnchoredPosition(Vector2 position) {
  // The comparison also runs Follow. Left until Arrange, a move made by others would be added on
  // top of the new position.
  if (position == anchoredPosition() && !stale_) return *this;
  position_ = position;
  Refresh();
  return *this;
}

Box& Box::SetSizeDelta(Vector2 delta) {
  if (delta == sizeDelta_) return *this;
  sizeDelta_ = delta;
  Refresh();
  return *this;
}

// Moves the lower left corner and keeps the upper right one. With position 10, delta 100 and a
// middle pivot the offsets are -40 and 60; setting the lower to -20 gives delta 80 and position
// 20, and the upper stays 60.
Box& Box::SetOffsetMin(Vector2 offset) {
  Vector2 change = offset - offsetMin();
  if (change == Vector2{}) return *this;
  sizeDelta_ = sizeDelta_ - change;
  position_ += change * (Vector2{1, 1} - pivot_);
  Refresh();
  return *this;
}

Box& Box::SetOffsetMax(Vector2 offset) {
  Vector2 change = offset - offsetMax();
  if (change == Vector2{}) return *this;
  sizeDelta_ += change;
  position_ += change * pivot_;
  Refresh();
  return *this;
}

Box& Box::Fill(float left, float bottom, float right, float top) {
  Shape shape{.anchorMin = {0, 0}, .anchorMax = {1, 1}, .pivot = pivot_};
  shape.sizeDelta = {-left - right, -bottom - top};
  // Margins of 10 left and 30 right with a middle pivot give a delta of -40 and a position of -10.
  shape.position = Vector2{left, bottom} + shape.sizeDelta * pivot_;
  return SetShape(shape);
}

// Size less delta is the part that comes from the anchors: at size 300 with delta -100, asking for
// 250 sets -150.
Box& Box::SetSize(Vector2 size) { return SetSizeDelta(size - (this->size() - sizeDelta_)); }

Box& Box::SetSize(int axis, float size) {
  Vector2 delta = sizeDelta_;
  delta[axis] += size - this->size()[axis];
  return SetSizeDelta(delta);
}

void Box::Place(int axis, float inset, float size) {
  Shape wanted = shape();
  float edge = axis ? 1 : 0;  // rows begin at the left, columns at the top
  wanted.anchorMin[axis] = wanted.anchorMax[axis] = edge;
  wanted.sizeDelta[axis] = size;
  // Up is positive, so a column counts down from the top: inset 10, size 40 and a middle pivot
  // give -30, while a row gives 30.
  wanted.position[axis] = axis ? -inset - size * (1 - pivot_.y) : inset + size * pivot_.x;
  SetShape(wanted);
}

Box::Shape Box::shape() const { return {anchorMin_, anchorMax_, pivot_, anchoredPosition(), sizeDelta_}; }

Box& Box::SetShape(const Shape& wanted) {
  if (wanted == shape() && !stale_) return *this;
  anchorMin_ = wanted.anchorMin;
  anchorMax_ = wanted.anchorMax;
  pivot_ = wanted.pivot;
  position_ = wanted.position;
  sizeDelta_ = wanted.sizeDelta;
  Refresh();
  return *this;
}

std::array<Vector3, 4> Box::Corners() const {
  // Comes before the matrix is read, since a stale box is arranged here and its node may move.
  Rect own = rect();
  const Matrix4& world = node().world();
  return {world.Point({own.x, own.y, 0}), world.Point({own.x, own.top(), 0}), world.Point({own.right(), own.top(), 0}),
          world.Point({own.right(), own.y, 0})};
}

std::optional<Vector2> Box::PointAt(Vector2 pixel, const View* view) const {
  // Over the screen there is no depth: the ray begins far in front.
  return PointAt(view ? view->Through(pixel) : Ray{{pixel.x, pixel.y, -1e5f}, Forward});
}

std::optional<Vector2> Box::PointAt(const Ray& ray) const {
  rect();  // places the node
  const Matrix4& world = node().world();
  // The plane through the box, in the world: no need to invert more than its two axes.
  Vector3 across = world.Direction(Right), up = world.Direction(Up), normal = Cross(across, up);
  float slope = Dot(normal, ray.direction), area = normal.LengthSquared();
  // No answer for a box scaled to nothing, or for a ray that runs all but along the plane; either
  // would divide by about zero.
  if (area == 0 || std::abs(slope) < 1e-6f * std::sqrt(area)) return std::nullopt;
  float distance = Dot(normal, world.place() - ray.origin) / slope;
  if (distance < 0) return std::nullopt;
  Vector3 point = ray.At(distance) - world.place();
  // Splits the point into its shares of the two axes, which also holds when they are scaled or not
  // at right angles: 10 to the right along an axis 2 long is 5 units.
  return Vector2{Dot(Cross(point, up), normal) / area, Dot(Cross(across, point), normal) / area};
}

bool Box::Contains(Vector2 pixel, const View* view) const {
  auto point = PointAt(pixel, view);
  return point && rect().Contains(*point);
}
