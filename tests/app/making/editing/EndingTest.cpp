// Who stops editing plays, or closes the program.
#include "app/interface/focus/QueltMoveLock.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/editing/QueltEditTarget.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Clock.h"
#include "tests/support/app/OwnSpace.h"

namespace {

// A new thing is selected and looked at a moment after it was made.
TEST(EndOfEditing, LetsOneWalkThoughSomethingWasJustMade) {
  OwnSpace space{OwnSpace::Texts(1)};
  ASSERT_TRUE(space.Enter());
  Quelt::Creator::CreatorEdit::SelectNew(*RuntimeMadeObject::All->front(), {}, true).Forget();
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  space.Until([] { return false; }, 1);
  EXPECT_FALSE(QueltMoveLock::Held());
}

TEST(EndOfEditing, MayBeThatOfTheProgramWithTwoThingsSelected) {
  OwnSpace space{OwnSpace::Texts(2)};
  ASSERT_TRUE(space.Enter());
  auto& session = QueltEditPresenter::Ensure().Session();
  session.SetEditing(true);
  for (const RuntimeMadeObject* thing : *RuntimeMadeObject::All)
    session.ToggleSelect(thing->node().Get<QueltEditTarget>(), Clock::RealTime());
  space.Until([] { return false; }, 1);
  EXPECT_EQ(session.Selections().size(), 2u);
}

}  // namespace
