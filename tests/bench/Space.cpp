#include <unistd.h>

#include <cstdio>
#include <fstream>
#include <sstream>
#include <thread>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/results/ScoreResults.h"
#include "app/activity/roles/QueltBriefingCard.h"
#include "app/activity/roles/QueltRolePicker.h"
#include "app/activity/scoring/QueltScore.h"
#include "app/interface/screen/QueltGraphicsTier.h"
#include "app/people/arriving/Strollers.h"
#include "app/people/moving/CameraOrbit.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/people/players/PlayerNetworkSetup.h"
#include "engine/files/Pixels.h"
#include "engine/interface/graphics/CanvasPicture.h"
#include "engine/render/Camera.h"
#include "engine/render/DrawList.h"
#include "engine/scene/Pace.h"
#include "engine/scene/Screen.h"
#include "headsets/worn/HubService.h"
#include "tests/bench/Bench.h"
#include "tests/bench/Companion.h"
#include "tests/support/app/LedHeadset.h"
#include "tests/support/app/PlanetsLesson.h"

namespace {

constexpr const char *StudioSpace = "Morning in the studio", *Lesson = "The eight planets";

double TimeNow() { return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count(); }

// Another program in the same room, with guests of its own. It writes down where its person stood, and when.
class Company : public Companion {
 public:
  Company(int guests, bool walks, size_t people = 0, bool headsets = false, bool lesson = false)
      : Companion("+company", std::to_string(guests) + " " + std::to_string(walks) + " " + std::to_string(headsets) +
                                  " " + std::to_string(people ? people : static_cast<size_t>(guests) + 2) + " " +
                                  std::to_string(lesson)) {}
  struct Step {
    double at;
    float x, z;
  };
  std::vector<Step> Way() const {
    std::vector<Step> way;
    std::ifstream file(notes());
    for (Step step; file >> step.at >> step.x >> step.z;) way.push_back(step);
    return way;
  }
};

bool Enter(Visitor& visitor, size_t people, const char* scene = StudioSpace) {
  Screen::Set({1280, 720});
  visitor.Row(visitor.FindScene(scene)).startOnlineDirectly();
  auto dressed = [](const auto& one) { return one && one->avatarLoaded; };
  if (visitor.Arrive() && visitor.Until(
                              [&] {
                                return PlayerNetworkSetup::Live->size() == people &&
                                       std::ranges::all_of(PlayerNetworkSetup::Live.Get(), dressed);
                              },
                              60))
    return true;
  std::fprintf(stderr, "%zu people instead of %zu\n", PlayerNetworkSetup::Live->size(), people);
  return false;
}

// What a frame takes before the device draws it: everything that moves, and the lists of what is seen and of what
// throws shadows.
int drawn = 0;  // things in the last one
double WholeFrame(Visitor& visitor, size_t eyes = 0) {
  double start = TimeNow();
  visitor.stage.Frame();
  UpdateOverlays();
  for (bool shadow : {true, false}) {
    DrawList& list = DrawList::Take();
    list.Begin(Camera::Main()->sight(), {.shadow = shadow});
    list.Collect();
    list.Pack(shadow ? std::vector<Sight>() : std::vector(eyes, Camera::Main()->sight()));
    list.Give();
    drawn = static_cast<int>(list.size());
  }
  return TimeNow() - start;
}

}  // namespace

MEASURE("+company", "") {
  std::istringstream words(Companion::Words());
  std::string notes;
  bool walks = false, lesson = false;
  size_t people = 0;
  words >> Strollers::Wanted >> walks >> Strollers::WithHeadsets >> people >> lesson >> notes;
  Visitor jonas("jonas");
  if (!Enter(jonas, people, lesson ? Lesson : StudioSpace)) return 0;
  PlayerMovement& player = *PlayerMovement::Instance();
  CameraOrbit& eye = *CameraOrbit::Current();
  if (walks) {
    player.changeMyPosition({-2, 0.02f, 0.3f});
    eye.yDeg = 0;
  }
  std::ofstream file(notes);
  file.precision(10);
  bool walked = false;
  for (double begins = TimeNow() + 2; getppid() != 1;) {
    // To and fro at walking pace, with a rest at each end.
    double time = TimeNow() - begins, turn = std::fmod(std::max(time, 0.0), 6);
    eye.xDeg = turn < 3 ? 90 : 270;
    bool goes = walks && time > 0 && std::fmod(turn, 3) < 2;
    if (std::exchange(walked, goes) != goes) jonas.stage.Hold(Key::W, goes);
    jonas.Until([] { return false; }, 1.0 / 120);
    file << TimeNow() << ' ' << player.node().position().x << ' ' << player.node().position().z << std::endl;
  }
  return 0;
}

