/*
 * Opens real WebSocket connections to a local server and checks who hears which news and whose
 * line is ended. A Device signs in with its key as soon as it is open and keeps what it hears; a
 * bare socket plays the program that doesn't read. Devices get on only while Until pumps their
 * channels, so tests wait through it. At the end the devices go first, then the server, then the
 * lines.
 */
#include <arpa/inet.h>
#include <gtest/gtest.h>
#include <sys/socket.h>
#include <unistd.h>

#include <thread>

#include "rooms/web/WebChannel.h"
#include "service/push/Lines.h"
#include "tests/service/Visitor.h"
#include "tests/support/Patience.h"

namespace {

struct Device final : Object {
  Device(Web& web, int port, const std::string& key) : channel(Make<WebChannel>(web)) {
    channel->Message.Listen(this, [this](const std::string& text) { heard.push_back(text); });
    channel->Closed.Listen(this, [this](int code) { ended = code; });
    // The key is captured by copy, because the constructor's argument may be gone when the channel
    // opens.
    channel->Opened.Listen(this, [this, key] { channel->Send(R"({"type":"auth","token":")" + key + "\"}"); });
    channel->Open("ws://127.0.0.1:" + std::to_string(port) + Lines::Path);
  }
  // Finds the text anywhere in any message, so a test needs words that its other news don't
  // contain.
  bool Heard(std::string_view text) const {
    return std::ranges::any_of(heard, [&](const std::string& one) { return one.find(text) != std::string::npos; });
  }
  Own<WebChannel> channel;
  std::vector<std::string> heard;
  // Stays 0 as long as the line hasn't been closed.
  int ended = 0;
};

struct LinesTest : testing::Test {
  Place place;
  Server server{[](const HttpRequest&) { return HttpResponse{.status = 404}; }};
  std::atomic<bool> isAdaOut = false;
  // Answers with the person a key belongs to, 1 for Ada and 2 for Bob, or 0 for nobody. Once
  // isAdaOut is set, her key falls through to 0.
  Lines lines{[this](const std::string& key) { return key == "ada's" && !isAdaOut ? 1 : key == "bob's" ? 2 : 0; }};
  Web web;
  std::vector<Own<Device>> devices;

