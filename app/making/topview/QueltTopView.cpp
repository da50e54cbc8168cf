/*
 * Turns the viewer's camera into a map seen from straight above, and gives it back afterwards.
 * Enter stores the camera's state, holds the camera driver and sets up grid, bar and pointer
 * claim; Exit takes all that back. Keys, wheel and fingers change the wanted map, to which the
 * shown one glides each frame before Apply writes it to the camera. Zoom, cut and grid are kept
 * for the run, so the next opening finds them as they were.
 */
#include "app/making/topview/QueltTopView.h"

#include "app/files/downloads/QueltObjectKinds.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltTheme.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/making/editing/EditKeys.h"
#include "app/making/editing/EditPicker.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/topview/TopViewBar.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/moving/QueltTouchFingers.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/elements/QueltElementProps.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/EditBounds.h"
#include "base/AlongGround.h"
#include "base/Numbers.h"
#include "engine/input/Fingers.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/physics/Physics.h"
#include "engine/render/Renderer.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Editing;
using Quelt::Creator::CreatorEdit, Quelt::UI::QueltObjectKinds, Quelt::UI::QueltThemes;

namespace {

// As it was when it was left. Where it looks is chosen anew each time.
struct Kept {
  float half = 10, cut = QueltTopView::DefaultCut;
  bool grid = true;
};
PerRun<Kept> kept;

constexpr std::string_view FlatKinds[] = {"mytext", "myimage", "myvideo", "PDF"};
// One notch makes 8.5 metres out of a half of 10, one the other way about 11.8.
constexpr float PerNotch = 0.85f;  // of what is seen, each notch of the wheel leaves this share

Vector2 Ground(Vector3 at) { return {at.x, at.z}; }
float Wide(float half) { return std::clamp(half, QueltTopView::NearestHalf, QueltTopView::FurthestHalf); }

// With Control or Meta held, a letter belongs to a shortcut and must not move, turn or toggle the
// map.
bool KeysAreFree() { return EditKeys::AreFree() && !Keyboard::Control() && !Keyboard::Meta(); }

}  // namespace

// ---- opening and closing

void QueltTopView::Set(bool on) {
  if (!Instance) return;
  on ? Instance->Enter() : Instance->Exit(true);
}

void QueltTopView::Enter() {
  QueltEditPresenter* presenter = QueltEditPresenter::Instance.Get();
  Camera* view = QueltViewer::Camera();
  if (active_ || !presenter || !presenter->Session().IsEditing() || !view) return;
  presenter_ = presenter;
  view_ = view;
  EditCameraDriver& driver = presenter->CameraDriver();
  // Read before Fly is set, as Exit needs the earlier mode to let the person walk again.
  const EditCameraMode mode = driver.Mode();
  driver.SetMode(EditCameraMode::Fly);
  driver.SetHeld(true);
  // Must be complete before the camera is changed below. The values follow the order of the fields
  // in Before; position and rotation are filled in right after.
  before_ = {view->clear, view->background,   view->layers, view->size,   view->near, view->far,
             view->flat,  view->drawsShadows, {},           Quaternion(), mode};
  before_.position = view->node().position();
  before_.rotation = view->node().rotation();
  // Comes before the camera changes: it casts a ray through the middle of the picture as the
  // person still sees it.
  Choose();

  const auto* theme = Quelt::UI::QueltThemes::Current();
  view->flat = true;
  view->near = 0.02f;
  view->clear = Camera::Clear::Color;
  view->background = theme ? theme->palette.background : Color{0.06f, 0.07f, 0.09f, 1};
  view->drawsShadows = false;
  view->layers &= ~Layers::Mask({"NotInMap"});
  active_ = true;
  LayGrid();
  Apply();
  bar_ = TopViewBar::Build(*this);
  EditPointerClaims::Add(&claim_);
  driver.FocusWhileHeld.Listen(this, &QueltTopView::Focus);
  driver.ModeChanged.Listen(this, &QueltTopView::HearMode);
  presenter->Session().EditingChanged.Listen(this, [this](bool editing) {
    if (!editing) Exit(true);
  });
  Quelt::UI::QueltToasts::ShowKey("topview.on");
  (*Changed)(true);
}

