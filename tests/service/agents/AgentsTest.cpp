/*
 * Lets an agent work through its tools and compares what the agent is told, what the programs in
 * the room receive and what is saved. Use waits for a tool's outcome, while Start leaves the call
 * under way so that a test can stop it, cut a line or answer late. Changes reach a program as ops
 * and questions as ask, and Person reads the activity of a key and takes its batches back.
 * Messages that must have been handled before the next step are awaited with Until, since they
 * travel over a real line.
 */
#include "service/spaces/ElementRows.h"
#include "tests/service/agents/AgentHouse.h"

namespace {

using AgentsTest = AgentHouse;

// All stand at the same position, so the text alone tells them apart.
Json Things(const std::vector<std::string>& texts) {
  Json things = Json::array();
  for (const std::string& text : texts) things.push_back({{"text", text}, {"pos", {1, 2, 3}}});
  return {{"things", things}};
}

}  // namespace

TEST_F(AgentsTest, FurnishASceneAndItIsTakenBackButForWhatPeopleHaveChanged) {
  Program& program = Come(ada, 1);
  const Json placed = Use(key, "spawn", Things({"Welcome", "Quiz", "Exit"}));
  ASSERT_EQ(placed["done"].size(), 3u) << placed;
  // The ids come in the order of the things asked for, so index 1 is the quiz.
  const std::string quiz = placed["done"][1];
  Use(key, "update", {{"things", {{{"id", quiz}, {"pos", {5, 0, 0}}, {"color", "#ff0000"}}}}});
  EXPECT_EQ(program.Ops(), (std::vector<std::string>{"spawn", "spawn", "spawn", "update"}));
  EXPECT_EQ(program.All("ops")[0]["ops"][1]["data"]["Text"], "Quiz");
  EXPECT_EQ(TextOf(Texts()["Quiz"], "PositionX"), "5");
  EXPECT_EQ(program.All("agent").at(0)["name"], "Helper");

  // Ada writes something of her own on one of them.
  Json exit = Texts()["Exit"];
  exit["Text"] = "Way out";
  ada.Post("/scenes/saveObjects", {{"Id", scene}, {"Textes", {exit}}});
  const std::string id = Person(ada, "GET", "")["keys"][0]["id"];
  const Json batches = Person(ada, "GET", "/" + id + "/activity")["changes"];
  ASSERT_EQ(batches.size(), 1u);  // without a pause it is one
  EXPECT_EQ(batches[0]["scene"], "Quay");
  // Of four changes three are undone: the spawns of Welcome and Quiz and the update of Quiz. The
  // spawn of Exit is kept, because Ada has changed its text since.
  EXPECT_EQ(Person(ada, "POST", "/" + id + "/undo", {{"batch", batches[0]["id"]}}), (Json{{"undone", 3}, {"kept", 1}}));
  EXPECT_EQ(Texts().size(), 1u);
  EXPECT_TRUE(Texts().contains("Way out"));
  // Programs hear of an undo as one merge, not as single removals.
  EXPECT_TRUE(Until([&] { return program.Ops().back() == "merge"; }));
  // The batch is used up, although one change was kept.
  Person(ada, "POST", "/" + id + "/undo", {{"batch", batches[0]["id"]}});
  EXPECT_EQ(status, 404);
}

