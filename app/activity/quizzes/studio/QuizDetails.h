#pragma once
#include <functional>

#include "app/interface/panels/CreatorUI.h"

namespace Quelt::Creator {

class QuizStudio;
struct QuizItem;
struct QuizLink;
struct QuizOptions;

// The right side of the quiz studio: how a question is asked and what learners read after it, or where a link leads.
class QuizDetails final : public Object {
 public:
  explicit QuizDetails(QuizStudio& studio);
  void Follow();  // what has changed

 private:
  void Build();
  void Fill();
  std::string NameOf(const QuizItem& item) const;
  void ShowName(const QuizItem& item);
  std::string Shape() const;  // what decides which fields there are
  void AddItem(Node& page, const QuizItem& item);
  void AddMore(Node& page, const QuizItem& item, bool graded);
  void AddFeedback(Node& page, const QuizItem& item);
  void AddLink(Node& page, const QuizLink& link, size_t place);
  void AddCondition(Node& page, const QuizLink& link, const QuizItem* from);
  void AddOrder(Node& page, const QuizLink& link, size_t place);
  void Change(const std::function<void(QuizItem&)>& change);
  void ChangeLink(const std::function<void(QuizLink&)>& change);
  void Switch(Node& page, std::string_view key, bool on, bool QuizOptions::* option);
  Node& Row(Node& page, std::string_view key);

  Ref<QuizStudio> studio_;
  std::string shape_, shown_, named_;  // shown: whose fields these are; named: with which words
};

}  // namespace Quelt::Creator
