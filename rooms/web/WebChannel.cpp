/*
 * Joins a WebSocket on the network thread to events on the caller's thread. Side lives with the
 * socket and queues what happens there; Pump takes from the queue and raises Opened, Message and
 * Closed. Send and Close go the other way, as work for the loop that holds Side by a shared
 * pointer and so may outlive the channel.
 */
#include "rooms/web/WebChannel.h"

// The half on the network thread.
struct WebChannel::Side final : WebSocket::Listener, std::enable_shared_from_this<Side> {
  struct Item {
    enum { OpenedNow, Text, ClosedNow } kind;
    std::string text;
    int code = 0;
  };
  explicit Side(NetLoop& network) : loop(network) {}

  void Put(Item item) {
    std::lock_guard hold(lock);
    items.push_back(std::move(item));
  }
  void Live(Dial::Outcome outcome) {
    if (!outcome.socket) return Put({Item::ClosedNow, {}, WebSocket::Broken});
    socket = std::move(outcome.socket);
    // Close may come while the dial is still under way. Its work then finds no socket to close, so
    // the late one is cut here.
    if (closed) return std::exchange(socket, nullptr)->Cut();
    socket->Join(loop, *this);
    heard = NetLoop::Now();
    Put({Item::OpenedNow});
    KeepAlive();
  }
  void KeepAlive() {
    // The weak pointer lets Side die while a timer is pending. With silence since second 0, the
    // checks at 20 and 40 send a ping, and the one at 60 finds more than 45 seconds and reports
    // Broken.
    loop.After(PingEvery, [self = weak_from_this()] {
      auto side = self.lock();
      if (!side || !side->socket || !side->socket->open()) return;
      if (NetLoop::Now() - side->heard > Patience) {
        std::exchange(side->socket, nullptr)->Cut();
        return side->Put({Item::ClosedNow, {}, WebSocket::Broken});
      }
      side->socket->Ping();
      side->KeepAlive();
    });
  }
  void OnText(std::string_view text) override {
    heard = NetLoop::Now();
    Put({Item::Text, std::string(text)});
  }
  void OnPong() override { heard = NetLoop::Now(); }
  void OnClosed(int code, std::string_view) override {
    socket = nullptr;
    Put({Item::ClosedNow, {}, code == WebSocket::NoCode ? 1000 : code});
  }

  NetLoop& loop;
  std::shared_ptr<WebSocket> socket;
  double heard = 0;
  std::atomic<bool> closed = false;
  std::mutex lock;
  std::deque<Item> items;  // under the lock
};

bool WebChannel::Open(const std::string& url, const Dial::Headers& headers) {
  Expect(!side_ && !ended_, "A channel serves one connection: " + url);
  if (!Web::Parse(url).port) return false;
  side_ = std::make_shared<Side>(web_.loop());
  Dial::Open(web_, url, headers, LargestMessage,
             [side = side_](Dial::Outcome outcome) { side->Live(std::move(outcome)); });
  return true;
}

void WebChannel::Send(std::string text) {
  if (!side_ || text.empty()) return;
  web_.loop().Do([side = side_, text = std::move(text)] {
    if (side->socket && side->socket->open()) side->socket->Send(text, WebFrames::Text);
  });
}

void WebChannel::Close() {
  ended_ = true;
  if (!side_) return;
  side_->closed = true;
  web_.loop().Do([side = std::move(side_)] {
    if (side->socket) std::exchange(side->socket, nullptr)->Close(1000);
  });
  side_ = nullptr;
}

void WebChannel::Pump() {
  std::shared_ptr<Side> side = side_;
  // A handler may call Close, which empties `side_`; the loop then ends and the rest stays
  // unheard. Items are taken one at a time, so that handlers run without the lock.
  while (side && side == side_ && !ended_) {
    Side::Item item;
    {
      std::lock_guard hold(side->lock);
      if (side->items.empty()) return;
      item = std::move(side->items.front());
      side->items.pop_front();
    }
    switch (item.kind) {
      case Side::Item::OpenedNow: Opened(); break;
      case Side::Item::Text: Message(item.text); break;
      case Side::Item::ClosedNow:
        ended_ = true;
        Closed(item.code);
        break;
    }
  }
}
