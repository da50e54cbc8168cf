#pragma once
#include <cstring>

#include "rooms/wire/RoomValue.h"

// How values and messages look as bytes. Small numbers are short; every value begins with its type.
namespace Wire {
inline constexpr int MaxDepth = 24;          // lists and tables within one another
inline constexpr size_t MaxValues = 200000;  // in one message, so that a few bytes can't ask for much memory
}  // namespace Wire

class WireWriter {
 public:
  explicit WireWriter(std::string& to) : to_(to) {}
  WireWriter& Byte(uint8_t value) {
    to_ += static_cast<char>(value);
    return *this;
  }
  WireWriter& Count(uint64_t value) {
    while (value >= 128) {
      to_ += static_cast<char>(value | 128);
      value >>= 7;
    }
    to_ += static_cast<char>(value);
    return *this;
  }
  WireWriter& Int(int32_t value) {
    return Count(static_cast<uint32_t>(value) << 1 ^ static_cast<uint32_t>(value >> 31));
  }
  template <class T>
    requires std::is_arithmetic_v<T>
  WireWriter& Fixed(T value) {
    to_.append(reinterpret_cast<const char*>(&value), sizeof value);
    return *this;
  }
  WireWriter& Text(std::string_view text) {
    Count(text.size());
    to_ += text;
    return *this;
  }
  WireWriter& Raw(std::string_view bytes) {
    to_ += bytes;
    return *this;
  }
  WireWriter& Put(const RoomValue& value);
  WireWriter& Put(const RoomTable& table);  // without its type
  WireWriter& Put(const RoomList& list);
  WireWriter& PutAsValue(const RoomList& list);  // with it

 private:
  std::string& to_;
};

// Reads what anybody may have sent. After the first thing that doesn't fit, everything reads as nothing and `ok`
// stays false; ask once at the end.
class WireReader {
 public:
  explicit WireReader(std::string_view from) : rest_(from) {}
  bool ok() const { return ok_; }
  bool Whole() const { return ok_ && rest_.empty(); }  // understood to the last byte
  std::string_view rest() const { return rest_; }

  uint8_t Byte() {
    std::string_view byte = Raw(1);
    return byte.empty() ? 0 : static_cast<uint8_t>(byte[0]);
  }
  uint64_t Count();
  uint32_t Small();  // a count that fits into 32 bits
  int32_t Int() {
    uint32_t value = Small();
    return static_cast<int32_t>(value >> 1 ^ (~(value & 1) + 1));
  }
  template <class T>
    requires std::is_arithmetic_v<T>
  T Fixed() {
    T value{};
    std::string_view bytes = Raw(sizeof value);
    if (!bytes.empty()) std::memcpy(&value, bytes.data(), sizeof value);
    return value;
  }
  std::string_view Text() { return Raw(Count()); }
  std::string_view Raw(uint64_t size) {
    if (size > rest_.size()) {
      Fail();
      return std::string_view();
    }
    std::string_view bytes = rest_.substr(0, size);
    rest_.remove_prefix(size);
    return bytes;
  }
  RoomValue Get();
  RoomTable GetTable();
  RoomList GetList();
  // Passes over a value without building it, and answers its bytes.
  std::string_view Skip();
  void Fail() {
    ok_ = false;
    rest_ = {};
  }

 private:
  void SkipOne();
  size_t Enter();  // into a list or a table: how many entries follow
  RoomKey GetKey();
  std::string_view Checked(std::string_view text);

  std::string_view rest_;
  int depth_ = 0;
  size_t values_ = 0;
  bool ok_ = true;
};
