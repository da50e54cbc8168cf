/*
 * Draws the canvases of the app into a texture and hangs that on a panel in the world, so that a
 * headset's wearer can use them. Adopt turns the root canvases over to a camera of its own, and
 * DrawIfChanged lets that camera draw only when something differs. Rays that meet the panel become
 * pixels in QueltVirtualScreenInput, are kept by PointerAt and PointerButton, and reach the
 * canvases once a frame as a virtual mouse. The panel floats before its wearer or sits at a dock,
 * and in a room it shows itself only when something asks for an answer. OnFrame ties these
 * together in a fixed order.
 */
#include "app/people/headset/QueltVirtualScreen.h"

#include "app/interface/cover/QueltLoadingCover.h"
#include "app/interface/focus/QueltHoldsFocus.h"
#include "app/interface/kit/QueltSprites.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/interface/notices/ScreenPlaces.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/network/Multiplayer.h"
#include "app/people/headset/QueltXRRig.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/AlongGround.h"
#include "base/data/Hash.h"
#include "engine/device/RenderTarget.h"
#include "engine/input/Input.h"
#include "engine/interface/canvas/Group.h"
#include "engine/interface/canvas/HitTester.h"
#include "engine/interface/canvas/Quiet.h"
#include "engine/interface/controls/ScrollView.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/interface/graphics/Masks.h"
#include "engine/interface/graphics/OverWorld.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Loop.h"
#include "engine/scene/Scene.h"

using namespace Quelt::UI;
using Factory = QueltUIFactory;

namespace {

constexpr float Lower = 0.08f;  // metres below the eyes
constexpr float MetresPerPixel = QueltVirtualScreen::PanelWidthMetres / QueltVirtualScreen::PixelWidth;

// Notices that nobody presses: they float alone, one below the other, and never bring the panel up.
struct Floating {
  std::string_view name;
  Vector2 size;
  float above;   // metres, of its upper edge above the eyes
  float inTalk;  // the same while somebody talks with the wearer: their words hang before the eyes
};
constexpr Floating Notices[] = {{"QueltNews", {600, 640}, -0.15f, 0.3f},
                                {"QueltToasts", {516, 640}, -0.15f, 0.3f},
                                {"QueltStandingNotice", {900, 300}, 0.22f, 0.42f}};
constexpr float NoticesAhead = 1.25f, MetresPerUnit = 0.0013f;
constexpr std::string_view Explains = "QueltTooltip";

uint8_t UiLayer() { return static_cast<uint8_t>(Layers::Number("UI")); }

float AngleBetween(Vector3 a, Vector3 b) {
  // Rounding can bring the product of two unit vectors slightly above 1, for which acos gives no
  // number.
  return std::acos(std::clamp(Dot(a.Unit(), b.Unit()), -1.0f, 1.0f)) * ToDegrees;
}

bool InRoom() { return Multiplayer::InRoom() && PlayerNetworkSetup::Instance.Get(); }

// How far notices reach down from the upper edge of their canvas, in metres.
float Depth(const Canvas& notices) {
  // Counts lists that hang from the upper edge. One of 200 units in height at -20 reaches 220
  // down, which makes 0.286 m.
  float depth = 0;
  for (const Node* child : notices.node().children()) {
    const Box* list = child->active() ? child->Get<Box>() : nullptr;
    if (list && list->anchorMin().y == 1 && list->height() > 1)
      depth = std::max(depth, list->height() - list->anchoredPosition().y);
  }
  return depth * MetresPerUnit;
}

}  // namespace

QueltVirtualScreen& QueltVirtualScreen::Create(Node& head) {
  if (!Instance.Get()) {
    Instance = Scenes::Kept().Add("QueltVirtualScreen").Add<QueltVirtualScreen>();
    // Needed before Build, which ends by putting the panel in front of this head.
    Instance->head_ = head;
    Instance->Build();
  }
  Instance->head_ = head;
  return *Instance.Get();
}

