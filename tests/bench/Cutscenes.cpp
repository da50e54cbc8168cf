/*
 * Measures three things about films: how far apart the room's clock runs on twenty devices, how
 * late a pose comes when the device in charge dies, and what a long film costs per frame. The last
 * two create their film through Store and start it with CutscenePlayer; one then watches the poses
 * in the room's data, the other times Tick directly. Each gives Failed when a step it depends on
 * does not come about.
 */
#include <cstdio>

#include "app/activity/characters/QueltCharacter.h"
#include "app/activity/present/CutscenePlayer.h"
#include "app/activity/present/QueltCutscene.h"
#include "app/activity/present/QueltPresent.h"
#include "app/network/Multiplayer.h"
#include "app/space/elements/QueltRecords.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/OtherDevice.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

using namespace Quelt::Creator;

namespace {

constexpr double Failed = 1e9;

std::string Create(Visitor& mila, const char* kind, const Json& block) {
  const auto made = QueltRecords::Create(kind, block, "One", {});
  mila.Until([&] { return made.Done(); });
  return made.Done() && made.Result() ? made.Result()->objectApiID : "";
}

// The object can be there before the film is found under its id, so this waits for that too and
// gives an empty text if it never happens.
std::string Store(Visitor& mila, const CutsceneBlock& film) {
  const std::string id = Create(mila, QueltCutscene::Kind, Record::ToTree(film, Record::Blocks));
  return mila.Until([&] { return QueltCutscene::Get(id); }) ? id : "";
}

}  // namespace

// The moment of a film on 20 devices: one came later, and the line of one was down for a while.
MEASURE("cutscene.step", "ms") {
  Visitor mila;
  if (!mila.EnterStudio()) return Failed;
  Guests guests;
  ServiceProcess& service = Visitor::Service();
  guests.web.Trust(service.address(), service.Certificate());
  const auto until = [&](const std::function<bool()>& holds) {
    return mila.Until([&] {
      guests.web.Pump();
      for (auto& guest : guests) guest->Pump();
      return holds();
    });
  };
  const auto come = [&](double patience) {
    Guest& guest = guests.Add("Learner");
    guest.patience = patience;
    guest.Meet(*Multiplayer::Client().room()->properties.Get<std::string>("MatchKey"),
               Multiplayer::Client().room()->name);
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "viewer" + std::to_string(guests.all.size())));
    return until([&] { return guest.In(); });
  };
  for (int i = 0; i < 18; ++i) {
    // The first guest gets a patience of 8 where the others get 1; it is the one whose line is
    // broken below.
    if (!come(i ? 1 : 8)) return Failed;
  }
  const int64_t began = QueltPresent::Now();
  Guest& lost = *guests.all[0];
  lost.client->line()->Break();
  if (!until([&] { return QueltPresent::Since(began) > 2000; }) || !come(1)) return Failed;
  if (!until([&] { return lost.returns > 0 && lost.In(); })) return Failed;
  until([&] { return QueltPresent::Since(began) > 10000; });
  double first = Failed, last = -Failed;
  const auto look = [&](const RoomClient& client) {
    // All clients run in this process, so each room clock can be held against the same local one.
    // If they lie between 5.000 and 5.012 seconds ahead, the result is 12 ms.
    const double ahead = client.Seconds() - NetLoop::Now();
    first = std::min(first, ahead);
    last = std::max(last, ahead);
  };
  look(Multiplayer::Client());
  for (const auto& guest : guests) look(*guest->client);
  return (last - first) * 1000;
}

