/*
 * Checks that numbers stored through PersonMemory belong to a user id and return with it, while a
 * PerPerson value is gone once somebody else has signed in.
 */
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/session/PersonMemory.h"
#include "app/backend/session/UserData.h"
#include "tests/support/engine/Stage.h"

TEST(PersonMemory, TheNextPersonAtADeviceStartsAfresh) {
  Stage stage(StartQuelt);
  static PerPerson<int> hints;
  auto signIn = [](const char* id) {
    UserData::Instance->ClearData();
    UserData::Instance->id = id;
  };
  signIn("7");
  PersonMemory::SetInt("seen", 3);
  *hints = 5;
  EXPECT_EQ(*hints, 5);
  signIn("8");
  // What this user never stored reads as 0.
  EXPECT_EQ(*hints + PersonMemory::Int("seen"), 0);
  signIn("7");
  EXPECT_EQ(PersonMemory::Int("seen"), 3);
  EXPECT_EQ(*hints, 0) << "that was for as long as they stayed";
}
