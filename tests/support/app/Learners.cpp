/*
 * Brings further clients into the room where the visitor is, and keeps them going while a test
 * waits. Come reads the key and the name of the room from the visitor's own client, so the visitor
 * has to be in a room first. Appear then speaks for each guest who has come. Until pumps the
 * guests once per check.
 */
#include "tests/support/app/Learners.h"

#include "app/network/BundleSpawner.h"
#include "app/network/Multiplayer.h"

bool Learners::Come(int count, const std::string& name) {
  ServiceProcess& service = Visitor::Service();
  if (guests.all.empty()) guests.web.Trust(service.address(), service.Certificate());
  const JoinedRoom& room = *Multiplayer::Client().room();
  const std::string key = *room.properties.Get<std::string>("MatchKey");
  // Taken before anybody connects: with one player here and a count of 3, the wait below ends at
  // 4.
  const size_t all = room.players.size() + static_cast<size_t>(count);
  for (int i = 0; i < count; ++i) {
    // Static, so that a second call goes on with learner4 after learner3 rather than signing the
    // same person in twice.
    static int learners = 0;
    Guest& guest = guests.Add(name);
    guest.Meet(key, room.name);
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "learner" + std::to_string(++learners)));
  }
  return Until([&] {
    return Multiplayer::InRoom() && Multiplayer::Client().room()->players.size() == all &&
           std::ranges::all_of(guests, [](const Own<Guest>& guest) { return guest->In(); });  // they know it later
  });
}

void Learners::Appear(Vector3 at) {
  int number = 0;
  for (const Own<Guest>& guest : guests.all) {
    const std::string look = "quelt:visitor/" + std::to_string(++number);
    guest->client->Raise(BundleSpawner::ManualInstantiationCodePhoton,
                         RoomTable{{"prefabname", "PC/Player"},
                                   {"position", at + Right * static_cast<float>(number)},
                                   {"rotation", Quaternion{}},
                                   {"photonviewid", guest->client->AllocateViewId()},
                                   {"userPrefabExtension", false},
                                   {"customdata", RoomList{look, false, uint8_t{0}}}},
                         RoomClient::To::Others, RoomClient::Keep::Yes);
  }
}

bool Learners::Until(const std::function<bool()>& holds, double seconds) {
  return visitor_.Until(
      [&] {
        guests.web.Pump();
        for (auto& guest : guests) guest->Pump();
        return holds();
      },
      seconds);
}
