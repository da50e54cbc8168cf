/*
 * Checks the two formats that the rooms speak: the values of the wire, and the frames of web
 * sockets below them. Values are written, read back and compared with their types, and bad bytes
 * go to both Get(), which builds a value, and Skip(), which just passes over it. Frames go through
 * Hear(), which hands them to a reader in pieces of any size and notes the messages and the
 * closing code. For both formats a test with random damage, from a fixed seed so that it repeats,
 * looks for bytes that a reader can't stand.
 */
#include <gtest/gtest.h>

#include <random>

#include "rooms/net/WebFrames.h"
#include "rooms/wire/Wire.h"

namespace {
// One of every kind, with the ends of the int range and lists within tables. The tests rely on the
// order: 3 is a uint8_t, 9 a double, and the table stands last.
const RoomValue everything =
    RoomList{nullptr,
             true,
             false,
             uint8_t{200},
             0,
             -1,
             INT32_MIN,
             INT32_MAX,
             1.5f,
             -0.1,
             "",
             "Élève 🎈",
             Bytes{0, 255},
             Ints{1, -2, INT32_MIN},
             Floats{0.5f, -1e30f},
             Vector3{1, 2, 3},
             Quaternion{0, 1, 0, 0},
             RoomList{},
             RoomTable{{"photonviewid", 100001}, {uint8_t{0}, 7}, {"", RoomList{"in", RoomList{"deeper"}}}}};

std::string Written(const RoomValue& value) {
  std::string bytes;
  WireWriter(bytes).Put(value);
  return bytes;
}
}  // namespace

TEST(Wire, EveryValueComesBackWithItsExactType) {
  std::string bytes = Written(everything);
  WireReader reader(bytes);
  RoomValue back = reader.Get();
  EXPECT_TRUE(reader.Whole());
  EXPECT_EQ(everything, back);
  const RoomList& list = *back.As<RoomList>();
  EXPECT_TRUE(list[3].As<uint8_t>() && !list[3].As<int32_t>());
  EXPECT_TRUE(list[9].As<double>() && !list[9].As<float>());
  const RoomTable& table = *list.back().As<RoomTable>();
  EXPECT_EQ(100001, *table.Get<int32_t>("photonviewid"));
  // Asking for the wrong type gives null and converts nothing.
  EXPECT_EQ(nullptr, table.Get<float>("photonviewid"));
  EXPECT_EQ(7, *table.Get<int32_t>(uint8_t{0}));
  EXPECT_NE(RoomValue(1), RoomValue(uint8_t{1}));
}

// A thing that was once put there could never be moved back.
TEST(Wire, PlacesAndTurnsThatAreNoneReadAsNothing) {
  const float none = std::numeric_limits<float>::quiet_NaN(), endless = std::numeric_limits<float>::infinity();
  const RoomList sent{Vector3{0, none, 0}, Vector3{endless, 0, 0},    Quaternion{0, 0, 0, 0},
                      Quaternion{},        Quaternion{none, 0, 0, 1}, Vector3{1e5f, 0, -1e5f}};
  const std::string bytes = Written(sent);
  WireReader reader(bytes);
  const RoomValue back = reader.Get();
  EXPECT_TRUE(reader.Whole());
  // A bad place or turn becomes null without failing the reader, so the values after it still
  // arrive. A turn of four zeros counts as bad, while a far but finite place is kept.
  EXPECT_EQ(back, RoomValue(RoomList{nullptr, nullptr, nullptr, Quaternion{}, nullptr, Vector3{1e5f, 0, -1e5f}}));
}

