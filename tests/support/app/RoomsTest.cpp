/*
 * Lets the program and any number of guests meet in the rooms of one service process. The backend
 * is declared before the stage, so Online already points to that service when the stage is
 * constructed. Until drives everything: each pass runs a live frame and then pumps the guests and
 * their web, so whatever waits for an answer has to wait through it.
 */
#include "tests/support/app/RoomsTest.h"

#include "app/backend/client/Online.h"
#include "app/backend/session/SceneData.h"
#include "app/backend/session/TPSaver.h"
#include "app/network/Multiplayer.h"
#include "app/network/hub/QueltCreatorNet.h"
#include "tests/support/Patience.h"
#include "tests/support/app/PlainWorld.h"

RoomsTest::Backend::Backend() {
  Online::Use({service.address(), service.Certificate()});
  PlainWorld::AddPlaces(service);
}

RoomsTest::RoomsTest() {
  others.web.Trust(backend.service.address(), backend.service.Certificate());
  PlainWorld::AddScenes();
  Templates::Add("Things/Ball", [](Node& ball) { ball.Add<NetView>(); });
  SignIn("tester");
  SceneData::instance.Get()->SceneToLoadName = "GeneralScene";
  TPSaver::Instance->sceneID = 42;
  Scenes::Load("HomeScene");
  stage.Run(0.1);
}

// The condition is asked before the first frame and once more after the last, so one that already
// holds costs no frame, and one that comes true at the very end still counts.
bool RoomsTest::Until(const std::function<bool()>& holds, double seconds) {
  for (Patience patience(seconds); !holds() && patience.Lasts();) {
    stage.LiveFrame();
    for (const Own<Guest>& guest : others) guest->Pump();
    others.web.Pump();
  }
  return holds();
}

void RoomsTest::CatchUp() {
  struct Ear final : Object {
    int echoes = 0;
    void Hear(const RoomEvent& event) { echoes += Guest::IsEcho(event); }
  };
  Own<Ear> ear = Make<Ear>();
  RoomClient& mine = Multiplayer::Client();
  mine.Happened.Listen(ear.Get(), &Ear::Hear);
  // One round shows that what was said before it has arrived. The later rounds do the same for
  // what others answered meanwhile.
  for (int round = 0; round < 3; ++round) {
    // Each says it to all, so that everybody hears as many as there are people in the same room.
    std::map<std::string, int> said;
    auto name = [](const RoomClient& client) { return client.room() ? client.room()->name : std::string(); };
    auto say = [&](RoomClient& client) {
      if (client.state() != RoomClient::State::Joined) return;
      Guest::SayEcho(client);
      ++said[name(client)];
    };
    ear->echoes = 0;
    say(mine);
    for (const Own<Guest>& guest : others) {
      guest->echoes = 0;
      say(*guest->client);
    }
    // With us and two guests in one room, said is 3 for its name, and each of the three has to
    // count 3 echoes, their own among them. Who hasn't joined or is held is passed over, as
    // waiting for them could take the whole time.
    auto heard = [&](const RoomClient& client, int echoes) {
      return client.state() != RoomClient::State::Joined || client.held() || echoes >= said[name(client)];
    };
    EXPECT_TRUE(Until([&] {
      return heard(mine, ear->echoes) &&
             std::ranges::all_of(others, [&](const Own<Guest>& guest) { return heard(*guest->client, guest->echoes); });
    }));
    stage.Run(0.5);
  }
}

void RoomsTest::SignIn(const std::string& name) {
  PlainWorld::SignIn(name, [this](const auto& holds) { return Until(holds); });
}

Guest& RoomsTest::Meet(const std::string& name, const std::string& key) {
  Guest& guest = others.Add(name);
  guest.Connect(backend.service.RoomAddress(), backend.service.Ticket(others.web, name));
  guest.Meet(key, "room of " + key);
  return guest;
}

Guest& RoomsTest::Come(const std::string& name, const std::string& key) {
  Guest& guest = Meet(name, key);
  // Only a guest in our own room can be known to us. For one in another room, being in is enough.
  const auto isHere = [&] {
    return Multiplayer::InRoom() && Multiplayer::Client().room()->name == guest.client->room()->name;
  };
  EXPECT_TRUE(Until([&] { return guest.In() && (!isHere() || Quelt::Creator::QueltCreatorNet::Find(guest.actor())); }))
      << name;
  return guest;
}

void RoomsTest::Enter() {
  PlainWorld::Enter(TPSaver::Instance->sceneID, [this](const auto& holds) { return Until(holds); });
}

size_t RoomsTest::People() {
  // The room knows people a moment before they know it themselves: until then, what they say is lost.
  const auto comes = [](const auto& guest) { return guest->client->state() == RoomClient::State::Joining; };
  // 0 also stands for "not settled yet", so a test can simply wait until the expected number
  // comes.
  if (!Multiplayer::InRoom() || std::ranges::any_of(others, comes)) return 0;
  return Multiplayer::Client().room()->players.size();
}
