/*
 * Builds land as rings of points around a smoothed outline. Around makes a closed curve of the
 * outline's corners. Coast shifts a copy of that curve for each ring, weaves neighbouring rings
 * together and, unless a hole is asked for, fills the first ring.
 */
#include "content/spaces/Shapes.h"

namespace {

// The points of an outline on the ground, as a closed curve that goes against the clock seen from above.
std::vector<Vector3> Around(const Json& list, int pieces) {
  std::vector<Vector3> corners;
  for (const Json& one : list) corners.push_back({one[0].get<float>(), 0, one[1].get<float>()});
  const size_t count = corners.size();
  float area = 0;
  for (size_t i = 0; i < count; ++i) {
    // Twice the area, above zero when the corners go against the clock. (0, 0), (1, 0), (1, 1) in
    // x and z gives -1 and is turned round.
    const Vector3 a = corners[i], b = corners[(i + 1) % count];
    area += a.z * b.x - b.z * a.x;
  }
  if (area < 0) std::ranges::reverse(corners);
  std::vector<Vector3> way;
  for (size_t i = 0; i < count; ++i) {
    const std::vector<Vector3> near{corners[(i + count - 1) % count], corners[i], corners[(i + 1) % count],
                                    corners[(i + 2) % count]};
    // Stops short of 2/3 and leaves the end to the next corner: 5 pieces give about 0.33, 0.4,
    // 0.47, 0.53 and 0.6.
    for (int piece = 0; piece < pieces; ++piece)
      way.push_back(Shapes::Curve(near, (1 + static_cast<float>(piece) / static_cast<float>(pieces)) / 3));
  }
  return way;
}

}  // namespace

Patch Shapes::Coast(const Json& line) {
  const std::vector<Vector3> way = Around(line["coast"], static_cast<int>(Line::Number(line, "smooth", 5)));
  const auto count = static_cast<uint32_t>(way.size());
  const float soft = Line::Number(line, "soft", 12);
  Vector3 middle;
  for (Vector3 point : way) middle = middle + point * (1 / static_cast<float>(count));

  Patch patch;
  float number = 0;
  for (const Json& ring : line["rings"]) {
    const float out = ring[0].get<float>(), wave = ring.size() > 3 ? ring[3].get<float>() : 0;
    for (uint32_t i = 0; i < count; ++i) {
      const Vector3 along = (way[(i + 1) % count] - way[(i + count - 1) % count]).Unit();
      // Far rings become round, so that they never cross.
      const Vector3 outwards = Lerp(Vector3{-along.z, 0, along.x}, (way[i] - middle).Unit(), Clamp01(out / soft));
      const float angle = 2 * Pi * static_cast<float>(i) / static_cast<float>(count);
      // Whole multiples of the angle, so that the wave meets itself where the ring closes.
      const float far = out + wave * std::sin(9 * angle) * std::sin(4 * angle + 1);
      patch.Add(way[i] + outwards * far + Up * ring[1].get<float>(), number);
    }
    if (number > 0)
      patch.Weave(static_cast<uint32_t>(number - 1) * count, static_cast<uint32_t>(number) * count, count, true);
    ++number;
  }
  if (line.value("hole", false)) return patch;
  std::vector<Vector3> first;
  // The first ring's points come first in the patch, so the numbers from Fill fit without an
  // offset.
  for (uint32_t i = 0; i < count; ++i) first.push_back({patch.points[i].x, -patch.points[i].z, 0});
  for (const auto& face : Fill(first)) patch.faces.push_back(face);
  return patch;
}
