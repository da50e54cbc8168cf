/*
 * Works out what a film shows at one moment: the camera's pose, how much a veil covers, and which
 * card is up. The constructor sorts the copied lanes once, and the searches by time depend on that
 * order. At picks the running shot and lets Evaluate place the camera, which asks PointsOf for a
 * path and Aim for something to look at. Both keep what they find in found_, whose index is the
 * shot's place after sorting.
 */
#include "app/activity/present/FilmReel.h"

#include "app/activity/guides/GuideTargets.h"
#include "app/activity/paths/QueltPath.h"
#include "app/interface/kit/QueltTheme.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

namespace {

constexpr float SameMoment = 0.0001f, AtOnce = 0.01f;  // seconds
constexpr float BlendSeconds = 1, DipSeconds = 0.5f, FadeLingers = 0.05f;
constexpr float Ahead = 0.02f;       // of the way: there the camera looks while it flies
constexpr float FaceHeight = 1.45f;  // metres
constexpr double LookAgain = 0.5;    // seconds

template <class T>
void Sort(std::vector<T>& lane) {
  // Clips with the same start keep their order, so the later one in the block wins in Begun.
  std::ranges::stable_sort(lane, {}, &T::at);
}

// The last one that has begun.
template <class T>
int Begun(const std::vector<T>& lane, float time) {
  // Needs a sorted lane. With starts 0, 2, 2, 5 and time 2, upper_bound points at index 3, so this
  // gives 2; before the first start it gives -1.
  return static_cast<int>(std::ranges::upper_bound(lane, time, {}, &T::at) - lane.begin()) - 1;
}

}  // namespace

FilmReel::FilmReel(const CutsceneBlock& block) : film_(block), found_(block.shots.size()) {
  Sort(film_.shots);
  Sort(film_.acts);
  Sort(film_.narration);
  Sort(film_.music);
  Sort(film_.cards);
  Sort(film_.fades);
}

std::optional<FilmReel::View> FilmReel::At(float time) {
  const int on = Begun(film_.shots, time + SameMoment);
  if (on < 0) return std::nullopt;
  const auto shot = static_cast<size_t>(on);
  const float since = time - film_.shots[shot].at;
  View view = Evaluate(shot, since);
  // The blend is set on the shot before, which stands still at its end pose while the new one
  // already moves. Half a second in, the share is 0.5.
  if (shot > 0 && film_.shots[shot - 1].next == ShotClip::Blend && since < BlendSeconds) {
    const View before = Evaluate(shot - 1, film_.shots[shot - 1].len);
    const float share = SmoothStep(0, BlendSeconds, since);
    view.position = Lerp(before.position, view.position, share);
    view.rotation = Slerp(before.rotation, view.rotation, share);
    view.fov = Lerp(before.fov, view.fov, share);
  }
  return view;
}

FilmReel::View FilmReel::Evaluate(size_t index, float seconds) {
  const ShotClip& shot = film_.shots[index];
  // A shot of almost no length shows its end at once, which also avoids a division by zero.
  float share = shot.len <= AtOnce ? 1 : Clamp01(seconds / shot.len);
  if (shot.motion == ShotClip::Smooth) share = SmoothStep(0, 1, share);
  View view{shot.from.Position(), shot.from.Rotation(), shot.Fov(), static_cast<int>(index)};
  if (shot.kind == ShotClip::Ab) {
    view.position = Lerp(view.position, shot.to.Position(), share);
    view.rotation = Slerp(view.rotation, shot.to.Rotation(), share);
  } else if (shot.kind == ShotClip::Path) {
    if (const std::vector<Vector3>& points = PointsOf(index); !points.empty()) {
      view.position = Along(points, share);
      Vector3 way = Along(points, std::min(share + Ahead, 1.0f)) - view.position;
      // At the end of the path nothing lies ahead, so the direction comes from the point just
      // behind. With a single point that fails too, and the shot's own rotation stays.
      if (way.LengthSquared() < 0.0001f) way = view.position - Along(points, std::max(share - Ahead, 0.0f));
      if (way.LengthSquared() > 0.0001f) view.rotation = Quaternion::Looking(way.Unit());
    }
  }
  // Comes last, because the direction depends on the final position.
  if (const auto aim = Aim(index)) {
    const Vector3 way = *aim - view.position;
    if (way.LengthSquared() > 0.0001f) view.rotation = Quaternion::Looking(way.Unit());
  }
  return view;
}

