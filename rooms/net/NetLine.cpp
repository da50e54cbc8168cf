/*
 * Moves the bytes of one socket, plain or through OpenSSL, between an event loop and an owner.
 * Readiness enters at OnReady, and Work then settles the connect, the handshake, the sending of
 * queued bytes and the reading, in that order. Write tries the system at once and leaves the rest
 * in unsent_ for Send. Flags such as owed_ and wantsWrite_ decide what is watched, and Update
 * turns them into a call to the loop. Join must come before all of this, since it sets both loop
 * and owner.
 */
#include "rooms/net/NetLine.h"

#include <arpa/inet.h>
#include <netinet/tcp.h>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <sys/socket.h>
#include <unistd.h>

#include "base/Waiting.h"

NetLine::NetLine(int socket, ssl_ctx_st* tls, bool asServer, const std::string& host)
    : socket_(socket), asServer_(asServer) {
  KeepSmallPacketsMoving(socket);
  if (!tls) return;
  tls_ = SSL_new(tls);
  SSL_set_fd(tls_, socket);
  // Write may fail on the caller's buffer and Send then retries from unsent_, at another address,
  // which OpenSSL refuses without the moving buffer mode.
  SSL_set_mode(tls_, SSL_MODE_ENABLE_PARTIAL_WRITE | SSL_MODE_ACCEPT_MOVING_WRITE_BUFFER | SSL_MODE_RELEASE_BUFFERS);
  // With read-ahead OpenSSL may take more from the socket than it hands out, hence the checks of
  // SSL_has_pending wherever reading stops or resumes.
  SSL_set_read_ahead(tls_, 1);
  if (asServer) {
    SSL_set_accept_state(tls_);
  } else {
    SSL_set_connect_state(tls_);
    in6_addr address;
    bool number = inet_pton(AF_INET, host.c_str(), &address) == 1 || inet_pton(AF_INET6, host.c_str(), &address) == 1;
    if (number) {
      X509_VERIFY_PARAM_set1_ip_asc(SSL_get0_param(tls_), host.c_str());
    } else {
      SSL_set_tlsext_host_name(tls_, host.c_str());
      SSL_set1_host(tls_, host.c_str());
    }
    SSL_set_verify(tls_, SSL_VERIFY_PEER, nullptr);
  }
}

NetLine::~NetLine() { Cut(); }

// Turns off Nagle's algorithm, which holds back a small write while earlier bytes are
// unacknowledged.
void NetLine::KeepSmallPacketsMoving(int socket) {
  int on = 1;
  setsockopt(socket, IPPROTO_TCP, TCP_NODELAY, &on, sizeof on);
}

void NetLine::Join(NetLoop& loop, Owner& owner) {
  loop_ = &loop;
  owner_ = &owner;
  watchesRead_ = !paused_;
  owed_ = !paused_ && tls_ && ready_ && SSL_has_pending(tls_);
  watchesWrite_ = connecting_ || wantsWrite_ || owed_ || Unsent();
  loop.Watch(socket_, *this, watchesWrite_);
  // Watch always asks for reading, so a paused line takes that back.
  if (paused_) loop.Change(socket_, *this, false, watchesWrite_);
}

// Keeps the owner and the queue, so that a later Join goes on where this one stopped.
void NetLine::Leave() {
  if (loop_ && socket_ >= 0) loop_->Unwatch(socket_, *this);
  loop_ = nullptr;
}

void NetLine::Write(std::string_view bytes) {
  if (socket_ < 0 || finishing_) return;
  // Bytes may go straight out only when none are queued, or they would overtake those.
  if (ready_ && !Unsent()) {
    // The usual case: the system takes it all, and nothing is copied.
    while (!bytes.empty()) {
      ssize_t taken = tls_ ? SSL_write(tls_, bytes.data(), static_cast<int>(std::min<size_t>(bytes.size(), 1 << 30)))
                           : send(socket_, bytes.data(), bytes.size(), MSG_NOSIGNAL);
      if (taken <= 0) break;
      bytes.remove_prefix(static_cast<size_t>(taken));
      taken_ += static_cast<uint64_t>(taken);
    }
    if (bytes.empty()) return;
    // Failures show when it is tried again, outside the caller's own work.
    if (tls_) ERR_clear_error();
  }
  // The sent front is dropped only when it is more than half: with 100 bytes held and 60 sent, 40
  // are moved; with 40 sent, none.
  if (sent_ > unsent_.size() / 2) unsent_.erase(0, std::exchange(sent_, 0));
  unsent_ += bytes;
  Update();
}

