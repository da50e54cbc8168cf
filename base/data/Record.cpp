/*
 * Turns the written list of a record's fields into a table of names and offsets, and moves values
 * between records and Json trees by it. Add collects the fields of a sample record, Settle makes
 * offsets of their addresses, and from then on Read and Write serve any record of that type
 * through a void pointer. Values go through the ValueKind of their field, which leads back here
 * for nested records, lists and maps. A failure travels outwards in JsonRules::why, where the
 * enclosing levels put their part of the path in front.
 */
#include "base/data/Record.h"

#include "base/Log.h"
#include "base/Numbers.h"
#include "base/Text.h"

namespace {

bool IsWordLetter(char letter) {
  auto code = static_cast<uint8_t>(letter);
  return Text::IsLetter(code) || Text::IsDigit(code) || letter == '_';
}

// The field in a piece of the list as it was written: `points`, or `Via<Rounded>(points)`.
std::string LastWord(std::string_view written) {
  // What stands behind the name is stepped over first, so the closing bracket of
  // `OnlyRead(points)` doesn't end up in it.
  size_t end = written.size();
  while (end > 0 && !IsWordLetter(written[end - 1])) --end;
  size_t begin = end;
  while (begin > 0 && IsWordLetter(written[begin - 1])) --begin;
  return std::string(written.substr(begin, end - begin));
}

std::string Shown(const Json& value) {
  std::string text = value.is_structured() ? (value.is_array() ? "a list" : "an object") : WriteJson(value);
  return Text::Length(text) > 60 ? Text::Cut(text, 60) + "..." : text;
}

// The reason starts with a colon because callers put a path before it. Record::Read strips it
// again when there is no path.
bool Wrong(const Json& from, JsonRules& rules, const char* meant) {
  return rules.Fail(": " + Shown(from) + " where " + meant + " is meant");
}

}  // namespace

// `names` is the source text of the same arguments that made `fields`, so both are walked side by
// side. A comma inside brackets or quotes doesn't end a piece: `id, Named("n", note)` gives two,
// not three.
void RecordFields::Add(std::string_view names, std::initializer_list<RecordField> fields) {
  size_t begin = 0, at = 0;
  for (RecordField field : fields) {
    int depth = 0;
    for (bool quoted = false; at < names.size(); ++at) {
      char letter = names[at];
      // Quotes come before brackets, so that a bracket within a quoted key doesn't change the
      // depth.
      if (letter == '"') quoted = !quoted;
      if (quoted) continue;
      if (letter == '(' || letter == '<' || letter == '{') ++depth;
      if (letter == ')' || letter == '>' || letter == '}') --depth;
      if (letter == ',' && depth == 0) break;
    }
    // A name given by Named stays; the text is the source for the others.
    if (field.name.empty()) field.name = LastWord(names.substr(begin, at - begin));
    begin = ++at;
    // The base lists its fields into this same collection, so they stand where Inherited stands in
    // the list. The nested call has its own `begin` and `at`.
    if (field.inherited) {
      field.inherited(field.value, *this);
    } else {
      fields_.push_back(std::move(field));
    }
  }
}

// The fields point into a sample that is gone once Of has made the kind. Their distance from its
// start holds for any record of the type, so that is kept, and the pointers are dropped.
void RecordKind::Settle(void* sample, void (*reset)(void*)) {
  reset_ = reset;
  for (RecordField& field : fields_) {
    places_.push_back({std::move(field.name), static_cast<char*>(field.value) - static_cast<char*>(sample), field.kind,
                       field.written});
  }
  fields_.clear();
}

std::vector<std::string> RecordKind::Names() const {
  std::vector<std::string> names;
  for (const Place& place : places_) names.push_back(place.name);
  return names;
}

// Most documents have the order of the list: the next one is tried first.
const RecordKind::Place* RecordKind::Find(std::string_view name, size_t& next) const {
  // `next` is kept by the caller between members. After `id` it is 1, so `points` is found at the
  // first try and leaves it at 2. An unknown name goes round once and leaves `next` standing for
  // the same place, so the members after it are still found quickly.
  for (size_t i = 0; i < places_.size(); ++i, ++next) {
    if (next >= places_.size()) next = 0;
    if (places_[next].name == name) return &places_[next++];
  }
  // Another case is accepted only after no exact name was found, so a field with the exact
  // spelling wins.
  for (const Place& place : places_) {
    if (place.name.size() == name.size() && Text::EqualIgnoringCase(place.name, name)) return &place;
  }
  return nullptr;
}

bool RecordKind::Read(void* record, const Json& from, JsonRules& rules) const {
  // This puts the whole record back to its defaults, while an object changes just the fields it
  // has members for.
  if (from.is_null() || (from.is_array() && from.empty())) {
    reset_(record);
    return true;
  }
  if (!from.is_object()) return Wrong(from, rules, "a record");
  size_t next = 0;
  for (const auto& [name, value] : from.get_ref<const Json::object_t&>()) {
    const Place* place = Find(name, next);
    // Without `nulls` a null is skipped before its kind sees it, so even a number keeps its
    // default instead of failing.
    if (!place || (value.is_null() && !rules.nulls)) continue;
    if (!place->kind->read(static_cast<char*>(record) + place->offset, value, rules)) {
      // An inner ": ..." becomes ".points: ...", then "[2].points: ..." in ReadList and
      // ".levels[2].points: ..." one record further out.
      return rules.Fail("." + place->name + rules.why);
    }
  }
  return true;
}