TEST(Wire, RefusesWhatIsNoValue) {
  std::string nested;
  // So deep that a reader that simply calls itself for every list could run out of stack. It has
  // to give up by itself.
  for (int i = 0; i < 100000; ++i) nested += "\x0b\x01";
  struct Case {
    const char* what;
    std::string bytes;
  } cases[] = {{"nothing", ""},
               {"an unknown type", "\x7f"},
               {"lists without end", nested + '\0'},
               {"a list longer than its bytes", "\x0b\xff\xff\xff\xff\x0f"},
               {"texts of lists of nothing", "\x0b\x84\x80\x80\x80\x10" + std::string(100, '\0')},
               {"floats beyond the end", "\x0a\xff\xff\xff\xff\xff\xff\xff\xff\x7f"},
               {"a number that never ends", "\x04\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff\xff"},
               {"half a letter", "\x07\x01\xc3"},
               {"a key cut off",
                "\x0c\x01\x09"
                "abc"}};
  for (auto& [what, bytes] : cases) {
    SCOPED_TRACE(what);
    WireReader getter(bytes), skipper(bytes);
    getter.Get();
    skipper.Skip();
    EXPECT_FALSE(getter.ok());
    EXPECT_FALSE(skipper.ok());
  }
}

// The service only passes over what the others then build: they have to understand all that it lets through.
TEST(Wire, StandsAnyMutation) {
  std::mt19937 random(7);
  std::string good = Written(everything);
  int understood = 0;
  for (int round = 0; round < 60000; ++round) {
    std::string bytes = good;
    for (int changes = 1 + static_cast<int>(random() % 4); changes > 0; --changes) {
      size_t at = random() % bytes.size();
      switch (random() % 4) {
        case 0: bytes[at] = static_cast<char>(random()); break;
        case 1: bytes.erase(at, 1 + random() % 8); break;
        case 2: bytes.insert(at, 1, static_cast<char>(random())); break;
        default: bytes.resize(at + 1);
      }
      // The next change takes a remainder by the size, which must not be zero.
      if (bytes.empty()) break;
    }
    WireReader getter(bytes), skipper(bytes);
    RoomValue value = getter.Get();
    std::string_view passed = skipper.Skip();
    // One direction only: what Skip() lets through Get() must understand, but Get() may accept
    // what Skip() refuses.
    ASSERT_TRUE(getter.ok() || !skipper.ok());
    if (!skipper.ok()) continue;  // a place that can't be reads as nothing, and isn't passed on
    ++understood;
    // Both must stop at the same byte, and the part passed on must be just what was read.
    // Otherwise the two would disagree about where the next value begins.
    ASSERT_EQ(getter.rest().size(), skipper.rest().size());
    ASSERT_EQ(bytes.size() - getter.rest().size(), passed.size());
  }
  // Makes sure that enough of the 60000 rounds got as far as the comparison.
  EXPECT_GT(understood, 1000);
}

namespace {
struct Heard {
  int code = 0;
  std::vector<std::pair<int, std::string>> messages;
};

// Takes its own copy of the bytes, as the reader is given pieces it may write to. It stops at the
// first code that isn't 0, and the last piece may be shorter.
Heard Hear(std::string bytes, size_t piece, bool masked = true, size_t limit = 200000) {
  WebFrames::Reader reader(masked, limit);
  Heard heard;
  for (size_t at = 0; at < bytes.size() && !heard.code; at += piece) {
    std::span<char> part(bytes.data() + at, std::min(piece, bytes.size() - at));
    heard.code = reader.Take(part, [&](WebFrames::Kind kind, std::string_view payload) {
      heard.messages.emplace_back(kind, payload);
      return true;
    });
  }
  return heard;
}
}  // namespace

