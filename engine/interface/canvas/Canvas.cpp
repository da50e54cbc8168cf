/*
 * Fits canvases to their pictures, lists what each one draws and sorts those that are drawn by
 * themselves. A shared registry holds the enabled canvases, those with visuals, and the sorted
 * list, which Sorted rebuilds after something has cleared `fresh`. Changes in a tree only raise
 * version numbers, and Parts collects anew when its own number differs. Questions of camera, scale
 * and order climb from nested canvases towards the root. Quiet works on the same registry, hiding
 * or fading canvases by their order.
 */
#include "engine/interface/canvas/Canvas.h"

#include "base/PerRun.h"
#include "engine/files/Pixels.h"
#include "engine/interface/canvas/Box.h"
#include "engine/interface/canvas/Layout.h"
#include "engine/interface/canvas/PointerModule.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/canvas/Visual.h"
#include "engine/render/Camera.h"
#include "engine/scene/Moves.h"
#include "engine/scene/Screen.h"

namespace {

struct Registry {
  std::vector<Canvas*> awake, showing, sorted;
  std::vector<int> quiet;  // the orders below which nothing is shown
  std::vector<Ref<Canvas>> staying;
  int fadedBelow = 0;
  float left = 1;  // of those
  bool fresh = false;
  uint32_t lastShown = 0;
};
PerRun<Registry> registry;

}  // namespace

// ---- settings

void Canvas::SetKind(Kind kind) {
  if (kind == kind_) return;
  kind_ = kind;
  // The sorted list depends on the kind too, since Quiet never hides what stands in the world.
  registry->fresh = false;
  Fit();
}

void Canvas::SetCamera(Component* camera) {
  if (camera_ == camera) return;
  camera_ = camera;
  Fit();
}

void Canvas::SetPlaneDistance(float metres) {
  if (metres == planeDistance_) return;
  planeDistance_ = metres;
  Fit();
}

void Canvas::SetScaler(const Scaler& scaler) {
  if (scaler == scaler_) return;
  scaler_ = scaler;
  Fit();
}

// Climbs to the nearest canvas with a size above 0, or gives null. Both finger questions go
// through it, so size and flag come from the same canvas.
const Canvas* Canvas::WithFinger() const {
  const Canvas* canvas = this;
  while (canvas && canvas->finger_ <= 0) canvas = canvas->Above();
  return canvas;
}

float Canvas::finger() const {
  const Canvas* canvas = WithFinger();
  return canvas ? canvas->finger_ : 0;
}

bool Canvas::fingerIsDrawn() const {
  const Canvas* canvas = WithFinger();
  return canvas && canvas->fingerIsDrawn_;
}

void Canvas::SetFinger(float units, bool isDrawn) {
  if (units == finger_ && isDrawn == fingerIsDrawn_) return;
  finger_ = units;
  fingerIsDrawn_ = isDrawn;
  Layout::FollowFinger(*this);
}

void Canvas::SetOrder(int order) {
  if (order == order_) return;
  order_ = order;
  registry->fresh = false;
}

void Canvas::SetOwnOrder(bool own) {
  if (own == ownOrder_) return;
  ownOrder_ = own;
  registry->fresh = false;
  // With its own order it leaves the parts of the canvas above and enters the sorted list, or the
  // other way round, so both must be renewed.
  if (Canvas* above = Above()) above->MarkTree();
}

// ---- what it belongs to

Canvas* Canvas::Of(const Node& node) {
  for (const Node* at = &node; at; at = at->parent()) {
    Canvas* canvas = at->Get<Canvas>();
    // One that is being destroyed is passed over, so the search goes on to the next above it.
    if (canvas && !*canvas->gone_) return canvas;
  }
  return nullptr;
}

Canvas* Canvas::Above() const {
  // The answer is kept until the count of links changes, which spares the climb on each call.
  if (*aboveSince_ != Links::count) {
    Node* parent = node().parent();
    above_ = parent ? Of(*parent) : nullptr;
    aboveSince_ = Links::count;
  }
  return *above_;
}

Canvas& Canvas::Root() const {
  const Canvas* root = this;
  while (Canvas* above = root->Above()) root = above;
  return const_cast<Canvas&>(*root);
}

int Canvas::order() const {
  if (ownOrder_) return order_;
  Canvas* above = Above();
  return above ? above->order() : order_;
}

const View* Canvas::view() const {
  const Canvas& root = Root();
  Component* camera = root.camera_.Get();
  if (root.kind_ == Kind::Overlay) return nullptr;
  if (camera) return As<View>(*camera);
  return root.kind_ == Kind::World ? Camera::Main() : nullptr;
}

Vector2 Canvas::PixelSize() const {
  const View* view = this->view();
  return view ? view->PixelSize() : Screen::Size();
}

float Canvas::Scale() const { return Root().scale_; }

// ---- its size

