#pragma once
#include "app/making/panels/QueltObjectRoles.h"
#include "base/Task.h"

struct QueltElementProps;

namespace Quelt::Creator {

// A small behaviour that a creator adds to a thing: it falls, it can be picked up, it turns to whoever looks. It is a
// role with a page of its own, but it needs no block: its settings are properties that every element has.
struct PartDef {
  std::string id, icon, titleKey, lineKey, chipKey, keywordsKey, category = "interaction";
  int order = 0;
  bool used = false;        // see ObjectRole
  ObjectRole::Test fits;    // whether a thing could have it
  ObjectRole::Test active;  // it behaves so already, whoever set that
  using Do = std::function<void(RuntimeMadeObject&)>;
  Do turnOn, reset, tick;  // what it begins with; how it is undone; for its open page
  std::function<void(Node& page, RuntimeMadeObject&)> build;
  std::function<std::string(const RuntimeMadeObject&)> said;  // see InspectorTab
};

class QueltObjectParts {
 public:
  static constexpr std::string_view Key = "parts";  // the properties list those that were added

  static void Define(PartDef part);
  static std::vector<std::string> Added(const RuntimeMadeObject& object);
  static bool IsAdded(const RuntimeMadeObject& object, std::string_view id);
  static void List(RuntimeMadeObject& object, std::string_view id, bool on);
  // Changes properties for everybody; nothing is told where nothing changes.
  static void Props(RuntimeMadeObject& object, const std::function<void(QueltElementProps&)>& change);

  // Some pages say that they change all that is selected and has the role, too. The thing of the page comes first.
  static std::vector<RuntimeMadeObject*> ChangedBy(const Node& page, RuntimeMadeObject& object, std::string_view role);
  static void RemoveButton(Node& page, const ObjectRole& role, RuntimeMadeObject& object);
  // Takes a role from things. Where scripts use them, it asks first.
  static Task<> Remove(std::string roleId, std::vector<Ref<RuntimeMadeObject>> objects, bool fromOwnPage);
  static Task<int> CountFlowUses(std::vector<std::string> objectIds);       // blocks of this scene that name them
  static int Count(const Json& pages, std::string_view id, int depth = 0);  // in any document that has blocks
};

}  // namespace Quelt::Creator
