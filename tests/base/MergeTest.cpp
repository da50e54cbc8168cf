/*
 * Checks a three-way merge: Merge::Onto finds what changed between an earlier tree and ours and
 * lays it over theirs. Objects are matched by member name and list entries by their id, while
 * other lists count as one value. Draft does the same for a typed record, remembering the state it
 * started from and turning records into trees. KeepUnknown carries over members that the program's
 * own types do not hold.
 */
#include <gtest/gtest.h>

#include <set>

#include "base/data/Draft.h"

namespace {

// Text that does not parse gives a default value, so a typo in a literal raises no error of its
// own.
Json Tree(std::string_view text) { return ReadJson(text).OrDefault(); }

// The id is what lets a merge recognise a role after it was moved or edited.
struct Role {
  std::string id, name;
  int places = 0;
  FIELDS(id, name, places)
};
struct Crew {
  std::vector<Role> roles;
  int slots = 12;
  FIELDS(roles, slots)
};

}  // namespace

TEST(Merge, LaysWhatOneChangedOverWhatOthersMadeOfIt) {
  struct Case {
    const char *before, *ours, *theirs, *both;
  };
  // In the first case ours changed just b.c, so their new a and their removal of b.d both stand.
  // In the case with another order, d keeps the third place it has in theirs, and c, a, b fill the
  // other places in our order.
  for (const Case& one : std::initializer_list<Case>{
           {R"({"a":1,"b":{"c":1,"d":1}})", R"({"a":1,"b":{"c":2,"d":1}})", R"({"a":2,"b":{"c":1}})",
            R"({"a":2,"b":{"c":2}})"},
           {R"({"a":[1,2]})", R"({"a":[1,2,3]})", R"({"a":[2]})", R"({"a":[1,2,3]})"},  // no entries: one value
           // One adds an entry and changes another, one removes a third and adds a fourth.
           {R"({"l":[{"id":"a","n":1},{"id":"b","n":1},{"id":"c","n":1}]})",
            R"({"l":[{"id":"new","n":9},{"id":"a","n":1},{"id":"b","n":2},{"id":"c","n":1}]})",
            R"({"l":[{"id":"a","n":3},{"id":"b","n":1},{"id":"last","n":5}]})",
            R"({"l":[{"id":"new","n":9},{"id":"a","n":3},{"id":"b","n":2},{"id":"last","n":5}]})"},
           // What was removed stays away, whatever was changed in it.
           {R"({"l":[{"id":"a","n":1}]})", R"({"l":[{"id":"a","n":2}]})", R"({"l":[]})", R"({"l":[]})"},
           {R"({"l":[]})", R"({"l":[{"id":"a"}]})", R"({"l":[{"id":"b"}]})", R"({"l":[{"id":"a"},{"id":"b"}]})"},
           // Another order, while somebody adds one.
           {R"({"l":[{"id":"a"},{"id":"b"},{"id":"c"}]})", R"({"l":[{"id":"c"},{"id":"a"},{"id":"b"}]})",
            R"({"l":[{"id":"a"},{"id":"b"},{"id":"d"},{"id":"c"}]})",
            R"({"l":[{"id":"c"},{"id":"a"},{"id":"d"},{"id":"b"}]})"},
           {R"({"l":[{"id":"a","in":[{"id":"x","n":1}]}]})", R"({"l":[{"id":"a","in":[{"id":"x","n":2}]}]})",
            R"({"l":[{"id":"a","in":[{"id":"x","n":1},{"id":"y"}]}]})",
            R"({"l":[{"id":"a","in":[{"id":"x","n":2},{"id":"y"}]}]})"},
       }) {
    // The arguments run theirs, before, ours. Swapping the first two would treat the changes of
    // others as the starting point and lose them.
    EXPECT_EQ(WriteJson(Merge::Onto(Tree(one.theirs), Tree(one.before), Tree(one.ours))), one.both) << one.ours;
    // If nobody else changed anything, the result must be ours to the letter, including its order.
    EXPECT_EQ(WriteJson(Merge::Onto(Tree(one.before), Tree(one.before), Tree(one.ours))), one.ours);
  }
}

// Words in one language are kept as plain text.
TEST(Merge, WhatWasKeptInAShorterWayCanBeChanged) {
  // The stored "Hi" is a plain string where ours has an object, so there is no member "en" to
  // change inside it. The whole value is replaced, and n, which ours does not mention, stays.
  const Json both =
      Merge::Onto(Tree(R"({"t":"Hi","n":1})"), Tree(R"({"t":{"en":"Hi"}})"), Tree(R"({"t":{"en":"Ho"}})"));
  EXPECT_EQ(both, Tree(R"({"t":{"en":"Ho"},"n":1})"));
}

TEST(Merge, OfTwoNewEntriesWithOneIdBothStay) {
  const Json before = Tree(R"({"l":[]})"), theirs = Tree(R"({"l":[{"id":"t4","n":"theirs"}]})");
  // The id t4 is absent from the earlier tree, so these are two separate additions that happen to
  // share it. One has to get another id, or later merges could not tell them apart.
  const Json both = Merge::Onto(theirs, before, Tree(R"({"l":[{"id":"t4","n":"ours"}]})"));
  ASSERT_EQ(both["l"].size(), 2u) << both;
  EXPECT_NE(both["l"][0]["id"], both["l"][1]["id"]);
  EXPECT_EQ((std::set<Json>{both["l"][0]["n"], both["l"][1]["n"]}), (std::set<Json>{"ours", "theirs"}));
  EXPECT_EQ(Merge::Onto(theirs, before, theirs), theirs);  // the same one, said twice
}

