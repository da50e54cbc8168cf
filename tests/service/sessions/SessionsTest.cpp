/*
 * Checks the record that the service keeps of a session: its events, players, setup and end, and
 * who may write or read each of these. The fixture stands in for the live room through two
 * callbacks that read its own fields, so a test changes who is there or whose device decides by
 * assigning to them between requests. Refused events mostly show not in the status but in what Ids
 * reads back afterwards. Time is moved by changing rows in the database, or by giving events and
 * arrivals times relative to now.
 */
#include "base/words/Dates.h"
#include "rooms/wire/RoomValue.h"
#include "service/sessions/Sessions.h"
#include "tests/service/Visitor.h"

namespace {

// A scene of ada's, in whose room bob was with her. Eve wasn't.
struct Sessions : AdaAndBob {
  Visitor eve{backend};
  std::string room, scene, id;
  std::optional<std::vector<int64_t>> guests;  // of the room, while it is open
  std::vector<int64_t> present;                // who is there right now
  std::map<int64_t, int64_t> since, decided;   // in seconds
  int64_t decider = 0;                         // whose device decides there

  void SetUp() override {
    eve.Register("eve");
    const std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}, {"See", 1}}), "id");
    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
    room = "scene-" + scene + "-together-a1";
    // Both callbacks read the fields anew on each call. That is why tests can assign to them
    // later, and why the guests must be there before Open.
    backend.present = [this](const std::string&) { return Present{present, decider, since, decided}; };
    backend.guests = [this](const std::string& name) { return name == room ? guests : std::nullopt; };
    guests = {ada.id, bob.id};
    id = Open(ada);
  }
  // Returns an empty text when the service gives no session, as for somebody who wasn't in the
  // room.
  std::string Open(const Visitor& who) {
    return TextOf(who.Post("/Sessions/open", {{"room", room}, {"sceneId", scene}})["data"], "id");
  }
  // The eid is also the last digit of the time: "2" happens at 10:00:02. So events with one digit
  // are read back in the order of their eids, whatever the order in which they were sent.
  static Json Event(const char* eid, int64_t user, const char* sys = "quiz") {
    return {{"eid", eid}, {"at", std::string("2026-01-01T10:00:0") + eid}, {"sys", sys}, {"user", user}};
  }
  // The status tells about the request as a whole. Single events may be left out though it is 200.
  int Add(const Visitor& who, const std::vector<Json>& events) {
    who.Post("/Sessions/events/" + id, {{"events", events}});
    return who.status;
  }
  // Runs the eids together in the order of the answer, such as "124". It reads one page only.
  std::string Ids(const Visitor& who, const std::string& query = "") {
    std::string ids;
    const Json answer = who.Get("/Sessions/events/" + id + query);
    for (const Json& event : PartOf(answer, "data")) ids += TextOf(event, "eid");
    return ids;
  }
  // Moves the end of each session, and when it was last heard of, by an SQLite modifier such as
  // "-25 hours". A session that hasn't ended keeps its NULL, since datetime(NULL) is NULL.
  void Later(const char* by) {
    backend.storage.Write([&](Database& database) {
      database.Run("UPDATE sessions SET ended = datetime(ended, ?), heard = datetime(heard, ?)", by, by);
    });
  }
};

