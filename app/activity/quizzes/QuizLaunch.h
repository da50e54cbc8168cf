#pragma once
#include "app/activity/quizzes/QueltQuizzes.h"
#include "app/interface/panels/CreatorUI.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The window in which a host starts a quiz: which one, for whom, and how.
class QuizLaunch final : public Component {
 public:
  static Task<> Open(std::string quiz = {});  // empty: the first of one's own

 private:
  enum Whom { Everyone, Role, People };
  void Build(const std::string& quiz);
  void Fill();
  void BuildEmpty();
  void BuildWhom(Node& body);
  void BuildDetail();
  void BuildPeople(Node& box);
  void HearPeople(RoomPlayer&);
  void BuildWhere(Node& body);
  void BuildHow(Node& body, Node& rules);
  void Go();
  Task<> Launch(std::string quiz, LaunchOptions options);

  static inline Only<QuizLaunch> instance_;
  Own<CreatorModal> modal_;
  std::string chosen_;
  LaunchOptions options_;
  Whom whom_ = Everyone;
  Ref<Node> detail_, extras_;
};

}  // namespace Quelt::Creator