// Anybody may send large ones to a service, and others wait for it. Looking through all for each would take minutes.
TEST(Merge, LargeTreesTakeNoLongerThanTheyAreLarge) {
  // Every member and entry is changed, so searching the whole list for each would need up to ten
  // billion comparisons.
  constexpr int Many = 100'000;
  Json::object_t members;
  Json list = Json::array();
  for (int i = 0; i < Many; ++i) {
    AddMember(members, std::to_string(i)) = 1;
    list.push_back({{"id", std::to_string(i)}, {"n", 1}});
  }
  const Json before{{"m", members}, {"l", list}};
  for (auto& [name, value] : members) value = 2;
  for (Json& entry : list) entry["n"] = 2;
  const Json after{{"m", members}, {"l", list}};
  Json theirs = before;
  theirs["new"] = true;
  const Json both = Merge::Onto(theirs, before, after);
  EXPECT_EQ(both["new"], true);
  EXPECT_EQ(both["m"], after["m"]);
  EXPECT_EQ(both["l"], after["l"]);
}

TEST(Draft, TheFirstEntryOfAListThatWasNeverStoredIsKept) {
  // Both stored forms read as an empty list, so the merge has to create the list before it can add
  // the entry.
  for (const char* stored : {R"({"slots":3})", R"({"slots":3,"roles":null})"}) {
    // The draft keeps the record given here as its starting state; edits through the arrow are
    // measured against it.
    Draft<Crew> draft(*Record::Read<Crew>(stored, Record::Blocks));
    draft->roles.push_back({"cook", "Cook", 2});
    EXPECT_EQ(draft.Onto(Tree(stored))["roles"].size(), 1u) << stored;
  }
}

TEST(Draft, WritesOnlyWhatWasChangedAndShowsWhatOthersChange) {
  const Crew setup{{{"a", "Captain", 1}, {"b", "Crew", 0}}, 12};
  Draft<Crew> draft(setup);
  EXPECT_FALSE(draft.Changed());
  draft->roles[0].name = "Pilot";
  draft->roles.push_back({Merge::NewId("crew_"), "Cook", 2});
  Crew theirs = setup;
  // Others change the slots and the places of role a, and remove role b, none of which the draft
  // touches.
  theirs.slots = 6;
  theirs.roles[0].places = 3;
  theirs.roles.erase(theirs.roles.begin() + 1);
  // A newer program keeps more there than this one knows.
  Json there = Record::ToTree(theirs, Record::Blocks);
  there["roles"][0]["hat"] = "blue";
  const Json both = draft.Onto(there);
  // The name comes from the draft, the places from the others, and the hat survives although Role
  // has no such field.
  EXPECT_EQ(both["roles"][0], Tree(R"({"id":"a","name":"Pilot","places":3,"hat":"blue"})"));
  // These are a and the new cook. The draft did not edit b, so its removal by the others stands.
  EXPECT_EQ(both["roles"].size(), 2u);
  EXPECT_EQ(both["slots"], 6);

  // Following takes their state as the new starting point and puts the draft's own edits back on
  // top, so the draft still counts as changed.
  draft.Follow(theirs);
  EXPECT_EQ(draft->slots, 6);
  EXPECT_EQ(draft->roles[0].name + std::to_string(draft->roles[0].places), "Pilot3");
  EXPECT_TRUE(draft.Changed());
  // The stored state now contains the draft's edits, so nothing is left to write.
  draft.Follow(*Record::Read<Crew>(both, Record::Blocks));
  EXPECT_FALSE(draft.Changed());
}

TEST(Merge, KeepsWhatOnlyANewerProgramKnows) {
  // The second tree is the part of the first that this program understands. What differs, the mood
  // and the two hats, is what must be carried along.
  const Json read = Tree(R"({"mood":"calm","note":"x","l":[{"id":"a","n":1,"hat":"blue"},{"id":"b","hat":"red"}]})"),
             known = Tree(R"({"note":"x","l":[{"id":"a","n":1},{"id":"b"}]})");
  Json now = Tree(R"({"l":[{"id":"c"},{"id":"a","n":2}]})");
  // The hat of a returns to the entry with the same id, although that moved to second place. Entry
  // b was removed, so its hat goes with it.
  Merge::KeepUnknown(now, known, read);
  EXPECT_EQ(now, Tree(R"({"l":[{"id":"c"},{"id":"a","n":2,"hat":"blue"}],"mood":"calm"})"))
      << "a note that went stays away";
}

// Each level compares all that is below it, so the service could be kept busy with deep ones.
TEST(Merge, WhatLiesDeepCountsAsOneValue) {
  // Wraps the two values in as many nested objects as the depth says.
  const auto tree = [](int depth, int a, int b) {
    Json all{{"a", a}, {"b", b}};
    for (int i = 0; i < depth; ++i) all = Json{{"in", all}};
    return all;
  };
  EXPECT_EQ(Merge::Onto(tree(10, 1, 2), tree(10, 1, 1), tree(10, 2, 1)), tree(10, 2, 2));
  // At depth 10 both changes were combined. At 60 the merge no longer looks inside, so our whole
  // value replaces theirs and their b of 2 is lost.
  EXPECT_EQ(Merge::Onto(tree(60, 1, 2), tree(60, 1, 1), tree(60, 2, 1)), tree(60, 2, 1));
}