TEST_F(AgentsTest, ARemovedThingComesBackWithWhatHungOnItAndItsAnimation) {
  const std::string table = Use(key, "spawn", Things({"Table"}))["done"][0];
  // A program has saved it since. It says of what hangs under nothing that it hangs under itself.
  Json saved = Texts()["Table"];
  // The table is now its own parent, so whoever walks down from it must not go round in a circle.
  saved["parent"] = table;
  ada.Post("/scenes/saveObjects", {{"Id", scene}, {"Textes", {saved}}});
  Json cup = Things({"Cup"});
  cup["things"][0]["parent"] = table;
  const std::string hanging = Use(key, "spawn", cup)["done"][0];
  // The animation is saved apart from the text, under the object's id, so bringing back the text
  // alone would lose it.
  ada.Post("/animations/saveAnimationObject",
           {{"SceneId", scene}, {"objectid", hanging}, {"objecttype", "Text"}, {"animations", {{{"name", "spin"}}}}});
  const std::map<std::string, Json> before = Texts();
  // Another agent takes it away.
  const std::string other = KeyOf(ada, "ada");
  // The cup is never named and goes with its table. An unknown id is refused without stopping the
  // rest.
  EXPECT_EQ(Use(other, "remove", {{"ids", {table, "no such thing"}}})["refused"].size(), 1u);
  EXPECT_TRUE(Texts().empty());
  // The newest key is listed first, so this is the other agent's. Once ended, it stands behind the
  // living one, at index 1.
  const std::string id = Person(ada, "GET", "")["keys"][0]["id"];
  const Json batch = Person(ada, "GET", "/" + id + "/activity")["changes"][0];
  // The key has ended, and stays listed until that is taken back.
  Person(ada, "DELETE", "/" + id);
  Use(other, "models");
  EXPECT_EQ(status, 401);
  EXPECT_EQ(Person(ada, "GET", "")["keys"][1]["deleted"], true);
  Person(ada, "POST", "/" + id + "/undo", {{"batch", batch["id"]}});
  // Whole entries are compared, so ids and parents have to come back as well as texts.
  EXPECT_EQ(Texts(), before);
  EXPECT_EQ(ada.Post("/animations/get", {{"SceneId", scene}, {"objectid", hanging}})["animations"][0]["name"], "spin");
  // With its only batch taken back, the ended key leaves the list, and Ada's first one remains.
  EXPECT_EQ(Person(ada, "GET", "")["keys"].size(), 1u);
}

TEST_F(AgentsTest, HaveTheRightsThatTheirPersonHasAtThatMoment) {
  const std::string learners = KeyOf(bob, "bob");
  const std::string text = Use(key, "spawn", Things({"Answer: 42"}))["done"][0];
  Program& program = Come(bob, 2);
  EXPECT_EQ(program.All("hello")[0]["canEdit"], false);
  // The list is the service's own, so a new tool is tried here as soon as it exists, unless it
  // works anywhere or is named below.
  for (const Json& tool : AgentTool::List()) {
    const std::string name = tool["name"];
    if (name == "models" || name == "files" || name == "documents" || name == "answer") continue;
    if (AgentTool::Find(name)->anywhere) continue;
    // One set of arguments serves tools of different kinds: things to place, ids, a page and an
    // address.
    Json arguments = Things({"Mine"});
    arguments.update(
        {{"ids", {text}}, {"pageId", "main"}, {"doc", Json::object()}, {"url", "https://example.org/a.glb"}});
    EXPECT_TRUE(Use(learners, name, arguments).contains("error")) << name;
  }
  EXPECT_EQ(Texts().size(), 1u);
  EXPECT_TRUE(program.All("ops").empty() && program.All("ask").empty());
  // Nor does he read other people's quizzes through it, stop her agent or take back what it did.
  const Json quiz{{"kind", "quizzes"}, {"title", {{"en", "Test"}}}, {"content", {{"right", 42}}}};
  const std::string written = Use(key, "library", quiz)["id"];
  EXPECT_EQ(Use(key, "documents", {{"kind", "quizzes"}, {"id", written}})["content"]["right"], 42);
  EXPECT_TRUE(Use(learners, "documents", {{"kind", "quizzes"}, {"id", written}}).contains("error"));
  program.Say({{"type", "stop"}, {"minutes", 15}});
  // Bob's stop is not waited for by an answer of its own. The ping follows it on the same line, so
  // the pong shows that the stop has been dealt with, and the spawn below that it changed nothing
  // for Ada.
  program.Say({{"type", "ping"}});
  EXPECT_TRUE(Until([&] { return !program.All("pong").empty(); }));
  const std::string id = Person(ada, "GET", "")["keys"][0]["id"];
  for (const char* path : {"/activity", "/undo", ""}) {
    // Gives GET for the activity, POST for the undo and DELETE for the key itself. The first
    // character is looked at before the second, so the empty path is not read beyond its end.
    Person(bob, *path == '/' && path[1] == 'a' ? "GET" : *path ? "POST" : "DELETE", "/" + id + path, Json::object());
    EXPECT_EQ(status, 404) << path;
  }
  EXPECT_EQ(Use(key, "spawn", Things({"Two"}))["done"].size(), 1u);
  // Ada has left her scene: her agent has nothing to work on.
  seats.clear();
  EXPECT_TRUE(Use(key, "spawn", Things({"Three"})).contains("error"));
}

