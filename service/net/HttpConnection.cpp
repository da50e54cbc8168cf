/*
 * Takes one client's line through its requests, one after the other: reading, working, writing,
 * then reading again or leaving. The connection's state belongs to its loop. Work runs in the
 * server's pools, which get copies and a weak pointer, and comes back through the loop, where a
 * connection that has gone or moved on is passed over. Meanwhile the line is paused, and bytes
 * that came early wait in rest_. Large bodies need an admission before they are read on, large
 * answers are counted and sent in parts, and Check ends lines on which too little moves.
 */
#include "service/net/HttpConnection.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include "base/Log.h"
#include "base/Text.h"
#include "rooms/net/HttpReason.h"
#include "service/net/Network.h"
#include "service/net/Reply.h"

namespace {

bool IsThisMachine(const std::string& network) { return network.starts_with("127.") || network == "::1"; }
HttpResponse Failure() { return {.status = 500, .body = R"({"error":"The service failed to answer"})"}; }

}  // namespace

// Members are initialized in the order of their declaration: line_ has to be declared before
// from_, and from_ before network_.
HttpConnection::HttpConnection(Server& server, NetLoop& loop, std::unique_ptr<NetLine> line, bool forBrowsers)
    : server_(server),
      loop_(loop),
      line_(std::move(line)),
      from_(line_->Peer()),
      network_(NetworkOf(from_)),
      forBrowsers_(forBrowsers),
      since_(NetLoop::Now()) {}

HttpConnection::~HttpConnection() {
  if (file_ >= 0) close(file_);
}

// What follows uses weak_from_this and shared_from_this, so a shared_ptr must own the connection
// by now.
void HttpConnection::Begin() { line_->Join(loop_, *this); }

// Restarts the clock and the counts that Check goes by, so that each phase is judged from its own
// beginning.
void HttpConnection::Enter(Phase phase) {
  phase_ = phase;
  since_ = NetLoop::Now();
  moved_ = seen_ = 0;
}

void HttpConnection::OnOpen() { Enter(Phase::Reading); }

void HttpConnection::OnData(std::span<char> bytes) {
  if (rest_.empty()) return Read({bytes.data(), bytes.size()});
  rest_.append(bytes.data(), bytes.size());  // what came earlier has not been read yet
  // The exchange gives Read a string of its own: Read assigns to rest_ while it still looks at
  // these bytes.
  if (phase_ == Phase::Reading) Read(std::exchange(rest_, {}));
}

void HttpConnection::Read(std::string_view bytes) {
  if (phase_ != Phase::Reading) {
    rest_ += bytes;
    return;
  }
  // The first bytes of a request restart the clock, or the idle time since the last answer would
  // count against it.
  if (!reader_.begun()) Enter(Phase::Reading);
  moved_ += bytes.size();
  auto state = reader_.Take(bytes);
  if (state == HttpReader::State::Refused) return Refuse(reader_.refusal());
  if (state == HttpReader::State::Asking) {
    rest_.assign(bytes);
    return AskAdmission();
  }
  if (state == HttpReader::State::Body && !CountArriving()) return Refuse(503);
  // The client may hold its body back until this line, so it is sent after the admission and the
  // count, when the body is really wanted.
  if (reader_.waitsForConsent()) {
    reader_.Consented();
    line_->Write("HTTP/1.1 100 Continue\r\n\r\n");
  }
  if (state != HttpReader::State::Ready) return;
  // The body is complete and no longer counts as arriving.
  arriving_ = nullptr;
  keepAlive_ = reader_.keepAlive();
  rest_.assign(bytes);
  HttpRequest request = reader_.Next();
  request.from = AskerOf(request);
  request.site = server_.site_;
  request.encrypted = !server_.plain_ && !forBrowsers_;
  request.fromBrowser = forBrowsers_;
  // False means that no WebSocket lives at this path; the request is then answered like any other.
  if (!forBrowsers_ && !request.Header("upgrade").empty() && BecomeWebSocket(request)) return;
  Ask(std::move(request));
}

bool HttpConnection::IsHere() const { return IsThisMachine(network_); }

