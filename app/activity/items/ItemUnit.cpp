/*
 * Answers questions about a unit from its own data and from the definition of its type. Def looks
 * the definition up anew on each call, so Name, Stack, Is and Value all have an answer for a type
 * that isn't known yet.
 */
#include "app/activity/items/ItemUnit.h"

#include "app/activity/items/QueltItems.h"
#include "app/interface/kit/QueltLoc.h"
#include "base/Text.h"

namespace Quelt::Creator {

std::shared_ptr<const ItemDef> ItemUnit::Def() const { return QueltItems::Known(type); }

std::string ItemUnit::Name() const {
  const auto def = Def();
  return def ? def->Name() : UI::QueltLoc::Get("items.unnamed");
}

int ItemUnit::Stack() const {
  const auto def = Def();
  return def ? def->Stack() : ItemDef().stack;
}

// A plain id has to match letter for letter. "tag:fruit" asks the definition for "fruit" instead,
// so it is false while the type is unknown.
bool ItemUnit::Is(std::string_view typeOrTag) const {
  if (typeOrTag.empty()) return false;
  if (!typeOrTag.starts_with(TagPrefix)) return type == typeOrTag;
  const auto def = Def();
  return def && def->HasTag(typeOrTag.substr(TagPrefix.size()));
}

bool ItemUnit::SameAs(const ItemUnit& other) const {
  const auto none = [](const Json& values) { return !values.is_object() || values.empty(); };
  // The order of members makes no difference.
  const auto equal = [](const Json& a, const Json& b) { return nlohmann::json(a) == nlohmann::json(b); };
  // src and copy don't count, so units taken from different placed items can share a slot.
  // Overrides that are null and overrides that are {} count as the same.
  return type == other.type && personal == other.personal &&
         (none(overrides) ? none(other.overrides) : !none(other.overrides) && equal(overrides, other.overrides));
}

// An override that holds null still wins over the value of the type; nullopt means that neither
// has the key.
std::optional<Json> ItemUnit::Value(std::string_view key) const {
  if (const Json* own = Find(overrides, key)) return *own;
  const auto def = Def();
  const ItemProperty* property = def ? def->Property(key) : nullptr;
  return property ? std::optional(property->value) : std::nullopt;
}

const Json* ItemUnit::Find(const Json& values, std::string_view key) {
  if (!values.is_object()) return nullptr;
  for (const auto& [name, value] : values.get_ref<const Json::object_t&>()) {
    if (Text::EqualIgnoringCase(name, key)) return &value;
  }
  return nullptr;
}

}  // namespace Quelt::Creator