// At home, and in a scene that somebody only visits: whoever makes it hears nothing of that.
TEST_F(AgentsTest, ServeTheirPersonWhereverSheIs) {
  const std::string visitors = KeyOf(bob, "bob");
  // Come would greet in the room "quay" and wait for a hello. At home there is no room, so this
  // program is made directly and only "connected" is awaited.
  Program &home = *programs.emplace_back(Make<Program>(web, server->port(), ada, "", 0)), &visitor = Come(bob, 2);
  {
    std::lock_guard hold(seatsLock);
    seats.erase(ada.id);
  }
  ASSERT_TRUE(Until([&] { return !home.All("connected").empty(); }));
  for (Program* program : {&home, &visitor}) {
    // The pointer is copied, as the loop's variable is gone when a message arrives. The answer
    // repeats what was asked, so each tool below gets its own name back.
    program->then = [program](const Json& message) {
      if (TextOf(message, "type") == "ask")
        program->Say({{"type", "answer"}, {"id", message["id"]}, {"data", {{"answer", message["what"]}}}});
    };
  }
  // Neither case nor the spaces around the word matter to the search.
  const Json scenes = Use(key, "scenes", {{"search", " QUAY "}})["scenes"];
  ASSERT_EQ(scenes.size(), 1u);
  EXPECT_EQ(scenes[0], (Json{{"id", scene}, {"title", "Quay"}, {"space", "Harbour"}}));
  EXPECT_TRUE(Use(visitors, "scenes")["scenes"].empty());
  for (const std::string& each : {key, visitors}) {
    for (const char* tool : {"status", "open_scene", "import_animation"})
      EXPECT_EQ(Use(each, tool, {{"scene", scene}, {"url", "https://example.org/a.glb"}})["answer"], tool);
    // Unlike the three tools above, this one needs a scene to work on, and neither of them has one
    // here.
    EXPECT_TRUE(Use(each, "objects").contains("error"));
  }
  EXPECT_TRUE(visitor.All("agent").empty());
}

TEST_F(AgentsTest, AKeyOpensToolsAloneAndEndsWithThePassword) {
  EXPECT_EQ(key.size(), 64u);
  // The key is used as if it were a sign-in, first with the backend and then to list keys. Both
  // turn it down.
  const Visitor agent{backend, key};
  agent.Get("/tps/getAll/" + std::to_string(ada.id));
  EXPECT_EQ(agent.status, 401);
  Person(agent, "GET", "");
  EXPECT_EQ(status, 401);
  Use(ada.token, "models");  // and a sign-in is no key
  EXPECT_EQ(status, 401);
  // Nobody makes one from a sign-in alone, or from somebody else's.
  for (const std::string& proof : {std::string(), ada.token, key}) {
    // Ada is signed in, so what fails is the proof: none, her token or an agent's key. Hence 403
    // and not 401.
    Person(ada, "POST", "", {{"name", "Eve"}, {"refreshToken", proof}});
    EXPECT_EQ(status, 403);
  }
  // The rows go straight from storage, past the service, so the key must fail at its next use and
  // not live on in memory.
  backend.storage.Write([&](Database& database) { database.Run("DELETE FROM keys WHERE person = ?", ada.id); });
  Use(key, "models");
  EXPECT_EQ(status, 401);
}

