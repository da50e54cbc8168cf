/*
 * Resolves the stops of a path into places and facings, builds its line from them, and draws both
 * for makers while markers are shown. A change of the block or of a linked point leads to Rebuild,
 * which makes the line anew and empties drawnSelected_; the next late frame sees that and draws.
 * The element itself is moved to the first stop only by the device that has authority over it.
 * QueltPaths, once booted, passes news of points to the paths that stop there and tells listeners
 * that something changed.
 */
#include "app/activity/paths/QueltPath.h"

#include "app/activity/flow/ThingInfo.h"
#include "app/activity/paths/MovePlan.h"
#include "app/activity/paths/QueltPoint.h"
#include "app/activity/paths/StopsInHand.h"
#include "app/interface/focus/EditMode.h"
#include "app/interface/kit/CreatorShapes.h"
#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/FadesNear.h"
#include "app/network/poses/QueltNetworkTransform.h"
#include "app/space/elements/ElementName.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "engine/physics/Collider.h"
#include "engine/render/LineRenderer.h"

namespace Quelt::Creator {

namespace {
constexpr float AboveGround = 0.05f, LineWidth = 0.07f, MayStray = 0.1f;  // metres
constexpr Color Yellow{0.98f, 0.75f, 0.14f, 1}, Dark{0.16f, 0.22f, 0.27f, 0.9f}, Ink{0.1f, 0.14f, 0.18f, 1};
}  // namespace

// ---- a stop

const char* StopDef::FaceKind() const {
  // A face is either the text for "as the point" or an object with one of two keys. If both are
  // there, the thing to look towards wins. Anything else counts as keeping the direction.
  if (!face) return FaceKeep;
  if (*face == FacePoint) return FacePoint;
  return !face->is_object()            ? FaceKeep
         : face->contains(FaceTowards) ? FaceTowards
         : face->contains(FaceAngle)   ? FaceAngle
                                       : FaceKeep;
}

// Fewer than three numbers count as no place and give the origin.
Vector3 StopDef::Own() const { return pos && pos->size() >= 3 ? Vector3{(*pos)[0], (*pos)[1], (*pos)[2]} : Vector3{}; }

void StopDef::SetOwn(Vector3 place) {
  place = MoveState::Rounded(place);
  pos = {place.x, place.y, place.z};
}

// ---- a path

Vector3 QueltPath::PositionOf(const StopDef& stop) {
  // The linked point goes before the stop's own place, which stands in while the point can't be
  // found, for instance because it hasn't arrived yet.
  const QueltPoint* point = stop.Linked() ? QueltPoints::Get(*stop.point) : nullptr;
  return point ? point->Position() : stop.Own();
}

// One place for each stop, in the same order: sending a thing off and drawing both use the index
// for the two lists.
std::vector<Vector3> QueltPath::StopPositions() const {
  std::vector<Vector3> places;
  for (const StopDef& stop : block().stops) places.push_back(PositionOf(stop));
  return places;
}

// NoFace is the answer wherever a direction can't be told: a missing point or thing, or an angle
// that isn't a number.
float QueltPath::FaceAngle(const StopDef& stop) const {
  const std::string_view kind = stop.FaceKind();
  if (kind == StopDef::FacePoint) {
    const QueltPoint* point = stop.Linked() ? QueltPoints::Get(*stop.point) : nullptr;
    return point ? point->Yaw() : MoveState::NoFace;
  }
  if (kind == StopDef::FaceAngle) {
    const Json& angle = PartOf(*stop.face, StopDef::FaceAngle);
    return angle.is_number() ? angle.get<float>() : MoveState::NoFace;
  }
  if (kind != StopDef::FaceTowards) return MoveState::NoFace;
  const Node* thing = ThingInfo::Find(AsText(PartOf(*stop.face, StopDef::FaceTowards)).value_or(""));
  if (!thing) return MoveState::NoFace;
  // Seen from the stop, not from whoever walks there, and level, so a thing high up doesn't tilt
  // the look. Within a centimetre of the stop, sideways, there is no direction to take (0.01
  // squared is 0.0001).
  Vector3 way = thing->position() - PositionOf(stop);
  way.y = 0;
  return way.LengthSquared() > 0.0001f ? Quaternion::Looking(way).ToEuler().y : MoveState::NoFace;
}

void QueltPath::OnBlock() {
  if (auto* traits = node().Get<QueltElementTraits>()) traits->Wear();
  node().Need<StopsInHand>();
  Rebuild();
  // The first block only shows the path as it is, and listens once for a change of language. From
  // the second on, a block is a change, and the element may have to follow its first stop.
  if (std::exchange(here_, true)) return FollowFirstStop();
  UI::QueltLoc::Changed().Listen(this, &QueltPath::Rebuild);  // its name is drawn
}

void QueltPath::Rebuild() {
  std::vector<Vector3> places = StopPositions();
  line_ = std::nullopt;
  // A line needs two places. With fewer it stays empty, and Draw uses the stops themselves.
  if (places.size() > 1) line_ = PathLine::Build(std::move(places), block().shape, block().repeat == PathBlock::Loop);
  drawnSelected_ = std::nullopt;
  QueltPaths::Tell();
}

void QueltPath::Highlight(int stop) {
  // Counted from 0. A number that belongs to no stop lights none.
  if (std::exchange(highlighted_, stop) != stop) drawnSelected_ = std::nullopt;
}

// ---- what its makers see of it

void QueltPath::OnLateFrame() {
  const bool editing = CreatorMarkers::Shown();
  if (editing_ != editing) Show(editing);
  if (!editing) return;
  const bool selected = QueltEditPresenter::IsSelected(node());
  // An empty drawnSelected_ equals neither true nor false, so emptying it is how the other methods
  // ask for a new drawing.
  if (drawnSelected_ != selected) Draw(selected);
}

void QueltPath::Show(bool editing) {
  editing_ = editing;
  // Outside editing the path's colliders are off, so it can't be hit or stand in anybody's way.
  for (Collider* collider : node().AllBelow<Collider>()) collider->SetEnabled(editing);
  if (drawing_) drawing_->SetActive(editing);
}

void QueltPath::Draw(bool selected) {
  drawnSelected_ = selected;
  if (drawing_) Destroy(*drawing_);
  drawing_ = node().AddChild("PathDrawing");
  drawing_->Add<QueltTraitsExempt>();
  // Its stops are places in the world, whatever became of the element. While a maker drags it, all of it goes along.
  const Vector3 scale = node().worldScale();
  // Undoes the element's scale, so that lines and discs keep their size: a scale of 2 gives 0.5.
  // The lower bound keeps a scale of 0 from dividing by zero.
  const auto share = [](float by) { return 1 / std::max(std::abs(by), 0.0001f); };
  drawing_->SetLocalScale({share(scale.x), share(scale.y), share(scale.z)});
  drawing_->SetRotation({});

  const Color theme = CreatorMarkers::Theme(UI::ColorRole::Warning, Yellow);
  const Color colour = selected ? theme : theme.WithAlpha(0.75f);
  const std::vector<Vector3> stops = StopPositions();
  std::vector<Vector3> points = line_ ? line_->Drawn() : stops;
  // Relative to the drawing, since the line isn't drawn in world coordinates and so goes along in
  // a drag. A stop at (3, 0, 2) with the drawing at (1, 0, 0) becomes (2, 0.05, 2).
  for (Vector3& point : points) point = point + Up * AboveGround - drawing_->position();
  LineRenderer& line = CreatorMarkers::Line(*drawing_, colour, LineWidth);
  LineRenderer::Look look = line.look();
  look.inWorld = false;
  line.SetLook(look);
  line.SetPoints(std::move(points));
  for (size_t i = 0; i < stops.size(); ++i) DrawStop(i, stops[i], colour);
  if (selected) return;
  // On a path that isn't selected the stops get FadesNear; the line, a child of the same drawing,
  // is left out.
  for (Node* mark : drawing_->children()) {
    if (mark != &line.node()) mark->Add<FadesNear>();
  }
}

void QueltPath::DrawStop(size_t index, Vector3 place, Color colour) {
  const bool linked = block().stops[index].Linked();
  const std::string number = std::to_string(index + 1);
  Node& mark = drawing_->AddChild("Stop" + number);
  mark.SetPosition(place);
  const bool isChosen = static_cast<int>(index) == highlighted_;
  // The highlighted stop comes first, then the path's colour for one linked to a point, and dark
  // for one with a place of its own.
  const Color disc = isChosen ? CreatorMarkers::Theme(UI::ColorRole::Accent, {0, 1, 1, 1}) : linked ? colour : Dark;
  CreatorMarkers::Part(mark, Mesh::Cylinder(), {0, 0.04f, 0}, {}, {0.36f, 0.02f, 0.36f}, disc);
  CreatorMarkers::Ring(mark, 0.2f, 0.04f, colour).SetLocalPosition({0, 0.06f, 0});
  // On a disc of its own: by itself, one couldn't read a number before a thing of its colour.
  ElementText& words = CreatorMarkers::Label(mark, number, {0, 0.45f, 0}, 2.2f);
  // The arrows of a chosen path stand at its first stop.
  if (index == 0 && drawnSelected_ == true) words.node().SetLocalPosition(Right * -0.24f);
  // Dark writing on the bright discs, the path's colour on the dark one.
  words.SetColor(isChosen || linked ? Ink : colour);
  Image& plate = UI::QueltUIFactory::Rect(words.node(), "Plate").node().Add<Image>();
  plate.SetSprite(CreatorShapes::Disc()).SetColor(disc.WithAlpha(1));
  plate.pointerTarget = false;
  plate.box().SetAnchors({0.5f, 0.5f}).SetPivot({0.5f, 0.5f}).SetAnchoredPosition({});
  plate.box().SetSize(Vector2{1, 1} * (1.5f * words.label->format().size));
  plate.node().SetIndex(0);  // behind the number
  if (index == 0) CreatorMarkers::Name(mark, UI::QueltDefaultNames::Show(Name()), {0, 0.95f, 0}, 1.5f);
}

// An element is looked for where its path begins. Only who changes the path takes it there: to look at one is no
// change.
void QueltPath::FollowFirstStop() {
  // Outside edit mode the element stays put, even if its first stop has moved.
  if (block().stops.empty() || !EditMode::IsOn()) return;
  const Vector3 first = PositionOf(block().stops.front());
  // Up to 10 cm off is left alone, so small differences don't send the element moving.
  if (Distance(first, node().position()) <= MayStray) return;
  auto* sync = node().Get<QueltNetworkTransform>();
  // Only the device with authority moves it, and not out of somebody's hand.
  if (!sync || !sync->HasAuthority() || sync->IsHeld()) return;
  sync->MoveTo(first, node().rotation(), node().localScale());
  // The drawing hangs on the element and went along, while the stops stayed where they are in the
  // world. It has to be made again.
  drawnSelected_ = std::nullopt;
}

void QueltPath::OnDestroy() {
  if (drawing_) Destroy(*drawing_);
  QueltPaths::Tell();
}

// ---- all of them

void QueltPaths::Tell() {
  // Raised before the listeners are called, so they already see the new number.
  ++Version.Get();
  Changed.Get()();
}

namespace {
bool StopsAt(const QueltPath& path, const std::string& point) {
  // A stop without a point has no value here and matches no id.
  return std::ranges::any_of(path.block().stops, [&](const StopDef& stop) { return stop.point == point; });
}
}  // namespace

void QueltPaths::PointMoved(const QueltPoint& point) {
  const auto* pose = point.node().Get<QueltNetworkTransform>();
  // If play has displaced the point, the line follows it, but the element stays: that is no change
  // to the path.
  const bool byPlay = pose && pose->IsDisplaced();
  for (QueltPath* path : All()) {
    if (!StopsAt(*path, point.Id())) continue;
    path->Rebuild();
    if (!byPlay) path->FollowFirstStop();
  }
  // Also when no path stops there. Each rebuild has told already, so two paths make three calls,
  // and listeners should bear being called repeatedly.
  Tell();
}

namespace {
// Tasks, characters, films and whatever else keeps the point's number among its settings.
std::string ThingsWith(const QueltPoint& point) {
  // With its quotation marks, so that the id 12 isn't found inside "123".
  const std::string number = '"' + point.Id() + '"';
  std::vector<std::string> names;
  for (const RuntimeMadeObject* element : RuntimeMadeObject::All.Get()) {
    // The point itself doesn't count as a use, and paths are left out because UsedBy counts them
    // on its own.
    if (element == &point.element() || element->node().Get<QueltPath>()) continue;
    if (element->CurrentProps().find(number) != std::string::npos) names.push_back(ElementName::Shown(*element));
  }
  return Text::Join(names, ", ");
}
}  // namespace

void QueltPaths::Boot() {
  usedByMore->push_back(&ThingsWith);
  QueltPoint::Moved->Listen(Action<QueltPoint&>([](QueltPoint& point) { PointMoved(point); }));
  // Points come in any order, also after the paths that stop there.
  QueltRecords::Changed->Listen(Action<std::string_view, RuntimeMadeObject&>([](auto kind, RuntimeMadeObject& element) {
    if (kind != QueltPoint::Kind) return;
    for (QueltPath* path : All()) {
      // Rebuilds without taking the element along: a point that arrives late is no change made to
      // the path.
      if (StopsAt(*path, element.objectApiID)) path->Rebuild();
    }
  }));
}

std::vector<std::string> QueltPaths::UsedBy(const QueltPoint& point) {
  std::vector<std::string> uses;
  // A path that stops at the point twice counts once.
  const auto paths = std::ranges::count_if(All(), [&](const QueltPath* path) { return StopsAt(*path, point.Id()); });
  if (paths > 0)
    uses.push_back(UI::QueltLoc::Plural("paths.usedBy.paths", static_cast<int>(paths), {std::to_string(paths)}));
  for (const auto& more : usedByMore.Get()) {
    // A source with nothing to say gives an empty text, which is left out.
    if (std::string use = more(point); !use.empty()) uses.push_back(std::move(use));
  }
  return uses;
}

}  // namespace Quelt::Creator
