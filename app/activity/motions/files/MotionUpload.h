#pragma once
#include "app/activity/motions/MotionDef.h"
#include "app/activity/motions/QueltMotionPreview.h"
#include "app/activity/motions/files/QueltMotionImport.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

// The page on which somebody brings motions from a file into their library: which of them, what they are called, and
// the part that is played. What can't be stored stays there, and the next try goes on where this one ended. Works also
// without its page, for motions that somebody else brings.
class MotionUpload final : public Object {
 public:
  struct Draft final : Object {
    MotionDef motion;
    std::shared_ptr<const MotionData> data;
    bool chosen = true, travels = false;
  };
  Event<const std::vector<std::string>&> Done;  // the ids of those that are in the library now; none: one has left
  bool alone = false;                           // in a window of its own, which has a title and closes

  void Build(Node& page);
  void PickFile();
  Task<> Read(std::string path);
  Task<> Send();
  void Back();  // but not while motions are on their way
  bool IsSending() const { return sending_; }
  const std::vector<Own<Draft>>& drafts() const { return drafts_; }
  const ImportResult& result() const { return result_; }
  const std::set<int>& passed() const { return passed_; }  // steps of QueltMotionImport
  const std::vector<std::string>& made() const { return made_; }
  Task<std::string> Store(Own<Draft> draft);  // one of them, into the library; answers what went wrong

  // "walk_cycle--final": "Walk cycle final", of the sort "walking".
  static std::string Pretty(std::string_view fileName);
  static std::string_view Guess(std::string_view words, bool loops);
  static std::string Seconds(float seconds);

 private:
  void BuildHead();
  void BuildStage();
  void BuildPickArea(Node& stage);
  void BuildSide();
  void FillSide();
  void BuildChecks();
  void BuildTakes();
  void AddCheck(QueltMotionImport::Step step, std::string_view key, const std::string& detail);
  void Show(size_t draft);
  void MakeDrafts();
  QueltAnimations::Entry EntryOf(const Draft& draft) const;
  Task<> StorePicture(Own<Draft> draft);
  bool AnyChosen() const;
  void ShowProgress(float share);
  std::string BaseName() const;

  std::string path_, original_;  // the link of the file itself, once it is stored
  int originalId_ = 0;
  bool reading_ = false, sending_ = false;
  int reads_ = 0;
  std::set<int> passed_;
  ImportResult result_;
  std::vector<Own<Draft>> drafts_;
  size_t shown_ = 0;
  std::vector<std::string> made_;
  Ref<Box> head_, foot_, left_, side_;
  Ref<QueltButton> add_;
  Ref<QueltMotionPreview> preview_;
};

}  // namespace Quelt::Creator
