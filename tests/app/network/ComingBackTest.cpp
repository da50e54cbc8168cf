// Programs crash a moment after somebody has begun. They come back with a new one, and are the same person.
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/dialogues/SharedRuns.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/classroom/props/WebViewPhotonReciever.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/ScriptsTest.h"
#include "tests/support/app/SpaceScripts.h"
#include "tests/support/app/Talks.h"
#include "tests/support/app/Visitor.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// All that the room tells while nobody does anything: nothing is said twice for ever.
template <class Here>
std::string NewsInACalmRoom(Here& here) {
  struct News final : Object {
    std::string all;
    void Hear(const RoomEvent& event) {
      all += std::to_string(event.code) + " ";
      const RoomTable* changes = event.content.As<RoomTable>();
      // Only keys are noted, not values. A list is named by its first entry: code 71 with the list
      // "item.gift", "apple" gives "71 item.gift ".
      for (const RoomTable::Entry& entry : changes ? *changes : RoomTable()) all += *entry.key.text() + " ";
      const RoomList* list = event.content.As<RoomList>();
      if (list && !list->empty()) all += list->front().Or<std::string>("") + " ";
    }
  };
  // What is still under way from the steps before gets three seconds to arrive. Only the four
  // seconds after that are listened to, and a calm room gives an empty text.
  here.Until([] { return false; }, 3);
  const auto news = Make<News>();
  Multiplayer::Client().Happened.Listen(news.Get(), &News::Hear);
  here.Until([] { return false; }, 4);
  return news->all;
}

TEST(ComingBack, FindsAllThatOneHadAndASilentRoom) {
  const char *bell = "12", *thing = "13", *me = "User who triggered event";
  TP level = ElementsTest::Level();
  level.Textes[0].properties =
      R"({"players":{"scoring":{"scores":[{"id":"points"}]},"kit":{"tools":["notebook"],"clues":[{"id":"deed"}]}}})";
  OwnSpace space(level);
  space.service.AddPerson("dora");
  ItemDef def;
  def.name.Set("en", "FoundShell");
  const auto made = QueltItems::Library().Create(def);
  ASSERT_TRUE(space.Until([&] { return made.Done(); }));
  const std::string shell = made.Result().document->id;
  const auto talk = QueltDialogues::Library().Create(Talk("talk").Line("hi", "Who rang?").End("end", "done").def);
  ASSERT_TRUE(space.Until([&] { return talk.Done(); }));
  const auto give = [me](int points) {
    return Block("score_add", {{"n", points}, {"score", "points"}, {"audience", me}});
  };
  // One click on the bell starts both scripts. The first gives 5 points and the clue at once, and
  // 7 points after a wait of 8 seconds, which leaves time to kill the tablet in between. The
  // second starts the talk that she has to find again.
  ASSERT_TRUE(SpaceScripts::Keep(
      space, {"rings"},
      {Script("trigger_selection_on_mouse", {{"action", "Click"}, {"target", bell}},
              {CountUp("rings"), give(5), Block("kit_add_clue", {{"clue", "deed"}, {"audience", me}}),
               Block("control_wait_seconds", {{"seconds", 8}}), give(7)}),
       Script(
           "trigger_selection_on_mouse", {{"action", "Click"}, {"target", bell}},
           {Block("dialogues_start",
                  {{"dialogue", talk.Result().document->id}, {"audience", me}, {"mode", DialogueModes::EachOwn}})})}));
  ASSERT_TRUE(space.Enter());
  QueltEditPresenter::Ensure().Session().SetEditing(false);
  // The shell's id is known only since Create is done, so the thing gets its item here and not in
  // the level.
  space.Element(thing).SetElementBlob(R"({"item":{"type":")" + shell + "\"}}");
  // Looks her up by nickname at each call, because she has another actor number after the crash.
  // It gives nullptr while nobody has that name.
  const auto dora = [] {
    const std::vector<RoomPlayer*> all = Net::Everyone();
    const auto found = std::ranges::find(all, "dora", &RoomPlayer::nickname);
    return found == all.end() ? nullptr : *found;
  };
  // A failed ASSERT in here leaves only the lambda, and the test goes on.
  const auto comes = [&](OtherDevice& device) {
    ASSERT_EQ(device.Ask("enter", space), "there");
    device.Ask("play", space);
  };
  // Counts active Blips only, so one that is still a child but switched off is nobody. One is
  // expected while two people are in the room.
  const auto marks = [&] {
    const auto& all = space.stage.Find("MapChrome").children();
    return std::ranges::count_if(all, [](const Node* mark) { return mark->name == "Blip" && mark->active(); });
  };

  space.service.When("/Sessions/notebook", MoodyService::Broken);  // until her program has crashed
  OtherDevice tablet(space.service.address(), space.scene, "dora");
  comes(tablet);
  // Clicks only while no ring has been counted. If a second click counted too, the number would go
  // to 2 and the points would no longer add up to 12.
  ASSERT_TRUE(space.Until([&] {
    if (SpaceScripts::Count("rings") == 0) tablet.Ask("click 12", space);  // its script may not listen yet
    return SpaceScripts::Count("rings") == 1;
  }));
  tablet.Ask("take 13", space);
  tablet.Ask("scan 11", space);
  ASSERT_TRUE(space.Until(
      [&] { return QueltBag::CountOf(dora(), shell) == 1 && QueltKit::Has(dora(), "deed") && marks() == 1; }, 10));
  // The actor number of her first stay. Afterwards `actor` has to be another, while `person` still
  // has to be this one.
  const int32_t was = dora()->actor;
  // The talk has to be at its first line before the kill, since the phone is asked for the same
  // line later.
  ASSERT_TRUE(space.Until([&] { return tablet.Ask("talks", space) == "Who rang?"; }, 10));
  tablet.Kill();
  EXPECT_TRUE(space.Until([&] { return marks() == 0; }, 5)) << "nobody stands there";
  // Comes before the phone enters, so that the new program can read the notebook, and the last
  // check can tell whether the clue outlives that.
  space.service.When("/Sessions/notebook", MoodyService::Well);

  OtherDevice phone(space.service.address(), space.scene, "dora");
  comes(phone);
  // Checked without waiting: the dora of the tablet must not be counted beside the one of the
  // phone.
  EXPECT_EQ(Net::EveryoneNow().size(), 2u);
  ASSERT_TRUE(dora());
  EXPECT_NE(dora()->actor, was);
  EXPECT_EQ(dora()->person, was);
  EXPECT_TRUE(space.Until([&] { return QueltBag::CountOf(dora(), shell) == 1; }, 10)) << "what she had taken";
  // The bag was counted on this side. Here the phone tells what it knows itself.
  EXPECT_EQ(phone.Ask("carries " + shell, space), "1");
  EXPECT_EQ(phone.Ask("scanned 11", space), "yes");
  EXPECT_TRUE(QueltKit::Has(dora(), "deed"));
  EXPECT_TRUE(space.Until([&] { return phone.Ask("talks", space) == "Who rang?"; }, 10)) << "what a script has for her";
  // 5 from before the wait and 7 from after it. A score of 5 would mean that the rest of the
  // script missed her, and 7 that her earlier points were lost.
  EXPECT_TRUE(space.Until([&] { return QueltScore::Get("points", dora()) == 12; }, 15))
      << "what the script had for her later: " << QueltScore::Get("points", dora());
  EXPECT_EQ(NewsInACalmRoom(space), "");
  EXPECT_TRUE(QueltKit::Has(dora(), "deed")) << "though her notebook has been read";
}