// Looks at what is selected, or else at what the person looked at.
void QueltTopView::Choose() {
  constexpr float Sight = 80, Ahead = 6;
  const Node& eye = view_->node();
  Vector3 middle = eye.position();
  if (const IEditTarget* leading = presenter_->Session().Selection(); leading && leading->IsAlive()) {
    middle = leading->node().position();
  } else if (Physics::Hit hit;
             Physics::Cast(view_->Through(Middle()), hit, Sight, {.triggers = Physics::Filter::Pass})) {
    middle = hit.point;
  } else {
    // Nothing was hit within 80 metres, so it takes a point 6 metres ahead.
    middle += HeadingOf(eye.forward(), {}) * Ahead;
  }
  const PlayerMovement* person = PlayerMovement::Instance();
  // Asked for where the person is, and at the middle only if there is nobody. The cut is counted
  // from this height.
  floor_ = CreatorEdit::Floor(person ? person->node().position() : middle).y;
  const float heading = before_.rotation.ToEuler().y;
  // Both maps start equal, so nothing glides at the opening. The heading goes to the nearest
  // quarter turn: 130 degrees become 90, 140 become 180.
  shown_ = wanted_ = {Ground(middle), Wide(kept->half), Numbers::Round(heading / 90) * 90};
}

// A person who begins to walk has the camera already: it isn't taken back.
void QueltTopView::HearMode(EditCameraMode mode) {
  if (mode == EditCameraMode::Walk) Exit(!presenter_ || !presenter_->Session().IsEditing());
}

void QueltTopView::Exit(bool restorePose) {
  // The end of editing, a change of mode, the button and the destruction of the component can all
  // lead here. Lowering the flag first lets only one of them do the work.
  if (!std::exchange(active_, false)) return;
  Quelt::UI::QueltToasts::Dismiss(Quelt::UI::QueltLoc::Get("topview.on"));
  claim_.Abandon();
  EditPointerClaims::Remove(&claim_);
  if (view_) {
    view_->clear = before_.clear;
    view_->background = before_.background;
    view_->layers = before_.layers;
    view_->size = before_.size;
    view_->near = before_.near;
    view_->far = before_.far;
    view_->flat = before_.flat;
    view_->drawsShadows = before_.shadows;
    if (restorePose) {
      view_->node().SetPosition(before_.position);
      view_->node().SetRotation(before_.rotation);
    }
  }
  if (presenter_) {
    EditCameraDriver& driver = presenter_->CameraDriver();
    EditSession& session = presenter_->Session();
    driver.SetHeld(false);
    driver.FocusWhileHeld.Stop(this);
    driver.ModeChanged.Stop(this);
    session.EditingChanged.Stop(this);
    // Skipped when the person has begun to walk, since the camera is theirs by then, and when
    // editing is over.
    if (restorePose && session.IsEditing()) {
      if (before_.mode == EditCameraMode::Walk)
        driver.SetMode(EditCameraMode::Walk);
      else if (const IEditTarget* leading = session.Selection(); leading && leading->IsAlive())
        session.Focus();  // as seen from where one was
    }
  }
  // The wanted zoom is kept, not the shown one, so closing in the middle of a glide loses nothing.
  kept->half = wanted_.half;
  if (bar_) Destroy(bar_->node());
  if (grid_) Destroy(*grid_);
  // A mark hangs at its element and may have gone with it, hence the test. The list is emptied at
  // the same time for the next opening.
  for (const Ref<Node>& mark : std::exchange(marks_, {})) {
    if (mark) Destroy(*mark);
  }
  view_ = nullptr;
  (*Changed)(false);
}

// ---- where it looks

Vector2 QueltTopView::Middle() const {
  const Rect area = view_->Area();
  return {area.x + area.width / 2, area.y + area.height / 2};
}

