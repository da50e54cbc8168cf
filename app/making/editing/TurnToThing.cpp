#include "app/making/editing/TurnToThing.h"

#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/ScreenPieces.h"
#include "app/interface/notices/WordsInRoom.h"
#include "app/making/editing/EditWorldInput.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/FoldsForThing.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "base/AlongGround.h"
#include "engine/input/Mouse.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

using Quelt::Editing::EditPointerOverUi;
using Quelt::UI::ScreenPieces, Quelt::UI::ScreenRank, Quelt::UI::WordsInRoom;

namespace {
constexpr float PanelOpens = 0.6f;  // seconds; what is framed is in view by then
}

void TurnToThing::Soon(RuntimeMadeObject& thing) {
  if (!instance_) instance_ = Scenes::Kept().Add("TurnToThing").Add<TurnToThing>();
  instance_->thing_ = instance_->chosen_ = thing;
  instance_->at_ = Clock::RealTime() + PanelOpens;
  instance_->Wake();
}

void TurnToThing::WhereItLanded(RuntimeMadeObject& thing) {
  if (QueltEditPresenter::IsSelected(thing.node())) return;  // it is being looked at already
  Soon(thing);
  instance_->chosen_ = nullptr;
}

namespace {

// Of large things the middle is enough.
Vector3 TopOf(const Bounds& box) {
  constexpr float Enough = 0.5f;  // metres
  return box.center() + Up * std::min(box.size().y / 2, Enough);
}

// With the handles beside it, so far as there is room for all that between the panels. Of a larger thing, the part
// around its middle is enough.
bool Sees(const Camera& view, const Bounds& box, const TurnToThing::Gap& gap) {
  constexpr float Enough = 1;  // metres to either side
  const Vector3 middle = view.ToScreen(box.center());
  if (!EditPointerOverUi::ShowsWorld(middle) || !EditPointerOverUi::ShowsWorld(view.ToScreen(TopOf(box)))) return false;
  const float half = std::max(box.size().x, box.size().z) / 2;
  const auto reach = [&](float metres) {
    return (view.ToScreen(box.center() + view.node().rotation() * Right * metres) - middle).x;
  };
  float left = middle.x - reach(half), right = middle.x + reach(half);
  for (const Rect& handle : WordsInRoom::Handles()) {
    left = std::min(left, handle.x);
    right = std::max(right, handle.right());
  }
  if (right - left > gap.width * Screen::Size().x) {
    const float enough = reach(std::min(half, Enough));
    left = middle.x - enough;
    right = middle.x + enough;
  }
  return std::ranges::all_of(std::array{left, right},
                             [&](float x) { return EditPointerOverUi::ShowsWorld({x, middle.y, 1}); });
}

// How many degrees lower the view has to look, once it is turned by `turned` degrees, until no bar hides the foot of
// the thing and its handles. They are seen above this place across the screen, in pixels.
float LowerFor(const Camera& view, const Bounds& box, float across, float turned) {
  constexpr float Enough = 1, Air = 0.02f, Step = 0.01f, Most = 15;  // metres; shares of the screen's height; degrees
  const float high = Screen::Size().y, steep = std::tan(view.fieldOfView * ToRadians / 2);
  const Vector3 size = box.size(), towards = HeadingOf(view.node().position() - box.center());
  const Vector3 foot =
      box.center() - Up * std::min(size.y / 2, Enough) + towards * std::min(std::max(size.x, size.z) / 2, Enough);
  const Vector3 seen = view.ToScreen(foot);
  if (seen.z <= view.near) return 0;
  float low = seen.y;
  for (const Rect& handle : WordsInRoom::Handles()) low = std::min(low, handle.y);
  const auto degrees = [&](float y) { return std::atan((2 * y / high - 1) * steep) * ToDegrees; };
  float bar = high / 2;
  while (bar > 0 && EditPointerOverUi::ShowsWorld({across, bar, 1})) bar -= Step * high;
  return std::clamp(degrees(std::max(bar, 0.0f) + Air * high) - degrees(low) - turned, 0.0f, Most);
}

// Where the thing will be seen, as a share of the screen's height: panels rarely reach from top to bottom.
float HeightOf(const Camera& view, const Bounds& box) {
  constexpr float Highest = 0.8f;  // below the bars
  const Vector3 top = view.ToScreen(TopOf(box));
  return top.z > 0 ? std::clamp(top.y / Screen::Size().y, 0.5f, Highest) : 0.5f;
}

}  // namespace