float Canvas::ScaleFor(Vector2 pixels) const {
  // A reference below 1 counts as 1, so nothing is divided by zero.
  Vector2 ratio{pixels.x / std::max(scaler_.reference.x, 1.0f), pixels.y / std::max(scaler_.reference.y, 1.0f)};
  float scale = scaler_.factor;
  switch (scaler_.scaling) {
    case Scaling::Pixels: break;
    // Blends the logarithms, so that twice and half as large weigh the same. For 3840 by 1080
    // pixels and a reference of 1920 by 1080 the ratios are 2 and 1, and match 0.5 gives about
    // 1.41.
    case Scaling::Match: scale = std::exp2(Lerp(std::log2(ratio.x), std::log2(ratio.y), scaler_.match)); break;
    case Scaling::Expand: scale = std::min(ratio.x, ratio.y); break;
    case Scaling::Physical: scale = scaler_.factor * Screen::Dpi() / 72; break;
  }
  // Fit divides by the scale, so it must stay above 0 even for a picture without size.
  return std::max(scale, 0.001f);
}

void Canvas::Fit() {
  if (!isRoot()) return;
  if (kind_ == Kind::World) {
    // The box keeps its own size here; the scale only says how many pixels a unit gets.
    scale_ = textSharpness;
    return;
  }
  Box& box = node().Need<Box>();
  const View* view = this->view();
  Vector2 pixels = view ? view->Area().size() : Screen::Size();
  scale_ = ScaleFor(pixels);
  if (view) return FitInto(*view);
  // 1920 pixels at a scale of 2 make a box 960 units wide.
  box.SetSize(pixels / scale_);
  Vector3 place{pixels.x * box.pivot().x, pixels.y * box.pivot().y, 0};
  Node* parent = node().parent();
  if (!parent) {
    node().SetLocalPose(place, {}, One * scale_);
    return;
  }
  Vector3 size = parent->worldScale();
  auto share = [&](float above) { return above == 0 ? 0 : scale_ / above; };
  // Undoes the parent's pose, so that the canvas lies on the screen's pixels wherever it hangs. A
  // parent scaled to 0 gives 0 instead of a division by zero.
  node().SetLocalPose(parent->world().Inverse().Point(place), parent->rotation().Inverse(),
                      {share(size.x), share(size.y), share(size.z)});
}

// Lies in the camera's picture at the plane distance, from its lower left corner to its upper right one.
void Canvas::FitInto(const View& view) {
  // Fit comes here only with a view, and a root that isn't in the world has one only from its own
  // camera, so `camera_` is set.
  Node& camera = camera_->node();
  Vector3 origin = camera.position(), forward = camera.forward();
  auto onPlane = [&](Vector2 pixel) {
    Ray ray = view.Through(pixel);
    // The depth counts along the camera's forward, not along the ray: at a plane distance of 100,
    // a ray from the camera whose forward share is 0.5 runs 200.
    return ray.At((planeDistance_ - Dot(ray.origin - origin, forward)) / Dot(ray.direction, forward));
  };
  Rect area = view.Area();
  Vector2 pixels = area.size(), corner{area.x, area.y};
  Box& box = node().Need<Box>();
  box.SetSize(pixels / scale_);
  // The size of one unit in the world: a picture 50 high on the plane with 1000 pixels and a scale
  // of 2 gives 0.1.
  float unit = Distance(onPlane(corner), onPlane({area.x, area.top()})) / pixels.y * scale_;
  Node* parent = node().parent();
  Vector3 place = onPlane(corner + pixels * box.pivot()), size = parent ? parent->worldScale() : One;
  auto share = [&](float above) { return above == 0 ? 0 : unit / above; };
  node().SetLocalPose(parent ? parent->world().Inverse().Point(place) : place,
                      parent ? parent->rotation().Inverse() * camera.rotation() : camera.rotation(),
                      {share(size.x), share(size.y), share(size.z)});
}

void Canvas::FitAll() {
  // By index, because a new box size calls handlers, and these may enable or disable canvases and
  // so change the list.
  for (size_t i = 0; i < registry->awake.size(); ++i) registry->awake[i]->Fit();
}

// ---- what it shows

void Canvas::Join(Visual&) {
  MarkTree();
  // Only the first visual enters the canvas in the list, and the last to leave takes it out, so it
  // stands there once.
  if (++*members_ == 1) registry->showing.push_back(this);
}

void Canvas::Leave(Visual&) {
  MarkTree();
  if (--*members_ == 0) std::erase(registry->showing, this);
}

void Canvas::MarkShades() {
  ++*shadeVersion;
  for (Canvas* canvas : registry->awake) {
    // Nested canvases compare their own version, so each enabled one below must be raised as well.
    if (canvas != this && canvas->node().IsBelow(node())) ++*canvas->shadeVersion;
  }
}

void Canvas::MarkTrees() {
  MarkTree();
  for (Canvas* canvas : registry->awake) {
    if (canvas != this && canvas->node().IsBelow(node())) canvas->MarkTree();
  }
}

// The span points into the kept list and holds only until the next collecting. A hidden canvas has
// no parts.
std::span<const Canvas::Part> Canvas::Parts() {
  if (*collected_ != *treeVersion) {
    collected_ = *treeVersion;
    parts_->clear();
    if (node().shown()) Collect(node());
  }
  return *parts_;
}

