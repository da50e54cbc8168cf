/*
 * Checks who may write and read the notebooks of a session, and what the service does with changes
 * it can't take. The fixture opens a session in a room whose guests it makes up itself, puts two
 * learners into a team, and records each message the backend wants to send. Tests mostly add a
 * clue with Find, which returns the status, and look at the result with Read, which returns the
 * clue ids as one text. Changes of teams and roles go through the players route of the same
 * session, so the order of the calls within a test matters.
 */
#include "base/data/Base64.h"
#include "rooms/notebooks/Notebook.h"
#include "tests/service/Visitor.h"

namespace {

// Ada hosts. Bob, Cem and Eve learn in her room; Bob and Cem are red.
struct Notebooks : AdaAndBob {
  Visitor cem{backend}, eve{backend};
  std::string scene, session;
  // Whom the backend told something, and what, in the order in which it happened.
  std::vector<std::pair<int64_t, Json>> told;

  void SetUp() override {
    cem.Register("cem");
    eve.Register("eve");
    const std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
    const std::string room = "scene-" + scene + "-together-a1";
    // Must be set before the session is opened, because the service asks here who is in the room.
    // The name is captured by value, since it is a local of SetUp.
    backend.guests = [this, room](const std::string& name) {
      return name == room ? std::optional(std::vector{ada.id, bob.id, cem.id, eve.id}) : std::nullopt;
    };
    backend.tell = [this](int64_t person, const std::string&, const Json& data) { told.emplace_back(person, data); };
    session = TextOf(ada.Post("/Sessions/open", {{"room", room}, {"sceneId", scene}})["data"], "id");
    ada.Post(
        "/Sessions/players/" + session,
        {{"players", {{{"user", bob.id}, {"team", "red"}}, {{"user", cem.id}, {"team", "red"}}, {{"user", eve.id}}}}});
  }
  std::string Of(const Visitor& who) const { return "/Sessions/notebook/" + session + "/" + std::to_string(who.id); }
  std::string Red() const { return "/Sessions/notebook/" + session + "/team-red"; }
  // Sends a change that holds just this clue, and returns the status. A 200 doesn't mean that
  // others can see the clue yet.
  static int Find(const Visitor& who, const std::string& route, const char* clue) {
    Notebook change;
    change.clues.push_back({.id = clue, .at = "2026-01-01T10:00:00Z"});
    who.Post(route, {{"changes", {Record::ToTree(change)}}});
    return who.status;
  }
  // Returns the ids run together, such as "ab", an empty text for a notebook without clues, or the
  // status as text, such as "403", when reading is refused.
  static std::string Read(const Visitor& who, const std::string& route) {
    const Json answer = who.Get(route);
    if (who.status != 200) return std::to_string(who.status);
    std::string ids;
    for (const Json& clue : answer["data"]["notebook"]["clues"]) ids += TextOf(clue, "id");
    return ids;
  }
};

TEST_F(Notebooks, AreReadByTheirOwnerTheirTeamAndTheHost) {
  EXPECT_EQ(Find(bob, Of(bob), "a"), 200);
  EXPECT_EQ(Find(bob, Of(bob), "b"), 200);
  EXPECT_EQ(Find(eve, Of(bob), "x"), 403);
  EXPECT_EQ(Read(bob, Of(bob)), "ab");
  EXPECT_EQ(Read(ada, Of(bob)), "ab");
  EXPECT_EQ(Read(eve, Of(bob)), "403");
  ada.Post("/Sessions/players/" + session, {{"players", {{{"user", eve.id}, {"host", true}}}}});
  EXPECT_EQ(Read(eve, Of(bob)), "ab") << "a host by her role";
  // Takes the role away again, or Eve could read the team's notebook below as a host.
  ada.Post("/Sessions/players/" + session, {{"players", {{{"user", eve.id}}}}});

  EXPECT_EQ(Find(bob, Red(), "c"), 200);
  EXPECT_EQ(Find(cem, Red(), "d"), 200);
  EXPECT_EQ(Find(eve, Red(), "x"), 200) << "she may be on her way into the team";
  EXPECT_EQ(Read(cem, Red()), "cd") << "but what she wrote doesn't count before";
  EXPECT_EQ(Read(eve, Red()), "403");
  eve.Post("/Sessions/players/" + session, {{"players", {{{"user", eve.id}, {"team", "red"}}}}});
  EXPECT_EQ(Read(eve, Red()), "403") << "nobody puts himself into a team";
  ada.Post("/Sessions/players/" + session, {{"players", {{{"user", eve.id}, {"team", "red"}}}}});
  // The "x" she wrote before joining was kept aside, and shows up now that a host has put her into
  // the team.
  EXPECT_EQ(Read(eve, Red()), "cdx");
  ada.Post("/Sessions/players/" + session, {{"players", {{{"user", eve.id}, {"team", "blue"}}}}});
  EXPECT_EQ(Read(eve, Red()), "403");
  EXPECT_EQ(Read(cem, Red()), "cdx") << "who leaves a team takes nothing away from it";
}

TEST_F(Notebooks, AreWrittenForTeamsThatThereAre) {
  int taken = 0;
  // Eve is in no team, so each of these ten names is unknown to the service. It takes three of
  // them and refuses the others.
  for (int i = 0; i < 10; ++i)
    taken += Find(eve, "/Sessions/notebook/" + session + "/team-" + std::to_string(i), "x") == 200;
  EXPECT_EQ(taken, 3) << "the service may hear of a new team a moment later";
  EXPECT_EQ(Find(bob, Red(), "x"), 200);
}

// As a newer service has written it, or as a damaged disk returns it.
TEST_F(Notebooks, OneThatCannotBeReadIsNotReplaced) {
  EXPECT_EQ(Find(bob, Of(bob), "a"), 200);
  const std::string odd = R"({"clues":"in another form"})";
  // Goes around the service and needs no WHERE, as Bob's notebook is the only one so far.
  backend.storage.Write([&](Database& database) { database.Run("UPDATE notebooks SET content = ?", odd); });
  EXPECT_EQ(Find(bob, Of(bob), "b"), 503) << "the program keeps it, and tries again";
  backend.storage.Read([&](Database& database) {
    Rows rows = database.Ask("SELECT content FROM notebooks");
    EXPECT_TRUE(rows.Next() && rows.Text(0) == odd);
  });
}

TEST_F(Notebooks, TakeSomeEntriesAtOnce) {
  Notebook change;
  for (int i = 0; i < 3000; ++i) change.notes.push_back({.id = std::to_string(i)});
  bob.Post(Of(bob), {{"changes", {Record::ToTree(change)}}});
  EXPECT_EQ(bob.status, 413);
}

TEST_F(Notebooks, AllWhoShareOneHearOfEachChange) {
  Find(bob, Red(), "c");
  std::set<int64_t> heard;
  // Nothing clears the list after SetUp, so a message about anything else would fail here as well.
  for (const auto& [person, news] : told) {
    EXPECT_EQ(TextOf(news, "place"), session + "/team-red");
    heard.insert(person);
  }
  // Bob hears of his own change too. Ada may read the notebook as a host, but isn't told.
  EXPECT_EQ(heard, (std::set{bob.id, cem.id}));
}

TEST_F(Notebooks, AreKeptWithTheSceneWhereItsMakersWantThat) {
  // This route names the scene instead of the session, so what it holds stays apart from Bob's
  // notebook in the session.
  const std::string kept = "/Sessions/keptNotebook/" + scene + "/" + std::to_string(bob.id);
  EXPECT_EQ(Find(bob, kept, "a"), 200);
  EXPECT_EQ(Read(bob, kept), "a");
  EXPECT_EQ(Read(ada, kept), "a");
  EXPECT_EQ(Read(eve, kept), "403");
  EXPECT_EQ(Read(bob, Of(bob)), "");
  ada.Post("/Sessions/players/" + session, {{"players", {{{"user", eve.id}, {"host", true}}}}});
  EXPECT_EQ(Read(eve, kept), "403") << "a host by her role is one while she is there";
  // Now the backend says that people are in this scene, which the role needs in order to count
  // here.
  backend.around = [&](int64_t) { return WhatIsHere{.scene = std::stoll(scene)}; };
  EXPECT_EQ(Read(eve, kept), "a");
}

TEST_F(Notebooks, PhotosAreSeenByTheSamePeople) {
  // The service looks at the first bytes, so the start of a JPEG is enough. The space after \xE0
  // ends the escape, which would otherwise take in the "a" as a further digit.
  const std::string jpeg = "\xFF\xD8\xFF\xE0 a picture";
  const Json photo{{"photo", "p1"},
                   {"jpeg", Base64::Encode({reinterpret_cast<const uint8_t*>(jpeg.data()), jpeg.size()})}};
  bob.Post(Of(bob), photo);
  ASSERT_EQ(bob.status, 200);
  const Json book = bob.Get(Of(bob))["data"]["notebook"];
  EXPECT_EQ(TextOf(book["photos"][0], "id"), "p1");
  const std::string file = "/API/v1/Sessions/file/" + TextOf(book["photos"][0], "file");
  const auto status = [&](const Visitor& who) { return who.Send("GET", file).status; };
  EXPECT_EQ(status(bob), 200);
  EXPECT_EQ(status(ada), 200);
  // Cem is in Bob's team, but the photo is in Bob's own notebook.
  EXPECT_EQ(status(cem), 403);
  // Eve writes to her own notebook, so only the content can be the reason for the refusal.
  eve.Post(Of(eve), {{"photo", "p2"}, {"jpeg", Base64::Encode(std::vector<uint8_t>{'<', 'h', 't', 'm', 'l', '>'})}});
  EXPECT_EQ(eve.status, 400);
}

}  // namespace
