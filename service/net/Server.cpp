/*
 * Listens on one or two ports and spreads the accepted connections over a few event loops. Open
 * makes the listening sockets, then the loops and worker pools, and only then lets the first loop
 * watch the listeners. From there a socket goes to the next door in turn, which wraps it into a
 * connection and counts it by network. A door's connections and counts are touched on its own
 * loop, so they need no lock; Close may clear them because it has stopped the loops.
 */
#include "service/net/Server.h"

#include <arpa/inet.h>
#include <malloc.h>
#include <netdb.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <unistd.h>

#include <unordered_map>
#include <unordered_set>

#include "base/Log.h"
#include "service/net/HttpConnection.h"

// A loop that shakes hands and speaks HTTP.
struct Server::Door {
  Server& server;
  std::unordered_set<std::shared_ptr<HttpConnection>> connections;
  std::unordered_map<std::string, size_t> from;  // how many of each network
  NetLoop loop{"quelt-door"};

  explicit Door(Server& owner) : server(owner) {
    loop.Do([this] { CheckAll(); });
  }
  // Sets its own next run first, and so comes round each second. A connection whose Check fails
  // leaves the count of its network too, and a count of zero is erased so that the map doesn't
  // grow with old networks.
  void CheckAll() {
    loop.After(1, [this] { CheckAll(); });
    // The exchange clears the flag, so one door alone does the trimming.
    if (server.hadHuge_.exchange(false)) malloc_trim(0);
    double now = NetLoop::Now();
    std::erase_if(connections, [&](const auto& connection) {
      if (connection->Check(now)) return false;
      if (const auto own = from.find(connection->network()); --own->second == 0) from.erase(own);
      return true;
    });
  }
  void Add(int socket, bool forBrowsers) {
    auto line = std::make_unique<NetLine>(socket, forBrowsers ? nullptr : server.certificate_.context(), true);
    auto connection = std::make_shared<HttpConnection>(server, loop, std::move(line), forBrowsers);
    size_t& own = from[connection->network()];
    // The limit is split among the doors: with 4 of them, each takes 1000 from one network. A
    // connection turned down here is neither counted nor begun.
    if (own >= MostOfNetwork / server.doors_.size() && !connection->IsHere()) return;
    ++own;
    connections.insert(connection);
    connection->Begin();
  }
};

// Accepts connections and spreads them over the doors.
struct Server::Entrance final : NetLoop::Watcher {
  Server& server;
  const int listener;
  const bool forBrowsers;
  size_t next = 0;