// The deciding device is killed while a film runs: by how much the next thing that a character does is late.
MEASURE("cutscene.takeover", "ms") {
  constexpr float Every = 0.2f;
  Visitor mila;
  OtherDevice first(Visitor::Service(), "mila", "Morning in the studio");
  first.Ask("enter");
  // The other device entered first and must be the one that decides, or killing it would hand over
  // nothing.
  if (!mila.EnterStudio() || QueltCreatorNet::Decides()) return Failed;
  const std::string actor = Create(mila, "character", {{"libraryId", "nobody"}});
  CutsceneBlock film;
  for (int i = 1; i < 50; ++i) {
    ActClip& act = film.acts.emplace_back();
    act.id = act.value = "anim:pose" + std::to_string(i);
    act.at = Every * static_cast<float>(i);
    act.character = actor;
    act.kind = ActClip::Pose;
  }
  const std::string id = Store(mila, film);
  if (id.empty() || CutscenePlayer::Play(id) <= 0) return Failed;
  // The number of the last pose that is known here. Each is due at a time of its own.
  const auto pose = [&] {
    const std::string_view text = QueltCreatorNet::RoomInfo("chp." + actor);
    const size_t at = text.find("anim:pose");
    // The digits begin nine characters on, behind the word: "anim:pose17" gives 17, and no pose at
    // all gives 0.
    return at == text.npos ? 0 : std::atoi(std::string(text.substr(at + 9)).c_str());
  };
  if (!mila.Until([&] { return pose() > 0; }, 20)) return Failed;
  const auto showing = Record::Read<CutscenePlayer::RoomFilm>(QueltCreatorNet::RoomInfo(CutscenePlayer::RoomKey));
  if (!showing) return Failed;
  int before = pose();
  // Twenty poses are four seconds of film. As the last one is number 49, the film may be at 29 at
  // most here.
  const int enough = before + 20;
  double worst = -Failed;
  first.Kill();
  const bool done = mila.Until(
      [&] {
        const int now = pose();
        // Lateness counts from the first pose that was due after the last one seen. If 7 is
        // followed by 10 at 2,100 ms, pose 8 was due at 1,600, so the result is 500 ms, although
        // 10 itself was due at 2,000.
        if (now != before) worst = std::max(worst, QueltPresent::Since(showing->t0) - 1000.0 * Every * (before + 1));
        before = now;
        return before >= enough;
      },
      30);
  // Poses that go on are not enough: this device must also be the one that decides by now.
  return done && QueltCreatorNet::Decides() ? worst : Failed;
}

// A film of 200 clips: what it adds to a frame before that is drawn.
MEASURE("cutscene.frame", "ms") {
  Visitor mila;
  if (!mila.EnterStudio() || !mila.Appear()) return Failed;
  CutsceneBlock film;
  // Forty steps of 15 seconds fill the 600, with one clip in each of five lanes at each step.
  film.length = 600;
  for (int i = 0; i < 40; ++i) {
    const auto at = static_cast<float>(i * 15);
    const std::string id = std::to_string(i);
    const auto add = [&](auto& lane, const char* kind) -> auto& {
      auto& clip = lane.emplace_back();
      clip.id = kind + id;
      clip.at = at;
      return clip;
    };
    ShotClip& shot = add(film.shots, "shot");
    shot.kind = ShotClip::Ab;
    shot.next = i % 3 ? ShotClip::Blend : ShotClip::Fade;
    shot.to = CameraPose::Of({at, 2, 5}, {});
    add(film.acts, "act").character = "nobody";
    add(film.cards, "card").card = "none";
    add(film.narration, "line").line = "none";
    add(film.fades, "fade").len = 1;
  }
  const std::string id = Store(mila, film);
  if (id.empty() || CutscenePlayer::Play(id) <= 0) return Failed;
  if (!mila.Until([&] { return CutscenePlayer::Watching() == id; })) return Failed;
  mila.Run(2);
  const size_t before = Allocations();
  for (int i = 0; i < 100; ++i) CutscenePlayer::Tick();
  const size_t allocated = Allocations() - before;
  if (allocated) std::fprintf(stderr, "%zu allocations in 100 frames\n", allocated);
  // If 100 ticks take 0.002 seconds, one takes 0.02 ms: times 1000 and divided by 100, hence the
  // factor 10.
  return Quickest(20,
                  [] {
                    for (int i = 0; i < 100; ++i) CutscenePlayer::Tick();
                  }) *
         10;
}
