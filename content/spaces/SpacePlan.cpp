/*
 * Turns the plan, lines of Json, into surfaces with corners and faces, one for each pair of group
 * and material. `Build` walks the lines of the plan and asks `Finished` for each object they use,
 * which is made once for each name and set of swaps and then kept. An object comes from `Parts`
 * and `AddLine`, which call each other where a line uses another object, so objects must not use
 * themselves in a circle. What looks random comes from `Chance`, which depends on its key alone,
 * so the same plan gives the same result each time.
 */
#include "content/spaces/SpacePlan.h"

#include "content/spaces/Finish.h"
#include "content/spaces/Land.h"

namespace {

// Every number on its way from its value in the line to its value in `to`.
Json Between(const Json& from, const Json& to, float share) {
  if (to.is_number()) {
    // A start that isn't a number counts as 1.
    float start = from.is_number() ? from.get<float>() : 1;
    return Lerp(start, to.get<float>(), share);
  }
  // Words and other values can't be mixed, so every copy has the one from `to`, the first
  // included.
  if (!to.is_array()) return to;
  Json mixed = Json::array();
  for (size_t i = 0; i < to.size(); ++i) {
    // A single number stands for every entry, and a list that is too short is filled with 0: from
    // [1, 2] to [3, 4, 5], halfway, gives [2, 3, 2.5].
    const Json& own = from.is_array() ? (i < from.size() ? from[i] : Json(0)) : from;
    mixed.push_back(Between(own, to[i], share));
  }
  return mixed;
}

// The copies run from the line's own values to those in `to`, both ends included: 5 copies stand
// at 0, 0.25, 0.5, 0.75 and 1. With fewer than two there is no span to divide, and `to` has no
// effect.
Json CopyOf(const Json& line, int copy, int copies) {
  auto to = line.find("to");
  if (to == line.end() || copies < 2) return line;
  Json own = line;
  for (const auto& [key, value] : to->items()) {
    Json from = line.contains(key) ? line[key] : key == "size" ? Json(1) : Json::array({0, 0, 0});
    own[key] = Between(from, value, static_cast<float>(copy) / static_cast<float>(copies - 1));
  }
  return own;
}

Vector3 Triple(const Json& value) {
  // One number serves for all three axes, as with an even size.
  if (value.is_number()) return One * value.get<float>();
  return {value[0].get<float>(), value[1].get<float>(), value[2].get<float>()};
}

// [x, y, z, heading, size], the last two optional.
Matrix4 PlaceOf(const Json& at) {
  float heading = at.size() > 3 ? at[3].get<float>() : 0, size = at.size() > 4 ? at[4].get<float>() : 1;
  return Matrix4::Pose(Triple(at), Quaternion::Around(Up, heading), One * size);
}

void Move(Patch& patch, const Matrix4& by) {
  for (Vector3& point : patch.points) point = by.Point(point);
  // A mirroring turns the order of corners around. Swapping two of them lets the faces look
  // outwards again.
  if (by.Determinant3() >= 0) return;
  for (auto& face : patch.faces) std::swap(face[1], face[2]);
}

}  // namespace

// The fraction of a large multiple of a sine: it jumps about from key to key but holds no state.
// Callers add different fractions to one key to get draws that don't follow each other.
double SpacePlan::Chance(double key) {
  double value = 43758.5453 * std::sin(12.9898 * key);
  return value - std::floor(value);
}

Vector3 SpacePlan::Light(const std::string& hex) {
  // The first character, the #, is skipped.
  auto rgb = static_cast<uint32_t>(std::strtoul(hex.c_str() + 1, nullptr, 16));
  ::Color color = ::Color::Hex(rgb);
  return {ToLinear(color.r), ToLinear(color.g), ToLinear(color.b)};
}

Json SpacePlan::Palette(const Json& name) const {
  const Json& palette = plan_["palette"];
  // What the palette doesn't know comes back as it is, so a colour can also be written out
  // directly.
  return name.is_string() && palette.contains(name.get<std::string>()) ? palette[name.get<std::string>()] : name;
}

