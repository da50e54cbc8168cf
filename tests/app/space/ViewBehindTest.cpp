/*
 * Checks that the view from behind shows the person and what is ahead of them in the open, at
 * walls, in corners and at doors, and that it moves without jumps. Blocks are plain colliders
 * whose bounds are kept in a list, so the eye can be tested against all of them at any time. Where
 * there is no room behind the person, the view has to move into their own eyes.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/people/avatars/OwnBodyFade.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "engine/physics/Physics.h"
#include "engine/scene/Layers.h"
#include "engine/scene/Screen.h"
#include "tests/support/app/Walker.h"

namespace {

// Two opposite corners in metres; from holds the lower value on each axis, as Bounds are made of
// the two.
struct Wall {
  Vector3 from, to;
};
const Wall Behind{{-6, 0, -0.6f}, {6, 3, -0.4f}}, AtRight{{0.4f, 0, -6}, {0.6f, 3, 6}},
    AtLeft{{-0.6f, 0, -6}, {-0.4f, 3, 6}};
// Two pieces of wall and a lintel leave an opening 1 m wide and 2.1 m high.
const std::vector<Wall> Doorway{
    {{-6, 0, -0.2f}, {-0.5f, 3, 0}}, {{0.5f, 0, -0.2f}, {6, 3, 0}}, {{-0.5f, 2.1f, -0.2f}, {0.5f, 3, 0}}};

// Somebody in a house with a low ceiling, who looks along z.
struct ViewBehindTest : testing::Test {
  // The order of these members matters: the person is made on the stage, and the orbit is found
  // through the person.
  Stage stage{StartQuelt};
  std::vector<Bounds> blocks;
  Node& player;
  CameraOrbit* orbit;

  ViewBehindTest() : player(SomebodyWhoWalks(stage, {})), orbit(&OwnView(player)) {
    // Floor and ceiling reach as far as x = 400, because places are built 20 m apart along x and
    // the twelfth stands at 240.
    Build({{{-20, -1, -20}, {400, 0, 20}}, {{-20, 3, -20}, {400, 3.2f, 20}}});
  }
  void Build(const std::vector<Wall>& all, Vector3 at = {}) {
    for (const auto& [from, to] : all) {
      Bounds& block = blocks.emplace_back(from + at, to + at);
      stage.Add("Block").Add<Collider>([&](Collider& made) { made.SetBox(block.center(), block.size()); });
    }
  }

  const Camera& camera() const { return *orbit->node().Get<Camera>(); }
  Vector3 eye() const { return orbit->node().position(); }
  Vector3 head() const { return player.position() + Up * 1.55f; }
  // A point behind the camera may also be projected into the picture, so its depth z has to be
  // above 0.
  bool IsInPicture(Vector3 place) const {
    const Vector3 at = camera().ToScreen(place);
    return at.z > 0 && Rect{0, 0, Screen::Size().x, Screen::Size().y}.Contains({at.x, at.y});
  }
  float HeadInPicture() const {  // with its hair, of the picture's height
    // Points 0.18 m above and below the head's middle are projected, so a result of 0.2 means that
    // 0.36 m fill a fifth of the picture.
    const Vector3 half = camera().node().rotation() * Up * 0.18f;
    return (camera().ToScreen(head() + half).y - camera().ToScreen(head() - half).y) / Screen::Size().y;
  }
  void ExpectNotInside() const {
    for (const Bounds& block : blocks)
      EXPECT_FALSE(block.Contains(eye())) << eye().x << ' ' << eye().y << ' ' << eye().z;
  }
  // How far the view goes at most within a frame, apart from what the person goes.
  float FarthestJump(Key key, double seconds) {
    float farthest = 0;
    stage.Hold(key);
    for (double time = 0; time < seconds; time += 1 / 60.0) {
      // Taken relative to the person, so their own walking doesn't count as a jump of the view.
      const Vector3 before = eye() - player.position();
      stage.Frame();
      farthest = std::max(farthest, Distance(before, eye() - player.position()));
      ExpectNotInside();
    }
    stage.Hold(key, false);
    return farthest;
  }
};

TEST_F(ViewBehindTest, OneSeesOneselfAndWhatIsAheadWhereverThereIsRoom) {
  const struct {
    const char* where;
    std::vector<Wall> blocks;
    Vector3 stands;
    bool isRoom = true;
  } places[] = {
      {"in the open", {}, {}},
      {"with a wall at one's back", {Behind}, {}},
      {"a step before it", {Behind}, {0, 0, 0.8f}},
      {"in a corner", {Behind, AtRight}, {}},
      {"in the other corner", {Behind, AtLeft}, {}},
      {"in a corridor", {AtLeft, AtRight}, {}},
      {"right behind a door", Doorway, {0, 0, 0.5f}},
      {"further behind it", Doorway, {0, 0, 1.5f}},
      {"before a board", {{{-0.9f, 0.8f, -1}, {0.9f, 1.9f, -0.9f}}}, {}},
      {"before a shelf at a wall", {Behind, {{-0.5f, 0, -0.4f}, {0.5f, 1.9f, -0.1f}}}, {0, 0, 0.3f}},
      {"between walls", {Behind, AtLeft, AtRight}, {}, false},
      {"in a niche", {Behind, {{-2, 0, -6}, {-1.8f, 3, 6}}, AtRight}, {}, false},
  };
  Vector3 at;
  for (const auto& place : places) {
    SCOPED_TRACE(place.where);
    at.x += 20;
    Build(place.blocks, at);
    PlayerMovement::Instance()->changeMyPosition(at + place.stands);
    stage.Run(3);
    ExpectNotInside();
    EXPECT_TRUE(IsInPicture(player.position() + Vector3{0, 1.4f, 3})) << "what is ahead";
    // One is seen if the camera draws the layer of one's own body and that body isn't faded out.
    const bool isSeen = camera().layers & Layers::Mask({"LocalAvatarBody"}) && !OwnBodyFade::Fades(player);
    EXPECT_EQ(isSeen, place.isRoom);
    if (!place.isRoom) {
      EXPECT_LT(Distance(eye(), head()), 0.25f) << "one looks out of one's own eyes";
      continue;
    }
    EXPECT_TRUE(IsInPicture(head()) && IsInPicture(player.position() + Up * 0.9f)) << "down to the hips";
    EXPECT_GT(HeadInPicture(), 0.08f);
    EXPECT_LT(HeadInPicture(), 0.2f);
    Physics::Hit hit;
    const bool isCovered = Physics::Cast({eye(), head() - eye()}, hit, Distance(eye(), head()),
                                         {Layers::Mask({"Default"}), Physics::Filter::Pass});
    // Only things lower than 2 m may lie between eye and head, such as the board of 1.1 m; the
    // walls are 3 m high.
    EXPECT_TRUE(!isCovered || hit.collider->bounds().size().y < 2) << "only what turns to glass";
  }
}

TEST_F(ViewBehindTest, TheViewGlidesThroughDoorsAndIntoCorners) {
  constexpr float Most = 0.18f;  // metres in a frame
  Build(Doorway);
  PlayerMovement::Instance()->changeMyPosition({0.1f, 0, -4});
  stage.Run(2);
  EXPECT_LT(FarthestJump(Key::W, 6), Most) << "through a door";
  EXPECT_GT(player.position().z, 3);
  // The corner lies 40 m along x. From x = 38 the person walks backwards to the wall's face at z =
  // -0.4, then sideways towards the other wall at x = 40.4.
  Build({Behind, AtRight}, {40, 0, 0});
  PlayerMovement::Instance()->changeMyPosition({38, 0, 5});
  stage.Run(2);
  EXPECT_LT(FarthestJump(Key::S, 5), Most) << "backwards to a wall";
  EXPECT_LT(FarthestJump(Key::D, 3), Most) << "and along it into the corner";
}

}  // namespace
