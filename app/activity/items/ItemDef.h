#pragma once
#include "app/activity/clues/ClueDef.h"
#include "app/making/documents/LibraryHeader.h"

namespace Quelt::Creator {

// Something that an item says of itself: its weight, its price, whether it is sterile.
struct ItemProperty {
  static constexpr const char *Number = "number", *Text = "text", *YesNo = "yesno", *Money = "money";
  static constexpr std::array<const char*, 4> Kinds{Number, Text, YesNo, Money};
  std::string key;  // once in an item, in any case of letters
  LocText name;
  std::string kind = Number;
  std::string unit;  // after a number: "kg"
  Json value;
  FIELDS(key, name, kind, unit, value)

  bool IsNumber() const { return kind == Number || kind == Money; }
  std::string Words(const Json& of) const;  // a value of it, as people read it

  static std::string KeyOf(std::string_view name);  // "Énergie (kJ)": "energie_kj"
  static float AsNumber(const Json& value);         // 0 where it is none
  static bool AsYes(const Json& value);
};

struct ItemCarry {
  bool hand = true, bag = true;
  bool touch = false;  // taken by whoever touches it
  FIELDS(hand, bag, touch)
};

// The thing in a scene from which the item was made, so that it can be placed again.
struct ItemModel {
  std::string type = "myobject";  // its kind in the toolbox
  std::string link, name;
  std::string doc;  // its record
  FIELDS(type, link, name, doc)

  bool IsSet() const { return !link.empty() && !doc.empty(); }
};

// The definition of an item, wherever it lies: a document of the creator's library.
struct ItemDef final : ILibraryDoc {
  static constexpr const char *Kind = "items", *ClueOnTake = "take", *ClueOnLook = "look";
  int v = 1;
  LocText name, description;
  std::string icon;  // the link of its picture
  int iconId = 0;    // its file among the person's own
  std::vector<std::string> tags;
  std::vector<ItemProperty> properties;
  ItemCarry carry;
  int hands = 1;   // that it takes: 1 or 2
  int stack = 10;  // so many share a slot of the bag
  bool lookCloser = true;
  std::optional<ClueDef> clue;  // that it gives
  std::string clueWhen = ClueOnTake;
  ItemModel model;
  FIELDS(v, id, version, name, description, icon, iconId, tags, properties, carry, hands, stack, lookCloser, clue,
         clueWhen, model)

  std::string Name() const;  // never empty
  int Stack() const { return std::max(stack, 1); }
  bool HasTag(std::string_view tag) const;
  const ItemProperty* Property(std::string_view key) const [[clang::lifetimebound]];
  const ItemProperty* Price() const;                 // the first that is money
  std::string FreeKey(std::string_view name) const;  // for a new property
};

// How amounts of money read.
struct QueltItemsFormat {
  static constexpr const char* Currency = "€";
  static std::string Money(float amount);  // €12.50, or 12,50 €
};

}  // namespace Quelt::Creator
