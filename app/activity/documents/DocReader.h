#pragma once
#include "app/activity/documents/DocPages.h"
#include "app/interface/panels/CreatorModal.h"

class Image;
class TextField;

namespace Quelt::UI {
class ProgressBar;
}

namespace Quelt::Creator {

class DocPaper;
class DocRecording;
class LazyGrid;

// The window in which one reads a document, a page at a time.
//
//   DocReader::Open("pdf:12", 3);
//   DocReader::Open("sheet:doc_7g3k", 1, {this, &Board::Turn}, "gate");   // hears which page is read; marks a word
class DocReader final : public Component {
 public:
  static void Open(const std::string& reference, int page = 1, Action<int> turned = {}, const std::string& find = {});
  static void Preview(const DocPages::View& view, int page);  // what somebody is writing: nothing is counted
  static void Close();
  static bool IsOpen();
  static std::string Showing();  // the reference; empty when nothing is open
  // Puts a page into the player's notebook, while they have one: its button shows then.
  static inline PerRun<Action<const std::string&, int>> Keep;

  void OnFrame() override;

 private:
  static constexpr size_t ShortestSearch = 2;
  static DocReader& Instance();
  void BuildWindow();
  void BuildTools();
  void BuildPage();
  void BuildFooter();
  void Begin(const std::string& reference);
  Task<> Load(std::string reference, int page);
  Task<> LoadWords(DocPages::View view);
  // `from`: so far down the page one goes on reading, a share of it.
  void Turn(int page, std::optional<float> from = {});
  void Draw(std::optional<float> from = {});
  void Find(const std::string& words);
  std::vector<int> PagesWith(const std::string& words) const;
  void StepMatch(int step);
  void ShowMatches();
  void ShowSections();
  void StyleSection(const DocSection& section, UI::QueltButton& button);
  void ShowProgress();
  void ReadKeys();

  Own<CreatorModal> modal_;
  Ref<DocPaper> paper_;
  Ref<DocRecording> recording_;
  Ref<Box> sections_;
  Ref<LazyGrid> sectionGrid_;
  Ref<TextField> searchField_;
  Ref<Label> pageLabel_, zoomLabel_, readLabel_, matchLabel_;
  Ref<UI::ProgressBar> readBar_;
  Ref<UI::QueltButton> before_, after_, beforeMatch_, nextMatch_, keep_;

  DocPages::View view_;
  DocPages::View listed_;  // whose sections are listed
  std::string reference_, search_;
  int page_ = 1, opened_ = 0;
  float shownZoom_ = 0;
  bool previewing_ = false, hasWords_ = false;
  Action<int> turned_;
  std::vector<int> matches_;  // pages
  size_t matchAt_ = 0;
  std::map<std::string, float> seen_;  // seconds, by section
};

}  // namespace Quelt::Creator
