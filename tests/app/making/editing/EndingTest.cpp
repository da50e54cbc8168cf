// Who stops editing plays.
#include "app/interface/focus/QueltMoveLock.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/making/panels/CreatorEdit.h"
#include "app/space/elements/RuntimeMadeObject.h"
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

}  // namespace
