/*
 * Finds the part of a picture that must be drawn anew, by comparing two records of what went into
 * it. A record is filled by Begin, an Add for each thing and then End, on whose sorting Digest and
 * ChangesTo rely. The matrices of all things lie in one array, into which first and count of a
 * thing point. ChangesTo walks both lists side by side and also writes into the newer record:
 * small moves that aren't drawn are taken back there.
 */
#include "engine/render/PictureRecord.h"

#include <cmath>
#include <tuple>

#include "base/data/Hash.h"
#include "engine/device/ScreenPart.h"
#include "engine/files/Pixels.h"
#include "engine/render/Mesh.h"

namespace {

constexpr float Seen = 0.5f;  // pixels by which something moves before it is drawn anew
constexpr int Beyond = 4;     // pixels that outlines and soft edges reach beyond a thing

// Leaves out the place, so that a thing which has merely moved meets its former self. With another
// look it counts as one gone and one come.
auto KeyOf(const PictureRecord::Thing& thing) { return std::tie(thing.id, thing.look); }

// How far matrices at most move what lies within a box, given by what one has more than the other.
float Moved(const float* from, const float* to, const Bounds& box) {
  const Vector3 center = box.center(), half = box.size() * 0.5f;
  float sum = 0;
  for (int row = 0; row < 3; ++row, from += 4, to += 4) {
    const Vector3 turn{to[0] - from[0], to[1] - from[1], to[2] - from[2]};
    // For each axis, the shift of the box's middle plus the most that its corners can add. The
    // root of the squares is thus an upper limit: shifts of 0.3 and 0.4 along two axes give 0.5.
    const float way = std::abs(Dot(turn, center) + to[3] - from[3]) + std::abs(turn.x) * half.x +
                      std::abs(turn.y) * half.y + std::abs(turn.z) * half.z;
    sum += way * way;
  }
  return std::sqrt(sum);
}

}  // namespace

PictureRecord& PictureRecord::Noted() {
  static PictureRecord record;
  return record;
}

// The matrix toClip_ is compared nowhere, so common has to change whenever the camera's view does.
void PictureRecord::Begin(uint64_t common, const Sight& sight, PixelRect area) {
  common_ = common;
  toClip_ = sight.toClip;
  area_ = area;
  things_.clear();
  matrices_.clear();
}

void PictureRecord::Add(Thing thing, std::span<const float> matrices) {
  thing.first = static_cast<uint32_t>(matrices_.size());
  thing.count = static_cast<uint32_t>(matrices.size() / 12);
  thing.place = Hash::Mix(thing.place, matrices.data(), matrices.size_bytes());
  matrices_.insert(matrices_.end(), matrices.begin(), matrices.end());
  things_.push_back(thing);
}

// Their order in the picture doesn't matter: it changes only where one of them moves.
void PictureRecord::End() {
  std::ranges::sort(things_, {}, [](const Thing& thing) { return std::tie(thing.id, thing.look, thing.place); });
}

uint64_t PictureRecord::Digest() const {
  uint64_t all = Hash::Mix(common_, area_);
  for (const Thing& thing : things_) {
    const uint64_t one[] = {thing.id, thing.look, thing.place};
    all = Hash::Mix(all, one);
  }
  return all;
}

PixelRect PictureRecord::PixelsOf(const Bounds& bounds) const {
  if (bounds.Empty()) return {};
  Vector2 low{1, 1}, high{-1, -1};
  for (int corner = 0; corner < 8; ++corner) {
    const Vector4 at =
        toClip_ * Vector4{corner & 1 ? bounds.max.x : bounds.min.x, corner & 2 ? bounds.max.y : bounds.min.y,
                          corner & 4 ? bounds.max.z : bounds.min.z, 1};
    if (at.w < 1e-3f) return area_;  // it reaches behind the eye
    low = {std::min(low.x, at.x / at.w), std::min(low.y, at.y / at.w)};
    high = {std::max(high.x, at.x / at.w), std::max(high.y, at.y / at.w)};
  }
  const auto pixel = [](float place, int from, int size) {
    return from + static_cast<int>(std::floor((std::clamp(place, -1.0f, 1.0f) + 1) / 2 * static_cast<float>(size)));
  };
  // Right and top are exclusive, hence the 1 more. In an area of 200 pixels from 0 on, places from
  // 0 to 0.5 become pixels 100 to 150, widened to 96 and 155.
  const int left = std::max(pixel(low.x, area_.x, area_.width) - Beyond, area_.x),
            below = std::max(pixel(low.y, area_.y, area_.height) - Beyond, area_.y),
            right = std::min(pixel(high.x, area_.x, area_.width) + Beyond + 1, area_.x + area_.width),
            top = std::min(pixel(high.y, area_.y, area_.height) + Beyond + 1, area_.y + area_.height);
  if (high.x < -1 || high.y < -1 || low.x > 1 || low.y > 1) return {};
  return {left, below, right - left, top - below};
}