TEST_F(Sessions, AreWrittenAndReadByThoseWhoWereThere) {
  EXPECT_EQ(Open(bob), id) << "one for each room";
  EXPECT_EQ(Open(eve), "");
  EXPECT_EQ(Add(bob, {Event("0", ada.id)}), 200);
  EXPECT_EQ(Ids(ada), "") << "he can't say what she did";
  decider = bob.id;
  EXPECT_EQ(Add(bob, {Event("2", bob.id), Event("1", ada.id, "docs"), Event("3", eve.id)}), 200);
  // Event 2 comes a second time and is kept once. The time "9" sorts behind those that begin with
  // "2026", so the anonymous event is the last.
  EXPECT_EQ(Add(bob, {Event("2", bob.id), {{"eid", "4"}, {"at", "9"}, {"anon", true}, {"user", bob.id}}}), 200);
  EXPECT_EQ(Add(eve, {Event("5", eve.id)}), 403);
  EXPECT_EQ(Ids(ada), "124") << "each once, and nothing about people who weren't there";
  EXPECT_EQ(Ids(ada, "?sys=quiz"), "2");
  EXPECT_EQ(Ids(ada, "?user=" + std::to_string(ada.id)), "1");
  // He doesn't even get his own anonymous answer, as that would show whose it is.
  EXPECT_EQ(Ids(bob), "2");
  // Asking for somebody else doesn't widen what a learner sees: he gets his own events as before.
  EXPECT_EQ(Ids(bob, "?user=" + std::to_string(ada.id)), "2");
  EXPECT_EQ(Ids(eve), "");
  const std::string anonymous = WriteJson(ada.Get("/Sessions/events/" + id)["data"][2]);
  EXPECT_EQ(anonymous.find("user"), std::string::npos) << anonymous;
  // The sender isn't stored either, so the table can't tell who it was.
  backend.storage.Read([&](Database& database) {
    EXPECT_FALSE(database.Ask("SELECT 1 FROM sessionEvents WHERE id = '4' AND sender IS NOT NULL").Next());
  });
}

TEST_F(Sessions, KeepWhatBecameOfEachPlayer) {
  const Json state{{"user", bob.id}, {"name", "Bob"}, {"host", false}, {"scores", {{"points", 7}}}};
  bob.Post("/Sessions/players/" + id, {{"players", {{{"user", ada.id}, {"name", "Nobody"}}}}});
  bob.Post("/Sessions/players/" + id, {{"players", {{{"user", bob.id}, {"scores", {{"points", 1000}}}}}}});
  // The request before was about himself, yet only his id is there: without deciding in the room
  // he can't set his scores.
  EXPECT_EQ(bob.Get("/Sessions/player/" + id + "/" + std::to_string(bob.id))["data"], (Json{{"user", bob.id}}))
      << "nor his own points";
  // Both are scores, but only the second has the type "grade". While Bob doesn't decide, that one
  // is kept and the plain points are dropped.
  Json points = Event("1", bob.id, "score"), grade = Event("2", bob.id, "score");
  grade["type"] = "grade";
  Add(ada, {Event("0", ada.id, "docs")});
  Add(bob, {points, grade});
  EXPECT_EQ(Ids(ada), "02");
  decider = bob.id;
  // Now his device decides and no host is present, so he may describe the others. Eve is still
  // left out, because she wasn't there.
  bob.Post("/Sessions/players/" + id,
           {{"players", {state, {{"user", ada.id}, {"name", "Ada"}}, {{"user", eve.id}, {"name", "Eve"}}}}});
  const auto overwrites = [&] {
    bob.Post("/Sessions/players/" + id, {{"players", {{{"user", ada.id}, {"name", "Nobody"}}}}});
    return bob.status == 200;
  };
  present = {ada.id, bob.id};
  EXPECT_FALSE(overwrites()) << "a host is there";
  present = {bob.id};
  decider = eve.id;
  EXPECT_FALSE(overwrites()) << "another device decides now";
  const std::string path = "/Sessions/player/" + id + "/";
  EXPECT_EQ(bob.Get(path + std::to_string(bob.id))["data"]["scores"]["points"], 7);
  EXPECT_EQ(bob.Get(path + std::to_string(ada.id))["reason"], "forbidden");
  // To a host the answer is that Eve isn't found, which shows that Bob's entry for her made no
  // player.
  EXPECT_EQ(ada.Get(path + std::to_string(eve.id))["reason"], "not_found");
  EXPECT_EQ(ada.Get("/Sessions/get/" + id)["data"]["players"].size(), 2u);
  EXPECT_EQ(bob.Get("/Sessions/get/" + id)["data"]["players"].size(), 1u);
  const Json listed = ada.Get("/Sessions/list?scene=" + scene + "&limit=50")["data"]["items"][0];
  EXPECT_EQ(listed["players"], 2);
  EXPECT_EQ(listed["hosts"], Json::parse(R"([{"name":"Ada"}])")) << "it is her scene";
  EXPECT_EQ(listed["endedAt"], Json());
  EXPECT_EQ(listed["playedFrom"], TextOf(grade, "at")) << "she did something before, and leads";
  EXPECT_EQ(eve.Get("/Sessions/list?scene=" + scene)["data"]["items"], Json::array());

  // Bob's results say that he was there for a minute and a half before them.
  Json results = Event("3", bob.id, "score");
  results["type"] = "grade";
  results["at"] = "2026-01-01T10:00:01Z";
  results["data"] = {{"seconds", 90}};
  // 10:00:01 less 90 seconds is 09:58:31. That is before the grade at 10:00:02, so the start of
  // play moves back.
  Add(bob, {results});
  EXPECT_EQ(ada.Get("/Sessions/list?scene=" + scene + "&limit=50")["data"]["items"][0]["playedFrom"],
            "2026-01-01T09:58:31Z");
}

