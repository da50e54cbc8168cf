#include "app/people/moving/InTheWay.h"

#include <bit>

#include "app/interface/focus/EditMode.h"
#include "app/network/NetView.h"
#include "app/people/moving/PeopleBefore.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "base/AlongGround.h"
#include "base/BoxDistance.h"
#include "content/spaces/ObjectsInMesh.h"
#include "engine/interface/canvas/Canvas.h"
#include "engine/physics/Collider.h"
#include "engine/physics/Physics.h"
#include "engine/render/Glass.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Layers.h"

namespace {

// All of it goes together: what is below a node, or one object of a furnished space.
struct Thing {
  const Node* node = nullptr;
  uint32_t object = 0;
  bool operator==(const Thing&) const = default;
};
struct Thinned {
  Thing thing;
  std::unique_ptr<Glass> glass;
  Bounds area;
  bool hides = true;     // when it was last looked at
  double changedAt = 0;  // since when
};
struct Looked {
  Vector3 eye;
  double at = 0, movedAt = 0;  // the time of the last look, and when it last found the eye elsewhere
  std::vector<Thinned> thinned;
};
PerRun<Looked> looked;

// Lines from the eye to some place, in rows. What they meet is a bit for each.
class Lines {
 public:
  struct Grid {
    int across, up;
  };
  // The last one for words: no letter slips through.
  static constexpr Grid Coarse{3, 3}, Fine{5, 5}, Body{7, 5}, Wide{9, 5}, Finest{10, 6}, Row{60, 1};
  Lines(const Camera& view, Vector3 middle, Vector3 up, Vector3 aside, Grid grid = Coarse)
      : eye_(view.node().position()), count_(grid.across * grid.up) {
    const auto share = [](int at, int of) {
      return of == 1 ? 0 : 2 * static_cast<float>(at) / static_cast<float>(of - 1) - 1;
    };
    reach_.Add(eye_);
    for (int i = 0; i < count_; ++i) {
      to_[i] = middle + up * share(i / grid.across, grid.up) + aside * share(i % grid.across, grid.across);
      reach_.Add(to_[i]);
    }
  }
  static Lines To(const Camera& view, const InTheWay::Person& person) {
    return To(view, person.middle, person.half, person.half / 2);
  }
  // Not quite to these places on a thing: it doesn't hide itself.
  Lines(const Camera& view, std::span<const Vector3> places)
      : eye_(view.node().position()), count_(static_cast<int>(std::min<size_t>(places.size(), Most))) {
    constexpr float Share = 0.97f;
    reach_.Add(eye_);
    for (int i = 0; i < count_; ++i) {
      to_[i] = Lerp(eye_, places[static_cast<size_t>(i)], Share);
      reach_.Add(to_[i]);
    }
  }
  // So close to each other that no post slips through.
  static Lines To(const Camera& view, Vector3 body, float half, float wide) {
    return {view, body, Up * half, view.node().rotation() * Right * wide, Body};
  }
  // To a little inside its edges, and not quite there: it doesn't hide itself, nor does its frame.
  static Lines To(const Camera& view, const InTheWay::Goal& goal) {
    constexpr float Inside = 0.9f, Before = 0.35f;  // of its size; metres
    const Vector3 way = view.node().position() - goal.middle;
    const float share = std::min(Before / std::max(way.Length(), Before), 0.5f);
    const float size = Inside * (1 - share);
    Lines lines{view, goal.middle + way * share, goal.up * size, goal.right * size, goal.isRead ? Finest : Fine};
    lines.toWords = goal.isRead;
    return lines;
  }
  // All over the picture, but for its edges.
  static Lines Ahead(const Camera& view) { return InPicture(view, 0, Edge, Wide); }
  // Along its left edge (-1) or its right one (1).
  static Lines Beside(const Camera& view, float side) {
    return InPicture(view, side * (1 + Edge) / 2, (1 - Edge) / 2, Fine);
  }
  // Through its middle from left to right, so close to each other that no post slips through.
  static Lines Across(const Camera& view) { return InPicture(view, 0, Middle, Row, 0, 0); }
  // In the upper part of the picture, where the sky is.
  static Lines Above(const Camera& view) { return InPicture(view, 0, 1, Finest, 1.3f, 0.8f); }
  bool toWords = false;
  Vector3 eye() const { return eye_; }
  Vector3 middle() const { return to_[count_ / 2]; }
  bool MayMeet(const Bounds& bounds) const { return reach_.Meets(bounds); }