Vector3 SpacePlan::Color(const Json& name, const Swaps& swaps) const {
  std::string word = name.get<std::string>();
  // A swap is followed once, and before the palette is asked, so it exchanges names and not colour
  // values.
  auto swapped = swaps.find(word);
  if (swapped != swaps.end()) word = swapped->second;
  Json value = Palette(word);
  // An entry that isn't a single colour, such as a list, shows up as magenta.
  return Light(value.is_string() ? value.get<std::string>() : "#FF00FF");
}

// ---- lines

std::vector<SpacePlan::Part> SpacePlan::Parts(const Json& lines, const Swaps& swaps) {
  std::vector<Part> parts;
  for (const Json& line : lines) AddLine(line, swaps, parts);
  return parts;
}

void SpacePlan::AddLine(const Json& line, const Swaps& swaps, std::vector<Part>& into) {
  int copies = static_cast<int>(Line::Number(line, "copies", 1));
  // For a row, `vary` and `each` belong to its pieces. `Row` reads them itself, so they are left
  // out here and don't change the size or colour of the whole.
  float spin = Line::Number(line, "spin", 0), vary = line.contains("row") ? 0 : Line::Number(line, "vary", 0);
  std::string mirror = line.value("mirror", ""), material = line.value("material", "matte");
  Json each = line.contains("each") && !line.contains("row") ? Palette(line["each"]) : Json();

  Swaps inner = swaps;
  if (line.contains("swap")) {
    for (const auto& [from, to] : line["swap"].items()) {
      auto further = swaps.find(to.get<std::string>());
      // The line's swap passes through those from outside: if it turns red into blue and the outer
      // ones turn blue into green, the object used gets green for red. For the same name the
      // line's own entry wins.
      inner[from] = further == swaps.end() ? to.get<std::string>() : further->second;
    }
  }
  std::vector<Part> used;
  // Made once, then copied for each place, since the object is the same for all copies.
  if (line.contains("use")) used = Parts(plan_["objects"][line["use"].get<std::string>()], inner);

  for (int copy = 0; copy < copies; ++copy) {
    Json own = CopyOf(line, copy, copies);
    Json places = own.contains("at") ? own["at"] : Json::array({0, 0, 0});
    // `at` may be one place or a list of them; one is wrapped, so that the loop sees a list in
    // both cases.
    if (!places[0].is_array()) places = Json::array({places});
    for (size_t place = 0; place < places.size(); ++place) {
      double key = static_cast<double>(copy) + static_cast<double>(place);
      std::vector<Part> parts = used;
      if (used.empty()) {
        // The first entry found decides, in this order; a line with none of them is read as flat.
        Patch patch = own.contains("box")     ? Shapes::Box(own, false, 0)
                      : own.contains("ball")  ? Shapes::Box(own, true, static_cast<float>(key))
                      : own.contains("lathe") ? Shapes::Lathe(own)
                      : own.contains("tube")  ? Shapes::Tube(own)
                      : own.contains("sheet") ? Shapes::Sheet(own)
                      : own.contains("row")   ? Row(own, copy, swaps)
                      : own.contains("coast") ? Shapes::Coast(own)
                      : own.contains("land")  ? Shapes::Land(own)
                                              : Shapes::Flat(own);
        // The shares of a coast are numbers of rings and not blends, so its colours must be set
        // before the step below, which would limit them to 0 to 1. The third entry of a ring is
        // its colour.
        if (own.contains("coast")) {
          for (float ring : patch.shares)
            patch.colors.push_back(Color(own["rings"][static_cast<size_t>(ring)][2], swaps));
        }
        // Patches that bring their own colours, as rows do, keep them. Otherwise `each` is dealt
        // out in turn: with three colours, keys 0, 1, 2, 3 take the first, second, third and first
        // again. A pair of colours is blended by the share of each point.
        if (patch.colors.empty()) {
          Json color =
              each.is_array() ? each[static_cast<size_t>(key) % each.size()] : own.value("colour", Json("white"));
          Vector3 low = Color(color.is_array() ? color[0] : color, swaps),
                  high = color.is_array() ? Color(color[1], swaps) : low;
          for (float share : patch.shares) patch.colors.push_back(Lerp(low, high, Clamp01(share)));
        }
        parts.push_back({std::move(patch), material});
      }
      // With `vary` at 0.1 the size changes by a factor between 0.9 and 1.1.
      float changed = 1 + vary * static_cast<float>(2 * Chance(key + 0.5) - 1);
      Json turn = own.value("turn", Json(0));
      Vector3 angles = turn.is_number() ? Vector3{0, turn.get<float>(), 0} : Triple(turn);
      Matrix4 stand = Matrix4::Pose({}, Quaternion::Around(Up, spin * static_cast<float>(copy))) *
                      PlaceOf(places[place]) *
                      Matrix4::Pose({}, Quaternion::Euler(angles), Triple(own.value("size", Json(1))) * changed);
      // Bit 1 mirrors x and bit 2 mirrors z. The plain one is always made; "x" adds one image, and
      // "xz" adds three, the last mirrored both ways.
      for (int side = 0; side < 4; ++side) {
        if ((side & 1 && mirror.find('x') == std::string::npos) || (side & 2 && mirror.find('z') == std::string::npos))
          continue;
        Matrix4 way = Matrix4::Pose({}, {}, {side & 1 ? -1.0f : 1.0f, 1, side & 2 ? -1.0f : 1.0f}) * stand;
        for (const Part& part : parts) {
          // Copied before it is moved, as the next side starts from the same part.
          into.push_back(part);
          Move(into.back().patch, way);
        }
      }
    }
  }
}

