/*
 * Builds and parses WebSocket frames in memory and computes the answer to a handshake key. On the
 * reading side Next cuts one frame from the bytes and unmasks it in place, then Join checks its
 * place in the message and gathers fragments in parts_. Both answer 0, a close code, or below 0
 * when more must come.
 */
#include "rooms/net/WebFrames.h"

#include <openssl/rand.h>
#include <openssl/sha.h>

#include "base/Text.h"
#include "base/data/Base64.h"
#include "rooms/wire/Wire.h"

namespace {
// XORs eight bytes at a time with the key doubled, then the rest singly. The rest starts at a
// multiple of 8, so the key begins anew: of 11 bytes the last three use key[0] to key[2]. A second
// call undoes the first.
void Mask(char* bytes, size_t size, const char* key) {
  uint64_t wide;
  std::memcpy(&wide, key, 4);
  std::memcpy(reinterpret_cast<char*>(&wide) + 4, key, 4);
  size_t at = 0;
  for (; at + 8 <= size; at += 8) {
    uint64_t word;
    std::memcpy(&word, bytes + at, 8);
    word ^= wide;
    std::memcpy(bytes + at, &word, 8);
  }
  for (; at < size; ++at) bytes[at] = static_cast<char>(bytes[at] ^ key[at & 3]);
}
}  // namespace

void WebFrames::Append(std::string& to, Kind kind, std::string_view payload, bool masked) {
  char head[14];
  size_t size = 2;
  head[0] = static_cast<char>(0x80 | kind);
  size_t length = payload.size();
  // A length of 125 fits in the second byte. 300 is sent as the marker 126 and the bytes 1 and 44,
  // and 65536 needs the marker 127 and eight bytes.
  size_t extra = length < 126 ? 0 : length < 65536 ? 2 : 8;
  head[1] = static_cast<char>((masked ? 0x80 : 0) | (extra == 0 ? length : extra == 2 ? 126 : 127));
  for (size_t i = extra; i-- > 0;) head[size++] = static_cast<char>(length >> (8 * i));
  if (masked) {
    RAND_bytes(reinterpret_cast<unsigned char*>(head + size), 4);
    size += 4;
  }
  to.append(head, size);
  size_t from = to.size();
  to.append(payload);
  if (masked) Mask(to.data() + from, length, head + size - 4);
}

std::string WebFrames::AcceptKey(std::string_view key) {
  std::string all(key);
  all += "258EAFA5-E914-47DA-95CA-C5AB0DC85B11";
  std::array<uint8_t, SHA_DIGEST_LENGTH> digest;
  SHA1(reinterpret_cast<const unsigned char*>(all.data()), all.size(), digest.data());
  return Base64::Encode(digest);
}

// Changes neither bytes nor used until the frame is whole, so after -1 the same frame can be tried
// again from its start.
int WebFrames::Reader::Next(std::span<char> bytes, size_t& used, Frame& frame) {
  auto byte = [&](size_t i) { return static_cast<uint8_t>(bytes[i]); };
  needed_ = 0;
  if (bytes.size() < 2) return -1;
  frame.last = byte(0) & 0x80;
  frame.kind = static_cast<Kind>(byte(0) & 15);
  bool control = frame.kind >= Close, known = frame.kind <= Bytes || (control && frame.kind <= Pong);
  if ((byte(0) & 0x70) || !known || bool(byte(1) & 0x80) != masked_) return 1002;
  uint64_t length = byte(1) & 127;
  if (control && (length > 125 || !frame.last)) return 1002;
  size_t head = 2;
  if (length >= 126) {
    size_t extra = length == 126 ? 2 : 8;
    if (bytes.size() < head + extra) return -1;
    length = 0;
    for (size_t i = 0; i < extra; ++i) length = length << 8 | byte(head++);
    // A length must take its shortest form: 100 written in two extra bytes is refused.
    if (length < (extra == 2 ? 126u : 65536u)) return 1002;
  }
  if (length > limit_) return 1009;
  const char* key = bytes.data() + head;
  if (masked_) head += 4;
  size_t size = head + static_cast<size_t>(length);
  if (bytes.size() < size) {
    // Lets Take gather this many bytes before it parses again.
    needed_ = size;
    return -1;
  }
  frame.payload = bytes.subspan(head, static_cast<size_t>(length));
  if (masked_) Mask(frame.payload.data(), frame.payload.size(), key);
  used += size;
  return 0;
}

// Answers 0 when a message is whole, below 0 when more of it must follow.
int WebFrames::Reader::Join(const Frame& frame, Kind& kind, std::string_view& whole) {
  whole = {frame.payload.data(), frame.payload.size()};
  kind = frame.kind;
  // Control frames may come between the fragments of a message and leave parts_ alone.
  if (kind >= Close) return 0;
  if ((kind == Continued) != (partsKind_ != Continued)) return 1002;
  if (frame.last && kind != Continued) return kind == Text && !Text::IsValid(whole) ? 1007 : 0;
  // The limit holds for the whole message: at 1000, fragments of 600 and 500 bytes give 1009.
  if (parts_.size() + whole.size() > limit_) return 1009;
  if (kind != Continued) partsKind_ = kind;
  parts_ += whole;
  if (!frame.last) return -1;
  whole = parts_;
  kind = std::exchange(partsKind_, Continued);
  // Text is checked only when whole, since a fragment may end inside a character.
  if (kind == Text && !Text::IsValid(whole)) return 1007;
  return 0;
}
