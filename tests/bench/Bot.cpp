/*
 * Runs a room server and 20 clients in one process and times how long a bot's answer takes to
 * reach everybody. For each of 300 questions the answer is first noted as given to the asker, then
 * the asker's window calls it out to the room, and the server's answered hook looks it up among
 * those given. The next question starts only when all windows have heard this one.
 */
#include <algorithm>
#include <cstdio>
#include <filesystem>

#include "rooms/bot/BotAnswer.h"
#include "service/rooms/RoomServer.h"
#include "service/routing/GivenAnswers.h"
#include "tests/bench/Bench.h"
#include "tests/support/rooms/Guest.h"

namespace {

// One person's window, as far as the room goes.
struct Window final : Object {
  static constexpr int32_t Bot = 30;
  explicit Window(RoomClient& client) : view(Make<RoomView>(client)) {
    view->SetId(Bot);
    view->calls.Add(std::string(BotAnswer::Call), this, &Window::Hear);
  }
  void Hear(const int32_t& id, const std::string&, const std::string&, const std::string&, const int32_t&) {
    // Keeps just the number of the question, which tells the windows' progress. It starts at -1
    // because the first question is 0.
    heard = id;
  }
  Own<RoomView> view;
  int32_t heard = -1;
};

}  // namespace

// The chat-bot has answered one of 20 people, for everybody: until the last of them hears it, 99 of 100 times.
MEASURE("bot.answer", "ms") {
  char folder[] = "/tmp/quelt-bot-XXXXXX";
  if (!mkdtemp(folder)) return 1e9;
  GivenAnswers given;
  RoomServer rooms([](std::string_view ticket) { return std::string(ticket); });
  // The user is the ticket itself, which must be a number here: the guests connect with "1" to
  // "20".
  rooms.answered = [&](const std::string& user, std::string_view question, std::string_view said) {
    return given.Take(std::stoi(user), question, said);
  };
  Server server{[](const HttpRequest&) { return HttpResponse{.status = 404}; }};
  rooms.Open(folder);
  rooms.Serve(server);
  if (!server.Open({.folder = folder, .plain = true}).empty()) return 1e9;
  std::vector<double> took;
  {
    Guests guests;
    std::vector<Own<Window>> windows;
    for (int i = 1; i <= 20; ++i) {
      Guest& guest = guests.Add("Player");
      guest.Meet("room", "the room");
      guest.Connect("ws://127.0.0.1:" + std::to_string(server.port()), std::to_string(i));
      if (!guests.Until([&] { return guest.In(); })) return 1e9;
      windows.push_back(Make<Window>(*guest.client));
    }
    for (int32_t i = 0; i < 300; ++i) {
      const auto asker = static_cast<size_t>(i % 20);
      const std::string question = "Who is here? " + std::to_string(i), answer = "20 people are here.";
      // Must come before the call, which the server checks against it. Question 27 belongs to
      // window 7, whose ticket is 8.
      given.Note(i % 20 + 1, question, answer);
      const double begun = NetLoop::Now();
      windows[asker]->view->Call(CallTo::Everyone, BotAnswer::Call, i, "Player", question, answer, int32_t{0});
      if (!guests.Until([&] { return std::ranges::all_of(windows, [&](const auto& one) { return one->heard == i; }); }))
        return 1e9;
      took.push_back((NetLoop::Now() - begun) * 1000);
    }
  }
  server.Close();
  rooms.Close();
  std::filesystem::remove_all(folder);
  std::ranges::sort(took);
  std::fprintf(stderr, "half within %.0f ms\n", took[took.size() / 2]);
  // Index 297 of 300 sorted times, so two may be slower.
  return took[took.size() * 99 / 100];
}
