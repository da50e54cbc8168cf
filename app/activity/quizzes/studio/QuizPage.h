#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "base/Task.h"

namespace Quelt::Creator {

class QuestionEditor;
class QuizStudio;
struct QuizItem;
struct QuizSection;

// The middle of the quiz studio: the chosen question with its answers, or a section, or a pool.
class QuizPage final : public Object {
 public:
  explicit QuizPage(QuizStudio& studio);
  void Show(bool on);
  void BuildSoon();   // once what was pressed is let go
  void ShowVoices();  // the languages that have one
  void Write();       // a question that has no words yet

 private:
  Task<> BuildLater();
  void Build();
  void Fill();
  void BuildSection(const QuizSection& section);
  void BuildPool(const QuizItem& pool);
  void BuildQuestion(const QuizItem& item);
  void AddHead(const QuizItem& item);
  void AddText(const QuizItem& item);
  void AddMedia(Node& card, const QuizItem& item);
  void ShowNumber();
  void ChangeType(const std::string& type);
  Task<> AskType(std::string type);
  void SetPicture(const std::string& question, const std::string& link);
  std::string PlaceIn(const std::string& question);  // of a change that its editor has made
  Task<> FetchPicture(std::string link, Ref<Image> into);

  Ref<QuizStudio> studio_;
  Ref<Box> page_;
  Ref<ScrollView> view_;
  Ref<Label> number_;
  Ref<TextField> unwritten_;
  Ref<Node> pills_;
  std::string shown_;  // what is built, and in which language
  bool coming_ = false;
  Ref<const Node> used_;  // what the last change was made with
  int edits_ = 0;
};

}  // namespace Quelt::Creator
