/*
 * Makes a scene's record of one kind and gathers what is saved meanwhile, so that two quick saves
 * don't make two records. Make starts Create for the first caller and only queues changes for
 * later ones; Finish then writes the queue into the record. All of them share one entry per kind.
 */
#include "app/space/elements/SceneRecord.h"

#include <map>

#include "app/interface/kit/QueltLoc.h"
#include "app/space/elements/RuntimeMadeObject.h"
#include "engine/scene/Waits.h"

namespace {

struct Coming {
  bool creating = false;
  std::vector<std::function<Json(const Json&)>> changes;  // made while it is on its way
};
PerRun<std::map<std::string, Coming>> coming;

}  // namespace

void SceneRecord::Make(const std::string& kind, std::string_view nameKey, Json block, Changes changes,
                       Action<bool> done) {
  Coming& one = coming.Get()[kind];
  if (one.creating) return one.changes.push_back(std::move(changes));
  // The first caller's changes needn't be queued, since its block already holds the whole draft.
  Create(kind, Quelt::UI::QueltLoc::Get(nameKey), std::move(block), std::move(done)).Forget();
}

Task<> SceneRecord::Create(std::string kind, std::string name, Json block, Action<bool> done) {
  coming.Get()[kind].creating = true;
  const Ref<RuntimeMadeObject> record =
      co_await QueltRecords::Create(kind, std::move(block), std::move(name), QueltRecords::Nowhere);
  done(bool(record));
  // It counts once the room has told of it; a second one would compete with it.
  while (record && !QueltRecords::OfScene(kind)) co_await NextFrame();
  coming.Get()[kind].creating = false;
  if (record)
    Finish(*record, kind);
  else
    coming.Get()[kind].changes.clear();
}

// Save calls this as well once it finds the record, so the queue may be empty by the time Create
// gets here.
void SceneRecord::Finish(RuntimeMadeObject& record, const std::string& kind) {
  if (coming.Get()[kind].changes.empty()) return;
  record.WhenKnown({&record, [&record, kind] {
                      const Json before = QueltRecords::Read(record, kind).value_or(Json());
                      Json now = before;
                      // The queue is taken when the record is known, not before. Each change works
                      // on the result of the one before it.
                      for (const auto& change : std::exchange(coming.Get()[kind].changes, {})) now = change(now);
                      if (now != before) QueltRecords::Write(record, kind, std::move(now));
                    }});
}
