// A picture that is given weight falls off its wall. Whoever takes that back wants it on the wall again.
#include "app/making/editing/QueltEditPresenter.h"
#include "app/space/elements/RuntimeMadeObject.h"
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
