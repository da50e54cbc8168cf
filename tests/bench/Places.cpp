/*
 * Times how long a class of 20 takes to move between two areas of a room, and how long a large GLB
 * file takes to get a new header. For the first, Mila's call reaches 19 learners in the same
 * process, each moves its own body, and her copies of them are watched until all have crossed. The
 * learners must be pumped during each wait, which is why the waits share one helper. A step that
 * fails or takes too long gives 1e9 instead of a time.
 */
#include "app/files/models/GlbHeaderRewriter.h"
#include "app/network/FixedViews.h"
#include "app/network/Multiplayer.h"
#include "app/people/arriving/Stroller.h"
#include "app/people/moving/PlayerMovement.h"
#include "app/room/places/ReadyMadePlaces.h"
#include "tests/bench/Bench.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

namespace {

// Somebody whose program does what it is told: it stands where the class gathers.
struct Learner final : Object {
  Own<Stroller> body;
  Own<RoomView> calls;
  std::vector<Vector3> inside, outside;
  size_t number = 0;
  // Learners have the numbers 1 to 19 and ask for 20 places in each area, so no two share a place
  // and index 0 is left free. An area other than "outside" counts as inside.
  void Gather(const std::string& area) { body->pose.position = (area == "outside" ? outside : inside)[number]; }
};

}  // namespace

// 20 people are called onto the terrace and back: until one of them sees all the others there. The slowest of 50 times.
MEASURE("places.gather", "ms") {
  constexpr size_t People = 19;
  Visitor mila;
  if (!mila.EnterReadyMade("Studio")) return 1e9;
  if (!mila.Until([] { return ReadyMadePlaces::Here && !ReadyMadePlaces::Here->Arrangement().IsNull(); })) return 1e9;
  PlayersPositionChanger& gathering = ReadyMadePlaces::Here->Gathering();
  std::vector<Own<Learner>> all;
  Guests others;  // whose accounts they have: nobody may take all places of a room
  others.web.Trust(Visitor::Service().address(), Visitor::Service().Certificate());
  for (size_t i = 0; i < People; ++i) {
    const auto made = Make<Learner>();
    made->body = Make<Stroller>("Learner " + std::to_string(i), static_cast<int>(i) + 1);
    made->number = i + 1;
    for (const PositionChanger& area : gathering.scenesSpawnPoints)
      (area.sceneName == "outside" ? made->outside : made->inside) =
          PlayersPositionChanger::Places(*area.spawnPositionsParent, People + 1);
    made->body->Follow(Multiplayer::Client(),
                       {{"ticket", Visitor::Service().Ticket(others.web, "gathered" + std::to_string(i))},
                        {"version", "test"},
                        {"platform", "linux"}});
    all.push_back(made);
  }
  // Mila's own wait doesn't pump the learners, so this does it before each look at the condition.
  const auto until = [&](const std::function<bool()>& holds, double seconds) {
    return mila.Until(
        [&] {
          for (const auto& one : all) one->body->Pump();
          return holds();
        },
        seconds);
  };
  if (!until([&] { return PlayerNetworkSetup::Live->size() == People + 1; }, 60)) return 1e9;
  for (const auto& one : all) {
    one->calls = Make<RoomView>(one->body->client());
    one->calls->calls.Add("RPC_ChangeSpawnPosition", one.Get(), &Learner::Gather);
    one->calls->SetId(FixedViews::Gathering);
  }
  std::vector<double> took;
  for (int time = 0; time < 50; ++time) {
    // Even rounds go out and odd ones in, so everybody has to move in each round.
    const bool out = time % 2 == 0;
    const auto began = std::chrono::steady_clock::now();
    gathering.ChangePlayerPosition(out ? "outside" : "inside");
    const bool there = until(
        [&] {
          // z = 5 counts as outside and z = 4.6 as inside; an empty entry counts as not there yet.
          return std::ranges::all_of(PlayerNetworkSetup::Live.Get(), [&](const auto& person) {
            return person && (person->node().position().z > 4.6f) == out;
          });
        },
        10);
    if (!there) return 1e9;
    took.push_back(std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - began).count());
    // The condition never holds, so this is a pause of 0.2 seconds with the learners still pumped.
    // It comes after the time is taken and isn't part of it.
    until([] { return false; }, 0.2);
  }
  return std::ranges::max(took);
}

// A model of 100 MB gets its new root.
MEASURE("glb.rewrite", "ms") {
  using Rewriter = QUELT::GlbTools::GlbHeaderRewriter;
  std::string json =
      R"({"asset":{"version":"2.0"},"scenes":[{"nodes":[0]}],"nodes":[{"mesh":0}],"meshes":[{"primitives":[{"attributes":{"POSITION":0}}]}],)"
      R"("accessors":[{"componentType":5126,"min":[-1,-1,-1],"max":[1,1,1]}]})";
  // A GLB chunk has to end on a multiple of 4 bytes, and JSON is filled up with spaces: 201 bytes
  // would become 204.
  json.resize((json.size() + 3) / 4 * 4, ' ');
  constexpr uint32_t Binary = 100'000'000;
  Rewriter::Bytes file;
  file.reserve(Binary + 1000);
  // The total of 28 is the file header of 12 bytes and two chunk headers of 8 bytes each.
  for (const uint32_t value : {Rewriter::MagicGltf, 2u, static_cast<uint32_t>(28 + json.size() + Binary),
                               static_cast<uint32_t>(json.size()), Rewriter::ChunkJson})
    Rewriter::WriteUInt32(file, value);
  file.insert(file.end(), json.begin(), json.end());
  Rewriter::WriteUInt32(file, Binary);
  Rewriter::WriteUInt32(file, Rewriter::ChunkBin);
  file.resize(file.size() + Binary, 7);
  return 1000 * Quickest(5, [&] {
           std::string why;
           if (Rewriter::Normalize(file, 1, why).empty()) std::abort();
         });
}
