#pragma once
#include <functional>
#include <memory>

#include "app/activity/present/CutsceneBlock.h"
#include "app/space/elements/ElementFeature.h"
#include "base/data/Draft.h"

namespace Quelt::Creator {

// A film while it is edited. What is changed here goes into the room once it has been left alone for a moment, clip by
// clip: what others change in the meantime stays. Every change can be taken back.
//
//   draft->Do([](CutsceneBlock& film) { film.letterbox = false; });
class CutsceneDraft final : public Object {
 public:
  static constexpr double SaveAfter = 0.6;   // seconds without a further change
  static constexpr size_t MostUndone = 100;  // changes that can be undone
  using Film = ElementFeature<CutsceneBlock>;

  explicit CutsceneDraft(Film& film);
  const CutsceneBlock& operator*() const { return *draft_; }
  const CutsceneBlock* operator->() const { return &*draft_; }
  std::string selected;  // the id of a clip; comes back with a change that is taken back

  Event<> Changed;   // here
  Event<> Replaced;  // somebody else has changed it, or a change was taken back

  void Do(const std::function<void(CutsceneBlock&)>& change);
  bool CanUndo() const { return !past_.empty(); }
  bool CanRedo() const { return !future_.empty(); }
  void Undo() { Turn(past_, future_, &Step::after, &Step::before); }
  void Redo() { Turn(future_, past_, &Step::before, &Step::after); }

  bool IsWaiting() const { return saveAt_ >= 0; }  // to be written
  void Write();                                    // now, if it waits
  void Drop() { saveAt_ = -1; }
  void Work();  // each frame

 private:
  using Kept = std::shared_ptr<const CutsceneBlock>;
  struct Step {
    Kept before, after;
    std::string selected;
  };
  void Turn(std::vector<Step>& from, std::vector<Step>& to, Kept Step::* was, Kept Step::* then);
  void Follow();
  void WriteLater();

  Ref<Film> film_;
  Draft<CutsceneBlock> draft_;
  std::vector<Step> past_, future_;
  double saveAt_ = -1;
  bool writing_ = false;
};

}  // namespace Quelt::Creator
