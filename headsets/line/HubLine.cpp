/*
 * Turns the bytes of a socket into messages and back. OnData gathers bytes until a message is
 * whole, Take splits it into fields, and TakeSealed opens it and passes on a text or a picture;
 * Say builds what goes out. Seal switches both directions at once. Failures go through Lose, which
 * cuts the line before it tells the subclass, and over_ lets that happen once.
 */
#include "headsets/line/HubLine.h"

#include <fcntl.h>

#include "headsets/BigEndian.h"

namespace Quelt::HeadsetHub {

namespace {

constexpr char IsText = 'T', IsPicture = 'P';

// Moves the view past the number, so that calls in a row read one number after another.
uint64_t TakeNumber(std::string_view& from, size_t bytes) {
  const uint64_t value = BigEndian::Read(from.substr(0, bytes));
  from.remove_prefix(std::min(bytes, from.size()));
  return value;
}

int WithoutWaiting(int socket) {
  fcntl(socket, F_SETFL, fcntl(socket, F_GETFL) | O_NONBLOCK);
  return socket;
}

}  // namespace

HubLine::HubLine(int socket, NetLoop& loop) : loop_(loop), line_(WithoutWaiting(socket), nullptr, false) {}

// Not part of the constructor, because shared_from_this, which OnData and Cut use, throws until a
// shared_ptr owns the line.
void HubLine::Begin() {
  line_.Join(loop_, *this);
  OnBegin();
}

void HubLine::Cut() {
  if (std::exchange(over_, true)) return;
  line_.Cut();
  loop_.Bury(shared_from_this());
}

// A word, then each field behind its length, and the length of it all in front. Hello with "ab"
// and "c" makes 1 + (4 + 2) + (4 + 1) = 12 bytes, so 16 go out.
void HubLine::Say(HubWord word, std::initializer_list<std::string_view> fields) {
  std::string message(1, static_cast<char>(word));
  for (std::string_view field : fields) {
    message.append(BigEndian::Write(field.size(), 4)).append(field);
  }
  line_.Write(BigEndian::Write(message.size(), 4) + message);
}

void HubLine::SendText(std::string_view text) {
  if (send_) Say(HubWord::Sealed, {send_->Seal(IsText + std::string(text))});
}

bool HubLine::SendPicture(std::string_view accessUnit, int64_t time, bool keyFrame) {
  if (!send_) return false;
  // Once a picture is left out, the later ones that build on it are of no use, so needsKey_ stays
  // set until a key frame comes while the backlog is small enough.
  needsKey_ = (needsKey_ && !keyFrame) || line_.Unsent() > MostWaiting;
  if (needsKey_) return false;
  std::string plain(1, IsPicture);
  // Ten more bytes: the kind, the key flag and eight of time.
  plain.reserve(accessUnit.size() + 10);
  plain += static_cast<char>(keyFrame);
  plain.append(BigEndian::Write(static_cast<uint64_t>(time), 8)).append(accessUnit);
  Say(HubWord::Sealed, {send_->Seal(plain)});
  return true;
}

void HubLine::Seal(Crypto::HubSecurity::FrameCipher send, Crypto::HubSecurity::FrameCipher receive) {
  send_ = std::move(send);
  receive_ = std::move(receive);
}

void HubLine::OnData(std::span<char> bytes) {
  // A handler may let go of the last other reference; this one keeps the line alive until the loop
  // is done.
  const auto self = shared_from_this();
  kept_.append(bytes.data(), bytes.size());
  size_t used = 0;
  // A handler may also cut the line, and then the remaining messages must not reach it.
  while (!over_ && kept_.size() - used >= 4) {
    std::string_view rest = std::string_view(kept_).substr(used);
    const size_t length = TakeNumber(rest, 4);
    // Checked before the body has come, so that a huge length can't make kept_ grow towards it.
    if (length < 1 || length > (receive_ ? MostSealed : MostOpen)) return Lose("It sent a message of a wrong length");
    if (rest.size() < length) break;
    used += 4 + length;
    if (!Take(rest.substr(0, length))) return Lose("It sent a damaged message");
  }
  // Only now, since the fields given to OnWord point into kept_. They don't outlast that call.
  kept_.erase(0, used);
}

bool HubLine::Take(std::string_view message) {
  const auto word = static_cast<HubWord>(TakeNumber(message, 1));
  Fields fields;
  while (!message.empty()) {
    if (message.size() < 4) return false;
    const size_t length = TakeNumber(message, 4);
    if (length > message.size()) return false;
    fields.push_back(message.substr(0, length));
    message.remove_prefix(length);
  }
  // Sealed messages are taken exactly when there is a cipher to open them, plain ones only before.
  if (receive_.has_value() != (word == HubWord::Sealed)) return false;
  if (word != HubWord::Sealed) {
    OnWord(word, fields);
  } else if (fields.size() == 1) {
    TakeSealed(fields[0]);
  }
  return true;
}

void HubLine::TakeSealed(std::string_view frame) {
  const std::optional<std::string> opened = receive_->Open(frame);
  if (!opened || opened->empty()) return Lose("A message didn't open");
  std::string_view plain = *opened;
  const char kind = plain[0];
  plain.remove_prefix(1);
  if (kind == IsText) OnText(plain);
  if (kind != IsPicture || plain.size() < 9) return;
  const bool keyFrame = TakeNumber(plain, 1);
  const auto time = static_cast<int64_t>(TakeNumber(plain, 8));
  OnPicture(plain, time, keyFrame);
}

void HubLine::OnEnd(NetLine::End) { Lose("The line dropped"); }

void HubLine::Lose(const std::string& why) {
  if (over_) return;
  // Cut hands the line to the loop to bury, and OnLost still has to run on it.
  const auto self = shared_from_this();
  Cut();
  OnLost(why);
}

}  // namespace Quelt::HeadsetHub