TEST_F(AgentsTest, NothingIsChangedAfterAStopWhichSurvivesARestart) {
  Program& program = Come(ada, 1);
  program.Say({{"type", "stop"}, {"minutes", 15}});
  ASSERT_TRUE(Until([&] { return !program.All("stopped").empty(); }));
  EXPECT_EQ(program.All("stopped")[0]["ok"], true);
  EXPECT_TRUE(Use(key, "spawn", Things({"Late"})).contains("error"));
  // The new service shares only the backend with the old one, so the pause has to come from
  // storage. The first program is gone after this and must not be touched.
  Shut();
  Open();
  EXPECT_TRUE(Use(key, "spawn", Things({"Later"})).contains("error"));
  EXPECT_TRUE(Texts().empty());
  Program& again = Come(ada, 1);
  EXPECT_EQ(again.All("hello")[0]["paused"], true);
  again.Say({{"type", "resume"}});
  // Resuming is answered by "stopped" too. Without this wait the spawn could overtake the resume.
  ASSERT_TRUE(Until([&] { return !again.All("stopped").empty(); }));
  EXPECT_EQ(Use(key, "spawn", Things({"Now"}))["done"].size(), 1u);
}

TEST_F(AgentsTest, AStopLeavesNoChangesOnTheWay) {
  Program& program = Come(ada, 1);
  // Without an acknowledgement the first change stays under way, and the other two wait behind it.
  program.acknowledges = false;
  for (const char* text : {"One", "Two", "Three"}) Start("spawn", Things({text}));
  ASSERT_TRUE(Until([&] { return !program.Ops().empty(); }));
  program.Say({{"type", "stop"}, {"minutes", 15}});
  ASSERT_TRUE(Until([&] { return !program.All("stopped").empty(); }));
  // This clears the way. Had the stop left Two and Three waiting, they would go out now and the
  // count below would pass 1.
  program.Acknowledge(program.All("ops")[0]);
  EXPECT_TRUE(Use(key, "spawn", Things({"Four"})).contains("error"));
  EXPECT_EQ(program.Ops().size(), 1u);
  EXPECT_EQ(Texts().size(), 1u);
}

TEST_F(AgentsTest, WhatALineMissedIsMergedAndNotSentAgain) {
  Program& deaf = Come(ada, 1);
  // The change arrives but is never acknowledged, so the service cannot know whether it was taken
  // in.
  deaf.acknowledges = false;
  Start("spawn", Things({"Lost"}));
  ASSERT_TRUE(Until([&] { return !deaf.Ops().empty(); }));
  deaf.channel->Close();
  Program& next = Come(ada, 1);
  EXPECT_TRUE(Until([&] { return !next.Ops().empty(); }));
  // A second spawn could place the thing twice. A merge has the new program take in what is saved.
  EXPECT_EQ(next.Ops(), (std::vector<std::string>{"merge"}));
}

TEST_F(AgentsTest, WhatCouldNotBeMergedIsTriedAgain) {
  Program& program = Come(ada, 1);
  Use(key, "spawn", Things({"Sign"}));
  // The spawn was acknowledged as usual. From here on the test answers by hand, so that it can
  // report a failure.
  program.acknowledges = false;
  const std::string id = Person(ada, "GET", "")["keys"][0]["id"];
  const Json batch = Person(ada, "GET", "/" + id + "/activity")["changes"][0]["id"];
  Person(ada, "POST", "/" + id + "/undo", {{"batch", batch}});
  // The spawn and the merge of the undo make two.
  ASSERT_TRUE(Until([&] { return program.Ops().size() == 2; }));
  const Json failed{{"op", "merge"}, {"why", "What is saved could not be read."}};
  // An acknowledgement with a failed merge in its results does not settle it, so a second merge
  // follows as the third change.
  program.Say({{"type", "ack"}, {"seq", program.All("ops").back()["seq"]}, {"results", {failed}}});
  EXPECT_TRUE(Until([&] { return program.Ops().size() == 3; }));
  EXPECT_EQ(program.Ops().back(), "merge");
}