  Entrance(Server& owner, int socket, bool browsers) : server(owner), listener(socket), forBrowsers(browsers) {}
  ~Entrance() { close(listener); }
  void OnReady(bool, bool) override {
    for (int i = 0; i < 64; ++i) {
      int socket = accept4(listener, nullptr, nullptr, SOCK_NONBLOCK | SOCK_CLOEXEC);
      if (socket < 0) {
        // Other errors, such as an empty queue, just end this round. When descriptors or memory
        // run out, the waiting connection stays in the queue and the listener stays readable, so
        // watching on would spin the loop.
        if (errno != EMFILE && errno != ENFILE && errno != ENOBUFS && errno != ENOMEM) return;
        Log::Warning("[Server] The system gives no more connections; taking none for a second.");
        NetLoop& loop = server.doors_[0]->loop;
        loop.Unwatch(listener, *this);
        loop.After(1, [this, &loop] { loop.Watch(listener, *this, false); });
        return;
      }
      Door& door = *server.doors_[next++ % server.doors_.size()];
      door.loop.Do([&door, socket, browsers = forBrowsers] { door.Add(socket, browsers); });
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
  proxy_ = settings.proxy;
  folder_ = settings.folder;
  site_ = settings.site;
  if (!plain_) {
    if (std::string problem = certificate_.Open(settings.folder); !problem.empty()) return problem;
  }
  port_ = settings.port;
  if (std::string problem = Listen(settings.address, port_, false); !problem.empty()) return problem;
  // Listen has put the real port into port_ by now, so this works for port 0 as well.
  if (settings.forBrowsers) {
    portForBrowsers_ = port_ + 1;  // the same after a restart, if it can be: letters name it
    if (!Listen("127.0.0.1", portForBrowsers_, true).empty()) {
      portForBrowsers_ = 0;
      if (std::string problem = Listen("127.0.0.1", portForBrowsers_, true); !problem.empty()) return problem;
    }
  }

  // Each connection takes a descriptor, so the soft limit is raised to the hard one. If that
  // fails, the old limit stays.
  rlimit files;
  if (getrlimit(RLIMIT_NOFILE, &files) == 0 && files.rlim_cur < files.rlim_max) {
    files.rlim_cur = files.rlim_max;
    setrlimit(RLIMIT_NOFILE, &files);
  }
  // The count of cores may be reported as 0, hence the minimum. With 16 cores there are 4 doors
  // and 8 threads in each of the two later pools; with 2 cores, 1 door and 2 threads.
  int cores = std::max(2, static_cast<int>(std::thread::hardware_concurrency()));
  for (int i = 0; i < std::clamp(cores / 4, 1, 4); ++i) doors_.push_back(std::make_unique<Door>(*this));
  quick_ = std::make_unique<WorkPool>(16);  // many, since what they mostly wait for is the disk
  slow_ = std::make_unique<WorkPool>(std::clamp(cores / 2, 2, 8));
  documents_ = std::make_unique<WorkPool>(std::clamp(cores / 2, 2, 8));
  NetLoop& loop = doors_[0]->loop;
  // Comes last, since an accepted socket needs the doors at once. Clients who connect earlier wait
  // in the queue of the listening socket.
  loop.DoAndWait([&] {
    for (auto& entrance : entrances_) loop.Watch(entrance->listener, *entrance, false);
  });
  return {};
}

std::string Server::Listen(const std::string& address, int& port, bool forBrowsers) {
  addrinfo wanted{.ai_flags = AI_NUMERICHOST | AI_PASSIVE, .ai_socktype = SOCK_STREAM}, *found = nullptr;
  std::string name = std::to_string(port);
  if (getaddrinfo(address.c_str(), name.c_str(), &wanted, &found) != 0) {
    return "\"" + address + "\" is no address of this machine";
  }
  std::unique_ptr<addrinfo, void (*)(addrinfo*)> keep(found, freeaddrinfo);
  bool here = found->ai_family == AF_INET
                  ? ntohl(reinterpret_cast<sockaddr_in*>(found->ai_addr)->sin_addr.s_addr) >> 24 == 127
                  : IN6_IS_ADDR_LOOPBACK(&reinterpret_cast<sockaddr_in6*>(found->ai_addr)->sin6_addr);
  if (plain_ && !here) return "without TLS it listens on this machine's own address alone (127.0.0.1)";

  // The entrance owns the socket from here on, so each early return below closes it.
  auto entrance = std::make_unique<Entrance>(
      *this, socket(found->ai_family, SOCK_STREAM | SOCK_NONBLOCK | SOCK_CLOEXEC, 0), forBrowsers);
  int on = 1;
  setsockopt(entrance->listener, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
  if (bind(entrance->listener, found->ai_addr, found->ai_addrlen) != 0 || listen(entrance->listener, 1024) != 0) {
    int failure = errno;
    if (failure == EADDRINUSE) return "port " + name + " is taken by another program";
    if (failure == EACCES) return "port " + name + " may not be used by this account";
    return "cannot listen on " + address + " port " + name + ": " + strerror(failure);
  }
  // For port 0 the system has chosen one; the caller gets it through the reference.
  sockaddr_storage own;
  socklen_t size = sizeof own;
  getsockname(entrance->listener, reinterpret_cast<sockaddr*>(&own), &size);
  port = ntohs(own.ss_family == AF_INET ? reinterpret_cast<sockaddr_in&>(own).sin_port
                                        : reinterpret_cast<sockaddr_in6&>(own).sin6_port);
  entrances_.push_back(std::move(entrance));
  return {};
}

// The order matters: the loops stop first, then the pools wait for the work they have begun while
// the doors still exist, and the connections go before the loops they refer to. A second call, as
// from the destructor, finds nothing left to do.
void Server::Close() {
  for (auto& door : doors_) door->loop.Stop();
  documents_.reset();
  slow_.reset();
  quick_.reset();
  for (auto& door : doors_) door->connections.clear();
  doors_.clear();
  entrances_.clear();
}
