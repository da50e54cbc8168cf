#include <gtest/gtest.h>

#include <unordered_set>

#include "base/data/Assets.h"
#include "base/data/Files.h"
#include "content/spaces/Finish.h"
#include "content/spaces/FurnishedSpace.h"
#include "content/spaces/SoftLight.h"
#include "engine/render/Renderer.h"
#include "tests/support/engine/Stage.h"

namespace {

Json Plan(const char* objects, const char* places) {
  Json plan = Json::parse(R"({"palette": {"red": "#FF0000", "blue": "#0000FF"}})");
  plan["objects"] = Json::parse(objects);
  plan["plan"]["room"] = Json::parse(places);
  return plan;
}

// What a body whose faces all look outwards encloses.
float Volume(const SpacePlan::Surface& surface) {
  float sum = 0;
  for (auto [a, b, c] : surface.faces) {
    sum += Dot(surface.corners[a].place, Cross(surface.corners[b].place, surface.corners[c].place)) / 6;
  }
  return sum;
}

// Pieces of a thing that touch neither the rest of it nor the floor: how many small cubes of space each fills.
std::vector<size_t> Floating(const std::vector<SpacePlan::Surface>& surfaces) {
  constexpr float Cube = 0.015f;
  constexpr int64_t Row = 4096, Level = Row * Row;
  std::unordered_set<int64_t> filled;
  for (const SpacePlan::Surface& surface : surfaces) {
    for (auto [i, j, k] : surface.faces) {
      const Vector3 a = surface.corners[i].place / Cube, b = surface.corners[j].place / Cube - a,
                    c = surface.corners[k].place / Cube - a;
      const int steps = 1 + static_cast<int>(std::max({b.Length(), c.Length(), (b - c).Length()}));
      for (int u = 0; u <= steps; ++u) {
        for (int v = 0; u + v <= steps; ++v) {
          const Vector3 at = a + (b * static_cast<float>(u) + c * static_cast<float>(v)) / static_cast<float>(steps);
          filled.insert(std::lround(at.y) * Level + std::lround(at.z) * Row + std::lround(at.x));
        }
      }
    }
  }
  std::vector<size_t> floating;
  size_t largest = 0;
  while (!filled.empty()) {
    std::vector<int64_t> piece{*filled.begin()};
    filled.erase(filled.begin());
    bool stands = false;
    for (size_t next = 0; next < piece.size(); ++next) {
      const int64_t at = piece[next];
      stands = stands || std::abs(at) < 3 * Level;
      for (int64_t side = 0; side < 27; ++side) {
        const int64_t beside = at + side % 3 - 1 + (side / 3 % 3 - 1) * Row + (side / 9 - 1) * Level;
        if (filled.erase(beside)) piece.push_back(beside);
      }
    }
    largest = std::max(largest, piece.size());
    if (!stands) floating.push_back(piece.size());
  }
  std::erase(floating, largest);
  return floating;
}

}  // namespace

TEST(SpacePlan, BodiesHaveTheirSizeAndLookOutwards) {
  struct Case {
    const char* line;
    float volume;
  } cases[] = {
      {R"({"box": [1, 2, 3], "round": 0})", 6},
      {R"({"box": [1, 1, 1], "round": 0.2, "steps": 4})", 0.90f},
      {R"({"ball": [2, 2, 2], "steps": 8})", 4.14f},
      {R"({"lathe": [[0, 1], [1, 1], [1, 0], [0, 0]], "steps": 60})", 3.14f},
      {R"({"tube": [[0, 0, 0], [0, 2, 0]], "radius": [1], "steps": 60})", 6.27f},
      {R"({"tube": [[0, 0, 0], [3, 0, 0]], "radius": [0.5, 0.5], "steps": 60})", 2.35f},
      {R"({"flat": [[0, 0], [2, 0], [2, 2], [1, 1], [0, 2]], "thick": 1})", 3},
      {R"({"flat": [[0, 0], [0, 2], [2, 2], [2, 0]], "thick": 1})", 4},
      {R"({"flat": [[0, 0], [3, 0]], "line": 0.5, "thick": 1})", 1.5f},
      {R"({"flat": [[0, 0], [3, 0], [3, 3], [0, 3], [0, 0]], "line": 1, "thick": 1})", 12},
      {R"({"sheet": [[0, 0], [1, 0]], "width": [1], "cut": 0, "thick": 0.1, "steps": 40, "across": 20})", 0.089f},
      {R"({"box": [1, 2, 3], "round": 0, "at": [5, 0, 0], "mirror": "x"})", 12},
      {R"({"box": [1, 1, 1], "round": 0, "at": [2, 0, 0], "copies": 3, "to": {"at": [9, 0, 0], "size": 3}})", 36},
  };
  for (const Case& one : cases) {
    Json plan = Plan((R"({"thing": [)" + std::string(one.line) + "]}").c_str(), R"([{"use": "thing"}])");
    auto surfaces = SpacePlan(plan).Build();
    ASSERT_EQ(surfaces.size(), 1u) << one.line;
    EXPECT_NEAR(Volume(surfaces[0]), one.volume, one.volume * 0.02f) << one.line;
  }
}

// So small ones cost little, and large ones show no corners to who stands before them.
TEST(SpacePlan, TurnedThingsAreAsFineAsTheyAreLarge) {
  size_t before = 0;
  for (const char* line :
       {R"({"lathe": [[0, 1], [0.03, 1], [0.03, 0], [0, 0]]})", R"({"lathe": [[0, 1], [0.3, 1], [0.3, 0], [0, 0]]})",
        R"({"lathe": [[0, 1], [0.3, 1], [0.3, 0], [0, 0]], "size": [3, 1, 3]})"}) {
    const Json plan = Plan((R"({"thing": [)" + std::string(line) + "]}").c_str(), R"([{"use": "thing"}])");
    const SpacePlan::Surface turned = SpacePlan(plan).Build().at(0);
    float radius = 0;
    for (const SpacePlan::Corner& corner : turned.corners) radius = std::max(radius, corner.place.x);
    EXPECT_LT(radius - std::sqrt(Volume(turned) / Pi), 0.001f) << line;
    EXPECT_GT(turned.faces.size(), before) << line;
    before = turned.faces.size();
  }
}

TEST(SpacePlan, GlobesShowTheLandWhereItIs) {
  const Json plan = Plan(R"({"globe": [{"land": 1}]})", R"([{"use": "globe"}])");
  const SpacePlan::Surface land = SpacePlan(plan).Build().at(0);
  const auto isLand = [&](float north, float east) {
    const float up = north * ToRadians, around = east * ToRadians;
    const Vector3 way{std::cos(up) * std::sin(around), std::sin(up), std::cos(up) * std::cos(around)};
    return std::ranges::any_of(land.faces, [&](const auto& face) {
      const Vector3 a = land.corners[face[0]].place, b = land.corners[face[1]].place, c = land.corners[face[2]].place;
      return Dot(Cross(a, b), way) >= 0 && Dot(Cross(b, c), way) >= 0 && Dot(Cross(c, a), way) >= 0;
    });
  };
  struct Spot {
    const char* name;
    float north, east;
  };
  for (const Spot& spot : {Spot{"London", 51.5f, -0.1f},
                           {"Cairo", 30, 31.2f},
                           {"Cape Town", -33.9f, 18.5f},
                           {"Rio", -22.9f, -43.2f},
                           {"New York", 40.8f, -74},
                           {"Sydney", -33.8f, 151},
                           {"Tokyo", 35.7f, 139.6f},
                           {"Moscow", 55.8f, 37.6f},
                           {"Delhi", 28.6f, 77.2f},
                           {"the South Pole", -90, 0}})
    EXPECT_TRUE(isLand(spot.north, spot.east)) << spot.name;
  for (const Spot& spot : {Spot{"the Atlantic", 30, -40},
                           {"the Pacific", 0, -150},
                           {"the Indian Ocean", -25, 80},
                           {"the Mediterranean", 34.5f, 19},
                           {"the Black Sea", 43.3f, 34},
                           {"the Caspian Sea", 41.5f, 51},
                           {"Hudson Bay", 59, -86},
                           {"the Gulf of Mexico", 25, -90},
                           {"the North Pole", 90, 0}})
    EXPECT_FALSE(isLand(spot.north, spot.east)) << spot.name;
  EXPECT_NEAR(3 * Volume(land) / (4 * Pi), 0.29f, 0.02f) << "the share of the land";
}

TEST(SpacePlan, UsesObjectsInOtherColoursAndDropsWhatTheyHide) {
  Json plan = Plan(
      R"({"cube": [{"box": [1, 1, 1], "round": 0, "colour": "red"}],
                       "pair": [{"use": "cube"}, {"use": "cube", "size": 0.5, "swap": {"red": "blue"}}]})",
      R"([{"use": "pair", "at": [[0, 0, 0], [9, 0, 0, 90, 2]]}, {"use": "cube", "at": [20, 0, 0], "swap": {"red": "blue"}}])");
  auto surfaces = SpacePlan(plan).Build();
  size_t blue = 0, red = 0;
  Bounds bounds;
  for (const auto& corner : surfaces[0].corners) {
    (corner.color.z > 0.5f ? blue : red) += 1;
    bounds.Add(corner.place);
  }
  EXPECT_EQ(red, 2 * blue);  // the small one inside is gone both times, the last one is blue
  EXPECT_FLOAT_EQ(bounds.min.x, -0.5f);
  EXPECT_FLOAT_EQ(bounds.max.x, 20.5f);
  EXPECT_NEAR(bounds.max.z, 1, 1e-5f);
}