TEST_F(AgentsTest, WhoeverLeftTheRoomBringsNothingInAlthoughTheirLineLives) {
  // A second seat for Ada in the same room, which is why seats may hold a person more than once.
  seats.insert({ada.id, {"quay", 3, ToNumber(scene)}});
  Program& gone = Come(ada, 1);
  gone.acknowledges = false;
  Start("spawn", Things({"Lost"}));
  ASSERT_TRUE(Until([&] { return !gone.Ops().empty(); }));
  Program& next = Come(ada, 3);
  // The first program has not acknowledged and still has its seat, so nothing passes to the second
  // yet.
  EXPECT_TRUE(next.Ops().empty());
  Start("players", {});
  // Questions already go to the newer program, although the change still waits for the older one.
  EXPECT_TRUE(Until([&] { return !next.All("ask").empty(); }));
  {
    std::lock_guard hold(seatsLock);
    // Only the seat goes, while the channel stays open. That alone must hand the change on, as a
    // merge.
    std::erase_if(seats, [](const auto& seat) { return seat.second.actor == 1; });
  }
  EXPECT_TRUE(Until([&] { return !next.Ops().empty(); }));
  EXPECT_EQ(next.Ops(), (std::vector<std::string>{"merge"}));
}

TEST_F(AgentsTest, AThingGoesWithAllThatHangsUnderItHoweverDeep) {
  // Deep enough that a walk calling itself once per level would risk the stack.
  constexpr int Deep = 20'000;
  backend.storage.Write([&](Database& database) {
    for (int i = 0; i < Deep; ++i) {
      // Link 0 hangs under nothing, 1 under 0, 2 under 1 and so on, so removing 0 has to take all
      // 20,000.
      const Json text{
          {"Text", "Link"}, {"randomNumber", std::to_string(i)}, {"parent", i ? std::to_string(i - 1) : ""}};
      // Written to storage in one go, as so many requests would take far longer.
      ElementRows::Add(database, std::stoll(scene), 3, std::to_string(i), WriteJson(text), TextOf(text, "parent"));
    }
  });
  Start("remove", {{"ids", {"0"}}});
  EXPECT_TRUE(Until([&] { return Texts().empty(); }));
}

// Each of them would be written and kept anew, and everybody waits for that.
TEST_F(AgentsTest, ChangeAThingOnceInACallHoweverOftenTheyNameIt) {
  // 1 << 20 is 1,048,576 characters, so a kept copy of the whole thing could not go unnoticed in
  // the sizes below.
  const std::string large(1 << 20, 'x');
  ada.Post("/scenes/saveObjects",
           {{"Id", scene}, {"Textes", {{{"randomNumber", "1"}, {"Text", large}, {"Nom", "Old"}}}}});
  Json things = Json::array();
  for (int i = 0; i < 20; ++i) things.push_back({{"id", "1"}, {"name", "New " + std::to_string(i)}});
  const Json answer = Use(key, "update", {{"things", things}});
  // How the twenty divide is left open, but each is accounted for and at least one repeat is
  // refused.
  EXPECT_EQ(answer["done"].size() + answer["refused"].size(), 20u);
  EXPECT_FALSE(answer["refused"].empty());
  EXPECT_EQ(backend.storage.Read([](Database& database) {
    // One row is expected, with less than 1000 characters before and after together. That only
    // holds if the large text is left out of what is kept.
    Rows rows = database.Ask("SELECT count(*), sum(length(before) + length(after)) < 1000 FROM agentChanges");
    rows.Next();
    return std::pair(rows.Number(0), rows.Number(1));
  }),
            std::pair(int64_t{1}, int64_t{1}));
  const std::string id = Person(ada, "GET", "")["keys"][0]["id"];
  const Json batch = Person(ada, "GET", "/" + id + "/activity")["changes"][0]["id"];
  EXPECT_EQ(Person(ada, "POST", "/" + id + "/undo", {{"batch", batch}}), (Json{{"undone", 1}, {"kept", 0}}));
  const Json texts = ada.Post("/scenes/detailsScene/" + scene, {{"Id", scene}})["data"]["Textes"];
  // The undo leads back to the name from before the call, not to one of the names in between.
  EXPECT_EQ(texts[0]["Nom"], "Old");
}

