/*
 * Turns the loosely typed values of an item's properties into numbers, answers and readable text,
 * and finds properties by key, kind or free name. Values arrive as Json and may be a boolean, a
 * number or text, so Words goes through AsNumber, AsYes or AsText according to the property's
 * kind. FreeKey builds on KeyOf and Property to keep keys unique within one item.
 */
#include "app/activity/items/ItemDef.h"

#include "app/interface/kit/QueltLoc.h"
#include "app/interface/kit/QueltNumbers.h"
#include "base/Text.h"
#include "base/words/ScriptName.h"

namespace Quelt::Creator {

using UI::QueltLoc, UI::QueltNumbers;

std::string ItemProperty::Words(const Json& of) const {
  // Money is settled before the test for Number and so never gets the unit. A Number of 2 with the
  // unit "kg" reads "2 kg", and without a unit just "2".
  if (kind == Money) return QueltItemsFormat::Money(AsNumber(of));
  if (kind == YesNo) return QueltLoc::Get(AsYes(of) ? "common.yes" : "common.no");
  if (kind != Number) return AsText(of).value_or("");
  const std::string number = QueltNumbers::Say(static_cast<double>(AsNumber(of)), "0.##");
  return unit.empty() ? number : number + " " + unit;
}

std::string ItemProperty::KeyOf(std::string_view name) {
  std::string key = ScriptName(name);
  // A name of which ScriptName leaves nothing still needs a key.
  return key.empty() ? "prop" : key;
}

float ItemProperty::AsNumber(const Json& value) {
  if (value.is_boolean()) return value.get<bool>() ? 1 : 0;
  if (value.is_number()) return value.get<float>();
  return QueltNumbers::Parse(AsText(value).value_or(""));
}

bool ItemProperty::AsYes(const Json& value) {
  if (value.is_boolean()) return value.get<bool>();
  const std::string word = Text::Lower(Text::Trim(AsText(value).value_or("")));
  return word == "true" || word == "1" || word == "yes" || word == "oui";
}

std::string ItemDef::Name() const {
  std::string known = name.Get();
  return known.empty() ? QueltLoc::Get("items.unnamed") : known;
}

bool ItemDef::HasTag(std::string_view tag) const {
  return std::ranges::any_of(tags, [&](const std::string& one) { return Text::EqualIgnoringCase(one, tag); });
}

// The pointer leads into the properties vector, so it must not be kept once properties are added
// or removed.
const ItemProperty* ItemDef::Property(std::string_view key) const {
  const auto found =
      std::ranges::find_if(properties, [&](const auto& one) { return Text::EqualIgnoringCase(one.key, key); });
  return found == properties.end() ? nullptr : &*found;
}

const ItemProperty* ItemDef::Price() const {
  const auto found = std::ranges::find(properties, std::string_view(ItemProperty::Money), &ItemProperty::kind);
  return found == properties.end() ? nullptr : &*found;
}

std::string ItemDef::FreeKey(std::string_view name) const {
  const std::string wanted = ItemProperty::KeyOf(name);
  std::string key = wanted;
  // Counting starts at 2: with "weight" and "weight2" taken, the next is "weight3". Property
  // ignores case, so "Weight" counts as taken too.
  for (int i = 2; Property(key); ++i) key = wanted + std::to_string(i);
  return key;
}

std::string QueltItemsFormat::Money(float amount) {
  const std::string number = QueltNumbers::Say(static_cast<double>(amount), "0.00");
  return QueltLoc::Language() == "en" ? Currency + number : number + " " + Currency;
}

}  // namespace Quelt::Creator