TEST(SpacePlan, PlantsHoldTogether) {
  const auto read = [](const char* file) { return ReadJson(Assets::Read(file).value_or("")).OrDefault(); };
  Json plan = read("worlds/studio.json");
  for (const char* file : {"worlds/TutorialIsland.json", "worlds/museum.json", "catalogue/things.json"}) {
    const Json more = read(file);
    for (const char* part : {"objects", "palette"}) plan[part].update(more[part]);
  }
  for (const char* plant : {"tuft", "bush", "planter", "herb", "vase", "trailing plant", "big-leaf plant", "tall plant",
                            "upright plant", "rose arch", "reeds", "water lilies"}) {
    plan["plan"] = {{"garden", {{{"use", plant}}}}};
    EXPECT_EQ(Floating(SpacePlan(plan).Build()), std::vector<size_t>()) << plant;
  }
}

TEST(FurnishedSpace, TheStudioStandsInTheWorldsAxes) {
  Stage stage;
  FurnishedSpace space;
  ASSERT_EQ(FurnishedSpace::Read("studio", space), "");
  EXPECT_NE(FurnishedSpace::Read("nowhere", space), "");
  auto spawns = space.Places("spawn");
  ASSERT_GE(spawns.size(), 8u);
  EXPECT_EQ(spawns[0].position, (Vector3{3, 0, 0.4f}));  // a few steps from the door, looking into the room
  EXPECT_GT(Dot(Quaternion::Euler({0, spawns[0].heading, 0}) * Forward, -Right), 0.99f);

  Node& home = stage.Add("Home");
  space.Show(home);
  size_t triangles = 0;
  for (MeshRenderer* renderer : home.AllBelow<MeshRenderer>())
    triangles += static_cast<size_t>(renderer->mesh()->TriangleCount());
  EXPECT_GT(triangles, 60000u);
  EXPECT_LT(triangles, 150000u);
  Environment& around = Environment::Now();  // brighter by the windows
  EXPECT_GT(around.AmbientAt({0, 1, 4}).At(Up).x, around.AmbientAt({4, 1, -4}).At(Up).x);
  for (const auto& wall : space.Walls()) EXPECT_FALSE(wall.bounds.Contains(spawns[0].position + Up)) << wall.name;
  for (const auto& thing : space.Furniture()) {
    for (const char* kind : {"spawn", "spawn outside"}) {
      for (const auto& place : space.Places(kind)) {
        EXPECT_GT((Vector2{place.position.x - thing.center.x, place.position.z - thing.center.z}.Length()),
                  std::min(thing.size.x, thing.size.z) / 2 + 0.3f)
            << thing.name;
      }
    }
  }
}