// Only a proxy on this machine is believed. Others could name a new address with each guess at a password.
std::string HttpConnection::AskerOf(const HttpRequest& request) const {
  // The header is taken into account only if the service is set to stand behind a proxy and the
  // line comes from this machine. Without a comma, rfind gives npos, and npos + 1 is 0: the whole
  // value.
  const std::string asker = request.Header("x-forwarded-for");
  if (!server_.proxy_ || !IsHere() || asker.empty()) return network_;
  return NetworkOf(Text::Trim(asker.substr(asker.rfind(',') + 1)));  // the last one is what the proxy saw itself
}

// A proxy lets in only so many lines from one address, and a whole school may have that. Nobody holds them all with
// requests that never end.
bool HttpConnection::CountArriving() {
  constexpr size_t MostOfPerson = 100, MostOfStrangers = 1000;
  // One request counts once, however many pieces its body comes in.
  if (arriving_) return true;
  const std::string person = server_.effort(reader_.head()).who, asker = AskerOf(reader_.head());
  arriving_ = person.empty() ? server_.sending_.Take(asker, 1, MostOfStrangers)
                             : server_.sending_.Take(person, 1, MostOfPerson);
  // This machine's own requests go on even when the count is full.
  return arriving_ || IsThisMachine(asker);
}

// Before much is taken from anybody.
void HttpConnection::AskAdmission() {
  Enter(Phase::Working);
  line_->Pause(true);
  // The pool's thread must not touch the reader, so the head and length are copied for it.
  server_.quick_->Do(AskerOf(reader_.head()), [server = &server_, loop = &loop_, self = weak_from_this(),
                                               head = reader_.head(), length = reader_.length()] {
    std::optional<HttpResponse> refusal;
    std::shared_ptr<Upload> upload;
    try {
      Server::Admission admission = server->admit(head, length);
      refusal = std::move(admission.refusal);
      if (!refusal) upload = Upload::Begin(server->folder_);
      // The count lasts as long as the upload that holds the body.
      if (upload) upload->counted = std::move(admission.counted);
    } catch (const std::exception& error) {
      Log::Error("[Server] " + head.method + " " + head.path + " could not be admitted: " + error.what());
      // Some answer has to come back: Check sets no time limit for the phase Working, so the line
      // would wait forever.
      refusal = Failure();
    }
    loop->Do([self, refusal = std::move(refusal), upload = std::move(upload)] {
      auto connection = self.lock();
      if (!connection || connection->phase_ != Phase::Working) return;
      if (refusal) {
        // The body was not read. On a line kept open, its bytes would be taken for the next
        // request.
        connection->keepAlive_ = false;
        return connection->Respond({}, *refusal);
      }
      connection->reader_.Admit(upload);
      connection->Enter(Phase::Reading);
      connection->line_->Pause(false);
      // Reads on with what arrived together with the head, or during the admission.
      connection->Read(std::exchange(connection->rest_, {}));
    });
  });
}

void HttpConnection::Ask(HttpRequest request) {
  Enter(Phase::Working);
  line_->Pause(true);
  // Decides on the pool, where documents go before slow, and on whose work this is: the person's,
  // or the network's if nobody is known.
  const Server::Effort effort = server_.effort(request);
  WorkPool& pool = effort.documents ? *server_.documents_ : effort.slow ? *server_.slow_ : *server_.quick_;
  const std::string who = effort.who.empty() ? request.from : effort.who;
  auto answer = [server = &server_, loop = &loop_, self = weak_from_this(), who,
                 request = std::move(request)]() mutable {
    HttpResponse response;
    try {
      response = server->answer_(request);
    } catch (const std::exception& error) {
      Log::Error("[Server] " + request.method + " " + request.path + " failed: " + error.what());
      response = Failure();
    }
    // Has to be asked before the next lines let go of the body.
    if (std::max(request.Content().size(), response.body.size()) > Server::Huge) server->hadHuge_ = true;
    // The body's memory is freed before the answer waits or is sent. Method and headers stay,
    // since Respond needs them for HEAD and for ranges.
    request.body = {};
    request.upload = {};
    auto send = [server, loop, self, who, request = std::move(request)](HttpResponse whole) {
      SendFrom(*server, *loop, self, who, request, std::move(whole));
    };
    // The pool's thread is free from here on; send runs once the answer is given.
    if (response.later) return response.later->Then(std::move(send));
    send(std::move(response));
  };
  pool.Do(who, std::move(answer), effort.bytes);
}

