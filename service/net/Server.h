#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <filesystem>

#include "rooms/net/WebSocket.h"
#include "service/net/Certificate.h"
#include "service/net/Http.h"

// The network of the service: one port for everything. Plain requests are answered on worker threads; WebSockets
// are handed, by path, to whoever serves them.
class Server {
 public:
  struct Settings {
    std::string address = "127.0.0.1";
    int port = 0;                  // 0: any that is free
    std::filesystem::path folder;  // holds the certificate
    bool plain = false;            // without TLS: only on this machine
  };
  using Answer = std::function<HttpResponse(const HttpRequest&)>;
  // Gets the socket on a thread of the network, between two loops: it joins one of its own.
  using Welcome = std::function<void(std::shared_ptr<WebSocket>, const HttpRequest&)>;

  explicit Server(Answer answer);
  Server(const Server&) = delete;
  ~Server();
  void Serve(const std::string& path, size_t largestMessage, Welcome welcome);  // before Open

  // Answers what went wrong, or nothing.
  std::string Open(const Settings& settings);
  int port() const { return port_; }
  void Close();  // takes no more, and ends every plain connection

 private:
  friend class HttpConnection;
  struct Door;
  struct Path {
    size_t largestMessage;
    Welcome welcome;
  };
  std::string Listen(const Settings& settings);
  void Work();
  void Do(std::function<void()> work);

  Answer answer_;
  std::map<std::string, Path, std::less<>> paths_;
  Certificate certificate_;
  bool plain_ = false;
  int port_ = 0, listener_ = -1;
  std::vector<std::unique_ptr<Door>> doors_;

  std::mutex lock_;
  std::condition_variable more_;
  std::deque<std::function<void()>> waiting_;  // under the lock, as is the next
  bool closing_ = false;
  std::vector<std::thread> workers_;
};