// The quickest half second, in seconds a frame.
double QuickestFrames(Visitor& mila, size_t eyes = 0) {
  mila.Run(3);
  constexpr int Block = 30, Blocks = 10;  // frames: half a second, as others' words come 20 times a second
  double best = 1e9, all = 0;
  size_t least = 1'000'000;
  for (int block = 0; block < Blocks; ++block) {
    double sum = 0;
    for (int i = 0; i < Block; ++i) {
      const size_t asked = Allocations();
      double took = WholeFrame(mila, eyes);
      least = std::min(least, Allocations() - asked);
      sum += took;
      std::this_thread::sleep_for(std::chrono::duration<double>(std::max(0.0, 1.0 / 60 - took)));
    }
    best = std::min(best, sum / Block);
    all += sum / Block / Blocks;
  }
  std::fprintf(stderr, "On average %.2f ms, with %d things in sight and at least %zu allocations\n", all * 1000, drawn,
               least);
  return best;
}

// A furnished space with 20 people in it.
MEASURE("space.frame", "ms", Alone) {
  Company others(9, false, 20);
  Strollers::Wanted = 9;  // nobody may take all places of a room
  Visitor mila;
  if (!Enter(mila, 20)) return 1e9;
  return QuickestFrames(mila) * 1000;
}

// The lesson while 20 people look for its planets.
MEASURE("lesson.frame", "ms", Alone) {
  Company others(9, false, 20, false, true);
  Strollers::Wanted = 9;
  Visitor mila;
  if (!Enter(mila, 20, Lesson)) return 1e9;
  using namespace Quelt::Creator;
  mila.Until([] { return QueltRolePicker::IsOpen(); }, 10);
  QueltPlayers::Take("r.owl", std::nullopt);
  if (mila.Until([] { return QueltBriefingCard::IsOpen(); }, 10)) mila.stage.Click("players.briefing.start");
  return QuickestFrames(mila) * 1000;
}

// The same for both eyes of a headset, with 20 people who wear one.
MEASURE("headset.frame", "ms") {
  Company others(9, false, 20, true);
  Strollers::Wanted = 9;
  Strollers::WithHeadsets = true;
  Wearer mila;
  if (!Enter(mila, 20)) return 1e9;
  return QuickestFrames(mila, 2) * 1000;
}

// What a cast to a trainer adds to the frame of a headset, on average over those with and without a picture. As above,
// without what the device draws: the list of one more camera, and the picture on its way to the hub service.
MEASURE("group.frame", "ms") {
  Quelt::HeadsetHub::HubService service({.id = "visor.7", .name = "Visor"});
  service.SetDisplay([](const auto&) {});
  TestHub hub;
  Company others(9, false, 20);
  Strollers::Wanted = 9;
  Wearer mila;
  if (!Enter(mila, 20)) return 1e9;
  mila.Until([] { return false; }, 5);
  HubCastSource& cast = HubHeadsetAgent::Instance->cast();
  cast.Begin(HubCastSource::Width, HubCastSource::Height, HubCastSource::Rate);
  const std::vector<uint8_t> nv12(static_cast<size_t>(HubCastSource::Width * HubCastSource::Height * 3 / 2), 128);
  const Sight sight = cast.Eye()->sight();
  const double picture = Quickest(100, [&] {
    for (bool shadow : {true, false}) {
      DrawList& list = DrawList::Take();
      list.Begin(sight, {.shadow = shadow});
      list.Collect();
      list.Pack();
      list.Give();
    }
    service.pushFrame(nv12, 0);
  });
  return picture * HubCastSource::Rate / 60 * 1000;
}

// A frame of the furnished space with 10 people in it, drawn in software at 1280 x 720.
MEASURE("space.draw", "ms", Alone) {
  Company others(8, false);
  Visitor mila;
  if (!Enter(mila, 10)) return 1e9;
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  Frames::SetDrawsScreen(true);
  mila.Until([] { return false; }, 3);
  constexpr int Block = 20;
  const double start = Worked(), all = Worked(CLOCK_PROCESS_CPUTIME_ID);
  constexpr int Runs = 10;
  double best = Quickest(Runs, [&] {
    for (int i = 0; i < Block; ++i) {
      mila.stage.Frame();
      Device::Present();
    }
    Device::Read(Device::Screen());  // waits for the last of them
  });
  std::fprintf(stderr, "All processors worked for %.1f ms a frame, the main thread for %.1f ms of it\n",
               (Worked(CLOCK_PROCESS_CPUTIME_ID) - all) * 1000 / Block / Runs,
               (Worked() - start) * 1000 / Block / Runs);
  return best * 1000 / Block;
}

