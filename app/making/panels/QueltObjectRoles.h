#pragma once
#include <functional>

#include "app/space/elements/RuntimeMadeObject.h"

namespace Quelt::Creator {

// Something that a thing in the space can be made into: a door, a seat, a control.
struct ObjectRole {
  std::string id, icon, titleKey, lineKey;
  std::string tabId;  // of the page that edits it
  int order = 0;
  std::string category = "interaction";  // of QueltObjectRoles::Categories
  std::string chipKey, keywordsKey;      // a shorter title, and more words to find it by
  std::string block;                     // what it keeps with the element; its id, if nothing is said
  bool used = false;                     // by players: its page begins with how

  using Test = std::function<bool(const RuntimeMadeObject&)>;
  using Say = std::function<std::string(const RuntimeMadeObject&)>;
  using Done = Action<bool>;
  Test can, has;  // without `can`: everything; without `has`: whether the element has its block
  std::function<void(RuntimeMadeObject&, Done)> make;
  std::function<void(RuntimeMadeObject&)> remove;             // without it, the block goes
  std::function<void(Node&, RuntimeMadeObject&, Done)> more;  // controls for the card that offers it
  Say titleFor, lineFor;                                      // in place of the keys
};

class QueltObjectRoles {
 public:
  static constexpr std::array<std::string_view, 5> Categories{"interaction", "game", "physics", "look", "scene"};

  static void Register(ObjectRole role);        // one with the same id takes the place of the first
  static std::vector<const ObjectRole*> All();  // by their order
  static const ObjectRole* Find(std::string_view id);
  static const ObjectRole* ForTab(std::string_view tabId);
  static std::string TitleOf(const ObjectRole& role, const RuntimeMadeObject& object);
  static std::string LineOf(const ObjectRole& role, const RuntimeMadeObject& object);
  static std::string ChipOf(const ObjectRole& role, const RuntimeMadeObject& object);
  static bool Can(const ObjectRole& role, const RuntimeMadeObject& object);  // and hasn't yet
  static bool Has(const ObjectRole& role, const RuntimeMadeObject& object);
  static std::vector<const ObjectRole*> Open(const RuntimeMadeObject& object);
  static std::vector<const ObjectRole*> Held(const RuntimeMadeObject& object);
  static bool IsThing(const RuntimeMadeObject& object);  // a file or a model of the catalogue, not the surroundings
  static void Make(const ObjectRole& role, RuntimeMadeObject& object);  // and opens its page
  static void RemoveNow(const ObjectRole& role, RuntimeMadeObject& object);
  static std::string Said(const RuntimeMadeObject& object);  // which it has and could have
};

}  // namespace Quelt::Creator
