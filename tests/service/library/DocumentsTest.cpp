/*
 * Calls the Library routes as Ada, who owns most of the documents here, and as Bob, and checks who
 * may read, save and delete a document and how long it and its versions stay. The tests share one
 * request body, change its fields and send it again, so a save has to set baseVersion to the
 * version that it builds on. Scenes matter because a document that a scene names is in use there,
 * and because those who make a scene together can gain rights to it. Where time must pass, a test
 * moves dates in the database and clears backend.fileUses before it asks again.
 */
#include <future>
#include <set>

#include "tests/service/Visitor.h"

namespace {

struct DocumentsTest : AdaAndBob {
  // GoogleTest builds a new fixture for each test, so what one test changes here doesn't reach the
  // next.
  Json body{{"content", {{"question", "Why?"}}},
            {"title", {{"en", "Whys"}}},
            {"sub", nullptr},
            {"tags", {"a"}},
            {"thumb", nullptr},
            {"uses", {"items:item_7@3"}}};
  // Sends body as it stands at the moment of the call, and always as Ada. A missing id fails the
  // test without ending it.
  std::string Create(const std::string& kind = "quizzes") {
    const std::string id = TextOf(ada.Post("/Library/create/" + kind, body)["data"], "id");
    EXPECT_FALSE(id.empty());
    return id;
  }
  static std::string AddScene(const Visitor& who) {
    const std::string space = TextOf(who.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
    return TextOf(who.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
  }
  // A thing of the scene names it from now on, and nothing that it named before.
  static void Place(const Visitor& who, const std::string& scene, const std::string& document) {
    // The properties are JSON text inside the JSON of the request, hence the extra WriteJson. The
    // thing has the same randomNumber each time, so a second call replaces the first name instead
    // of adding another.
    const std::string properties = WriteJson({{"objectives", {{"tasks", {{{"target", document}}}}}}});
    who.Post("/scenes/saveObjects",
             {{"Id", scene}, {"Documents", {{{"randomNumber", "1"}, {"properties", properties}}}}});
  }
  // With edit false, the same route takes the right to edit away again.
  static void Let(const Visitor& owner, const std::string& scene, const Visitor& other, bool edit) {
    owner.Post("/ScenePermissions/grant", {{"sceneId", ToNumber(scene)}, {"userId", other.id}, {"canEditScene", edit}});
  }
  // False stands for any refusal. Tests to which the reason matters post the request themselves.
  bool Delete(const Visitor& who, const std::string& reference) {
    return who.Post("/Library/delete/" + reference, Json::object())["success"] == true;
  }
};

}  // namespace

TEST_F(DocumentsTest, AreRefusedToWhoKeepsTooMuchAlready) {
  const std::string scene = AddScene(ada);
  backend.storage.Write([&](Database& database) {
    // One scene is made as large as all that a person may keep. Since its space then passes to
    // Bob, it counts for him, though Ada made it.
    database.Run("UPDATE scenes SET bytes = ? WHERE id = ?", StorageUse::Most, scene);
    database.Run("UPDATE spaces SET owner = ?", bob.id);  // what ada has was counted a moment ago
  });
  EXPECT_EQ(bob.Post("/Library/create/quizzes", body)["reason"], "storage_full");
  EXPECT_EQ(ada.Post("/Library/create/quizzes", body)["success"], true);
}

TEST_F(DocumentsTest, RefuseToSaveOverAVersionThatSomebodyElseMade) {
  const std::string id = Create();
  body["content"]["question"] = "Why not?";
  // A save names the version it was made from. The first names 1 and makes 2. The same body sent
  // again still names 1 and is refused, and the answer carries the present version, 2.
  body["baseVersion"] = 1;
  EXPECT_EQ(ada.Post("/Library/save/quizzes/" + id, body)["data"]["version"], 2);
  const Json stale = ada.Post("/Library/save/quizzes/" + id, body);
  EXPECT_EQ(stale["reason"], "stale_version");
  EXPECT_EQ(stale["version"], 2);
  // His baseVersion is stale as well, but the missing right decides which reason he gets.
  EXPECT_EQ(bob.Post("/Library/save/quizzes/" + id, body)["reason"], "forbidden");

  // Reading needs no right to edit. Without a number the route gives the latest version, and the
  // first one can still be asked for.
  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + id)["data"]["content"]["question"], "Why not?");
  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + id + "/1")["data"]["content"]["question"], "Why?");
  // An id is found only under its own kind.
  EXPECT_EQ(bob.Get("/Library/get/dialogues/" + id)["reason"], "not_found");
  EXPECT_EQ(ada.Get("/Library/list/kits")["data"], Json::array());
  // A reference that leads nowhere is left out of the answer and doesn't spoil the rest.
  Json batch = bob.Post("/Library/batch", {{"refs", {"quizzes:999", "quizzes:" + id}}});
  ASSERT_EQ(batch["data"]["items"].size(), 1u);
  EXPECT_EQ(batch["data"]["items"][0]["version"], 2);
}

