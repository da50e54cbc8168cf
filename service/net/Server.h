#pragma once
#include <atomic>
#include <filesystem>

#include "rooms/net/WebSocket.h"
#include "service/net/Certificate.h"
#include "service/net/HeldBytes.h"
#include "service/net/Http.h"
#include "service/net/WorkPool.h"

// The network of the service: one port for everything. Plain requests are answered on worker threads; WebSockets
// are handed, by path, to whoever serves them.
class Server {
 public:
  struct Settings {
    std::string address = "127.0.0.1";
    int port = 0;                  // 0: any that is free
    std::filesystem::path folder;  // holds the certificate, and what large requests bring
    bool plain = false;            // without TLS: only on this machine
    bool proxy = false;            // one on this machine passes requests on, and says in X-Forwarded-For who asks
    std::string site = {};         // see HttpRequest
    bool forBrowsers = false;      // a second port, plain and for this machine alone, since browsers warn of the first
  };
  using Answer = std::function<HttpResponse(const HttpRequest&)>;
  // Gets the socket on a thread of the network, between two loops: it joins one of its own.
  // `asStranger` counts for its network, until it is known whose it is.
  using Welcome =
      std::function<void(std::shared_ptr<WebSocket>, const HttpRequest&, const std::shared_ptr<void>& asStranger)>;

  // Plain connections that one network may hold, since each takes memory: a whole school may have one address. And as
  // many WebSockets of people who haven't said who they are.
  static constexpr size_t MostOfNetwork = 4000;

  explicit Server(Answer answer);
  Server(const Server&) = delete;
  ~Server();
  static constexpr size_t MostUnread = 256 << 20;  // bytes of large answers for which one asker may ask at once
  // These three before Open.
  void Serve(const std::string& path, size_t largestMessage, Welcome welcome);
  // Asked before a large body is taken, by the head and the body's length. A refusal turns it down.
  struct Admission {
    std::optional<HttpResponse> refusal = {};
    std::shared_ptr<void> counted = {};  // as long as the body is here
  };
  std::function<Admission(const HttpRequest& head, size_t length)> admit = [](const HttpRequest&, size_t) {
    return Admission();
  };
  struct Effort {
    bool slow = false;       // takes long enough to need threads of its own, so that nobody else waits for it
    bool documents = false;  // the same, for reading what people upload: sign-ins are slow as well
    size_t bytes = 0;        // the memory it may take, if that is much
    std::string who = {};    // whose it is, if that is known; else it counts for the address
  };
  std::function<Effort(const HttpRequest&)> effort = [](const HttpRequest&) { return Effort(); };

  // Answers what went wrong, or nothing.
  std::string Open(const Settings& settings);
  int port() const { return port_; }
  int portForBrowsers() const { return portForBrowsers_; }
  void Close();  // takes no more, and ends every plain connection

 private:
  friend class HttpConnection;
  struct Door;
  struct Entrance;
  struct Path {
    size_t largestMessage;
    Welcome welcome;
  };
  std::string Listen(const std::string& address, int& port, bool forBrowsers);

  Answer answer_;
  std::map<std::string, Path, std::less<>> paths_;
  Certificate certificate_;
  std::filesystem::path folder_;
  std::string site_;
  bool plain_ = false, proxy_ = false;
  int port_ = 0, portForBrowsers_ = 0;
  std::vector<std::unique_ptr<Door>> doors_;
  std::vector<std::unique_ptr<Entrance>> entrances_;  // served by the first door
  std::unique_ptr<WorkPool> quick_, slow_, documents_;
  // Large answers that people haven't read yet. Those beyond the limit wait on the disk.
  static constexpr size_t MostHeld = 16 << 20;
  std::atomic<size_t> held_ = 0;
  HeldBytes unread_;                       // all of them, by who has asked
  static constexpr size_t Huge = 8 << 20;  // after texts of this size, memory is given back to the system
  std::atomic<bool> hadHuge_ = false;
  HeldBytes strangers_;  // WebSockets, by network
  HeldBytes sending_;    // requests that are still arriving, by who sends them
};