std::optional<TurnToThing::Gap> TurnToThing::WidestGap(float height) {
  constexpr int Steps = 40, Least = 5;
  const Vector2 screen = Screen::Size();
  int width = 0, widest = 0, end = 0;
  for (int i = 0; i < Steps; ++i) {
    const float x = (static_cast<float>(i) + 0.5f) / Steps;
    width = EditPointerOverUi::ShowsWorld({screen.x * x, screen.y * height, 1}) ? width + 1 : 0;
    if (width > widest) widest = width, end = i + 1;
  }
  if (widest < Least) return {};
  const float wide = static_cast<float>(widest);
  return Gap{(static_cast<float>(end) - wide / 2) / Steps * 2 - 1, wide / Steps};
}

// Whoever takes hold of something has the view as they want it.
bool TurnToThing::IsInHand() {
  const Mouse* mouse = Mouse::Current();
  const QueltEditPresenter& editing = *QueltEditPresenter::Instance;
  return editing.Input().IsPressed() || editing.CameraDriver().IsFlying() ||
         (mouse && (mouse->Held() || mouse->Held(Mouse::RightButton)));
}

void TurnToThing::WatchPanels() {
  constexpr double Every = 0.25;  // seconds
  const double now = Clock::RealTime();
  if (turning_ || now < nextLook_ || Quelt::Creator::FoldsForThing::IsPointedAt()) return;
  nextLook_ = now + Every;
  if (!chosen_ || !QueltEditPresenter::IsSelected(chosen_->node())) return Rest();
  std::vector<Rect> panels;
  ScreenPieces::Each(ScreenRank::Panel, [&](const Rect& area) { panels.push_back(area); });
  if (std::exchange(panels_, panels) == panels) return;
  thing_ = chosen_;
  at_ = now + Every;  // some grow for a moment
}

void TurnToThing::OnFrame() {
  constexpr float Seconds = 0.35f, Steepest = 89;
  constexpr double Arrives = 5;  // seconds, for what is to be seen of it
  if (turning_ && IsInHand()) turning_->Stop();
  if (!thing_) return WatchPanels();
  const double time = Clock::RealTime();
  const QueltEditPresenter* editing = QueltEditPresenter::Instance.Get();
  if (editing && editing->Input().IsPressed()) at_ = time + PanelOpens;  // it is being dragged: its panel comes then
  if (time < at_) return;
  const auto box = EditBounds::TryMeasureWorld(thing_->node());
  if (!box && time < at_ + Arrives) return;
  const Ref<RuntimeMadeObject> thing = std::exchange(thing_, nullptr);
  const Camera* view = QueltViewer::Camera();
  if (!view || view->flat || !QueltEditPresenter::IsEditing() || QueltEditPresenter::IsCovered() ||
      (chosen_ && !QueltEditPresenter::IsSelected(thing->node())) || IsInHand())
    return;
  const auto& driver = QueltEditPresenter::Instance->CameraDriver();
  if (driver.Mode() != Quelt::Editing::EditCameraMode::Fly || driver.IsHeld()) return;
  if (!box || box->Contains(view->node().position())) return;
  const auto gap = WidestGap(HeightOf(*view, *box));
  if (!gap) return;
  Node& rig = view->node();
  const Vector3 way = box->center() - rig.position();
  const Vector2 screen = Screen::Size();
  const float aside =
      std::atan(gap->middle * std::tan(view->fieldOfView * ToRadians / 2) * screen.x / screen.y) / ToRadians;
  const Vector3 now = rig.rotation().ToEuler();
  const bool isSeen = Sees(*view, *box, *gap);
  const float down = -std::atan2(way.y, std::hypot(way.x, way.z)) / ToRadians, level = WrapDegrees(now.x),
              pitch = isSeen || std::abs(down - level) < view->fieldOfView / 3 ? level
                                                                               : std::clamp(down, -Steepest, Steepest),
              heading = isSeen ? now.y : std::atan2(way.x, way.z) / ToRadians - aside,
              across = isSeen ? view->ToScreen(box->center()).x : (1 + gap->middle) / 2 * screen.x,
              lower = LowerFor(*view, *box, across, pitch - level);
  if (isSeen && lower == 0) return;
  turning_ = Tween::TurnTo(rig, Quaternion::Euler({std::min(pitch + lower, Steepest), heading, 0}), Seconds)
                 .SetEase(Ease::OutCubic)
                 .InRealTime();
}
