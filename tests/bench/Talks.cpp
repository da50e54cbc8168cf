/*
 * Measures two delays of a dialogue that people in one room share: from the last vote until all
 * guests have the result, and from the loss of the driver until the next line. Talkers joins one
 * full Visitor with light guests, which speak to the same service. The state of a run travels in
 * the properties of the room, the picks in those of the players. Guests only get on while they are
 * pumped, so waits go through Talkers::Until. A failed entry returns 1e9, which counts as very
 * slow.
 */
#include "tests/support/app/Talks.h"

#include <algorithm>
#include <cstdio>

#include "app/activity/dialogues/SharedRuns.h"
#include "app/network/Multiplayer.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

using namespace Quelt::Creator;

namespace {

// Mila's program drives, or takes over; the others are learners.
struct Talkers {
  Visitor mila;
  Guests guests;
  // Mila enters first, because the guests take the key and the name of the room from her
  // connection. True means that she and all learners are in the list of people.
  bool Come(int learners) {
    if (!mila.EnterStudio()) return false;
    ServiceProcess& service = Visitor::Service();
    // Comes before the tickets, which are fetched through the same web client.
    guests.web.Trust(service.address(), service.Certificate());
    const std::string key = *Multiplayer::Client().room()->properties.Get<std::string>("MatchKey");
    for (int i = 0; i < learners; ++i) {
      Guest& guest = guests.Add("Learner");
      guest.patience = 1000;
      guest.Meet(key, Multiplayer::Client().room()->name);
      // Static, so that names go on when a second Talkers is made in the same process: after 19
      // learners the next one is talker20.
      static int number = 0;
      guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "talker" + std::to_string(++number)));
    }
    return Until([&] { return QueltCreatorNet::EveryoneNow().size() == static_cast<size_t>(learners) + 1; });
  }
  bool Until(const std::function<bool()>& holds) {
    // Pumps the guests before it asks, so the condition sees what has just reached them.
    return mila.Until([&] {
      guests.web.Pump();
      for (auto& guest : guests) guest->Pump();
      return holds();
    });
  }
  // The state of a run as this guest has received it, or an empty text while the room has none.
  static std::string Said(const Guest& guest, const std::string& run) {
    const std::string* value = guest.client->room()->properties.Get<std::string>(SharedRun::Prefix + run);
    return value ? *value : "";
  }
};

// Both replies lead to the same next question, so the path does not depend on who wins.
Talk Choices(int count) {
  Talk talk("choices");
  for (int i = 0; i < count; ++i) {
    const std::string next = "ask" + std::to_string(i + 1);
    talk.Choice("ask" + std::to_string(i), {{"a", "Yes", next}, {"b", "No", next}});
    for (DialogueReply& reply : talk.def.nodes.back().replies) reply.seconds["en"] = 0.01f;
  }
  return talk;
}

}  // namespace

// 20 people vote. From the last vote until all see the result, 99 of 100 times.
MEASURE("dialogue.vote", "ms") {
  constexpr int Votes = 100;
  Talkers here;
  if (!here.Come(19)) return 1e9;
  std::vector<int32_t> people;
  for (const RoomPlayer* player : QueltCreatorNet::EveryoneNow()) people.push_back(player->actor);
  SharedRun& run =
      *SharedRuns::Start({.dialogue = Choices(Votes).Done(), .mode = DialogueModes::Vote, .people = people});
  std::vector<double> took;
  for (int i = 0; i < Votes; ++i) {
    const std::string node = "ask" + std::to_string(i);
    if (!here.Until([&] { return run.State().node == node && run.State().phase == SharedState::Choose; })) return 1e9;
    // Names run, step and reply, as in "id|5|a". The step changes with each question, so the stamp
    // is made anew after the wait above.
    const std::string stamp = run.RunId + "|" + std::to_string(run.State().step) + "|a";
    run.SendPick("a");
    for (auto& guest : here.guests) {
      if (guest != here.guests.all.back()) guest->client->SetProperties(guest->client->me(), {{"dlp", stamp}});
    }
    // 19 picks are Mila's and those of 18 guests. The clock starts only when just the last guest's
    // is open.
    here.Until([&] { return run.Picks().size() == 19; });
    const double start = NetLoop::Now();
    Guest& last = *here.guests.all.back();
    last.client->SetProperties(last.client->me(), {{"dlp", stamp}});
    last.client->Flush();
    if (!here.Until([&] {
          return std::ranges::all_of(here.guests, [&](const auto& guest) {
            return Talkers::Said(*guest, run.RunId).find(R"("ph":"picked")") != std::string::npos;
          });
        }))
      return 1e9;
    took.push_back((NetLoop::Now() - start) * 1000);
  }
  std::ranges::sort(took);
  std::fprintf(stderr, "half within %.0f ms\n", took[took.size() / 2]);
  return took[took.size() * 99 / 100];
}

// The driver is lost in the middle of a line: by how much the next one is late.
MEASURE("dialogue.takeover", "ms") {
  constexpr float Length = 1, Between = 0.25f;
  Talkers here;
  // One guest for each round, as the line of each is broken in its own.
  constexpr size_t Drivers = 6;
  if (!here.Come(Drivers)) return 1e9;
  Talk talk("lines");
  // The two lines lead to each other, so the run does not end by itself.
  talk.Line("a", "One", "b").Line("b", "Two", "a");
  const auto made = QueltDialogues::Library().Create(talk.def);
  if (!here.Until([&] { return made.Done(); }) || !made.Result().document) return 1e9;
  double worst = 0;
  for (size_t i = 0; i < Drivers; ++i) {
    Guest& driver = *here.guests.all[i];
    const std::string id = "run" + std::to_string(i);
    // Written by hand as if the guest had started the run: it is the runner, and Mila's program
    // follows until it has to take over.
    SharedState state{.dialogue = made.Result().document->id,
                      .version = made.Result().document->version,
                      .mode = DialogueModes::Vote,
                      .runner = driver.actor(),
                      .people = {driver.actor(), SharedRun::Me()},
                      .step = 1,
                      .node = "a",
                      .phase = SharedState::Line,
                      .since = SharedDriver::Now(),
                      .length = Length};
    driver.client->SetRoomProperties({{SharedRun::Prefix + id, Record::Write(state)}});
    // Waits until 0.9 s of the 1 s line are over, so the driver goes before it could move on.
    if (!here.Until([&] { return SharedRuns::Find(id) && SharedDriver::SecondsSince(state.since) > Length * 0.9f; }))
      return 1e9;
    driver.client->line()->Break();
    const SharedRun& run = *SharedRuns::Find(id);
    if (!here.Until([&] { return run.State().node == "b"; })) return 1e9;
    // Line b is due 1250 ms after a, for its length and the pause. If it starts after 1700 ms, it
    // is 450 ms late. One that comes early leaves the worst as it is.
    worst = std::max(worst, (run.State().since - state.since) - 1000.0 * (Length + Between));
    SharedRuns::Find(id)->StopForAll();
  }
  return worst;
}
