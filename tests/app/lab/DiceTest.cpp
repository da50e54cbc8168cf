// Dice of the laboratory: which number shows, and what everybody in the room sees of a roll.
#include <set>

#include "app/blocks/language/values/VariablesManager.h"
#include "app/lab/core/LabNet.h"
#include "app/lab/devices/LabDice.h"
#include "app/lab/devices/LabDieShapes.h"
#include "engine/render/Renderer.h"
#include "tests/app/lab/LabDevicesTest.h"
#include "tests/support/app/Blocks.h"

using namespace Quelt::Interactables;

namespace {

TEST(LabDieShapes, EveryDieIsAFairBody) {
  const struct {
    int sides;
    size_t corners;
    float inradius;
  } cases[]{{4, 3, 1 / 3.0f}, {8, 3, 0.57735f}, {10, 4, 0.665506f}, {12, 5, 0.794654f}, {20, 3, 0.794654f}};
  // For the regular bodies the expected distances belong to corners that lie 1 from the middle:
  // 1/3 for four faces, 0.57735 for eight. Together with the number of faces, the set below proves
  // that each number from 1 to sides stands there once.
  for (const auto& [sides, corners, inradius] : cases) {
    SCOPED_TRACE(sides);
    const LabDieShapes::Shape& shape = LabDieShapes::Get(sides);
    ASSERT_EQ(shape.faces.size(), static_cast<size_t>(sides));
    EXPECT_NEAR(shape.inradius, inradius, 1e-4f);
    std::set<int> seen;
    for (const LabDieShapes::Face& face : shape.faces) {
      EXPECT_EQ(face.corners.size(), corners);
      // The order of the corners decides which side is the front. The cross product of two edges
      // has to point the same way as the stored normal.
      const Vector3 front = Cross(face.corners[1] - face.corners[0], face.corners[2] - face.corners[0]);
      EXPECT_GT(Dot(front, face.normal), 0) << "seen from outside";
      ASSERT_TRUE(face.number >= 1 && face.number <= sides);
      EXPECT_TRUE(seen.insert(face.number).second) << face.number << " stands there twice";
      for (const LabDieShapes::Face& other : shape.faces) {
        // Opposite faces add up to one more than the sides: 1 lies across from 20. With four faces
        // no two are opposite, so nothing is compared there.
        if (Dot(face.normal, other.normal) < -0.999f) EXPECT_EQ(face.number + other.number, sides + 1);
      }
    }
  }
}

// Stored rolls name numbers: each has to stay where it is on its die.
TEST(LabDieShapes, NumbersKeepTheirFaces) {
  // Each direction built from these has length 1, for example 0.8507² + 0.5257² = 1. The dot
  // product below is therefore the cosine of the angle, and 0.999 allows less than 3 degrees.
  constexpr float C = 0.57735f, P = 0.8507f, Q = 0.5257f, R = 0.9342f, S = 0.3568f;
  const struct {
    int sides, number;
    Vector3 normal;
  } cases[]{{4, 1, {-C, -C, -C}}, {4, 3, {C, -C, C}},    {8, 1, {C, C, C}},   {8, 5, {-C, C, C}},   {8, 6, {-C, C, -C}},
            {12, 1, {0, P, Q}},   {12, 3, {P, Q, 0}},    {12, 9, {Q, 0, -P}}, {20, 1, {C, C, C}},   {20, 6, {R, S, 0}},
            {20, 9, {R, -S, 0}},  {20, 16, {C, -C, -C}}, {20, 2, {0, R, S}},  {20, 19, {0, -R, -S}}};
  for (const auto& [sides, number, normal] : cases) {
    const auto& faces = LabDieShapes::Get(sides).faces;
    const auto face = std::ranges::find(faces, number, &LabDieShapes::Face::number);
    EXPECT_GT(Dot(face->normal, normal), 0.999f) << number << " of " << sides;
  }
  // Angles in degrees, by number less one. Opposite faces are half a turn apart: 1 stands at 36
  // and 10 at 216, 2 at 324 and 9 at 144.
  const int around[]{36, 324, 108, 180, 252, 72, 0, 288, 144, 216};  // 1 to 5 above, the others below
  for (const LabDieShapes::Face& face : LabDieShapes::Get(10).faces) {
    const float angle = static_cast<float>(around[face.number - 1]) * ToRadians;
    const Vector3 way{std::cos(angle), 0, std::sin(angle)};
    EXPECT_NEAR(face.normal.y, face.number <= 5 ? 0.6728f : -0.6728f, 1e-3f) << face.number;
    // The faces are tilted, so the level part of a normal is about 0.74 long and the product can't
    // reach 1. More than 0.7 still means within 19 degrees, while the nearest other face is 36
    // away.
    EXPECT_GT(Dot(face.normal, way), 0.7f) << face.number;
  }
}

TEST(LabDieShapes, TheNumberShowsOnTop) {
  for (const int sides : {8, 10, 12, 20}) {
    for (const LabDieShapes::Face& face : LabDieShapes::Get(sides).faces)
      EXPECT_NEAR((LabDieShapes::Showing(sides, face.number, 40) * face.normal).y, 1, 1e-4f);
  }
  // With four faces one lies below, and the corner of its number is on top.
  EXPECT_NEAR((LabDieShapes::Showing(4, 3, 70) * LabDieShapes::Get(4).faces[2].normal).y, -1, 1e-4f);
  // The corner and the face with the same index lie opposite each other, so turning face 2 down
  // brings corner 2 up.
  EXPECT_NEAR((LabDieShapes::Showing(4, 3, 70) * LabDieShapes::Get(4).vertices[2]).y, 1, 1e-4f);
  // A number that the die hasn't got turns it, and tilts nothing.
  EXPECT_NEAR((LabDieShapes::Showing(20, 21, 90) * Right).z, -1, 1e-4f);
}

// ---- rolling

struct LabDiceTest : LabDevicesTest {
  LabDice* dice = nullptr;
  std::vector<std::pair<int32_t, bool>> landed;
  void OpenWith(std::initializer_list<std::pair<const char*, Json>> setup) {
    Open();
    RuntimeMadeObject& thing = Put("Dice", "Die");
    dice = thing.node().Get<LabDice>();
    for (const auto& [key, value] : setup) {
      Lab(thing).SetSetup(key, value);
      CatchUp();
    }
    LabDice::Landed->Listen(Action<const LabDice::Landing&>(
        [this](const LabDice::Landing& landing) { landed.emplace_back(landing.total, landing.mine); }));
  }
  // They fall by the clock of the room.
  bool Lands(size_t times) {
    // The number has to match exactly, so a landing told twice doesn't pass for one.
    return Until([&] { return landed.size() == times; }, 3);
  }
  std::string Read() {
    std::vector<ILabReadout::Reading> readings;
    dice->Readouts(readings);
    return readings.at(0).value();
  }
  Variable& Linked() {
    Variable& rolled = SceneVariablesManager::Instance().AddVariable("rolled", VariableType::Int, "0");
    dice->node().Get<Quelt::Creator::CounterVariable>()->LinkToVariable(
        "rolled", std::string(SceneVariablesManager::ReservedPageId));
    return rolled;
  }
  // Writes a roll into the state without anybody rolling here, begun so many seconds ago. The
  // faces come as text, so that a test can also hand in an empty list.
  void Show(const char* faces, double ago) {
    dice->lab()->SetState("roll", {{"f", *ReadJson(faces)}, {"s", 7}, {"t", LabNet::Clock() - ago}, {"a", 0}});
  }
};

TEST_F(LabDiceTest, WhatWasRolledIsSeenOnceTheyLieStill) {
  OpenWith({{"count", "3"}, {"sides", "8"}});
  dice->RollByHand();
  // The clock is read after the roll has begun, so the measured time is rather too short than too
  // long.
  const double begun = LabNet::Clock();
  ASSERT_TRUE(Lands(1));
  EXPECT_GE(LabNet::Clock() - begun, 1.2) << "nobody knows it before";
  EXPECT_EQ(landed[0], std::pair(dice->Total(), true));
  const Json& faces = dice->lab()->State("roll")["f"];
  EXPECT_EQ(faces.size(), 3);
  int sum = 0;
  for (const Json& face : faces) sum += face.get<int>();
  EXPECT_EQ(dice->Total(), sum);
  // The dice share their parent with other nodes, hence the name. On eight faces each has a
  // parallel one opposite, so a die lies flat exactly when one normal points straight up.
  for (const Node* die : dice->node().children()) {
    if (die->name != "d8") continue;
    const auto& all = LabDieShapes::Get(8).faces;
    const auto top =
        std::ranges::max_element(all, {}, [&](const auto& face) { return (die->rotation() * face.normal).y; });
    EXPECT_GT((die->rotation() * top->normal).y, 0.999f) << "it lies on a face";
  }
}

// Who comes while they tumble sees the rest of it; who comes later finds them as they lie.
TEST_F(LabDiceTest, LateNewsIsNoRoll) {
  OpenWith({{"count", "3"}});
  // One second after its start a roll is still under way: it can be read at once, and its landing
  // is yet to be told.
  Show("[2,5,6]", 1);
  EXPECT_EQ(Read(), "2 + 5 + 6 = 13");
  EXPECT_TRUE(Lands(1));
  // After two seconds it is over. The new faces are shown, but no second landing may be announced.
  Show("[1,1,1]", 2);
  stage.Run(0.1);
  EXPECT_EQ(landed.size(), 1);
  EXPECT_EQ(Read(), "1 + 1 + 1 = 3");
  Show("[]", 9);
  EXPECT_EQ(dice->Total(), 1) << "what makes no sense shows a one";
  // The total is 9 before the reset, so the 1 afterwards can't be left over from the empty roll.
  Show("[3,3,3]", 9);
  dice->lab()->ResetToSetup();
  CatchUp();
  EXPECT_EQ(dice->Total(), 1);
}

TEST_F(LabDiceTest, APersonalRollStaysHere) {
  OpenWith({{"mode", "personal"}, {"sides", "20"}});
  dice->RollByHand();
  ASSERT_TRUE(Lands(1));
  EXPECT_TRUE(landed[0].second);
  // The landing is told on this device, yet nothing of it is in the state that the others would
  // read.
  EXPECT_TRUE(dice->lab()->State("roll").is_null());
}

TEST_F(LabDiceTest, TheyAreBuiltAsTheirMakerSays) {
  OpenWith({{"count", "3"}, {"sides", "20"}});
  // Dice are named after their sides, so this also finds those that an earlier set-up should have
  // taken away with it.
  const auto count = [&](const char* name) {
    return std::ranges::count(dice->node().children(), name, [](const Node* one) { return one->name; });
  };
  EXPECT_EQ(count("d20"), 3);
  dice->lab()->SetSetup("count", "1");
  CatchUp();
  EXPECT_EQ(count("d20"), 1);
  dice->lab()->SetSetup("sides", "6");
  CatchUp();
  EXPECT_EQ(count("d20"), 0);
}

// Scripts roll it as any other die, wait for it, and find the sum in its variable.
TEST_F(LabDiceTest, AScriptRollsAndGoesOnOnceItLies) {
  OpenWith({{"count", "2"}});
  Variable& rolled = Linked();
  TestPage page;
  Variable& after = page.Add("after");
  page.Run({AtStart({Block("action_roll_dice", {{"target", "Die"}, {"wait", "Wait"}}),
                     Block("variables_set_variable", {{"variable", "after"}, {"value", 1}})})});
  // After one second the dice are still in the air, so the block behind the waiting one must not
  // have run.
  stage.Run(1);
  EXPECT_EQ(after.Float(), 0);
  ASSERT_TRUE(Lands(1));
  CatchUp();
  EXPECT_EQ(after.Float(), 1);
  EXPECT_EQ(rolled.Int(), dice->Total());
}

// Lena's device decides, and goes before it has written the number down.
TEST_F(LabDiceTest, TheirNumberCountsThoughWhoDecidesHasLeft) {
  Guest& lena = Come("lena");
  OpenWith({{"count", "2"}});
  Variable& rolled = Linked();
  // The roll names Lena as the one who decides, and is put into the room's properties by her
  // client, as if her device had rolled.
  const Json roll{{"f", {5, 6}}, {"s", 7}, {"t", LabNet::Clock()}, {"a", lena.actor()}};
  lena.client->SetRoomProperties({{LabNet::LivePrefix + dice->lab()->Id(), WriteJson({{"s.roll", roll}})}});
  ASSERT_TRUE(Lands(1));
  // Once it has landed, writing the sum is up to Lena's device, and this one must hold back. Only
  // after she leaves does it write 5 + 6 = 11, so the 0 has to be checked before that.
  EXPECT_EQ(rolled.Int(), 0);
  lena.client->Leave();
  EXPECT_TRUE(Until([&] { return rolled.Int() == 11; }));
}

}  // namespace
