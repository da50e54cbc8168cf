/*
 * Keeps the settings as a map in memory, which Store fills from one JSON file when it is made.
 * Getters and setters work on the map alone; setters note in `changed` that it differs from the
 * file, and Save writes the whole file if so. A file that can't be parsed is read line by line for
 * what is left of it.
 */
#include "base/data/Settings.h"

#include "base/Log.h"
#include "base/PerRun.h"
#include "base/Text.h"
#include "base/data/Files.h"
#include "base/data/Json.h"

namespace {

using Value = std::variant<std::string, int32_t, float>;

bool Take(const Json& from, Value& value) {
  if (from.is_string()) {
    value = from.get<std::string>();
  } else if (from.is_number_integer() && from.get<int64_t>() == from.get<int32_t>()) {
    // The sort is kept: 5 becomes an int32_t and 5.0 a float. A whole number beyond 32 bits, like
    // 3000000000, changes in the conversion and is refused.
    value = from.get<int32_t>();
  } else if (from.is_number_float()) {
    value = from.get<float>();
  } else {
    return false;
  }
  return true;
}

struct Store {
  // Static, so that Save can ask for it without touching the store.
  static inline bool open = false;
  std::string path = Files::Data() + "/settings.json";
  // std::less<> allows lookups by string_view without making a string.
  std::map<std::string, Value, std::less<>> values;
  bool changed = false;

  ~Store() { open = false; }
  Store() {
    open = true;
    std::optional<std::string> text = Files::Read(path);
    // Without a file the store starts empty and unchanged, so Save writes none until something is
    // set.
    if (!text) return;
    Reading<Json> tree = ReadJson(*text);
    if (tree && tree->is_object()) {
      for (const auto& [key, value] : tree->items()) Add(key, value);
    } else {
      Rescue(*text, tree ? "it is no object" : tree.why);
    }
  }

  // Leaves `changed` alone, since what was loaded is in the file already. Values that Take refuses
  // are skipped.
  void Add(const std::string& key, const Json& from) {
    Value value;
    if (Take(from, value)) values[key] = std::move(value);
  }

  // Each line holds one value, so that damage in one place costs only what stood there.
  void Rescue(const std::string& text, const std::string& why) {
    for (const std::string& line : Text::Lines(text)) {
      // `"volume": 3,` becomes `{"volume": 3}`, an object of its own. The lines with the outer
      // braces become "{{}" and "{}}", fail to parse and are passed over.
      Reading<Json> one = ReadJson("{" + Text::Trim(Text::Trim(line), ",") + "}");
      if (!one) continue;
      for (const auto& [key, value] : one->items()) Add(key, value);
    }
    // The old text is put aside here, before a Save can replace it.
    Files::Write(path + ".damaged", text);
    Log::Error("[Settings] " + path + " was damaged (" + why + "); " + std::to_string(values.size()) +
               " values were saved, and the old file lies beside it");
    // Makes the next Save replace the damaged file even if nobody sets anything.
    changed = true;
  }

  void Set(std::string_view key, Value value) {
    auto found = values.find(key);
    // The sort counts too: a float 1 over an int32_t 1 is a change.
    if (found != values.end() && found->second == value) return;
    values.insert_or_assign(std::string(key), std::move(value));
    changed = true;
  }

  template <class T>
  T Get(std::string_view key, T fallback) const {
    auto found = values.find(key);
    // get_if gives null for a value of another sort, which leads to the fallback as a missing key
    // does.
    const T* value = found == values.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : fallback;
  }

  bool Save() {
    if (!changed) return true;
    Json tree = Json::object();
    auto& object = tree.get_ref<Json::object_t&>();
    for (const auto& [key, value] : values) {
      Json& member = AddMember(object, key);
      if (auto* text = std::get_if<std::string>(&value)) member = *text;
      if (auto* number = std::get_if<int32_t>(&value)) member = *number;
      if (auto* number = std::get_if<float>(&value)) member = FromFloat(*number);
    }
    // After a failed write `changed` stays true, so the next Save tries again. The indented form
    // puts one value on a line, which Rescue depends on.
    changed = !Files::Write(path, WriteJson(tree, true) + "\n", Files::Lasting);
    return !changed;
  }
};

PerRun<Store> store;

}  // namespace

namespace Settings {

std::string Text(std::string_view key, std::string_view fallback) { return store->Get(key, std::string(fallback)); }
int32_t Int(std::string_view key, int32_t fallback) { return store->Get(key, fallback); }
float Float(std::string_view key, float fallback) { return store->Get(key, fallback); }
bool Has(std::string_view key) { return store->values.find(key) != store->values.end(); }

void SetText(std::string_view key, std::string_view value) { store->Set(key, std::string(value)); }
void SetInt(std::string_view key, int32_t value) { store->Set(key, value); }
void SetFloat(std::string_view key, float value) { store->Set(key, value); }
void Remove(std::string_view key) {
  auto found = store->values.find(key);
  if (found == store->values.end()) return;
  store->values.erase(found);
  store->changed = true;
}
void RemoveAll() {
  // Must look before the map is cleared, and keeps an earlier change that is still unsaved.
  store->changed |= !store->values.empty();
  store->values.clear();
}
// Without an open store there is nothing to write, and that counts as success.
bool Save() { return !Store::open || store->Save(); }

}  // namespace Settings
