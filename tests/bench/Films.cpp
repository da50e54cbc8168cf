/*
 * Lets twenty devices play one looping film and returns, in milliseconds, how far apart the
 * foremost and the hindmost are. The start is kept as a property of the room, and each FilmDevice
 * hands it to its own InStep together with its own reading of the room's clock. Connections and
 * devices move on only inside `until`, so the waits in the measure, `pass` included, go through
 * it.
 */
#include <algorithm>
#include <cmath>

#include "app/space/media/InStep.h"
#include "tests/bench/Bench.h"
#include "tests/support/Fixture.h"
#include "tests/support/app/Visitor.h"
#include "tests/support/rooms/Guest.h"

namespace {

// A device in the room: its own line, its own idea of the room's clock, its own film.
struct FilmDevice {
  // Guest and film are only referred to. The guests and the visitor's stage own them and have to
  // outlive the device.
  Guest& guest;
  FilmPlayer& film;
  InStep step;
  void Follow() {
    const JoinedRoom* room = guest.In() ? guest.client->room() : nullptr;
    const RoomList* said = room ? room->properties.Get<RoomList>("quelt.av.900") : nullptr;
    // Before the guest is in, or before the property is set, the film is left as it is.
    if (!said) return;
    if (!film.playing()) film.Play();
    step.Keep({&film, {}}, {(*said)[0].Or(0.0), (*said)[1].Or(0.0f), true}, guest.client->Seconds());
  }
};

}  // namespace

// 20 devices watch a film. One came 4 s late, the line of another was down for 8 s: how far apart they are 10 s
// later.
MEASURE("film.step", "ms") {
  Visitor mila;
  ServiceProcess& service = Visitor::Service();
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  std::vector<FilmDevice> devices;
  // Space for the twenty devices from the start, so adding one doesn't move those already there.
  devices.reserve(20);
  const auto come = [&] {
    Guest& guest = guests.Add("Viewer");
    guest.Meet("film.step", "film.step");
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, "viewer" + std::to_string(devices.size())));
    devices.push_back({guest,
                       mila.stage.Add("Screen").Add<FilmPlayer>([](FilmPlayer& film) {
                         film.address = Fixture("engine/film/rising.mp4");
                         film.sound = FilmPlayer::Sound::None;
                         film.loop = true;
                       }),
                       {}});
  };
  double followed = 0;
  const auto until = [&](const std::function<bool()>& holds, double seconds) {
    return mila.Until(
        [&] {
          guests.web.Pump();
          for (auto& guest : guests) guest->Pump();
          // The connections are pumped at each look, but the devices follow only about five times
          // a second.
          if (NetLoop::Now() - followed > 0.2) {
            followed = NetLoop::Now();
            for (FilmDevice& device : devices) device.Follow();
          }
          return holds();
        },
        seconds);
  };
  const auto pass = [&](double seconds) {
    const double end = NetLoop::Now() + seconds;
    until([&] { return NetLoop::Now() > end; }, seconds);
  };
  for (int i = 0; i < 19; ++i) come();
  if (!until([&] { return std::ranges::all_of(devices, [](const FilmDevice& one) { return one.guest.In(); }); }, 60))
    return 1e9;
  RoomClient& first = *devices[0].guest.client;
  first.SetRoomProperties({{"quelt.av.900", RoomList{first.Seconds(), 0.0f, true}}});
  pass(4);
  come();
  FilmDevice& away = devices[5];
  away.guest.patience = 20;
  away.guest.client->Disconnect(Cause::ClientTimeout);
  // The film is stopped along with the line, so Follow has to start it again once the guest is
  // back in the room.
  away.film.Stop();
  pass(8);
  if (!until([&] { return std::ranges::all_of(devices, [](const FilmDevice& one) { return one.guest.In(); }); }, 60))
    return 1e9;
  pass(10);
  double least = 1e9, most = -1e9;
  const double reference = devices[0].film.time();
  for (const FilmDevice& device : devices) {
    // The film loops, so the shorter way round counts. In a film of 10 s, a device at 0.1 against
    // a reference at 9.9 is 0.2 ahead and not 9.8 behind.
    const double apart = std::remainder(device.film.time() - reference, device.film.length());
    least = std::min(least, apart);
    most = std::max(most, apart);
  }
  return (most - least) * 1000;
}