float QueltTopView::Aspect() const {
  const Rect area = view_->Area();
  // The lower limits keep this above zero even for a picture without height or width, because
  // FitAll and Focus divide by it.
  return std::max(area.width / std::max(area.height, 1.0f), 0.2f);
}

// The half reaches from the middle to the upper edge, so the height shows twice as much: a half of
// 10 on 1000 pixels gives 0.02 metres per pixel.
float QueltTopView::MetresPerPixel(float half) const { return 2 * half / std::max(view_->Area().height, 1.0f); }

// Only turns, by the yaw that is seen at the moment. The length stays in pixels until the caller
// multiplies it by MetresPerPixel.
Vector2 QueltTopView::OnGround(Vector2 screen) const {
  return Ground(Quaternion::Around(Up, shown_.yaw) * Vector3{screen.x, 0, screen.y});
}

void QueltTopView::Apply() {
  view_->size = shown_.half;
  // The camera hangs at the height of the cut, so what is higher lies behind it and isn't drawn.
  // The far plane reaches at least 60 metres below the floor: a cut of 2.6 gives 80, a cut of 30
  // gives 90.
  view_->far = std::max(80.0f, kept->cut + 60);
  view_->node().SetPosition({shown_.centre.x, floor_ + kept->cut, shown_.centre.y});
  view_->node().SetRotation(Quaternion::Euler({90, shown_.yaw, 0}));
  if (!grid_) return;
  // The grid doesn't turn with the map, so it must also cover the corners of a turned picture. A
  // half of 10 at an aspect of 1.6 gives 20 * 1.6 * 1.5 + 4 = 52, where the diagonal is about 38.
  const float across = shown_.half * 2 * std::max(1.0f, Aspect()) * 1.5f + 4;
  if (grid_->active() != kept->grid) grid_->SetActive(kept->grid);
  grid_->SetLocalPose({shown_.centre.x, floor_ + 0.015f, shown_.centre.y}, {}, {across, 1, across});
}

void QueltTopView::Zoom(float notches, Vector2 at) {
  if (!active_) return;
  const float before = wanted_.half, now = Wide(std::pow(PerNotch, notches) * before);
  if (std::abs(now - before) < 1e-4f) return;
  // Moves the centre by what the point would otherwise slip. At a half of 10 and 1000 pixels of
  // height, a point 200 pixels from the middle is 4 metres away; at 8.5 it would be 3.4, so the
  // centre goes 0.6 metres towards it.
  wanted_.centre += OnGround(at - Middle()) * (MetresPerPixel(before) * (1 - now / before));
  wanted_.half = now;
}

void QueltTopView::Pan(Vector2 pixels) {
  if (!active_) return;
  // Shown and wanted move by the same way: the map follows the pointer without delay, and a zoom
  // that is still gliding goes on undisturbed.
  const Vector2 by = OnGround(pixels) * MetresPerPixel(shown_.half);
  shown_.centre = shown_.centre - by;
  wanted_.centre = wanted_.centre - by;
}

// But for what is all around.
void QueltTopView::FitAll() {
  if (!active_) return;
  std::vector<Ref<IEditTarget>> all, around;
  for (QueltEditTarget* target : QueltEditTarget::All()) {
    const QueltElementProps& props = target->element().Props();
    if (target->IsAlive() && props.IsFlat()) (target->IsSurroundings() ? around : all).emplace_back(target);
  }
  // Surroundings count only if nothing else can be measured; otherwise a large one would make all
  // the placed things tiny.
  auto box = EditPicker::TryMeasureAll(all);
  if (!box) box = EditPicker::TryMeasureAll(around);
  if (!box) return;
  float across = box->size().x / 2, up = box->size().z / 2;
  // After a quarter turn the box's x runs up the picture and its z across. The wanted yaw counts,
  // as the glide ends there.
  if (std::abs(std::sin(wanted_.yaw * ToRadians)) > 0.5f) std::swap(across, up);
  wanted_.centre = Ground(box->center());
  // The tighter direction decides, with 12 percent of margin. A box of 20 by 6 metres at an aspect
  // of 2 needs 5 for its width and 3 for its depth, so the half becomes 5.6.
  wanted_.half = Wide(std::max(up, across / Aspect()) * 1.12f);
}

