/*
 * Gives a thing places to sit on, each with a prompt in the scene. Using a prompt goes through
 * Toggle to QueltSitting; the late frame then notices who sits where and changes the prompt's
 * words and position. Prompts and markers are matched to places by index, so OnBlock has to bring
 * them in line whenever the block changes. A preview can override the pose of one place without
 * touching the block.
 */
#include "app/activity/seats/QueltSeat.h"

#include "app/activity/seats/QueltSitting.h"
#include "app/activity/seats/SeatHandles.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltParts.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "app/space/nodes/QueltUsable.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"

namespace Quelt::Creator {

namespace {
constexpr float SmallSeat = 3, PromptHeight = 0.85f, StandAside = 0.7f;  // metres
constexpr double MeasureEvery = 3;                                       // seconds
constexpr Color Accent{0.13f, 0.83f, 0.93f, 1};
}  // namespace

// ---- its places

Vector3 QueltSeat::PlacePoint(int place) const {
  // The index isn't checked here, so callers must pass a place that exists.
  const Vector3 local = preview_->place == place ? preview_->local : block().places[static_cast<size_t>(place)].Local();
  return node().world().Point(local);
}

// Takes only the yaw of the thing, so people sit upright even where it is tilted. A thing turned
// by 90 with a place at 30 faces 120.
Quaternion QueltSeat::PlaceTurn(int place) const {
  const float yaw = preview_->place == place ? preview_->yaw : block().places[static_cast<size_t>(place)].yaw;
  return Quaternion::Around(Up, node().rotation().ToEuler().y + yaw);
}

// Point and yaw come in world terms and are kept relative to the thing, so the preview moves along
// with it. A world yaw of 45 on a thing turned by 90 is a turn of -45 before it is made positive.
void QueltSeat::Preview(int place, Vector3 point, float yaw) {
  if (place < 0 || place >= PlaceCount()) return;
  const float turned = yaw - node().rotation().ToEuler().y;
  *preview_ = {place, node().world().Inverse().Point(point), PositiveDegrees(turned)};
  PlacePrompts();
}

void QueltSeat::EndPreview() {
  *preview_ = {};
  PlacePrompts();
}

// ---- who sits where

bool QueltSeat::Available(int place) const {
  if (place < 0 || place >= PlaceCount() || EditMode::IsOn()) return false;
  // Whoever sits here skips the checks of who may sit, so a later change to those can't keep them
  // from getting up. Only being held still does.
  if (Mine(place)) return !HeldStill();
  return QueltUsable::Allowed(Id()) && Interactables::Who::Allows(block().who) && Free(place);
}

void QueltSeat::Toggle(int place) {
  // Asked again at the moment of use, as someone may have taken the place since the prompt was
  // offered.
  if (!Available(place)) return;
  if (Mine(place))
    QueltSitting::StandUp();
  else
    QueltSitting::SitDown(*this, place);
}

// ---- prompts

void QueltSeat::OnBlock() {
  // The block may have fewer places now, so the highlight is brought back into range; with no
  // places it becomes -1. Markers are thrown away here and made anew by a later DrawMarkers.
  highlight = std::min(highlight, PlaceCount() - 1);
  *preview_ = {};
  BuildPrompts();
  for (const Ref<Node>& marker : *markers_) {
    if (marker) Destroy(*marker);
  }
  markers_->clear();
  QueltSitting::SeatChanged(*this);
}

// Adds and removes at the end only: going from five places to three drops the last two. The
// functions in each prompt hold their place's index, and this keeps those indexes right.
void QueltSeat::BuildPrompts() {
  while (static_cast<int>(prompts_->size()) > PlaceCount()) {
    if (prompts_->back().use) Destroy(prompts_->back().use->node());
    prompts_->pop_back();
  }
  while (static_cast<int>(prompts_->size()) < PlaceCount()) {
    const int place = static_cast<int>(prompts_->size());
    // The host is a node of its own in the scene, not a child of the thing. It therefore has to be
    // moved by PlacePrompts, switched along with the seat and destroyed in OnDestroy.
    Node& host = Scenes::Active().Add("SeatPlace_" + std::to_string(place));
    prompts_->push_back({Ref<QueltInteractable>(host.Add<QueltInteractable>([&](QueltInteractable& use) {
      use.distance = Reach;
      use.promptKey = "interact.sit";
      use.icon = "chair";
      use.about = QueltInteractable::About::Seat;
      use.height = PromptHeight;
      use.target = use.sightIgnore = node();
      // Who passes doesn't mean the seat by E. What one clicks on is meant, whatever lies before it.
      const auto passes = [this, place] { return !Mine(place) && QueltSitting::IsPassing(PlacePoint(place)); };
      use.useWithOf = {this, [this, passes](std::string& word) {
                         word = element().UseWith();
                         if (word == QueltInteractable::UseBoth && passes()) word = QueltInteractable::UseClick;
                       }};
      use.available = {
          this, [this, &use, place, passes](bool& may) { may = Available(place) && (use.ByClick() || !passes()); }};
      use.targetArea = {&host,
                        [&host](Bounds& area) { area = {host.position() - One * 0.3f, host.position() + One * 0.3f}; }};
      use.Interacted.Listen(Action<>(this, [this, place] { Toggle(place); }));
    }))});
  }
  *nextMeasure_ = 0;
  PlacePrompts();
}

// To get up, one finds the prompt beside oneself.
void QueltSeat::PlacePrompts() {
  *placed_ = node().world();
  for (size_t i = 0; i < prompts_->size(); ++i) {
    const int place = static_cast<int>(i);
    if (place >= PlaceCount() || !(*prompts_)[i].use) continue;
    const Quaternion turn = PlaceTurn(place);
    Vector3 point = PlacePoint(place);
    // The step aside is turned with the place, so it is to the sitter's own right.
    if (Mine(place)) point += turn * Right * StandAside - Up * 0.15f;
    (*prompts_)[i].use->node().SetLocalPose(point, turn, One);
  }
}

void QueltSeat::OnShown() {
  Offer();
  for (const Prompt& prompt : *prompts_) {
    if (prompt.use) prompt.use->node().SetActive(true);
  }
}

void QueltSeat::OnHidden() {
  Withdraw();
  for (const Prompt& prompt : *prompts_) {
    if (prompt.use) prompt.use->node().SetActive(false);
  }
}

void QueltSeat::OnDestroy() {
  for (const Prompt& prompt : *prompts_) {
    if (prompt.use) Destroy(prompt.use->node());
  }
  for (const Ref<Node>& marker : *markers_) {
    if (marker) Destroy(*marker);
  }
}

void QueltSeat::OnLateFrame() {
  // Prompts don't follow the thing by themselves; comparing with the last pose spares the work
  // while it stands still.
  if (node().world() != *placed_) PlacePrompts();
  const double now = Clock::RealTime();
  const bool editing = EditMode::IsOn();
  // Bounds are measured every few seconds rather than each frame. Only a thing that is drawn and
  // whose longest side is under 3 metres gets highlighted: one of 2.9 does, one of 3 doesn't.
  if (now >= *nextMeasure_) {
    *nextMeasure_ = now + MeasureEvery;
    Bounds drawn;
    const bool seen = UI::QueltParts::DrawnBounds(&node(), drawn);
    const Vector3 size = drawn.size();
    for (const Prompt& prompt : *prompts_) {
      if (prompt.use) prompt.use->highlight = seen && std::max({size.x, size.y, size.z}) < SmallSeat;
    }
  }
  for (size_t i = 0; i < prompts_->size(); ++i) {
    Prompt& prompt = (*prompts_)[i];
    if (!prompt.use) continue;
    // Acts only when edit mode flips, so it doesn't undo OnShown and OnHidden on other frames.
    // `editing_` is updated after the loop, so each prompt sees the flip.
    if (editing != editing_) prompt.use->node().SetActive(!editing);
    const bool stands = Mine(static_cast<int>(i));
    // Stores the new state and compares the old one in a single step, so words and position change
    // only on the frame when someone sits down or gets up.
    if (std::exchange(prompt.stands, stands) == stands) continue;
    prompt.use->SetPrompt(stands ? "interact.stand" : "interact.sit", "chair");
    prompt.use->about = stands ? QueltInteractable::About::Oneself : QueltInteractable::About::Seat;
    PlacePrompts();
  }
  editing_ = editing;
  // Goes on after edit mode ends for as long as markers are left, so that DrawMarkers can clear
  // them.
  if (editing || !markers_->empty()) DrawMarkers(CreatorMarkers::Shown());
}

void QueltSeat::DrawMarkers(bool editing) {
  // A wrong number of markers discards them all; the loop below then starts from zero. With the
  // right number it adds none.
  if (!editing || markers_->size() != block().places.size()) {
    for (const Ref<Node>& marker : *markers_) {
      if (marker) Destroy(*marker);
    }
    markers_->clear();
  }
  const Color colour = CreatorMarkers::Theme(UI::ColorRole::Accent, Accent);
  for (int i = static_cast<int>(markers_->size()); editing && i < PlaceCount(); ++i) {
    Node& marker = Scenes::Active().Add("SeatMarker_" + std::to_string(i));
    marker.Add<EditExcludeFromBounds>();
    CreatorMarkers::Part(marker, Mesh::Cylinder(), {}, {}, {0.36f, 0.004f, 0.36f}, colour.WithAlpha(0.55f));
    CreatorMarkers::Part(marker, Mesh::Box(), {0, 0.01f, 0.22f}, {}, {0.05f, 0.01f, 0.2f}, colour);
    CreatorMarkers::Label(marker, std::to_string(i + 1), Up * 0.22f, 1.4f);
    markers_->emplace_back(marker);
  }
  for (size_t i = 0; i < markers_->size(); ++i) {
    const int place = static_cast<int>(i);
    Node* marker = (*markers_)[i].Get();
    if (!marker) continue;
    // Hidden under the one who sits there, and where the handles already show the highlighted
    // place.
    const bool hidden = Mine(place) || (place == highlight && SeatHandles::ShowsOn(*this));
    marker->SetActive(!hidden);
    if (!hidden) marker->SetLocalPose(PlacePoint(place), PlaceTurn(place), One);
  }
}

}  // namespace Quelt::Creator
