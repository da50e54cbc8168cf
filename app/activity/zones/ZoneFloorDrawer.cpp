/*
 * Lets a maker draw or change the floor outline of one zone with the pointer. Begin makes the
 * single drawer, whose Take copies the zone's outline into corners_, which the pointer changes,
 * and kept_, the last outline read or stored. Presses arrive through TryPress, Drag and Release;
 * one that stayed put becomes a Tap, one that moved drags a corner. An open outline lives only
 * here until it is closed, squared or finished, while a closed one is stored after each completed
 * change. Follow replaces both lists when the zone's outline no longer equals kept_.
 */
#include "app/activity/zones/ZoneFloorDrawer.h"

#include "app/activity/zones/Polygon.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/focus/EditPointer.h"
#include "app/interface/notices/QueltToasts.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/making/editing/EditWorldInput.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/DrawingTools.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/room/QueltOnePanel.h"
#include "base/LineDistance.h"
#include "engine/input/Keyboard.h"
#include "engine/input/Mouse.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Scene.h"
#include "engine/scene/Screen.h"

namespace Quelt::Creator {

using Factory = UI::QueltUIFactory;

namespace {

constexpr float EdgePixels = 14, TapPixels = Editing::EditWorldInput::TapSlopPixels;
constexpr double LongPress = 0.6;                                                               // seconds
constexpr float Snap = 0.25f, WallReach = 0.4f, Chest = 1, Lifted = 0.05f, LeastHeight = 0.2f;  // metres
constexpr Color Accent{0, 1, 1, 1}, Light{0.95f, 0.97f, 1, 0.95f};

std::vector<Vector2> OutlineOf(const QueltZone& zone) {
  const ZoneShape& shape = zone.block().shape;
  return shape.kind == ZoneShape::Floor ? shape.Corners() : std::vector<Vector2>();
}

}  // namespace

// Take writes to the labels and lines that OnCreate builds, so it has to come after the component
// is added.
void ZoneFloorDrawer::Begin(QueltZone& zone) {
  Finish(false);
  QueltOnePanel::Close(QueltOnePanel::Tools);  // one goes on with this zone, not with the list
  Scenes::Active().Add("QueltZoneFloorDrawer").Add<ZoneFloorDrawer>().Take(zone);
}

// Storing goes first, since it needs the instance that DestroyNow ends. Store ignores fewer than
// three corners, so finishing with two leaves the zone as it was.
void ZoneFloorDrawer::Finish(bool keep) {
  if (!instance_) return;
  if (keep) instance_->Store();
  DestroyNow(instance_->node());
  QueltInspectorTabs::Rebuild(QueltZone::Kind);
}

void ZoneFloorDrawer::OnCreate() {
  instance_ = this;
  Editing::EditPointerClaims::Add(this);
  QueltZone::Changed->Listen(this, &ZoneFloorDrawer::Follow);
  canvas_ = CreatorUI::Canvas("QueltZoneFloorUI", DrawingTools::Order, false);
  Box& bar = DrawingTools::Bar(*canvas_);
  name_ = CreatorUI::Words(bar, "", TextRole::BodyStrong);
  stats_ = CreatorUI::Words(bar, "", TextRole::BodySmall, ColorRole::TextSecondary);
  for (const auto& label : {name_, stats_}) label->SetWrap(false).SetTags(false);
  CreatorUI::Button(bar, "zones.floor.square", ButtonVariant::Secondary, "grid_view",
                    {this, &ZoneFloorDrawer::SquareCorners}, ControlSize::Medium, "zones.floor.square.tip");
  CreatorUI::Button(bar, "zones.floor.done", ButtonVariant::Primary, "check", Action<>([] { Finish(true); }),
                    ControlSize::Medium, "zones.floor.done.tip");
  tip_ = DrawingTools::Tip(*canvas_, ColorRole::Accent);
  BuildHelp();
  const Color colour = CreatorUI::C(ColorRole::Accent, Accent);
  lines_ = CreatorMarkers::Line(node(), colour.WithAlpha(0.95f), 0.06f);
  ghost_ = CreatorMarkers::Line(node(), colour.WithAlpha(0.55f), 0.04f);
}

void ZoneFloorDrawer::BuildHelp() {
  Box& help = CreatorUI::Card(*canvas_, "Help", ColorRole::Surface);
  help.SetAnchors({0.5f, 0}).SetPivot({0.5f, 0}).SetAnchoredPosition({0, 150}).SetSize({460, 60});
  DrawingTools::StandBetween(help, 460);
  help.node().Add<ContentFitter>().SetHeight(ContentFitter::Preferred);
  CreatorUI::Label(help, DeviceManager::IsMobile() ? "zones.floor.help.touch" : "zones.floor.help", TextRole::BodySmall,
                   ColorRole::TextSecondary);
}

void ZoneFloorDrawer::Take(QueltZone& zone) {
  zone_ = zone;
  kept_ = corners_ = OutlineOf(zone);
  closed_ = corners_.size() > 2;
  name_->SetText(zone.Name());
  Redraw();
}

// Somebody else changed the outline, or one's last change was undone.
void ZoneFloorDrawer::Follow() {
  if (!zone_) return;
  std::vector<Vector2> now = OutlineOf(*zone_);
  // A change that left the outline alone ends here, and so does the one that Store makes itself.
  // Going on would throw away corners that are drawn but not stored yet.
  if (now == kept_) return;
  kept_ = corners_ = std::move(now);
  closed_ = corners_.size() > 2;
  // The press may hold the index of a corner that the new outline no longer has.
  press_.reset();
  Redraw();
}

void ZoneFloorDrawer::OnDestroy() {
  Editing::EditPointerClaims::Remove(this);
  if (canvas_) Destroy(canvas_->node());
}

// ---- where things are

Vector3 ZoneFloorDrawer::World(Vector2 corner) const {
  // Only the turn about the vertical counts, so a tilted zone still has a level outline. With the
  // zone at (10, 0, 5) and not turned, corner (2, 3) stands at (12, 0.05, 8).
  const Node& zone = zone_->node();
  return zone.position() + Quaternion::Around(Up, zone.rotation().ToEuler().y) * Vector3{corner.x, Lifted, corner.y};
}

// Undoes World: first the position, then the turn, by the opposite angle. The height is dropped,
// so a point up on a wall gives the corner below it.
Vector2 ZoneFloorDrawer::Local(Vector3 place) const {
  const Node& zone = zone_->node();
  const Vector3 seen = Quaternion::Around(Up, -zone.rotation().ToEuler().y) * (place - zone.position());
  return {ZoneShape::Round(seen.x), ZoneShape::Round(seen.z)};
}

std::vector<Vector3> ZoneFloorDrawer::Places() const {
  std::vector<Vector3> places;
  for (Vector2 corner : corners_) places.push_back(World(corner));
  return places;
}

size_t ZoneFloorDrawer::CornerUnder(Vector2 point) const { return DrawingTools::Under(point, Places()).value_or(None); }

std::optional<ZoneFloorDrawer::Edge> ZoneFloorDrawer::EdgeUnder(Vector2 point) const {
  const Camera* view = Camera::Main();
  const std::vector<Vector3> places = Places();
  std::optional<Edge> found;
  // Starting at the limit makes one comparison do for both: a side 14 pixels away or more is not
  // taken, and a nearer one replaces the last. With sides at 9 and 5 pixels, the one at 5 wins.
  float nearest = EdgePixels;
  for (size_t i = 0; view && i < places.size(); ++i) {
    const Vector3 next = places[(i + 1) % places.size()];
    const auto a = DrawingTools::OnScreen(*view, places[i]), b = DrawingTools::OnScreen(*view, next);
    if (!a || !b) continue;
    const float away = DistanceToLine(*a, *b, point);
    if (away >= nearest) continue;
    nearest = away;
    found = {i, Lerp(places[i], next, NearestShare(*a, *b, point))};
  }
  return found;
}

// Lines up with the other corners, and lies against walls.
Vector2 ZoneFloorDrawer::Snapped(size_t corner, Vector2 place) const {
  // A dragged corner must not line up with its own old place. The axes are handled apart: with
  // others at (0, 0) and (4, 3), a place of (4.1, 0.2) becomes (4, 0).
  for (size_t i = 0; i < corners_.size(); ++i) {
    if (i == corner) continue;
    if (std::abs(corners_[i].x - place.x) < Snap) place.x = corners_[i].x;
    if (std::abs(corners_[i].y - place.y) < Snap) place.y = corners_[i].y;
  }
  // The rays start at chest height from the place already lined up, so a wall within reach has the
  // last word over the other corners.
  const Vector3 from = World(place) + Up * Chest;
  const Quaternion turn = Quaternion::Around(Up, zone_->node().rotation().ToEuler().y);
  for (const Vector3 way : {Right, -Right, Forward, -Forward}) {
    Physics::Hit hit;
    if (!Physics::Cast({from, turn * way}, hit, WallReach, {.triggers = Physics::Filter::Pass})) continue;
    const auto* element = hit.collider->node().Above<RuntimeMadeObject>();
    if (hit.collider->node().Above<PlayerNetworkSetup>() || (element && QueltRecords::HidesWords(*element))) continue;
    const Vector2 wall = Local(hit.point);
    (way.x != 0 ? place.x : place.y) = way.x != 0 ? wall.x : wall.y;
  }
  return place;
}

// ---- what one sees

void ZoneFloorDrawer::Redraw() {
  if (marks_) Destroy(*marks_);
  marks_ = node().AddChild("Corners");
  std::vector<Vector3> places = Places();
  for (const Vector3 place : places) {
    Node& mark = marks_->AddChild("Corner");
    mark.SetPosition(place);
    CreatorMarkers::Part(mark, Mesh::Box(), {}, {}, {0.22f, 0.06f, 0.22f}, Light);
    CreatorMarkers::Part(mark, Mesh::Box(), {}, {}, {0.3f, 0.04f, 0.3f}, CreatorUI::C(ColorRole::Accent, Accent));
  }
  if (closed_ && !places.empty()) places.push_back(places.front());
  lines_->SetPoints(std::move(places));
  ghost_->SetPoints({});
  stats_->SetText(QueltLoc::Get("zones.floor.stats",
                                {static_cast<int>(corners_.size()), Numbers::RoundToInt(Polygon::Area(corners_))}));
}

// The ghost follows the bare floor point, while a tap goes through Snapped, so the new corner may
// land slightly beside it.
void ZoneFloorDrawer::ShowGhost(Vector2 point) {
  const auto floor = corners_.empty() || closed_ ? std::nullopt : DrawingTools::FloorUnder(point);
  ghost_->SetPoints(floor ? std::vector{World(corners_.back()), *floor + Up * Lifted} : std::vector<Vector3>());
}

void ZoneFloorDrawer::OnFrame() {
  if (!zone_ || !EditMode::IsOn()) return Finish(false);
  if (Keyboard::WentDown(Key::Escape) && !Editing::EditTypingFocus::Active()) {
    Keyboard::Take(Key::Escape);
    return Finish(true);
  }
  const Mouse* mouse = Mouse::Current();
  if (Keyboard::WentDown(Key::Delete) && !Editing::EditTypingFocus::Active()) {
    Keyboard::Take(Key::Delete);  // it means a corner, not the whole zone
    if (mouse && !press_) Remove(CornerUnder(mouse->position()));
  }
  if (mouse && !press_) {
    const Vector2 pointer = mouse->position();
    const bool overUi = Editing::EditPointerOverUi::Chrome(pointer);
    const char* key = closed_ && DeviceManager::IsMobile() ? "zones.floor.tip.edit.touch"
                      : closed_                            ? "zones.floor.tip.edit"
                      : corners_.size() > 2                ? "zones.floor.tip.close"
                                                           : "zones.floor.tip.add";
    DrawingTools::ShowTip(*tip_, *canvas_, pointer, overUi ? "" : QueltLoc::Get(key));
    ShowGhost(pointer);
    if (!overUi && mouse->WentDown(Mouse::RightButton)) Remove(CornerUnder(pointer));
  }
  // Holding a corner of a closed outline removes it. The press is emptied first, so the release
  // that follows finds none and does not tap.
  if (press_ && closed_ && press_->corner != None && !press_->moved && Clock::RealTime() - press_->since >= LongPress)
    Remove(std::exchange(press_, std::nullopt)->corner);
}

// ---- the pointer in the space: while one draws, nothing else is selected or moved

bool ZoneFloorDrawer::TryPress(Vector2 point, const Camera&) {
  if (!zone_) return false;
  press_ = {.from = point, .at = point, .corner = CornerUnder(point), .since = Clock::RealTime()};
  return true;
}

void ZoneFloorDrawer::Drag(Vector2 point, const Camera&) {
  if (!press_ || !zone_) return;
  press_->at = point;
  // Once moved, a press stays moved, so coming back to its start does not turn it into a tap.
  press_->moved = press_->moved || (point - press_->from).Length() > Screen::Slip(TapPixels);
  if (!closed_ || !press_->moved || press_->corner >= corners_.size()) return;
  const auto floor = DrawingTools::FloorUnder(point);
  if (!floor) return;
  corners_[press_->corner] = Snapped(press_->corner, Local(*floor));
  Redraw();
}

// A drag changes only corners_, so one that is broken off goes back to kept_. On an open outline a
// drag does nothing.
void ZoneFloorDrawer::Release(bool completed) {
  const std::optional<Press> press = std::exchange(press_, std::nullopt);
  if (!press || !zone_) return;
  if (press->moved) {
    if (!closed_ || press->corner == None) return;
    if (completed) return Store();
    corners_ = kept_;
    Redraw();
  } else if (completed) {
    Tap(*press);
  }
}

void ZoneFloorDrawer::Tap(const Press& press) {
  if (closed_) {
    const std::optional<Edge> edge = press.corner == None ? EdgeUnder(press.at) : std::nullopt;
    if (!edge) return;
    const Vector2 corner = Snapped(None, Local(edge->place));
    // Between corners 1 and 2, after is 1 and the new one gets index 2. On the closing side of
    // four corners, after is 3 and it goes to the end.
    corners_.insert(corners_.begin() + static_cast<ptrdiff_t>(edge->after) + 1, corner);
    Store();
  } else if (press.corner == 0 && corners_.size() > 2) {
    closed_ = true;
    Store();
  } else if (const auto floor = DrawingTools::FloorUnder(press.at)) {
    corners_.push_back(Snapped(None, Local(*floor)));
  }
  Redraw();
}

// ---- changes

void ZoneFloorDrawer::Remove(size_t corner) {
  if (corner >= corners_.size()) return;
  // Store would refuse fewer than three. While the outline is open any corner may go, down to
  // none, and nothing is stored.
  if (closed_ && corners_.size() <= 3) return UI::QueltToasts::ShowKey("zones.floor.minCorners");
  corners_.erase(corners_.begin() + static_cast<ptrdiff_t>(corner));
  if (closed_) Store();
  Redraw();
}

// The longest side stays as it is. From there each next side goes along it or across, as long as it was that way.
std::vector<Vector2> ZoneFloorDrawer::Squared(const std::vector<Vector2>& corners) {
  const size_t count = corners.size();
  if (count < 4) return corners;
  const auto side = [&](size_t i) { return corners[(i + 1) % count] - corners[i % count]; };
  size_t first = 0;
  for (size_t i = 1; i < count; ++i) {
    if (side(i).Length() > side(first).Length()) first = i;
  }
  const Vector2 along = side(first) / std::max(side(first).Length(), 1e-6f), across{-along.y, along.x};
  std::vector<Vector2> squared = corners;
  // Directions and lengths come from the old corners, starting points from the squared ones, so
  // each shift carries on to the next. For (0, 0), (5, 0), (4.8, 3), (0.1, 3.2) the first side
  // leads, and the last two corners become (5, 3) and (0.3, 3).
  for (size_t i = 0; i + 1 < count; ++i) {
    const Vector2 way = side(first + i), from = squared[(first + i) % count];
    const float a = Dot(way, along), b = Dot(way, across);
    squared[(first + i + 1) % count] = from + (std::abs(a) >= std::abs(b) ? along * a : across * b);
  }
  // The side that closes the outline is nearly square to the one before it: that one ends where it is wholly so.
  Vector2& last = squared[(first + count - 1) % count];
  // In the same example end is (-4.7, 0) and gap is (-0.3, -3), so off is (-0.3, 0) and the last
  // corner moves to (0, 3).
  const Vector2 end = last - squared[(first + count - 2) % count], gap = squared[first] - last;
  const Vector2 way = end / std::max(end.Length(), 1e-6f), off = way * Dot(gap, way);
  // The corner stays where this would change its side by half the length or more, or where the
  // closing side runs at least as much along that side as across it. The closing side then remains
  // slanted.
  if (off.Length() < std::min(end.Length() / 2, (gap - off).Length())) last = last + off;
  for (Vector2& corner : squared) corner = {ZoneShape::Round(corner.x), ZoneShape::Round(corner.y)};
  return squared;
}

void ZoneFloorDrawer::SquareCorners() {
  if (corners_.size() < 3) return;
  corners_ = Squared(corners_);
  Store();
  Redraw();
}

void ZoneFloorDrawer::Store() {
  if (!zone_ || corners_.size() < 3) return;
  // Set before the change, so that Follow finds the outline equal to kept_ and does not start
  // over.
  kept_ = corners_;
  QueltRecords::Change(*zone_, [&](ZoneBlock& block) {
    block.shape.kind = ZoneShape::Floor;
    // A zone of 0.2 metres or less becomes 3 metres high; a greater height stays.
    if (block.shape.height <= LeastHeight) block.shape.height = 3;
    block.shape.SetCorners(corners_);
  });
}

}  // namespace Quelt::Creator
