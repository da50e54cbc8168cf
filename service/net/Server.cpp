#include "service/net/Server.h"

#include <arpa/inet.h>
#include <netdb.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <unordered_set>

#include "base/Log.h"
#include "service/net/HttpConnection.h"

// A loop that shakes hands and speaks HTTP. The first one also lets people in.
struct Server::Door final : NetLoop::Watcher {
  Server& server;
  std::unordered_set<std::shared_ptr<HttpConnection>> connections;
  size_t next = 0;
  NetLoop loop{"quelt-door"};

  explicit Door(Server& owner) : server(owner) {
    loop.Do([this] { CheckAll(); });
  }
  void CheckAll() {
    double now = NetLoop::Now();
    std::erase_if(connections, [now](const auto& connection) { return !connection->Check(now); });
    loop.After(1, [this] { CheckAll(); });
  }
  void Add(int socket) {
    auto line = std::make_unique<NetLine>(socket, server.certificate_.context(), true);
    auto connection = std::make_shared<HttpConnection>(server, loop, std::move(line));
    connections.insert(connection);
    connection->Begin();
  }
  void OnReady(bool, bool) override {
    for (int i = 0; i < 64; ++i) {
      int socket = accept4(server.listener_, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
      if (socket < 0) {
        if (errno != EMFILE && errno != ENFILE && errno != ENOBUFS && errno != ENOMEM) return;
        Log::Warning("[Server] The system gives no more connections; taking none for a second.");
        loop.Unwatch(server.listener_, *this);
        loop.After(1, [this] { loop.Watch(server.listener_, *this, false); });
        return;
      }
      Door& door = *server.doors_[next++ % server.doors_.size()];
      door.loop.Do([&door, socket] { door.Add(socket); });
    }
  }
};

Server::Server(Answer answer) : answer_(std::move(answer)) {}

Server::~Server() { Close(); }

void Server::Serve(const std::string& path, size_t largestMessage, Welcome welcome) {
  paths_.insert_or_assign(path, Path{largestMessage, std::move(welcome)});
}

std::string Server::Open(const Settings& settings) {
  plain_ = settings.plain;
  if (!plain_) {
    if (std::string problem = certificate_.Open(settings.folder); !problem.empty()) return problem;
  }
  if (std::string problem = Listen(settings); !problem.empty()) return problem;

  rlimit files;
  if (getrlimit(RLIMIT_NOFILE, &files) == 0 && files.rlim_cur < files.rlim_max) {
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
  }
  unsigned cores = std::max(2u, std::thread::hardware_concurrency());
  for (unsigned i = 0; i < std::clamp(cores / 4, 1u, 4u); ++i) doors_.push_back(std::make_unique<Door>(*this));
  // Many, since what they mostly wait for is the disk.
  for (int i = 0; i < 16; ++i) workers_.emplace_back([this] { Work(); });
  doors_[0]->loop.DoAndWait([this] { doors_[0]->loop.Watch(listener_, *doors_[0], false); });
  return {};
}

std::string Server::Listen(const Settings& settings) {
  addrinfo wanted{.ai_flags = AI_NUMERICHOST | AI_PASSIVE, .ai_socktype = SOCK_STREAM}, *found = nullptr;
  std::string port = std::to_string(settings.port);
  if (getaddrinfo(settings.address.c_str(), port.c_str(), &wanted, &found) != 0) {
    return "\"" + settings.address + "\" is no address of this machine";
  }
  std::unique_ptr<addrinfo, void (*)(addrinfo*)> keep(found, freeaddrinfo);
  bool here = found->ai_family == AF_INET
                  ? ntohl(reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr.s_addr) >> 24 == 127
                  : IN6_IS_ADDR_LOOPBACK(&reinterpret_cast<sockaddr_in6*>(found->ai_addr)->sin6_addr);
  if (plain_ && !here) return "without TLS it listens on this machine's own address alone (127.0.0.1)";

  listener_ = socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0);
  int on = 1;
  setsockopt(listener_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  if (bind(listener_, found->ai_addr, found->ai_addrlen) != 0 || listen(listener_, 1024) != 0) {
    int failure = errno;
    close(std::exchange(listener_, -1));
    if (failure == EADDRINUSE) return "port " + port + " is taken by another program";
    if (failure == EACCES) return "port " + port + " may not be used by this account";
    return "cannot listen on " + settings.address + " port " + port + ": " + strerror(failure);
  }
  sockaddr_storage own;
  socklen_t size = sizeof own;
  getsockname(listener_, reinterpret_cast<sockaddr*>(&own), &size);
  port_ = ntohs(own.ss_family == AF_INET ? reinterpret_cast<sockaddr_in&>(own).sin_port
                                         : reinterpret_cast<sockaddr_in6&>(own).sin6_port);
  return {};
}

void Server::Close() {
  for (auto& door : doors_) door->loop.Stop();
  {
    std::lock_guard hold(lock_);
    closing_ = true;
  }
  more_.notify_all();
  for (auto& worker : workers_) worker.join();
  workers_.clear();
  for (auto& door : doors_) door->connections.clear();
  doors_.clear();
  if (listener_ >= 0) close(std::exchange(listener_, -1));
}

void Server::Do(std::function<void()> work) {
  {
    std::lock_guard hold(lock_);
    waiting_.push_back(std::move(work));
  }
  more_.notify_one();
}

void Server::Work() {
  while (true) {
    std::function<void()> work;
    {
      std::unique_lock hold(lock_);
      more_.wait(hold, [this] { return closing_ || !waiting_.empty(); });
      if (closing_) return;
      work = std::move(waiting_.front());
      waiting_.pop_front();
    }
    work();
  }
}
