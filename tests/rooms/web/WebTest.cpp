/*
 * Runs a real Server on this machine and talks to it with the WebRequest and WebChannel of the
 * rooms. The server answers a plain request with its own method, path, two headers and content, so
 * the tests can read from the answer what arrived, and hands web sockets to an Echo on a loop of
 * its own. On the client's side things move on when the test pumps, which Until() does for the
 * web, while a channel must be pumped besides. Other tests cover certificates, links to private
 * addresses and local files, oversized answers, idle threads and leaving the program.
 */
#include <arpa/inet.h>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <openssl/pem.h>
#include <openssl/rand.h>
#include <openssl/ssl.h>
#include <openssl/x509.h>
#include <sys/socket.h>
#include <unistd.h>

#include <fstream>
#include <thread>

#include "base/PerRun.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "rooms/web/KeptFiles.h"
#include "rooms/web/WebChannel.h"
#include "rooms/web/WebRequest.h"
#include "service/net/Server.h"
#include "tests/support/Patience.h"

using testing::AnyOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;
using Result = WebRequest::Result;

namespace {
// Says back what it is sent: requests as they came, messages as they are or as they ask for it.
class WebTest : public testing::Test {
 protected:
  // The text it gets chooses the ending or the size of the answer. Its methods run on loop_, so a
  // test that looks at the codes has to go through that loop too.
  struct Echo final : WebSocket::Listener {
    void OnText(std::string_view text) override {
      if (text == "close 4001") return socket->Close(4001);
      if (text == "close") return socket->Cut();
      // One byte more than a channel takes, while "longest" is exactly the limit and must still
      // arrive.
      if (text == "long") return socket->Send(std::string(WebChannel::LargestMessage + 1, 'a'), WebFrames::Text);
      if (text == "longest") return socket->Send(std::string(WebChannel::LargestMessage, 'a'), WebFrames::Text);
      // Goes ahead of every plain echo. The channel tests list the texts they are told, so a
      // channel that passed on bytes would fail them.
      socket->Send("bytes are not for this", WebFrames::Bytes);
      socket->Send(text, WebFrames::Text);
    }
    void OnClosed(int code, std::string_view) override { codes->push_back(code); }
    std::shared_ptr<WebSocket> socket;
    std::vector<int>* codes = nullptr;
  };
  void SetUp() override {
    std::string name = testing::TempDir() + "quelt-web-XXXXXX";
    // mkdtemp writes the final name over the X's in place, so it needs a string that can be
    // changed.
    folder_ = mkdtemp(name.data());
    server_.Serve("/ws", 1 << 20, [this](std::shared_ptr<WebSocket> socket, const HttpRequest& request, const auto&) {
      // The header is copied out now, because the work runs later on loop_ and can't count on the
      // request being there still.
      loop_.Do([this, socket, header = request.Header("authorization")] {
        auto& echo = echoes_.emplace_back(std::make_unique<Echo>());
        echo->socket = socket;
        echo->codes = &codes_;
        socket->Join(loop_, *echo);
        socket->Send("hello " + header, WebFrames::Text);
      });
    });
    ASSERT_EQ("", server_.Open({.folder = folder_}));
    // The port is asked for after Open(), and the certificate is trusted for this very address,
    // not for the machine under another name.
    address_ = "https://127.0.0.1:" + std::to_string(server_.port());
    web_.Trust(address_, folder_ / "certificate.pem");
  }
  void TearDown() override {
    // First no new sockets, then no more work on the loop; after that nothing there touches the
    // echoes, and they can be cleared from this thread.
    server_.Close();
    loop_.Stop();
    echoes_.clear();
    remove_all(folder_);
  }
  template <class F>
  bool Until(F holds) {
    for (Patience patience(10); patience.Lasts();) {
      // Tasks finish in this pump, on the thread of the test. Without it a request would stay
      // undone however long one waits.
      web_.Pump();
      if (holds()) return true;
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return false;
  }
  Own<WebRequest> Do(Own<WebRequest> request) {
    Task<> done = request->Send(web_);
    EXPECT_TRUE(Until([&] { return done.Done(); }));
    EXPECT_TRUE(request->Done());
    return request;
  }

  std::filesystem::path folder_;
  Server server_{[this](const HttpRequest& request) -> HttpResponse {
    if (request.path == "/endless") return {.file = folder_ / "endless"};
    if (request.path == "/401") return {.status = 401, .body = R"({"error":"Invalid or expired token"})"};
    // Longer than the timeout of 1 s in one test, and long enough for another to abort while the
    // answer is still due.
    if (request.path == "/slow") std::this_thread::sleep_for(std::chrono::milliseconds(1300));
    // Four parts divided by line breaks. A header that wasn't sent leaves its line empty, so a
    // bare request gives three breaks in a row.
    std::string all = request.method + " " + request.path + "\n" + request.Header("content-type") + "\n" +
                      request.Header("origin") + "\n" + std::string(request.Content());
    return {.type = "text/plain", .headers = {{"X-Answer", "yes"}}, .body = all};
  }};
  Web web_;
  std::string address_;
  std::vector<int> codes_;
  NetLoop loop_{"echo"};
  std::vector<std::unique_ptr<Echo>> echoes_;
};
}  // namespace

TEST_F(WebTest, EveryKindOfRequestArrivesAsItWasMeant) {
  auto form = Make<WebRequest>("POST", address_ + "/form");
  form->SetForm({{"json", R"({"a":"é & 1+1=2"})"}, {"b", ""}});
  // The line break within the value must not spoil the request. The echo doesn't show this header,
  // so the test sees just that the request succeeds with its origin and content intact.
  form->headers = {{"Origin", "https://example.org"}, {"X-Bad", "a\r\nX-Smuggled: b"}};
  Do(form);
  EXPECT_EQ(Result::Success, form->result);
  EXPECT_EQ("", form->error);
  // Names of headers are found whatever their case.
  EXPECT_EQ("yes", form->Answer("x-ANSWER"));
  // In a form a space turns into +, so a real + has to become %2B, and & and = within a value %26
  // and %3D. The empty field stays as "b=".
  EXPECT_EQ(
      "POST /form\napplication/x-www-form-urlencoded\nhttps://example.org\n"
      "json=%7B%22a%22%3A%22%C3%A9+%26+1%2B1%3D2%22%7D&b=",
      form->body);

  auto parts = Make<WebRequest>("PUT", address_ + "/parts");
  std::string picture(300000, '\0');
  parts->SetParts({{"json", "{}"}, {"file", picture, "a.png", "image/png"}});
  Do(parts);
  EXPECT_THAT(parts->body, StartsWith("PUT /parts\nmultipart/form-data; boundary="));
  size_t json = parts->body.find("name=\"json\""), file = parts->body.find("name=\"file\"; filename=\"a.png\"");
  EXPECT_LT(json, file);
  EXPECT_THAT(parts->body.substr(file, 100), HasSubstr("image/png"));
  // The picture is all zero bytes and is looked for whole, so it would be missed if anything on
  // the way took a zero for the end of a text.
  EXPECT_NE(std::string::npos, parts->body.find(picture));
  EXPECT_GE(parts->Sent(), picture.size());

  auto raw = Make<WebRequest>("DELETE", address_ + "/raw");
  EXPECT_EQ("DELETE /raw\n\n\n", Do(raw)->body);
  auto head = Do(Make<WebRequest>("HEAD", address_ + "/head"));
  EXPECT_EQ("", head->body);
  // The body that HEAD leaves out would be "HEAD /head" and three line breaks, 10 + 3 = 13 bytes.
  EXPECT_EQ("13", head->Answer("Content-Length"));
}

// The clock was wrong when the certificate was made.
TEST_F(WebTest, TheCertificateIsTrustedWhateverItsDates) {
  for (long days : {-4000, 4000}) {
    Server other{[](const HttpRequest&) { return HttpResponse{.body = "here"}; }};
    const std::filesystem::path folder = folder_ / std::to_string(days);
    create_directories(folder);
    Certificate made;
    ASSERT_EQ("", made.Open(folder));
    // The file closes at the end of the statement that opens it. So the changed certificate is
    // written out in full before the server opens the folder.
    auto open = [&](const char* name, const char* how) {
      return std::unique_ptr<FILE, int (*)(FILE*)>(std::fopen((folder / name).c_str(), how), std::fclose);
    };
    X509* certificate = PEM_read_X509(open("certificate.pem", "r").get(), nullptr, nullptr, nullptr);
    EVP_PKEY* key = PEM_read_PrivateKey(open("certificate.key", "r").get(), nullptr, nullptr, nullptr);
    X509_time_adj_ex(X509_getm_notBefore(certificate), static_cast<int>(days), 0, nullptr);
    // With -4000 the certificate ran out 350 days ago, with 4000 it begins only 4000 days from
    // now.
    X509_time_adj_ex(X509_getm_notAfter(certificate), static_cast<int>(days + 3650), 0, nullptr);
    // The dates are part of what is signed, so the old signature no longer fits and the
    // certificate is signed anew with its own key.
    ASSERT_TRUE(X509_sign(certificate, key, EVP_sha256()));
    ASSERT_TRUE(PEM_write_X509(open("certificate.pem", "w").get(), certificate));
    X509_free(certificate);
    EVP_PKEY_free(key);

    ASSERT_EQ("", other.Open({.folder = folder}));
    const std::string address = "https://127.0.0.1:" + std::to_string(other.port());
    web_.Trust(address, folder / "certificate.pem");
    EXPECT_EQ("here", Do(Make<WebRequest>("GET", address + "/"))->body) << days;
  }
}

TEST_F(WebTest, FailuresSayWhatTheyAre) {
  auto refused = Do(Make<WebRequest>("GET", address_ + "/401"));
  // An answer did come, so this is no failure of the connection, and its body can still be read.
  EXPECT_EQ(Result::HttpError, refused->result);
  EXPECT_EQ("401 Unauthorized", refused->error);
  EXPECT_THAT(refused->body, HasSubstr("Invalid or expired token"));

  auto late = Make<WebRequest>("GET", address_ + "/slow");
  late->timeout = 1;
  // In these cases no answer arrives, which leaves the status at 0; the text of the error tells
  // them apart. Names under .invalid are reserved and never resolve.
  struct Case {
    Own<WebRequest> request;
    std::string error;
  } cases[] = {{late, "timed out"},
               {Make<WebRequest>("GET", "https://127.0.0.1:1/"), "cannot connect"},
               {Make<WebRequest>("GET", "https://nowhere.invalid/"), "cannot resolve"},
               // Not the certificate that this address must show.
               {Make<WebRequest>("GET", "https://localhost:" + std::to_string(server_.port()) + "/"), "network"}};
  for (auto& [request, error] : cases) {
    Do(request);
    EXPECT_EQ(Result::ConnectionError, request->result);
    EXPECT_EQ(0, request->status);
    EXPECT_THAT(request->error, HasSubstr(error));
  }
  // A scheme that isn't supported is refused as the request is handled, not as a failed
  // connection.
  EXPECT_EQ(Result::ProcessingError, Do(Make<WebRequest>("GET", "gopher://127.0.0.1/"))->result);
}

TEST_F(WebTest, ARequestCanBeAbortedOrForgotten) {
  auto aborted = Make<WebRequest>("GET", address_ + "/slow");
  Task<> done = aborted->Send(web_);
  // The task still finishes after this, once the web is pumped, with "aborted" as the error.
  aborted->Abort();
  ASSERT_TRUE(Until([&] { return done.Done(); }));
  EXPECT_EQ("aborted", aborted->error);
  Task<> forgotten;
  {
    auto dropped = Make<WebRequest>("GET", address_ + "/x");
    forgotten = dropped->Send(web_);
  }
  // A whole other request goes through first, which gives the dropped one time to finish if it
  // were still alive.
  Do(Make<WebRequest>("GET", address_ + "/y"));
  EXPECT_FALSE(forgotten.Done());
}

// A printer or a router here answers to whoever stands beside it, not to links of strangers.
TEST_F(WebTest, StrangersLinksLeadToPublicPlacesOnly) {
  const std::string other = "http://127.0.0.1:" + std::to_string(server_.port()) + "/";
  const auto isInside = [&] {
    // Compares the one text of this refusal. Any other outcome counts as not refused, even a
    // failure, as plain http is spoken here to a port that expects TLS.
    return Do(Make<WebRequest>("GET", other))->error == "this link of others leads to a private address";
  };
  web_.SetHome(address_);
  Do(Make<WebRequest>("GET", address_ + "/"));  // it stands here as well, so all may
  EXPECT_FALSE(isInside());
  // From here on the home is a service at a public address, and the same link that passed above is
  // refused.
  web_.SetHome("https://service.example");
  EXPECT_TRUE(web_.MayReach(Web::Parse("https://service.example/"), "93.184.215.14"));
  EXPECT_TRUE(isInside());
  EXPECT_TRUE(web_.MayReach(Web::Parse("https://other.example/"), "93.184.215.14"));
}

// Links come from anybody.
TEST_F(WebTest, ReadsNoFilesOfThisMachineButItsOwn) {
  const std::string own = Files::Data() + "/note two.txt";
  Files::Write(own, "written here");
  // An empty text stands for a refusal. The refused links try steps upwards, plain and as %2E, a
  // file outside the data folder, and the scheme in capitals; /dev/zero would never come to an end
  // if it were read.
  for (const auto& [link, text] :
       {std::pair<std::string, std::string>{"file://" + Text::Replace(own, " ", "%20"), "written here"},
        {"file://" + Files::Data() + "/../" + own, ""},
        {"file://" + Files::Data() + "/%2E%2e/zero", ""},
        {"file:///dev/zero", ""},
        {"FILE:///dev/zero", ""}}) {
    auto file = Do(Make<WebRequest>("GET", link));
    EXPECT_EQ(text.empty() ? Result::ProcessingError : Result::Success, file->result) << link;
    EXPECT_EQ(text, file->body) << link;
  }
  // MayOpen() takes plain paths as well as links. The last one holds an http address, but behind
  // another scheme, so finding http somewhere in it must not be enough.
  for (const auto& [link, may] : {std::pair<std::string, bool>{"https://a.org/x.mp4", true},
                                  {own, true},
                                  {"/dev/zero", false},
                                  {"concat:http://a.org", false}}) {
    EXPECT_EQ(KeptFiles::MayOpen(link), may) << link;
  }
}

TEST_F(WebTest, TakesNoEndlessAnswers) {
  std::ofstream(folder_ / "endless").close();
  std::filesystem::resize_file(folder_ / "endless", 600 << 20);  // takes no room on the disk
  auto endless = Do(Make<WebRequest>("GET", address_ + "/endless"));
  EXPECT_EQ(Result::ProcessingError, endless->result);
  EXPECT_EQ("it is too large", endless->error);
  // What had come in before the limit was reached is not left behind as half an answer.
  EXPECT_EQ("", endless->body);
}

TEST_F(WebTest, ALineThatHoldsPartOfAMessageLetsItsThreadRest) {
  // TLS has taken in a request and the beginning of the next one; the second never comes whole.
  SSL_CTX* tls = SSL_CTX_new(TLS_client_method());
  const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
  sockaddr_in to{.sin_family = AF_INET, .sin_port = htons(static_cast<uint16_t>(server_.port()))};
  to.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
  ASSERT_EQ(0, connect(socket, reinterpret_cast<sockaddr*>(&to), sizeof to));
  SSL* line = SSL_new(tls);
  SSL_set_fd(line, socket);
  ASSERT_EQ(1, SSL_connect(line));
  // Both records leave in one piece.
  BIO* together = BIO_new(BIO_s_mem());
  // From now on writes gather in memory while reads still come from the socket. The line takes
  // over this buffer and frees it with itself.
  SSL_set0_wbio(line, together);
  for (const std::string_view text : {"GET / HTTP/1.1\r\nHost: a\r\n\r\n", "GET / HT"})
    SSL_write(line, text.data(), static_cast<int>(text.size()));
  char* bytes;
  const long size = BIO_get_mem_data(together, &bytes);
  ASSERT_EQ(size, send(socket, bytes, static_cast<size_t>(size), 0));
  char answer[4096];
  // The answer to the first request shows that the server has read the piece, so the measuring
  // below starts with the half request already there.
  ASSERT_GT(SSL_read(line, answer, sizeof answer), 0);

  // clock() counts the processor time of the whole process, the server's threads included. A
  // thread that kept asking for the rest would use up most of the 0.3 s, while sleeping costs next
  // to nothing.
  auto worked = [] { return static_cast<double>(clock()) / CLOCKS_PER_SEC; };
  const double before = worked();
  std::this_thread::sleep_for(std::chrono::milliseconds(300));
  EXPECT_LT(worked() - before, 0.05) << "of 0.3 s";
  SSL_free(line);
  SSL_CTX_free(tls);
  // SSL_set_fd leaves the socket to its caller, so freeing the line doesn't close it.
  close(socket);
}

TEST_F(WebTest, AChannelTellsInItsOwnPumpAlone) {
  auto channel = Make<WebChannel>(web_);
  std::vector<std::string> told;
  channel->Opened.Listen([&] { told.push_back("open"); });
  channel->Message.Listen([&](const std::string& text) { told.push_back(text.substr(0, 30)); });
  channel->Closed.Listen([&](int code) { told.push_back("closed " + std::to_string(code)); });
  EXPECT_FALSE(channel->Open("nonsense"));
  // Sent before there is a connection, it is dropped and not kept for later: no echo of it is in
  // the list below.
  channel->Send("too early");
  ASSERT_TRUE(channel->Open("wss" + address_.substr(5) + "/ws", {{"Authorization", "Bearer x"}}));
  ASSERT_TRUE(Until([&] {
    channel->Pump();
    return told.size() == 2;
  }));
  channel->Send("one");
  channel->Send("longest");
  channel->Send("close 4001");
  ASSERT_TRUE(Until([&] {
    channel->Pump();
    return told.size() == 5;
  }));
  // The long echo is cut to 30 letters when noted. The close comes last, after the texts that were
  // sent before it.
  EXPECT_THAT(told, ElementsAre("open", "hello Bearer x", "one", std::string(30, 'a'), "closed 4001"));
}

TEST_F(WebTest, AChannelEndsWithTheCodeOfItsReason) {
  struct Case {
    std::string path, text;
    // 1009 stands for a message too big. 1006 means that no close was received, be it that the
    // line was cut or that it never opened.
    int code;
  } cases[] = {{"/ws", "long", 1009}, {"/ws", "close", 1006}, {"/nothing", "", 1006}};
  for (auto& [path, text, code] : cases) {
    SCOPED_TRACE(path + " " + text);
    auto channel = Make<WebChannel>(web_);
    std::vector<int> codes;
    channel->Closed.Listen([&](int how) { codes.push_back(how); });
    channel->Opened.Listen([&, text = text] { channel->Send(text); });
    channel->Open("wss" + address_.substr(5) + path);
    ASSERT_TRUE(Until([&] {
      channel->Pump();
      return !codes.empty();
    }));
    // Exactly one code, so the end is told once.
    EXPECT_THAT(codes, ElementsAre(code));
  }
  // An own close is told to the other side, and here to nobody.
  auto channel = Make<WebChannel>(web_);
  bool open = false, closed = false;
  channel->Opened.Listen([&] { open = true; });
  channel->Closed.Listen([&](int) { closed = true; });
  channel->Open("wss" + address_.substr(5) + "/ws");
  ASSERT_TRUE(Until([&] {
    channel->Pump();
    return open;
  }));
  // The channels above left their codes here. They are cleared on the loop because the echoes
  // write them there.
  loop_.DoAndWait([&] { codes_.clear(); });
  channel->Close();
  ASSERT_TRUE(Until([&] {
    channel->Pump();
    std::vector<int> codes;
    loop_.DoAndWait([&] { codes = codes_; });
    return codes == std::vector{1000};
  }));
  EXPECT_FALSE(closed);
}

// As when the display goes away: the program leaves from wherever it is.
[[noreturn]] void LeaveWhileANetworkThreadEncrypts() {
  static PerRun<std::unique_ptr<Web>> web;
  web->reset(new Web);  // the state of the run is there before
  static NetLoop& loop = (*web)->loop();
  // Puts itself on the loop again each time, so the network thread is still busy with OpenSSL when
  // the program leaves. It is static, like the loop, because it runs on after this function would
  // have gone.
  static std::function<void()> encrypt = [] {
    std::array<uint8_t, 16> bytes;
    for (int i = 0; i < 1000; ++i) RAND_bytes(bytes.data(), bytes.size());
    loop.Do(encrypt);
  };
  // Waits for the first round, so the encrypting has begun before the exit.
  loop.DoAndWait(encrypt);
  std::exit(0);
}

TEST(Web, ItsThreadsEndBeforeWhatTheyEncryptWith) {
  GTEST_FLAG_SET(death_test_style, "threadsafe");  // a program of its own, not half a copy of this one
  // Code 0 is the whole proof: a thread that used what is already taken down would end the program
  // by a signal instead.
  EXPECT_EXIT(LeaveWhileANetworkThreadEncrypts(), testing::ExitedWithCode(0), "");
}
