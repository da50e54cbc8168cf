// Programs crash a moment after somebody has begun. They come back with a new one, and are the same person.
#include "app/activity/dialogues/QueltDialogues.h"
#include "app/activity/items/QueltBag.h"
#include "app/activity/items/QueltItems.h"
#include "app/activity/kit/QueltKit.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/making/editing/QueltEditPresenter.h"
#include "app/network/Multiplayer.h"
#include "tests/support/app/ElementsTest.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/OwnSpace.h"
#include "tests/support/app/SpaceScripts.h"
#include "tests/support/app/Talks.h"

using namespace Quelt::Creator;
using Net = QueltCreatorNet;

namespace {

// What the room tells, but for how people and things move.
struct News : Object {
  int count = 0;
  std::string last;
  void Hear(const RoomEvent& event) {
    ++count;
    last = std::to_string(event.code);
  }
};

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
  space.Element(thing).SetElementBlob(R"({"item":{"type":")" + shell + "\"}}");
  const auto dora = [] {
    const std::vector<RoomPlayer*> all = Net::Everyone();
    const auto found = std::ranges::find(all, "dora", &RoomPlayer::nickname);
    return found == all.end() ? nullptr : *found;
  };
  const auto comes = [&](OtherDevice& device) {
    ASSERT_EQ(device.Ask("enter", space), "there");
    device.Ask("play", space);
  };
  const auto marks = [&] {
    const auto& all = space.stage.Find("MapChrome").children();
    return std::ranges::count_if(all, [](const Node* mark) { return mark->name == "Blip" && mark->active(); });
  };

  space.service.When("/Sessions/notebook", MoodyService::Broken);  // until her program has crashed
  OtherDevice tablet(space.service.address(), space.scene, "dora");
  comes(tablet);
  ASSERT_TRUE(space.Until([&] {
    if (SpaceScripts::Count("rings") == 0) tablet.Ask("click 12", space);  // its script may not listen yet
    return SpaceScripts::Count("rings") == 1;
  }));
  tablet.Ask("take 13", space);
  tablet.Ask("scan 11", space);
  ASSERT_TRUE(space.Until(
      [&] { return QueltBag::CountOf(dora(), shell) == 1 && QueltKit::Has(dora(), "deed") && marks() == 1; }, 10));
  const int32_t was = dora()->actor;
  ASSERT_TRUE(space.Until([&] { return tablet.Ask("talks", space) == "Who rang?"; }, 10));
  tablet.Kill();
  EXPECT_TRUE(space.Until([&] { return marks() == 0; }, 5)) << "nobody stands there";
  space.service.When("/Sessions/notebook", MoodyService::Well);

  OtherDevice phone(space.service.address(), space.scene, "dora");
  comes(phone);
  EXPECT_EQ(Net::EveryoneNow().size(), 2u);
  ASSERT_TRUE(dora());
  EXPECT_NE(dora()->actor, was);
  EXPECT_EQ(dora()->person, was);
  EXPECT_TRUE(space.Until([&] { return QueltBag::CountOf(dora(), shell) == 1; }, 10)) << "what she had taken";
  EXPECT_EQ(phone.Ask("carries " + shell, space), "1");
  EXPECT_EQ(phone.Ask("scanned 11", space), "yes");
  EXPECT_TRUE(QueltKit::Has(dora(), "deed"));
  EXPECT_TRUE(space.Until([&] { return phone.Ask("talks", space) == "Who rang?"; }, 10)) << "what a script has for her";
  EXPECT_TRUE(space.Until([&] { return QueltScore::Get("points", dora()) == 12; }, 15))
      << "what the script had for her later: " << QueltScore::Get("points", dora());

  space.Until([] { return false; }, 3);
  const auto news = Make<News>();
  Multiplayer::Client().Happened.Listen(news.Get(), &News::Hear);
  space.Until([] { return false; }, 3);
  EXPECT_EQ(news->count, 0) << news->last;
  EXPECT_TRUE(QueltKit::Has(dora(), "deed")) << "though her notebook has been read";
}

}  // namespace