TEST_F(DocumentsTest, CantBeFoundByGuessing) {
  std::set<std::string> seen;
  // One kind stands here twice, so that two ids with the same beginning are compared too.
  for (auto [kind, beginning] : {std::pair("quizzes", "q_"),
                                 {"dialogues", "d_"},
                                 {"characters", "c_"},
                                 {"items", "item_"},
                                 {"documents", "doc_"},
                                 {"documents", "doc_"},
                                 {"animations", "lib_"}}) {
    const std::string id = Create(kind);
    EXPECT_TRUE(id.starts_with(beginning)) << id;
    const std::string rest = id.substr(id.find('_') + 1);
    EXPECT_EQ(rest.size(), 16u);
    EXPECT_TRUE(std::ranges::all_of(rest, [](char c) { return std::isalnum(c); })) << id;
    // The beginning is cut off before the comparison, so the random part must be new across all
    // kinds and not just within one.
    EXPECT_TRUE(seen.insert(rest).second);
  }
}

TEST_F(DocumentsTest, AreListedWholeAndTheLastEditedFirst) {
  std::vector<std::string> made;
  for (int i = 0; i < 7; ++i) made.push_back(Create());
  body["baseVersion"] = 1;
  ada.Post("/Library/save/quizzes/" + made[2], body);
  // The save brings made[2] to the front. The other six follow from the newest to the oldest.
  std::vector<std::string> wanted{made[2], made[6], made[5], made[4], made[3], made[1], made[0]}, listed;
  std::string next;
  // next is where the following page starts: empty for the first request, then what the last
  // answer gave, and 0 when nothing is left. Seven documents at three a page take three requests.
  // The bound of nine ends the loop should 0 never come.
  for (int page = 0; page < 9 && next != "0"; ++page) {
    const Json data = ada.Get("/Library/list/quizzes?limit=3" + (next.empty() ? "" : "&before=" + next))["data"];
    for (const Json& item : data["items"]) listed.push_back(item["id"]);
    next = std::to_string(WholeOf(data, "before"));
  }
  EXPECT_EQ(listed, wanted);
}

TEST_F(DocumentsTest, AreMadeOnceHoweverOftenOneAsks) {
  auto create = [&](const Visitor& who, const std::string& kind) {
    // The request is put together by hand because it needs an idempotency-key header.
    HttpResponse answer = backend.Answer({.method = "POST",
                                          .path = "/API/v1/Library/create/" + kind,
                                          .headers = {{"content-type", "application/json"},
                                                      {"authorization", "Bearer " + who.token},
                                                      {"idempotency-key", "my request"}},
                                          .body = body.dump()});
    return TextOf(Json::parse(answer.body)["data"], "id");
  };
  const std::string id = create(ada, "quizzes");
  EXPECT_EQ(create(ada, "quizzes"), id);
  // The key counts per person and per kind. Bob with the same key, and Ada with the same key for a
  // dialogue, get documents of their own.
  const std::set<std::string> all{id, create(bob, "quizzes"), create(ada, "dialogues"), ""};
  EXPECT_EQ(all.size(), 4u);
}

