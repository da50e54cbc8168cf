// What stands in a lab is kept by hosts, and by the device that decides in its room.
#include "base/words/Dates.h"
#include "tests/service/Visitor.h"

namespace {

// Ada hosts; Bob and Eve learn, and Bob's device decides.
struct LabsTest : AdaAndBob {
  Visitor eve{backend};
  std::string scene;

  void SetUp() override {
    eve.Register("eve");
    const std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "School"}, {"See", 1}}), "id");
    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Lab"}}), "id");
    // Everybody is reported to be in this scene, but only Bob's id gets decides. Ada needs no such
    // mark, because she made the scene.
    backend.around = [this](int64_t person) {
      return std::optional(WhatIsHere{.scene = std::stoll(scene), .decides = person == bob.id});
    };
  }
  // Returns the HTTP status, so that a test can expect a refusal as well as a success. The same
  // board goes along each time, which lets a test see whether clearing touches it.
  int Keep(const Visitor& who, const char* colour) {
    who.Post("/Labs/state/" + scene,
             {{"state", {{"objects", {{"colour", colour}}}, {"boards", {{"1", "a drawing"}}}}}});
    return who.status;
  }
  std::string Kept(const Visitor& who) {
    return TextOf(PartOf(PartOf(who.Get("/Labs/state/" + scene)["data"], "state"), "objects"), "colour");
  }
};

}  // namespace

TEST_F(LabsTest, TheRoomKeepsItsStateAndStrangersDont) {
  EXPECT_EQ(Kept(bob), "");
  EXPECT_EQ(bob.status, 200) << "nothing kept is no failure";
  EXPECT_EQ(Keep(bob, "blue"), 200);
  // Eve is in the same scene but doesn't decide there: she may read the state and not write it.
  EXPECT_EQ(Keep(eve, "red"), 403);
  EXPECT_EQ(Kept(eve), "blue");
  EXPECT_EQ(Keep(ada, "green"), 200);
  ada.Post("/Labs/clearState/" + scene, Json::object());
  EXPECT_EQ(Kept(ada), "");
  EXPECT_EQ(TextOf(ada.Get("/Labs/state/" + scene)["data"]["state"]["boards"], "1"), "a drawing") << "boards stay";
}

// A learner who decides there may still change the lab. What the host left isn't lost by it.
TEST_F(LabsTest, WhatAHostLeftStaysAsASnapshot) {
  const auto snapshots = [&] { return ada.Get("/Labs/snapshots/" + scene)["data"]; };
  // The second round starts with the snapshot of the first still there, hence one and then two
  // below.
  for (const bool clears : {false, true}) {
    Keep(ada, "green");
    if (clears)
      bob.Post("/Labs/clearState/" + scene, Json::object());
    else
      Keep(bob, "red");
    // This replaces Bob's own state, or none at all, and must not leave a snapshot. Only the step
    // that took Ada's green away adds one.
    Keep(bob, "blue");
    EXPECT_EQ(Kept(ada), "blue");
    ASSERT_EQ(snapshots().size(), clears ? 2u : 1u) << "only hers";
    // Each snapshot in the list holds green by now, so it doesn't matter which of them comes
    // first.
    const Json state = ada.Get("/Labs/snapshot/" + scene + "/" + TextOf(snapshots()[0], "id"))["data"]["state"];
    EXPECT_EQ(TextOf(PartOf(state, "objects"), "colour"), "green");
  }
}

// However often a learner comes when a host has just left.
TEST_F(LabsTest, WhatHostsLeftDrivesOutNothingThatTheyNamed) {
  ada.Post("/Labs/snapshot/" + scene, {{"name", "For the exam"}, {"state", {{"n", 1}}}});
  // Makes the named snapshot older than the thirty that follow. If age alone decided, it would be
  // the first to go.
  backend.storage.Write([](Database& database) { database.Run("UPDATE labSnapshots SET at = 1"); });
  for (int i = 0; i < 30; ++i) {
    Keep(ada, "green");
    Keep(bob, "red");
  }
  const Json all = ada.Get("/Labs/snapshots/" + scene)["data"];
  // Thirty times Bob replaces what Ada left. Twenty of those snapshots remain, and the named one
  // beside them.
  EXPECT_EQ(all.size(), 21u);
  EXPECT_EQ(std::ranges::count(all, "For the exam", [](const Json& one) { return TextOf(one, "name"); }), 1);
}

