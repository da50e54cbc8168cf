#pragma once
#include "app/activity/objectives/TaskOrder.h"
#include "base/Only.h"

namespace Quelt::Creator {

// The window in which a creator writes one task or step: its words, when it is done, the way there, a hint and a time
// limit. Every change counts at once.
class TaskWindow final : public Component {
 public:
  static constexpr size_t LongestTitle = 80;
  static void Open(QueltObjectives& list, const std::string& task, bool marksFault = false);
  static void Refresh();  // it looks different now
  static void Close();
  static TaskInList Edited();  // of which its rows speak
  void OnFrame() override;

 private:
  static inline Only<TaskWindow> instance_;
  bool IsOpenFor(const Node& thing) const;
  struct Range {
    float least, most;
  };
  template <class F>
  void Change(F change, bool refill = true);
  void Fill();
  void Build();
  void ShowFields(Box& fields);
  void Heading(Node& page, std::string_view key);
  void AddWords(Node& page, const TaskDef& task);
  template <class F>
  void ChangeDone(F change);
  void AddCondition(Node& page, const TaskDef& task);
  void AddGuide(Node& page, const TaskDef& task);
  void AddHint(Node& page, const TaskDef& task);
  void AddTime(Node& page, const TaskDef& task);
  void AddSeconds(Node& page, std::string_view key, float now, Range range, std::function<float&(TaskDef&)> field);

  Own<CreatorModal> modal_;
  Ref<QueltObjectives> list_;
  std::string task_;
  TaskCondition done_;  // as its rows change it
  bool stale_ = false, pickedKind_ = false;
  bool marksFault_ = false;  // says below what it asks for why nobody can do that, until they can
};

}  // namespace Quelt::Creator