TEST_F(DocumentsTest, StayWhileTheyAreInUse) {
  const std::string quiz = Create();
  body["uses"] = {"quizzes:" + quiz + "@1"};
  body["baseVersion"] = 1;
  EXPECT_EQ(ada.Post("/Library/save/quizzes/" + quiz, body)["success"], true);  // itself doesn't count
  // body still names the quiz in its uses, so this dialogue becomes the one user that counts.
  const std::string dialogue = Create("dialogues");
  const Json usage = ada.Get("/Library/usage/quizzes/" + quiz)["data"];
  ASSERT_EQ(usage.size(), 1u);
  EXPECT_EQ(usage[0]["title"]["en"], "Whys");
  EXPECT_EQ(ada.Post("/Library/delete/quizzes/" + quiz, Json::object())["reason"], "in_use");
  EXPECT_EQ(ada.status, 409);
  const std::string copy = TextOf(bob.Post("/Library/duplicate/quizzes/" + quiz, Json::object())["data"], "id");
  EXPECT_EQ(ada.Post("/Library/delete/dialogues/" + dialogue, Json::object())["success"], true);
  // With the dialogue gone nothing holds the quiz any more. Bob's copy doesn't, and it keeps its
  // content when the original goes.
  EXPECT_EQ(ada.Post("/Library/delete/quizzes/" + quiz, Json::object())["success"], true);
  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + copy)["data"]["content"]["question"], "Why?");
}

