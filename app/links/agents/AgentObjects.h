#pragma once
#include <map>

#include "app/backend/records/SceneDocument.h"
#include "base/Task.h"
#include "base/data/Json.h"
#include "engine/scene/Node.h"

class RuntimeMadeObject;

namespace Quelt::Mcp {

// Brings what an agent has placed, changed and removed into the room. All of it is saved already: so nothing of it is
// an unsaved change, or a step that the user could undo. One of these serves a batch, whose changes share their
// patience.
class AgentObjects final : public Object {
 public:
  explicit AgentObjects(const Json& changes);

  // Each answers why it couldn't be done, or nothing.
  Task<std::string> Spawn(Json change);
  Task<std::string> Update(Json change);
  void Remove(const std::string& id);
  static Task<> Hear(Own<AgentObjects> changed);  // until what was changed has come back from the room

  // Exactly three numbers, else what stood there before.
  static Vector3 Vec(const Json& value, Vector3 otherwise);

 private:
  static std::shared_ptr<IQueltRecord> ReadRecord(const Json& change, std::string& why);
  static void Change(IQueltRecord& record, const Json& change);
  static bool Moves(const Json& change);
  void NoteAsSaved(const Json& changes);
  Task<Ref<RuntimeMadeObject>> Find(std::string id);
  Task<> HangUp(Ref<RuntimeMadeObject> element, std::string under);  // empty: under nothing
  Task<bool> TakeOwnership(Ref<RuntimeMadeObject> element);
  std::string MergedProps(const std::string& id, const std::string& live, const std::string& wanted) const;

  std::map<std::string, std::string> propsBefore_;  // as they were saved before this batch
  double missing_ = 3, held_ = 2, leaving_ = 5;     // seconds that it may still wait for such things
};

}  // namespace Quelt::Mcp
