// A picture that is given weight falls off its wall. Whoever takes that back wants it on the wall again.
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Visitor.h"

// Notes where a picture hangs and gives it gravity by RPC. Both tests wait until it is more than
// 0.5 away, undo, and want it within 0.001 of its place. SetUp has to read the position before it
// sends the RPC, or distances would count from somewhere on the way down.
struct Fallen : testing::Test {
  void SetUp() override {
    ASSERT_TRUE(mila.EditStudio({1600, 900}));
    picture = RuntimeMadeObject::WithId("10000162");
    hung = picture->node().position();
    picture->Tell("RPC_Set_Object_Gravity", true);
  }
  float Away() const { return Distance(picture->node().position(), hung); }
  bool Falls() {
    return mila.Until([&] { return Away() > 0.5f; }, 10);
  }

  Visitor mila;
  RuntimeMadeObject* picture = nullptr;
  Vector3 hung;
};

TEST_F(Fallen, HangsAgainAfterOneUndo) {
  ASSERT_TRUE(Falls());
  mila.Run(1);  // an entry for undo
  QueltEditPresenter::Ensure().UndoOnce();
  mila.Run(1);
  EXPECT_LT(Away(), 0.001f);
}

TEST_F(Fallen, HangsAgainAlsoWhereItsMakersOnlyLetItGo) {
  Node& node = picture->node();
  picture->Tell("RPC_Set_Object_Kinematic", true);
  mila.Run(1);
  // Gravity may have moved it since SetUp. It goes back first, or Falls() could be true before the
  // switch is clicked.
  node.Get<QueltEditTarget>()->MoveTo({hung, node.rotation(), node.localScale()});
  QueltEditPresenter::Ensure().Session().Select(node.Get<QueltEditTarget>(), Clock::RealTime());
  mila.Run(1);
  Quelt::Creator::QueltInspectorTabs::Open("body");
  mila.Run(0.5);
  mila.stage.Click("bodyContainer/Kinematic/Switch");
  ASSERT_TRUE(Falls());
  mila.stage.Press(Key::LeftControl, Key::Z);
  mila.Run(1);
  EXPECT_LT(Away(), 0.001f);
}
