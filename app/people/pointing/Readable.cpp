#include "app/people/pointing/Readable.h"

#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Rects.h"

namespace {

PerRun<std::vector<Readable*>> all;

// Where the words are in the picture, if one can read them from here.
std::optional<Rect> AreaOf(const Readable::Words& words, const Camera& eye) {
  constexpr float Flattest = 0.35f, LeastLine = 0.014f;  // how far they face one; of the picture's height
  const auto& [lowerLeft, upperLeft, upperRight, lowerRight] = words.corners;
  const Vector3 middle = (lowerLeft + upperRight) * 0.5f, way = middle - eye.node().position(),
                behind = Cross(lowerRight - lowerLeft, upperLeft - lowerLeft);
  if (Dot(behind, way) < Flattest * behind.Length() * way.Length()) return std::nullopt;
  Vector2 low{1e6f, 1e6f}, high = low * -1;
  for (const Vector3& corner : words.corners) {
    const Vector3 at = eye.ToScreen(corner);
    if (at.z <= 0) return std::nullopt;
    low = {std::min(low.x, at.x), std::min(low.y, at.y)};
    high = {std::max(high.x, at.x), std::max(high.y, at.y)};
  }
  const Rect picture = eye.Area(), whole{low.x, low.y, high.x - low.x, high.y - low.y}, seen = Common(whole, picture);
  if (whole.height < LeastLine * words.lines * picture.height || seen.width <= 0 || seen.height <= 0)
    return std::nullopt;
  return seen;
}

// Cards of a headset lie on its panel, not on the picture.
void Tell(std::vector<Rect>& areas) {
  const Camera* eye = QueltViewer::Camera();
  if (eye && !DeviceManager::IsHeadset()) std::ranges::copy(Readable::SeenBy(*eye), std::back_inserter(areas));
}

}  // namespace

std::vector<Rect> Readable::SeenBy(const Camera& eye) {
  constexpr float Farthest = 20, Frame = 0.35f;  // metres: what holds the words hides nothing of them
  std::vector<Rect> areas;
  const Vector3 from = eye.node().position();
  for (const Readable* one : *all) {
    const auto* part = dynamic_cast<const Component*>(one);
    if (!part || !part->ActiveAndEnabled() || Distance(from, part->node().position()) > Farthest ||
        Presence::Of(part->node()) != Presence::Here)
      continue;
    const std::optional<Readable::Words> words = one->ToRead();
    const std::optional<Rect> area = words ? AreaOf(*words, eye) : std::nullopt;
    if (!area) continue;
    const Vector3 middle = (words->corners[0] + words->corners[2]) * 0.5f;
    if (QueltSight::Line(from, middle + (from - middle).Unit() * Frame, &part->node())) areas.push_back(*area);
  }
  return areas;
}

Readable::Readable() { all->push_back(this); }
Readable::Readable(const Readable&) : Readable() {}
Readable::~Readable() { std::erase(*all, this); }

void Readable::Boot() { Quelt::UI::WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>(&Tell)); }
