#pragma once
#include "app/activity/questions/QuestionType.h"
#include "base/Only.h"

namespace Quelt::Creator {

// Writes what an answer does when somebody picks it: a reply, and changes of scores.
class ReactionEditor final : public Object {
 public:
  static void AddButton(Node& row, QuizEditContext& context, const std::string& key, const QuizWord& word);
  static void Open(QuizEditContext& context, const std::string& key, const std::string& word);

 private:
  std::optional<QuizWord> Get() const;
  void Put(const std::function<void(QuizWord&)>& change);
  void Draw();
  void DrawReply(Node& body, const QuizWord& word);
  void DrawScores(Node& body, const QuizWord& word);
  void DrawEffect(Node& body, const std::string& score, float amount);
  void Close();

  Own<QuizEditContext> context_;
  Own<CreatorModal> modal_;
  std::string key_, id_;
};

}  // namespace Quelt::Creator
