#pragma once
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

// A document as a tree. Members keep their order.
using Json = nlohmann::ordered_json;

// Values by name in the order in which they were first added; for up to some hundred of them.
template <class T>
using ByName = nlohmann::ordered_map<std::string, T>;

// A value that was read, or the reason why it couldn't be: `if (!badge) Log::Warning("[Badges] " + badge.why);`
template <class T>
class Reading {
 public:
  std::string why;

  Reading(T read) : read_(std::move(read)) {}
  static Reading Failed(std::string why) {
    Reading none;
    none.why = std::move(why);
    return none;
  }
  explicit operator bool() const { return read_.has_value(); }
  T& operator*() [[clang::lifetimebound]] { return *read_; }
  const T& operator*() const [[clang::lifetimebound]] { return *read_; }
  T* operator->() [[clang::lifetimebound]] { return &*read_; }
  const T* operator->() const [[clang::lifetimebound]] { return &*read_; }
  T OrDefault() && { return read_ ? std::move(*read_) : T{}; }

 private:
  Reading() = default;
  std::optional<T> read_;
};

// Reads any text without risk: size and depth have limits, wrong UTF-8 is repaired, and of two members with one
// name the later wins.
Reading<Json> ReadJson(std::string_view text);
// Compact, or indented by two spaces for files that people open.
std::string WriteJson(const Json& tree, bool indented = false);

// A new last member, without a look whether there is one of that name.
Json& AddMember(Json::object_t& object [[clang::lifetimebound]], std::string name);

// Members of a tree from outside, whatever it is: a missing one, or one of another sort, gives the fallback.
// Numbers may be written as texts and the other way round.
// What is part of a tree ends with it: `lifetimebound` lets the compiler refuse one that is kept longer.
const Json& PartOf(const Json& tree [[clang::lifetimebound]], std::string_view key);  // a null if missing
std::string TextOf(const Json& tree, std::string_view key, std::string_view fallback = {});
float NumberOf(const Json& tree, std::string_view key, float fallback = 0);
int IntOf(const Json& tree, std::string_view key, int fallback = 0);
bool FlagOf(const Json& tree, std::string_view key, bool fallback = false);

// Single values, by the same rules. None where it can't be one.
std::optional<std::string> AsText(const Json& value);
std::optional<double> AsNumber(const Json& value);
std::optional<int64_t> AsWhole(const Json& value);
std::optional<bool> AsFlag(const Json& value);
// A float as it is written: 0.1, not 0.10000000149011612.
Json FromFloat(float value);
