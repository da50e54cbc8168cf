/*
 * Reads loosely typed properties into plain text, and joins the pages of a scene into one. Two
 * readers fill the same string, so their order matters: `properties` is meant to come first, then
 * `props`.
 */
#include "app/backend/records/SceneDocument.h"

#include "base/Random.h"

bool QueltJsonBlob::Read(std::string& value, const Json& from, JsonRules&) {
  // The object {"a":1} is kept as its JSON text, a string without added quotes.
  value = from.is_null() ? "" : from.is_string() ? from.get<std::string>() : WriteJson(from);
  return true;
}

namespace {

// An older name of `properties`: heard only while those are empty.
struct Props {
  static bool Read(std::string& value, const Json& from, JsonRules& rules) {
    std::string text;
    QueltJsonBlob::Read(text, from, rules);
    if (value.empty()) value = std::move(text);
    return true;
  }
  static void Write(const std::string&, Json&, JsonRules&) {}
};

template <class T>
void Move(std::vector<T>& from, std::vector<T>& to) {
  to.insert(to.end(), std::make_move_iterator(from.begin()), std::make_move_iterator(from.end()));
}

}  // namespace

RecordField OlderProps(std::string& properties) { return OnlyRead(Named("props", Via<Props>(properties))); }

std::string IQueltRecord::NewRandomNumber() { return std::to_string(Random::Shared().Whole(10000000, 99999999)); }

// Only the elements move; title, pagination and the rest stay those of this scene. An element that
// is on both pages ends up here twice.
void TP::Append(TP&& page) {
  Move(page.Documents, Documents);
  Move(page.Lumieres, Lumieres);
  Move(page.Cameras, Cameras);
  Move(page.Textes, Textes);
  Move(page.Characters, Characters);
  Move(page.ElementsEnvironnement, ElementsEnvironnement);
}