TEST(WebFrames, MessagesArriveWholeHoweverTheyAreCut) {
  std::string bytes, fragment;
  // The sizes sit at the borders of the length field: up to 125 fits the short form, 126 needs two
  // more bytes, and 70000 is beyond the 65535 of those and needs eight.
  std::vector<std::pair<int, std::string>> sent = {{WebFrames::Text, "hello"},
                                                   {WebFrames::Bytes, std::string(125, 'a')},
                                                   {WebFrames::Bytes, std::string(126, 'b')},
                                                   {WebFrames::Ping, "are you there"},
                                                   {WebFrames::Bytes, std::string(70000, 'c')}};
  for (auto& [kind, text] : sent) WebFrames::Append(bytes, static_cast<WebFrames::Kind>(kind), text, true);
  // A message in three parts, with a ping between them.
  for (auto [kind, text, last] :
       {std::tuple(1, "one ", false), {0, "two ", false}, {9, "x", true}, {0, "three", true}}) {
    fragment.clear();
    WebFrames::Append(fragment, static_cast<WebFrames::Kind>(kind), text, true);
    // Clears the top bit of the first byte, which marks the last part of a message.
    if (!last) fragment[0] = static_cast<char>(fragment[0] & 0x7f);
    bytes += fragment;
  }
  // The ping is told before the text, though it was sent in the middle of it: the text is whole
  // only after its third part.
  sent.insert(sent.end(), {{WebFrames::Ping, "x"}, {WebFrames::Text, "one two three"}});
  // Single bytes cut through every header, and the largest piece holds all frames at once.
  for (size_t piece : {1, 2, 7, 1000, 1000000}) {
    SCOPED_TRACE(piece);
    Heard heard = Hear(bytes, piece);
    EXPECT_EQ(0, heard.code);
    EXPECT_EQ(sent, heard.messages);
  }
}

TEST(WebFrames, ClosesWithTheCodeThatSaysWhatWasWrong) {
  auto frame = [](int first, std::string_view payload, bool masked = true) {
    std::string bytes;
    WebFrames::Append(bytes, WebFrames::Bytes, payload, masked);
    // Puts the wanted first byte over the proper one, which gives frames that Append() wouldn't
    // write.
    bytes[0] = static_cast<char>(first);
    return bytes;
  };
  // 1002 is for breaking the protocol, 1007 for text that isn't valid, 1009 for too much. The
  // limit of 200000 is for the whole message: two parts of 150000 pass it together, though neither
  // does alone. The last case brings no content, so its length alone must lead to the refusal.
  struct Case {
    const char* what;
    std::string bytes;
    int code;
  } cases[] = {
      {"not masked", frame(0x82, "a", false), 1002},
      {"reserved bits", frame(0xc2, "a"), 1002},
      {"an unknown kind", frame(0x83, "a"), 1002},
      {"a ping in parts", frame(0x09, "a"), 1002},
      {"a long ping", frame(0x89, std::string(126, 'a')), 1002},
      {"a part of nothing", frame(0x80, "a"), 1002},
      {"a message within another", frame(0x02, "a") + frame(0x82, "b"), 1002},
      {"text that is none", frame(0x81, "\xff"), 1007},
      {"too long", frame(0x82, std::string(200001, 'a')), 1009},
      {"too long in parts", frame(0x02, std::string(150000, 'a')) + frame(0x80, std::string(150000, 'a')), 1009},
      {"a length beyond all bounds",
       "\x82\xff\xff\xff\xff\xff\xff\xff\xff\xff"
       "abcd",
       1009}};
  for (auto& [what, bytes, code] : cases) {
    SCOPED_TRACE(what);
    EXPECT_EQ(code, Hear(bytes, 4096).code);
  }
}

TEST(WebFrames, StandsAnyMutation) {
  std::mt19937 random(11);
  std::string good;
  for (size_t size : {0, 5, 125, 300, 66000}) WebFrames::Append(good, WebFrames::Bytes, std::string(size, 'x'), true);
  for (int round = 0; round < 5000; ++round) {
    std::string bytes = good;
    // Half of the changes fall into the first 600 bytes. The four small frames take 6 + 11 + 131 +
    // 308 = 456, and the header of the large one follows, so all the headers lie there. Spread
    // evenly over some 66000 bytes, changes would rarely hit one.
    for (int i = 0; i < 3; ++i) bytes[random() % (random() % 2 ? bytes.size() : 600)] = static_cast<char>(random());
    Hear(bytes, 1 + random() % 5000);
  }
}
