/*
 * Opens servers on this machine and talks to them over bare sockets, so that a test decides which
 * bytes go out and when. Raw is one such line: Send writes, and Read collects until a given text,
 * the end of the line or silence. The fixture opens a server that repeats the request in its
 * answer, and tests that need other routes or limits open their own in the same folder. Where the
 * order of events matters, promises hold work back, as in the WorkPool tests, which need no
 * network.
 */
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <openssl/ssl.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <fstream>
#include <future>

#include "service/net/Network.h"
#include "service/net/Server.h"

using testing::HasSubstr;
using testing::StartsWith;

namespace {
// Milliseconds after which nothing more is expected; with the thread sanitizer everything takes many times as long.
#if __has_feature(thread_sanitizer)
constexpr int Silence = 30000;
#else
constexpr int Silence = 3000;
#endif
constexpr int Longest = 30000;  // for what must come

// Speaks to the server byte by byte, as no decent client would.
class Raw {
 public:
  explicit Raw(int port) : socket_(socket(AF_INET, SOCK_STREAM, 0)) {
    sockaddr_in to{.sin_family = AF_INET, .sin_port = htons(static_cast<uint16_t>(port))};
    to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    EXPECT_EQ(0, connect(socket_, reinterpret_cast<sockaddr*>(&to), sizeof to));
  }
  ~Raw() { close(socket_); }
  Raw& Send(std::string_view bytes) {
    // The server may close the line while a test still sends. Without MSG_NOSIGNAL the signal for
    // that would end the whole test program.
    send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
    return *this;
  }
  // Reads until the text has come, the line ends or nothing more comes.
  std::string Read(std::string_view until = {}) {
    std::string all;
    char part[65536];
    pollfd ready{socket_, POLLIN, 0};
    // The limit holds for each wait and not for the whole read, so a slow but steady answer still
    // arrives complete. Without a text to look for, a read on a line that stays open costs the
    // full Silence.
    const int wait = until.empty() ? Silence : Longest;
    while ((until.empty() || all.find(until) == std::string::npos) && poll(&ready, 1, wait) > 0) {
      ssize_t count = recv(socket_, part, sizeof part, 0);
      // 0 means that the server closed the line, less than 0 that it broke. Both set ended, while
      // mere silence leaves it false, so tests can tell a closed line from a quiet one.
      if (count <= 0) {
        ended = true;
        break;
      }
      all.append(part, static_cast<size_t>(count));
    }
    return all;
  }
  bool ended = false;

 private:
  int socket_;
};

class ServerTest : public testing::Test {
 protected:
  void SetUp() override {
    // mkdtemp writes the real name over the six X, so it needs text that it may change.
    std::string name = testing::TempDir() + "quelt-net-XXXXXX";
    folder_ = mkdtemp(name.data());
    // Open returns an empty text on success and otherwise the reason, which the last test reads.
    ASSERT_EQ("", server_.Open({.folder = folder_, .plain = true}));
  }
  void TearDown() override {
    // The server closes before the folder goes, because the /file route reads from it.
    server_.Close();
    remove_all(folder_);
  }
  // The line lives until the end of this statement and closes after the read. A request without
  // "Connection: close" makes it wait for Silence.
  std::string Ask(std::string_view request) { return Raw(server_.port()).Send(request).Read(); }

  std::filesystem::path folder_;
  // The server is built before SetUp chooses the folder. That works because the route looks
  // folder_ up through this on each request.
  Server server_{[this](const HttpRequest& request) -> HttpResponse {
    if (request.path == "/file") return {.type = "text/plain", .file = folder_ / "file"};
    if (request.path == "/throw") throw std::runtime_error("no");
    // Sent as it is, the line break in this value would start a header of its own. The first test
    // expects two spaces in its place.
    return {.type = "text/plain",
            .headers = {{"X-Note", "one\r\nX-Two: two"}},
            .body = request.method + " " + request.path + " " + request.body};
  }};
};
}  // namespace

