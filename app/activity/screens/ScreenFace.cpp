/*
 * Works out where the glass of a screen lies on a thing and which side of the thing suits it. Of
 * takes a box in the thing's own frame, such as LocalBounds gives, lets SideOf choose normal and
 * axes, and turns them into a place, a rotation and a size in the world. The other methods deal in
 * the face names of ScreenBlock. All of them count Forward as the front and Right as the right of
 * the thing's own frame, and must go on agreeing on that.
 */
#include "app/activity/screens/ScreenFace.h"

#include "app/interface/kit/EditMarks.h"
#include "app/interface/kit/QueltParts.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "app/space/nodes/DrawingFace.h"
#include "engine/interface/graphics/SpriteRenderer.h"

namespace Quelt::Creator {

namespace {

struct Side {
  Vector3 normal, up;
  int across, high;  // the axes along which it is measured
};

Side SideOf(std::string_view face, Vector3 size) {
  // Auto takes the larger of the two upright faces: at 0.1 wide, 2 high and 3 deep, 0.2 against 6
  // gives the right side. Equal areas give the front, as does a name not known below.
  if (face == ScreenBlock::Auto) face = size.x * size.y >= size.z * size.y ? ScreenBlock::Front : ScreenBlock::Right;
  if (face == ScreenBlock::Back) return {-Forward, Up, 0, 1};
  if (face == ScreenBlock::Left) return {-Right, Up, 2, 1};
  if (face == ScreenBlock::Right) return {Right, Up, 2, 1};
  if (face == ScreenBlock::Top) return {Up, Forward, 0, 2};
  return {Forward, Up, 0, 1};
}

Vector3 WorldSize(const Node& thing, const Bounds& box) {
  // A mirrored thing has a negative scale, but its size must stay positive.
  const Vector3 size = box.size() * thing.worldScale();
  return {std::abs(size.x), std::abs(size.y), std::abs(size.z)};
}

const char* SideOf(const DrawingFace& board, const Node& thing) {
  // Only x and z are compared, so a board that lies flat still counts as one of the four upright
  // sides.
  const Vector3 normal = thing.world().Inverse().Direction(board.node().rotation() * -Forward);
  if (std::abs(normal.x) > std::abs(normal.z)) return normal.x < 0 ? ScreenBlock::Left : ScreenBlock::Right;
  return normal.z < 0 ? ScreenBlock::Back : ScreenBlock::Front;
}

}  // namespace

ScreenFace ScreenFace::Of(const Node& thing, const Bounds& box, const ScreenBlock& block) {
  const Vector3 size = WorldSize(thing, box);
  const Side side = SideOf(block.face, size);
  const Vector3 normal = (thing.rotation() * side.normal).Unit(), up = (thing.rotation() * side.up).Unit();
  // In the thing's own units, as the scale comes in with world(). For a box 0.4 deep, picZ 0 gives
  // 0.2, the face itself; 0.5 gives 0, the middle; 1 gives -0.2, the far side.
  const float depth = (1 - 2 * Clamp01(block.picZ)) * std::abs(Dot(box.size(), side.normal)) / 2;
  const float width = size[side.across], height = size[side.high];

  ScreenFace face{.turn = Quaternion::Looking(-normal, up)};
  // The shift across follows the right hand of somebody looking at the face: picX 0.25 on a face 2
  // m wide moves it 0.5 m. The limit of half a face keeps the picture's middle on it.
  face.place = thing.world().Point(box.center() + side.normal * depth) + normal * InFront +
               face.turn * Vector3{std::clamp(block.picX, -0.5f, 0.5f) * width, 0, 0} +
               up * (std::clamp(block.picY, -0.5f, 0.5f) * height);
  const auto share = [](float wanted) { return std::clamp(wanted, 0.05f, 3.0f); };
  face.size = {std::max(share(block.Width()) * width, Least), std::max(share(block.Height()) * height, Least)};
  return face;
}

Bounds ScreenFace::LocalBounds(const Node& thing) {
  Bounds box;
  const Matrix4 into = thing.world().Inverse();
  for (const Renderer* part : UI::QueltParts::Renderers(&thing)) {
    if (!part->mesh() || part->node().Get<EditExcludeFromBounds>() || part->node().Above<EditNoOutline>() ||
        !RuntimeMadeObject::Holds(thing, *part))
      continue;
    box.Add(part->mesh()->bounds.Transformed(into * part->node().world()));
  }
  // A thing that draws nothing gets a cube of one unit, so that a face on it still has a size.
  return box.Empty() ? Bounds{One * -0.5f, One * 0.5f} : box;
}

Bounds ScreenFace::LocalBounds(const Node& thing, const DrawingFace& board) {
  const auto* shown = board.node().Get<Renderer>();
  const Bounds flat = shown && shown->mesh() ? shown->mesh()->bounds : Bounds{{-0.5f, -0.5f, 0}, {0.5f, 0.5f, 0}};
  return flat.Transformed(thing.world().Inverse() * board.node().world());
}

DrawingFace* ScreenFace::DrawingFaceOn(const Node& thing, std::string_view face) {
  const std::vector<DrawingFace*> boards = thing.AllBelow<DrawingFace>();
  const auto there = std::ranges::find_if(boards, [&](const DrawingFace* one) { return face == SideOf(*one, thing); });
  return there == boards.end() ? nullptr : *there;
}

const char* ScreenFace::FaceToward(const Node& thing, Vector3 viewer) {
  if (const auto* board = thing.Below<DrawingFace>()) return SideOf(*board, thing);
  const Vector3 size = WorldSize(thing, LocalBounds(thing)), from = thing.world().Inverse().Point(viewer);
  // A thing much thinner one way shows only its broad faces: 1 wide and 3 deep gives left or
  // right, 3 wide and 1 deep front or back, wherever the viewer stands. At 2 by 2 the viewer
  // decides: x 3 and z 1 is from the side.
  const bool fromTheSide = size.x < size.z / 2 || (size.z >= size.x / 2 && std::abs(from.x) > std::abs(from.z));
  if (fromTheSide) return from.x < 0 ? ScreenBlock::Left : ScreenBlock::Right;
  return from.z < 0 ? ScreenBlock::Back : ScreenBlock::Front;
}

const char* ScreenFace::VisibleSide(const Node& thing) {
  float sum = 0;
  const Matrix4 into = thing.world().Inverse();
  for (const Renderer* part : UI::QueltParts::Renderers(&thing)) {
    const Matrix4 place = into * part->node().world();
    if (dynamic_cast<const SpriteRenderer*>(part)) {
      // A sprite looks against its Forward, so an unturned one adds -1 and speaks for the back. A
      // mesh adds the z of each of its normals: four that point to -z make -4. If nothing is
      // counted, the sum of 0 means front.
      sum -= place.Direction(Forward).z;
    } else if (part->mesh() && part->mesh()->readable()) {
      for (const Vector3& normal : part->mesh()->normals) sum += place.Direction(normal).z;
    }
  }
  return sum >= 0 ? ScreenBlock::Front : ScreenBlock::Back;
}

}  // namespace Quelt::Creator
