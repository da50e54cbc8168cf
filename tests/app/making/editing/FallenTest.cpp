// A picture that is given weight falls off its wall. Whoever takes that back wants it on the wall again.
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/QueltInspectorTabs.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/Visitor.h"

TEST(Fallen, HangsAgainAfterOneUndo) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1280, 720}));
  RuntimeMadeObject& picture = *RuntimeMadeObject::WithId("10000162");
  const Vector3 hung = picture.node().position();
  const auto away = [&] { return Distance(picture.node().position(), hung); };
  picture.Tell("RPC_Set_Object_Gravity", true);
  ASSERT_TRUE(mila.Until([&] { return away() > 0.5f; }, 10));
  mila.Run(1);  // an entry for undo
  QueltEditPresenter::Ensure().UndoOnce();
  mila.Run(1);
  EXPECT_LT(away(), 0.001f);
}

TEST(Fallen, HangsAgainAlsoWhereItsMakersOnlyLetItGo) {
  Visitor mila;
  ASSERT_TRUE(mila.EditStudio({1600, 900}));
  RuntimeMadeObject& picture = *RuntimeMadeObject::WithId("10000162");
  const Vector3 hung = picture.node().position();
  const auto away = [&] { return Distance(picture.node().position(), hung); };
  picture.Tell("RPC_Set_Object_Gravity", true);
  picture.Tell("RPC_Set_Object_Kinematic", true);
  mila.Run(1);
  picture.node().Get<QueltEditTarget>()->MoveTo({hung, picture.node().rotation(), picture.node().localScale()});
  QueltEditPresenter::Ensure().Session().Select(picture.node().Get<QueltEditTarget>(), Clock::RealTime());
  mila.Run(1);
  Quelt::Creator::QueltInspectorTabs::Open("body");
  mila.Run(0.5);
  mila.stage.Click("bodyContainer/Kinematic/Switch");
  ASSERT_TRUE(mila.Until([&] { return away() > 0.5f; }, 10));
  mila.stage.Press(Key::LeftControl, Key::Z);
  mila.Run(1);
  EXPECT_LT(away(), 0.001f);
}