TEST_F(ServerTest, AnswersSeveralRequestsOfOneLineInTheirOrder) {
  Raw line(server_.port());
  // The second body stops after "hel". Its last two bytes come in one piece with the third
  // request, so the server has to find the border by Content-Length.
  line.Send("GET /one%20a HTTP/1.1\r\nHost: a\r\n\r\nPOST /two HTTP/1.1\r\nHost: a\r\nContent-Length: 5\r\n\r\nhel");
  EXPECT_THAT(line.Read("/one a "), HasSubstr("200 OK"));
  line.Send("loGET /three HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n");
  std::string rest = line.Read();
  EXPECT_LT(rest.find("POST /two hello"), rest.find("GET /three"));
  EXPECT_TRUE(line.ended);
  EXPECT_THAT(rest, HasSubstr("X-Note: one  X-Two: two\r\n"));
}

TEST_F(ServerTest, RefusesWhatTwoReadersCouldReadDifferently) {
  // Each request here has to be refused with the status beside it. What makes them dangerous is a
  // server and a proxy that disagree on where the request ends.
  struct Case {
    std::string request, answer;
  } cases[] = {
      {"POST / HTTP/1.1\r\nHost: a\r\nContent-Length: 3\r\nContent-Length: 3\r\n\r\nabc", "400"},
      {"POST / HTTP/1.1\r\nHost: a\r\nContent-Length: 3, 4\r\n\r\nabc", "400"},
      {"POST / HTTP/1.1\r\nHost: a\r\nContent-Length: +3\r\n\r\nabc", "400"},
      {"POST / HTTP/1.1\r\nHost: a\r\nContent-Length : 3\r\n\r\nabc", "400"},
      {"POST / HTTP/1.1\r\nHost: a\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n", "411"},
      {"POST / HTTP/1.1\r\nHost: a\r\nContent-Length: 3\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n", "411"},
      {"POST / HTTP/1.1\r\nHost: a\r\nContent-Length: 99999999999\r\n\r\n", "413"},
      {"GET / HTTP/1.1\r\nHost: a\r\nHost: b\r\n\r\n", "400"},
      {"GET / HTTP/1.1\r\n\r\n", "400"},
      {"GET / HTTP/1.1\nHost: a\n\r\n\r\n", "400"},
      {"GET / HTTP/1.1\r\nHost: a\r\n folded: b\r\n\r\n", "400"},
      {"GET /%00 HTTP/1.1\r\nHost: a\r\n\r\n", "400"},
      {"GET /%zz HTTP/1.1\r\nHost: a\r\n\r\n", "400"},
      {"GET / HTTP/3.0\r\nHost: a\r\n\r\n", "505"},
      {"GET /" + std::string(40000, 'a') + " HTTP/1.1\r\n", "431"},
      {"GET / HTTP/1.1\r\nHost: a\r\n" +
           [] {
             std::string many;
             // h0 to h100 are 101 headers, and Host comes on top of them.
             for (int i = 0; i < 101; ++i) many += "h" + std::to_string(i) + ": 1\r\n";
             return many;
           }() +
           "\r\n",
       "431"},
  };
  for (auto& [request, answer] : cases) {
    SCOPED_TRACE(request.substr(0, 100));
    Raw line(server_.port());
    // A second request follows at once. After a refusal nobody can say where the next one begins,
    // so the line must end instead of answering it.
    EXPECT_THAT(line.Send(request + "GET /smuggled HTTP/1.1\r\nHost: a\r\n\r\n").Read(),
                StartsWith("HTTP/1.1 " + answer));
    EXPECT_TRUE(line.ended);
  }
}

