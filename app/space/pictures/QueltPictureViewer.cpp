/*
 * Shows one picture in a window of its own and lets people zoom and move it. Show builds the
 * window at first use and keeps it, then sets title and picture, opens it and fits the picture.
 * Buttons, wheel and pinch lead to ZoomAt, and a drag with one finger to Pan; both shift the art
 * and end in Clamp. The zoom is relative to the fitted size, so 1 means the whole picture is in
 * view.
 */
#include "app/space/pictures/QueltPictureViewer.h"

#include "app/interface/focus/ScreenTurns.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/interface/panels/FitsContent.h"
#include "app/interface/panels/PlayPaper.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/interface/widgets/QueltLayoutFits.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "base/PerRun.h"
#include "engine/interface/graphics/Masks.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr int Order = 29030;
constexpr float Around = 8, LeastPinch = 10;

PerRun<Own<CreatorModal>> window;
PerRun<Ref<QueltPictureViewer>> stage;

// The stage owns the listener, so it has to exist before the footer's buttons are made.
void AddZoom(Node& footer, const char* name, const char* icon, const char* tipKey, void (*press)(QueltPictureViewer&)) {
  CreatorUI::IconButton(footer, name, icon, tipKey, {stage->Get(), [press] { press(**stage); }}, ControlSize::Medium,
                        ButtonVariant::Secondary);
}

void Build() {
  const bool phone = DeviceManager::IsMobile();
  *window = CreatorUI::MakeModal("QueltPictureViewer", "", phone ? 1180 : 1080, 600, true, Order);
  CreatorModal& modal = **window;
  PlayPaper::Under(modal);
  modal.Closing.Listen(Action<>(&QueltPictureViewer::Close));
  // These listeners outlast a single showing, as the window is kept. Close does nothing unless it
  // is open.
  ScreenTurns::Begins->Listen(Action<>(&QueltPictureViewer::Close));
  QueltCreatorNet::InRoomChanged->Listen(Action<bool>([](bool in) {
    if (!in) QueltPictureViewer::Close();
  }));
  modal.FillWindow();
  FitsContent::Not(modal);
  Node& card = modal.card->node();
  // Both fitters go, so that they do not size the card against the margin set below.
  if (auto* fit = card.Get<UI::QueltFitOnScreen>()) DestroyNow(*fit);
  if (auto* fit = card.Get<ContentFitter>()) DestroyNow(*fit);
  modal.card->Fill(phone ? QueltPictureViewer::PhoneMargin : QueltPictureViewer::Margin);

  Image& ground = Factory::Panel(*modal.body, "Stage", ColorRole::SurfaceSunken, 12);
  Factory::Size(ground, -1, 200, 1, 1);
  // The middle is the origin from which ZoomAt and Clamp count their positions.
  ground.box().SetPivot({0.5f, 0.5f});
  ground.node().Add<ClipBox>();
  Image& art = Factory::Rect(ground, "Art").node().Add<Image>([](Image& made) { made.pointerTarget = false; });
  art.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f});
  *stage = ground.node().Add<QueltPictureViewer>([&](QueltPictureViewer& made) { made.art = art; });

  Node& footer = *modal.footer;
  CreatorUI::Label(footer, "picture.viewer.hint", TextRole::BodySmall, ColorRole::TextSecondary);
  CreatorUI::Spring(footer);
  AddZoom(footer, "ZoomOut", "remove", "picture.viewer.zoomOut",
          [](QueltPictureViewer& on) { on.ZoomAt(1 / QueltPictureViewer::Step); });
  AddZoom(footer, "ZoomIn", "add", "picture.viewer.zoomIn",
          [](QueltPictureViewer& on) { on.ZoomAt(QueltPictureViewer::Step); });
  AddZoom(footer, "Fit", "fit_screen", "picture.viewer.fit", [](QueltPictureViewer& on) { on.Fit(); });
}

}  // namespace

void QueltPictureViewer::Show(const Own<Sprite>& picture, std::string_view title) {
  if (!picture) return;
  if (!*window) Build();
  const std::string words = title.empty() ? UI::QueltLoc::Get("picture.viewer.title") : std::string(title);
  (*window)->title->SetText(words);
  (*stage)->art->SetSprite(picture);
  (*stage)->fingers_.clear();  // those that were down when it was closed
  (*window)->Show(true);
  // Fit reads the stage's size, which is only right once the layout of the opened window has run.
  Layout::Update();
  (*stage)->Fit();
}

void QueltPictureViewer::Close() {
  if (IsOpen()) (*window)->Show(false);
}