void NetLine::Pause(bool paused) {
  paused_ = paused;
  // The loop doesn't wake for bytes that TLS has already read from the socket. It does wake when the socket can be
  // written.
  owed_ = !paused && tls_ && SSL_has_pending(tls_);
  Update();
}

void NetLine::Finish() {
  if (socket_ < 0) return;
  // From here on Write ignores new bytes, and Send goes on to Linger once the queue is empty.
  finishing_ = true;
  if (!ready_)
    Cut();
  else if (!Unsent())
    Linger();
}

// Closing while the other side still sends would throw away what it hasn't read of us.
void NetLine::Linger() {
  lingering_ = true;
  if (tls_) SSL_shutdown(tls_);
  ERR_clear_error();
  shutdown(socket_, SHUT_WR);
  // Even a paused line must read now, since the end of the other side's stream is what leads Read
  // to EndWith.
  paused_ = false;
  Update();
}

// A second call does nothing, as socket_ is then -1. Unwatching comes before close, because the
// system may give the same number to a new socket right after. The owner isn't told.
void NetLine::Cut() {
  if (socket_ < 0) return;
  Leave();
  if (tls_) {
    if (ready_ && !lingering_) SSL_shutdown(tls_);
    SSL_free(std::exchange(tls_, nullptr));
    ERR_clear_error();
  }
  close(std::exchange(socket_, -1));
  ready_ = false;
}

std::string NetLine::Peer() const {
  sockaddr_storage address{};
  socklen_t size = sizeof address;
  char text[INET6_ADDRSTRLEN] = "";
  // After Cut the socket is -1, so this fails and the text stays empty.
  if (getpeername(socket_, reinterpret_cast<sockaddr*>(&address), &size) != 0) return text;
  if (address.ss_family == AF_INET6) {
    inet_ntop(AF_INET6, &reinterpret_cast<sockaddr_in6&>(address).sin6_addr, text, sizeof text);
  } else {
    inet_ntop(AF_INET, &reinterpret_cast<sockaddr_in&>(address).sin_addr, text, sizeof text);
  }
  return text;
}

template <class F>
void NetLine::Guard(F work) {
  try {
    work();
  } catch (...) {
    LogEscaped("What a line brought", std::current_exception());
    error_ = "failed";
    // A callback that cut the line before it threw gets no OnEnd.
    if (socket_ >= 0 && loop_) EndWith(End::Failed);
  }
}

void NetLine::Feed(std::span<char> bytes) {
  Guard([&] { owner_->OnData(bytes); });
}

void NetLine::OnReady(bool read, bool write) {
  Guard([&] { Work(read, write); });
}

void NetLine::Work(bool read, bool write) {
  if (connecting_) {
    int failure = 0;
    socklen_t size = sizeof failure;
    // The outcome of a connect that ran in the background is found in SO_ERROR.
    getsockopt(socket_, SOL_SOCKET, SO_ERROR, &failure, &size);
    if (failure) {
      error_ = std::string("cannot connect: ") + strerror(failure);
      return EndWith(End::Failed);
    }
    if (!write) return;
    connecting_ = false;
  }
  if (!ready_) {
    Shake();
    if (!ready_) return;
    // TLS may have taken in data along with the end of the handshake, and the loop wouldn't wake
    // for it.
    read = true;
  }
  if (paused_ && read && !watchesRead_) {  // only the end of the connection is told to those who don't read
    error_ = "closed";
    return EndWith(End::Failed);
  }
  if (write && (Unsent() || wantsWrite_)) Send();
  // Send calls the owner, who may have cut, paused or moved the line.
  if (socket_ < 0 || !loop_ || paused_) return;
  if (std::exchange(owed_, false)) {
    read = true;
    Update();  // a socket can nearly always be written to, so a watch that stays would wake the loop without end
  }
  if (read) Read();
}

// Runs again at each readiness until the handshake is done. A plain line is ready at once.
void NetLine::Shake() {
  if (tls_) {
    int done = SSL_do_handshake(tls_);
    if (done != 1) {
      int what = SSL_get_error(tls_, done);
      wantsWrite_ = what == SSL_ERROR_WANT_WRITE;
      if (wantsWrite_ || what == SSL_ERROR_WANT_READ) return Update();
      error_ = Reason();
      return EndWith(End::Failed);
    }
    wantsWrite_ = false;
  }
  ready_ = true;
  Update();
  owner_->OnOpen();
  // What was written before the line was ready is still queued.
  if (Unsent() && socket_ >= 0) Send();
}

