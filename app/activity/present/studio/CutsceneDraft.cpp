/*
 * Carries changes between the editor, the undo steps and the film in the room. Do changes the
 * draft, keeps the film before and after as one step and starts the wait that Work ends by calling
 * Write; Undo and Redo both run Turn. Changes from the room come in through Follow, which writing_
 * holds back during the draft's own write.
 */
#include "app/activity/present/studio/CutsceneDraft.h"

#include "app/space/elements/QueltRecords.h"
#include "engine/scene/Clock.h"

namespace Quelt::Creator {

CutsceneDraft::CutsceneDraft(Film& film) : film_(film), draft_(film.block()) {
  QueltRecords::Changed->Listen(
      Action<std::string_view, RuntimeMadeObject&>(this, [this](std::string_view kind, RuntimeMadeObject& element) {
        if (!writing_ && film_ && kind == film_->kind() && &element == &film_->element()) Follow();
      }));
}

// The choice is noted before the change runs, as the change may select another clip; undoing then
// brings the old one back. A change that leaves the film equal makes no step and no write.
void CutsceneDraft::Do(const std::function<void(CutsceneBlock&)>& change) {
  Kept before = std::make_shared<const CutsceneBlock>(*draft_);
  const std::string chosen = selected;
  change(*draft_);
  if (*draft_ == *before) return;
  past_.push_back({std::move(before), std::make_shared<const CutsceneBlock>(*draft_), chosen});
  if (past_.size() > MostUndone) past_.erase(past_.begin());
  future_.clear();
  WriteLater();
  Changed();
}

// Takes back this one change alone, not what others have done since.
void CutsceneDraft::Turn(std::vector<Step>& from, std::vector<Step>& to, Kept Step::* was, Kept Step::* then) {
  if (from.empty()) return;
  Step step = std::move(from.back());
  from.pop_back();
  const auto tree = [](const CutsceneBlock& film) { return Record::ToTree(film, Record::Blocks); };
  // For Undo, was is the film after the step and then the film before it. If a clip was moved from
  // 2 to 5 and somebody has renamed the film since, the clip returns to 2 and the new name stays.
  const Json turned = Merge::Onto(tree(*draft_), tree(*(step.*was)), tree(*(step.*then)));
  if (Reading<CutsceneBlock> film = Record::Read<CutsceneBlock>(turned, Record::Blocks)) *draft_ = std::move(*film);
  // The step takes the present choice along, for the way back.
  std::swap(selected, step.selected);
  to.push_back(std::move(step));
  WriteLater();
  Replaced();
}

void CutsceneDraft::Follow() {
  const CutsceneBlock before = *draft_;
  draft_.Follow(film_->block());
  if (*draft_ != before) Replaced();
}

// Each change starts the wait anew: after changes at 10.0 and 10.4 seconds, the first Work from
// 11.0 on writes both.
void CutsceneDraft::WriteLater() { saveAt_ = Clock::RealTime() + SaveAfter; }

void CutsceneDraft::Write() {
  if (!IsWaiting() || !film_) return;
  saveAt_ = -1;
  writing_ = true;  // the draft follows once all of it is written
  QueltRecords::Write(film_->element(), film_->kind(), draft_);
  writing_ = false;
}

void CutsceneDraft::Work() {
  if (IsWaiting() && Clock::RealTime() >= saveAt_) Write();
}

}  // namespace Quelt::Creator