  // `nearest`: becomes as many metres from the eye as the nearest thing that they meet, unless one was nearer.
  uint64_t Meet(const Bounds& bounds, float& nearest) const {
    uint64_t met = 0;
    for (int i = 0; i < count_; ++i) {
      float from = 0, to = 1;
      for (int axis = 0; axis < 3; ++axis) {
        const float way = to_[i][axis] - eye_[axis], least = 1e-6f;
        const float by = std::abs(way) < least ? std::copysign(least, way) : way;
        const float a = (bounds.min[axis] - eye_[axis]) / by, b = (bounds.max[axis] - eye_[axis]) / by;
        from = std::max(from, std::min(a, b));
        to = std::min(to, std::max(a, b));
      }
      if (from > to) continue;
      met |= uint64_t{1} << i;
      nearest = std::min(nearest, from * Distance(to_[i], eye_));
    }
    return met;
  }

  // Only those in `which`, from both sides of the triangles.
  uint64_t Meet(const Mesh& mesh, Mesh::Part triangles, const Matrix4& world, uint64_t which, float& nearest) const {
    const Matrix4 back = world.Inverse();
    const Vector3 eye = back.Point(eye_);
    std::array<Vector3, Most> ways;
    for (int i = 0; i < count_; ++i) ways[static_cast<size_t>(i)] = back.Point(to_[i]) - eye;
    uint64_t met = 0;
    const auto first = mesh.indices.begin() + triangles.first;
    for (auto corner = first; corner < first + triangles.count && met != which; corner += 3) {
      const Vector3 a = mesh.positions[corner[0]], ab = mesh.positions[corner[1]] - a,
                    ac = mesh.positions[corner[2]] - a, from = eye - a, across = Cross(from, ab);
      for (uint64_t left = which & ~met; left; left &= left - 1) {
        const auto i = static_cast<size_t>(std::countr_zero(left));
        const Vector3 side = Cross(ways[i], ac);
        const float area = Dot(ab, side);
        if (std::abs(area) < 1e-12f) continue;
        const float u = Dot(from, side) / area, v = Dot(ways[i], across) / area, at = Dot(ac, across) / area;
        if (u < 0 || v < 0 || u + v > 1 || at <= 0 || at >= 1) continue;
        met |= uint64_t{1} << i;
        nearest = std::min(nearest, at * Distance(to_[i], eye_));
      }
    }
    return met;
  }

  static constexpr uint64_t All = (1u << Coarse.across * Coarse.up) - 1;
  static constexpr uint64_t CoarseAmongWide = 0b100010001'000000000'100010001'000000000'100010001;

