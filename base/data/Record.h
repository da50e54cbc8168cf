#pragma once
#include <initializer_list>
#include <vector>

#include "base/data/Json.h"

// A record lists its fields once; reading, writing and defaults follow from the list, and copies are plain copies.
//
//   struct Badge {
//     std::string id;
//     int points = 5;
//     std::vector<Level> levels;                       // a record too
//     std::optional<std::string> note;                 // may be null
//     ByName<float> seconds;
//     FIELDS(id, points, levels, Named("n", note), Via<PhpMapConverter<float>>(seconds))
//     // also OnlyRead(points), which is never written, and UnlessNull(note), left out while it is null
//   };
//   auto badge = Record::Read<Badge>(text);            // false if it can't be read, and badge.why says why
//   std::string text = Record::Write(*badge);
//
// Members are written in the order of the list. Reading passes over unknown ones; missing ones keep their
// defaults; a null makes a text, list, map or record empty, and fails for a number or flag. A value of the wrong
// sort fails the whole record, so that none is ever half read. An empty list can stand for an empty map or record.
#define FIELDS(...)                                        \
  template <class Fields> /* only who reads it pays */     \
  void ListFields(Fields& fields) {                        \
    using ::Named; /* not another one that a source has */ \
    fields.Add(#__VA_ARGS__, {__VA_ARGS__});               \
  }

struct JsonRules {
  bool nulls = true;  // false: they are neither written nor read
  std::string why;    // what went wrong, from the outermost member to the innermost: `.levels[2].points: ...`
  bool Fail(std::string reason) {
    why = std::move(reason);
    return false;
  }
};
namespace Record {
inline const JsonRules Documents{};    // for libraries, accounts and everything else that is posted
inline const JsonRules Blocks{false};  // for what features keep in an element
}  // namespace Record

// How the values of one type are read and written. A converter is a struct with these two as static functions,
// taking the type instead of void*: a type names it `using JsonConverter = ...`, a field says `Via<...>(field)`.
struct ValueKind {
  bool (*read)(void* value, const Json& from, JsonRules& rules);
  void (*write)(const void* value, Json& to, JsonRules& rules);
};
template <class T>
const ValueKind& KindOf();

struct RecordField {
  std::string name;
  void* value;  // of the record that lists it
  const ValueKind* kind = nullptr;
  void (*inherited)(void* record, class RecordFields& fields) = nullptr;
  enum Written { Always, UnlessNull, Never } written = Always;

  template <class T>
    requires(!std::same_as<std::remove_const_t<T>, RecordField>)
  RecordField(T& field) : value(&field), kind(&KindOf<T>()) {}
  RecordField(std::string key, RecordField field) : RecordField(std::move(field)) { name = std::move(key); }
  RecordField(void* record, void (*list)(void*, RecordFields&)) : value(record), inherited(list) {}
};
inline RecordField Named(std::string name, RecordField field) { return {std::move(name), std::move(field)}; }
inline RecordField OnlyRead(RecordField field) {
  field.written = RecordField::Never;
  return field;
}
inline RecordField UnlessNull(RecordField field) {
  field.written = RecordField::UnlessNull;
  return field;
}
template <class Base>
RecordField Inherited(Base* record) {  // `FIELDS(Inherited<Header>(this), questions)`
  return {record, [](void* base, RecordFields& fields) { static_cast<Base*>(base)->ListFields(fields); }};
}

class RecordFields {
 public:
  void Add(std::string_view names, std::initializer_list<RecordField> fields);

 protected:
  std::vector<RecordField> fields_;
};

class RecordKind : RecordFields {
 public:
  template <class T>
  static const RecordKind& Of() {
    static const RecordKind kind = [] {
      RecordKind made;
      T sample{};
      sample.ListFields(static_cast<RecordFields&>(made));
      made.Settle(&sample, [](void* record) { *static_cast<T*>(record) = T{}; });
      return made;
    }();
    return kind;
  }
  bool Read(void* record, const Json& from, JsonRules& rules) const;
  void Write(const void* record, Json& to, JsonRules& rules) const;
  std::vector<std::string> Names() const;

 private:
  struct Place {
    std::string name;
    ptrdiff_t offset;
    const ValueKind* kind;
    RecordField::Written written;
  };
  void Settle(void* sample, void (*reset)(void*));
  const Place* Find(std::string_view name, size_t& next) const;
  std::vector<Place> places_;
  void (*reset_)(void* record) = nullptr;
};

namespace Record {

template <class T, std::same_as<Json> Tree>
Reading<T> Read(const Tree& tree, JsonRules rules = Documents) {
  T record{};
  if (!KindOf<T>().read(&record, tree, rules))
    return Reading<T>::Failed(rules.why.substr(rules.why.find_first_not_of(".: ")));
  return record;
}
template <class T>
Reading<T> Read(std::string_view text, const JsonRules& rules = Documents) {
  Reading<Json> tree = ReadJson(text);
  return tree ? Read<T>(*tree, rules) : Reading<T>::Failed(std::move(tree.why));
}
template <class T>
Json ToTree(const T& record, JsonRules rules = Documents) {
  Json tree;
  KindOf<T>().write(&record, tree, rules);
  return tree;
}
template <class T>
std::string Write(const T& record, const JsonRules& rules = Documents, bool indented = false) {
  return WriteJson(ToTree(record, rules), indented);
}
template <class T>
std::vector<std::string> Names() {  // of its members in a document
  return RecordKind::Of<T>().Names();
}

}  // namespace Record

#include "base/data/RecordKinds.h"