TEST_F(DocumentsTest, AreNotHeldByScenesOfOthers) {
  const std::string quiz = Create();
  const std::string space = TextOf(bob.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
  const std::string scene = TextOf(bob.Post("/scenes/add", {{"idTp", space}, {"Titre", "Secret"}}), "id");
  // From here on Ada can't see the scene. Bob finds it in the usage of the quiz, while Ada gets an
  // empty list.
  bob.Post("/scenes/edit", {{"Id", scene}, {"Titre", "Secret"}, {"Visibility", "private"}});
  Place(bob, scene, quiz);
  EXPECT_EQ(bob.Get("/Library/usage/quizzes/" + quiz)["data"][0]["title"], "Secret");
  EXPECT_TRUE(ada.Get("/Library/usage/quizzes/" + quiz)["data"].empty());
  // A refusal would tell her that some hidden scene uses the quiz, so the delete must succeed too.
  EXPECT_EQ(ada.Post("/Library/delete/quizzes/" + quiz, Json::object())["success"], true);
}

// Nobody has to report it: a thing names one, and so does a script.
TEST_F(DocumentsTest, AreInUseWhereASceneNamesThem) {
  const std::string quiz = Create(), item = Create("items"), scene = AddScene(ada);
  const auto uses = [&](const std::string& reference) { return ada.Get("/Library/usage/" + reference)["data"].size(); };
  Place(ada, scene, quiz);
  EXPECT_EQ(uses("quizzes/" + quiz), 1u);
  // An id is recognised with something behind it: a question after the slash, or a version after
  // the @.
  const Json page{
      {"sceneId", ToNumber(scene)}, {"pageId", "p"}, {"version", 1}, {"roots", {quiz + "/q1", item + "@2"}}};
  ada.Post("/SceneScenarios", page);
  EXPECT_EQ(uses("items/" + item), 1u);
  // The one thing of the scene now names the item instead of the quiz. The quiz is held by the
  // script alone, the item by both.
  Place(ada, scene, item);
  EXPECT_EQ(uses("quizzes/" + quiz), 1u) << "the script still asks it";
  EXPECT_FALSE(Delete(ada, "quizzes/" + quiz));
  // Without the script page the quiz is free. The item is still named by the thing, and goes only
  // after the scene has been deleted.
  ada.Send("DELETE", "/API/v1/SceneScenarios/" + scene + "?pageId=p");
  EXPECT_EQ(uses("quizzes/" + quiz), 0u);
  EXPECT_TRUE(Delete(ada, "quizzes/" + quiz));
  EXPECT_FALSE(Delete(ada, "items/" + item));
  ada.Post("/scenes/delete", {{"Id", scene}});
  EXPECT_TRUE(Delete(ada, "items/" + item));
}

// Bob's learners go on with the quiz that Ada wrote while she made the scene with him.
TEST_F(DocumentsTest, StayInScenesWhenTheirOwnerDeletesThem) {
  const std::string quiz = Create(), scene = AddScene(bob), get = "/Library/get/quizzes/" + quiz;
  // While Ada may edit Bob's scene, it holds her quiz against her just as a scene of her own
  // would.
  Let(bob, scene, ada, true);
  Place(bob, scene, quiz);
  EXPECT_FALSE(Delete(ada, "quizzes/" + quiz)) << "she still makes it";
  Let(bob, scene, ada, false);
  EXPECT_TRUE(Delete(ada, "quizzes/" + quiz));
  // The delete takes the quiz from Ada's list and ends all saving, but the scene that names it can
  // still read it.
  EXPECT_TRUE(ada.Get("/Library/list/quizzes")["data"]["items"].empty());
  EXPECT_EQ(bob.Get(get)["data"]["content"]["question"], "Why?");
  body["baseVersion"] = 1;
  EXPECT_EQ(ada.Post("/Library/save/quizzes/" + quiz, body)["reason"], "not_found");

  // 90000 seconds are 25 hours, so each call puts the delete more than a day further back. The
  // dates have to move before fileUses is cleared, so that the next request meets the new ones.
  const auto dayPasses = [&] {
    backend.storage.Write([](Database& database) { database.Run("UPDATE documents SET dropped = dropped - 90000"); });
    backend.fileUses.Clear();
  };
  dayPasses();
  EXPECT_TRUE(bob.Get(get)["success"]);
  // The delete looks more than a day old by now, yet the quiz outlasts the moment in which Bob
  // takes it out. The day of grace therefore can't run from the delete alone. It takes one more
  // day without any scene until the quiz is gone.
  Place(bob, scene, "");
  EXPECT_TRUE(bob.Get(get)["success"]) << "he may undo it";
  dayPasses();
  EXPECT_EQ(bob.Get(get)["reason"], "not_found");
}

// A character names the dialogue that was made for it, and that one the character.
TEST_F(DocumentsTest, ThatUseEachOtherCanBeDeleted) {
  // The character starts without uses, the dialogue names the character, and a save then makes the
  // character name the dialogue. The ring has to be closed by a save, because an id exists only
  // after its create.
  body["uses"] = Json::array();
  const std::string person = Create("characters"), scene = AddScene(ada);
  body["uses"] = {"characters:" + person};
  const std::string talk = Create("dialogues");
  body["uses"] = {"dialogues:" + talk};
  body["baseVersion"] = 1;
  ada.Post("/Library/save/characters/" + person, body);
  Place(ada, scene, person);
  EXPECT_FALSE(Delete(ada, "characters/" + person));
  EXPECT_FALSE(Delete(ada, "dialogues/" + talk)) << "the scene uses it by way of the character";
  Place(ada, scene, "");
  // The character still names the dialogue here. With no scene behind them, two documents that
  // name each other don't hold each other, unlike the dialogue that held a quiz further up.
  EXPECT_TRUE(Delete(ada, "dialogues/" + talk));
  EXPECT_TRUE(Delete(ada, "characters/" + person));
}

// Only if their owner says so, and only while they edit a scene of hers in which the quiz is.
TEST_F(DocumentsTest, MayBeChangedByThoseWhoMakeASceneWithTheirOwner) {
  const auto scene = [](Visitor& owner, Visitor& other) {
    const std::string made = AddScene(owner);
    Let(owner, made, other, true);
    return made;
  };
  // Bob may edit her scene, and Ada may edit his. The quiz stands in his scene first, which gives
  // him no right to it. Only when it stands in hers can he save.
  const std::string hers = scene(ada, bob), his = scene(bob, ada);
  body["content"]["settings"]["coCreatorsCanEdit"] = true;
  const std::string quiz = Create();
  body["baseVersion"] = 1;
  const auto save = [&] { return bob.Post("/Library/save/quizzes/" + quiz, body); };
  Place(bob, his, quiz);
  EXPECT_EQ(save()["reason"], "forbidden");
  Place(ada, hers, quiz);
  EXPECT_EQ(save()["data"]["version"], 2);
  // The right to save doesn't include the right to delete.
  EXPECT_EQ(bob.Post("/Library/delete/quizzes/" + quiz, Json::object())["reason"], "forbidden");
  // Bob's save that turns the setting off still succeeds, because the version that is stored has
  // it on. It makes version 3, where it is off, and so his next save is refused although its
  // baseVersion is right.
  body["content"]["settings"]["coCreatorsCanEdit"] = false;
  body["baseVersion"] = 2;
  EXPECT_EQ(save()["data"]["version"], 3);
  body["baseVersion"] = 3;
  EXPECT_EQ(save()["reason"], "forbidden");
}

// What the second maker of a scene writes there, its owner may change as well. Nobody gets at a quiz by inviting its
// author.
TEST_F(DocumentsTest, MayBeChangedWhereTheirOwnerWroteThemWithOthers) {
  const std::string scene = AddScene(bob);
  backend.around = [&](int64_t) { return std::optional(WhatIsHere{.scene = ToNumber(scene)}); };
  body["content"]["settings"]["coCreatorsCanEdit"] = true;
  // The two quizzes differ only in when they were made: this one before Ada could edit the scene,
  // the other after. What counts is her right at the time of the create, not the one she has when
  // Bob saves.
  const std::string asGuest = Create();
  Let(bob, scene, ada, true);
  const std::string asMaker = Create();
  const auto save = [&](const std::string& quiz, int version) {
    body["baseVersion"] = version;
    Place(bob, scene, quiz);
    return bob.Post("/Library/save/quizzes/" + quiz, body)["success"] == true;
  };
  EXPECT_FALSE(save(asGuest, 1));
  EXPECT_TRUE(save(asMaker, 1));
  // Even the quiz that she made as a maker closes to Bob once she no longer edits the scene.
  // Version 2 is the present one, so the refusal isn't for staleness.
  Let(bob, scene, ada, false);
  EXPECT_FALSE(save(asMaker, 2));
}

// Ada has put it into a room and gone home. Bob is still there, and saves.
TEST_F(DocumentsTest, StayForScenesThatAreNotSavedYet) {
  const std::string quiz = Create(), other = Create(), scene = AddScene(bob);
  // Stands in for the rooms and reports only quiz, not other, as shown by Ada. The names come
  // without their beginning, so "q_" is cut off before the look-up.
  backend.shown = [&](int64_t person, int64_t by, const std::set<std::string>& names) {
    return person == ada.id && by == ada.id && names.contains(quiz.substr(quiz.find('_') + 1));
  };
  EXPECT_TRUE(Delete(ada, "quizzes/" + quiz) && Delete(ada, "quizzes/" + other));
  // Both documents were deleted before any saved scene named them. Only the one reported as shown
  // is still there when Bob's scene comes to name it.
  Place(bob, scene, quiz);
  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + quiz)["success"], true);
  EXPECT_EQ(bob.Get("/Library/get/quizzes/" + other)["reason"], "not_found");
}