// His device decides in the room, and may run a program of his own. What it had to tell may come late.
TEST_F(Sessions, HearOfPointsFromWhoeverLeadsAsSoonAsTheyAreThere) {
  decider = bob.id;
  present = {bob.id};
  Add(bob, {Event("1", bob.id, "score"), Event("2", ada.id, "score")});
  EXPECT_EQ(Ids(ada), "12");
  present = {ada.id, bob.id};
  Add(bob, {Event("3", bob.id, "score")});
  EXPECT_EQ(Ids(ada), "12");
  // Makes a score that happened so many seconds ago, to be compared with when a host came or when
  // Bob stopped deciding.
  const auto scored = [&](const char* number, int ago) {
    Json event = Event(number, bob.id, "score");
    event["at"] = Dates::Utc(Dates::Now() - std::chrono::seconds(ago));
    return event;
  };
  const auto cameAgo = [&](int64_t seconds) { since = {{ada.id, Dates::WholeSeconds(Dates::Now()) - seconds}}; };
  cameAgo(10);
  // Ada came 10 seconds ago. Event 4 is from before that and is taken, event 5 is from after it,
  // and event 6 is an hour old, which is too late.
  Add(bob, {scored("4", 20), scored("5", 1), scored("6", 3600)});
  EXPECT_EQ(Ids(ada), "124");
  decider = ada.id;  // her device has taken over
  // Bob no longer decides, and nothing says yet that he did a moment ago.
  Add(bob, {scored("5", 20)});
  EXPECT_EQ(Ids(ada), "124");
  // He decided until 5 seconds ago, so the score from 20 seconds ago counts and the one from 1
  // second ago doesn't. A refused eid isn't used up: event 5 is taken at its third try.
  decided = {{bob.id, Dates::WholeSeconds(Dates::Now()) - 5}};
  Add(bob, {scored("5", 20), scored("6", 1)});
  EXPECT_EQ(Ids(ada), "1245") << "what he had to tell is still on its way";
  decider = bob.id;
  cameAgo(300);
  // This also happened before Ada came, but she has been there for 300 seconds.
  Add(bob, {scored("7", 310)});
  EXPECT_EQ(Ids(ada), "1245") << "it would have come by now";
  Add(ada, {Event("3", bob.id, "score")});
  EXPECT_EQ(Ids(ada), "12345");
}