// What the program takes of a core while nothing is touched, drawn in software as a window would be: the quietest of
// some blocks of 3 s.
double AtRest(Visitor& mila) {
  QueltGraphicsTier::Set(QueltGraphicsTier::Low);
  Frames::SetDrawsScreen(true);
  Pace pace(60);
  int drawn = 0;
  const auto rest = [&](double seconds) {
    for (double before = TimeNow(), end = before + seconds; before < end;) {
      const double now = TimeNow();
      mila.stage.Frame(now - std::exchange(before, now));
      const bool news = Device::Present();
      drawn += news;
      pace.Rest(news, [](double left) { std::this_thread::sleep_for(std::chrono::duration<double>(left)); });
    }
  };
  rest(5);
  double best = 1e9;
  for (int block = 0; block < 5; ++block) {
    drawn = 0;
    const double start = Worked(CLOCK_PROCESS_CPUTIME_ID), begun = TimeNow();
    rest(3);
    const double share = (Worked(CLOCK_PROCESS_CPUTIME_ID) - start) / (TimeNow() - begun);
    std::fprintf(stderr, "%.0f%% of a core, %d pictures in 3 s\n", share * 100, drawn);
    best = std::min(best, share);
  }
  return best * 100;
}

// Alone in the furnished space.
MEASURE("space.rest", "% of a core") {
  Visitor mila;
  return Enter(mila, 1) ? AtRest(mila) : 1e9;
}

// At home after a lesson, with all that it shows from the choice of a role to the results. Nothing of it may go on
// unseen.
MEASURE("lesson.rest", "% of a core") {
  Visitor mila;
  PlanetsLesson lesson{mila};
  Screen::Set({1280, 720});
  if (!lesson.Enter() || !lesson.GoTo(2)) return 1e9;
  Quelt::Creator::QueltScore::EndSession(true);
  if (!mila.Until(&Quelt::Creator::ScoreResults::IsOpen, 20)) return 1e9;
  mila.Run(0.5);
  mila.stage.Click("QueltResults/Card/Footer/score.results.back");
  return mila.GoHome() ? AtRest(mila) : 1e9;
}

MEASURE("space.memory", "MB", Alone) {
  Company others(9, false, 20);
  Strollers::Wanted = 9;  // nobody may take all places of a room
  Visitor mila;
  if (!Enter(mila, 20)) return 1e9;
  mila.Until([] { return false; }, 3);
  std::ifstream file("/proc/self/statm");
  double pages = 0, resident = 0;
  file >> pages >> resident;
  return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

// How late one sees somebody walk whom another program moves, and how far they are from where they then should be.
MEASURE("pose.lag", "ms") {
  Company other(0, true);
  Visitor mila;
  if (!Enter(mila, 2)) return 1e9;
  std::vector<Company::Step> seen;
  PlayerNetworkSetup& jonas =
      **std::ranges::find_if(PlayerNetworkSetup::Live.Get(), [](const auto& one) { return !one->mine; });
  mila.Until([] { return false; }, 3);
  mila.Until(
      [&] {
        Vector3 place = jonas.node().position();
        seen.push_back({TimeNow(), place.x, place.z});
        return false;
      },
      8);  // there and back
  other.Leave();
  std::vector<Company::Step> walked = other.Way();
  auto stood = [&](double at) {
    auto next = std::ranges::lower_bound(walked, at, {}, &Company::Step::at);
    if (next == walked.begin() || next == walked.end()) return 1e9f;
    auto before = next - 1;
    return Lerp(before->x, next->x, static_cast<float>((at - before->at) / (next->at - before->at)));
  };
  // The delay with which both ways fit best, and by how much they then still differ.
  double best = 1e9, lag = 0;
  float farthest = 0;
  for (double late = 0; late < 0.4; late += 0.001) {
    double sum = 0;
    float most = 0;
    for (const Company::Step& step : seen) {
      float off = std::abs(step.x - stood(step.at - late));
      sum += off;
      most = std::max(most, off);
    }
    if (sum < best) {
      best = sum;
      lag = late;
      farthest = most;
    }
  }
  float jump = 0;
  for (size_t i = 1; i < seen.size(); ++i) {
    float pace = 1.6f * static_cast<float>(seen[i].at - seen[i - 1].at);
    jump = std::max(jump, std::abs(seen[i].x - seen[i - 1].x) - pace);
  }
  std::fprintf(stderr, "At most %.1f cm from where they should be; no step more than %.1f cm too long\n",
               farthest * 100, jump * 100);
  return lag * 1000;
}
