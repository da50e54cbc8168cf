/*
 * Feeds changed bytes to the readers of room values, socket frames and web requests. Instead of
 * knowing the right result, each reader compares two ways to it: skipping against reading, or one
 * big piece against many small ones.
 */
#include "rooms/net/WebFrames.h"
#include "rooms/wire/Wire.h"
#include "service/net/HttpReader.h"
#include "tests/fuzz/Fuzz.h"

namespace {

std::string Values() {
  std::string bytes;
  RoomTable table{
      {"a", 1}, {"b", RoomList{true, 2.5f, "text", nullptr}}, {uint8_t{7}, Vector3{1, 2, 3}}, {"c", Ints{1, -2}}};
  WireWriter(bytes).Put(RoomValue(table));
  return bytes;
}

std::string Frames() {
  std::string bytes;
  WebFrames::Append(bytes, WebFrames::Text, "hello", true);
  WebFrames::Append(bytes, WebFrames::Ping, "", true);
  // In WebSocket framing more than 125 bytes need a longer form of the length, so 200 reach it.
  WebFrames::Append(bytes, WebFrames::Bytes, std::string(200, 'x'), true);
  return bytes;
}

}  // namespace

READER(RoomValues, Values()) {
  WireReader skipped(input), read(input);
  skipped.Skip();
  RoomValue value = read.Get();
  if (!read.ok() || !skipped.ok()) return;  // who only passes over a value refuses places that can't be
  Check(skipped.rest() == read.rest());
  // The first writing is compared with the second, as bytes: a NaN among the values would not
  // equal itself.
  std::string written;
  WireWriter(written).Put(value);
  WireReader again(written);
  RoomValue same = again.Get();
  std::string second;
  WireWriter(second).Put(same);
  Check(again.Whole() && second == written);
}

// However the bytes are cut, the same messages come out.
READER(SocketFrames, Frames()) {
  auto take = [&](size_t piece) {
    // Take gets a span it may write to, so each run works on its own copy.
    std::string messages, bytes(input);
    WebFrames::Reader reader(true, 10000);
    int code = 0;
    for (size_t at = 0; at < bytes.size() && code == 0; at += piece) {
      std::span<char> some(bytes.data() + at, std::min(piece, bytes.size() - at));
      code = reader.Take(some, [&](WebFrames::Kind kind, std::string_view text) {
        messages += std::to_string(kind) + std::string(text);
        return true;
      });
    }
    return messages + "|" + std::to_string(code);
  };
  // A piece of size + 1 holds the whole input; pieces of 7 cut through frames.
  Check(take(input.size() + 1) == take(7));
}

READER(
    Requests,
    "POST /a%20b?x=1&y=%C3%A9 HTTP/1.1\r\nHost: x\r\nContent-Length: 3\r\n\r\nabcGET / HTTP/1.1\r\nHost: x\r\n\r\n") {
  auto take = [&](size_t piece) {
    std::string requests;
    HttpReader reader;
    for (size_t at = 0; at < input.size(); at += piece) {
      std::string_view some = input.substr(at, piece);
      // One piece can hold the end of a request and the start of the next, so it is offered until
      // used up. The start above gives "abc;;" and then the refusal's number.
      while (!some.empty() && reader.state() != HttpReader::State::Refused) {
        const HttpReader::State state = reader.Take(some);
        if (state == HttpReader::State::Ready) requests += reader.Next().body + ";";
        if (state == HttpReader::State::Asking) reader.Admit(nullptr);
      }
    }
    return requests + std::to_string(reader.refusal());
  };
  Check(take(input.size() + 1) == take(5));
}