TEST_F(Sessions, KeepHowTheyWereSetUpAndWhatWasLeft) {
  const std::string path = "/Sessions/players/" + id;
  bob.Post(path, {{"players", Json::array()}, {"setup", {{"scores", 1}}}});
  EXPECT_FALSE(ada.Get("/Sessions/get/" + id)["data"].contains("setup")) << "he is no host";
  ada.Post(path, {{"players", Json::array()}, {"setup", {{"scores", 2}}}});
  // Keeps the values for Bob as the room would, without a request, and returns what his player
  // then holds. An empty text means that he is listed with nothing held, which differs from not
  // being listed.
  const auto left = [&](const RoomTable& values) {
    KeepWhatWasLeft(backend.storage, room, bob.id, values);
    backend.storage.Write([](Database&) {});  // after that
    const Json session = ada.Get("/Sessions/get/" + id)["data"];
    EXPECT_EQ(session["setup"]["scores"], 2);
    for (const Json& player : session["players"]) {
      if (WholeOf(player, "user") == bob.id) return TextOf(PartOf(player, "held"), "sc");
    }
    return std::string("he isn't there");
  };
  EXPECT_EQ(left({{"sc", "7"}}), "7");
  EXPECT_EQ(left({}), "") << "he is back";
  ada.Post("/Sessions/end/" + id, Json::object());
  EXPECT_EQ(left({{"sc", "9"}}), "") << "that is no part of it any more";
}

TEST_F(Sessions, AreListedToTheLast) {
  std::set<std::string> wanted{id}, listed;
  for (int i = 0; i < 7; ++i) {
    ada.Post("/Sessions/end/" + id, Json::object());
    // The next round ends the session that was just opened, as the room would otherwise give the
    // same one again. With the first there are eight, read in pages of three, three and two.
    wanted.insert(id = Open(ada));
  }
  std::string after;
  do {
    const Json page =
        ada.Get("/Sessions/list?scene=" + scene + "&limit=3" + (after.empty() ? "" : "&after=" + after))["data"];
    // An insert that fails means that a session was on two pages. The comparison at the end finds
    // those on none.
    for (const Json& session : page["items"]) EXPECT_TRUE(listed.insert(TextOf(session, "id")).second);
    after = TextOf(page, "after");
  } while (!after.empty());
  EXPECT_EQ(listed, wanted);
}

TEST_F(Sessions, EndByTheirHostOrWithTheirRoomAndTakeWhatComesADayLater) {
  bob.Post("/Sessions/end/" + id, Json::object());
  EXPECT_EQ(bob.status, 403);
  ada.Post("/Sessions/end/" + id, Json::object());
  EXPECT_EQ(ada.status, 200);
  EXPECT_NE(ada.Get("/Sessions/get/" + id)["data"]["endedAt"], Json());
  decider = bob.id;
  // Shortly after the end Bob can still add what he did himself, but nothing about Ada, though his
  // device decides.
  EXPECT_EQ(Add(bob, {Event("1", bob.id), Event("3", ada.id, "docs")}), 200);
  EXPECT_EQ(Ids(ada), "1") << "now only hosts tell of others";
  bob.Post("/Sessions/players/" + id, {{"players", Json::array()}});
  EXPECT_EQ(bob.status, 403);
  const std::string next = Open(bob);
  EXPECT_NE(next, id);
  // Puts the end more than a day back, after which a learner's events are refused.
  Later("-25 hours");
  EXPECT_EQ(Add(bob, {Event("2", bob.id)}), 403);
  // Written answers can still be read, also by a trainer who takes over.
  for (const auto& [who, eid] : {std::pair(&ada, "4"), {&eve, "5"}}) {
    // Eve gets the right to edit only in the second round, just before her own review.
    ada.Post("/ScenePermissions/grant", {{"sceneId", scene}, {"userId", eve.id}, {"canEditScene", who == &eve}});
    Json review = Event(eid, who->id);
    review["type"] = "review";
    EXPECT_EQ(Add(*who, {review}), 200);
    EXPECT_TRUE(Ids(ada).ends_with(eid));
  }

  // The room is gone. Nobody ends the session, yet the next request finds it ended.
  guests.reset();
  EXPECT_NE(ada.Get("/Sessions/get/" + next)["data"]["endedAt"], Json());
  EXPECT_EQ(Open(ada), next) << "what she still has belongs there";
  EXPECT_EQ(Open(eve), "");
}