// The order matters: the panel shows the texture, the cursor's canvas needs the camera, and Apply
// needs the panel and what Adopt has found.
void QueltVirtualScreen::Build() {
  TargetOptions options;
  options.mips = true;  // letters stay readable from afar
  texture_ = Make<RenderTarget>(PixelWidth, PixelHeight, options);
  texture_->name = "QueltVirtualScreen";
  Node& eye = node().AddChild("UICamera");
  // Its own canvases lie 1 m before it. Things in the world on the same layer, such as the
  // keyboard, are far beyond its reach of 100 m and stay out of the picture.
  eye.SetPosition({0, -10000, 0});
  uiCamera_ = eye.Add<Camera>([this](Camera& camera) {
    camera.clear = Camera::Clear::Color;
    // Clear where nothing is drawn, so that the room can be seen between the cards.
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
  Input::afterUpdate().Listen(this, &QueltVirtualScreen::KeepCurrent);  // a real mouse may have moved meanwhile
  QueltScreen::SetSurface(this);
  // In the frame in which they come: nobody shall see them over the whole window.
  Loop::Now().beforeCanvases.Listen(this, &QueltVirtualScreen::AdoptNew);
  Camera::beforeAll().Listen(this, &QueltVirtualScreen::DrawIfChanged);
  QueltThemedImage::ClearOverlays->Add(this, &QueltVirtualScreen::CardsOnly);
  Adopt();
  Apply(true);
  QueltThemes::Raise();  // what was there before has the letters of a desktop
}

void QueltVirtualScreen::BuildPanel() {
  Node& panel = Scenes::Kept().Add("VirtualScreenPanel");
  panel_ = panel.Add<Canvas>([](Canvas& canvas) {
    canvas.SetKind(Canvas::Kind::World);
    canvas.SetOrder(FloatingOrder);
  });
  OverWorld::Set(panel, true);
  panel.Need<Box>().SetSize({PixelWidth, PixelHeight});
  panel.Add<RayTester>();
  Image& frame = Factory::Panel(panel, "Frame", ColorRole::Background, CornerRadius);
  // The frame and the edge let rays pass, so that the picture between them is what gets the
  // events.
  frame.pointerTarget = false;
  if (auto* themed = frame.node().Get<QueltThemedImage>()) {
    themed->opacity = 0.88f;
    themed->Apply();
  }
  Factory::Stretch(frame.box());
  frame.node().Add<ShapeMask>();
  frame_ = frame.node();
  Box& picture = Factory::Rect(frame, "Image");
  Factory::Stretch(picture);
  shownPicture_ = picture.node().Add<TextureImage>();
  shownPicture_->SetTexture(Own<Texture>(texture_));
  picture.node().Add<QueltVirtualScreenInput>([this](QueltVirtualScreenInput& input) { input.screen = this; });
  Image& edge = Factory::Outline(panel, "Edge", ColorRole::Border, CornerRadius, 3);
  edge.pointerTarget = false;
  edge_ = edge.node();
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
    // The cursor lies right under the pointer. If it could be hit, it would be found there in
    // place of what it points at.
    Image& image = box.node().Add<Image>([](Image& made) { made.pointerTarget = false; });
    image.SetSprite(QueltSprites::Circle(64)).SetColor(color);
    return box;
  };
  // Anchored to the lower left corner, from where pointer_ counts too.
  cursor_ = disc(root, "Ring", 30, {0, 0, 0, 0.45f}).SetAnchors({0, 0});
  cursorDot_ = disc(*cursor_, "Dot", 20, {1, 1, 1, 1});
  cursor_->node().SetActive(false);
}

void QueltVirtualScreen::OnDestroy() {
  Input::beforeUpdate().Stop(this);
  Input::afterUpdate().Stop(this);
  if (mouse_) mouse_->Remove();
  // Another screen may have taken over as the surface by now, and it must keep that.
  if (QueltScreen::Surface() == this) QueltScreen::SetSurface(nullptr);
}

// ---- the canvases

void QueltVirtualScreen::AdoptNew() {
  // Compares only the number. If one canvas goes as another comes, it is the timed scan in OnFrame
  // that finds the new one.
  if (Canvas::Count() != scannedCount_) Adopt();
}

// Goes through all root canvases, brings those of the window onto the virtual screen and lists
// anew which may call for attention. A window that was hidden during the scan joins that list at
// the next one.
void QueltVirtualScreen::Adopt() {
  scannedCount_ = Canvas::Count();
  nextScan_ = Clock::RealTime() + ScanInterval;
  attention_.clear();
  std::vector<Canvas*> roots;
  for (Canvas* root : QueltCanvases::Roots(roots)) {
    // The panel and the cursor are its own: a panel brought in here would have to show itself.
    if (root == panel_.Get() || root == cursorCanvas_.Get() || root->node().Get<InWindowOnly>()) continue;
    const auto floats = std::ranges::find(Notices, root->node().name, &Floating::name);
    const bool known = std::ranges::any_of(notices_, [&](const Notice& one) { return one.canvas == root; });
    if (root->kind() == Canvas::Kind::World) {
      // What lies in the world already stays there and only becomes open to rays. Floating notices
      // are of this kind too, but PlaceNotices looks after theirs.
      if (!known) root->node().Need<RayTester>();
    } else if (root->camera() != uiCamera_.Get()) {
      root->SetKind(Canvas::Kind::Camera);
      root->SetCamera(uiCamera_.Get());
      root->SetPlaneDistance(1);
      // The camera sees no other layer.
      root->node().SetLayers(UiLayer());
      // Scaler and order are noted because PlaceNotices changes both while the notice floats and
      // has to bring them back.
      if (floats != std::end(Notices) && !known) notices_.push_back({root, root->scaler(), root->order()});
    }
    if ((root->order() >= AttentionOrder || root->node().Get<ForWearersToo>()) && root->node().shown() &&
        floats == std::end(Notices) && root->node().name != Explains)
      attention_.push_back(root);
  }
  for (Canvas* canvas : Canvas::Sorted()) {  // windows that lie in the screen of a room
    if (!canvas->isRoot() && canvas->order() >= AttentionOrder && canvas->Root().camera() == uiCamera_.Get())
      attention_.push_back(canvas);
  }
  std::erase_if(notices_, [](const Notice& one) { return !one.canvas; });
}

// Only what one can press needs the panel. A window that has the keyboard holds the player, wherever it lies. What a
// film hides waits for its end: the panel would keep its wearer from seeing the film.
bool QueltVirtualScreen::Asks() const {
  const auto asks = [](const Canvas* canvas) {
    if (!canvas || !canvas->ActiveAndEnabled() || Quiet::Hides(*canvas)) return false;
    // This mark is enough by itself, even with nothing to press.
    if (canvas->node().Get<ForWearersToo>()) return true;
    return std::ranges::any_of(canvas->node().AllBelow<Control>(false), [](const Control* control) {
      return control->Usable() && Group::Of(control->node()).alpha > 0.01f;
    });
  };
  if (std::ranges::any_of(attention_, [&](const Ref<Canvas>& canvas) { return asks(canvas.Get()); })) return true;
  // The window with the keyboard counts even if its order is too low for the list above.
  const QueltHoldsFocus* window = QueltHoldsFocus::Current();
  const Canvas* canvas = window ? Canvas::Of(window->node()) : nullptr;
  return canvas && canvas->Root().camera() == uiCamera_.Get() && asks(&canvas->Root());
}

bool QueltVirtualScreen::Wanted() {
  // Worked out first and not within the condition below, where it would be skipped outside a room:
  // FloatForAttention needs it in either case.
  asks_ = Asks();
  return !InRoom() || asks_ || *QueltLoadingCover::IsShowing;
}

void QueltVirtualScreen::Apply(bool shown) {
  shown_ = shown;
  // No signature is 0 at the start of DrawIfChanged, not even that of an empty screen, so a panel
  // that has just come is drawn anew.
  drawn_ = 0;
  panel_->node().SetActive(shown);
  if (shown) return Recenter();
  // Without a panel there is no pointer, and FeedMouse then reports no button as held.
  hasPointer_ = held_ = false;
}

// Most of the time nothing changes on it, or nobody looks there.
void QueltVirtualScreen::DrawIfChanged() {
  // drawn_ is left as it is, so whatever changes while nobody looks shows up as a difference
  // afterwards.
  if (!shown_ || !MayBeSeen()) return uiCamera_->SetEnabled(false);
  const Sight sight = uiCamera_->sight();
  uint64_t now = 1;
  for (Canvas* canvas : Canvas::Sorted()) {
    // Mixes what each canvas of this camera would draw into one number. Canvases that float in the
    // world are no part of the picture.
    if (canvas->view() == uiCamera_.Get() && canvas->Root().kind() == Canvas::Kind::Camera)
      now = Hash::Mix(now, CanvasPicture::Of(*canvas).Signature(sight));
  }
  const bool changed = std::exchange(drawn_, now) != now;
  uiCamera_->SetEnabled(changed || texture_->drawLater);
}

// In a room one sees the cards alone, and the room around them.
void QueltVirtualScreen::ShowCardsOnly(bool only) {
  // Asked each frame, while raising the themes touches the whole interface and is done only on a
  // change.
  if (only == std::exchange(cardsOnly_, only)) return;
  frame_->Get<ShapeMask>()->SetShowsGraphic(!only);
  edge_->SetActive(!only);
  QueltThemes::Raise();
}

// Each step uses what the ones before it left: Adopt fills the list that Wanted asks, Wanted sets
// asks_ for FloatForAttention, and Follow moves the panel before rays and the mouse are measured
// against it.
void QueltVirtualScreen::OnFrame() {
  if (Clock::RealTime() >= nextScan_) Adopt();
  if (const bool wanted = Wanted(); wanted != shown_) Apply(wanted);
  ShowCardsOnly(InRoom() && !IsDocked() && !*QueltLoadingCover::IsShowing);
  FloatForAttention();
  if (shown_) {
    Follow();
    ReachThrough();
  }
  FeedMouse();
  PlaceCursor();
  PlaceNotices();
  ProbeScrollable();
}

// If the room is visible through the panel, hands reach through it as well.
void QueltVirtualScreen::ReachThrough() {
  const QueltXRRig* rig = QueltXRRig::Current.Get();
  const Box& picture = shownPicture_->box();
  const auto meets = [&](const Ray& ray) {
    const auto point = picture.PointAt(ray);
    // Hits counts from the lower left corner, while the point counts from the pivot of the box.
    // Taking off the corner of the rect turns one into the other.
    return point && picture.rect().Contains(*point) &&
           Hits::First(*point - Vector2{picture.rect().x, picture.rect().y});
  };
  // While a button is held the picture stays solid, so a drag that leaves a card isn't lost to the
  // room behind it.
  bool solid = !cardsOnly_ || held_ || !rig;
  for (Hand hand : {Hand::Left, Hand::Right}) {
    const Node* from = solid ? nullptr : rig->HandOf(hand);
    if (from && from->shown()) solid = meets({from->position(), from->forward()});
  }
  // If a mouse plays the hand, the hand points at what the mouse is on.
  const Mouse* mouse = DeviceManager::Instance && DeviceManager::Instance->IsSimulatedHeadset ? Mouse::Real() : nullptr;
  if (!solid && mouse) solid = meets(rig->Head()->Through(mouse->position()));
  shownPicture_->pointerTarget = solid;
}

// ---- where it is

QueltVirtualScreen::Pose QueltVirtualScreen::Place() const {
  if (IsDocked()) {
    // Just in front of the dock and as wide as it: the scale is the width in metres for each
    // pixel.
    return {dock_->position() - dock_->forward() * 0.015f,
            Quaternion::Looking(dock_->forward(), dock_->rotation() * Up), dockWidth_ / PixelWidth};
  }
  // Takes only the heading of the head, so the panel hangs upright even if the wearer looks up or
  // down.
  const Vector3 ahead = HeadingOf(head_->rotation());
  return {head_->position() + ahead * Distance - Up * Lower, Quaternion::Looking(ahead), MetresPerPixel};
}

void QueltVirtualScreen::Put(const Pose& pose) {
  panel_->node().SetLocalPose(pose.position, pose.rotation, One * pose.scale);
}

void QueltVirtualScreen::Recenter() {
  if (!head_ || !panel_) return;
  // Ends a flight under way, which would otherwise pull the panel off again in the next frame.
  flightEnds_ = 0;
  Put(Place());
}

// Starts from wherever the panel is, even in the middle of another flight. The goal is fixed here
// and doesn't move with the wearer.
void QueltVirtualScreen::Fly(float seconds) {
  const Node& panel = panel_->node();
  from_ = {panel.position(), panel.rotation(), panel.localScale().x};
  to_ = Place();
  flight_ = seconds;
  flightEnds_ = Clock::RealTime() + seconds;
}

// Stays where it is until its wearer turns or walks away from it.
void QueltVirtualScreen::Follow() {
  if (!head_ || !panel_) return;
  if (*QueltLoadingCover::IsShowing) return Recenter();
  const double now = Clock::RealTime();
  // On its way to the dock it still counts as floating and is drawn over the world until it has
  // arrived.
  const bool flying = flightEnds_ > 0, docked = IsDocked() && !flying;
  panel_->SetOrder(docked ? DockedOrder : FloatingOrder);
  OverWorld::Set(panel_->node(), !docked);
  if (flying) {
    const float way = SmoothStep(0, 1, 1 - static_cast<float>(flightEnds_ - now) / flight_);
    if (now >= flightEnds_) flightEnds_ = 0;  // there, however long the last frame took
    return Put({Lerp(from_.position, to_.position, way), Slerp(from_.rotation, to_.rotation, way),
                Lerp(from_.scale, to_.scale, way)});
  }
  // Put there each frame, so that it goes along with a dock that moves.
  if (docked) return Put(Place());
  const Vector3 offset = panel_->node().position() - head_->position(), away = AlongGround(offset),
                ahead = AlongGround(head_->forward());
  const float distance = away.Length();
  // Directions along the ground mean nothing when almost no length is left, as when the wearer
  // looks straight down.
  const bool behind = distance > 0.01f && ahead.Length() > 0.01f && AngleBetween(away, ahead) > FollowAngle;
  const bool fromBehind = distance > 0.01f && Dot(away, panel_->node().forward()) < 0;  // whoever was put elsewhere
  // The height counts against the usual place 0.08 m below the eyes. Someone who sits down by 0.6
  // m has the panel 0.52 m above them, which is 0.6 off, and so it flies to them.
  if (behind || fromBehind || distance < 0.4f * Distance || distance > 1.8f * Distance ||
      std::abs(offset.y + Lower) > 0.5f)
    Fly(0.45f);
}

// Without an anchor it comes loose and flies to its wearer; with one it is there at once.
// floating_ is settled before Place is asked, and others hear of it last, when all is in order.
void QueltVirtualScreen::Dock(Node* anchor, float widthMetres) {
  dock_ = Ref<Node>(anchor);
  dockWidth_ = std::max(widthMetres, 0.2f);
  floatedForAttention_ = false;
  const bool floated = std::exchange(floating_, false);
  if (anchor)
    Recenter();
  else if (shown_)
    Fly(FlightSeconds);
  if (floated) FloatingChanged(false);
}

void QueltVirtualScreen::SetFloating(bool floating) {
  // Whoever sends it back while something still asks shall not have it return at once.
  // FloatForAttention drops this when nothing asks any more.
  if (!floating && asks_) sentBack_ = true;
  // From here on the wearer's choice holds, and the panel isn't taken back by itself when the
  // asking ends.
  floatedForAttention_ = false;
  Float(floating);
}

void QueltVirtualScreen::Float(bool floating) {
  if (!dock_ || floating_ == floating) return;
  floating_ = floating;
  Fly(FlightSeconds);
  FloatingChanged(floating);
}

// Lifts the panel off its dock if something asks and the wearer is unlikely to see it there, and
// returns it afterwards. It takes back only what it lifted itself.
void QueltVirtualScreen::FloatForAttention() {
  if (!dock_ || !head_) return;
  if (!asks_) {
    sentBack_ = false;
    if (std::exchange(floatedForAttention_, false)) Float(false);
  } else if (!floating_ && !sentBack_ && !DockSeen()) {
    Float(true);
    floatedForAttention_ = true;
  }
}

bool QueltVirtualScreen::DockSeen() const {
  constexpr float Farthest = 6, Beside = 38;  // metres, degrees
  if (Clock::RealTime() - pointedAt_ < 3) return true;
  const Vector3 way = dock_->position() - head_->position();
  // The dock counts as seen up to 38 degrees beside its edge. One 2 m wide at a distance of 2 m
  // takes up 26.6 degrees to each side, which makes 64.6. Pointing at it within the last 3 seconds
  // is enough as well.
  const float distance = way.Length();
  return distance <= Farthest && AngleBetween(head_->forward(), way) <
                                     std::atan(dockWidth_ / 2 / std::max(distance, 0.1f)) * ToDegrees + Beside;
}

// Nobody sees what lies behind them: then it isn't drawn.
bool QueltVirtualScreen::MayBeSeen() const {
  if (!head_ || flightEnds_ > 0) return true;
  const Node& panel = panel_->node();
  const Vector3 way = panel.position() - head_->position();
  const float distance = way.Length(), half = std::hypot(PixelWidth, PixelHeight) / 2.0f * panel.localScale().x;
  // Half the diagonal as seen from the head, and 80 degrees to spare. With half of 1 m at 1 m away
  // it is drawn up to 125 degrees off the line of sight. Very near it is always drawn, which also
  // keeps the division from a distance of zero.
  return distance < 0.5f || AngleBetween(head_->forward(), way) < std::atan(half / distance) * ToDegrees + 80;
}

// ---- the pointer

void QueltVirtualScreen::PointerAt(Vector2 pixel, bool over) {
  if (over) {
    pointer_ = pixel;
    pointedAt_ = Clock::RealTime();
  }
  hasPointer_ = over;
  // Leaving the panel lets go of the button, since its release would happen elsewhere. The last
  // pixel is kept.
  if (!over) PointerButton(false);
}

// Notes each change until FeedMouse collects it, so a press and a release between two frames both
// show up.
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
  if (head_) {  // towards the edges of the panel, the same turn of the hand goes further
    const Node& panel = panel_->node();
    const Vector3 place{pointer_.x - PixelWidth / 2.0f, pointer_.y - PixelHeight / 2.0f, 0};
    const Vector3 way = panel.world().Point(place) - head_->position();
    // A panel seen edge on would bring this close to zero and the slip beyond all bounds.
    const float straight = std::max(std::abs(Dot(way, panel.forward())), 0.1f);
    // A small turn moves the met point by the square of its distance over the straight distance to
    // the panel. At 1 m straight ahead that is 1, at a point 45 degrees aside 2 / 1, so twice as
    // far. The scale turns metres into pixels.
    mouse_->slip = std::tan(PointerModule::HandSlip * ToRadians) * Dot(way, way) / straight / panel.localScale().x;
  }
  // Without a pointer the mouse is put outside the screen, where it rests on nothing. The
  // scrolling gathered so far is handed over once.
  mouse_->Queue({.position = hasPointer_ ? pointer_ : Vector2{-1, -1},
                 .scroll = std::exchange(scroll_, {}),
                 .buttons = static_cast<uint8_t>(hasPointer_ && held_)});
}

