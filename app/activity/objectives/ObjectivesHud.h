#pragma once
#include "app/activity/objectives/QueltObjectives.h"
#include "app/interface/notices/ScreenCard.h"

namespace Quelt::Creator {

// The card of the tasks, at the upper left of who plays: what to do now, how far it is and how long there is. Opens the
// window with the whole list. It is open for what is new, until that has been read, and whenever one presses it; a line
// is left of it otherwise. Headsets have the ObjectivesHandCard instead.
class ObjectivesHud final : public Component {
 public:
  static constexpr size_t MostRows = 6;               // of a checklist
  static std::string Duration(int64_t milliseconds);  // "1:15", "1:02:03"
  static std::string KeepWords(std::string words);    // none breaks at its hyphen: "follow-up"
  static std::string OnWrist();                       // of a headset
  // "Task 2 / 5" for the one that one works at, "2 / 5" for how many are done.
  static std::string FigureOf(const QueltObjectives& list);
  // Whether the whole card shows this list, and no window takes people's attention.
  static bool CanBeRead(const QueltObjectives& list);
  static bool ShowsHint(const QueltObjectives& list, const TaskDef& task);  // once it is given
  static bool DidAll(const QueltObjectives& list);  // once it has ended: nothing was missed or passed over
  void OnCreate() override;
  void OnFrame() override;

 private:
  using List = QueltObjectives;
  struct Left {  // of the time that a task has
    std::string words;
    ColorRole colour = ColorRole::TextSecondary;
    bool operator==(const Left&) const = default;
  };
  static Left TimeLeft(const List& list, const TaskDef& task);
  void HearChange() { stale_ = true; }
  void HearKeys();
  void Redraw(List& list);
  void ShowShort(const List& list, const std::string& time = {});  // the time that is left; empty: no limit
  void AddHead(Node& card, const List& list);
  void AddTask(Node& card, List& list, const TaskDef& task);
  static void AddDetail(Node& card, const TaskDef& task);
  void AddRows(Node& card, const List& list);
  static void AddBar(Node& card, const ObjectiveView& view, bool onTheWay);
  static void AddOpen(Node& card, const TaskDef& task);  // what it takes, by a button
  void AddOpenToLine(const List& list);
  void AddHint(Node& card, const List& list, const TaskDef& task);
  void AddFoot(Node& card, const List& list);
  void Unfold(const List& list, const TaskDef* task);  // on a phone
  void OpenForNews(const List& list, const TaskDef* current);
  void FoldOnceRead();
  bool IsUnread() const { return card_ && (fresh_ || unfolds_ || readBy_ > 0); }
  void Tick(const List& list);  // what changes while one walks, in place
  void MeasureWay(const List& list, const TaskDef* current);
  void OpenOthers(const List& list, const Node& button);

  Ref<UI::ScreenCard> card_;
  Ref<QueltObjectives> shown_;
  Ref<Label> away_, left_;
  Ref<Node> awayRow_, leftRow_, facts_;  // the last: the row of both, and of "Skip"
  Ref<Image> leftIcon_;
  std::vector<std::pair<std::string, Ref<Label>>> clocks_;  // of a checklist, by task
  std::string target_, awayWords_;
  Ref<Node> shape_;
  Left leftShown_;
  size_t others_ = 0;
  bool stale_ = true, fresh_ = false, awaits_ = false;
  bool unfolds_ = false, hinted_ = false;
  double next_ = 0, readBy_ = 0;  // the last: when a card that has opened by itself folds again
  std::string says_;              // "17/task_1 hint": what it has opened for
  double foldsAt_ = 0;            // 0: it stays as it is
};

}  // namespace Quelt::Creator