TEST(FurnishedSpace, HasASeatOnWhateverLooksLikeOne) {
  constexpr std::string_view Seats[]{"armchair", "bench",       "chair", "lounge chair",
                                     "pouf",     "round bench", "sofa",  "stool"};
  for (const char* name : {"studio", "laboratory", "museum", "escape", "TutorialIsland"}) {
    FurnishedSpace space;
    ASSERT_EQ(FurnishedSpace::Read(name, space), "");
    for (const FurnishedSpace::Thing& thing : space.Furniture())
      EXPECT_EQ(std::ranges::count(Seats, thing.name) > 0, !thing.seats.empty()) << thing.name << " in " << name;
  }
}

// One arrives before it, and goes out by the garden.
TEST(FurnishedSpace, NobodyWalksThroughAClosedEntrance) {
  Stage stage;
  for (const char* name : {"studio", "laboratory", "museum", "escape"}) {
    FurnishedSpace space;
    ASSERT_EQ(FurnishedSpace::Read(name, space), "");
    const Vector3 from = space.Places("spawn")[0].position + Up;
    const auto bars = [&](const FurnishedSpace::Wall& wall) {
      const Bounds& box = wall.bounds;
      return box.max.x > from.x && box.min.y < from.y && box.max.y > from.y && box.min.z < from.z && box.max.z > from.z;
    };
    EXPECT_TRUE(std::ranges::any_of(space.Walls(), bars)) << name;
  }
}

