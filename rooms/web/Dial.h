#pragma once
#include "rooms/net/WebSocket.h"
#include "rooms/web/Web.h"

// Opens a WebSocket: stream, TLS, handshake. Everything of it happens on the network thread.
struct Dial {
  struct Outcome {
    std::shared_ptr<WebSocket> socket;  // between loops: it still has to join one
    Web::Problem problem = Web::Problem::None;
    std::string error;
  };
  using Headers = std::vector<std::pair<std::string, std::string>>;
  // Gives up after 15 s. `done` comes once, on the network thread.
  static void Open(Web& web, const std::string& url, const Headers& headers, size_t largestMessage,
                   std::function<void(Outcome)> done);
};
