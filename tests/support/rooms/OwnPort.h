#pragma once
#include <netinet/in.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/Log.h"

// A port of this machine that no other test is given while this lasts, also when nobody listens there for a while.
class OwnPort {
 public:
  OwnPort() {
    const int on = 1;
    setsockopt(socket_, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);  // whoever listens there says the same
    sockaddr_in address{.sin_family = AF_INET};
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t size = sizeof address;
    auto* place = reinterpret_cast<sockaddr*>(&address);
    Expect((bind(socket_, place, size) | getsockname(socket_, place, &size)) == 0, "No port is free");
    number = ntohs(address.sin_port);
  }
  OwnPort(const OwnPort&) = delete;
  ~OwnPort() { close(socket_); }
  int number = 0;

 private:
  const int socket_ = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
};
