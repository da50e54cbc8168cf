// What goes with a session that has ended.
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/network/hub/PlayValues.h"
#include "service/rooms/Rights.h"
#include "tests/support/engine/Stage.h"

// Any learner's device may decide. The service refuses all that it removes if one value isn't its to write.
TEST(NewSession, WhoeverDecidesMayRemoveWhatPlayHasLeft) {
  Stage stage{StartQuelt};
  const auto& left = *Quelt::Creator::PlayValues::OfRoom;
  ASSERT_GT(left.size(), 20u);
  for (const std::string& name : left) {
    const Rights::May may = Rights::Standard().Find(Rights::RoomInfo, name.ends_with('.') ? name + "1" : name);
    EXPECT_TRUE(may.who & (Rights::Master | Rights::All)) << name;
  }
}