// Whoever asks for answers and never reads them would fill the memory.
TEST_F(ServerTest, OfManyUnreadPingsOnlyTheLatestIsAnswered) {
  server_.Close();
  struct Quiet final : WebSocket::Listener {
    void OnClosed(int, std::string_view) override {}
  } listener;
  NetLoop loop("test");
  std::shared_ptr<WebSocket> socket;
  Server server([](const HttpRequest&) { return HttpResponse(); });
  server.Serve("/line", 1000, [&](std::shared_ptr<WebSocket> opened, const HttpRequest&, const auto&) {
    // Runs on the thread of the loop that the socket joins. opened is captured by value, which
    // keeps the socket alive until then.
    loop.Do([&, opened] {
      socket = opened;
      socket->Join(loop, listener);
    });
  });
  ASSERT_EQ("", server.Open({.folder = folder_, .plain = true}));
  {
    Raw line(server.port());
    line.Send(
        "GET /line HTTP/1.1\r\nHost: a\r\nConnection: Upgrade\r\nUpgrade: websocket\r\nSec-WebSocket-Version: 13\r\n"
        "Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==\r\n\r\n");
    EXPECT_THAT(line.Read("\r\n\r\n"), StartsWith("HTTP/1.1 101"));
    // A ping as a client sends it: 0x89 is a ping in one frame, 0xfd says masked with a length of
    // 125, and four zero bytes are the mask, which leaves the letters as they are. The 6 is given
    // because the text contains zeros, at which it would otherwise end.
    const auto ping = [](char letter) { return std::string("\x89\xfd\0\0\0\0", 6) + std::string(125, letter); };
    constexpr size_t Pings = 400'000;
    std::string many;
    for (int i = 0; i < 1000; ++i) many += ping('a');
    for (size_t i = 0; i < Pings / 1000; ++i) line.Send(many);
    line.Send(ping('z'));
    const std::string pongs = line.Read("zzz");
    EXPECT_THAT(pongs, HasSubstr("zzz"));
    // A pong has no mask and takes 127 bytes, 2 of head and 125 of text. Fewer than half of all
    // pings may be answered, but the last one, with its z, must be.
    EXPECT_LT(pongs.size(), Pings * 127 / 2);
  }
  server.Close();
  // The socket is cut on the thread of its loop. The loop stops before the test lets go of the
  // last reference that it holds.
  loop.DoAndWait([&] { socket->Cut(); });
  loop.Stop();
  socket = nullptr;
  loop.Drop();
}

// Each line at home has countless IPv6 addresses.
TEST(Network, IsWhereSomebodyAsksFrom) {
  // An IPv4 address stays whole, also when it is written as IPv6. Of other IPv6 addresses the
  // first 64 bits count, so 2001:db8:1:2::9 and 2001:db8:1:2:3:4:5:6 are one network. The loopback
  // address stays as it is.
  const std::pair<const char*, const char*> cases[]{{"192.0.2.7", "192.0.2.7"},
                                                    {"::ffff:192.0.2.7", "192.0.2.7"},
                                                    {"2001:db8:1:2:3:4:5:6", "2001:db8:1:2::/64"},
                                                    {"2001:db8:1:2::9", "2001:db8:1:2::/64"},
                                                    {"2001:db8:1:3::9", "2001:db8:1:3::/64"},
                                                    {"::1", "::1"}};
  for (const auto& [address, network] : cases) EXPECT_EQ(NetworkOf(address), network);
}

TEST_F(ServerTest, SendsFilesAndPartsOfThem) {
  std::string text(3 << 20, 'x');
  // 7919 leaves 15 when divided by 26, and 15 and 26 share no factor. The letters therefore repeat
  // only after 26 places, and a part that starts one byte off is noticed.
  for (size_t i = 0; i < text.size(); ++i) text[i] = static_cast<char>('a' + i * 7919 % 26);
  // The stream is a temporary that closes at the end of this line, so the file is complete before
  // the first request.
  std::ofstream(folder_ / "file", std::ios::binary) << text;
  auto ask = [&](const std::string& range) {
    return Ask("GET /file HTTP/1.1\r\nHost: a\r\nConnection: close\r\n" + range + "\r\n");
  };
  std::string whole = ask("");
  EXPECT_THAT(whole.substr(0, 200), HasSubstr("Content-Length: 3145728\r\n"));
  EXPECT_TRUE(whole.ends_with("\r\n\r\n" + text));
  // The last of the 3145728 bytes has the number 3145727. "5-9" includes both ends and gives five
  // bytes, and "-4" gives the last four. An end beyond the file is cut back, but a start beyond it
  // gets 416. What is no range at all, such as "9-5", is ignored, and the whole file comes with
  // 200.
  struct Case {
    std::string range, status, body;
  } cases[] = {{"5-9", "206", text.substr(5, 5)},
               {"3145720-", "206", text.substr(3145720)},
               {"-4", "206", text.substr(3145724)},
               {"3145727-9999999999", "206", text.substr(3145727)},
               {"3145728-", "416", ""},
               {"9-5", "200", text},
               {"-", "200", text}};
  for (auto& [range, status, body] : cases) {
    SCOPED_TRACE(range);
    std::string answer = ask("Range: bytes=" + range + "\r\n");
    EXPECT_THAT(answer.substr(0, 12), "HTTP/1.1 " + status);
    EXPECT_TRUE(answer.ends_with("\r\n\r\n" + body));
  }
  // HEAD announces the same length as GET but sends nothing after the blank line.
  std::string head = Ask("HEAD /file HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n");
  EXPECT_THAT(head, HasSubstr("Content-Length: 3145728\r\n"));
  EXPECT_TRUE(head.ends_with("\r\n\r\n"));
}