// Books side by side, or boards in a floor: pieces along x, with their fronts at z 0.
Patch SpacePlan::Row(const Json& line, int copy, const Swaps& swaps) {
  // `row` holds length, height and depth; `piece` holds the least and greatest width. Widths must
  // be above 0, since `x` advances by nothing else.
  std::vector<float> size = line["row"].get<std::vector<float>>(),
                     piece = Line::Numbers(line, "piece", {0.022f, 0.045f});
  float length = size[0], height = size[1], depth = size[2], vary = Line::Number(line, "vary", 0),
        joint = Line::Number(line, "joint", 1);
  Json each = line.contains("each") ? Palette(line["each"]) : Json::array({line.value("colour", Json("white"))});
  // Seed and copy shift the start of the draws, so rows that differ in either don't come out
  // alike.
  double key = 31 * Line::Number(line, "seed", 0) + 17 * copy + 1;
  Patch patch;
  // Corners go against the clock seen from outside. Each quad has four points of its own, so
  // neighbours can differ in colour, and adds four colours to keep the two lists equally long.
  auto quad = [&](Vector3 a, Vector3 b, Vector3 c, Vector3 d, Vector3 color) {
    uint32_t first = patch.Add(a);
    patch.Add(b);
    patch.Add(c);
    patch.Add(d);
    patch.colors.insert(patch.colors.end(), 4, color);
    patch.faces.push_back({first, first + 1, first + 2});
    patch.faces.push_back({first, first + 2, first + 3});
  };
  bool boards = height <= 0;
  // Boards begin up to one greatest width before 0, so that the first is cut at a random place.
  // Books begin at 0.
  for (float x = boards ? -static_cast<float>(Chance(key)) * piece[1] : 0; x < length; ++key) {
    float long_ = Lerp(piece[0], piece[1], static_cast<float>(Chance(key + 0.1))), from = std::max(x, 0.0f),
          to = x + long_;
    // With 0.02 left and a piece of 0.03, a book is left out and ends the row, while a board is
    // cut to 0.02.
    if (!boards && to > length) break;
    x = to;
    to = std::min(to, length);
    // A board that ends before 0 has nothing to show.
    if (to <= from) continue;
    auto which = static_cast<size_t>(Chance(key + 0.3) * static_cast<double>(each.size()));
    // The limit guards the list's end should the draw round up to 1.
    Vector3 color = Color(each[std::min(which, each.size() - 1)], swaps) *
                    (1 + vary * static_cast<float>(2 * Chance(key + 0.4) - 1));
    if (boards) {
      // The last 7 hundredths of the depth are a strip of their own, tinted by `joint`; at 1 it
      // looks like the rest.
      float seam = -depth * 0.93f;
      quad({from, 0, 0}, {to, 0, 0}, {to, 0, seam}, {from, 0, seam}, color);
      quad({from, 0, seam}, {to, 0, seam}, {to, 0, -depth}, {from, 0, -depth}, color * joint);
      continue;
    }
    // Books reach 70 to 100 percent of the height. They get a front, a top and two sides, but no
    // back or underside, so the patch isn't marked as closed.
    float high = height * Lerp(0.7f, 1, static_cast<float>(Chance(key + 0.2)));
    quad({from, 0, 0}, {to, 0, 0}, {to, high, 0}, {from, high, 0}, color);
    quad({from, high, 0}, {to, high, 0}, {to, high, -depth}, {from, high, -depth}, color);
    quad({from, 0, -depth}, {from, 0, 0}, {from, high, 0}, {from, high, -depth}, color);
    quad({to, 0, 0}, {to, 0, -depth}, {to, high, -depth}, {to, high, 0}, color);
  }
  return patch;
}

