#pragma once
#include "app/activity/quizzes/studio/QuizParts.h"
#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class QuizStudio;

// The sections and questions of a quiz at the left of its studio: chosen, added, moved, copied and deleted there.
class QuizOutline final : public Object {
 public:
  explicit QuizOutline(QuizStudio& studio);
  void ShowChosen();  // where it stands in a long list

  static inline PerRun<std::string> Clipboard;  // a copied question; for all quizzes

 private:
  struct Look {
    QuizParts::Row row;
    std::string icon, words;
    bool selected = false, unfinished = false;
    bool operator==(const Look&) const = default;
  };
  struct Shown {
    Look look;
    Ref<Box> box;
  };
  void Build();  // the buttons below the list
  void Follow();
  void FollowWords(const std::string& place);
  std::vector<Look> Looks();
  Look LookOf(const QuizParts::Row& row);
  bool Unfinished(const QuizItem& item);
  Box& MakeRow(const Look& look);
  void FillSection(Box& box, const Look& look);
  void FillItem(Box& box, const Look& look);
  void LetMove(Box& box, const QuizParts::Row& row);
  std::pair<int, int> AmongAll(const QuizParts::Row& row, int from, int to) const;
  std::vector<QueltContextMenu::Item> Menu(const std::string& item);

  void AddQuestion(const std::string& type);
  void AddSection();
  void AddPool();
  void PasteRows();
  void Duplicate();
  void Paste(const std::string& after);
  void Move(int step);
  void Remove();

  Ref<QuizStudio> studio_;
  std::vector<Shown> rows_;
  std::map<std::string, bool> unfinished_;  // by question; those that aren't in it are looked at anew
  std::string search_, chosen_;
  Own<CreatorModal> dialog_;
};

}  // namespace Quelt::Creator