void QueltVirtualScreen::PlaceCursor() {
  cursor_->node().SetActive(shown_ && hasPointer_);
  // The pointer is in pixels, the cursor's place in units of its canvas.
  cursor_->SetAnchoredPosition(pointer_ / cursorCanvas_->Scale());
  cursorDot_->SetSize(Vector2{1, 1} * (held_ ? 12.0f : 20.0f));
}

bool QueltVirtualScreen::Overflows(Node* thing) {
  const auto* list = thing ? thing->Above<ScrollView>() : nullptr;
  if (!list || !list->content()) return false;
  const Vector2 more = list->Overflow();
  // Only a direction in which the list can scroll counts, and a unit or less is taken for
  // rounding.
  return (list->vertical && more.y > 1) || (list->horizontal && more.x > 1);
}

void QueltVirtualScreen::ProbeScrollable() {
  if (!shown_ || !hasPointer_) {
    overScrollable_ = false;
    return;
  }
  if (Clock::RealTime() < nextProbe_) return;
  // Looking up what lies under the pointer ten times a second is enough, so the answer may be a
  // tenth of a second old.
  nextProbe_ = Clock::RealTime() + 0.1;
  overScrollable_ = Overflows(Hits::First(pointer_).node.Get());
}

// ---- notices

// From where on nothing nearer hides what floats, in metres above the eyes.
float QueltVirtualScreen::AboveNearer() const {
  constexpr float Beside = 35, Gap = 0.03f;  // degrees, metres
  // As low as notices can usefully go: 45 degrees below the eyes at their distance. Without a card
  // in the way this leaves their usual height in force.
  float above = -NoticesAhead;
  for (const Ref<Box>& card : *Nearer) {
    if (!card || !card->node().shown()) continue;
    const std::array<Vector3, 4> corners = card->Corners();
    const Vector3 edge = Lerp(corners[1], corners[2], 0.5f) - head_->position();
    const float away = AlongGround(edge).Length();
    if (away < 0.05f || AngleBetween(AlongGround(edge), HeadingOf(head_->rotation())) > Beside) continue;
    // Carries the edge along the line of sight to the distance of the notices. An edge 0.2 m below
    // the eyes at 0.5 m gives -0.4 * 1.25 + 0.03 = -0.47.
    above = std::max(above, edge.y / away * NoticesAhead + Gap);
  }
  return above;
}

