/*
 * Decides when a film can be opened large and offers the two ways to do it here, a prompt and a
 * click. Watch renews the prompt twice a second from the current properties and screen, while a
 * click is judged at the moment it comes. Both end in Grow, which opens the window only if there
 * is a film player below the node.
 */
#include "app/space/media/QueltVideoGrow.h"

#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/people/pointing/QueltGrowPrompt.h"
#include "app/people/pointing/QueltReach.h"
#include "app/people/pointing/QueltSightGpu.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/FilmScreen.h"
#include "app/space/media/FilmWindow.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/physics/PartColliders.h"
#include "engine/scene/Clock.h"

float QueltVideoGrow::Reach() const {
  const auto* traits = node().Get<QueltElementTraits>();
  // Without traits the default reach applies; with them, a film that may not grow or isn't flat
  // gets -1, which turns off both prompt and clicks.
  if (!traits) return QueltElementProps().reach;
  return traits->Props.grow && traits->Props.IsFlat() ? traits->Props.reach : -1;
}

std::string QueltVideoGrow::Title() const {
  const auto* element = node().Get<RuntimeMadeObject>();
  return element ? ElementName::Shown(*element) : Quelt::UI::QueltDefaultNames::Show(node().name);
}

void QueltVideoGrow::Grow() {
  if (Film()) FilmWindow::Open(*this);
}

void QueltVideoGrow::OnFrame() {
  if (Clock::RealTime() >= nextWatch_) Watch();
}

void QueltVideoGrow::Watch() {
  nextWatch_ = Clock::RealTime() + WatchSeconds;
  auto* screen = node().Below<FilmScreen>();
  auto* picture = screen ? screen->node().Get<MeshRenderer>() : nullptr;
  // A screen that already has a collider keeps it, so this repeated check doesn't pile them up.
  if (picture && !screen->node().Get<Collider>()) PartColliders::Add(*picture, PartColliders::Form::Box, false);
  QueltGrowPrompt::Keep(node(), {.on = Reach() >= 0 && picture,
                                 .reach = std::max(Reach(), 0.0f),
                                 .area = {this, &QueltVideoGrow::Area},
                                 .canGrow = {this, [](bool& can) { can = CanPressNow(); }},
                                 .grow = {this, &QueltVideoGrow::Grow},
                                 .above = true});
}

void QueltVideoGrow::Area(Bounds& area) {
  // Without a screen the area stays as the caller gave it.
  if (auto* screen = node().Below<FilmScreen>()) area = screen->node().Get<MeshRenderer>()->WorldBounds();
}

bool QueltVideoGrow::CanPressNow() { return !EditMode::IsOn() && !FilmWindow::IsOpen(); }

bool QueltVideoGrow::Within() const {
  const auto* screen = node().Below<FilmScreen>();
  const auto* picture = screen ? screen->node().Get<MeshRenderer>() : nullptr;
  const Vector3 place = node().position();
  // The distance is measured to the bounds of the picture, not to the middle of the node. Without
  // a picture, a box of no size at the node's position stands in. With a reach of 3, a distance of
  // 3 is still near enough.
  return Reach() == 0 || QueltReach::To(picture ? picture->WorldBounds() : Bounds{place, place}) <= Reach();
}

bool QueltVideoGrow::MayOpen() const {
  return CanPressNow() && Film() && Reach() >= 0 && !(*QueltGrowPrompt::closed)(node());
}

void QueltVideoGrow::OnPointer(Message message) {
  if (message != Press || !ClickWouldOpen()) return;
  // Where the press landed is asked last, only for a film that could open.
  if (QueltSightGpu::PressLandsOn(this)) Grow();
}