// ---- the whole

const SpacePlan::Object& SpacePlan::Finished(const std::string& name, const Swaps& swaps, bool large) {
  std::string key = name;
  for (const auto& [from, to] : swaps) key += "|" + from + ">" + to;
  auto known = finished_.find(key);
  if (known != finished_.end()) return known->second;
  Object& object = finished_[key];
  std::vector<Part> parts = Parts(plan_["objects"][name], swaps);
  // These point into `parts`, which must not grow or lose its patches while `inside` is in use.
  std::vector<const Patch*> solids;
  for (const Part& part : parts) {
    if (part.patch.closed) solids.push_back(&part.patch);
  }
  Inside inside(solids);
  for (Part& part : parts) {
    // Parts of the same material gather in one surface.
    Surface& surface = object.surfaces[part.material];
    Patch patch = part.patch;  // the others still ask for the whole one
    if (large) Finish::Halve(patch, 1.2f);
    inside.Drop(patch);
    Finish::Round(patch, part.material == "foliage" ? 100 : 55, surface.corners, surface.faces);
  }
  return object;
}

std::vector<SpacePlan::Surface> SpacePlan::Build() {
  // Sorted by group, then material, which also sets the order of the result.
  std::map<std::pair<std::string, std::string>, Surface> all;
  uint32_t number = 0;
  for (const auto& [group, lines] : plan_["plan"].items()) {
    bool large = group == "building" || group == "overhead";
    for (const Json& line : lines) {
      Swaps swaps;
      if (line.contains("swap")) {
        for (const auto& [from, to] : line["swap"].items()) swaps[from] = to.get<std::string>();
      }
      const Object& object = Finished(line["use"].get<std::string>(), swaps, large);
      Json places = line.contains("at") ? line["at"] : Json::array({0, 0, 0});
      if (!places[0].is_array()) places = Json::array({places});
      Json turn = line.value("turn", Json(0));
      Vector3 angles = turn.is_number() ? Vector3{0, turn.get<float>(), 0} : Triple(turn);
      for (const Json& place : places) {
        Matrix4 stand = PlaceOf(place) * Matrix4::Pose({}, Quaternion::Euler(angles));
        // Counted for each placed object, from 1. All its materials get the same number, so its
        // pieces can be matched across surfaces.
        ++number;
        for (const auto& [material, from] : object.surfaces) {
          Surface& to = all[{group, material}];
          to.group = group;
          to.material = material;
          // Must come before the faces are added, as it notes where this object's faces begin:
          // after one of 10 faces, the next begins at 10.
          to.objects.push_back({static_cast<uint32_t>(to.faces.size()), number});
          // An object's faces count its corners from 0. With 24 corners already here, its face 0,
          // 1, 2 becomes 24, 25, 26.
          auto first = static_cast<uint32_t>(to.corners.size());
          for (const Corner& corner : from.corners) {
            // A place can carry a size, so the normal is brought back to length 1.
            to.corners.push_back({stand.Point(corner.place), stand.Direction(corner.normal).Unit(), corner.color});
          }
          for (auto [a, b, c] : from.faces) to.faces.push_back({first + a, first + b, first + c});
        }
      }
    }
  }
  std::vector<Surface> surfaces;
  for (auto& [key, surface] : all) surfaces.push_back(std::move(surface));
  return surfaces;
}
