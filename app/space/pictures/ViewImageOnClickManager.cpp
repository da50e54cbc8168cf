/*
 * Builds the large picture view and runs it while it is open. Show puts a sprite on the upright or
 * the wide frame, hides the other frame and shows the panel. In each frame the manager finds out
 * which picture is shown, applies pinch, wheel and drag to it, and then pulls it back within its
 * limits. Zoom lives in the scale of the picture's node and pan in its anchored position, so a
 * reset has to put back both. The static calls go through Instance and do nothing, or answer no,
 * without a manager.
 */
#include "app/space/pictures/ViewImageOnClickManager.h"

#include <cmath>

#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/panels/LargeView.h"
#include "app/interface/screen/QueltScreen.h"
#include "app/space/pictures/QueltImageViewerSkin.h"
#include "app/space/pictures/ViewImageOnClick.h"
#include "engine/input/Fingers.h"
#include "engine/input/Mouse.h"
#include "engine/interface/canvas/HitTester.h"

using Quelt::UI::QueltScreen;
using Factory = Quelt::UI::QueltUIFactory;

ViewImageOnClickManager& ViewImageOnClickManager::Make(Node& canvas) {
  Box& panel = Factory::Rect(canvas, "PictureViewer");
  Factory::Stretch(panel);
  panel.node().SetActive(false);
  panel.node().Add<Canvas>();
  panel.node().Add<PointerTester>();
  auto frame = [&](std::string name) -> Image& {
    Box& box = Factory::Rect(panel, std::move(name));
    Factory::Stretch(box);
    return box.node().Add<Image>([](Image& image) { image.SetKeepsAspect(true); });
  };
  Image &vertical = frame("Vertical"), &horizontal = frame("Horizontal");
  // The manager gets a node beside the panel: Close switches the panel off, and that must leave
  // the manager's own node active.
  auto& manager =
      canvas.AddChild("PictureViewerManager").Add<ViewImageOnClickManager>([&](ViewImageOnClickManager& made) {
        made.parent = panel.node();
        made.verticalImage = vertical;
        made.horizontalImage = horizontal;
      });
  panel.node().Add<LargeView>([&](LargeView& view) { view.close = {&manager, &ViewImageOnClickManager::Close}; });
  return manager;
}

bool ViewImageOnClickManager::IsOpen() {
  ViewImageOnClickManager* manager = Instance.Get();
  return manager && manager->parent && manager->parent->shown();
}

void ViewImageOnClickManager::Show(const Own<Sprite>& sprite, bool vertical, std::string_view caption) {
  ViewImageOnClickManager* manager = Instance.Get();
  // An empty sprite leaves the view as it was, open or closed.
  if (!manager || !sprite) return;
  for (bool upright : {true, false}) {
    Image* image = (upright ? manager->verticalImage : manager->horizontalImage).Get();
    if (!image) continue;
    if (upright == vertical) image->SetSprite(sprite);
    image->node().SetActive(upright == vertical);
  }
  // Forgetting the active picture lets UpdateActiveImage see a change even if the same frame is
  // used again, so zoom, drag and position start afresh.
  manager->active_ = nullptr;
  manager->SetCaption(caption);
  // Whoever wants to be remembered as LastGrown must set it after this call, not before.
  ViewImageOnClick::LastGrown = nullptr;
  if (manager->parent) manager->parent->SetActive(true);
}

void ViewImageOnClickManager::Close() {
  if (parent) parent->SetActive(false);
}

void ViewImageOnClickManager::SetCaption(std::string_view caption) {
  if (caption_ == caption) return;
  // Stored before the event is raised, so that listeners who ask for Caption() get the new text.
  caption_ = caption;
  CaptionChanged();
}

void ViewImageOnClickManager::OnCreate() {
  // The first manager stays. A later one removes its own node and leaves Instance alone.
  if (Instance.Get()) return Destroy(node());
  Instance = this;
}

void ViewImageOnClickManager::OnStart() { Quelt::UI::QueltImageViewerSkin::Apply(this); }

void ViewImageOnClickManager::OnFrame() {
  UpdateActiveImage();
  if (!active_) return;
  HandleZoom();
  HandlePan();
  // Comes last, because zooming out narrows the limits: a position that was allowed before the
  // zoom may now lie beyond them.
  ClampPosition();
}

