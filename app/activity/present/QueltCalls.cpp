/*
 * Sends a phone call to the players' devices and lets a script wait until it is over. Call sends
 * the news, Ring asks for the call's turn on the screen and then shows its card, and the card's
 * closing leads to End, which wakes who waits. Until that turn comes the call is known by
 * comingCall, afterwards by showing.
 */
#include "app/activity/present/QueltCalls.h"

#include <algorithm>

#include "app/activity/players/QueltPlayers.h"
#include "app/activity/present/CallCard.h"
#include "app/interface/focus/ScreenTurns.h"
#include "base/Random.h"
#include "engine/scene/Clock.h"
#include "engine/scene/Waits.h"

namespace Quelt::Creator {

using Net = QueltCreatorNet;

namespace {

constexpr const char* SayCall = "present.call";

struct CallNews {
  std::string id, caller;
  std::vector<std::string> lines;
  bool awaited = false;  // a script goes on when the call is over
  FIELDS(id, Named("c", caller), Named("l", lines), Named("w", awaited))
};

PerRun<std::map<std::string, TaskSource<>>> over;  // by call: who waits until it is
PerRun<Own<CallCard>> showing;
PerRun<std::string> comingCall;  // the call whose turn on the screen hasn't come yet

// Takes the entry out before completing it, so a second End for the same call finds nothing and
// does no harm.
void End(const std::string& id) {
  auto waiting = over->extract(id);
  if (waiting) waiting.mapped().Complete();
}

// A call that still waits for its turn has no card whose closing could end it, so it is ended here
// by its id. Otherwise its script would go on waiting.
void Close() {
  if (!comingCall->empty()) End(std::exchange(*comingCall, {}));
  if (const Own<CallCard> card = *showing) card->Close();
}

// A newer call takes the place of one that rings or talks.
void Ring(RoomPlayer*, const CallNews& call) {
  Close();
  std::vector<NarrationLine> lines;
  for (const std::string& id : call.lines) {
    if (const NarrationLine* line = QueltPresent::Pieces().Line(id)) lines.push_back(*line);
  }
  comingCall = call.id;
  ScreenTurns::Ask({.kind = ScreenTurns::Call,
                    .open = Action<>([id = call.id, caller = call.caller, lines, awaited = call.awaited] {
                      comingCall->clear();
                      showing = Make<CallCard>(caller, lines, !awaited);
                      (*showing)->Closed.Listen(Action<>([id] {
                        showing = Own<CallCard>();
                        End(id);
                      }));
                    }),
                    .isOpen = [] { return bool(*showing); },
                    .holds = [id = call.id] { return *comingCall == id; }});
}

}  // namespace

Task<> QueltCalls::Call(std::string caller, std::vector<std::string> lines, QueltPresent::People people, bool wait,
                        Cancel cancel) {
  constexpr float Pause = 0.4f, Around = 6;  // seconds: between lines, and for answering
  float seconds = Around;
  // Drops unknown lines and adds up the time in one pass: lines of 3 and 2 seconds make 6 + 3.4 +
  // 2.4 = 11.8.
  std::erase_if(lines, [&](const std::string& id) {
    const NarrationLine* line = QueltPresent::Pieces().Line(id);
    if (line) seconds += QueltPresent::LengthOf(*line) + Pause;
    return !line;
  });
  const CallNews news{Secure::HexId().substr(0, 10), std::move(caller), std::move(lines), wait};
  const bool here = !people || !Net::Online() || std::ranges::count(*people, Net::Me());
  Task<> ended;
  // Made before the news goes out: End completes only what it finds in the map.
  if (here && wait) ended = (*over)[news.id].task();
  if (people && Net::Online())
    Net::Notice(SayCall, news, *people);
  else
    Net::Notice(SayCall, news);
  if (!wait) co_return;
  const size_t called = people ? people->size() : Net::EveryoneNow().size();
  // With nobody else called, only the end here counts, without a time limit.
  if (here && called < 2) co_return co_await ended.Until(cancel);
  // Of several people, one who doesn't pick up keeps nobody waiting.
  for (const double end = Clock::RealTime() + static_cast<double>(seconds);
       !(here && ended.Done()) && Clock::RealTime() < end;)
    co_await NextFrame(cancel);
}

void QueltCalls::Boot() {
  Net::OnNotice(SayCall, &Ring, [](const RoomPlayer* by) { return QueltPlayers::ByScript(by, {"present_call"}); });
  Net::KeepUntilHeard(SayCall);
  Net::InRoomChanged->Listen(Action<bool>([](bool) {
    // Coming back into the same room leaves the call as it is.
    if (!*Net::Rejoined) Close();
  }));
}

}  // namespace Quelt::Creator
