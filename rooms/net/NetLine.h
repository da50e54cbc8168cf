#pragma once
#include <span>
#include <string>
#include <string_view>

#include "rooms/net/NetLoop.h"

struct ssl_st;
struct ssl_ctx_st;

// One connection, with or without TLS. Nothing here ever waits: what the socket doesn't take at once is kept and
// goes out when it can. Belongs to one loop at a time. To end one inside its own callbacks, Bury it. A callback that
// throws ends this line alone.
class NetLine final : NetLoop::Watcher {
 public:
  enum class End { Closed, Failed };
  class Owner {
   public:
    virtual void OnOpen() {}                         // connected, TLS included
    virtual void OnData(std::span<char> bytes) = 0;  // his to change, gone after the call
    virtual void OnDrained() {}                      // everything written has been taken by the system
    virtual void OnEnd(End how) = 0;                 // the other side ended it; called once, never after Cut

   protected:
    ~Owner() = default;
  };

  // Takes over a socket that is connected or still connecting.
  NetLine(int socket, ssl_ctx_st* tls, bool asServer, const std::string& host = {});
  NetLine(const NetLine&) = delete;
  ~NetLine();

  void Join(NetLoop& loop, Owner& owner);
  void Leave();                            // it may then join another loop
  NetLoop* loop() const { return loop_; }  // none while between two of them

  void Write(std::string_view bytes);
  size_t Unsent() const { return unsent_.size() - sent_; }
  uint64_t taken() const { return taken_; }  // bytes that the system has taken so far
  void Pause(bool reading);                  // reads no more, until told so
  void Feed(std::span<char> bytes);          // to the owner, as if they had just come
  void Finish();  // ends it once everything is out and the other side has closed; Cut it if that takes long
  void Cut();     // ends it at once
  bool open() const { return socket_ >= 0 && ready_; }
  const std::string& error() const { return error_; }
  std::string Peer() const;  // its address as text

  static void KeepSmallPacketsMoving(int socket);

 private:
  void OnReady(bool read, bool write) override;
  void Work(bool read, bool write);
  template <class F>
  void Guard(F work);
  void Shake();
  void Read();
  void Send();
  void Linger();
  void Update();
  void EndWith(End how);
  std::string Reason() const;

  int socket_;
  ssl_st* tls_ = nullptr;
  NetLoop* loop_ = nullptr;
  Owner* owner_ = nullptr;
  std::string unsent_, error_;
  size_t sent_ = 0;
  uint64_t taken_ = 0;
  bool asServer_, connecting_ = true, ready_ = false, paused_ = false, finishing_ = false, lingering_ = false;
  bool wantsWrite_ = false, owed_ = false, watchesRead_ = true, watchesWrite_ = false;
};