const std::vector<Vector3>& FilmReel::PointsOf(size_t shot) {
  Found& found = found_[shot];
  // Stores the current version and compares the old one in one step; the points are copied again
  // only after a change.
  if (std::exchange(found.paths, QueltPaths::Version.Get()) == QueltPaths::Version.Get()) return found.points;
  const QueltPath* path = QueltPaths::Get(film_.shots[shot].path);
  found.points = path ? path->StopPositions() : std::vector<Vector3>();
  for (Vector3& point : found.points) point.y += film_.shots[shot].height;
  return found.points;
}

// People move, and things come and go: the camera follows at once who is there, and looks again from time to time.
std::optional<Vector3> FilmReel::Aim(size_t shot) {
  const std::string& target = film_.shots[shot].lookAt;
  if (target.empty()) return std::nullopt;
  Found& found = found_[shot];
  // lookedAt starts at -10, so the first call looks at once. Between looks, a person or thing is
  // still followed by its live position.
  if (Clock::RealTime() - found.lookedAt > LookAgain) {
    found.lookedAt = Clock::RealTime();
    const auto place = GuideTargets::Resolve(target, found.thing ? &found.thing->node() : nullptr);
    const bool person = target.starts_with("char:");
    found.place = place ? std::optional(place->position) : std::nullopt;
    found.person = person && place ? place->shape : nullptr;
    found.thing = !person && place && place->shape ? place->shape->Below<Renderer>() : nullptr;
  }
  if (found.person) return found.person->position() + Up * FaceHeight;
  if (found.thing) return found.thing->WorldBounds().center();
  return found.place;
}

Vector3 FilmReel::Along(const std::vector<Vector3>& points, float share) {
  if (points.size() < 2) return points.front();
  const size_t last = points.size() - 1;
  const float way = Clamp01(share) * static_cast<float>(last);
  // The cap keeps share 1 inside the last stretch: with three points, way is 2, i is 1 and s is 1,
  // which gives the last point.
  const size_t i = std::min(static_cast<size_t>(way), last - 1);
  const Vector3 before = points[i > 0 ? i - 1 : 0], from = points[i], to = points[i + 1],
                after = points[std::min(i + 2, last)];
  const float s = way - static_cast<float>(i);
  return (from * 2 + (to - before) * s + (before * 2 - from * 5 + to * 4 - after) * (s * s) +
          (from * 3 - before - to * 3 + after) * (s * s * s)) *
         0.5f;
}

FilmReel::Veil FilmReel::VeilAt(float time) const {
  if (const int on = Begun(film_.fades, time); on >= 0) {
    const FadeClip& fade = film_.fades[static_cast<size_t>(on)];
    const float since = time - fade.at, covered = fade.len <= AtOnce ? 1 : Clamp01(since / fade.len);
    const bool out = fade.dir == FadeClip::Out;
    // A fade out keeps covering until another fade begins; a fade in gives way to the dips shortly
    // after its end.
    if (out || since <= fade.len + FadeLingers)
      return {UI::QueltTheme::TryHex(fade.colour).value_or(Color{0, 0, 0, 1}), out ? covered : 1 - covered};
  }
  Veil dip;
  for (size_t i = 1; i < film_.shots.size(); ++i) {
    if (film_.shots[i - 1].next != ShotClip::Fade) continue;
    // With a cut at 6, the amount is 0.5 at 5.75, 1 at 6 and back to 0 at 6.5.
    dip.amount = std::max(dip.amount, 1 - std::abs(time - film_.shots[i].at) / DipSeconds);
  }
  return dip;
}

const CardClip* FilmReel::CardAt(float time) const {
  // Goes back past ended cards, because a longer one that began earlier may still be up.
  for (int i = Begun(film_.cards, time); i >= 0; --i) {
    const CardClip& card = film_.cards[static_cast<size_t>(i)];
    if (time < card.End()) return &card;
  }
  return nullptr;
}

}  // namespace Quelt::Creator
