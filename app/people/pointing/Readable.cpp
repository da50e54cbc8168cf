#include "app/people/pointing/Readable.h"

#include "app/interface/notices/WordsInRoom.h"
#include "app/interface/screen/DeviceManager.h"
#include "app/people/pointing/Presence.h"
#include "app/people/pointing/QueltSight.h"
#include "app/people/pointing/QueltViewer.h"
#include "base/Rects.h"

namespace {

PerRun<std::vector<Readable*>> all;
PerRun<std::vector<Readable::Sign>> inSight;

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

// Calls `found` with all that one could read from here if nothing stood before it.
template <class F>
void ForEach(const Camera& eye, F found) {
  constexpr float Farthest = 20;  // metres
  const Vector3 from = eye.node().position();
  for (const Readable* one : *all) {
    const auto* part = dynamic_cast<const Component*>(one);
    if (!part || !part->ActiveAndEnabled() || Distance(from, part->node().position()) > Farthest ||
        Presence::Of(part->node()) != Presence::Here)
      continue;
    const std::optional<Readable::Words> words = one->ToRead();
    if (const std::optional<Rect> area = words ? AreaOf(*words, eye) : std::nullopt) found(part->node(), *words, *area);
  }
}

// One reads what is largest in the picture, and rather in its middle: what has most of this. Small signs have none.
float Weight(const Rect& area, const Rect& picture) {
  constexpr float Large = 0.005f;  // of the square of the picture's height
  const float size = area.width * area.height;
  if (size < Large * picture.height * picture.height) return 0;
  return size * (1 - std::abs(area.center().x - picture.center().x) / (picture.width / 2));
}

// Right before the words: what holds them hides nothing of them.
Vector3 Before(const Readable::Words& words, Vector3 from) {
  constexpr float Frame = 0.35f;  // metres
  const Vector3 middle = (words.corners[0] + words.corners[2]) * 0.5f;
  return middle + (from - middle).Unit() * Frame;
}

// Cards of a headset lie on its panel, not on the picture.
void Tell(std::vector<Rect>& areas) {
  const Camera* eye = QueltViewer::Camera();
  inSight->clear();
  if (eye && !DeviceManager::IsHeadset()) inSight = Readable::SeenBy(*eye);
  std::ranges::copy(std::views::transform(*inSight, &Readable::Sign::area), std::back_inserter(areas));
}

}  // namespace

std::vector<Readable::Sign> Readable::SeenBy(const Camera& eye) {
  std::vector<Sign> signs;
  const Vector3 from = eye.node().position();
  ForEach(eye, [&](const Node& node, const Words& words, const Rect& area) {
    if (QueltSight::Line(from, Before(words, from), &node)) signs.push_back({words, area});
  });
  return signs;
}

std::span<const Readable::Sign> Readable::InSight() { return *inSight; }

std::span<const Readable::Words> Readable::ReadNow(const Camera& eye) {
  constexpr size_t Most = 5;
  struct Weighed {
    const Node* node;
    Words words;
    float weight;
  };
  static std::vector<Weighed> signs;  // their room serves the next question
  static std::vector<Words> read;
  signs.clear();
  read.clear();
  ForEach(eye, [&](const Node& node, const Words& words, const Rect& area) {
    if (const float weight = Weight(area, eye.Area()); weight > 0) signs.push_back({&node, words, weight});
  });
  std::ranges::sort(signs, std::greater(), &Weighed::weight);
  const Vector3 from = eye.node().position();
  for (const Weighed& sign : signs) {
    if (read.size() == Most) break;
    if (QueltSight::LineThroughGlass(from, Before(sign.words, from), sign.node)) read.push_back(sign.words);
  }
  return read;
}

Readable::Readable() { all->push_back(this); }
Readable::Readable(const Readable&) : Readable() {}
Readable::~Readable() { std::erase(*all, this); }

void Readable::Boot() { Quelt::UI::WordsInRoom::Asked->Listen(Action<std::vector<Rect>&>(&Tell)); }
