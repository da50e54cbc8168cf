/*
 * Keeps a thing under the pointer as it was grabbed, by remembering how far its foot and back were
 * from the pointer on the screen. Each To sends rays through the pointer plus these offsets and
 * picks one of three ways: at a fixed height in the air, on its old level behind things that cover
 * it, or to the place that RestingPlace finds along the rays. The last way stores what it found,
 * and the next call starts from there.
 */
#include "app/making/editing/EditSlide.h"

#include "app/making/editing/EditSnapPolicy.h"
#include "app/making/editing/handles/EditGizmoDrag.h"
#include "app/making/panels/CreatorEdit.h"

namespace Quelt::Editing {

using Creator::CreatorEdit;

namespace {

bool IsCovered(Vector3 eye, Vector3 point, const RestingPlace::Skips& own) {
  constexpr float Near = 0.03f;  // metres
  const Vector3 way = point - eye;
  // The look ends 3 cm before the point, or the surface on which the point lies would itself count
  // as cover.
  return CreatorEdit::See({eye, way.Unit()}, way.Length() - Near, own).has_value();
}

}  // namespace

EditSlide::EditSlide(const Node& thing, RestingPlace::Skips own, Vector2 pointer, const Camera& view)
    : thing_(RestingPlace::Of(thing, std::move(own))) {
  constexpr float High = 1.5f;  // metres: what floats lower has lost its table
  const EditPose& pose = thing_.pose;
  const Vector3 middle = pose.Position + pose.Rotation * thing_.box.center();
  const auto side = [&](Vector3 outwards) {
    // From the middle of the box against `outwards` to its side: with Up this is the foot, with a
    // wall's normal the back.
    return middle - outwards * EditSnapPolicy::Reach(pose.Rotation, thing_.box, outwards);
  };
  const auto from = [&](Vector3 point) {
    const Vector3 seen = view.ToScreen(point);
    // A point behind the camera has no use as an offset, so the ray then goes through the pointer
    // itself.
    return seen.z > 0 ? Vector2{seen.x, seen.y} - pointer : Vector2{};
  };
  const Vector3 foot = side(Up);
  foot_ = from(foot);
  back_ = from(thing_.hangs ? side(*thing_.hangs) : middle);
  // Above a level of 0, a foot at 1.6 m floats and one at 1.4 m doesn't. The height kept is that
  // of the middle, which To turns back into a position.
  if (!thing_.hangs && foot.y > thing_.level + High) floats_ = middle.y;
  covered_ = !thing_.hangs && IsCovered(view.node().position(), foot, thing_.own);
}

std::optional<Vector3> EditSlide::OnLevel(const Ray& sight, float height) const {
  constexpr float Far = 60, Flattest = 0.02f;  // metres; of the ray, below which a pixel is a long way
  // A ray that is too flat gets 0, and one that leads away from the level gets a negative
  // distance; both are refused below. From 1.6 m above the level with a slope of -0.5, the
  // distance is 3.2 m.
  const float distance = std::abs(sight.direction.y) < Flattest ? 0 : (height - sight.origin.y) / sight.direction.y;
  return distance > 0 && distance < Far ? std::optional(sight.At(distance)) : std::nullopt;
}

// It goes on at its level, until one sees where it stands.
std::optional<EditPose> EditSlide::BehindThings(const Ray& foot) {
  constexpr float Near = 0.05f;  // metres
  const auto point = OnLevel(foot, thing_.level);
  // Starts 5 cm above the level and looks 10 cm down, so it finds ground up to 5 cm off on either
  // side.
  const auto ground = point ? CreatorEdit::See({*point + Up * Near, -Up}, 2 * Near, thing_.own) : std::nullopt;
  // Once this turns false it stays so, since To comes here only while it is true. The same call of
  // To then goes on with the usual search.
  covered_ = point && IsCovered(foot.origin, *point, thing_.own);
  const auto found = covered_ && ground ? RestingPlace::On(ground->point, thing_) : std::nullopt;
  return found && RestingPlace::IsSeenFrom(foot.origin, found->pose, thing_) ? std::optional(found->pose)
                                                                             : std::nullopt;
}

std::optional<EditPose> EditSlide::To(Vector2 pointer, const Camera& view, float grid) {
  const Ray foot = view.Through(pointer + foot_), back = view.Through(pointer + back_);
  if (floats_) {
    const auto point = OnLevel(back, *floats_);
    if (!point) return {};
    const Vector3 middle = thing_.pose.Rotation * thing_.box.center();
    return EditPose{*point - middle, thing_.pose.Rotation, thing_.pose.Scale};
  }
  if (covered_) {
    if (auto pose = BehindThings(foot)) return pose;
  }
  auto found = RestingPlace::Along(foot, back, thing_);
  if (!found) return {};
  // Stored before the rounding below, so the next search starts from the true place and not from
  // the grid. What hangs isn't rounded, and the height never is.
  thing_.pose = found->pose;
  thing_.hangs = found->hangs;
  thing_.level = found->level;
  EditPose& pose = found->pose;
  if (!found->hangs) pose.Position = {SnapTo(pose.Position.x, grid), pose.Position.y, SnapTo(pose.Position.z, grid)};
  return pose;
}

}  // namespace Quelt::Editing
