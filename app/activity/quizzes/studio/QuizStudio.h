#pragma once
#include "app/activity/questions/QuizDef.h"
#include "app/making/documents/OpenDocument.h"

namespace Quelt::Creator {

class QuizDetails;
class QuizMap;
class QuizOutline;
class QuizPage;
class VoiceHost;

// The window in which a quiz is written: its questions one by one, or all of them as a map with the ways between them.
class QuizStudio final : public Object {
 public:
  static constexpr const char *List = "list", *Map = "map";
  using Draft = OpenDocument<QuizDef>;

  static Own<QuizStudio> Open(QuizDef quiz);
  ~QuizStudio() override;
  Event<> Closed;

  Draft& document() const { return *draft_; }
  const QuizDef& quiz() const { return **draft_; }
  const std::string& language() const { return language_; }
  const std::string& view() const { return window_->tab(); }
  Studio& window() const { return *window_; }
  VoiceHost& voices() const { return *voices_; }
  QuizPage& page() const { return *page_; }
  QuizDetails& details() const { return *details_; }

  // ---- what one looks at: a question or a pool by its id, a section as "#s1", a link as "|2", by its place
  static std::string SectionWord(const std::string& id) { return "#" + id; }
  static std::string LinkWord(size_t place) { return "|" + std::to_string(place); }
  const std::string& selected() const { return draft_->selected; }
  const QuizItem* Item() const { return quiz().Item(selected()); }
  const QuizSection* Section() const;
  std::optional<size_t> Link() const { return LinkAt(selected()); }
  std::optional<size_t> LinkAt(const std::string& word) const;
  std::string CurrentSection() const;  // where something new goes
  void Select(const std::string& what);
  void ShowInList(const std::string& item);
  void SetLanguage(const std::string& code);
  Event<> Looked;  // at something else, or in another language

  void PickType(Box& at, const Action<const std::string&>& pick);  // of the types that suit the quiz
  void Hide(bool hidden);                                          // while its author tries it out
  Task<bool> Save() { return draft_->Save(); }
  void Close();

 private:
  void BuildWindow(QuizDef quiz);
  void ShowTab(bool map);
  void ShowName();
  void Check();
  void ShowLanguages();
  void Preview();
  Task<> Start();
  void ChooseStart();
  std::vector<QueltContextMenu::Item> More();

  std::string language_;
  std::shared_ptr<const QuizDef> opened_;  // as it was then
  Own<Studio> window_;
  Own<Draft> draft_;
  Own<VoiceHost> voices_;
  Own<QuizOutline> outline_;
  Own<QuizPage> page_;
  Own<QuizDetails> details_;
  Own<QuizMap> map_;
  Own<Object> dialog_;  // the one that lies over it
};

}  // namespace Quelt::Creator