 private:
  static constexpr int Most = Finest.across * Finest.up;
  static constexpr float Edge = 0.6f;  // where the edges of the picture begin: of half its width
  static constexpr float Middle = 0.5f;
  // `middle` and `half` of that part of the picture: of half its width.
  // `rise` and `high`: of the middle, and half of its height, in metres.
  static Lines InPicture(const Camera& view, float middle, float half, Grid grid, float rise = -0.8f,
                         float high = 1.3f) {
    constexpr float Far = 5.7f;  // metres: a little beyond the person
    const Node& eye = view.node();
    const Rect picture = view.Area();
    const Vector3 up = eye.rotation() * Up;
    const Vector3 aside =
        eye.rotation() * Right *
        (Far * std::tan(view.fieldOfView / 2 * ToRadians) * picture.width / std::max(picture.height, 1.0f));
    return {view, eye.position() + eye.forward() * Far + up * rise + aside * middle, up * high, aside * half, grid};
  }
  Vector3 eye_, to_[Most];
  int count_;
  Bounds reach_;
};

uint64_t Hides(const Renderer& drawn, Mesh::Part triangles, const Bounds& bounds, const Lines& lines, float& nearest) {
  constexpr int Most = 30000;  // corners, or it would take a moment
  float toBounds = nearest;
  const uint64_t which = lines.MayMeet(bounds) ? lines.Meet(bounds, toBounds) : 0;
  const Mesh* mesh = drawn.mesh().Get();
  if (which && mesh && !drawn.follows() && mesh->readable() && triangles.count <= Most)
    return lines.Meet(*mesh, triangles, drawn.node().world(), which, nearest);
  nearest = toBounds;
  return which;
}
uint64_t Hides(const Renderer& drawn, Mesh::Part triangles, const Bounds& bounds, const Lines& lines) {
  float nearest = 0;
  return Hides(drawn, triangles, bounds, lines, nearest);
}

const Node& WholeOf(const Node& part) {
  const auto* group = part.Above<PartOfBuilding>();
  if (!group) {
    const auto* element = part.Above<NetView>();
    return element ? element->node() : part;
  }
  const Node* whole = &part;
  while (whole != &group->node() && whole->parent() != &group->node()) whole = whole->parent();
  return *whole;
}

bool IsWall(Vector3 size) {
  constexpr float High = 2, Wide = 1.5f, CeilingWide = 2;  // metres
  return (size.y > High && std::max(size.x, size.z) > Wide) || std::min(size.x, size.z) > CeilingWide;
}

// They would hang in the air without what they stand on. From behind, a board only covers what is ahead.
bool ShowsWords(const Node& whole, Vector3 eye) {
  const auto* words = whole.Below<Canvas>();
  return words && Dot(words->node().forward(), words->node().position() - eye) > 0;
}

bool IsOfPersonOrWall(const Renderer& drawn) {
  static const uint32_t people = Layers::Mask(
      {"Player", "LocalAvatarHead", "LocalAvatarBody", "Hand", "HandPlayer", "InHAnd", "Grabbing", "UI", "Map"});
  const Node& node = drawn.node();
  if (people >> node.layer & 1) return true;
  if (const auto* part = node.Above<PartOfBuilding>()) return part->isWall;
  return IsWall(drawn.WorldBounds().size()) || node.Above<PlayerNetworkSetup>() ||
         std::ranges::any_of(PeopleBefore::All(), [&](const Node* person) { return node.IsBelow(*person); });
}

bool MayThin(const Renderer& drawn, const Node& whole, Vector3 eye) {
  if (!drawn.material() || drawn.material()->transparent() || IsOfPersonOrWall(drawn)) return false;
  return !ShowsWords(whole, eye) && !(*InTheWay::IsMeant)(whole);
}

// Such as the panel of a board; not a bench with a label.
bool IsFlat(const Renderer& drawn) {
  constexpr float Flat = 0.15f;
  const Mesh* mesh = drawn.mesh().Get();
  if (!mesh) return false;
  const Vector3 size = mesh->bounds.size();
  const Matrix4& world = drawn.node().world();
  const auto [least, most] =
      std::minmax({(world.Direction(Right) * size.x).Length(), (world.Direction(Up) * size.y).Length(),
                   (world.Direction(Forward) * size.z).Length()});
  return least < Flat * most;
}

// One sees over what is as high as a table or the counter of a shop.
constexpr float TableHigh = 0.95f;  // metres

// What lies on it counts.
bool IsTable(const Bounds& bounds) {
  constexpr float Wide = 0.9f;  // metres
  const Vector3 size = bounds.size();
  return size.y < TableHigh && std::max(size.x, size.z) > Wide;
}

// The view and the person are on the same side of it: it hides nobody, and without it, people on a gallery would seem
// to stand on nothing.
bool IsRailingBeside(const Bounds& bounds, Vector3 eye, Vector3 person, float ground) {
  constexpr float Thin = 0.15f, Low = 0.7f, High = 1.3f;  // metres
  const float top = bounds.max.y - ground;
  if (top < Low || top > High) return false;
  const int across = bounds.size().x < bounds.size().z ? 0 : 2;
  if (bounds.size()[across] > Thin) return false;
  return (eye[across] - bounds.center()[across]) * (person[across] - bounds.center()[across]) > 0;
}

// A door or a window in a wall before which both the view and the person are. Without it, there would be a hole.
bool IsInWallBeside(const Bounds& bounds, Vector3 eye, Vector3 person) {
  constexpr float Thin = 0.5f, High = 1.5f, Within = 0.05f;  // metres
  const Vector3 size = bounds.size(), middle = bounds.center();
  const int across = size.x < size.z ? 0 : 2;
  if (size[across] > Thin || size.y < High || (eye[across] - middle[across]) * (person[across] - middle[across]) <= 0)
    return false;
  std::array<Collider*, 8> met;
  return std::ranges::any_of(std::span(met).first(Physics::TouchBall(middle, Within, met)), [](const Collider* one) {
    const auto* part = one->node().Above<PartOfBuilding>();
    return part && part->isWall;
  });
}

struct Covering {
  Thing thing;
  uint64_t lines;
};

void Note(std::vector<Covering>& found, const Thing& thing, uint64_t lines) {
  if (!lines) return;
  const auto known = std::ranges::find(found, thing, &Covering::thing);
  if (known == found.end())
    found.push_back({thing, lines});
  else
    known->lines |= lines;
}

std::span<const Lines> ToGoals(const Camera& view) {
  static std::vector<InTheWay::Goal> goals;  // their room serves the next look
  static std::vector<Lines> lines;
  goals.clear();
  lines.clear();
  (*InTheWay::GoalsAsked)(goals);
  for (const InTheWay::Goal& goal : goals) lines.push_back(Lines::To(view, goal));
  return lines;
}

// What stands lower than their hips, such as a table, hides nobody, unless one looks up from below; but a chair or a
// railing may stand before their legs. What is large and nearer to the view than they are isn't to hide much of the
// room, either, nor is the back of a board. Of what counts now, hardly a corner may be hidden, and of words nothing.
// What is far closer than the person fills the picture: any of it counts, and at an edge of the picture or in its sky,
// much of it. No post before the person cuts the middle of the picture in two.
std::vector<Covering>& FindCovering(const Camera& view, const InTheWay::Person& who) {
  static std::vector<Covering> found;  // its room serves the next look
  found.clear();
  if (who.half <= 0) return found;
  const float hips = std::min(who.ground + TableHigh, view.node().position().y);
  constexpr float Trunk = 0.35f, Leg = 0.4f, Wide = 0.17f;  // metres: half of each
  const Vector3 body = who.own.value_or(who.middle);
  const Lines person = Lines::To(view, who), own = Lines::To(view, body, Trunk, Wide),
              legs = Lines::To(view, {body.x, who.ground + Leg + 0.05f, body.z}, Leg, Wide), ahead = Lines::Ahead(view),
              across = Lines::Across(view), left = Lines::Beside(view, -1), right = Lines::Beside(view, 1),
              above = Lines::Above(view);
  const std::span<const Lines> goals = ToGoals(view);
  const auto mayHide = [&](const Bounds& bounds) {
    const auto meets = [&](const Lines& lines) { return lines.MayMeet(bounds); };
    if (meets(legs) && !IsTable(bounds)) return true;
    return bounds.max.y > hips && (meets(person) || meets(own) || meets(ahead) || meets(left) || meets(right) ||
                                   meets(above) || std::ranges::any_of(goals, meets));
  };
  const auto hidesGoal = [&](const Renderer& drawn, Mesh::Part triangles, const Bounds& bounds) {
    constexpr int Corner = 2;  // lines
    uint64_t met = 0;
    for (const Lines& goal : goals) {
      const int now = std::popcount(Hides(drawn, triangles, bounds, goal));
      met |= now > (goal.toWords ? 0 : Corner) ? Lines::All : now > 0 ? 1 : 0;
    }
    return met;
  };
  // `much`: of the lines to that part of them.
  const auto hidesBody = [](const Renderer& drawn, Mesh::Part triangles, const Bounds& bounds, const Lines& part,
                            int much) -> uint64_t {
    const int met = std::popcount(Hides(drawn, triangles, bounds, part));
    return met >= much ? Lines::All : met > 0 ? 1 : 0;
  };
  const auto hides = [&](const Renderer& drawn, Mesh::Part triangles, const Bounds& bounds, bool isBack) {
    const int much = isBack ? 1 : 2;  // lines
    constexpr float Large = 0.3f;     // metres
    constexpr float Close = 0.65f;    // of the way to the person
    constexpr float Far = 1000;
    constexpr int Much = 9, MuchOfClose = 5;  // lines to an edge of the picture
    const uint64_t ofLegs = IsTable(bounds) ? 0 : hidesBody(drawn, triangles, bounds, legs, 7);
    if (bounds.max.y <= hips) return ofLegs;
    const uint64_t met = ofLegs | hidesBody(drawn, triangles, bounds, person, 5) |
                         (who.own ? hidesBody(drawn, triangles, bounds, own, 5) : 0) |
                         hidesGoal(drawn, triangles, bounds);
    if (IsRailingBeside(bounds, person.eye(), body, who.ground) || IsInWallBeside(bounds, person.eye(), body))
      return met;
    constexpr float Before = 0.9f;  // of the way to the person
    const Vector3 size = bounds.size(), eye = person.eye();
    // Its middle may be far away: one thing can be a whole row of posts.
    const float toPerson = Distance(person.middle(), eye);
    float toPost = Before * toPerson;
    if (Hides(drawn, triangles, bounds, across, toPost) && toPost < Before * toPerson) return Lines::All;
    const bool isLarge = std::max(size.x, size.z) >= Large;
    if (!isBack && Distance(NearestIn(bounds, eye), eye) > (isLarge ? 1 : Close) * toPerson) return met;
    float away = Far;
    const uint64_t anywhere = Hides(drawn, triangles, bounds, ahead, away), before = anywhere & Lines::CoarseAmongWide;
    const int beside = std::max(std::popcount(Hides(drawn, triangles, bounds, left, away)),
                                std::popcount(Hides(drawn, triangles, bounds, right, away))),
              over = std::popcount(Hides(drawn, triangles, bounds, above, away));
    const bool isClose = away < Close * toPerson;
    if (!isClose && (!isLarge || (!isBack && away > toPerson))) return met;
    if (isLarge && (std::popcount(before) >= much || (isClose && anywhere))) return Lines::All;
    const int muchAbove = !isLarge ? 12 : isClose ? 2 : 4;  // posts reach up there, lamps hang there
    if (over >= muchAbove || std::max(beside, isLarge ? 0 : std::popcount(anywhere)) >= (isClose ? MuchOfClose : Much))
      return Lines::All;
    return met | before | (beside > 0 || (isLarge && over > 0) ? 1 : 0);
  };
  for (const Renderer* drawn : Renderer::All()) {
    const Bounds& bounds = drawn->WorldBounds();
    if (!mayHide(bounds)) continue;
    const auto* objects = drawn->node().Get<ObjectsInMesh>();
    const Node& whole = objects ? drawn->node() : WholeOf(drawn->node());
    if (!MayThin(*drawn, whole, person.eye())) continue;
    if (!objects) {
      const Mesh* mesh = drawn->mesh().Get();
      const Mesh::Part all{0, mesh ? static_cast<int>(mesh->indices.size()) : 0};
      Note(found, {&whole}, hides(*drawn, all, bounds, IsFlat(*drawn) && whole.Below<Canvas>()));
      continue;
    }
    const Matrix4& world = drawn->node().world();
    for (const ObjectsInMesh::One& one : objects->all) {
      const Bounds stands = one.bounds.Transformed(world);
      if (!mayHide(stands)) continue;
      const bool isBack = Dot(world.Direction(one.front), stands.center() - person.eye()) > 0;
      Note(found, {nullptr, one.object}, hides(*drawn, one.triangles, stands, isBack));
    }
  }
  return found;
}

// Where all of it stands. Adds what is drawn of it to the glass, if there is one.
Bounds AreaOf(const Thing& thing, Glass* glass = nullptr) {
  Bounds area;
  for (Renderer* drawn : Renderer::All()) {
    if (thing.node) {
      if (!drawn->node().IsBelow(*thing.node)) continue;
      if (glass) glass->Add(*drawn);
      area.Add(drawn->WorldBounds());
    } else if (const auto* objects = drawn->node().Get<ObjectsInMesh>()) {
      const auto one = std::ranges::find(objects->all, thing.object, &ObjectsInMesh::One::object);
      if (one == objects->all.end()) continue;
      if (glass) glass->Add(*drawn, one->triangles);
      area.Add(one->bounds.Transformed(drawn->node().world()));
    }
  }
  return area;
}

bool Carries(const Bounds& carrier, const Bounds& thing) {
  constexpr float OverGround = 0.1f, Stacked = 0.3f;  // metres: a stool may stand below a bench, a tube in a rack on it
  const Vector3 middle = thing.center();
  const float foot = thing.min.y - carrier.min.y;
  return foot > OverGround && foot < carrier.size().y + Stacked &&
         carrier.Contains({middle.x, carrier.center().y, middle.z});
}

// Without it, they would hang in the air.
void AddCarried(const Bounds& carrier, Glass& glass) {
  for (Renderer* drawn : Renderer::All()) {
    const Node& node = drawn->node();
    if (const auto* objects = node.Get<ObjectsInMesh>()) {
      for (const ObjectsInMesh::One& one : objects->all) {
        if (Carries(carrier, one.bounds.Transformed(node.world())) && Carries(carrier, AreaOf({nullptr, one.object})))
          glass.Add(*drawn, one.triangles);
      }
    } else if (Carries(carrier, drawn->WorldBounds()) && !IsOfPersonOrWall(*drawn) &&
               Carries(carrier, AreaOf({&WholeOf(node)}))) {
      glass.Add(*drawn);
    }
  }
}

Thinned MakeGlass(const Thing& thing, double now, bool withCarried) {
  auto glass = std::make_unique<Glass>();
  const Bounds area = AreaOf(thing, glass.get());
  if (withCarried && !IsWall(area.size()))
    AddCarried(area, *glass);  // between posts that belong together is half a room
  glass->thing = thing.node;
  return {thing, std::move(glass), area, true, now};
}

// What one uses, or is sent to, stays, and would hang in the air without what carries it. So would the person here.
void KeepWhatCarries(std::vector<Covering>& covering, const InTheWay::Person& who) {
  static std::vector<Vector3> feet;  // its room serves the next look
  if (covering.empty()) return;
  const Vector3 body = who.own.value_or(who.middle);
  feet.assign(1, {body.x, who.ground, body.z});
  (*InTheWay::FeetAsked)(feet);
  std::erase_if(covering, [](const Covering& one) {
    constexpr float Gap = 0.05f, High = 2.2f, Deep = 1;  // metres
    const Bounds area = AreaOf(one.thing), around{area.min - One * Gap, area.max + One * Gap};
    // Posts with lamps between them carry nothing of what stands there.
    const bool isFrame = area.size().y > High && std::min(area.size().x, area.size().z) > Deep;
    const Vector3 own{area.center().x, area.min.y, area.center().z};
    return std::ranges::any_of(feet, [&](Vector3 foot) {
      return (!isFrame && foot.y > area.center().y && around.Contains(foot)) || Distance(foot, own) < Gap;
    });
  });
}

// All that hides some of these places, people included: nobody else is looked at now.
std::vector<Covering> FindBefore(const Camera& view, const Node& thing, std::span<const Vector3> places) {
  std::vector<Covering> found;
  const Lines lines(view, places);
  for (const Renderer* drawn : Renderer::All()) {
    const Node& node = drawn->node();
    const Bounds& bounds = drawn->WorldBounds();
    if (!lines.MayMeet(bounds) || node.IsBelow(thing) || !drawn->material() || drawn->material()->transparent())
      continue;
    const auto* person = node.Above<PlayerNetworkSetup>();
    if (!person && IsOfPersonOrWall(*drawn)) continue;
    if (const auto* objects = node.Get<ObjectsInMesh>()) {
      for (const ObjectsInMesh::One& one : objects->all) {
        const Bounds stands = one.bounds.Transformed(node.world());
        Note(found, {nullptr, one.object}, Hides(*drawn, one.triangles, stands, lines));
      }
    } else {
      const Mesh* mesh = drawn->mesh().Get();
      const Mesh::Part all{0, mesh ? static_cast<int>(mesh->indices.size()) : 0};
      Note(found, {person ? &person->node() : &WholeOf(node)}, Hides(*drawn, all, bounds, lines));
    }
  }
  return found;
}

// A third of them has to be covered, and none for it to become whole again: it doesn't flicker as one walks by.
void Thin(const std::vector<Covering>& covering, bool withCarried) {
  constexpr int Third = 3;
  const double now = Clock::RealTime();
  for (Thinned& one : looked->thinned) {
    const bool hides = std::ranges::find(covering, one.thing, &Covering::thing) != covering.end();
    if (std::exchange(one.hides, hides) != hides) one.changedAt = now;
  }
  for (const auto& [thing, lines] : covering) {
    const bool isKnown = std::ranges::find(looked->thinned, thing, &Thinned::thing) != looked->thinned.end();
    if (!isKnown && std::popcount(lines) >= Third) looked->thinned.push_back(MakeGlass(thing, now, withCarried));
  }
}

// Nothing is left of it but its shadow: a tint over the room would look like a fault of the picture.
void Fade(const Camera& view) {
  constexpr float Seconds = 0.2f;
  constexpr double Begins = 0.05, Ends = 0.6;  // seconds after the change: who walks is past a post soon
  const double now = Clock::RealTime();
  const float step = Clock::RealDelta() / Seconds;
  std::erase_if(looked->thinned, [&](const Thinned& one) {
    Glass& glass = *one.glass;
    const Vector3 eye = view.node().position();
    glass.view = &view;
    // Signs behind it are drawn first, though its middle may be farther than they are, as that of a railing.
    glass.middle = NearestIn(one.area, eye);
    const bool waits = now - one.changedAt < (one.hides ? Begins : Ends);
    const float goal = one.hides ? 0 : 1;
    if (!waits) glass.seen = std::clamp(goal, glass.seen - step, glass.seen + step);
    return !waits && !one.hides && glass.seen == 1;
  });
}

}  // namespace

