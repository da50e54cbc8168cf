#include "app/making/toolbox/QueltSpawnGhost.h"

#include <algorithm>
#include <array>

#include "app/files/downloads/CacheSystem.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/RestingPlace.h"
#include "app/making/editing/handles/EditGizmoDrag.h"
#include "app/making/editing/handles/EditSurfaceSnap.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/making/toolbox/QueltGhostBody.h"
#include "app/making/toolbox/QueltSpawnLanding.h"
#include "app/making/toolbox/QueltSpawnSizing.h"
#include "app/making/toolbox/ToolboxTiles.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/pointing/QueltViewer.h"
#include "app/space/nodes/EditBounds.h"
#include "base/AlongGround.h"
#include "engine/device/Texture.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Scene.h"

using namespace Quelt::Editing;
using Quelt::Creator::CreatorEdit, Quelt::UI::QueltObjectKinds, Quelt::UI::QueltThemes;

QueltSpawnGhost& QueltSpawnGhost::Make(const ToolBoxBTN& tile, const Own<Texture>& poster) {
  Node& node = Scenes::Active().Add("QueltSpawnGhost");
  node.Add<EditExcludeFromBounds>();
  auto& ghost = node.Add<QueltSpawnGhost>();
  Instance = ghost;
  ghost.spot_.size = QueltSpawnSizing::Target(&tile);
  ghost.spot_.readable = TileSpawner::IsFlat(tile.objtype);
  if (tile.scale > 0) ghost.scale_ = tile.scale;
  ghost.Embody(tile, poster);
  node.SetActive(false);  // until it is known where
  return ghost;
}

void QueltSpawnGhost::Embody(const ToolBoxBTN& tile, const Own<Texture>& poster) {
  const QueltObjectKinds::Kind kind = QueltObjectKinds::OfTool(tile.objtype);
  const Color colour = QueltObjectKinds::Colour(kind, QueltThemes::Current());
  if (const ToolboxTiles::Tile* own = ToolboxTiles::Of(tile); own && own->standsOnTables) {
    box_ = QueltGhostBody::Marker(node(), colour);  // not as large as the table
    return;
  }
  const bool model = kind == QueltObjectKinds::Kind::Model || kind == QueltObjectKinds::Kind::Environment;
  CacheSystem* files = CacheSystem::Instance.Get();
  const std::string path = model && files && !tile.link.empty() ? files->isFileExists(tile.link) : "";
  QueltObjectKinds::Shape shape;
  ToolBoxBTN plain = tile;
  if (tile.builtinIndex >= 0) plain.link.clear();  // its file is that shape
  if (!path.empty()) {
    const Action<const Bounds&> measured(this, [this](const Bounds& box) {
      node().SetLocalScale(node().localScale() * scale_);
      box_ = {box.min * scale_, box.max * scale_};
    });
    QueltGhostBody::Fill(Ref<Node>(node()), path, spot_.size, measured).Forget();
  } else if (QueltObjectKinds::TryShape(&plain, shape)) {
    box_ = QueltGhostBody::Solid(node(), shape, colour, spot_.size);
  } else if (spot_.size > 0) {
    box_ = QueltGhostBody::Panel(node(), poster, colour, spot_.size);
    faces_ = !spot_.readable;  // the picture of something solid
    if (faces_) box_ = {One * (spot_.size / -2), One * (spot_.size / 2)};
  } else {
    box_ = QueltGhostBody::Marker(node(), colour);
  }
}