TEST_F(ServerTest, ARouteThatFailsIsAnAnswerLikeAnyOther) {
  EXPECT_THAT(Ask("GET /throw HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n"), StartsWith("HTTP/1.1 500"));
}

TEST_F(ServerTest, WhoSendsMuchIsAskedFirst) {
  // Answers with the number of bytes and adds "!" if the last one is z, so a test sees that a long
  // body came to its end.
  Server strict([](const HttpRequest& request) {
    return HttpResponse{.body =
                            std::to_string(request.Content().size()) + (request.Content().ends_with("z") ? "!" : "")};
  });
  // Decides from the head and the announced length, before there is a body. An empty Admission
  // lets the request in, and one with a response refuses it.
  strict.admit = [](const HttpRequest& head, size_t length) -> Server::Admission {
    if (head.Header("authorization") == "key" && length < 1'000'000) return {};
    return {HttpResponse{.status = 401, .body = "who are you"}};
  };
  strict.effort = [](const HttpRequest& request) { return Server::Effort{.bytes = request.Content().size()}; };
  ASSERT_EQ("", strict.Open({.folder = folder_, .plain = true}));
  auto head = [](const std::string& length, const std::string& more = "") {
    return "POST / HTTP/1.1\r\nHost: a\r\nConnection: close\r\nContent-Length: " + length + "\r\n" + more + "\r\n";
  };
  // The refusal comes before the body, which nobody holds.
  std::string refused = Raw(strict.port()).Send(head("200000")).Read("who are you");
  EXPECT_THAT(refused, StartsWith("HTTP/1.1 401"));
  // The key is right, but the length has to stay below 1'000'000, and this one reaches it.
  EXPECT_THAT(Raw(strict.port()).Send(head("1000000", "Authorization: key\r\n")).Read("who are you"),
              StartsWith("HTTP/1.1 401"));
  // admit would refuse this request, which has no key. It passes because so small a body is taken
  // without asking.
  EXPECT_THAT(Raw(strict.port()).Send(head("5") + "hello").Read(), HasSubstr("\r\n\r\n5"));
  Raw line(strict.port());
  // Ten bytes of the body come along with the head, before the server has agreed. With 199'989
  // more and the z they make 200'000, so none of the early ones may get lost.
  line.Send(head("200000", "Authorization: key\r\nExpect: 100-continue\r\n") + std::string(10, 'x'));
  EXPECT_THAT(line.Read("\r\n\r\n"), StartsWith("HTTP/1.1 100"));
  line.Send(std::string(199'989, 'x') + "z");
  EXPECT_THAT(line.Read(), HasSubstr("\r\n\r\n200000!"));
}

TEST_F(ServerTest, NobodyWaitsForTheSlowWorkOfOthers) {
  std::promise<void> end;
  // A shared_future, because forty calls of the route wait for the same end.
  std::shared_future<void> ended = end.get_future().share();
  Server server([&](const HttpRequest& request) {
    if (request.path == "/slow") ended.wait();
    return HttpResponse{.body = request.path};
  });
  server.effort = [](const HttpRequest& request) { return Server::Effort{.slow = request.path == "/slow"}; };
  ASSERT_EQ("", server.Open({.folder = folder_, .plain = true}));
  std::vector<std::unique_ptr<Raw>> slow;
  for (int i = 0; i < 40; ++i) {
    slow.push_back(std::make_unique<Raw>(server.port()));
    slow.back()->Send("GET /slow HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n");
  }
  // All forty slow requests are still held here, and this answer has to come before end is set.
  EXPECT_THAT(Raw(server.port()).Send("GET /quick HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n").Read(),
              HasSubstr("/quick"));
  end.set_value();
  EXPECT_THAT(slow.back()->Read(), HasSubstr("/slow"));
}

TEST_F(ServerTest, WhoAsksTooOftenWaitsForTheAnswer) {
  Server server([](const HttpRequest& request) {
    return HttpResponse{.body = request.path, .after = request.path == "/often" ? 0.5 : 0};
  });
  ASSERT_EQ("", server.Open({.folder = folder_, .plain = true}));
  auto ask = [&](const std::string& path) {
    const double sent = NetLoop::Now();
    EXPECT_THAT(Raw(server.port()).Send("GET " + path + " HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n").Read(),
                HasSubstr(path));
    return NetLoop::Now() - sent;
  };
  // after counts in seconds, as NetLoop::Now does. Only the lower bound is checked, since a busy
  // machine may always take longer.
  EXPECT_GE(ask("/often"), 0.5);
  ask("/once");
}

TEST_F(ServerTest, AProxyIsBelievedOnlyWhereThereIsOne) {
  for (bool proxy : {false, true}) {
    Server server([](const HttpRequest& request) { return HttpResponse{.body = "from " + request.from}; });
    ASSERT_EQ("", server.Open({.folder = folder_, .plain = true, .proxy = proxy}));
    std::string answer = Raw(server.port())
                             .Send(
                                 "GET / HTTP/1.1\r\nHost: a\r\nConnection: close\r\n"
                                 "X-Forwarded-For: 10.0.0.1, 10.0.0.2\r\n\r\n")
                             .Read();
    // Behind a proxy the last address in the header counts, because the proxy itself adds that
    // one, while a client can write whatever it likes before it. Without a proxy the header is
    // ignored and the address of the connection counts.
    EXPECT_TRUE(answer.ends_with(proxy ? "from 10.0.0.2" : "from 127.0.0.1")) << answer;
  }
}

// Behind the proxy of a school, all have one address.
TEST_F(ServerTest, NobodyHoldsAllLinesWithRequestsThatNeverEnd) {
  Server server([](const HttpRequest& request) { return HttpResponse{.body = "thanks for " + request.body}; });
  server.effort = [](const HttpRequest& head) { return Server::Effort{.who = head.Header("authorization")}; };
  ASSERT_EQ("", server.Open({.folder = folder_, .plain = true, .proxy = true}));
  std::vector<std::unique_ptr<Raw>> lines;
  // "100 Continue" shows that the server has taken the head. The body is then held back, so the
  // request stays open for as long as its line is in lines.
  const auto begin = [&](const std::string& who) {
    lines.push_back(std::make_unique<Raw>(server.port()));
    lines.back()->Send(
        "POST / HTTP/1.1\r\nHost: a\r\nX-Forwarded-For: 10.0.0.1\r\nExpect: 100-continue\r\nAuthorization: " + who +
        "\r\nContent-Length: 5\r\n\r\n");
    return lines.back()->Read("\r\n\r\n");
  };
  for (int i = 0; i < 100; ++i) ASSERT_THAT(begin("anna"), HasSubstr("100 Continue")) << i;
  // A hundred open requests are the most for one person. All come from the same address, and ben
  // still gets in, so the count goes by who and not by address.
  EXPECT_THAT(begin("anna"), HasSubstr("503"));
  EXPECT_THAT(begin("ben"), HasSubstr("100 Continue"));
  EXPECT_THAT(lines.back()->Send("hello").Read("hello"), HasSubstr("thanks for hello"));
}

TEST(WorkPool, ThoseWhoAskTakeTurns) {
  std::promise<void> begin, done;
  std::string order;
  WorkPool pool(1);
  // Keeps the only thread busy until all the others are queued. Otherwise the order would depend
  // on how fast they are added.
  pool.Do("first", [&] { begin.get_future().wait(); });
  for (int i = 0; i < 4; ++i) pool.Do("a", [&] { order += 'a'; });
  for (const char* who : {"b", "c"}) pool.Do(who, [&, who] { order += who; });
  pool.Do("a", [&] { done.set_value(); });
  begin.set_value();
  done.get_future().wait();
  // a, b and c get one turn each, and then only a has work left: "abc" and three more a. The job
  // that sets done is the fifth of a and runs last, so order is complete when it is read.
  EXPECT_EQ(order, "abcaaa");
}

TEST(WorkPool, OneAskerGetsHalfTheThreads) {
  std::promise<void> end, done;
  std::shared_future<void> ended = end.get_future().share();
  WorkPool pool(4);
  for (int i = 0; i < 10; ++i) pool.Do("greedy", [&] { ended.wait(); });
  pool.Do("other", [&] { done.set_value(); });
  // Two of the four threads stay free of greedy, though it has ten jobs that wait. With all four
  // taken, this would run out of time.
  EXPECT_EQ(done.get_future().wait_for(std::chrono::seconds(20)), std::future_status::ready);
  // Without this the jobs of greedy would wait forever, and the pool with them.
  end.set_value();
}

TEST(WorkPool, NobodyHasMuchMemoryAtOnce) {
  std::promise<void> begun, end, done;
  std::atomic<int> atOnce = 0, most = 0;
  {
    WorkPool pool(4);
    auto large = [&] {
      // Counts itself in before it looks, so most ends up as the highest number of large jobs that
      // ran together.
      most = std::max<int>(most, ++atOnce);
      std::this_thread::yield();
      --atOnce;
    };
    // This first job takes all the memory that one asker may have, and keeps it until end is set.
    pool.Do(
        "greedy",
        [&] {
          begun.set_value();
          end.get_future().wait();
        },
        WorkPool::MostAtOnce);
    begun.get_future().wait();
    // Each takes just over half of the allowance, so two of them never fit together.
    for (int i = 0; i < 100; ++i) pool.Do("greedy", large, WorkPool::MostAtOnce / 2 + 1);
    pool.Do("other", [&] { done.set_value(); }, WorkPool::MostAtOnce);  // he need not wait
    done.get_future().wait();
    // The job of the other asker has run by now, but none of the hundred has begun, as the first
    // one still holds everything.
    EXPECT_EQ(most, 0);
    end.set_value();
    std::promise<void> last;
    // Queued behind the hundred, so its turn comes only when they have had theirs. most is
    // compared after the block, when the pool is gone.
    pool.Do("greedy", [&] { last.set_value(); }, 1);
    last.get_future().wait();
  }
  EXPECT_EQ(most, 1);
}

TEST_F(ServerTest, LargeAnswersArriveWholeHoweverManyWaitForThem) {
  const std::string large = std::string(12 << 20, 'a') + "end";
  Server server([&](const HttpRequest&) { return HttpResponse{.body = large}; });
  ASSERT_EQ("", server.Open({.folder = folder_, .plain = true}));
  std::vector<std::unique_ptr<Raw>> readers;
  for (int i = 0; i < 8; ++i) {  // more than is held in memory
    readers.push_back(std::make_unique<Raw>(server.port()));
    readers.back()->Send("GET / HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n");
  }
  // Reading starts only after all eight have asked, so 96 MiB of answers have to wait somewhere in
  // the meantime.
  for (auto& reader : readers) {
    const std::string answer = reader->Read();
    // The head, four bytes for the blank line, and then exactly the body: a byte too many or too
    // few shows here.
    EXPECT_EQ(answer.size(), answer.find("\r\n\r\n") + 4 + large.size());
    EXPECT_TRUE(answer.ends_with("aend"));
  }
  // One after the other on one line, the first without its text.
  const std::string line = Raw(server.port())
                               .Send(
                                   "HEAD / HTTP/1.1\r\nHost: a\r\n\r\nGET / HTTP/1.1\r\nHost: a\r\n\r\n"
                                   "GET / HTTP/1.1\r\nHost: a\r\nConnection: close\r\n\r\n")
                               .Read();
  // at goes from the beginning of one answer to that of the next. The answer to HEAD names the
  // full length but has no body, so the next head follows directly. In the end at must meet the
  // end of all that came.
  size_t at = 0;
  for (const size_t body : {size_t{0}, large.size(), large.size()}) {
    const size_t head = line.find("\r\n\r\n", at);
    ASSERT_NE(head, std::string::npos);
    EXPECT_THAT(line.substr(at, head - at), HasSubstr("Content-Length: " + std::to_string(large.size())));
    at = head + 4 + body;
  }
  EXPECT_EQ(at, line.size());
}

// Large answers wait on the disk until they are read.
TEST_F(ServerTest, NobodyFillsTheDiskWithAnswersThatHeNeverReads) {
  // Most is how many whole answers of 12 MiB fit into what one person may leave unread.
  constexpr size_t Size = 12 << 20, Most = Server::MostUnread / Size;
  Server server([&](const HttpRequest&) { return HttpResponse{.body = std::string(Size, 'a')}; });
  server.effort = [](const HttpRequest& request) { return Server::Effort{.who = request.path}; };
  ASSERT_EQ("", server.Open({.folder = folder_, .plain = true}));
  std::vector<std::unique_ptr<Raw>> lines;
  const auto gets = [&](const char* who) {
    lines.push_back(std::make_unique<Raw>(server.port()));
    // Reads no further than the first line and leaves the body unread, while lines keeps the
    // connection open. In "HTTP/1.1 200" the status starts at position 9 and has three digits.
    return lines.back()->Send("GET " + std::string(who) + " HTTP/1.1\r\nHost: a\r\n\r\n").Read("\r\n").substr(9, 3);
  };
  for (size_t i = 0; i < Most; ++i) ASSERT_EQ(gets("/eve"), "200");
  EXPECT_EQ(gets("/eve"), "429");
  EXPECT_EQ(gets("/ada"), "200");
}

// A certificate that an authority signed comes with those that vouch for it.
TEST_F(ServerTest, ShowsTheWholeChainOfItsCertificate) {
  const std::filesystem::path other = folder_ / "authority";
  std::filesystem::create_directory(other);
  Certificate own, authority;
  ASSERT_EQ(own.Open(folder_), "");
  ASSERT_EQ(authority.Open(other), "");
  // Appends the second certificate to the file of the first, which then holds a chain. Both
  // streams close at the end of the statement, so the next Open reads the complete file.
  std::ofstream(Certificate::PublicPart(folder_), std::ios::app)
      << std::ifstream(Certificate::PublicPart(other)).rdbuf();
  ASSERT_EQ(own.Open(folder_), "");
  STACK_OF(X509)* more = nullptr;
  // The context keeps ownership of this list, so nothing is freed here. Its own certificate isn't
  // part of the list, which leaves the one that was appended.
  SSL_CTX_get0_chain_certs(own.context(), &more);
  EXPECT_EQ(sk_X509_num(more), 1);
}

TEST_F(ServerTest, SaysWhyItCannotListen) {
  Server other([](const HttpRequest&) { return HttpResponse(); });
  // The server of the fixture already listens on this port.
  EXPECT_THAT(other.Open({.port = server_.port(), .folder = folder_}), HasSubstr("taken"));
  // With plain set, a server may listen only on this machine, and the reason names the address
  // that would do.
  EXPECT_THAT(other.Open({.address = "0.0.0.0", .folder = folder_, .plain = true}), HasSubstr("127.0.0.1"));
  EXPECT_THAT(other.Open({.address = "elsewhere", .folder = folder_}), HasSubstr("no address"));
}