void NetLine::Read() {
  std::span<char> scratch = loop_->scratch();
  // Bytes that come now are thrown away, without decrypting them under TLS; only the end or an
  // error counts.
  if (lingering_) {
    ssize_t count = recv(socket_, scratch.data(), scratch.size(), 0);
    if (count == 0 || (count < 0 && errno != EAGAIN && errno != EINTR)) EndWith(End::Closed);
    return;
  }
  // A few rounds at most, so that one busy line leaves time for the others; what is left wakes the loop again,
  // except for bytes that TLS has already taken in.
  for (int round = 0; socket_ >= 0 && !paused_ && loop_; ++round) {
    ssize_t count;
    if (tls_) {
      count = SSL_read(tls_, scratch.data(), static_cast<int>(scratch.size()));
      if (count <= 0) {
        int what = SSL_get_error(tls_, static_cast<int>(count));
        if (what == SSL_ERROR_WANT_READ) return;
        if (what == SSL_ERROR_WANT_WRITE) {
          // TLS must write before it can read on, so the next writable event has to lead back to
          // reading.
          owed_ = true;
          return Update();
        }
        error_ = what == SSL_ERROR_ZERO_RETURN ? "closed" : Reason();
        return EndWith(what == SSL_ERROR_ZERO_RETURN ? End::Closed : End::Failed);
      }
    } else {
      count = recv(socket_, scratch.data(), scratch.size(), 0);
      if (count < 0 && (errno == EAGAIN || errno == EINTR)) return;
      if (count <= 0) {
        error_ = count == 0 ? "closed" : strerror(errno);
        return EndWith(count == 0 ? End::Closed : End::Failed);
      }
    }
    owner_->OnData(scratch.first(static_cast<size_t>(count)));
    // After Cut or Leave in OnData, the loop and its scratch are no longer this line's to use.
    if (socket_ < 0 || !loop_) return;
    // A plain read that leaves room in the scratch ends the rounds, as the socket is probably
    // empty. Full ones go on through round 8, nine reads in all.
    if (tls_ ? !SSL_has_pending(tls_) : (static_cast<size_t>(count) < scratch.size() || round >= 8)) return;
  }
}

void NetLine::Send() {
  wantsWrite_ = false;
  while (Unsent()) {
    const char* from = unsent_.data() + sent_;
    ssize_t taken;
    if (tls_) {
      taken = SSL_write(tls_, from, static_cast<int>(std::min<size_t>(Unsent(), 1 << 30)));
      if (taken <= 0) {
        int what = SSL_get_error(tls_, static_cast<int>(taken));
        if (what == SSL_ERROR_WANT_WRITE || what == SSL_ERROR_WANT_READ) return Update();
        error_ = Reason();
        return EndWith(End::Failed);
      }
    } else {
      taken = send(socket_, from, Unsent(), MSG_NOSIGNAL);
      if (taken < 0) {
        if (errno == EAGAIN || errno == EINTR) return Update();
        error_ = strerror(errno);
        return EndWith(End::Failed);
      }
    }
    sent_ += static_cast<size_t>(taken);
    taken_ += static_cast<uint64_t>(taken);
  }
  unsent_.clear();
  sent_ = 0;
  // After a burst of more than 65536 bytes the memory goes back, instead of staying for the life
  // of the line.
  if (unsent_.capacity() > 64 << 10) unsent_.shrink_to_fit();
  if (finishing_) return Linger();
  Update();
  owner_->OnDrained();
}

// Before ready_ it reads even when paused, or the handshake would stall, and queued bytes don't
// count for writing yet. The loop is called only when something changes.
void NetLine::Update() {
  if (!loop_ || socket_ < 0) return;
  bool read = !paused_ || !ready_, write = wantsWrite_ || connecting_ || owed_ || (ready_ && Unsent());
  if (read == watchesRead_ && write == watchesWrite_) return;
  loop_->Change(socket_, *this, watchesRead_ = read, watchesWrite_ = write);
}

// Cuts first, so that the owner finds the line closed and may call Cut again without effect.
void NetLine::EndWith(End how) {
  Cut();
  owner_->OnEnd(how);
}

// A client's certificate result comes first, as it says more than the general TLS error. OpenSSL's
// error queue belongs to the thread, so it is emptied here, or another line might report this
// error as its own.
std::string NetLine::Reason() const {
  int verified = tls_ && !asServer_ ? static_cast<int>(SSL_get_verify_result(tls_)) : X509_V_OK;
  unsigned long code = ERR_peek_last_error();
  ERR_clear_error();
  if (verified != X509_V_OK) return std::string("certificate refused: ") + X509_verify_cert_error_string(verified);
  if (!code) return errno ? strerror(errno) : "closed";
  const char* text = ERR_reason_error_string(code);
  return text ? text : "TLS failed";
}
