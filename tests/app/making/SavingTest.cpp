// What a creator changes in a space is there when anybody comes back.
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/saving/QueltSceneChanges.h"
#include "app/making/saving/SceneSaver.h"
#include "app/space/elements/ElementText.h"
#include "app/space/elements/QueltObjectRecord.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OwnSpace.h"

namespace {

struct SavingTest : testing::Test {
  OwnSpace space{ElementsTest::Level()};
  RuntimeMadeObject& Element(const char* id) { return OwnSpace::Element(id); }
  testing::AssertionResult Settles(size_t changes) {
    QueltSceneChanges& list = QueltSceneChanges::Ensure();
    if (space.Until([&] { return list.Count() == changes; }, 20)) return testing::AssertionSuccess();
    std::string said;
    for (const auto& entry : list.Entries()) said += " " + entry.Id + ":" + std::to_string(entry.What);
    return testing::AssertionFailure() << said;
  }
  bool Save() {
    Task<bool> saving = SceneSaver::Instance->SaveNow();
    return space.Until([&] { return saving.Done(); }) && saving.Result();
  }
  void Move(const char* id, Vector3 to) {
    auto& target = *Element(id).node().Get<QueltEditTarget>();
    target.Claim();
    ASSERT_TRUE(space.Until([&] { return target.CanWrite(); }));
    target.MoveTo({to, Quaternion::Euler({0, 30, 0}), One * 1.5f});
  }
};

TEST_F(SavingTest, EverythingIsAsItWasLeft) {
  ASSERT_TRUE(space.Enter());
  ASSERT_TRUE(Settles(0));
  Move("12", {1, 2, 3});
  Element("11").Tell("UpdateTextMessage", std::string("Hello"));
  Element("11").Tell("RPC_SetMeshRenderer", false);
  Element("11").Play("UpdateTextColor", std::string("#0000FF"));  // play is never saved
  Element("13").OnClickDelete();
  auto copying = Element("12").CloneObjectAt({4, 1, 4});
  ASSERT_TRUE(Settles(4));
  const std::string copy = copying.Result()->Get<RuntimeMadeObject>()->objectApiID;
  space.stage.Press(Key::LeftControl, Key::S);
  EXPECT_TRUE(Settles(0));
  EXPECT_EQ(RuntimeMadeObject::All->size(), 3u) << "nothing is placed again";

  ASSERT_TRUE(space.GoHome());
  space.ForgetRooms();
  ASSERT_TRUE(space.Enter());
  EXPECT_EQ(RuntimeMadeObject::All->size(), 3u);
  EXPECT_FALSE(RuntimeMadeObject::WithId("13"));
  const auto lamp = QueltObjectRecord::AuthoredPose(Element("12"));
  EXPECT_LT(Distance(lamp.Position, {1, 2, 3}), 0.01f);
  EXPECT_LT(Angle(lamp.Rotation, Quaternion::Euler({0, 30, 0})), 0.1f);
  EXPECT_NEAR(lamp.Scale.x, 1.5f, 0.001f);
  EXPECT_LT(Distance(Element(copy.c_str()).node().position(), {4, 1, 4}), 0.01f);
  EXPECT_EQ(Element("11").node().Below<ElementText>()->label->text(), "Hello");
  EXPECT_FALSE(Element("11").isMeshVisible);
  EXPECT_EQ(dynamic_cast<TPTexte&>(*Element("11").objectData).Couleur, "#FF0000");
  EXPECT_TRUE(Settles(0));
}

}  // namespace
