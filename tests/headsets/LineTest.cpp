/*
 * Checks how the line between trainer and headset ends when its bytes are wrong. The first test
 * puts a `Network` between a `TrainerLine` and a `HubService`, carries the bytes by hand and
 * spoils them once the line works; the second sends malformed openings straight to the service.
 */
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "headsets/trainer/TrainerLine.h"
#include "headsets/worn/HubService.h"

using namespace Quelt::HeadsetHub;
using namespace std::string_literals;

namespace {

// The network between a headset and a trainer, which may change what it carries.
struct Network {
  int headset, ends[2];
  bool damages = false;
  explicit Network(HubService& service) : headset(service.Connect()) {
    EXPECT_EQ(socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends), 0);
  }
  // The other end, `ends[0]`, isn't closed here, as it was handed to the `TrainerLine`.
  ~Network() {
    close(headset);
    close(ends[1]);
  }
  int trainer() const { return ends[0]; }
  void Carry() {
    char part[4096];
    for (auto [from, to] : {std::pair(headset, ends[1]), {ends[1], headset}}) {
      // Doesn't wait, so that a silent side can't hold up the other direction.
      const ssize_t length = recv(from, part, sizeof part, MSG_DONTWAIT);
      if (length <= 0) continue;
      // One flipped bit in the last byte of each part, in both directions, is enough to spoil a
      // message.
      if (damages) part[length - 1] ^= 1;
      send(to, part, static_cast<size_t>(length), MSG_NOSIGNAL);
    }
  }
};

}  // namespace

TEST(HubLineTest, EndsWithAMessageThatWasChanged) {
  HubService service({.id = "visor.1", .name = "Ada"});
  service.ShowCode("123456");
  NetLoop loop("trainer");
  std::string key;
  // The second time the kept key is enough.
  for (bool pairs : {true, false}) {
    Network network(service);
    const auto line = TrainerLine::To(network.trainer(), loop, "desk-1", "Mila");
    std::string lost;
    bool open = false;
    for (const double end = NetLoop::Now() + 20; NetLoop::Now() < end && lost.empty();) {
      network.Carry();
      // Gives the open line something to carry, before the damage and after it.
      if (open) service.reportStatus(R"({"fps":72})");
      for (const TrainerLine::News& news : line->Take()) {
        if (news.kind == TrainerLine::News::Hello) pairs ? line->Pair("123456") : line->Open(key);
        if (news.kind == TrainerLine::News::Paired) line->Open(key = news.text);
        if (news.kind == TrainerLine::News::Opened) open = true;
        // Damage begins only after one status has come through whole, so the loss can't be due to
        // a line that never worked.
        if (news.kind == TrainerLine::News::Status) network.damages = true;
        if (news.kind == TrainerLine::News::Lost) lost = news.text;
      }
      std::this_thread::yield();
    }
    EXPECT_TRUE(network.damages) << "the first one was whole";
    EXPECT_EQ(lost, "A message didn't open");
  }
  loop.DoAndWait([] {});
}

TEST(HubLineTest, HangsUpOnWhoTalksNonsense) {
  HubService service({.id = "visor.1", .name = "Ada"});
  // The `s` suffix keeps the zero bytes; without it each text would end at its first one.
  for (const std::string& said : {"\0\0\0\0"s, "\xFF\xFF\xFF\xFF"s, "\0\0\x10\x01"s, "\0\0\0\x06\x02\0\0\1\0?"s,
                                  "\0\0\0\x03\x02\0\0"s, "\0\0\0\x05\x64\0\0\0\0"s}) {
    const int line = service.Connect();
    const timeval patience{5, 0};  // sooner than a silent line is cut
    setsockopt(line, SOL_SOCKET, SO_RCVTIMEO, &patience, sizeof patience);
    send(line, said.data(), said.size(), MSG_NOSIGNAL);
    char part[4096];
    ssize_t length;
    // Reads past what the service says by itself until the line ends. If it stays open, the
    // timeout gives an error other than `ECONNRESET`, and the check below fails.
    while ((length = recv(line, part, sizeof part, 0)) > 0) {}
    EXPECT_TRUE(length == 0 || errno == ECONNRESET) << testing::PrintToString(said);
    close(line);
  }
}
