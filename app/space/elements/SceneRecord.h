#pragma once
#include "app/space/elements/QueltRecords.h"

// Keeps a record that a scene has once, as its roles or its look. It is made when something is first saved; what is
// saved while it is on its way goes into it, not into a second one.
//
//   SceneRecord::Save("sceneLook", "look.record", draft, {this, &X::OnSaved});
class SceneRecord {
 public:
  // Only what was changed in the draft, which then follows. `done` hears whether it could be written.
  template <class T>
  static void Save(const std::string& kind, std::string_view nameKey, Draft<T>& draft, Action<bool> done) {
    const Changes changes = [draft](const Json& now) { return draft.Onto(now); };
    if (RuntimeMadeObject* record = QueltRecords::OfScene(kind)) {
      Finish(*record, kind);
      return done(QueltRecords::Write(*record, kind, draft));
    }
    if (!draft.Changed()) return;
    const T whole = *draft;
    draft.Follow(whole);
    Make(kind, nameKey, Record::ToTree(whole, Record::Blocks), changes, std::move(done));
  }

 private:
  using Changes = std::function<Json(const Json& now)>;
  static void Make(const std::string& kind, std::string_view nameKey, Json block, Changes changes, Action<bool> done);
  static Task<> Create(std::string kind, std::string name, Json block, Action<bool> done);
  static void Finish(RuntimeMadeObject& record, const std::string& kind);
};