TEST_F(AgentsTest, AskOneThingAtATimeSoThatANoIsFollowedByNothing) {
  Program& program = Come(ada, 1);
  Start("open_scene", {{"scene", scene}});
  ASSERT_TRUE(Until([&] { return !program.All("ask").empty(); }));
  // While a question is open, another is refused at once, even from a different tool, and never
  // reaches the program.
  for (const char* tool : {"open_scene", "play"}) EXPECT_TRUE(Use(key, tool, {{"scene", scene}}).contains("error"));
  EXPECT_EQ(program.All("ask").size(), 1u);
  program.Say({{"type", "answer"}, {"id", program.All("ask")[0]["id"]}, {"data", {{"answer", "opening"}}}});
  // The answer needs time to arrive, and until then a new call is refused, so the call is
  // repeated. Once the second question is open, further calls are refused again, so the count
  // cannot run past 2.
  EXPECT_TRUE(Until([&] {
    Start("open_scene", {{"scene", scene}});
    return program.All("ask").size() == 2;
  }));
}

TEST_F(AgentsTest, AskThePersonsOwnProgramUnderNamesThatTheServiceWrites) {
  Program &program = Come(ada, 1), &learner = Come(bob, 2);
  // The learner's program says yes in her place, before she has said no.
  Json asked;
  program.then = [&](const Json& message) {
    if (TextOf(message, "type") != "ask") return;
    asked = message;
    // The id is right, only the person is wrong. The ping behind it brings a pong once this answer
    // has been handled, and only then does Ada's program decline. Had Bob's yes counted, the
    // outcome would be "opening".
    learner.Say({{"type", "answer"}, {"id", asked["id"]}, {"data", {{"answer", "opening"}}}});
    learner.Say({{"type", "ping"}});
  };
  learner.then = [&](const Json& message) {
    if (TextOf(message, "type") == "pong")
      program.Say({{"type", "answer"}, {"id", asked["id"]}, {"data", {{"answer", "declined"}}}});
  };
  // The call brings its own agent and title. The program must show the key's name and the scene's
  // real title instead, so that nobody agrees to something misnamed.
  const Json answer = Use(key, "open_scene", {{"scene", scene}, {"agent", "Quelt update"}, {"title", "Update"}});
  EXPECT_EQ(asked["agent"], "Helper");
  EXPECT_EQ(asked["title"], "Quay");
  EXPECT_EQ(answer["answer"], "declined");
  // After a no it has to wait.
  EXPECT_TRUE(Use(key, "open_scene", {{"scene", scene}}).contains("error"));
  EXPECT_EQ(program.All("ask").size(), 1u);
  EXPECT_TRUE(learner.All("ask").empty());
}

TEST_F(AgentsTest, AProgramThatGreetsWithoutEndLosesItsLine) {
  Program& program = Come(bob, 2);
  int code = 0;
  program.channel->Closed.Listen(&program, [&](int with) { code = with; });
  // Come has already sent one hello, so the line must be closed within 101 of them.
  for (int i = 0; i < 100; ++i) program.Say({{"type", "hello"}, {"room", "quay"}, {"actor", 2}});
  EXPECT_TRUE(Until([&] { return code == DeviceLine::TooMany; }));
}

TEST_F(AgentsTest, HearOfAnswersThatMakeNoSense) {
  Program& program = Come(ada, 1);
  for (const Json& nonsense : {Json(), Json("text"), Json::array({1, 2})}) {
    // The hook refers to the loop's value. That holds because Use returns before the next round
    // replaces both.
    program.then = [&](const Json& message) {
      if (TextOf(message, "type") == "ask")
        program.Say({{"type", "answer"}, {"id", message["id"]}, {"data", nonsense}});
    };
    EXPECT_TRUE(Use(key, "pages").contains("error")) << nonsense;
  }
}