void QueltTopView::Focus(const Bounds& box) {
  wanted_.centre = Ground(box.center());
  // Takes the longer side, so the yaw doesn't matter. A thing of 4 metres gets a half of 4.4; in a
  // picture half as wide as it is high, 8.8, so that it fits the width too.
  wanted_.half = Wide(std::max(box.size().x, box.size().z) / 2 * 2.2f / std::min(Aspect(), 1.0f));
}

// ---- the cut and the grid

float QueltTopView::Cut() const { return kept->cut; }
void QueltTopView::SetCut(float metres) {
  // Goes to tenths of a metre first and into the limits after: 2.64 becomes 2.6, and 0 becomes
  // 0.3. The next Apply moves the camera there, without a glide.
  kept->cut = std::clamp(Numbers::Round(metres * 10) / 10, LowestCut, HighestCut);
  if (bar_) bar_->ShowCut();
}

bool QueltTopView::GridShown() const { return kept->grid; }
void QueltTopView::ShowGrid(bool shown) { kept->grid = shown; }

void QueltTopView::LayGrid() {
  const Own<Material> lines = Material::Of("QUELT/TopGrid");
  // Without the material there is no grid, and Apply stops before it would place one.
  if (!lines) return;
  const auto* theme = Quelt::UI::QueltThemes::Current();
  const Color accent = Lerp(theme ? theme->palette.accent : Color{0, 1, 1}, {0, 0, 0}, 0.3f);
  lines->Set("_BaseColor", accent.WithAlpha(0.55f));
  lines->Set("_MajorColor", accent.WithAlpha(0.9f));
  Node& grid = Scenes::Kept().Add("QueltTopGrid");
  grid.Add<EditExcludeFromBounds>();
  grid.Add<MeshRenderer>([&](MeshRenderer& shown) {
    shown.SetMesh(Mesh::Ground());
    shown.SetMaterial(lines);
    shown.shadows = Shadows::Off;
    shown.receivesShadows = shown.lightFromPlace = shown.mirrorsPlace = false;
  });
  grid_ = grid;
}

// Words and pictures that stand upright have nothing to be seen from above: a bar shows where they are.
void QueltTopView::MarkUpright() {
  constexpr const char* Name = "TopMark";
  constexpr float Thick = 0.14f, Seconds = 0.5f;
  // Looked through twice a second and not just at the opening, because elements can come or turn
  // upright while the map is open.
  if (Clock::RealTime() < nextMarks_) return;
  nextMarks_ = Clock::RealTime() + Seconds;
  for (const QueltEditTarget* target : QueltEditTarget::All()) {
    Node& node = target->node();
    const RuntimeMadeObject& element = target->element();
    const bool flat = std::ranges::find(FlatKinds, element.mytype) != std::end(FlatKinds);
    if (!flat || !element.features.empty() || !element.Props().IsFlat() || node.Child(Name)) continue;
    const auto box = EditPicker::TryMeasureLocal(*target);
    // Above 0.7 the element is tilted by more than about 44 degrees, so its face shows from above
    // and needs no bar.
    if (!box || std::abs((node.rotation() * Forward).y) > 0.7f) continue;
    // The mark inherits the scale of its element, so its sizes in metres are divided by it: at a z
    // scale of 2, 0.14 becomes 0.07. The lower limit prevents a division by zero.
    const Vector3 scale = Max(node.worldScale(), One * 0.001f);
    const Color colour = QueltObjectKinds::Colour(QueltObjectKinds::Of(element.mytype), QueltThemes::Current());
    Node& mark = Quelt::Creator::CreatorMarkers::Part(node, Mesh::Box(), box->center(), {},
                                                      {box->size().x, 0.02f / scale.y, Thick / scale.z}, colour);
    mark.name = Name;
    marks_.emplace_back(mark);
  }
}