void Canvas::Collect(const Node& at) {
  // A node's own visuals come before those of its children, so children are drawn over their
  // parents.
  for (const Own<Component>& component : at.components()) {
    if (!component->ActiveAndEnabled()) continue;
    if (auto* visual = As<Visual>(*component)) parts_->push_back({visual, nullptr});
  }
  for (Node* child : at.children()) {
    if (!child->shown()) continue;
    if (const Box* box = child->Get<Box>(); box && box->offstage()) continue;
    Canvas* nested = child->Get<Canvas>();
    // A canvas being destroyed is looked through like a plain node. Any other ends the descent: it
    // lists its own contents, and appears here only if enabled and without an order of its own.
    if (!nested || *nested->gone_) {
      Collect(*child);
    } else if (nested->ActiveAndEnabled() && !nested->ownOrder_) {
      parts_->push_back({nullptr, nested});
    }
  }
}

// ---- all of them

int Canvas::Count() { return static_cast<int>(registry->showing.size()); }
std::span<Canvas* const> Canvas::All() { return registry->showing; }

std::span<Canvas* const> Canvas::Sorted() {
  Registry& all = registry;
  if (!std::exchange(all.fresh, true)) {
    all.sorted.clear();
    for (Canvas* canvas : all.awake) {
      if ((canvas->ownOrder_ || canvas->isRoot()) && !Quiet::Hides(*canvas)) all.sorted.push_back(canvas);
    }
    std::sort(all.sorted.begin(), all.sorted.end(), [](Canvas* a, Canvas* b) {
      // Of equal orders, the one enabled last comes last, and so is drawn on top.
      return a->order_ != b->order_ ? a->order_ < b->order_ : *a->shownAt_ < *b->shownAt_;
    });
  }
  return all.sorted;
}

// ---- quiet

Quiet::Quiet(int below) : below_(below) {
  registry->quiet.push_back(below);
  registry->fresh = false;
}

Quiet::~Quiet() {
  if (!below_) return;
  std::vector<int>& all = registry->quiet;
  // Takes out a single entry, so another Quiet with the same number keeps its hold.
  if (auto own = std::ranges::find(all, *below_); own != all.end()) all.erase(own);
  registry->fresh = false;
}

bool Quiet::Now() { return !registry->quiet.empty(); }

bool Quiet::Hides(const Canvas& canvas) { return Left(canvas) <= 0; }

void Quiet::Fade(int below, float left) {
  Registry& all = registry;
  if (all.fadedBelow == below && all.left == left) return;
  // The sorted list changes only if the limit moves or the share crosses 0: from 0.8 to 0.5 the
  // canvases merely fade, from 0.5 to 0 they drop out.
  if (all.fadedBelow != below || (all.left > 0) != (left > 0)) all.fresh = false;
  all.fadedBelow = below;
  all.left = left;
  for (Canvas* canvas : all.awake) ++*canvas->shadeVersion;
}

float Quiet::Left(const Canvas& canvas) {
  const Registry& all = registry.Get();
  if (!Now() && all.left >= 1) return 1;
  const Canvas& root = canvas.Root();
  const bool stays = root.kind() == Canvas::Kind::World ||
                     std::ranges::any_of(all.staying, [&](const Ref<Canvas>& one) { return one == &root; });
  if (stays) return 1;
  // The highest limit counts: with 10 and 50 set, a root of order 20 is hidden. Nested canvases go
  // with their root, whereas the fade below looks at their own order.
  if (Now() && root.order() < std::ranges::max(all.quiet)) return 0;
  return canvas.order() < all.fadedBelow ? all.left : 1;
}

void Quiet::Spare(Canvas& canvas, bool spared) {
  // Clears out entries whose canvas is gone, and this canvas too, so that it is never listed
  // twice.
  std::erase_if(registry->staying, [&](const Ref<Canvas>& one) { return !one || one == &canvas; });
  if (spared) registry->staying.emplace_back(canvas);
  registry->fresh = false;
}

void Canvas::OnCreate() {
  // Visuals that were here before the canvas belong to it now.
  for (Visual* visual : node().AllBelow<Visual>()) visual->Rejoin();
}

void Canvas::OnEnable() {
  registry->awake.push_back(this);
  // Each enabling takes a new number, which brings the canvas to the front among its equals.
  shownAt_ = ++registry->lastShown;
  registry->fresh = false;
  if (Canvas* above = Above()) above->MarkTree();
  Fit();
}

void Canvas::OnDisable() {
  std::erase(registry->awake, this);
  registry->fresh = false;
  if (Canvas* above = Above()) above->MarkTree();
  if (node().shown()) PointerModule::LetGo(node());  // else nothing on it hears anything
}

void Canvas::OnDestroy() {
  // Must come before Rejoin, so that Of already passes over this canvas. Raising the count makes
  // nested canvases drop the pointer to it that they kept.
  gone_ = true;
  ++Links::count;
  for (Visual* visual : node().AllBelow<Visual>()) visual->Rejoin();
}

void Canvas::OnParentChanged(Keep) {
  // It may have become a root or stopped being one, which decides whether it is sorted.
  registry->fresh = false;
  Fit();
}
