#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

#include "base/Math.h"

class Value;
class Table;

// What rooms carry: a value keeps its exact type, so that an int32 never comes out as a byte or a float.
using Bytes = std::vector<uint8_t>;
using Ints = std::vector<int32_t>;
using Floats = std::vector<float>;
using List = std::vector<Value>;

// The key of a table: a text or a byte.
class Key {
 public:
  Key(std::string text) : text_(std::move(text)) {}
  Key(std::string_view text) : text_(text) {}
  Key(const char* text) : text_(text) {}
  Key(uint8_t byte) : text_(1, static_cast<char>(byte)), byte_(true) {}
  Key(int) = delete;  // say which byte it is: uint8_t{7}
  const std::string* text() const { return byte_ ? nullptr : &text_; }
  std::optional<uint8_t> byte() const { return byte_ ? std::optional(static_cast<uint8_t>(text_[0])) : std::nullopt; }
  bool operator==(const Key&) const = default;

 private:
  std::string text_;
  bool byte_ = false;
};

// Keeps its entries in the order in which they were set.
class Table {
 public:
  struct Entry;
  Table();
  Table(std::initializer_list<Entry> entries);
  Table(const Table&);
  Table(Table&&) noexcept;
  ~Table();
  Table& operator=(const Table&);
  Table& operator=(Table&&) noexcept;

  const Value* Find(const Key& key) const;
  const Value* Find(std::string_view key) const;
  template <class T>
  const T* Get(const Key& key) const;  // none when it is missing or of another type
  Value& operator[](const Key& key);
  bool Remove(const Key& key);
  void Merge(const Table& changes);  // null removes an entry
  size_t size() const;
  bool empty() const { return size() == 0; }
  const Entry* begin() const;
  const Entry* end() const;
  bool operator==(const Table& other) const;  // in any order

 private:
  friend class WireReader;
  std::vector<Entry> entries_;
};

template <class T, class Any>
inline constexpr bool IsOneOf = false;
template <class T, class... Types>
inline constexpr bool IsOneOf<T, std::variant<Types...>> = (std::is_same_v<T, Types> || ...);

class Value {
 public:
  using Any = std::variant<std::monostate, bool, uint8_t, int32_t, float, double, std::string, Bytes, Ints, Floats, List,
                           Table, Vector3, Quaternion>;
  Value() = default;
  Value(std::nullptr_t) {}
  Value(const char* text) : any_(std::string(text)) {}
  Value(std::string_view text) : any_(std::string(text)) {}
  // Exactly these types: nothing is converted on the way in.
  template <class T>
    requires IsOneOf<std::remove_cvref_t<T>, Any>
  Value(T&& value) : any_(std::forward<T>(value)) {}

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
  bool operator==(const Value&) const = default;

 private:
  Any any_;
};

struct Table::Entry {
  Key key;
  Value value;
};

template <class T>
const T* Table::Get(const Key& key) const {
  const Value* value = Find(key);
  return value ? value->As<T>() : nullptr;
}