// ---- each frame

bool QueltTopView::ToggledByKey() const {
  // Goes by the key that prints a t on the present keyboard, and by the place of T if none is
  // known.
  const Key printed = Keyboard::Printing("t");
  return Keyboard::WentDown(printed == Key::None ? Key::T : printed) && KeysAreFree() &&
         QueltEditPresenter::IsEditing();
}

void QueltTopView::OnFrame() {
  // Stands before the test of active_, or the key could close the map but never open it.
  if (ToggledByKey()) Toggle();
  if (!active_) return;
  if (!view_ || !presenter_) return Exit(false);
  MarkUpright();
  // Handles of other tools come first.
  EditPointerClaims::Remove(&claim_);
  EditPointerClaims::Add(&claim_);
  if (KeysAreFree()) HearKeys();
  if (!QueltEditPresenter::IsCovered()) {
    HearMouse();
    HearFingers();
  }
  // The share depends on the time passed, so the glide is equally fast at each frame rate: one
  // frame at 30 per second covers 41 percent, and two at 60 cover 23 percent each, together the
  // same 41.
  const float share = Clamp01(1 - std::exp(-16 * Clock::RealDelta()));
  shown_.half += (wanted_.half - shown_.half) * share;
  shown_.centre += (wanted_.centre - shown_.centre) * share;
  // Wrapped, so that the map turns the shorter way round.
  shown_.yaw += WrapDegrees(wanted_.yaw - shown_.yaw) * share;
  Apply();
}

void QueltTopView::HearKeys() {
  if (Keyboard::WentDown(Key::Q)) Turn(-90);
  if (Keyboard::WentDown(Key::E)) Turn(90);
  const auto held = [](Key key, Key arrow) { return static_cast<float>(Keyboard::Held(key) || Keyboard::Held(arrow)); };
  const Vector2 way{held(Key::D, Key::Right) - held(Key::A, Key::Left),
                    held(Key::W, Key::Up) - held(Key::S, Key::Down)};
  if (way == Vector2{}) return;
  // Half the height of the picture each second, twice that with Shift; closer in, that makes fewer
  // metres.
  const float pixels = view_->Area().height / 2 * Clock::RealDelta() * (Keyboard::Shift() ? 2 : 1);
  // Negative because Pan drags the map, while a key moves the view. Dividing by the length keeps
  // slanting ways as fast as straight ones; the return above rules out a length of zero.
  Pan(way * (-pixels / way.Length()));
}

void QueltTopView::HearMouse() {
  const Mouse* mouse = Mouse::Current();
  if (!mouse) return;
  const float notches = mouse->scroll().y / 120;
  if (notches != 0 && !EditPointerOverUi::Scrolls(mouse->position()))
    Zoom(std::clamp(notches, -3.0f, 3.0f), mouse->position());
  if (mouse->WentDown(Mouse::Middle) || mouse->WentDown(Mouse::RightButton))
    slides_ = !EditPointerOverUi::Chrome(mouse->position());
  if (!mouse->Held(Mouse::Middle) && !mouse->Held(Mouse::RightButton)) slides_ = false;
  if (slides_) Pan(mouse->movement());
}

void QueltTopView::HearFingers() {
  const auto pinch = QueltTouchFingers::PinchNow();
  if (!pinch) return;
  Vector2 middle, moved;
  for (const Finger& finger : Fingers::All()) {
    // Halves add up to the mean because a pinch has two fingers.
    middle += finger.position / 2;
    moved += finger.movement / 2;
  }
  // Turns the ratio of the distances into notches so that Zoom's power gives back its inverse:
  // twice as far apart is about 4.3 notches, and 0.85 to that power is one half. Distances of 4 or
  // less are left out, as their ratio would jump.
  if (pinch->apart > 4 && pinch->before > 4) Zoom(std::log(pinch->apart / pinch->before) / -std::log(PerNotch), middle);
  Pan(moved);
}
