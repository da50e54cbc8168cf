/*
 * Puts a `QueltInteractable` on the owner's node for as long as its offer stands, and answers it
 * when it asks whether the prompt may show and whether somebody is near and looking. Using the
 * prompt opens the thing. Twice a second an anchor moves to where the label covers least, and the
 * prompt hangs on that.
 */
#include "app/people/pointing/QueltGrowPrompt.h"

#include "app/interface/screen/DeviceManager.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/people/pointing/QueltReach.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/AlongGround.h"
#include "engine/scene/Clock.h"

namespace {

const Node* Player() {
  PlayerNetworkSetup* player = PlayerNetworkSetup::Instance.Get();
  return player ? &player->node() : nullptr;
}

}  // namespace

void QueltGrowPrompt::Keep(Node& owner, const Offer& offer) {
  auto* prompt = owner.Get<QueltGrowPrompt>();
  if (offer.on && !DeviceManager::IsHeadset())
    (prompt ? *prompt : owner.Add<QueltGrowPrompt>()).offer_ = offer;
  else if (prompt)
    DestroyNow(*prompt);
}

bool QueltGrowPrompt::Open() {
  bool can = true;
  offer_.canGrow(can);
  if (!can || !offer_.grow || (*closed)(node())) return false;
  offer_.grow();
  return true;
}

void QueltGrowPrompt::OnStart() {
  use_ = node().Add<QueltInteractable>([&](QueltInteractable& made) {
    made.promptKey = "interact.enlarge";
    made.icon = "fullscreen";
    made.height = 0;
    made.target = node();
    made.targetArea = {this, [this](Bounds& area) { area = Area(); }};
    made.available = {this, &QueltGrowPrompt::Available};
    made.fromHere = {this, &QueltGrowPrompt::IsBefore};
    made.Interacted.Listen(this, &QueltGrowPrompt::Open);
  });
  // After `use_` is there: the anchor is handed over just when it is made.
  Place();
}

void QueltGrowPrompt::OnFrame() {
  if (Clock::RealTime() >= nextPlace_) Place();
}

// `Keep` may end this component while its owner lives on, so what was added to the owner has to go
// with it.
void QueltGrowPrompt::OnDestroy() {
  if (use_) Destroy(*use_);
  if (anchor_) Destroy(*anchor_);
}

Bounds QueltGrowPrompt::Area() const {
  Vector3 place = node().position();
  Bounds area{place - One * 0.5f, place + One * 0.5f};
  offer_.area(area);
  return area;
}

// ---- when

void QueltGrowPrompt::Available(bool& may) {
  // Set again at each asking, as `Keep` may have replaced the offer since.
  use_->distance = Reach();
  offer_.canGrow(may);
  may = may && !(*closed)(node());
}

void QueltGrowPrompt::IsBefore(bool& near) {
  near = QueltReach::To(Area()) <= Reach() && QueltReach::Faces(Area(), AimAngle);
}

// ---- where

void QueltGrowPrompt::Place() {
  nextPlace_ = Clock::RealTime() + 0.5;
  Bounds area = Area();
  Vector3 center = area.center(), half = area.size() * 0.5f, back = -node().forward();
  const Node *eye = QueltViewer::Eye(), *player = Player();
  Vector3 viewer = eye ? eye->position() : center + back * 3, toViewer = HeadingOf(viewer - center, back);
  float across = FlatDistance(center, viewer), away = eye ? Distance(viewer, center) : 3;
  Vector3 side{-toViewer.z, 0, toViewer.x};

  // Over the edge of what is large, beside what is small.
  float label = QueltWorldPrompt::WidthAt(away), width = half.z * std::abs(side.z) + half.x * std::abs(side.x);
  // `width` is half of what the box spans across the view. At 1 m, seen from 2 m, the label stands
  // 0.55 m from the middle, inside the edge; at 3 m it stands 0.8 m out, still close to where one
  // looks.
  float offset = width > 0.8f ? std::min(width - 0.45f, 0.4f + 0.2f * across) : width + label / 2 + 0.08f;

  // Within what a standing person sees without looking up or down.
  float feet = player ? player->position().y : area.min.y, eyes = eye ? eye->position().y : feet + 1.6f;
  float least = feet + 0.5f, height = offer_.above ? area.max.y - 0.14f : area.min.y + 0.14f;
  // With feet at 0 and eyes at 1.6 m, the label stays between 0.5 and 1.9 m: a board whose foot
  // hangs at 2.5 m gets it at 1.9.
  height = std::max(least, std::min(height, std::max(least, eyes + 0.3f)));

  Vector3 base = center + toViewer * std::clamp(0.35f + 0.12f * across, 0.35f, 1.5f);
  base.y = height;
  side_ = LabelSide(base + side * offset, base - side * offset, label, side_);
  if (!anchor_) {  // a thing that is shaped anew, as when a session begins again, loses what hung on it
    anchor_ = node().AddChild("GrowPromptAnchor");
    if (use_) use_->anchor = anchor_;
  }
  anchor_->SetPosition(base + side * (offset * side_));
}

float QueltGrowPrompt::LabelSide(Vector3 right, Vector3 left, float width, float before) {
  const Camera* camera = QueltViewer::Camera();
  if (!camera) return before;
  float more = Crowding(*camera, right, width) - Crowding(*camera, left, width);
  // Less than 0.02 apart counts as equal. Otherwise the label could jump from side to side with
  // small steps of the viewer.
  return std::abs(more) < 0.02f ? before : more < 0 ? 1.0f : -1.0f;
}

// How much of the label lies outside the picture, or covers the user's own figure, in widths of the label.
float QueltGrowPrompt::Crowding(const Camera& camera, Vector3 label, float width) {
  Rect picture = camera.Area();
  auto place = [&](Vector3 point) {
    Vector3 seen = camera.ToScreen(point);
    return Vector2{(seen.x - picture.x) / picture.width, seen.z};  // across the picture, and how deep in it
  };
  Vector2 at = place(label);
  // Behind the camera or almost in it, a place on the screen means nothing. If both sides are
  // there, they cancel out and the label stays.
  if (at.y <= 0.05f) return 10;
  float metres =
      std::max(2 * at.y * std::tan(camera.fieldOfView * ToRadians / 2) * picture.width / picture.height, 0.01f);
  // From here on, all is in parts of the picture's width. At 60 degrees, 3 m away and 16:9, the
  // picture is about 6.2 m wide, so half of a 0.6 m label is about 0.05.
  float half = width / metres / 2;
  float crowding = std::max(0.02f - (at.x - half), 0.0f) + std::max(at.x + half - 0.98f, 0.0f);
  const Node* player = Player();
  if (!player || DeviceManager::IsHeadset()) return crowding;
  Vector2 figure = place(player->position() + Up);
  // Covering the figure weighs half as much as leaving the picture.
  if (figure.y > 0) crowding += std::max(half + 0.08f - std::abs(at.x - figure.x), 0.0f) / 2;
  return crowding;
}