bool QueltPictureViewer::IsOpen() { return *window && (*window)->IsShown(); }
QueltPictureViewer* QueltPictureViewer::Stage() { return stage->Get(); }

// Small pictures grow too.
void QueltPictureViewer::Fit() {
  // On a stage of 1000 by 600 the room is 984 by 584. A picture of 200 by 100 gets the smaller
  // factor, 4.92, and becomes 984 by 492.
  const Vector2 room = node().Need<Box>().size() - Vector2{2 * Around, 2 * Around};
  const Vector2 size = art && art->sprite() ? art->sprite()->size() : Vector2();
  if (room.x < 10 || room.y < 10 || size.x < 1 || size.y < 1) return;
  zoom_ = 1;
  art->box().SetSize(size * std::min(room.x / size.x, room.y / size.y)).SetAnchoredPosition({});
  art->node().SetLocalScale(One);
}

void QueltPictureViewer::ZoomAt(float factor, Vector2 place) {
  const float before = std::exchange(zoom_, std::clamp(zoom_ * factor, 1.0f, MaxZoom));
  // At either limit the zoom stays the same, and so must the position, or the picture would drift
  // with every further step.
  if (zoom_ == before || !art) return;
  const Vector2 at = art->box().anchoredPosition();
  // Keeps the point under place where it is. From zoom 1 to 1.25 with place.x = 100 and the art in
  // the middle, the art moves to 100 - 100 * 1.25 = -25, and the point now 125 from its centre is
  // again at 100.
  art->box().SetAnchoredPosition(place - (place - at) * (zoom_ / before));
  art->node().SetLocalScale(One * zoom_);
  Clamp();
}

void QueltPictureViewer::Pan(Vector2 units) {
  if (!art || zoom_ <= 1) return;
  art->box().SetAnchoredPosition(art->box().anchoredPosition() + units);
  Clamp();
}

// Its edges stay outside of the stage, or it stays in the middle.
void QueltPictureViewer::Clamp() {
  // Half of what sticks out is the furthest shift: art 984 wide at zoom 2 is 1968, so on a stage
  // of 1000 it may move 484 each way. An axis that fits gets 0 and is centred.
  const Vector2 over = (art->box().size() * zoom_ - node().Need<Box>().size()) * 0.5f;
  const Vector2 most{std::max(over.x, 0.0f), std::max(over.y, 0.0f)}, at = art->box().anchoredPosition();
  art->box().SetAnchoredPosition({std::clamp(at.x, -most.x, most.x), std::clamp(at.y, -most.y, most.y)});
}

void QueltPictureViewer::OnResized() {
  if (!art) return;
  // An enlarged picture keeps its zoom and fitted size when the stage changes. Only its position
  // is corrected.
  if (zoom_ <= 1)
    Fit();
  else
    Clamp();
}

// Also a finger that rests counts, while the other one pinches.
void QueltPictureViewer::OnPointerDown(PointerEvent& event) {
  if (const auto at = event.PointOn(node().Need<Box>())) fingers_.push_back({event.id, *at});
}

void QueltPictureViewer::OnPointerUp(PointerEvent& event) {
  std::erase_if(fingers_, [&](const Finger& finger) { return finger.id == event.id; });
}

void QueltPictureViewer::OnDrag(PointerEvent& event) {
  const auto finger = std::ranges::find(fingers_, event.id, &Finger::id);
  const auto now = event.PointOn(node().Need<Box>());
  if (finger == fingers_.end() || !now) return;
  // Stores the new place at once, so the next drag event measures from here and no movement is
  // counted twice.
  const Vector2 before = std::exchange(finger->at, *now);
  if (fingers_.size() == 1) return Pan(*now - before);
  // With three or more fingers there is no clear pair, but their places were still updated above.
  if (fingers_.size() > 2) return;
  const Vector2 other = fingers_[finger == fingers_.begin() ? 1 : 0].at;
  const float was = (before - other).Length();
  // The ratio of the distances is the factor: from 100 to 120 units zooms by 1.2 around the
  // midpoint. Fingers closer than LeastPinch are skipped, as going from 2 to 4 units would double
  // the picture.
  if (was >= LeastPinch) ZoomAt((*now - other).Length() / was, (*now + other) * 0.5f);
}

void QueltPictureViewer::OnPointerScroll(PointerEvent& event) {
  const auto at = event.PointOn(node().Need<Box>());
  // If the pointer gives no point on the stage, the zoom goes around the middle.
  if (std::abs(event.scroll.y) > 0.01f) ZoomAt(event.scroll.y > 0 ? Step : 1 / Step, at.value_or(Vector2()));
}

}  // namespace Quelt::Creator