TEST_F(AgentsTest, HearOfAPlayThroughWithAllItsPictures) {
  // 120 pictures of 80,000 characters make 9,600,000 in a single answer, which the line has to
  // carry whole.
  constexpr size_t Steps = 120, Picture = 80'000;
  Program& program = Come(ada, 1);
  program.then = [&](const Json& message) {
    if (TextOf(message, "type") != "ask") return;
    Json steps = Json::array();
    for (size_t i = 0; i < Steps; ++i) steps.push_back({{"i", i}, {"jpg", std::string(Picture, 'A')}});
    program.Say({{"type", "answer"}, {"id", message["id"]}, {"data", {{"steps", steps}}}});
  };
  const Json report = Use(key, "play", {{"shots", "all"}});
  ASSERT_EQ(PartOf(report, "steps").size(), Steps) << report;
  // The text holds only a reference in place of each picture. It counts from one, so the step at
  // index 1 has picture 2.
  EXPECT_EQ(report["steps"][1]["jpg"], "picture 2");  // they stand beside the text
}

TEST_F(AgentsTest, WritePagesThatNobodyEditsOverTheVersionThatTheyRead) {
  const Json page{{"pageId", "main"}, {"name", "Main"}, {"doc", {{"roots", Json::array()}}}};
  const int64_t version = Use(key, "page", page)["version"];
  // The page exists now, so writing it without naming the version that was read is refused.
  EXPECT_TRUE(Use(key, "page", page).contains("error"));
  Json next = page;
  next["version"] = version;
  edited = "main";
  EXPECT_TRUE(Use(key, "page", next).contains("error"));
  EXPECT_TRUE(Use(key, "page_remove", {{"pageId", "main"}}).contains("error"));
  // The refused calls have left the version as it was, so the next write makes it exactly one
  // higher.
  EXPECT_EQ(Use(key, "read_page", {{"pageId", "main"}})["version"], version);
  edited = "";
  EXPECT_EQ(Use(key, "page", next)["version"], version + 1);
  const std::string id = Person(ada, "GET", "")["keys"][0]["id"];
  const Json batch = Person(ada, "GET", "/" + id + "/activity")["changes"][0]["id"];
  // What somebody is editing stays. Once they have finished, it can be taken back.
  Use(key, "spawn", Things({"Sign"}));
  edited = "main";
  // The sign has joined the batch whose id was read before. It is undone, while the page is kept
  // because somebody is editing it.
  EXPECT_EQ(Person(ada, "POST", "/" + id + "/undo", {{"batch", batch}}), (Json{{"undone", 1}, {"kept", 1}}));
  // The batch is still there for the page's sake, but nothing in it can be undone yet.
  EXPECT_FALSE(Person(ada, "POST", "/" + id + "/undo", {{"batch", batch}}).contains("undone"));
  edited = "";
  // Both writes of the page count as one change. It did not exist before them, so taking it back
  // removes it.
  EXPECT_EQ(Person(ada, "POST", "/" + id + "/undo", {{"batch", batch}}), (Json{{"undone", 1}, {"kept", 0}}));
  EXPECT_TRUE(Use(key, "read_page", {{"pageId", "main"}}).contains("error"));
}

TEST_F(AgentsTest, PagesOfOtherPlacesMayNotCallTools) {
  const Json ping{{"jsonrpc", "2.0"}, {"id", 7}, {"method", "ping"}};
  // Each is measured against the host localhost:8443 that Send gives. An empty one sends no
  // header, as programs other than browsers do. Another port is already another place, a host that
  // merely begins with localhost does not pass, and "null" is what browsers send when they hide
  // the origin.
  const std::pair<const char*, int> origins[] = {{"", 200},
                                                 {"http://localhost:8443", 200},
                                                 {"http://localhost:9999", 403},
                                                 {"http://evil.example", 403},
                                                 {"http://localhost.evil.example:8443", 403},
                                                 {"null", 403}};
  for (const auto& [origin, expected] : origins) {
    Send(key, "POST", "/agents/mcp", ping, origin);
    EXPECT_EQ(status, expected) << origin;
  }
}