TEST_F(Sessions, EndForAScriptOnlyWhenNoHostIsThere) {
  // The case that succeeds must stay last, because it ends the session the others need.
  const struct {
    bool hostIsHere, decides;
    int status;
  } cases[]{{false, false, 403}, {true, true, 403}, {false, true, 200}};
  for (const auto& [hostIsHere, decides, status] : cases) {
    present = {bob.id, hostIsHere ? ada.id : eve.id};  // ada was there before in any case
    decider = decides ? bob.id : eve.id;
    bob.Post("/Sessions/players/" + id, {{"players", Json::array()}});
    bob.Post("/Sessions/end/" + id, Json::object());
    EXPECT_EQ(bob.status, status);
  }
}

// A poll counts one answer of each, and again when it is put again, though nobody can see whose it was.
TEST_F(Sessions, AnonymousAnswersCountOnce) {
  // A poll's answer is told apart by person, question and run. The eid doesn't help, as a program
  // can make up a new one each time.
  const auto answer = [&](const Visitor& who, const char* eid, const char* question, const char* run) {
    Json event = Event(eid, who.id);
    event.update({{"type", "answer"}, {"anon", true}, {"ref", "q_poll"}, {"run", run}, {"data", {{"q", question}}}});
    Add(who, {event});
  };
  const auto launch = [&](const Visitor& who, const char* eid, const char* run) {
    Json event = Event(eid, 0);
    event.update({{"type", "launch"}, {"anon", true}, {"ref", "q_poll"}, {"run", run}});
    Add(who, {event});
  };
  answer(bob, "1", "a", "r1");
  answer(bob, "2", "a", "r1");
  answer(bob, "3", "b", "r1");
  answer(ada, "4", "a", "r1");
  // Event 2 repeats Bob's answer to "a" in the same run. Event 3 is about another question, and
  // event 4 is from somebody else.
  EXPECT_EQ(Ids(ada), "134");
  for (const char* eid : {"5", "6", "7"}) launch(bob, eid, "no host");
  // The run "r3" was never launched by anybody who may do so, so it doesn't give Bob another
  // answer.
  answer(bob, "8", "a", "r3");
  EXPECT_EQ(Ids(ada), "134") << "nobody has put it again";
  // The eid 5 is free, since Bob's launch with it was refused. Ada is a host, so her launch opens
  // a new run.
  launch(ada, "5", "r2");
  answer(bob, "6", "a", "r2");
  EXPECT_EQ(Ids(ada), "13456");
  // His device decides, and says before each answer that the question is put again.
  decider = bob.id;
  const auto all = [&] { return ada.Get("/Sessions/events/" + id)["data"].size(); };
  const size_t before = all();
  // Each round names a new run and launches it first, which would allow 20 more answers if a
  // launch by the deciding device counted like a host's.
  for (int i = 10; i < 30; ++i) {
    const std::string number = std::to_string(i);
    launch(bob, ("l" + number).c_str(), number.c_str());
    answer(bob, ("a" + number).c_str(), "a", number.c_str());
  }
  EXPECT_LE(all(), before + 20 + 2) << "the launches, and hardly an answer";
}

// A changed program leaves out who answers, and that it is anonymous.
TEST_F(Sessions, AnswersThatNameNobodyCountAsAnonymous) {
  std::vector<Json> events;
  for (const char* eid : {"1", "2", "3"}) {
    events.push_back(Event(eid, 0));
    events.back().update({{"type", "answer"}, {"ref", "q_poll"}, {"run", "r1"}, {"data", {{"q", "a"}}}});
    events.back().erase("user");
  }
  Add(bob, events);
  // All three answer the same question in the same run, so they count as one, as if they were
  // marked as anonymous.
  EXPECT_EQ(Ids(ada), "1");
}

TEST_F(Sessions, TakeSoMuchFromEachAndNoLessFromOthers) {
  backend.storage.Write([&](Database& database) {
    // Leaves Bob 100 bytes below 32 MiB. His two events are about 60 characters each as JSON, so
    // together they go over it.
    database.Run("UPDATE sessionPlayers SET told = (32 << 20) - 100 WHERE person = ?", bob.id);
  });
  EXPECT_EQ(Add(bob, {Event("1", bob.id), Event("2", bob.id)}), 413);
  EXPECT_EQ(Add(ada, {Event("3", ada.id)}), 200);
  // Neither of Bob's events is there: the batch was refused whole, not cut where the limit was
  // reached.
  EXPECT_EQ(Ids(ada), "3");
}

