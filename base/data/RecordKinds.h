/*
 * Picks at compile time how a type is read and written, and hides the type behind tables of plain
 * functions that Record.cpp can work with. KindOf gives the table for a type; it leads to Usual,
 * whose Read and Write take the first branch that fits. Records, lists and maps go on from there
 * to Record.cpp as void pointers, and their parts come back through the KindOf of their own type,
 * so they can be nested. Via puts a converter in the place of the usual way for a single field.
 */
#pragma once
#include "base/data/Record.h"

// How each sort of field is read and written: the part of base/Record.h that nobody needs to read. The templates
// only say where things lie; the work is done in Record.cpp.
namespace RecordKinds {

bool Read(std::string& value, const Json& from, JsonRules& rules);
bool Read(bool& value, const Json& from, JsonRules& rules);
bool Read(int32_t& value, const Json& from, JsonRules& rules);
bool Read(int64_t& value, const Json& from, JsonRules& rules);
bool Read(float& value, const Json& from, JsonRules& rules);
bool Read(double& value, const Json& from, JsonRules& rules);
bool Read(Json& value, const Json& from, JsonRules& rules);
void Write(const std::string& value, Json& to);
void Write(bool value, Json& to);
void Write(int32_t value, Json& to);
void Write(int64_t value, Json& to);
void Write(float value, Json& to);
void Write(double value, Json& to);
void Write(const Json& value, Json& to);

// The `list` passed to these must be of the type that the table was made for, since they cast
// without a check. `add` appends an entry with default values and returns where it lies.
struct ListKind {
  const ValueKind& (*item)();
  void (*clear)(void* list);
  void* (*add)(void* list);
  size_t (*count)(const void* list);
  const void* (*at)(const void* list, size_t index);
};
bool ReadList(void* list, const ListKind& kind, const Json& from, JsonRules& rules);
void WriteList(const void* list, const ListKind& kind, Json& to, JsonRules& rules);

bool ReadKey(std::string& key, const std::string& name);
bool ReadKey(int32_t& key, const std::string& name);
bool ReadKey(int64_t& key, const std::string& name);
// Text keys are passed on without a copy; 32-bit keys widen to the overload below.
inline const std::string& KeyName(const std::string& key [[clang::lifetimebound]]) { return key; }
inline std::string KeyName(int64_t key) { return std::to_string(key); }

// The `key` given to `visit` may be a temporary made from a number, so it must be copied to be
// kept beyond the call.
struct MapKind {
  const ValueKind& (*item)();
  void (*clear)(void* map);
  void* (*add)(void* map, const std::string& key);  // none if it can't be a key
  void (*each)(const void* map, void* context, void (*visit)(void* context, const std::string& key, const void* item));
};
bool ReadMap(void* map, const MapKind& kind, const Json& from, JsonRules& rules);
void WriteMap(const void* map, const MapKind& kind, Json& to, JsonRules& rules);

template <class T>
concept Map = requires { typename T::mapped_type; };
// What has a mapped_type counts as a map even if it can append too, so the two concepts don't
// overlap.
template <class T>
concept List = requires(T list) {
  list.emplace_back();
  list.clear();
} && !Map<T>;
template <class T>
concept Maybe = requires(T value) {
  value.has_value();
  value.emplace();
  value.reset();
};
template <class T>
concept MaybeThere = Maybe<T> && Maybe<typename T::value_type>;  // a member that is missing, null or set
template <class T>
concept Listed = requires(T record, RecordFields& fields) { record.ListFields(fields); };
template <class T>
concept Converted = requires { typename T::JsonConverter; };

template <class T>
inline constexpr ListKind ListOf{
    KindOf<typename T::value_type>, [](void* list) { static_cast<T*>(list)->clear(); },
    [](void* list) -> void* { return &static_cast<T*>(list)->emplace_back(); },
    [](const void* list) { return static_cast<const T*>(list)->size(); },
    [](const void* list, size_t index) -> const void* { return &(*static_cast<const T*>(list))[index]; }};

template <class T>
inline constexpr MapKind MapOf{
    KindOf<typename T::mapped_type>, [](void* map) { static_cast<T*>(map)->clear(); },
    [](void* map, const std::string& name) -> void* {
      // The key is parsed before the map is touched, so a bad name adds nothing. A key that is
      // there already gets its existing entry back.
      typename T::key_type key;
      return ReadKey(key, name) ? &(*static_cast<T*>(map))[key] : nullptr;
    },
    [](const void* map, void* context, void (*visit)(void*, const std::string&, const void*)) {
      for (const auto& [key, item] : *static_cast<const T*>(map)) visit(context, KeyName(key), &item);
    }};

// Turns the void pointer back into a T. A field's address and its kind must therefore belong
// together. There is one such object for a pair of C and T, and it lasts the whole run, so
// pointers to it can be kept.
template <class C, class T>
inline constexpr ValueKind By{
    [](void* value, const Json& from, JsonRules& rules) { return C::Read(*static_cast<T*>(value), from, rules); },
    [](const void* value, Json& to, JsonRules& rules) { C::Write(*static_cast<const T*>(value), to, rules); }};

// The order of the branches decides where a type fits several, and Read and Write must agree on
// it, or a value would be written in one form and expected in another.
template <class T>
struct Usual {
  static bool Read(T& value, const Json& from, JsonRules& rules) {
    if constexpr (Converted<T>) {
      return T::JsonConverter::Read(value, from, rules);
    } else if constexpr (Listed<T>) {
      // The table of fields is built at the first use, not when a field of this type is listed. So
      // a record can hold a list of its own type without needing its table while that is being
      // made.
      return RecordKind::Of<T>().Read(&value, from, rules);
    } else if constexpr (std::is_enum_v<T>) {
      // Enums are stored by number, so renumbering the enumerators changes what existing documents
      // mean.
      int32_t number = 0;
      if (!RecordKinds::Read(number, from, rules)) return false;
      value = static_cast<T>(number);
      return true;
    } else if constexpr (MaybeThere<T>) {
      // The outer value is set because the member is there, even for null. With an optional of an
      // optional, a missing member leaves the outer one unset, null sets the outer and leaves the
      // inner one empty, and 5 sets both.
      return KindOf<typename T::value_type>().read(&value.emplace(), from, rules);
    } else if constexpr (Maybe<T>) {
      // The old value goes first, so null leaves it empty and anything else is read into a fresh
      // one.
      value.reset();
      return from.is_null() || KindOf<typename T::value_type>().read(&value.emplace(), from, rules);
    } else if constexpr (std::same_as<T, std::string> || std::same_as<T, Json>) {
      // Json can append and clear as well and would pass for a List, so it must be dealt with
      // before that branch.
      return RecordKinds::Read(value, from, rules);
    } else if constexpr (Map<T>) {
      return ReadMap(&value, MapOf<T>, from, rules);
    } else if constexpr (List<T>) {
      return ReadList(&value, ListOf<T>, from, rules);
    } else {
      // Numbers and flags remain. They bind by reference, so a type without its own overload, such
      // as uint32_t, doesn't compile.
      return RecordKinds::Read(value, from, rules);
    }
  }
  static void Write(const T& value, Json& to, JsonRules& rules) {
    if constexpr (Converted<T>) {
      T::JsonConverter::Write(value, to, rules);
    } else if constexpr (Listed<T>) {
      RecordKind::Of<T>().Write(&value, to, rules);
    } else if constexpr (std::is_enum_v<T>) {
      RecordKinds::Write(static_cast<int32_t>(value), to);
    } else if constexpr (Maybe<T>) {
      // An unset value writes nothing and relies on `to` coming in as null. With two layers, an
      // unset outer one is marked as discarded instead, and RecordKind::Write then drops the
      // member.
      if (value)
        KindOf<typename T::value_type>().write(&*value, to, rules);
      else if (MaybeThere<T>)
        to = Json(Json::value_t::discarded);
    } else if constexpr (std::same_as<T, std::string> || std::same_as<T, Json>) {
      RecordKinds::Write(value, to);
    } else if constexpr (Map<T>) {
      WriteMap(&value, MapOf<T>, to, rules);
    } else if constexpr (List<T>) {
      WriteList(&value, ListOf<T>, to, rules);
    } else {
      RecordKinds::Write(value, to);
    }
  }
};

}  // namespace RecordKinds

template <class T>
const ValueKind& KindOf() {
  return RecordKinds::By<RecordKinds::Usual<T>, T>;
}

template <class Converter, class T>
RecordField Via(T& field) {
  // The constructor takes the address and the usual kind, and the kind is then replaced. The name
  // stays empty, so Add still finds it in the written list.
  RecordField listed(field);
  listed.kind = &RecordKinds::By<Converter, T>;
  return listed;
}
