/*
 * Signs in once, sends a number of guests into one room with that ticket, and prints a line per
 * pass of the loop until the time is up. The guests share one web client, so its trust in the
 * certificate has to be set before signing in.
 */
#include <cstdio>

#include "tests/support/rooms/Account.h"
#include "tests/support/rooms/Guest.h"

namespace {
constexpr char usage[] =
    "Sends people into a room without opening the program.\n"
    "quelt-guest --user NAME --password WORD --room KEY\n"
    "  --service ADDRESS     https://127.0.0.1:44343 when not given\n"
    "  --certificate FILE    the one that the service must show: certificate.pem in its folder\n"
    "  --guests N            1 when not given; each sends 40 bytes 20 times a second\n"
    "  --seconds N           60 when not given\n"
    "A room's key is that of its scene: scene:42\n";
}

int main(int count, char** values) {
  std::map<std::string, std::string> given = {
      {"--service", "https://127.0.0.1:44343"}, {"--guests", "1"}, {"--seconds", "60"}};
  for (int i = 1; i + 1 < count; i += 2) given[values[i]] = values[i + 1];
  // Options come in pairs after the program's name, so a complete call has an odd count.
  if (count % 2 == 0 || !given.contains("--user") || !given.contains("--password") || !given.contains("--room")) {
    std::fputs(usage, stderr);
    return 1;
  }
  Guests guests;
  const std::string& service = given["--service"];
  if (given.contains("--certificate")) guests.web.Trust(service, given["--certificate"]);
  std::string ticket;
  try {
    ticket = Account::SignIn(guests.web, service, given["--user"], given["--password"]).Ticket();
  } catch (const std::exception& problem) {
    std::fprintf(stderr, "quelt-guest: %s\n", problem.what());
    return 1;
  }
  for (int i = 0; i < std::atoi(given["--guests"].c_str()); ++i) {
    // The first guest has the bare name, the next ones "NAME 2", "NAME 3".
    Guest& guest = guests.Add(given["--user"] + (i ? " " + std::to_string(i + 1) : ""));
    guest.Stream(40);
    guest.Meet(given["--room"], "guests-" + given["--room"]);
    guest.Connect("ws" + service.substr(4), ticket);
  }
  for (double end = NetLoop::Now() + std::atof(given["--seconds"].c_str()); NetLoop::Now() < end;) {
    guests.Run(1);
    size_t in = 0, heard = 0, players = 0;
    for (auto& guest : guests) {
      in += guest->In();
      // Guests may see different numbers of people, so the highest counts.
      if (guest->In()) players = std::max(players, guest->client->room()->players.size());
      // Sets the counts back to 0, so a line tells of its own pass alone.
      for (auto& [actor, streams] : guest->streams) heard += std::exchange(streams, 0);
    }
    std::printf("%zu of %zu in the room, %zu people there, %zu streams heard in a second\n", in, guests.all.size(),
                players, heard);
    std::fflush(stdout);
  }
}
