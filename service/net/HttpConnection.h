#pragma once
#include "service/net/HttpReader.h"
#include "service/net/Server.h"

// One connection that speaks HTTP: reads a request, has it answered by a worker, writes the answer, and begins
// again or becomes a WebSocket.
class HttpConnection final : NetLine::Owner, public std::enable_shared_from_this<HttpConnection> {
 public:
  HttpConnection(Server& server, NetLoop& loop, std::unique_ptr<NetLine> line, bool forBrowsers);
  ~HttpConnection();
  void Begin();
  const std::string& network() const { return network_; }
  bool IsHere() const;  // it comes from this machine, as all do behind a proxy
  // Ends what takes too long. False once there is nothing left of it.
  bool Check(double now);

 private:
  enum class Phase { Opening, Reading, Working, Writing, Leaving, Over };  // Working: others are, for it
  static constexpr size_t Part = 256 << 10;                                // of a large answer
  // Goes out in parts, so that whoever reads slowly, or not at all, takes little memory. It waits on the disk where
  // those in memory are many.
  struct LargeAnswer {
    LargeAnswer(Server& owner, std::string body, std::shared_ptr<void> counts);
    LargeAnswer(const LargeAnswer&) = delete;
    ~LargeAnswer();
    const size_t size;
    std::string text;
    std::shared_ptr<Upload> file;  // or this holds it
    const std::shared_ptr<void> counted;
    Server& server;
  };
  void OnOpen() override;
  void OnData(std::span<char> bytes) override;
  void OnDrained() override;
  void OnEnd(NetLine::End) override { phase_ = Phase::Over; }

  void Read(std::string_view bytes);
  void Enter(Phase phase);
  std::string AskerOf(const HttpRequest& request) const;  // the network
  void AskAdmission();
  bool CountArriving();
  void Ask(HttpRequest request);
  static void SendFrom(Server& server, NetLoop& loop, std::weak_ptr<HttpConnection> self, const std::string& who,
                       HttpRequest request, HttpResponse response);  // from any thread
  bool BecomeWebSocket(const HttpRequest& request);
  void Respond(const HttpRequest& request, HttpResponse response, std::shared_ptr<LargeAnswer> large = nullptr);
  void Refuse(int status);
  bool OpenFile(const HttpRequest& request, HttpResponse& response, size_t& length);
  void Done();

  Server& server_;
  NetLoop& loop_;
  std::unique_ptr<NetLine> line_;
  HttpReader reader_;
  std::string rest_;                // came too early: part of the next request
  std::shared_ptr<void> arriving_;  // counts while the body isn't whole
  const std::string from_, network_;
  const bool forBrowsers_;
  bool keepAlive_ = true;
  Phase phase_ = Phase::Opening;
  double since_;
  size_t moved_ = 0, seen_ = 0;  // bytes of this phase, and those that the last check saw
  int file_ = -1;
  size_t fileAt_ = 0, fileEnd_ = 0;
  std::shared_ptr<LargeAnswer> large_;  // on its way out
  size_t largeAt_ = 0;
};
