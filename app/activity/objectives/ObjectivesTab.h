#pragma once
#include "app/activity/objectives/QueltObjectives.h"
#include "app/making/panels/FeatureTab.h"
#include "app/making/panels/QueltEditRail.h"

namespace Quelt::Creator {

// Where a creator writes a list of tasks: its words, its tasks and steps in order, and how it goes. One task alone is
// written in the TaskWindow.
class ObjectivesTab final : public FeatureTab<QueltObjectives> {
 public:
  static constexpr size_t LongestTitle = 60;
  ObjectivesTab();
  bool OpensFirst(const RuntimeMadeObject&) const override { return true; }
  bool HidesPhysics(const RuntimeMadeObject&) const override { return true; }
  std::string Said(const RuntimeMadeObject& object) const override;  // but for its rows: they follow by themselves

  // ---- shared with the window of a task
  static std::string& Language();  // in which one writes
  static void AddLanguages(Node& page, std::string_view labelKey, const Action<>& changed);
  static Task<> Delete(Ref<QueltObjectives> list, std::string id);  // asks first
  // The name of a task until somebody writes a title: what it asks for, or "Task 3".
  static std::string PlainTitle(const TaskCondition& done, bool isStep, size_t number, std::string_view language);
  static void FollowNames();  // of things, in titles that nobody has written
  static void AddTask(QueltObjectives& list, const std::string& under = {});

 protected:
  void Show(Node& page, QueltObjectives& list) override;

 private:
  struct Row {
    std::string id;
    Ref<Label> number, title, about;
    Ref<Image> icon;
    std::string shows;  // the icon's name
  };
  void AddTasks(Node& page);
  void AddRow(Node& page, const TaskDef& task, const TaskDef* parent);
  void AddSettings(Node& page);
  void FillRows();
  std::vector<QueltContextMenu::Item> MenuOf(const std::string& id, bool isStep);
  static void Move(Ref<QueltObjectives> list, const std::string& id, int from, int to);
  static std::string About(const TaskDef& task);
  std::vector<Row> rows_;
};

// Lists what there is to do in a space, and makes new lists.
class QueltObjectivesPanel final : public CreatorPanel {
 public:
  static int Count() { return static_cast<int>(QueltObjectives::Present().size()); }
  static Task<> AddList();

 protected:
  void Build(Node& card) override;
  void BuildFoot(Node& card) override;
  std::vector<Entry> Entries() override;
  std::string_view EmptyKey() const override { return "objectives.panel.empty"; }
};

}  // namespace Quelt::Creator