void HttpConnection::SendFrom(Server& server, NetLoop& loop, std::weak_ptr<HttpConnection> self, const std::string& who,
                              HttpRequest request, HttpResponse response) {
  // Here, where it still counts as this asker's work: many of them may wait for the loop.
  std::shared_ptr<LargeAnswer> large;
  // Larger bodies are counted against the asker until they are sent or dropped. Where that would
  // be too much, a short refusal with 429 takes the place of the answer.
  if (const size_t size = response.body.size(); size > Part) {
    if (std::shared_ptr<void> counted = server.unread_.Take(who, size, Server::MostUnread))
      large = std::make_shared<LargeAnswer>(server, std::move(response.body), std::move(counted));
    else
      response = Reply::Refused({429, "slow_down", "Please read the other answers first."});
  }
  loop.Do([self, loop = &loop, request = std::move(request), response = std::move(response),
           large = std::move(large)]() mutable {
    // Read before the response is moved into the function below.
    const double after = response.after;
    auto respond = [self, request = std::move(request), response = std::move(response),
                    large = std::move(large)]() mutable {
      auto connection = self.lock();
      // The line may have been lost during the work or the delay.
      if (connection && connection->phase_ == Phase::Working) {
        connection->Respond(request, std::move(response), std::move(large));
      }
    };
    if (after > 0) {
      loop->After(after, std::move(respond));
    } else {
      respond();
    }
  });
}

// True means that the request is dealt with, be it by a refusal.
bool HttpConnection::BecomeWebSocket(const HttpRequest& request) {
  auto found = server_.paths_.find(request.path);
  if (found == server_.paths_.end()) return false;
  std::string key = request.Header("sec-websocket-key");
  // The key is 16 bytes in Base64, which makes 24 characters. "Connection" may be a list, such as
  // "keep-alive, Upgrade", and is therefore searched.
  if (request.method != "GET" || !Text::EqualIgnoringCase(request.Header("upgrade"), "websocket") || key.size() != 24 ||
      request.Header("sec-websocket-version") != "13" ||
      Text::Lower(request.Header("connection")).find("upgrade") == std::string::npos) {
    Refuse(400);
    return true;
  }
  // Taken before the handshake, so that a network with too many open sockets still gets a plain
  // 503. The count is handed on to whoever welcomes the socket.
  const std::shared_ptr<void> asStranger = server_.strangers_.Take(request.from, 1, Server::MostOfNetwork);
  if (!asStranger && !IsThisMachine(request.from)) {
    Refuse(503);
    return true;
  }
  line_->Write(
      "HTTP/1.1 101 Switching Protocols\r\nUpgrade: websocket\r\nConnection: Upgrade\r\nSec-WebSocket-Accept: " +
      WebFrames::AcceptKey(key) + "\r\n\r\n");
  // From here on this object neither reads, writes nor watches the line.
  phase_ = Phase::Over;
  if (!line_->open()) return true;
  line_->Leave();
  // The line is still in the middle of a read; it may join its new loop once that has returned.
  loop_.Do([self = shared_from_this(), path = &found->second, request, asStranger] {
    // Frames that the client sent right behind its request are in rest_ and go along.
    auto socket =
        std::make_shared<WebSocket>(std::move(self->line_), true, path->largestMessage, std::move(self->rest_));
    path->welcome(std::move(socket), request, asStranger);
  });
  return true;
}

void HttpConnection::Refuse(int status) {
  line_->Pause(true);
  // The rest of the refused request may still arrive, so the line closes after the answer.
  keepAlive_ = false;
  if (status == 507) return Respond({}, Reply::Refused(DiskFull()));
  Respond({}, {.status = status, .body = std::string(R"({"error":")") + HttpReason(status) + "\"}"});
}