TEST_F(DocumentsTest, AreAskedForInAnswersOfAWholesomeSize) {
  // Each quiz holds 7 MiB, so the four together come to 28 MiB and can't fit into one answer of
  // less than 25 MiB.
  body["content"]["question"] = std::string(7 << 20, 'x');
  Json refs = Json::array();
  std::set<std::string> missing;
  for (int i = 0; i < 4; ++i) refs.push_back("quizzes:" + *missing.insert(Create()).first);
  // A hundred repeats of the first must not bring it again: a second copy would find its id gone
  // from missing, and erase would give 0 instead of 1.
  for (int i = 0; i < 100; ++i) refs.push_back(refs[0]);
  for (int rounds = 0; !refs.empty() && rounds < 4; ++rounds) {
    const HttpResponse answer =
        ada.Send("POST", "/API/v1/Library/batch", "application/json", WriteJson({{"refs", refs}}));
    EXPECT_LT(answer.body.size(), 25u << 20);
    const Json data = Json::parse(answer.body)["data"];
    for (const Json& item : data["items"]) EXPECT_EQ(missing.erase(TextOf(item, "id")), 1u);
    // What didn't fit comes back as left and is asked for in the next round. Four rounds must do
    // for four quizzes.
    refs = PartOf(data, "left");
  }
  EXPECT_TRUE(missing.empty());
}

