/*
 * Checks what an undo does to an object's fields that somebody changed in the meantime. Each case
 * lays later changes over the state after the edit; fields without a newer value must go back.
 */
#include <gtest/gtest.h>

#include "service/agents/FieldUndo.h"

TEST(FieldUndo, TakesBackOnlyWhatStillIsAsItWasLeft) {
  const Json before{{"PositionX", "1"}, {"PositionZ", "1"}, {"Text", "Old"}, {"properties", R"({"volume":1})"}};
  const Json after{
      {"PositionX", "5"}, {"PositionZ", "1"}, {"Text", "New"}, {"properties", R"({"volume":2,"paint":"#ff0000"})"}};
  struct Case {
    const char* what;
    Json changed, expected;  // members that somebody changed since, and what comes of all
  };
  // PositionX and PositionZ go back together or not at all: a new Z of 3 keeps X at 5. Settings
  // inside properties are weighed one by one, and 5.0001 still counts as 5.
  const Case cases[] = {
      {"nothing", {}, before},
      {"written otherwise", {{"PositionX", "5.0001"}}, before},
      {"the text", {{"Text", "Hers"}}, {{"Text", "Hers"}}},
      {"the place, along another axis", {{"PositionZ", "3"}}, {{"PositionX", "5"}, {"PositionZ", "3"}}},
      {"one setting", {{"properties", R"({"volume":3,"paint":"#FF0000"})"}}, {{"properties", R"({"volume":3})"}}},
      {"a setting of her own",
       {{"properties", R"({"volume":2,"paint":"#ff0000","quiz":"q_1"})"}},
       {{"properties", R"({"volume":1,"quiz":"q_1"})"}}}};
  for (const Case& one : cases) {
    Json now = after, expected = before;
    // The {} of the first case is a null Json, on which update would throw.
    if (one.changed.is_object()) now.update(one.changed);
    expected.update(one.expected);
    EXPECT_EQ(FieldUndo::TakenBack(now, before, after), expected) << one.what;
  }
}