void RecordKind::Write(const void* record, Json& to, JsonRules& rules) const {
  to = Json::object();
  auto& object = to.get_ref<Json::object_t&>();
  object.reserve(places_.size());
  for (const Place& place : places_) {
    if (place.written == RecordField::Never) continue;
    // Whether a value is null shows only once its kind has written it, so the member is added
    // first and taken off again if it is to be left out. This needs AddMember to put it last.
    Json& value = AddMember(object, place.name);
    place.kind->write(static_cast<const char*>(record) + place.offset, value, rules);
    bool left = value.is_null() && (!rules.nulls || place.written == RecordField::UnlessNull);
    // A discarded value is how an unset MaybeThere says that its member is missing. It is left out
    // even where nulls are written.
    if (left || value.is_discarded()) object.pop_back();
  }
}

namespace RecordKinds {

bool Read(std::string& value, const Json& from, JsonRules& rules) {
  std::optional<std::string> text = from.is_null() ? std::string() : AsText(from);
  if (!text) return Wrong(from, rules, "a text");
  value = std::move(*text);
  return true;
}

bool Read(bool& value, const Json& from, JsonRules& rules) {
  std::optional<bool> flag = AsFlag(from);
  if (!flag) return Wrong(from, rules, "true or false");
  value = *flag;
  return true;
}

bool Read(int64_t& value, const Json& from, JsonRules& rules) {
  std::optional<int64_t> number = AsWhole(from);
  if (!number) return Wrong(from, rules, "a whole number");
  value = *number;
  return true;
}

bool Read(int32_t& value, const Json& from, JsonRules& rules) {
  int64_t number = 0;
  if (!Read(number, from, rules)) return false;
  // 3000000000 becomes -1294967296 as an int32_t, so the two differ and the value is refused
  // instead of wrapped. `value` is untouched by then.
  if (number != static_cast<int32_t>(number)) return Wrong(from, rules, "a smaller number");
  value = static_cast<int32_t>(number);
  return true;
}

bool Read(double& value, const Json& from, JsonRules& rules) {
  std::optional<double> number = AsNumber(from);
  if (!number) return Wrong(from, rules, "a number");
  value = *number;
  return true;
}

bool Read(float& value, const Json& from, JsonRules& rules) {
  double number = 0;
  if (!Read(number, from, rules)) return false;
  value = static_cast<float>(number);
  return true;
}

bool Read(Json& value, const Json& from, JsonRules&) {
  value = from;
  return true;
}

void Write(const std::string& value, Json& to) { to = value; }
void Write(bool value, Json& to) { to = value; }
void Write(int32_t value, Json& to) { to = value; }
void Write(int64_t value, Json& to) { to = value; }
void Write(float value, Json& to) { to = FromFloat(value); }
// JSON has no number for infinity or NaN, so these are written as text.
void Write(double value, Json& to) { to = std::isfinite(value) ? Json(value) : Json(Numbers::Shortest(value)); }
void Write(const Json& value, Json& to) { to = value; }

bool ReadList(void* list, const ListKind& kind, const Json& from, JsonRules& rules) {
  if (!from.is_array() && !from.is_null()) return Wrong(from, rules, "a list");
  // Entries that the record has by default go away first; otherwise the read ones would be added
  // to them. A null has nothing to loop over and leaves the list empty.
  kind.clear(list);
  size_t index = 0;
  for (const Json& item : from) {
    // The pointer from `add` is used at once, because the next `add` may move the entries.
    if (!kind.item().read(kind.add(list), item, rules)) {
      return rules.Fail("[" + std::to_string(index) + "]" + rules.why);
    }
    ++index;
  }
  return true;
}

void WriteList(const void* list, const ListKind& kind, Json& to, JsonRules& rules) {
  to = Json::array();
  auto& items = to.get_ref<Json::array_t&>();
  size_t count = kind.count(list);
  items.reserve(count);
  for (size_t i = 0; i < count; ++i) kind.item().write(kind.at(list, i), items.emplace_back(), rules);
}

bool ReadKey(std::string& key, const std::string& name) {
  key = name;
  return true;
}
// Member names are text, so number keys are parsed back. False makes ReadMap fail the whole map.
bool ReadKey(int32_t& key, const std::string& name) {
  std::optional<int32_t> number = Numbers::ParseInt(name);
  key = number.value_or(0);
  return number.has_value();
}
bool ReadKey(int64_t& key, const std::string& name) {
  std::optional<int64_t> number = Numbers::ParseLong(name);
  key = number.value_or(0);
  return number.has_value();
}

bool ReadMap(void* map, const MapKind& kind, const Json& from, JsonRules& rules) {
  if (!from.is_object() && !from.is_null() && !(from.is_array() && from.empty())) return Wrong(from, rules, "a map");
  kind.clear(map);
  // A null and an empty list both end here, with the map emptied.
  if (!from.is_object()) return true;
  for (const auto& [name, value] : from.get_ref<const Json::object_t&>()) {
    void* item = kind.add(map, name);
    if (!item) return rules.Fail(": " + Shown(name) + " can't be a key");
    if (!kind.item().read(item, value, rules)) return rules.Fail("[" + Shown(name) + "]" + rules.why);
  }
  return true;
}

void WriteMap(const void* map, const MapKind& kind, Json& to, JsonRules& rules) {
  to = Json::object();
  // `visit` is a plain function pointer and can't capture anything, so what it needs is handed
  // through `each` as a pointer. It may lie on the stack, as `each` calls back before it returns.
  struct Context {
    const MapKind& kind;
    Json::object_t& object;
    JsonRules& rules;
  } context{kind, to.get_ref<Json::object_t&>(), rules};
  kind.each(map, &context, [](void* passed, const std::string& key, const void* item) {
    auto& [kind, object, rules] = *static_cast<Context*>(passed);
    kind.item().write(item, AddMember(object, key), rules);
  });
}

}  // namespace RecordKinds