// Each pause in somebody's typing makes one.
TEST_F(DocumentsTest, KeepTheirVersionsInLittleRoom) {
  std::string text;
  for (int i = 0; i < 400; ++i) text += "Sentence " + std::to_string(i) + " of a long text about fire drills. ";
  body["content"]["question"] = text;
  const std::string id = Create();
  const int64_t kept = backend.storage.Read([](Database& database) {
    // This test makes a single document with a single version, so the first row is the one that is
    // meant.
    Rows rows = database.Ask("SELECT length(content) FROM documentVersions");
    rows.Next();
    return rows.Number(0);
  });
  // What is stored must take less than a fifth of the text, and the route still has to give the
  // text back unchanged.
  EXPECT_LT(kept * 5, static_cast<int64_t>(text.size()));
  EXPECT_EQ(ada.Get("/Library/get/quizzes/" + id)["data"]["content"]["question"], text);
}

// Of an old day the last one stays, and what a scene has pinned or a session has played.
TEST_F(DocumentsTest, LoseOldVersionsForWhichNobodyAsks) {
  const std::string quiz = Create(), scene = AddScene(ada);
  // Create made version 1, and six saves on top of it give versions 2 to 7.
  for (int version = 1; version <= 6; ++version) {
    body["baseVersion"] = version;
    body["content"]["question"] = "Number " + std::to_string(version + 1);
    ASSERT_EQ(ada.Post("/Library/save/quizzes/" + quiz, body)["data"]["version"], version + 1);
  }
  // The @2 pins the scene to version 2, which is no longer the latest.
  Place(ada, scene, quiz + "@2");
  backend.storage.Write([&](Database& database) {
    // Versions 1 to 5 move to one day forty days ago, a second apart in the order of their
    // numbers, which makes 5 the last of that day. 6 and 7 stay where they are, today.
    database.Run(
        "UPDATE documentVersions SET at = unixepoch('now', 'start of day', '-40 days') + version"
        " WHERE version <= 5");
    database.Run("INSERT INTO sessions (id, scene, room) VALUES ('s', ?, 'r')", scene);
    database.Run("INSERT INTO sessionEvents VALUES ('s', 'e', ?, ?)", ada.id,
                 WriteJson({{"sys", "quiz"}, {"ref", quiz}, {"ver", 4}}));
  });
  backend.fileUses.Clear();
  std::vector<int64_t> read;  // where one has gone, the next one comes
  for (int version = 1; version <= 7; ++version)
    read.push_back(WholeOf(ada.Get("/Library/get/quizzes/" + quiz + "/" + std::to_string(version))["data"], "version"));
  // 2 is pinned, 4 was played, 5 is the last of its day, and 6 and 7 are new. 1 and 3 have gone,
  // so asking for them gives 2 and 4. Nothing comes after 7, and 8 is not found.
  EXPECT_EQ(read, (std::vector<int64_t>{2, 2, 4, 4, 5, 6, 7}));
  EXPECT_EQ(ada.Get("/Library/get/quizzes/" + quiz + "/8")["reason"], "not_found");
}

// Packing a large one takes long. It is done before the writes of others have to wait for it.
TEST_F(DocumentsTest, ArePackedWhileOthersWrite) {
  std::promise<void> begins, goesOn;
  // Keeps a write to the storage open until goesOn is set, so that any other write has to wait in
  // the meantime.
  std::thread other([&] {
    backend.storage.Write([&](Database&) {
      begins.set_value();
      goesOn.get_future().wait();
    });
  });
  begins.get_future().wait();
  std::future<std::string> answer = std::async(std::launch::async, [&] {  // what can't be packed is refused at once
    return TextOf(Visitor{backend, ada.token}.Post("/Library/create/quizzes", {{"title", "Whys"}}), "reason");
  });
  // This wait comes before goesOn is set. If the content were looked at only inside a write, no
  // answer could come within the thirty seconds.
  EXPECT_EQ(answer.wait_for(std::chrono::seconds(30)), std::future_status::ready);
  // Has to come before the join, since the other thread ends only after this.
  goesOn.set_value();
  other.join();
  EXPECT_EQ(answer.get(), "content_required");
}