void HttpConnection::Respond(const HttpRequest& request, HttpResponse response, std::shared_ptr<LargeAnswer> large) {
  size_t length = large ? large->size : response.body.size();
  // On failure OpenFile has replaced the response, and its length is measured again.
  if (response.file && !OpenFile(request, response, length)) length = response.body.size();
  std::string head = "HTTP/1.1 " + std::to_string(response.status) + " " + HttpReason(response.status);
  auto add = [&](std::string_view name, std::string_view value) {
    head.append("\r\n").append(name).append(": ");
    // A line break in a value would begin a header, or an answer, of somebody else's making.
    for (char c : value) head += static_cast<unsigned char>(c) < 32 && c != '\t' ? ' ' : c;
  };
  if (response.status != 204 && response.status != 304) {
    add("Content-Type", response.type);
    add("Content-Length", std::to_string(length));
  }
  for (auto& [name, value] : response.headers) add(name, value);
  add("Connection", keepAlive_ ? "keep-alive" : "close");
  head += "\r\n\r\n";
  // HEAD gets the length that a GET would have, but nothing after the head: with both file
  // positions equal, OnDrained has nothing to send.
  if (request.method == "HEAD" || response.status == 204 || response.status == 304) {
    fileEnd_ = fileAt_;
  } else if (large && !response.file) {
    large_ = std::move(large);
    // An answer that went to disk is sent by the same loop as any file.
    if (large_->file) {
      file_ = large_->file->TakeFile();
      fileAt_ = 0;
      fileEnd_ = large_->size;
    }
  } else if (!response.file) {
    head += response.body;
  }
  // The phase comes first, since OnDrained does nothing outside of Writing. If the line took the
  // whole head at once, the next step starts right here.
  Enter(Phase::Writing);
  line_->Write(head);
  if (!line_->Unsent()) OnDrained();
}