// Another picture, or the same one opened again, begins whole and in the middle.
void ViewImageOnClickManager::UpdateActiveImage() {
  Image* now = nullptr;
  for (Image* image : {horizontalImage.Get(), verticalImage.Get()}) {
    if (image && image->node().shown()) now = image;
  }
  // With neither frame shown, this becomes none, and OnFrame stops before the handlers, which use
  // active_ unchecked.
  if (now == active_.Get()) return;
  active_ = Ref<Image>(now);
  currentZoom_ = 1;
  dragging_ = false;
  ResetView();
}

void ViewImageOnClickManager::ResetView() {
  if (!active_) return;
  ZoomTo(1);
  active_->box().SetAnchoredPosition({0, 0});
}

void ViewImageOnClickManager::ZoomTo(float zoom) {
  // At the default limits, 4 plus a step of 0.2 stays 4. minZoom must not exceed maxZoom, as
  // std::clamp requires.
  currentZoom_ = std::clamp(zoom, minZoom, maxZoom);
  active_->node().SetLocalScale({currentZoom_, currentZoom_, 1});
}

void ViewImageOnClickManager::ZoomBy(float delta) {
  if (!active_) return;
  ZoomTo(currentZoom_ + delta);
  // A caller may come outside OnFrame, so the limits are applied here as well.
  ClampPosition();
}

void ViewImageOnClickManager::HandleZoom() {
  auto fingers = Fingers::All();
  float change = 0;
  if (fingers.size() == 2) {
    const Finger &a = fingers[0], &b = fingers[1];
    // The earlier distance is found by taking back each finger's movement. Fingers that are 200
    // pixels apart after each moved 10 outwards were 180 apart: 20 times 0.01 adds 0.2 to the
    // zoom.
    float before = ((a.position - a.movement) - (b.position - b.movement)).Length();
    change = ((a.position - b.position).Length() - before) * pinchZoomSpeed;
  } else if (Mouse* mouse = Mouse::Current()) {
    change = mouse->scroll().y / 120 * scrollZoomSpeed;
  }
  if (change != 0) ZoomTo(currentZoom_ + change);
}

void ViewImageOnClickManager::HandlePan() {
  auto fingers = Fingers::All();
  if (!fingers.empty()) {
    dragging_ = false;
    // Two or more fingers don't pan, so a pinch changes the size alone.
    if (fingers.size() == 1) MoveBy(fingers[0].movement);
    return;
  }
  Vector2 pointer = QueltScreen::PointerPosition();
  if (QueltScreen::PointerPressedThisFrame()) dragging_ = QueltScreen::PointerOver(Frame());
  if (!QueltScreen::PointerHeld()) dragging_ = false;
  // The frame of the press moves nothing: lastPointer_ isn't updated while fingers are down and
  // may be old, which would make the picture jump.
  if (dragging_ && !QueltScreen::PointerPressedThisFrame()) MoveBy(pointer - lastPointer_);
  lastPointer_ = pointer;
}

// The picture stays under what drags it, however large the interface is.
void ViewImageOnClickManager::MoveBy(Vector2 pixels) {
  Canvas* canvas = active_->canvas();
  active_->box().SetAnchoredPosition(active_->box().anchoredPosition() + pixels / (canvas ? canvas->Scale() : 1));
}

Box* ViewImageOnClickManager::Frame() const {
  Node* above = active_->node().parent();
  return above && above->Get<Box>() ? above->Get<Box>() : parent ? parent->Get<Box>() : nullptr;
}

// The picture keeps its own shape within its box: it is its edges that stop at those of the frame.
void ViewImageOnClickManager::ClampPosition() {
  Box& box = active_->box();
  Box* frame = Frame();
  if (!frame) return;
  Vector2 size = box.size(), at = box.anchoredPosition();
  if (const Own<Sprite>& sprite = active_->sprite(); sprite && active_->keepsAspect()) {
    size = sprite->size() * std::min(size.x / sprite->size().x, size.y / sprite->size().y);
  }
  // A sprite of 1000 by 500 in a box of 800 by 800 is drawn at 800 by 400. At zoom 2 that is 1600
  // by 800, so in a frame of 800 by 800 it may move 400 to either side and not at all up or down.
  // An axis on which it is smaller than the frame gets the limit 0 and stays in the middle.
  Vector2 most = size * currentZoom_ - frame->size();
  for (int axis : {0, 1}) {
    float limit = std::max(most[axis] / 2, 0.0f);
    at[axis] = std::clamp(at[axis], -limit, limit);
  }
  box.SetAnchoredPosition(at);
}