  LinesTest() {
    lines.Serve(server);
    EXPECT_EQ(server.Open({.folder = place.folder, .plain = true}), "");
  }
  ~LinesTest() override {
    devices.clear();
    server.Close();
    lines.Close();
  }
  // The vector holds owners, not the devices themselves, so the reference stays good when later
  // devices make it grow.
  Device& Come(const std::string& key) { return *devices.emplace_back(Make<Device>(web, server.port(), key)); }
  // Of a program that never reads what it is told.
  int Open() const {
    const int line = socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in to{.sin_family = AF_INET, .sin_port = htons(static_cast<uint16_t>(server.port()))};
    to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    EXPECT_EQ(connect(line, reinterpret_cast<sockaddr*>(&to), sizeof to), 0);
    const std::string hello = "GET " + std::string(Lines::Path) +
                              " HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n"
                              "Sec-WebSocket-Version: 13\r\nSec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n";
    send(line, hello.data(), hello.size(), MSG_NOSIGNAL);
    return line;
  }
  // One final text frame as a client sends it: the kind, the length with the mask bit set, four
  // bytes of mask, then the text. The text may have at most 125 bytes, because 126 and 127 in that
  // place announce a longer length field.
  static std::string Said(const std::string& text) {
    return std::string{'\x81', static_cast<char>(0x80 | text.size()), 0, 0, 0, 0} + text;
  }
  bool Until(const std::function<bool()>& holds) {
    for (Patience patience(30); patience.Lasts();) {
      for (auto& device : devices) device->channel->Pump();
      if (holds()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
    return false;
  }
};

}  // namespace

TEST_F(LinesTest, AllDevicesOfAPersonHearAndNobodyElse) {
  Device &phone = Come("ada's"), &desk = Come("ada's"), &bob = Come("bob's"), &eve = Come("a guess");
  EXPECT_TRUE(Until([&] { return phone.Heard("connected") && desk.Heard("connected") && bob.Heard("connected"); }));
  EXPECT_TRUE(Until([&] { return eve.ended == DeviceLine::SignedOut; }));
  EXPECT_EQ(lines.People(), (std::unordered_set<int64_t>{1, 2}));
  lines.Tell(1, "friend_invite", {{"image", "quelt://here/me.png"}});
  // Sent after Ada's news, so once Bob has heard it, anything wrongly sent to him before should
  // have come too.
  lines.Tell(2, "last", {});
  EXPECT_TRUE(Until([&] { return phone.Heard("friend_invite") && desk.Heard("friend_invite") && bob.Heard("last"); }));
  EXPECT_TRUE(desk.Heard("http://127.0.0.1:" + std::to_string(server.port()) + "/me.png"));
  EXPECT_FALSE(bob.Heard("friend_invite") || eve.Heard("friend_invite"));
}

// Its messages would wait in memory for ever.
TEST_F(LinesTest, WhoAsksAndNeverReadsIsSentAway) {
  const int line = Open();
  const std::string ping = Said(R"({"type":"ping"})");
  std::string many;
  // A frame has 21 bytes, 6 before the text and 15 of text, so each send brings 210,000 bytes of
  // pings that want an answer.
  for (int i = 0; i < 10'000; ++i) many += ping;
  // It has two seconds to say goodbye.
  EXPECT_TRUE(Until([&] { return send(line, many.data(), many.size(), MSG_NOSIGNAL) < 0; }));
  close(line);
}

TEST_F(LinesTest, LargeNewsWaitForNobodyWhoNeverReads) {
  const int line = Open();
  const std::string hello = Said(R"({"type":"auth","token":"ada's"})");
  send(line, hello.data(), hello.size(), MSG_NOSIGNAL);
  // Before the key is accepted the line belongs to nobody, and the news would miss it.
  EXPECT_TRUE(Until([&] { return lines.People().contains(1); }));
  for (int i = 0; i < 50; ++i) lines.Tell(1, "large", std::string(1 << 20, 'x'));
  EXPECT_TRUE(Until([&] { return lines.People().empty(); }));
  close(line);
}

// A new password ends the lines of whoever knew the old one.
TEST_F(LinesTest, WhoseKeyIsNoLongerGoodHearsNothingMore) {
  Device &thief = Come("ada's"), &bob = Come("bob's");
  EXPECT_TRUE(Until([&] { return thief.Heard("connected") && bob.Heard("connected"); }));
  isAdaOut = true;
  // Both are checked anew, but Bob's key is still good, so his line has to survive. The flag must
  // be set before this, or Ada's key would pass again.
  for (const int64_t person : {1, 2}) lines.SignedOut(person);
  lines.Tell(1, "secret", {});
  lines.Tell(2, "news", {});
  EXPECT_TRUE(Until([&] { return thief.ended == DeviceLine::SignedOut && bob.Heard("news"); }));
  EXPECT_FALSE(thief.Heard("secret"));
}

TEST_F(LinesTest, TheNinthEndsTheOneThatWasSilentLongest) {
  for (size_t i = 0; i < Lines::MostOfOne; ++i) {
    Device& device = Come("ada's");
    // Waiting for each one before the next comes fixes the order in which they arrived.
    EXPECT_TRUE(Until([&] { return device.Heard("connected"); }));
  }
  // The ping makes the oldest line the most recently heard, so the second becomes the one to go.
  devices[0]->channel->Send(R"({"type":"ping"})");
  EXPECT_TRUE(Until([&] { return devices[0]->Heard("pong"); }));
  Device& ninth = Come("ada's");
  EXPECT_TRUE(Until([&] { return ninth.Heard("connected") && devices[1]->ended == DeviceLine::TooMany; }));
  EXPECT_EQ(devices[0]->ended, 0);
}
