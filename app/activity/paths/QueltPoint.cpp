/*
 * Shows a point to those who edit the space and, if its block asks for it, a simpler mark in play,
 * and writes changed settings back to the element. OnLateFrame drives the display: it compares the
 * editing state with the one last applied, and Show builds the marker or the mark when first
 * needed. While editing, each frame also straightens the marker, restyles it and reports movement
 * through Moved. OnBlock clears the applied state, so that new settings take effect on the next
 * late frame. The functions of QueltPoints at the end filter and sort what All gives.
 */
#include "app/activity/paths/QueltPoint.h"

#include "app/activity/paths/QueltPath.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/handles/EditGizmoView.h"
#include "app/making/panels/CreatorMarkers.h"
#include "app/making/panels/FadesNear.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "app/space/elements/QueltBlob.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/media/QueltElementTraits.h"
#include "app/space/nodes/QueltTraitsExempt.h"
#include "base/Text.h"
#include "engine/physics/Collider.h"
#include "engine/render/Camera.h"

namespace Quelt::Creator {

namespace {
constexpr float Disc = 0.45f, StoodOn = 0.6f;  // metres
constexpr Color Accent{0.13f, 0.83f, 0.93f, 1}, Success{0.2f, 0.83f, 0.6f, 1}, Usual{0.71f, 0.78f, 0.84f, 1};

bool StandsAt(const PlayerNetworkSetup* player, Vector3 place) {
  return player && Distance(player->node().position(), place) < StoodOn;
}

// Also whoever flies close by and doesn't see their own body: at the edge of their picture, the mark would be a stain.
bool SomebodyStandsAt(Vector3 place) {
  return std::ranges::any_of(*PlayerNetworkSetup::Live,
                             [&](const Ref<PlayerNetworkSetup>& one) { return StandsAt(one.Get(), place); });
}
}  // namespace

// Turns the older flag into a block that holds only spawn, the counterpart of the flag that Save
// writes beside the block. Whatever doesn't equal true gives a null Json.
Json QueltPoint::FromOlder(const Json& properties) {
  return PartOf(properties, "spawnpoint") == true ? Json{{"spawn", true}} : Json();
}

// Older readers know places of arrival by a property of its own.
void QueltPoint::Save(const PointBlock& changed) {
  element().WhenKnown({this, [this, changed] {
                         // The properties are read when this callback runs, not when Save is
                         // called, so that the blob written back starts from the current ones.
                         Json properties = QueltBlob::Parse(element().CurrentProps());
                         Draft<PointBlock> draft(block());
                         *draft = changed;
                         properties[Kind] = draft.Onto(PartOf(properties, Kind));
                         if (changed.spawn)
                           properties["spawnpoint"] = true;
                         else
                           properties.erase("spawnpoint");
                         element().SetElementBlob(QueltBlob::Write(properties));
                       }});
}

void QueltPoint::OnBlock() {
  // An empty optional differs from both true and false, so the next late frame calls Show again
  // and a changed shown flag takes effect.
  editing_ = std::nullopt;
  if (auto* traits = node().Get<QueltElementTraits>()) traits->Wear();
  const std::string name = UI::QueltDefaultNames::Show(Name());
  if (label_) label_->SetText(name);
  if (markLabel_) markLabel_->SetText(name);
}

void QueltPoint::OnLateFrame() {
  const bool editing = CreatorMarkers::Shown();
  if (editing_ != editing) Show(editing);
  if (mark_ && mark_->active()) {
    Place(*mark_);
    // Only one's own player hides this name, while the editing marker gives way to any live
    // player.
    markLabel_->node().SetActive(!StandsAt(PlayerNetworkSetup::Instance.Get(), Position()));
  }
  if (!editing) {
    // Forgetting the pose keeps a move made in play from being reported once editing starts again.
    last_ = std::nullopt;
    return;
  }
  Place(*marker_);
  ShowMarker();
  NoteMove();
}

// It is a quiet sign on the floor, gone where somebody stands and right before the eye. Once it is selected, it shows
// how high a person is there.
void QueltPoint::ShowMarker() {
  constexpr float Quiet = 0.6f;                         // how solid it is from afar
  constexpr float Pixels = 130;                         // across, on a screen 1080 pixels high: from near, it shrinks
  constexpr float OverGround = 0.35f, OverBody = 2.5f;  // metres: of the name
  const Camera* view = Camera::Main();
  const bool selected = QueltEditPresenter::IsSelected(node());
  // Without a camera the distance counts as exactly Whole, which hides the name, since that needs
  // more than Whole.
  const float away = view ? Distance(view->node().position(), Position()) : FadesNear::Whole;
  float solid = 1, size = 1;
  if (!selected) {
    solid = SomebodyStandsAt(Position()) ? 0 : Quiet * FadesNear::Solid(away);
    // The metres that the pixels cover at this place, divided by the disc's width of 0.9, give the
    // scale. If 130 pixels cover 0.45 m, the sign is drawn at half size; where they cover more
    // than 0.9 m, it stays at 1.
    if (view) size = std::min(Editing::EditGizmoView::MetresFor(*view, Position(), Pixels) / (2 * Disc), 1.0f);
  }
  body_->SetActive(selected);
  ground_->SetActive(solid > 0);
  ground_->SetLocalScale({size, 1, size});
  label_->node().SetActive(solid > 0 && away > FadesNear::Whole);
  label_->node().parent()->SetLocalPosition(Up * (selected ? OverBody : OverGround));
  const Color colour = MarkerColour().WithAlpha(solid);
  // This runs each frame, so the parts are tinted only when colour or solidity has changed.
  if (std::exchange(colour_, colour) == colour) return;
  for (const auto& [part, alpha] : parts_) {
    // Each part keeps its own share of the whole: the disc with 0.55 ends at 0.33 when solid is
    // 0.6.
    if (part) CreatorMarkers::Tint(*part, colour.WithAlpha(alpha * solid));
  }
}

// Compares with the pose last reported, not with that of the frame before, so that a slow drag
// adds up until it passes 1 mm (1e-6 is its square) or 0.05 degrees. The first call after editing
// starts only stores the pose. Wrapping the difference makes 179 to -179 degrees count as a turn
// of 2, not of 358.
void QueltPoint::NoteMove() {
  const std::pair now(Position(), Yaw());
  const std::pair before = last_.value_or(now);
  if (!last_) last_ = now;
  if ((now.first - before.first).LengthSquared() <= 1e-6f && std::abs(WrapDegrees(now.second - before.second)) <= 0.05f)
    return;
  last_ = now;
  Moved.Get()(*this);
}

void QueltPoint::Show(bool editing) {
  editing_ = editing;
  if (editing && !marker_) BuildMarker();
  if (marker_) marker_->SetActive(editing);
  const bool marked = !editing && block().shown;
  if (marked && !mark_) BuildMark();
  if (mark_) mark_->SetActive(marked);
  // Colliders are on only while editing, so that in play the point stands in nobody's way.
  for (Collider* collider : node().AllBelow<Collider>()) collider->SetEnabled(editing);
}

Color QueltPoint::MarkerColour() const {
  if (QueltEditPresenter::IsSelected(node())) return CreatorMarkers::Theme(UI::ColorRole::Accent, Accent);
  return block().spawn ? CreatorMarkers::Theme(UI::ColorRole::Success, Success)
                       : CreatorMarkers::Theme(UI::ColorRole::TextSecondary, Usual);
}

// Upright and as large as ever, however the element is tilted or stretched.
void QueltPoint::Place(Node& marker) const {
  const Vector3 scale = node().worldScale();
  // The reciprocal cancels the element's own scale: stretched to 2, its marker gets 0.5. The lower
  // bound avoids a division by zero when an axis is flattened.
  const auto share = [](float by) { return 1 / std::max(std::abs(by), 0.0001f); };
  marker.SetLocalScale({share(scale.x), share(scale.y), share(scale.z)});
  marker.SetRotation(Facing());
}

void QueltPoint::BuildMarker() {
  marker_ = node().AddChild("PointMarker");
  marker_->Add<QueltTraitsExempt>();
  // No real colour has a negative red, so the next ShowMarker sees a change and tints the new
  // parts.
  colour_ = {-1, 0, 0, 0};
  parts_.clear();
  const auto part = [&](Node& parent, const Own<Mesh>& shape, Vector3 at, float turned, Vector3 size, float alpha) {
    Node& made = CreatorMarkers::Part(parent, shape, at, Quaternion::Around(Up, turned), size, Usual);
    parts_.emplace_back(made.Get<Renderer>(), alpha);
  };
  Node &ground = marker_->AddChild("Ground"), &body = marker_->AddChild("Body");
  ground_ = ground;
  body_ = body;
  part(ground, Mesh::Cylinder(), {0, 0.01f, 0}, 0, {2 * Disc, 0.01f, 2 * Disc}, 0.55f);
  // The three boxes form an arrow along the local z axis, which Place turns to where one looks.
  part(ground, Mesh::Box(), {0, 0.02f, 0.55f}, 0, {0.1f, 0.02f, 0.35f}, 0.9f);
  part(ground, Mesh::Box(), {-0.07f, 0.02f, 0.72f}, 45, {0.08f, 0.02f, 0.26f}, 0.9f);
  part(ground, Mesh::Box(), {0.07f, 0.02f, 0.72f}, -45, {0.08f, 0.02f, 0.26f}, 0.9f);
  part(body, Mesh::Capsule(), {0, 0.9f, 0}, 0, {0.42f, 0.85f, 0.42f}, 0.2f);
  label_ = CreatorMarkers::Name(*marker_, UI::QueltDefaultNames::Show(Name()), {}, 1.6f);
  // Whoever looks at what they have just selected measures it.
  QueltEditPresenter::Ensure().Session().SelectionChanged.Listen(this, [this](Editing::IEditTarget*) {
    if (marker_->active()) ShowMarker();
  });
  UI::QueltLoc::Changed().Listen(this, &QueltPoint::OnBlock);
}

void QueltPoint::BuildMark() {
  mark_ = node().AddChild("PointShown");
  mark_->Add<QueltTraitsExempt>();
  Node& ring = CreatorMarkers::Ring(*mark_, Disc, 0.05f,
                                    CreatorMarkers::Theme(UI::ColorRole::Accent, {0, 1, 1, 1}).WithAlpha(0.8f));
  ring.SetLocalPosition({0, 0.02f, 0});
  markLabel_ = CreatorMarkers::Name(*mark_, UI::QueltDefaultNames::Show(Name()), {0, 0.35f, 0}, 1.4f);
  UI::QueltLoc::Changed().Listen(this, &QueltPoint::OnBlock);
}

void QueltPoint::OnDestroy() {
  // If the element outlives this component, the added nodes would otherwise stay behind, and its
  // colliders would stay off after play.
  if (marker_) Destroy(*marker_);
  if (mark_) Destroy(*mark_);
  for (Collider* collider : node().AllBelow<Collider>()) collider->SetEnabled(true);
}

// ---- all of them

std::vector<QueltPoint*> QueltPoints::InGroup(std::string_view group) {
  // An empty group gives the points that have none.
  std::vector<QueltPoint*> all = All();
  std::erase_if(all, [&](const QueltPoint* one) { return one->block().group != group; });
  return all;
}

std::vector<QueltPoint*> QueltPoints::TeleportList() {
  std::vector<QueltPoint*> all = All();
  std::erase_if(all, [](const QueltPoint* one) { return !one->block().teleport; });
  // Names decide only within a group, and the stable sort leaves equal entries in the order of
  // All.
  std::ranges::stable_sort(all, [](const QueltPoint* a, const QueltPoint* b) {
    const int groups = Text::Order(a->block().group, b->block().group);
    return groups != 0 ? groups < 0 : Text::Order(a->Name(), b->Name()) < 0;
  });
  return all;
}

std::vector<std::string> QueltPoints::Groups() {
  std::vector<std::string> groups;
  const auto add = [&](const std::string& group) {
    if (!group.empty() && std::ranges::none_of(groups, [&](auto& one) { return Text::EqualIgnoringCase(one, group); }))
      groups.push_back(group);
  };
  // Points are added before paths and the first spelling stays: Hall from a point is kept, and
  // hall from a path is then dropped.
  for (const QueltPoint* point : All()) add(point->block().group);
  for (const QueltPath* path : QueltPaths::All()) add(path->block().group);
  std::ranges::sort(groups, [](auto& a, auto& b) { return Text::Order(a, b) < 0; });
  return groups;
}

}  // namespace Quelt::Creator