namespace {

// A wall holds what hangs at it; a lamp is too small to hold an armchair.
bool Holds(const CreatorEdit::Met& met, Vector3 size) {
  constexpr float Floor = 0.7f, Near = 0.1f;  // of the normal; metres
  if (met.normal.y > Floor) return true;
  const Vector3 across = Cross(met.normal, std::abs(met.normal.y) > Floor ? Forward : Up).Unit();
  const Vector3 along = Cross(across, met.normal);
  const float reach = std::max({size.x, size.y, size.z}) / 4;
  return std::ranges::all_of(std::array{across, -across, along, -along}, [&](Vector3 side) {
    const Vector3 from = met.point + side * reach + met.normal * Near;
    return CreatorEdit::Meet({from, -met.normal}, Near * 2, true).has_value();
  });
}

// Whoever lets something small go at the edge of a table means its top.
CreatorEdit::Surface TopAbove(const CreatorEdit::Met& met, Vector3 size) {
  constexpr float Small = 0.5f, Edge = 0.15f, Inside = 0.08f, Flat = 0.7f;  // metres; of the normal
  if (std::max(size.x, size.z) > Small || std::abs(met.normal.y) > Flat) return {};
  const Ray down{met.point + Up * Edge - AlongGround(met.normal).Unit() * Inside, -Up};
  const CreatorEdit::Surface top = CreatorEdit::Meet(down, Edge, true);
  return top && top->normal.y > Flat && top->point.y >= met.point.y ? top : CreatorEdit::Surface();
}

}  // namespace

void QueltSpawnGhost::Aim(Vector2 pixel) {
  const Camera* view = QueltViewer::Camera();
  if (!view) return;
  const Ray ray = view->Through(pixel);
  CreatorEdit::Surface met = CreatorEdit::Meet(ray, Reach, true);
  // Where its true size is known, a chair stands before the wall and beside the table, and a clock hangs with its face
  // to the room.
  const bool isMadeSo =
      !spot_.readable && spot_.size == 0 && (RestingPlace::IsMadeToStand(box_) || RestingPlace::IsMadeToHang(box_));
  const RestingPlace::Thing thing{
      .pose = {{}, {}, One}, .box = box_, .level = CreatorEdit::Here().place.y, .isNew = true};
  const CreatorEdit::Surface top = met && !spot_.readable ? TopAbove(*met, box_.size()) : CreatorEdit::Surface();
  const auto stands = isMadeSo && !top ? RestingPlace::Along(ray, ray, thing) : std::nullopt;
  if (top) {
    met = top;
  } else if (stands && stands->hangs) {
    if (met) met->normal = *stands->hangs;
  } else if (stands) {
    const Vector3 middle = stands->pose.Position + stands->pose.Rotation * box_.center();
    met = {Vector3{middle.x, stands->level, middle.z}, Up};
  } else if (met && !spot_.readable && !Holds(*met, box_.size())) {
    const Vector3 beside = met->point + met->normal * (std::max(box_.size().x, box_.size().z) / 2);
    met = {CreatorEdit::Floor(beside, 0), Up};
  }
  EditPose pose{ray.At(Fallback), stands ? stands->pose.Rotation : Quaternion(), One * scale_};
  const Vector3 away = AlongGround(ray.direction);
  if (spot_.readable && away.LengthSquared() > 0.0001f) pose.Rotation = Quaternion::Looking(away.Unit());
  spot_.onFloor.reset();
  if (met) {
    Vector3 point = met->point;
    const QueltEditPresenter* editing = QueltEditPresenter::Instance.Get();
    const bool steps = editing && EditSurfaceSnap::ToGrid() && met->normal.y > 0.7f;
    if (steps) {
      const float step = editing->Input().Handles.PositionStep;
      point = {SnapTo(point.x, step), point.y, SnapTo(point.z, step)};
    }
    spot_.onFloor = point;
    spot_.outwards = met->normal;
    QueltSpawnLanding::Rest(pose, box_, point, met->normal);
  }
  spot_.pose = pose;
  aimed_ = true;
  if (!node().active()) node().SetActive(true);
  node().SetPosition(pose.Position);
  node().SetRotation(faces_ && away.LengthSquared() > 0.0001f ? Quaternion::Looking(away.Unit()) : pose.Rotation);
}

SpawnSpot QueltSpawnGhost::Spot() const { return spot_; }
