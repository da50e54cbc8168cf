#pragma once
#include <deque>
#include <memory>

#include "app/activity/lines/DialogueDef.h"

namespace Quelt::Creator {

// A dialogue as it was before each change, so that every one of them can be taken back. What is typed in one place is
// one change.
class DialogueHistory {
 public:
  static constexpr size_t Longest = 100;
  struct Moment {
    std::shared_ptr<const DialogueDef> dialogue;
    std::string selected;
  };
  // `place`: where somebody types; empty for any other change.
  void Keep(const DialogueDef& now, const std::string& selected, const std::string& place = {});
  void EndTyping() { place_.clear(); }  // what is typed there next is another change
  bool CanUndo() const { return !past_.empty(); }
  bool CanRedo() const { return !future_.empty(); }
  // None if nothing of it would be seen.
  std::optional<Moment> Undo(const DialogueDef& now, const std::string& selected) {
    return Turn(past_, future_, now, selected);
  }
  std::optional<Moment> Redo(const DialogueDef& now, const std::string& selected) {
    return Turn(future_, past_, now, selected);
  }

 private:
  using Moments = std::deque<Moment>;
  std::optional<Moment> Turn(Moments& from, Moments& to, const DialogueDef& now, const std::string& selected);
  Moments past_, future_;
  std::string place_;
};

}  // namespace Quelt::Creator