bool PictureRecord::MovesLittle(const Thing& thing, const PictureRecord& next, const Thing& then) const {
  if (!then.mesh || !then.count || thing.count != then.count) return false;
  const std::vector<Bounds>& bones = then.mesh->boneBounds();
  if (bones.size() > then.count) return false;
  // Pixels that a metre takes at its nearest corner.
  float nearest = 1e9f;
  for (int corner = 0; corner < 8; ++corner) {
    const Bounds& box = then.bounds;
    nearest =
        std::min(nearest, (toClip_ * Vector4{corner & 1 ? box.max.x : box.min.x, corner & 2 ? box.max.y : box.min.y,
                                             corner & 4 ? box.max.z : box.min.z, 1})
                              .w);
  }
  if (nearest < 1e-3f) return false;
  // At the nearest corner a metre is largest, so the rest moves by fewer pixels. With a row of
  // length 2, a height of 1000 and a nearest of 5, a metre takes 200 pixels: 2 millimetres wait, 3
  // are drawn.
  const float metre =
      Vector3{toClip_(1, 0), toClip_(1, 1), toClip_(1, 2)}.Length() * static_cast<float>(area_.height) / 2 / nearest;
  const float *from = &matrices_[thing.first], *to = &next.matrices_[then.first];
  if (bones.empty()) return Moved(from, to, then.mesh->bounds) * metre < Seen;
  for (size_t bone = 0; bone < bones.size(); ++bone) {
    if (!bones[bone].Empty() && Moved(from + bone * 12, to + bone * 12, bones[bone]) * metre >= Seen) return false;
  }
  return true;
}

// Puts the place last drawn back into the newer record, or slow moves would go unseen for good:
// two steps of 0.3 pixels the same way now add up to 0.6 and are drawn. Both things need the same
// count, which MovesLittle has checked.
void PictureRecord::Keep(Thing& thing, const PictureRecord& before, const Thing& as) {
  std::copy_n(&before.matrices_[as.first], as.count * 12, &matrices_[thing.first]);
  thing.bounds = as.bounds;
  thing.place = as.place;
}

PixelRect PictureRecord::ChangesTo(PictureRecord& next) const {
  if (common_ != next.common_ || area_ != next.area_) return next.area_;
  PixelRect changed;
  const auto add = [&](const Thing& thing) { changed = Around(changed, PixelsOf(thing.bounds)); };
  struct Waiting {
    const Thing* before;
    Thing* now;
    PixelRect pixels;
  };
  static std::vector<Waiting> waiting;
  waiting.clear();
  auto before = things_.begin();
  auto now = next.things_.begin();
  while (before != things_.end() || now != next.things_.end()) {
    // Both lists are sorted by id and look, so the smaller key has no partner in the other one.
    if (now == next.things_.end() || (before != things_.end() && KeyOf(*before) < KeyOf(*now))) {
      add(*before++);
    } else if (before == things_.end() || KeyOf(*now) < KeyOf(*before)) {
      add(*now++);
    } else {
      if (before->place != now->place) {
        if (MovesLittle(*before, next, *now)) {
          waiting.push_back({&*before, &*now, Around(PixelsOf(before->bounds), PixelsOf(now->bounds))});
        } else {
          add(*before);
          add(*now);
        }
      }
      ++before;
      ++now;
    }
  }
  // A thing that is drawn again because of another one is drawn whole, or it would have a seam.
  const auto joins = [&](const Waiting& each) {
    if (Empty(Common(each.pixels, changed))) return false;
    changed = Around(changed, each.pixels);
    return true;
  };
  // One that joins enlarges the area, which may then touch another that was passed over before; so
  // it goes round until a pass takes none out.
  while (std::erase_if(waiting, joins)) {}
  for (const Waiting& each : waiting) next.Keep(*each.now, *this, *each.before);
  return changed;
}