// Mila shows a page to all, has begun a talk with them, drives it and has voted. Her program is killed.
TEST(ComingBack, GoesOnSharingSpeakingAndVoting) {
  Visitor olaf("olaf");
  // Found beside the test's own executable, so it doesn't matter from which directory the tests
  // are started.
  WebPage::Program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "browser-stand-in";
  Talk talk("vote");
  talk.Line("hi", "Shall we?", "ask").Choice("ask", {{"a", "Yes", "end"}, {"b", "No", "end"}}).End("end", "done");
  // The first line lasts 0.2 seconds, so that the choice comes soon.
  talk.def.nodes[0].seconds["en"] = 0.2f;
  const auto made = QueltDialogues::Library().Create(talk.def);
  ASSERT_TRUE(olaf.Until([&] { return made.Done(); }));
  // Done() only says that the call has ended. The document is needed below for its id.
  ASSERT_TRUE(made.Result().document);
  ASSERT_TRUE(olaf.EnterReadyMade("Studio"));

  const auto mila = [] {
    const std::vector<RoomPlayer*> all = Net::Everyone();
    const auto found = std::ranges::find(all, "mila", &RoomPlayer::nickname);
    return found == all.end() ? nullptr : *found;
  };
  const std::string page = "https://example.org/red", next = "https://example.org/blue";
  OtherDevice tablet(Visitor::Service(), "mila", "Studio");
  ASSERT_EQ(tablet.Ask("visit Studio", olaf), "there");
  ASSERT_EQ(tablet.Ask("share " + page, olaf), "me: " + page);
  ASSERT_EQ(tablet.Ask("talk start " + made.Result().document->id + " agree", olaf), "started");
  ASSERT_TRUE(olaf.Until([&] { return tablet.Ask("talk", olaf) == "choose 2"; }));
  tablet.Ask("talk pick a", olaf);
  // Looks at the first shared run only, whose id is its key without the first three characters. 0
  // means no run as well as no picks.
  const auto votes = [] {
    const auto runs = Net::RoomInfoStartingWith(SharedRun::Prefix);
    const SharedRun* run = runs.empty() ? nullptr : SharedRuns::Find(runs[0].first.substr(3));
    return run ? run->Picks().size() : 0;
  };
  // Olaf has to see the vote before the kill, or it might be lost with the tablet and the later
  // count would prove nothing.
  ASSERT_TRUE(olaf.Until([&] { return votes() == 1; }));
  const int32_t was = mila()->actor;
  tablet.Kill();

  OtherDevice phone(Visitor::Service(), "mila", "Studio");
  ASSERT_EQ(phone.Ask("visit Studio", olaf), "there");
  // The old actor has to be gone first, so that what follows is about the phone alone.
  ASSERT_TRUE(olaf.Until([&] { return !Net::Find(was); }));
  EXPECT_EQ(mila()->person, was);
  // Her vote is neither lost nor counted twice.
  EXPECT_EQ(votes(), 1u);
  EXPECT_TRUE(olaf.Until([&] { return phone.Ask("talk", olaf) == "choose 2"; }, 10));
  EXPECT_TRUE(olaf.Until([&] { return phone.Ask("share", olaf) == "me: " + page; }, 10));
  // Ines comes only after the crash, so she learns of the page from what the room has now. Her
  // answer doesn't begin with "me: ", hence only its end is compared.
  OtherDevice late(Visitor::Service(), "ines", "Studio");
  ASSERT_EQ(late.Ask("visit Studio", olaf), "there");
  EXPECT_TRUE(olaf.Until([&] { return late.Ask("share", olaf).ends_with(page); }, 10)) << late.Ask("share", olaf);
  EXPECT_EQ(phone.Ask("share " + next, olaf), "me: " + next);
  EXPECT_TRUE(olaf.Until([&] { return late.Ask("share", olaf).ends_with(next); }, 10));
  DialogueRun* run = QueltDialogues::Current();
  ASSERT_TRUE(run);
  // Olaf picks what Mila has picked. "a" leads to the end, so the phone has no talk any more.
  run->Pick("a");
  EXPECT_TRUE(olaf.Until([&] { return phone.Ask("talk", olaf) == "nothing"; }, 10));
  EXPECT_EQ(NewsInACalmRoom(olaf), "");
  olaf.GoHome();
}