// On the panel while that is there; else before the eyes, whom they follow gently.
void QueltVirtualScreen::PlaceNotices() {
  const float nearer = head_ && !shown_ ? AboveNearer() : 0;
  for (Notice& notice : notices_) {
    Canvas* canvas = notice.canvas.Get();
    if (!canvas) continue;
    if (shown_) {
      // Only a notice that floated until now has something to be undone.
      if (!std::exchange(notice.inWorld, false)) continue;
      canvas->SetKind(Canvas::Kind::Camera);
      canvas->SetCamera(uiCamera_.Get());
      canvas->SetPlaneDistance(1);
      canvas->SetScaler(notice.scaler);
      canvas->SetOrder(notice.order);
      OverWorld::Set(canvas->node(), false);
      DestroyNow(*canvas->node().Get<RayTester>());
      continue;
    }
    if (!head_) continue;
    // Found for certain: Adopt takes in only canvases whose name is in this table.
    const Floating& like = *std::ranges::find(Notices, canvas->node().name, &Floating::name);
    const float usual = ScreenPlaces::Talking() || (*ScreenPlaces::ToldInRoom)() ? like.inTalk : like.above,
                above = std::max(usual, nearer + Depth(*canvas));
    const Vector3 ahead = HeadingOf(head_->rotation()), place = head_->position() + ahead * NoticesAhead + Up * above;
    const Quaternion turn = Quaternion::Looking(ahead);
    // The same pace at any frame rate: after half a second 95 percent of the way is done.
    float follows = 1 - std::exp(-6 * Clock::RealDelta());
    // In the first frame in the world it goes straight to its place, as its pose until then
    // belonged to the screen. As a world canvas it is no longer brought back by Adopt.
    if (!std::exchange(notice.inWorld, true)) {
      canvas->SetCamera(nullptr);
      canvas->SetKind(Canvas::Kind::World);
      canvas->SetScaler({});
      canvas->SetOrder(1200);
      canvas->textSharpness = 3;
      OverWorld::Set(canvas->node(), true);
      canvas->node().Need<RayTester>();
      // With the pivot in the middle of the upper edge, place is where that edge goes, and a
      // longer list grows downwards.
      canvas->node().Need<Box>().SetPivot({0.5f, 1}).SetSize(like.size);
      follows = 1;
    }
    Node& node = canvas->node();
    node.SetLocalPose(Lerp(node.position(), place, follows), Slerp(node.rotation(), turn, follows),
                      One * MetresPerUnit);
  }
}

void QueltVirtualScreenInput::Track(PointerEvent& event) {
  if (event.id != hand_) return;
  Box& box = *node().Get<Box>();
  auto point = event.hit ? event.PointOn(box) : std::nullopt;
  // Off the picture the last pixel stays, so a drag past the edge holds there.
  if (point && box.rect().Contains(*point)) screen->PointerAt(*point - Vector2{box.rect().x, box.rect().y}, true);
}

void QueltVirtualScreenInput::OnPointerDown(PointerEvent& event) {
  if (event.button != PointerEvent::Left) return;
  // The hand that pressed last has the pointer. It is set before Track, which pays no heed to
  // others, and the pointer is moved before the button goes down, so that the press lands where
  // the hand points.
  hand_ = event.id;
  Track(event);
  screen->PointerButton(true);
}

void QueltVirtualScreenInput::OnPointerUp(PointerEvent& event) {
  // The release of another hand must not end the press of this one.
  if (event.button != PointerEvent::Left || event.id != hand_) return;
  Track(event);
  screen->PointerButton(false);
}
