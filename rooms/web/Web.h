#pragma once
#include <atomic>
#include <filesystem>

#include "rooms/net/NetLoop.h"

struct ssl_ctx_st;
class Transfers;
class WebRequest;

// The program's way out: the threads that its requests, sockets and rooms share, and whom they trust. What comes
// back reaches the main thread in `Pump`, once a frame.
class Web {
 public:
  struct Address {
    bool secure = false;
    std::string host, path;  // the path with its query
    int port = 0;            // 0: the address makes no sense
  };
  Web();
  Web(const Web&) = delete;
  ~Web();  // after everything that uses it

  // From now on this address ("https://127.0.0.1:8443") must show exactly this certificate. Everybody else is
  // judged by the authorities that the system knows.
  void Trust(std::string_view address, const std::filesystem::path& certificate);

  // Links come from strangers. While our own service lies out in the world, they don't lead into the network here.
  void SetHome(std::string_view address);
  bool MayReach(const Address& place, const std::string& ip);  // asked as soon as a line to it stands

  void Pump();
  void Post(std::function<void()> work);       // from any thread: runs in the next Pump
  static bool HasNetwork();                    // any at all, not whether it leads anywhere
  static inline std::atomic<double> Pace = 1;  // for tests: patience ends so many times as soon

  // A stream to a host, through the proxy if the system names one. On the network thread comes the socket, or -1
  // and what went wrong.
  enum class Problem { None, Address, Name, Connect };
  using Opened = std::function<void(int socket, Problem problem, std::string error)>;
  void OpenStream(const std::string& host, int port, Opened opened);

  static Address Parse(std::string_view url);  // http, https, ws and wss
  ssl_ctx_st* TlsFor(const Address& address);  // lives as long as this
  void Secure(void* curl, const std::string& url);
  NetLoop& loop() { return loop_; }
  Transfers& transfers() { return *transfers_; }

  // Running requests, for the main thread.
  std::unordered_map<uint64_t, WebRequest*> requests;
  uint64_t lastRequest = 0;

 private:
  struct Trusted {
    std::string certificate;
    ssl_ctx_st* context = nullptr;
  };
  static std::string Place(const Address& address) { return address.host + ":" + std::to_string(address.port); }

  std::mutex lock_;
  std::vector<std::function<void()>> posted_;  // under the lock, as is the next
  std::map<std::string, Trusted> trusted_;     // by host and port
  std::string home_;                           // the same
  bool homeIsOutside_ = false;                 // when it was last reached
  std::vector<ssl_ctx_st*> replaced_;
  ssl_ctx_st* everybody_ = nullptr;
  NetLoop loop_{"quelt-net"};
  std::unique_ptr<Transfers> transfers_;
};