bool InTheWay::MayPass(const Collider& thing, Vector3 person) {
  if (EditMode::IsOn()) return false;  // then all of it stays whole
  const Node& node = thing.node();
  const auto* part = node.Above<PartOfBuilding>();
  if (part ? part->isWall : IsWall(thing.bounds().size())) return false;
  const Node& whole = WholeOf(node);
  return !whole.Below<Canvas>() || ShowsWords(whole, person);
}

// Whether it is time to look again.
static bool IsDue(const Camera& view) {
  constexpr float Moved = 0.02f;              // metres
  constexpr double Every = 0.15, AtRest = 1;  // seconds: things may come
  constexpr double Settles = 0.8;             // seconds: whoever stops begins to read
  const Vector3 eye = view.node().position();
  const double now = Clock::RealTime(), since = now - looked->at;
  if (Distance(eye, looked->eye) > Moved) looked->movedAt = now;
  if (since < (now - looked->movedAt < Settles ? Every : AtRest)) return false;
  looked->eye = eye;
  looked->at += since;
  return true;
}

void InTheWay::Clear(const Camera& view, const Person& person) {
  if (IsDue(view)) {
    std::vector<Covering>& covering = FindCovering(view, person);
    KeepWhatCarries(covering, person);
    Thin(covering, true);
  }
  if (!looked->thinned.empty()) Fade(view);
}

void InTheWay::Clear(const Camera& view, const Node& thing, const std::function<std::vector<Vector3>()>& places) {
  if (IsDue(view)) Thin(FindBefore(view, thing, places()), false);
  if (!looked->thinned.empty()) Fade(view);
}

void InTheWay::Leave() {
  looked->thinned.clear();
  looked->at = 0;
}
