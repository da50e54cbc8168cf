/*
 * Follows the invitations to one scene from the first request to their expiry, through the HTTP
 * routes. Ada owns the scene, Bob is invited, and Eve tries what isn't meant for her. The steps
 * build on each other: the password, the answers and the visibility set earlier decide what the
 * later ones may do, so their order matters.
 */
#include "tests/service/Visitor.h"

TEST(Invitations, LeadOnePersonInAndSpareThePasswordOnlyWhereTheSenderMay) {
  Place place;
  Backend backend{place.folder};
  Visitor ada{backend}, bob{backend}, eve{backend};
  ada.Register("ada");
  bob.Register("bob");
  eve.Register("eve");
  const std::string space = TextOf(ada.Post("/tps/add", {{"Type", "VR"}, {"Titre", "Harbour"}, {"See", 1}}), "id"),
                    scene = TextOf(
                        ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}, {"Environnement", "1"}}), "id");
  const int64_t number = ToNumber(scene);
  ada.Post("/scenes/edit", {{"Id", scene}, {"Titre", "Quay"}, {"Visibility", "unlisted"}, {"Password", "hello quay"}});
  auto invite = [&](const Visitor& who, const char* to) {
    return who.Post("/SceneInvitations/create", {{"to", to}, {"sceneId", number}, {"message", "Come"}});
  };
  auto enters = [&](const Visitor& who) {
    // The reply itself is dropped; `status` belongs to the visitor's latest request and has to be
    // read before the next one.
    who.Post("/scenes/details_mini", {{"Id", number}});
    return who.status == 200;
  };
  EXPECT_EQ(invite(ada, "nobody")["reason"], "not_found");
  EXPECT_EQ(invite(ada, "ADA")["reason"], "self");
  EXPECT_EQ(invite(bob, "eve")["reason"], "scene_password_required");
  const std::string first = TextOf(invite(ada, "bob")["data"], "id");
  int told = 0;
  // Set after the first invitation, so the count starts with the repeated ones, which must stay
  // silent.
  backend.tell = [&](int64_t, const std::string&, const Json&) { ++told; };
  const Json again = invite(ada, "bob")["data"];
  EXPECT_EQ(told, 0) << "his card comes up only once";
  EXPECT_EQ(again["id"], first);
  EXPECT_EQ(again["alreadyPending"], true);
  for (const char* room : {"a", "b", "c"})
    ada.Post("/SceneInvitations/create", {{"to", "bob"}, {"sceneId", number}, {"room", room}});
  EXPECT_EQ(told, 0) << "nor for each room through which she walks";
  // Inviting again from another room changes the waiting invitation instead of adding one: after
  // a, b and c there is a single entry, and it names c.
  EXPECT_EQ(bob.Get("/SceneInvitations/pending")["data"][0]["room"], "c");
  EXPECT_FALSE(enters(bob));

  const Json waiting = bob.Get("/SceneInvitations/pending")["data"];
  ASSERT_EQ(waiting.size(), 1u);
  EXPECT_EQ(waiting[0]["sceneTitle"], "Quay");
  EXPECT_EQ(waiting[0]["fromUsername"], "ada");
  EXPECT_EQ(waiting[0]["needsPassword"], false);
  EXPECT_EQ(eve.Post("/SceneInvitations/accept/" + first, Json::object())["reason"], "not_found");
  EXPECT_EQ(eve.Post("/SceneInvitations/follow/" + first, Json::object())["reason"], "not_found");
  // Following already opens the scene without the password but leaves the invitation pending;
  // accepting is what settles it.
  EXPECT_EQ(bob.Post("/SceneInvitations/follow/" + first, Json::object())["data"]["status"], "pending");
  EXPECT_TRUE(enters(bob));
  EXPECT_EQ(told, 0) << "he may still turn back";
  EXPECT_EQ(bob.Post("/SceneInvitations/accept/" + first, Json::object())["data"]["status"], "accepted");
  EXPECT_FALSE(enters(eve));
  // A withdrawal that comes after the answer changes nothing and reports the status that stands.
  const Json late = ada.Post("/SceneInvitations/cancel/" + first, Json::object());
  EXPECT_EQ(late["reason"], "not_pending");
  EXPECT_EQ(late["status"], "accepted");

  // Bob may only be there himself: Eve still needs the password.
  const std::string second = TextOf(invite(bob, "eve")["data"], "id");
  eve.Post("/SceneInvitations/accept/" + second, Json::object());
  EXPECT_FALSE(enters(eve));
  ada.Post("/scenes/edit", {{"Id", scene}, {"Titre", "Quay"}, {"Visibility", "private"}});
  EXPECT_EQ(invite(ada, "eve")["reason"], "forbidden");
  // All invitations are waiting again, with an expiry long past. Time alone must then take them
  // from Eve's pending list and show them to Ada as expired.
  backend.storage.Write(
      [](Database& database) { database.Run("UPDATE invitations SET status = 'pending', expires = '2020'"); });
  EXPECT_TRUE(eve.Get("/SceneInvitations/pending")["data"].empty());
  EXPECT_EQ(ada.Get("/SceneInvitations/sent?limit=1")["data"][0]["status"], "expired");
}
