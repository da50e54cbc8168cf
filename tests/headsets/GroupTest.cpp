/*
 * Plays a trainer's group and the programs on its headsets in one process, joined by a bridge
 * server. `Class::Until` keeps it all moving: it delivers finished work, updates the group, lets
 * each seated `Worn` act, then looks whether the awaited condition holds. A `Worn` takes orders
 * from its `HubService`, changes its own state and reports it, and the group judges from these
 * reports who is missing. Long times are not waited for: tests move the headset's clock with
 * `later` and the trainer's date with `slept`.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>

#include "base/Workers.h"
#include "base/data/Files.h"
#include "headsets/pictures/VideoDecoder.h"
#include "headsets/trainer/HubTerminal.h"
#include "tests/support/Patience.h"
#include "tests/support/headsets/OwnBridge.h"

using namespace Quelt::HeadsetHub;

namespace {

// What the program on a headset does with its service: obeys, reports, and pushes pictures while it casts.
struct Worn {
  // Stands before `headset`, whose clock reads it, so that it has its value before that clock can
  // be called.
  std::atomic<double> later = 0;  // seconds by which the service's clock is ahead
  PlayedHeadset headset;
  std::map<std::string, std::string> kept;
  std::vector<std::string> orders;
  // Orders change `paused` and `casts`; the tests set the others. With `stuck` a join is ignored,
  // with `full` it leads to another room, and `loads` and `terms` only show up in the status.
  bool paused = false, casts = false, stuck = false, full = false, loads = false, terms = false;
  std::string refuses;  // to go anywhere
  int width = 0, height = 0;
  // Isn't reset when a cast ends, so the times of pictures go on rising in the next cast.
  int64_t pictures = 0;
  // Empty while in no room, otherwise a word and the scene, as in "room 42" or "another 42".
  std::string room;
  bool stays = false;  // it was there already

  // The clock holds `this`, so a `Worn` has to stay where it was made.
  explicit Worn(const std::string& id, const std::string& name)
      : headset({.id = id, .name = name, .clock = [this] { return NetLoop::Now() + later; }}) {}
  HubService& service() { return headset.service(); }

  // One turn of the headset's program: carries out all waiting orders, reports once how things
  // are, and pushes one picture if it casts. Orders come first, so the report already shows what
  // they did.
  void Live() {
    while (const std::optional<std::string> text = service().poll()) {
      orders.push_back(*text);
      const Json order = *ReadJson(*text);
      const std::string kind = TextOf(order, "t");
      if (kind == "quelt.pause") paused = true;
      if (kind == "quelt.resume") paused = false;
      if (kind == "quelt.join" && !stuck && refuses.empty()) {
        // `exchange` hands back the room from before. The first join to 42 compares "" with "room
        // 42", so `stays` is false; a second one finds "room 42" twice and sets it.
        const std::string before = std::exchange(room, (full ? "another " : "room ") + TextOf(order, "scene"));
        stays = room == before;
      }
      if (kind == "quelt.cast.stop") casts = false;
      // What follows is for the start of a cast only; any other order is done by now.
      if (kind != "quelt.cast.start") continue;
      casts = true;
      width = IntOf(order, "w");
      height = IntOf(order, "h");
    }
    Json status = {{"fps", 72}, {"inRoom", !room.empty()}, {"paused", paused}, {"quality", 1}, {"worn", true}};
    // The optional fields are left out when they don't apply, so the group has to read an absent
    // one as no.
    if (!room.empty()) status["room"] = room;
    if (stays) status["stays"] = true;
    if (loads) status["loading"] = true;
    if (terms) status["terms"] = true;
    if (!refuses.empty()) status["refused"] = refuses;
    service().reportStatus(WriteJson(status));
    if (!casts) return;
    // NV12 has one byte of brightness for each pixel, then half as many bytes of colour. A picture
    // of 4 by 4 takes 16 + 8 = 24 bytes, and its first 8 are the two upper rows. The value 128 is
    // a middle grey without colour.
    std::vector<uint8_t> nv12(static_cast<size_t>(width * height * 3 / 2), 128);
    std::fill_n(nv12.begin(), width * height / 2, uint8_t{220});  // the upper half is light
    // Times are in microseconds, 40 ms apart, and the first picture is at 40'000.
    service().pushFrame(nv12, ++pictures * 40'000);
  }
};

// The trainer's side of a test, together with the loop that drives both sides. `bridge` is
// declared before `group`, which uses it, and so outlives it.
struct Class {
  OwnBridge bridge;
  // Not owned. A test that destroys a seated headset and goes on has to take it out first, or
  // `Until` would call `Live` on nothing.
  std::vector<Worn*> all;
  Moment::duration slept{};  // by this machine, while nobody looked
  Own<HeadsetGroup> group;
  // `numbers` maps a headset's id to the number it had before. The date given to the group reads
  // `slept` through `this`, so a test can move it later.
  explicit Class(std::map<std::string, std::string> keys = {}, std::map<std::string, int> numbers = {}) {
    group = Make<HeadsetGroup>(HeadsetGroup::Setup{.id = "desk-1",
                                                   .name = "Mila",
                                                   .keys = std::move(keys),
                                                   .numbers = std::move(numbers),
                                                   .bridge = bridge.server,
                                                   .date = [this] { return Dates::Now() + slept; }});
  }
  // The group ends first, while the bridge and `slept`, which it was given, still exist; members
  // go only after this body.
  ~Class() {
    group = nullptr;
    Workers::Finish();
  }
  void Seat(Worn& worn) {
    all.push_back(&worn);
    bridge.Attach(worn.headset);
  }
  // Returns false when the time is up and reports nothing itself, so callers wrap it in an
  // expectation. The condition is looked at after each whole turn, on the test's own thread, and
  // may therefore read a `Worn` that `Live` has just changed.
  bool Until(const std::function<bool()>& holds, double seconds = 30) {
    for (Patience patience(seconds); patience.Lasts();) {
      Workers::Deliver();
      group->Update();
      for (Worn* worn : all) worn->Live();
      if (holds()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
  }
  // Tasks need the turning of `Until` to get done, so blocking on one here would wait for good.
  // The 90 seconds are more than the 60 some tests give an order, so the order's own limit runs
  // out first.
  template <class T>
  T Await(Task<T> task) {
    EXPECT_TRUE(Until([&] { return task.Done(); }, 90));
    return task.Result();
  }
  // Attaching a headset doesn't list it at once: the group finds it during its updates, so this
  // waits for the id to appear.
  Own<GroupHeadset> Find(const std::string& id) {
    EXPECT_TRUE(Until([&] { return std::ranges::count(group->headsets(), id, [](auto& one) { return one->id; }); }));
    return *std::ranges::find(group->headsets(), id, [](auto& one) { return one->id; });
  }
  // Pairs with all of them.
  void Lead() {
    for (Worn* worn : all) EXPECT_EQ(Await(group->Pair(Find(worn->service().setup().id))), "");
  }
  // Somebody who is alone here.
  Own<GroupHeadset> Lead(Worn& worn) {
    // Pairs everybody who is seated, so a call for a second headset would pair the first one
    // again.
    Seat(worn);
    Lead();
    return Find(worn.service().setup().id);
  }
  // Gives lines such as "2 Hugo: It is in no room", with the headset's number in front of its
  // name.
  std::vector<std::string> Missing(std::vector<HeadsetGroup::Missing> missing) {
    std::vector<std::string> lines;
    for (const auto& one : missing) lines.push_back(one.headset + ": " + one.why);
    return lines;
  }
};

}  // namespace

TEST(HeadsetGroupTest, PairsAndLeads) {
  Worn ada("visor.1", "Ada"), hugo("visor.2", "Hugo");
  Class room;
  room.Seat(ada);
  room.Seat(hugo);
  const Own<GroupHeadset> first = room.Find("visor.1");
  // Being found over the bridge isn't enough to be led: the line opens with the pairing.
  EXPECT_FALSE(first->open);
  // Kept as a task and not awaited yet, because the trainer's name and the code have to be seen on
  // the headset while the pairing is under way.
  auto pairing = room.group->Pair(first);
  EXPECT_TRUE(room.Until([&] { return ada.service().pairingFor() == "Mila"; })) << "the wearer reads who takes over";
  EXPECT_TRUE(ada.service().pairingCode());
  EXPECT_EQ(room.Await(pairing), "");
  EXPECT_TRUE(first->Known()) << "the next order may depend on how things are";
  // One second past the time the card is shown, the code is gone.
  ada.later += HubService::CardShown + 1;
  EXPECT_FALSE(ada.service().pairingCode());

  // The second one is not paired, and the trainer learns it.
  const auto pause = [](const GroupHeadset& one) { return FlagOf(one.status, "paused") ? "" : "It goes on"; };
  // `pause` looks at a headset's last status and returns empty text once the order is fulfilled,
  // or else the reason for the trainer. `Order` gives the headsets 1.5 seconds and returns those
  // who are missing with their reasons.
  const auto missing =
      room.Await(room.group->Order(room.group->headsets(), {{"t", "quelt.pause"}, {"text", "Look at me"}}, pause, 1.5));
  ASSERT_EQ(missing.size(), 1u);
  EXPECT_EQ(missing[0].why, "It isn't paired");
  EXPECT_TRUE(ada.paused);
  EXPECT_FALSE(hugo.paused);

  EXPECT_EQ(room.Await(room.group->Pair(room.Find("visor.2"))), "");
  // Three go: one stays where he is, and one finds the room full.
  Worn lena("visor.3", "Lena"), omar("visor.4", "Omar");
  room.Seat(lena);
  room.Seat(omar);
  for (const char* id : {"visor.3", "visor.4"}) EXPECT_EQ(room.Await(room.group->Pair(room.Find(id))), "");
  // Ada and Omar come to "room 42", Lena to "another 42", and Hugo ignores the order, so two
  // different reasons are due.
  hugo.stuck = true;
  lena.full = true;
  auto late = room.Missing(room.Await(room.group->Join(room.group->headsets(), 42, true, 3)));
  // Takes off one digit and a space, which is enough while numbers stay below ten.
  for (std::string& line : late) line.erase(0, 2);  // its number
  // The order of the answers isn't part of what is checked.
  std::ranges::sort(late);
  EXPECT_EQ(late, (std::vector<std::string>{"Hugo: It is in no room", "Lena: It is in another room than the others"}));

  // Sent there once more for the sake of one: who is there already has arrived.
  hugo.stuck = false;
  // Ada and Omar land in the room they were in and report `stays`; they must count as arrived
  // although their room doesn't change. Hugo goes there now, and only Lena is left over.
  late = room.Missing(room.Await(room.group->Join(room.group->headsets(), 42, true, 3)));
  ASSERT_EQ(late.size(), 1u);
  EXPECT_TRUE(late[0].ends_with("Lena: It is in another room than the others")) << late[0];
}

TEST(HeadsetGroupTest, SaysAtOnceWhoCantGoAndCountsNobodyWhoStillLoads) {
  Worn ada("visor.1", "Ada"), hugo("visor.2", "Hugo");
  Class room;
  room.Seat(ada);
  room.Seat(hugo);
  room.Lead();
  // Ada does go to the room, but a headset that reports loading doesn't count as arrived.
  ada.loads = true;
  hugo.refuses = "There is no such scene";
  auto why = room.Missing(room.Await(room.group->Join({room.Find("visor.1"), room.Find("visor.2")}, 42, false, 2)));
  for (std::string& line : why) line.erase(0, 2);
  std::ranges::sort(why);
  EXPECT_EQ(why, (std::vector<std::string>{"Ada: It is still loading", "Hugo: There is no such scene"}));
  // Covers both of the next joins: together they have to end within 20 seconds, though each may
  // take 60.
  const double before = NetLoop::Now();
  room.Await(room.group->Join({room.Find("visor.2")}, 42, false, 60));
  EXPECT_LT(NetLoop::Now() - before, 20) << "nobody waits for what was refused";
  hugo.refuses.clear();
  hugo.terms = true;
  // The group must have received the status with the terms before the next join, or it would judge
  // by an older one.
  ASSERT_TRUE(room.Until([&] { return !room.Find("visor.2")->NotSignedIn().empty(); }));
  why = room.Missing(room.Await(room.group->Join({room.Find("visor.2")}, 42, false, 60)));
  EXPECT_EQ(why.size(), 1u);
  EXPECT_LT(NetLoop::Now() - before, 20) << "nor for who still reads the terms of use";
}

// Its trainer would look for a setting that is right already, and wait for nothing.
TEST(HeadsetGroupTest, SaysAtOnceWhoseProgramHasEnded) {
  // On the heap, so that the headset can end in the middle of the test while the group lives on.
  auto ada = std::make_unique<Worn>("visor.1", "Ada");
  Class room;
  room.Seat(*ada);
  room.Lead();
  const Own<GroupHeadset> headset = room.Find("visor.1");
  // Emptied before the headset goes, since `Until` below still runs through this list.
  room.all.clear();
  ada = nullptr;
  EXPECT_TRUE(room.Until([&] { return headset->refused == "It is off or out of reach"; })) << headset->refused;
  const double before = NetLoop::Now();
  // Says of any headset that the order is fulfilled. The one that is gone must be counted as
  // missing all the same.
  const auto paused = [](const GroupHeadset&) { return ""; };
  EXPECT_EQ(room.Await(room.group->Order({headset}, {{"t", "quelt.pause"}}, paused, 60)).size(), 1u);
  EXPECT_LT(NetLoop::Now() - before, 10);
}

TEST(HeadsetGroupTest, KnownOnesKeepTheirNumbers) {
  Worn ada("visor.1", "Ada"), hugo("visor.2", "Hugo");
  // Number 2 belongs to visor.9, which isn't attached. It stays reserved, so the new headset gets
  // a number above 2 and can't be mistaken for the absent one.
  Class room({}, {{"visor.2", 1}, {"visor.9", 2}});
  room.Seat(ada);
  room.Seat(hugo);
  const auto first = room.Find("visor.1"), second = room.Find("visor.2");
  EXPECT_GT(first->number, 2) << "the second one isn't here today";
  EXPECT_EQ(second->number, 1);
}

TEST(HeadsetGroupTest, KnowsAHeadsetByItsHubWhateverLeadsToIt) {
  Worn ada("visor.1", "Ada");
  Class room;
  room.Seat(ada);
  room.Lead();
  // A second way to the same one: another address of this machine.
  const int port = ada.headset.bridge().Listen(false);
  // The bridge now lists one headset under two serials. Its hub gives the same id over both, so
  // the group adds a way to the headset it has and doesn't list a second.
  ASSERT_TRUE(room.bridge.server.Connect("127.0.0.1:" + std::to_string(port)));
  EXPECT_TRUE(room.Until([&] { return room.Find("visor.1")->ways.size() == 2; }));
  EXPECT_EQ(std::ranges::count(room.group->headsets(), "visor.1", [](auto& one) { return one->id; }), 1);
  EXPECT_EQ(room.group->Report().Rows().size(), 1u);

  // An hour with the laptop closed is no hour of wearing.
  EXPECT_TRUE(room.Until([&] { return room.group->Report().Headsets()[0].Worn > Moment::duration{}; }));
  // Moves only the date the group reads, all at once, as after a sleep.
  room.slept = std::chrono::hours(1);
  const auto wake = Dates::Now() + room.slept;
  // Waits until the report reaches past the jump; before that the next check would pass without
  // testing anything.
  EXPECT_TRUE(room.Until([&] { return *room.group->Report().EndedUtc > wake; }));
  // The hour shows in the end of the report but isn't added to the time connected.
  EXPECT_LT(room.group->Report().Headsets()[0].Connected, std::chrono::minutes(5));
}

TEST(HeadsetGroupTest, ComesBackByTheKeptKey) {
  Worn ada("visor.1", "Ada");
  Class room;
  const Own<GroupHeadset> headset = room.Lead(ada);
  std::atomic<int64_t> seen = 0;
  headset->Watch([&](std::string_view, int64_t, bool) { ++seen; });
  EXPECT_TRUE(room.Until([&] { return seen > 3; }));
  // The line drops, as in a network without reception.
  ada.later += HubService::LineSilent + 1;
  // The closing has to be seen first: `open` is still true from before, and the next wait would be
  // over at once.
  EXPECT_TRUE(room.Until([&] { return !headset->open; }));
  // Nobody pairs again here; the key from the first pairing opens the line.
  EXPECT_TRUE(room.Until([&] { return headset->open; }));
  const int64_t before = seen;
  EXPECT_TRUE(room.Until([&] { return seen > before + 3; })) << "who watched goes on watching";
  // Takes the callback away before `seen`, which it refers to, goes out of scope.
  headset->Watch(nullptr);
  EXPECT_TRUE(room.Until([&] { return ada.service().watchers() == 0; }));
}

TEST(HubServiceTest, EndsWhatATrainerWhoHasGoneCanNot) {
  Worn ada("visor.1", "Ada");
  {
    // The end of this block is the trainer's leaving: the group goes, while Ada and her service
    // stay.
    Class room;
    const Own<GroupHeadset> headset = room.Lead(ada);
    headset->line->Tell(R"({"t":"quelt.pause"})");
    headset->line->Tell(R"({"t":"quelt.cast.start"})");
    headset->line->Tell(R"({"t":"watch","on":true})");
    // The cast and the watching count as one watcher each, which makes two.
    EXPECT_TRUE(room.Until([&] { return ada.paused && ada.casts && ada.service().watchers() == 2; }));
    // A new scene has ended the cast.
    ada.casts = false;
    // No picture has come for longer than `CastSilent` while somebody still watches, so the
    // service orders the cast again. Only such an order sets `casts` back to true.
    ada.later += HubService::CastSilent + 1;
    EXPECT_TRUE(room.Until([&] { return ada.casts; }));
  }
  // The loop in `Class` went with the trainer, so this one drives the headset alone.
  const auto until = [&](const std::function<bool()>& holds) {
    for (Patience patience(30); patience.Lasts() && !holds(); ada.Live()) {
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return holds();
  };
  EXPECT_TRUE(until([&] { return !ada.casts && ada.service().watchers() == 0; })) << "nobody watches any more";
  // Watching ends with the trainer, but a pause outlasts the lost line until `PauseAlone` has
  // passed, so a short break in the network doesn't set the wearer going.
  EXPECT_TRUE(ada.paused);
  ada.later += HubService::PauseAlone + 1;
  EXPECT_TRUE(until([&] { return !ada.paused; }));
}

TEST(HubServiceTest, LetsNobodyGuessTheCodeTwice) {
  HubService service({.id = "visor.1", .name = "Ada"});
  NetLoop loop("guesses");
  // Each guess comes over a line of its own, so a used code stays used for whoever connects next.
  // The result is the refusal's text, or "paired".
  const auto guess = [&](const std::string& code) {
    const auto line = TrainerLine::To(service.Connect(), loop, "stranger", "Nobody");
    std::string said;
    for (Patience patience(30); patience.Lasts() && said.empty();) {
      for (const TrainerLine::News& news : line->Take()) {
        // The code is sent only after the headset's greeting has arrived.
        if (news.kind == TrainerLine::News::Hello) line->Pair(code);
        if (news.kind == TrainerLine::News::Refused) said = news.text;
        if (news.kind == TrainerLine::News::Paired) said = "paired";
      }
    }
    line->End();
    return said;
  };
  EXPECT_EQ(guess("111111"), "The headset shows no new code");
  service.ShowCode("123456");
  EXPECT_EQ(guess("111111"), "The headset shows another code");
  // The right code is refused here because the wrong guess before has spent it. It takes a new
  // `ShowCode` to try again, even with the same digits.
  EXPECT_EQ(guess("123456"), "The headset shows no new code") << "one guess, and it is used up";
  service.ShowCode("123456");
  EXPECT_EQ(guess("123456"), "paired");
  loop.DoAndWait([] {});
}

TEST(HeadsetWatchTest, LeavesNoMarkWhenTheDisplayCantBeMirrored) {
  Worn ada("visor.1", "Ada");
  Class room;
  const Own<GroupHeadset> headset = room.Lead(ada);
  const std::shared_ptr<TrainerLine> line = headset->line;
  // Two ways to fail: a serial the bridge doesn't know, and no serial at all.
  for (const std::vector<std::string>& ways : {std::vector<std::string>{"nobody"}, {}}) {
    headset->ways = ways;
    auto watch = Make<HeadsetWatch>(*room.group, headset);
    EXPECT_NE(room.Await(watch->Begin(HeadsetWatch::Of::Display)), "");
    watch = nullptr;
    // Cleared so that the second round waits for its own order and not for the pause of the first.
    ada.paused = false;
    line->Tell(R"({"t":"quelt.pause"})");  // arrives after all that was said before
    EXPECT_TRUE(room.Until([&] { return ada.paused; }));
    // The pause has arrived, so a watcher left behind by the failed attempt would have been
    // counted by now.
    EXPECT_EQ(ada.service().watchers(), 0);
  }
}

TEST(HeadsetWatchTest, TakesNothingFromTheNextOnceItIsStopped) {
  Worn ada("visor.1", "Ada");
  Class room;
  const Own<GroupHeadset> headset = room.Lead(ada);
  auto first = Make<HeadsetWatch>(*room.group, headset);
  // Left unfinished on purpose: the first watch is stopped and dropped while it still waits for a
  // picture, and the second begins at once on the same headset.
  const Task<std::string> begins = first->Begin(HeadsetWatch::Of::Program);
  first->Stop();
  first = nullptr;
  const auto second = Make<HeadsetWatch>(*room.group, headset);
  EXPECT_EQ(room.Await(second->Begin(HeadsetWatch::Of::Program)), "");
  // The abandoned task still comes to an end, with a reason, instead of staying open.
  EXPECT_EQ(room.Await(begins), "No picture comes");
  VideoPicture picture;
  // Takes what has come so far, so that the next one has to be a new picture.
  second->Take(picture);
  EXPECT_TRUE(room.Until([&] { return second->Take(picture); }));
}

// What lies in the place of the mirroring server is a note, and a real headset would choke on it.
TEST(MirrorLineTest, SaysAtOnceThatARealHeadsetCantBeMirrored) {
  OwnBridge bridge;
  // The hooks fail or answer with other text than the reason expected below, so that reason has to
  // come from `MirrorLine` itself.
  AdbDevice real({.name = "Visor 7",
                  .product = "visor",
                  .shell = [](const std::string&) { return -1; },
                  .socket = [](const std::string&) { return -1; },
                  .push = [](const std::string&, std::string) { return std::string("pushed"); }});
  const std::string serial = "127.0.0.1:" + std::to_string(real.Listen(false));
  ASSERT_TRUE(bridge.server.Connect(serial));
  const auto begun = MirrorLine::Begin(bridge.server, serial, StreamSettings::GridTile, {});
  ASSERT_FALSE(begun);
  EXPECT_EQ(begun.why, "This build has no mirroring server: use cast");
}

TEST(HubTerminalTest, PrintsNothingThatATerminalObeys) {
  // Control characters become one space each, also the two-byte one, U+009B, which some terminals
  // take for the start of a command. An unfinished UTF-8 sequence becomes the replacement
  // character, and other letters stay as they are.
  for (const auto& [said, printed] : std::map<std::string, std::string>{{"2 Zoë", "2 Zoë"},
                                                                        {"a\x1b]0;b\x07", "a ]0;b "},
                                                                        {"a\nb\x7f", "a b "},
                                                                        {"a\xc2\x9b", "a "},
                                                                        {"a\xc2", "a\uFFFD"}}) {
    EXPECT_EQ(HubTerminal::Harmless(said), printed);
  }
}

TEST(MirrorLineTest, BringsTheRawDisplay) {
  Worn ada("visor.1", "Ada");
  Class room;
  room.Seat(ada);
  // Found but not paired: the raw display comes over the bridge and needs no key.
  const std::string serial = room.Find("visor.1")->ways[0];
  // Runs on a worker because the headset answers only while `Until` goes on turning on this
  // thread.
  auto begun = Workers::Run([server = room.bridge.server, serial] {
    return MirrorLine::Begin(server, serial, StreamSettings::GridTile, {});
  });
  const auto sockets = room.Await(begun);
  ASSERT_TRUE(sockets) << sockets.why;
  // Atomic because the callbacks write them from the group's loop while the test reads them. A
  // `light` of -1 means that no picture has been decoded yet.
  std::atomic<int> width = 0, light = -1;
  VideoDecoder decoder;
  VideoPicture picture;
  const auto line = MirrorLine::Take(
      *sockets, room.group->loop(),
      {.size = [&](int across, int) { width = across; },
       .picture =
           [&](std::string_view unit, int64_t time, bool) {
             if (!decoder.Decode(unit, time, picture)) return;
             // The left eye's middle, a bit above.
             light = picture.rgba[static_cast<size_t>(picture.height / 3 * picture.width + picture.width / 4) * 4];
           },
       .end = [] {}});
  EXPECT_TRUE(room.Until([&] { return light >= 0; }));
  EXPECT_EQ(width, 640);
  // The pixel lies a third of the way down, in the upper half that `Live` paints with 220; the
  // lower half with its 128 would fail.
  EXPECT_GT(light, 200);
  line->End();
  EXPECT_TRUE(room.Until([&] { return !ada.casts; })) << "nobody looks at the display any more";
}
