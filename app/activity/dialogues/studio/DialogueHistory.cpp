#include "app/activity/dialogues/studio/DialogueHistory.h"

namespace Quelt::Creator {

void DialogueHistory::Keep(const DialogueDef& now, const std::string& selected, const std::string& place) {
  future_.clear();
  if (!place.empty() && place == place_) return;
  place_ = place;
  past_.push_back({std::make_shared<const DialogueDef>(now), selected});
  if (past_.size() > Longest) past_.pop_front();
}

std::optional<DialogueHistory::Moment> DialogueHistory::Turn(Moments& from, Moments& to, const DialogueDef& now,
                                                             const std::string& selected) {
  place_.clear();
  const Json written = Record::ToTree(now);
  while (!from.empty()) {
    Moment moment = std::move(from.back());
    from.pop_back();
    // Saving gives it another version, and sometimes another id: that stays.
    DialogueDef then = *moment.dialogue;
    then.id = now.id;
    then.version = now.version;
    if (Record::ToTree(then) == written) continue;  // somebody has typed, and taken it back in the field
    to.push_back({std::make_shared<const DialogueDef>(now), selected});
    moment.dialogue = std::make_shared<const DialogueDef>(std::move(then));
    return moment;
  }
  return std::nullopt;
}

}  // namespace Quelt::Creator