// Answers whether the file, or the part asked for, follows; else the response says why not.
bool HttpConnection::OpenFile(const HttpRequest& request, HttpResponse& response, size_t& length) {
  if (file_ >= 0) close(file_);
  // O_NONBLOCK keeps a named pipe from blocking the loop until somebody writes to it; the check
  // below then turns it away.
  file_ = open(response.file->c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
  struct stat about;
  if (file_ < 0 || fstat(file_, &about) != 0 || !S_ISREG(about.st_mode)) {
    response = {.status = 404, .body = R"({"error":"Not Found"})"};
    return false;
  }
  size_t size = static_cast<size_t>(about.st_size);
  fileAt_ = 0;
  fileEnd_ = size;
  response.headers.emplace_back("Accept-Ranges", "bytes");
  std::string range = request.Header("range");
  // Several ranges, other units and malformed ranges are ignored, and the whole file follows with
  // status 200.
  if (response.status == 200 && range.starts_with("bytes=") && range.find(',') == std::string::npos) {
    const char *at = range.data() + 6, *end = range.data() + range.size();
    size_t from = 0, to = 0;
    // Of 1000 bytes, "200-299" sets fileAt_ to 200 and fileEnd_ to 300, so the length is 100.
    // "900-" runs to the end, and "-100" means the last hundred, from 1000 - 100 = 900.
    auto first = std::from_chars(at, end, from);
    bool hasFirst = first.ptr != at;
    if (first.ptr != end && *first.ptr == '-') {
      auto last = std::from_chars(first.ptr + 1, end, to);
      bool hasLast = last.ptr != first.ptr + 1;
      if (last.ptr == end && (hasFirst || hasLast) && !(hasFirst && hasLast && to < from)) {
        if (!hasFirst) from = size - std::min(size, to);
        // Nothing of the file lies in the range, which also holds for "-0" and for empty files.
        // The answer is 416 with the real size, and fileEnd_ = 0 keeps any bytes from following.
        if (from >= size) {
          fileEnd_ = 0;
          response = {.status = 416, .headers = {{"Content-Range", "bytes */" + std::to_string(size)}}};
          return false;
        }
        fileAt_ = from;
        // An end beyond the file is cut to its size. The largest number is treated apart, as
        // adding 1 would make it 0.
        if (hasFirst && hasLast) fileEnd_ = std::min(size, to == SIZE_MAX ? size : to + 1);
        response.status = 206;
        response.headers.emplace_back("Content-Range", "bytes " + std::to_string(fileAt_) + "-" +
                                                           std::to_string(fileEnd_ - 1) + "/" + std::to_string(size));
      }
    }
  }
  length = fileEnd_ - fileAt_;
  return true;
}

HttpConnection::LargeAnswer::LargeAnswer(Server& owner, std::string body, std::shared_ptr<void> counts)
    : size(body.size()), counted(std::move(counts)), server(owner) {
  // Adds first and asks afterwards, so that two threads can't both take the last free room. What
  // is too much goes to a file; if that fails, it stays in memory and is counted after all.
  if (server.held_.fetch_add(size) + size > Server::MostHeld) {
    server.held_ -= size;
    file = Upload::Begin(server.folder_);
    if (file && file->Write(body)) return;
    file = nullptr;
    server.held_ += size;
  }
  text = std::move(body);
}

HttpConnection::LargeAnswer::~LargeAnswer() {
  // Text in a file was already taken off the sum.
  if (!file) server.held_ -= size;
}

void HttpConnection::OnDrained() {
  if (phase_ != Phase::Writing) return;
  // Hands over parts until the line can't pass one on at once, then returns; the next drain goes
  // on from largeAt_. So a slow reader makes no more than about one part wait in the line.
  while (large_ && largeAt_ < large_->text.size()) {
    const std::string_view part = std::string_view(large_->text).substr(largeAt_, Part);
    largeAt_ += part.size();
    moved_ += part.size();
    line_->Write(part);
    if (line_->Unsent()) return;
  }
  while (fileAt_ < fileEnd_) {
    std::vector<char> block(std::min(fileEnd_ - fileAt_, Part));
    ssize_t count = pread(file_, block.data(), block.size(), static_cast<off_t>(fileAt_));
    if (count <= 0) {  // it became shorter: the promised length can't be kept
      phase_ = Phase::Over;
      return line_->Cut();
    }
    fileAt_ += static_cast<size_t>(count);
    moved_ += static_cast<size_t>(count);
    line_->Write({block.data(), static_cast<size_t>(count)});
    if (line_->Unsent()) return;
  }
  Done();
}

void HttpConnection::Done() {
  // Everything about the last answer is reset, for the next one on this line starts from these
  // values. Letting go of large_ also ends its counts.
  if (file_ >= 0) close(std::exchange(file_, -1));
  fileAt_ = fileEnd_ = largeAt_ = 0;
  large_ = nullptr;
  if (!keepAlive_) {
    Enter(Phase::Leaving);
    return line_->Finish();
  }
  Enter(Phase::Reading);
  line_->Pause(false);
  // These are requests that the client sent without waiting for the answer.
  if (rest_.empty()) return;
  // Not from here: a thousand requests at once would otherwise be answered ever deeper in one another.
  loop_.Do([self = shared_from_this()] {
    if (self->phase_ == Phase::Reading && !self->rest_.empty()) self->Read(std::exchange(self->rest_, {}));
  });
}

// False means that the line is over, either before or by this call.
bool HttpConnection::Check(double now) {
  double quiet = now - since_;
  bool slow = false;
  // In Writing, what counts is what has left the line: with 500000 bytes handed over and 200000
  // unsent, 300000 have moved. The head is unsent at first but not in moved_, so 2^40 is added to
  // keep the difference above zero.
  size_t moved = phase_ == Phase::Writing ? moved_ + (size_t{1} << 40) - line_->Unsent() : moved_;
  switch (phase_) {
    case Phase::Over: return false;
    case Phase::Working: break;
    case Phase::Leaving: slow = quiet > 2; break;
    case Phase::Opening: slow = quiet > 15; break;
    case Phase::Reading:
      if (reader_.state() == HttpReader::State::Head) {
        // A head that has begun must be complete within 15 seconds; between requests a line may
        // idle for 75.
        slow = quiet > (reader_.begun() ? 15 : 75);
        break;
      }
      [[fallthrough]];
    case Phase::Writing:
      // Big files take their time, but something has to move.
      if (quiet < (phase_ == Phase::Reading ? 20 : 60)) break;
      slow = moved - seen_ < (phase_ == Phase::Reading ? 20000u : 1u);
      since_ = now;
      seen_ = moved;
      break;
  }
  if (!slow) return true;
  // Whoever has begun a request is told with a 408, and the line stays until that is sent. Other
  // slow lines are cut without a word.
  if (phase_ == Phase::Reading && reader_.begun()) {
    Refuse(408);
    return true;
  }
  phase_ = Phase::Over;
  line_->Cut();
  return false;
}