TEST_F(Sessions, LargeEventsAreReadInPages) {
  std::vector<Json> events;
  for (int i = 0; i < 150; ++i) {
    events.push_back(Event(std::to_string(1000 + i).c_str(), bob.id));
    events.back()["data"] = std::string(60 << 10, 'x');
  }
  events.push_back(Event("9", bob.id));
  // 1 MiB in one event is too much. It is dropped alone, so the request still gets 200 and 150
  // events are read in the end.
  events.back()["data"] = std::string(1 << 20, 'x');  // no program says so much at once
  EXPECT_EQ(Add(bob, events), 200);
  size_t read = 0;
  std::string after;
  do {
    // Uses Send instead of Get, because the size of the body as sent is checked too.
    const HttpResponse page = ada.Send("GET", "/API/v1/Sessions/events/" + id + "?after=" + after);
    EXPECT_LT(page.body.size(), 9u << 20);
    const Json answer = ReadJson(page.body).OrDefault();
    read += answer["data"].size();
    after = TextOf(answer, "after");
  } while (!after.empty());
  EXPECT_EQ(read, 150u);
}

TEST_F(Sessions, AreReadWholeHoweverLong) {
  std::string wanted;
  for (int batch = 0; batch < 4; ++batch) {
    std::vector<Json> events;
    for (int i = 0; i < 200; ++i) {
      Json event = Event(std::to_string(batch * 200 + i + 1000).c_str(), bob.id);
      // Ten events of each batch share a second, and the four batches use the same 20 seconds, so
      // 40 events have the same time. A page that went on by time alone would skip or repeat some.
      event["at"] = "2026-01-01T10:00:" + std::to_string(10 + i / 10);  // many at one moment
      events.push_back(std::move(event));
    }
    EXPECT_EQ(Add(bob, events), 200);
  }
  std::set<std::string> read;
  std::string after;
  int pages = 0;
  do {
    const Json page = ada.Get("/Sessions/events/" + id + "?sys=quiz" + (after.empty() ? "" : "&after=" + after));
    for (const Json& event : page["data"]) EXPECT_TRUE(read.insert(TextOf(event, "eid")).second);
    // Only further pages are counted, so the 1 expected below means two pages. The limit of 9 ends
    // the loop if the service always named another page.
    after = TextOf(page, "after");
  } while (!after.empty() && ++pages < 9);
  EXPECT_EQ(read.size(), 800u);
  EXPECT_EQ(pages, 1);
}

TEST_F(Sessions, AreFoundLaterByTheTimeAtWhichTheyRan) {
  ada.Post("/Sessions/end/" + id, Json::object());
  Later("-3 hours");
  // Together with the line before, the session ran from four hours ago until three hours ago.
  backend.storage.Write(
      [](Database& database) { database.Run("UPDATE sessions SET began = datetime(began, '-4 hours')"); });
  auto found = [&](const Visitor& who, int hours) {
    // The additional second puts three hours just before the end of the old session, and so inside
    // it.
    return TextOf(who.Post("/Sessions/open", {{"room", room}, {"sceneId", scene}, {"ago", hours * 3600 + 1}})["data"],
                  "id");
  };
  const std::string next = found(bob, 2);
  ASSERT_NE(next, id) << "it had ended by then, and the room is still open";
  EXPECT_EQ(Open(ada), next);
  // Nothing ran nine hours ago. The earliest session is given then, not the newest.
  EXPECT_EQ(found(bob, 9), id);
  EXPECT_EQ(found(bob, 3), id);
  EXPECT_EQ(found(bob, 0), next);
  // Being a guest now doesn't open a session that was over before she came.
  guests->push_back(eve.id);
  EXPECT_EQ(found(eve, 3), "") << "she wasn't there then";
}

