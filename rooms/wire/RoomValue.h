#pragma once
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/Math.h"

class RoomValue;
class RoomTable;

// The values that rooms carry. Each keeps its exact type, so that an int32 never comes out as a byte or a float.
using Bytes = std::vector<uint8_t>;
using Ints = std::vector<int32_t>;
using Floats = std::vector<float>;
using RoomList = std::vector<RoomValue>;

// The key of a table: a text or a byte.
class RoomKey {
 public:
  RoomKey(std::string text) : text_(std::move(text)) {}
  RoomKey(std::string_view text) : text_(text) {}
  RoomKey(const char* text) : text_(text) {}
  RoomKey(uint8_t byte) : text_(1, static_cast<char>(byte)), byte_(true) {}
  RoomKey(int) = delete;  // say which byte it is: uint8_t{7}
  const std::string* text() const { return byte_ ? nullptr : &text_; }
  std::optional<uint8_t> byte() const { return byte_ ? std::optional(static_cast<uint8_t>(text_[0])) : std::nullopt; }
  bool operator==(const RoomKey&) const = default;

 private:
  friend class RoomTable;
  std::string text_;
  bool byte_ = false;
};

// Keeps its entries in the order in which they were set, and finds them quickly however many they are.
class RoomTable {
 public:
  struct Entry;
  RoomTable();
  RoomTable(std::initializer_list<Entry> entries);
  RoomTable(const RoomTable&);
  RoomTable(RoomTable&&) noexcept;
  ~RoomTable();
  RoomTable& operator=(const RoomTable&);
  RoomTable& operator=(RoomTable&&) noexcept;

  const RoomValue* Find(const RoomKey& key) const [[clang::lifetimebound]];
  const RoomValue* Find(std::string_view key) const [[clang::lifetimebound]];
  const RoomValue* Find(const char* key) const [[clang::lifetimebound]] { return Find(std::string_view(key)); }
  template <class T>
  const T* Get(const RoomKey& key) const [[clang::lifetimebound]];  // none when it is missing or of another type
  RoomValue& operator[](const RoomKey& key);
  bool Remove(const RoomKey& key);
  void Merge(const RoomTable& changes);  // null removes an entry
  size_t size() const;
  bool empty() const { return size() == 0; }
  const Entry* begin() const;
  const Entry* end() const;
  bool operator==(const RoomTable& other) const;  // in any order

 private:
  friend class WireReader;
  static constexpr size_t Few = 12, None = SIZE_MAX;  // so many are found without an index
  struct Index;
  size_t Place(std::string_view text, bool byte) const;
  std::vector<Entry> entries_;
  std::unique_ptr<Index> index_;
};

template <class T, class Any>
inline constexpr bool IsOneOf = false;
template <class T, class... Types>
inline constexpr bool IsOneOf<T, std::variant<Types...>> = (std::is_same_v<T, Types> || ...);

class RoomValue {
 public:
  using Any = std::variant<std::monostate, bool, uint8_t, int32_t, float, double, std::string, Bytes, Ints, Floats,
                           RoomList, RoomTable, Vector3, Quaternion>;
  RoomValue() noexcept;
  RoomValue(std::nullptr_t) : RoomValue() {}
  RoomValue(const char* text) : RoomValue(std::string(text)) {}
  RoomValue(std::string_view text) : RoomValue(std::string(text)) {}
  // Exactly these types: nothing is converted on the way in.
  template <class T>
    requires IsOneOf<std::remove_cvref_t<T>, Any>
  RoomValue(T&& value);
  // All in one source: with so many types to tell apart, each reader of this header would compile for seconds.
  RoomValue(const RoomValue&);
  RoomValue(RoomValue&&) noexcept;
  ~RoomValue();
  RoomValue& operator=(const RoomValue&);
  RoomValue& operator=(RoomValue&&) noexcept;

  bool IsNull() const { return any_.index() == 0; }
  template <class T>
  const T* As() const {
    return std::get_if<T>(&any_);
  }
  template <class T>
  T Or(T otherwise) const {
    const T* value = As<T>();
    return value ? *value : otherwise;
  }
  const Any& any() const { return any_; }
  bool operator==(const RoomValue&) const;

 private:
  Any any_;
};

struct RoomTable::Entry {
  RoomKey key;
  RoomValue value;
};

template <class T>
const T* RoomTable::Get(const RoomKey& key) const {
  const RoomValue* value = Find(key);
  return value ? value->As<T>() : nullptr;
}