// Nor does it drive out what hosts left, however he calls it.
TEST_F(LabsTest, WhatALearnerKeepsCountsForHim) {
  Keep(ada, "green");
  for (int i = 0; i < 25; ++i)
    bob.Post("/Labs/snapshot/" + scene,
             {{"name", Dates::Format(Dates::Now(), "yyyy-MM-dd HH:mm")}, {"state", {{"n", std::string(1000, 'x')}}}});
  Backend next(place.folder);  // has counted nobody yet
  // 25 snapshots of 1000 characters and more exceed 25'000 bytes. They count for Bob who made
  // them, not for Ada who owns the scene.
  EXPECT_LT(next.storageUse.BesideFiles(next.storage, ada.id), 20'000);
  EXPECT_GT(next.storageUse.BesideFiles(next.storage, bob.id), 25'000);
  // Red replaces Ada's green, which has to survive as a snapshot among Bob's 25. Blue then
  // replaces only his own red.
  Keep(bob, "red");
  Keep(bob, "blue");
  const Json all = ada.Get("/Labs/snapshots/" + scene)["data"];
  EXPECT_TRUE(std::ranges::any_of(all, [&](const Json& one) {
    const Json state = ada.Get("/Labs/snapshot/" + scene + "/" + TextOf(one, "id"))["data"]["state"];
    return TextOf(PartOf(state, "objects"), "colour") == "green";
  }));
}

// Somebody enters alone during a lesson, and both rooms keep the lab.
TEST_F(LabsTest, TwoRoomsKeepWhatEachHasChanged) {
  // before holds the objects that the sender started from, and state those that it has now. An
  // object in before alone was removed; one that is in neither is left as the other room kept it.
  const auto keep = [&](const Json& before, const Json& objects) {
    bob.Post("/Labs/state/" + scene, {{"before", {{"objects", before}}}, {"state", {{"objects", objects}}}});
    EXPECT_EQ(bob.status, 200);
  };
  const Json none = Json::object();
  keep(none, {{"flask", {{"ml", 50}}}, {"lamp", {{"on", true}}}, {"dice", {{"n", 3}}}});
  keep(none, {{"flask", {{"ml", 20}}}});
  keep({{"dice", none}}, {{"lamp", {{"hue", 7}}}});
  // The second call changes the flask and leaves lamp and dice alone. The third names dice only in
  // before, so they go, and its lamp replaces the old one whole: "on" isn't merged with "hue".
  EXPECT_EQ(PartOf(bob.Get("/Labs/state/" + scene)["data"]["state"], "objects"),
            Json::parse(R"({"flask":{"ml":20},"lamp":{"hue":7}})"));
}

TEST_F(LabsTest, SnapshotsAreListedReadAndDeleted) {
  const std::string route = "/Labs/snapshot/" + scene;
  ada.Post(route, {{"name", "  "}, {"state", Json::object()}});
  EXPECT_EQ(ada.status, 400);
  ada.Post(route, {{"name", "Titration"}, {"state", {{"n", 1}}}});
  bob.Post(route, {{"name", "Later"}, {"state", {{"n", 2}}}});
  const Json list = ada.Get("/Labs/snapshots/" + scene)["data"];
  ASSERT_EQ(list.size(), 2u);
  // Both may be made in the same moment, so the name decides which is which, not the place in the
  // list.
  const Json& first = TextOf(list[0], "name") == "Titration" ? list[0] : list[1];
  EXPECT_GT(NumberOf(first, "at"), 1e9f);
  const std::string one = TextOf(first, "id");
  EXPECT_EQ(IntOf(PartOf(ada.Get(route + "/" + one)["data"], "state"), "n"), 1);
  bob.Post("/Labs/deleteSnapshot/" + scene + "/" + one, Json::object());
  EXPECT_EQ(bob.status, 403) << "his device decides in the room, but they last longer than that";
  // Being in the room is enough to read the state, but not to list the snapshots.
  eve.Get("/Labs/snapshots/" + scene);
  EXPECT_EQ(eve.status, 403);
  ada.Post("/Labs/deleteSnapshot/" + scene + "/" + one, Json::object());
  EXPECT_EQ(ada.Get("/Labs/snapshots/" + scene)["data"].size(), 1u);
  ada.Get(route + "/" + one);
  EXPECT_EQ(ada.status, 404);
}