// Learners can't write a classmate's results, though their device decides in the room.
TEST_F(Sessions, GiveTheResultsOfAQuizToItsHosts) {
  const auto event = [](const char* eid, int64_t user, const char* type) {
    Json made = Event(eid, user);
    made["type"] = type;
    made["ref"] = "q_1";
    return made;
  };
  const auto results = [](const Visitor& who, const std::string& more = "") {
    std::string ids;
    const Json answer = who.Get("/Results/events?sys=quiz&ref=q_1" + more);
    for (const Json& event : PartOf(answer, "data")) ids += TextOf(event, "eid");
    return ids;
  };
  decider = bob.id;
  // Only the first is kept: Bob can't answer for Ada, and a review is for hosts.
  Add(bob, {event("1", bob.id, "answer"), event("2", ada.id, "answer"), event("3", bob.id, "review")});
  Add(ada, {event("4", ada.id, "review"), event("5", ada.id, "answer")});
  EXPECT_EQ(results(ada), "541") << "the newest first";
  // Pages are counted from 1, so the second page of two holds the third event, which is the
  // oldest.
  EXPECT_EQ(results(ada, "&limit=2&page=2"), "1");
  EXPECT_EQ(results(bob), "");
  EXPECT_EQ(bob.status, 403);
  const Json newest = ada.Get("/Results/events?sys=quiz&ref=q_1")["data"][0];
  // None of these was sent with the event. The service adds them from the session, the scene and
  // the person.
  EXPECT_EQ(TextOf(newest, "sessionId"), id);
  EXPECT_EQ(TextOf(newest, "sceneId"), scene);
  EXPECT_EQ(TextOf(newest, "sceneName"), "Quay");
  EXPECT_EQ(TextOf(newest, "name"), "ada Tester");
}

TEST_F(Sessions, KeepWhatHostsByRoleAndCoMakersDecideAboutAnswers) {
  // Eve must be a guest before she opens the session, which makes her one of its people.
  guests->push_back(eve.id);
  Open(eve);
  int number = 0;
  Add(eve, {Event("0", eve.id)});
  // Sends a review by this person and tells whether Ada then reads it as the last one. It works
  // for up to nine calls, since the time for "10" would be 10:00:010, which as text comes before
  // 10:00:02.
  const auto decides = [&](const Visitor& who) {
    const std::string eid = std::to_string(++number);
    Json review = Event(eid.c_str(), who.id);
    review["type"] = "review";
    Add(who, {review});
    return Ids(ada).ends_with(eid);
  };
  // Lets somebody declare that Bob is a host, or isn't one. Whether it counts depends on who says
  // it.
  const auto say = [&](const Visitor& who, bool host = true) {
    who.Post("/Sessions/players/" + id, {{"players", {{{"user", bob.id}, {"host", host}}}}});
  };
  // Ada isn't present from here on, so what she says counts because the scene is hers.
  present = {bob.id, eve.id};
  decider = bob.id;
  say(bob);
  EXPECT_FALSE(decides(bob)) << "nobody makes himself a host";
  say(ada);
  EXPECT_TRUE(decides(bob));
  EXPECT_EQ(Ids(bob), Ids(ada)) << "he sees what everybody does";
  say(bob);
  EXPECT_TRUE(decides(bob)) << "also when no other host is there any more";

  EXPECT_FALSE(decides(eve));
  ada.Post("/ScenePermissions/grant", {{"sceneId", scene}, {"userId", eve.id}, {"canEditScene", true}});
  EXPECT_TRUE(decides(eve));

  // A co-maker names the hosts as the owner does, also while a learner's device decides.
  say(ada, false);
  // Bob must have lost the role first, or Eve's word below would change nothing.
  ASSERT_FALSE(decides(bob));
  say(eve, true);
  EXPECT_TRUE(decides(bob));
  say(bob, false);
  EXPECT_EQ(bob.status, 403) << "he doesn't speak for everybody while she is there";
}

}  // namespace