// These reach down to the floor.
TEST(FurnishedSpace, NobodyLeavesTheWaitingRoomByItsWindows) {
  FurnishedSpace space;
  ASSERT_EQ(FurnishedSpace::Read("escape", space), "");
  for (float x = 9.5f; x < 16.5f; x += 0.5f) {
    const Vector3 place{x, 1, 4.3f};
    const auto bars = [&](const FurnishedSpace::Wall& wall) { return wall.bounds.Contains(place); };
    EXPECT_TRUE(std::ranges::any_of(space.Walls(), bars)) << x;
  }
}

TEST(FurnishedSpace, IsKeptOnThisDeviceAndBuiltAgainWhenDamaged) {
  Stage stage;
  const std::string folder = Files::Data() + "/spaces/";
  auto corners = [&] {
    FurnishedSpace space;
    EXPECT_EQ(FurnishedSpace::Read("studio", space, {folder}), "");
    Node& shown = stage.Add("Space");
    space.Show(shown);
    size_t count = 0;
    float light = 0;
    for (MeshRenderer* part : shown.AllBelow<MeshRenderer>()) {
      count += part->mesh()->positions.size();
      if (!part->mesh()->uv[1].empty()) light += part->mesh()->uv[1].values.back();
    }
    DestroyNow(shown);
    return std::pair(count, light);
  };
  auto built = corners(), kept = corners();
  EXPECT_EQ(built, kept);
  ASSERT_EQ(Files::List(folder).size(), 1u);
  std::string file = folder + Files::List(folder)[0], whole = *Files::Read(file);
  Files::Write(file, std::string_view(whole).substr(0, whole.size() / 2));
  EXPECT_EQ(corners(), built);
  EXPECT_EQ(Files::Size(file), whole.size());
}

TEST(FurnishedSpace, WhatMovesIsNoPartOfTheBuilding) {
  Stage stage;
  FurnishedSpace space;
  ASSERT_EQ(FurnishedSpace::Read("laboratory", space), "");
  Node& shown = stage.Add("Space");
  space.Show(shown);
  Node* moving = shown.Child(FurnishedSpace::Moving);
  ASSERT_TRUE(moving);
  // Two boxes of tips stand side by side: they have one shape, but not the colour of their lids.
  std::vector<Node*> boxes;
  for (Node* piece : moving->children()) {
    EXPECT_TRUE(piece->Below<MeshRenderer>()) << piece->name;
    if (piece->name == "tip box") boxes.push_back(piece);
  }
  ASSERT_EQ(boxes.size(), 2u);
  EXPECT_NEAR(Distance(boxes[0]->position(), {0.444f, 1.089f, 2.4687f}), 0, 1e-4f);
  EXPECT_NEAR(Distance(boxes[0]->position(), boxes[1]->position()), 0.05f, 1e-4f);
  EXPECT_NE(boxes[0]->Below<MeshRenderer>()->mesh(), boxes[1]->Below<MeshRenderer>()->mesh());
  ASSERT_TRUE(space.FindPlace("light bench", "optics"));
  EXPECT_FALSE(space.FindPlace("light bench", "nothing"));
}
