#pragma once
#include "base/data/Merge.h"
#include "base/data/Record.h"

// A record as somebody edits it while others may change it too. Only what is changed here counts:
//
//   Draft<PlayersSetup> draft(setup);
//   draft->roles[0].color = "#FF0000";
//   draft.Follow(setup);                             // others changed it: the draft shows that as well
//   QueltRecords::Write(element, "players", draft);  // writes the colour alone
template <class T>
class Draft {
 public:
  explicit Draft(const T& from = {}) : from_(Tree(from)), edited_(from) {}
  T* operator->() { return &edited_; }
  const T* operator->() const { return &edited_; }
  T& operator*() { return edited_; }
  const T& operator*() const { return edited_; }

  bool Changed() const { return Tree(edited_) != from_; }
  // The current record with the changes made here. An entry that others have removed stays away.
  Json Onto(const Json& now) const { return Merge::Onto(now.is_object() ? now : from_, from_, Tree(edited_)); }
  // Somebody has changed the record, or it was written from here.
  void Follow(const T& now) {
    Json tree = Tree(now);
    if (Reading<T> both = Record::Read<T>(Onto(tree), Record::Blocks)) edited_ = std::move(*both);
    from_ = std::move(tree);
  }

 private:
  static Json Tree(const T& record) { return Record::ToTree(record, Record::Blocks); }
  Json from_;  // as it was when nothing was changed here
  T edited_;
};
