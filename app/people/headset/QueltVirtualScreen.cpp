#include "app/people/headset/QueltVirtualScreen.h"

#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "engine/device/RenderTarget.h"
#include "engine/input/Input.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr float FlightSeconds = 0.45f, Lower = 0.08f;  // metres below the eyes
constexpr float Scale = QueltVirtualScreen::PanelWidthMetres / QueltVirtualScreen::PixelWidth;

uint8_t UiLayer() { return static_cast<uint8_t>(Layers::Number("UI")); }

Vector3 Level(Vector3 way) { return {way.x, 0, way.z}; }

}  // namespace

QueltVirtualScreen& QueltVirtualScreen::Create(Node& head) {
  if (!Instance.Get()) {
    Instance = Scenes::Kept().Add("QueltVirtualScreen").Add<QueltVirtualScreen>();
    Instance->head_ = head;
    Instance->Build();
  }
  Instance->head_ = head;
  return *Instance.Get();
}

void QueltVirtualScreen::Build() {
  TargetOptions options;
  options.mips = true;  // letters stay readable from afar
  texture_ = Make<RenderTarget>(PixelWidth, PixelHeight, options);
  texture_->name = "QueltVirtualScreen";
  Node& eye = node().AddChild("UICamera");
  eye.SetPosition({0, -10000, 0});
  uiCamera_ = eye.Add<Camera>([this](Camera& camera) {
    camera.clear = Camera::Clear::Color;
    camera.background = {0, 0, 0, 0};
    camera.layers = 1u << UiLayer();
    camera.flat = true;
    camera.near = 0.1f;
    camera.far = 100;
    camera.depth = -100;
    camera.drawsShadows = camera.drawsFog = camera.tone = false;
    camera.SetTarget(texture_);
  });
  BuildPanel();
  BuildCursor();
  mouse_ = Ref<Mouse>(Mouse::Add("QueltVirtualPointer"));
  Input::beforeUpdate().Listen(this, &QueltVirtualScreen::KeepCurrent);
  QueltScreen::SetSurface(this);
  Recenter();
  Adopt();
}

void QueltVirtualScreen::BuildPanel() {
  Node& panel = Scenes::Kept().Add("VirtualScreenPanel");
  panel_ = panel.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(FloatingOrder);
  });
  panel.Need<Box>().SetSize({PixelWidth, PixelHeight});
  panel.Add<RayTester>();
  Image& frame = Factory::Panel(panel, "Frame", ColorRole::Background, CornerRadius);
  frame.pointerTarget = false;
  Factory::Stretch(frame.box());
  frame.node().Add<ShapeMask>();
  Box& picture = Factory::Rect(frame, "Image");
  Factory::Stretch(picture);
  picture.node().Add<TextureImage>().SetTexture(Own<Texture>(texture_));
  picture.node().Add<QueltVirtualScreenInput>([this](QueltVirtualScreenInput& input) { input.screen = this; });
  Factory::Outline(panel, "Edge", ColorRole::Border, CornerRadius, 3);
}

void QueltVirtualScreen::BuildCursor() {
  Node& root = node().AddChild("QueltVirtualCursor");
  root.layer = UiLayer();
  cursorCanvas_ = root.Add<Canvas>([this](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::Camera);
    canvas.SetCamera(uiCamera_.Get());
    canvas.SetPlaneDistance(1);
    canvas.SetOrder(CursorOrder);
  });
  auto disc = [](Node& parent, std::string name, float size, const Color& color) -> Box& {
    Box& box = Factory::Rect(parent, std::move(name));
    box.SetSize({size, size});
    Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    image.SetSprite(QueltSprites::Circle(64)).SetColor(color);
    return box;
  };
  cursor_ = disc(root, "Ring", 30, {0, 0, 0, 0.45f}).SetAnchors({0, 0});
  cursorDot_ = disc(*cursor_, "Dot", 20, {1, 1, 1, 1});
  cursor_->node().SetActive(false);
}

void QueltVirtualScreen::OnDestroy() {
  Input::beforeUpdate().Stop(this);
  if (mouse_) mouse_->Remove();
  if (QueltScreen::Surface() == this) QueltScreen::SetSurface(nullptr);
}

// ---- the canvases

