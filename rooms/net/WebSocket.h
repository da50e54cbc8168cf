#pragma once
#include <optional>

#include "rooms/net/NetLine.h"
#include "rooms/net/WebFrames.h"

// A WebSocket once its handshake is done, on either side. Belongs to one loop at a time.
class WebSocket final : NetLine::Owner, public std::enable_shared_from_this<WebSocket> {
 public:
  static constexpr int NoCode = 1005, Broken = 1006;
  class Listener {
   public:
    virtual void OnText(std::string_view) {}  // both are gone after the call
    virtual void OnBytes(std::string_view) {}
    virtual void OnPong() {}
    virtual void OnDrained() {}
    // The other side closed it, or it broke: the last call. Never after Close.
    virtual void OnClosed(int code, std::string_view reason) = 0;

   protected:
    ~Listener() = default;
  };

  WebSocket(std::unique_ptr<NetLine> line, bool asServer, size_t limit, std::string alreadyRead = {});
  void Join(NetLoop& loop, Listener& listener);
  void Leave() { line_->Leave(); }
  void Allow(size_t limit) { reader_.Allow(limit); }  // the largest message, from the next one on

  void Send(std::string_view payload, WebFrames::Kind kind = WebFrames::Bytes);
  void Ping() { Send({}, WebFrames::Ping); }
  // Says goodbye, waits up to 2 s for the answer, and tells the listener nothing more.
  void Close(int code, std::string_view reason = {});
  void Cut();
  bool open() const { return listener_ && line_->open(); }
  NetLine& line() { return *line_; }

 private:
  void OnData(std::span<char> bytes) override;
  void OnDrained() override;
  void OnEnd(NetLine::End how) override;
  bool Take(WebFrames::Kind kind, std::string_view payload);
  void Answer(std::string_view ping);
  void StayForNow();
  void Tell(int code, std::string_view reason);

  std::unique_ptr<NetLine> line_;
  Listener* listener_ = nullptr;
  NetLoop* home_ = nullptr;
  WebFrames::Reader reader_;
  std::string early_;
  std::optional<std::string> unanswered_;  // the latest ping that came while much was unsent
  bool asServer_, closing_ = false;
};