// Lena leads a quiz of the class, and has a written answer to read. The one who gave it has gone home when her program
// is killed, or is still there.
struct Leading : ScriptsTest, testing::WithParamInterface<bool> {};
TEST_P(Leading, GoesOnAfterACrash) {
  const bool staysHere = GetParam();
  PlainWorld::LetOnlyPlay(backend.service, "");
  QuizDef def = QuizLibrary::Blank("Rain", QuizDef::Graded, "en");
  def.items.push_back(QuizLibrary::NewQuestion(def, "text", "s1"));
  // Each item gets the same question, also what Blank may have brought along. Whichever is played
  // first, Lena has to accept the answer before it earns points.
  for (QuizItem& item : def.items) {
    item.type = "text";
    item.text.Set("en", "Why?");
    item.options.timeSec = 0;
    item.data = {{"check", "host"}, {"pointsWhen", "accepted"}};
  }
  const auto made = QueltQuizzes::Create(std::move(def));
  ASSERT_TRUE(Until([&] { return made.Done(); }));
  const std::string quiz = made.Result().document->id;
  EnterScripts();
  backend.service.Ticket(others.web, "lena");
  PlainWorld::LetHost(backend.service, "lena");
  OtherDevice tablet(backend.service, "lena", SceneNumber);
  There(tablet, "enter");
  ASSERT_EQ(There(tablet, "quiz lead " + quiz), "begun");
  ASSERT_TRUE(Until([] { return QueltQuizzes::Playing() != nullptr; }));
  QueltQuizzes::Playing()->Answer("Because");
  // The answer has to be with Lena before anybody leaves or is killed.
  ASSERT_TRUE(Until([&] { return There(tablet, "quiz unread") == "Because"; }));
  // Whoever answered is offline before the kill, so the phone can't get the answer from their
  // device.
  if (!staysHere) {
    Multiplayer::Client().Leave();
    ASSERT_TRUE(Until([] { return !Net::Online(); }));
  }
  tablet.Kill();

  OtherDevice phone(backend.service, "lena", SceneNumber);
  There(phone, "enter");
  EXPECT_TRUE(Until([&] { return There(phone, "quiz unread") == "Because"; }, 10));
  There(phone, "quiz accept");
  // Back only after the answer was accepted: the points have to reach somebody who was away at
  // that moment.
  if (!staysHere) Enter();
  // Playing() may still be null just after entering, so it is asked first.
  EXPECT_TRUE(Until([&] { return QueltQuizzes::Playing() && QueltQuizzes::Playing()->Score() > 0; }, 10));
  EXPECT_EQ(There(phone, "quiz next"), "goes on");
  EXPECT_TRUE(Until([] { return QueltQuizzes::Runs()[0].phase == QuizRunState::Reveal; }, 10));
  EXPECT_EQ(NewsInACalmRoom(*this), "");
}
// Runs it with false, where the one who answered has gone home, and with true, where they stay.
INSTANTIATE_TEST_SUITE_P(WhoAnswered, Leading, testing::Bool());

}  // namespace