void QueltVirtualScreen::Adopt() {
  scannedCount_ = Canvas::Count();
  nextScan_ = Clock::RealTime() + ScanInterval;
  std::vector<Canvas*> roots;
  for (Canvas* root : QueltCanvases::Roots(roots)) {
    if (root == panel_.Get() || root == cursorCanvas_.Get()) continue;
    if (root->kind() == Canvas::Kind::World) {
      root->node().Need<RayTester>();
    } else if (root->camera() != uiCamera_.Get()) {
      root->SetKind(Canvas::Kind::Camera);
      root->SetCamera(uiCamera_.Get());
      root->SetPlaneDistance(1);
      root->node().layer = UiLayer();
    }
  }
}

void QueltVirtualScreen::OnFrame() {
  if (Canvas::Count() != scannedCount_ || Clock::RealTime() >= nextScan_) Adopt();
  Follow();
  FeedMouse();
  PlaceCursor();
}

// ---- where it floats

QueltVirtualScreen::Pose QueltVirtualScreen::Place() const {
  Vector3 ahead = Level(head_->forward());
  if (ahead.Length() < 0.01f) ahead = Level(head_->rotation() * Up);
  ahead = ahead.Unit();
  return {head_->position() + ahead * Distance - Up * Lower, Quaternion::Looking(ahead)};
}

void QueltVirtualScreen::Recenter() {
  if (!head_ || !panel_) return;
  flightEnds_ = 0;
  Pose place = Place();
  panel_->node().SetLocalPose(place.position, place.rotation, One * Scale);
}

// Stays where it is until its wearer turns or walks away from it.
void QueltVirtualScreen::Follow() {
  if (!head_ || !panel_) return;
  Node& panel = panel_->node();
  double now = Clock::RealTime();
  if (now < flightEnds_) {
    float way = SmoothStep(0, 1, 1 - static_cast<float>(flightEnds_ - now) / FlightSeconds);
    panel.SetLocalPose(Lerp(from_.position, to_.position, way), Slerp(from_.rotation, to_.rotation, way), One * Scale);
    return;
  }
  Vector3 offset = panel.position() - head_->position(), away = Level(offset), ahead = Level(head_->forward());
  float distance = away.Length();
  bool behind =
      distance > 0.01f && ahead.Length() > 0.01f && Dot(away.Unit(), ahead.Unit()) < std::cos(FollowAngle * ToRadians);
  if (!behind && distance > 0.4f * Distance && distance < 1.8f * Distance && std::abs(offset.y + Lower) < 0.5f) return;
  from_ = {panel.position(), panel.rotation()};
  to_ = Place();
  flightEnds_ = now + FlightSeconds;
}

// ---- the pointer

void QueltVirtualScreen::PointerAt(Vector2 pixel, bool over) {
  if (over) pointer_ = pixel;
  hasPointer_ = over;
  if (!over) PointerButton(false);
}

void QueltVirtualScreen::PointerButton(bool down) {
  if (down == held_) return;
  held_ = down;
  (down ? downEvent_ : upEvent_) = true;
}

void QueltVirtualScreen::KeepCurrent() {
  if (mouse_ && Mouse::Current() != mouse_.Get()) mouse_->MakeCurrent();
}

void QueltVirtualScreen::FeedMouse() {
  pressed_ = std::exchange(downEvent_, false);
  released_ = std::exchange(upEvent_, false);
  if (!mouse_) return;
  mouse_->Queue({.position = hasPointer_ ? pointer_ : Vector2{-1, -1},
                 .scroll = std::exchange(scroll_, {}),
                 .buttons = static_cast<uint8_t>(hasPointer_ && held_)});
}

void QueltVirtualScreen::PlaceCursor() {
  cursor_->node().SetActive(hasPointer_);
  cursor_->SetAnchoredPosition(pointer_ / cursorCanvas_->Scale());
  cursorDot_->SetSize(Vector2{1, 1} * (held_ ? 12.0f : 20.0f));
}

void QueltVirtualScreenInput::Track(PointerEvent& event) {
  Box& box = *node().Get<Box>();
  auto point = event.hit ? event.PointOn(box) : std::nullopt;
  if (point && box.rect().Contains(*point)) screen->PointerAt(*point - Vector2{box.rect().x, box.rect().y}, true);
}

void QueltVirtualScreenInput::OnPointerDown(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  Track(event);
  screen->PointerButton(true);
}

void QueltVirtualScreenInput::OnPointerUp(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  Track(event);
  screen->PointerButton(false);
}
