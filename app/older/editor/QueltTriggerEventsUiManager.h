#pragma once
#include <optional>

#include "app/making/panels/CreatorPick.h"
#include "app/older/events/QueltEventTrigger.h"
#include "base/Task.h"

class UnsavedForm;

namespace Quelt::Creator {

class Studio;

// The form of one event: a new one, a copy, or one that is there already. It names the thing that carries the event, so
// that it doesn't matter what is selected when the form is sent.
class QueltTriggerEventsUiManager final : public Component {
 public:
  static constexpr size_t ShortestName = 3, ShortestDescription = 3, LongestDescription = 40;
  static constexpr double ErrorSeconds = 3;
  static constexpr float HeadHeight = 74;        // of its column: some air below the bar
  static QueltTriggerEventsUiManager& Ensure();  // in the window, which it opens

  void Build(Studio& studio);
  void ShowEventsUI();  // empty, for the thing that is selected
  void CloneParams(const QueltEventTrigger& source);
  void Edit(const QueltEventTrigger& event);
  void Hide();
  void GiveWay(bool toTasks);  // they have no use for it; it comes back as it was left
  bool isUpdate() const { return isUpdate_; }
  const QueltEventTrigger& draft() const { return draft_; }

  void AddEventUi() { AddStep(true); }
  void AddConditionUi() { AddStep(false); }
  void PhotonCreateEvent();  // sends it, if nothing is missing

  void OnFrame() override;

 private:
  friend class QueltEventListUI;
  Task<> BeginOnceAsked(QueltEventTrigger event, bool isUpdate);
  void Begin(QueltEventTrigger event, bool isUpdate);
  void Name();
  Task<> DropOnceAsked();
  bool IsOpen() const;
  bool IsChanged() const;
  Task<bool> Save();
  void ShowFields();
  void ShowGroups();
  void AskForGroup();
  void AddStep(bool isEvent);
  void ShowSteps();
  void MarkStep(size_t number, std::string_view problem);
  bool CheckFields();
  std::string Problem(const DoubleTarget& step) const;  // the key of what is wrong with it; empty if nothing is
  void SetError(std::string_view key);

  Ref<Studio> studio_;
  Ref<UnsavedForm> form_;
  QueltEventTrigger draft_;
  std::string before_;  // the draft, as it began
  bool isUpdate_ = false;
  std::optional<bool> waits_;  // behind the tasks, with `isUpdate_`
  Ref<Node> groups_, steps_;
  Ref<TextField> name_, description_;
  Ref<Label> errorLabel_;
  Ref<QueltButton> addEventBtn_;
  double errorAt_ = -1;  // below 0: none is shown
};

// One step in the form: an effect or a condition, on which thing, and what else it needs.
class QueltEventListUI {
 public:
  static void Build(Node& parent, QueltTriggerEventsUiManager& form, size_t step);
  static void Pick(Node& row, CreatorPick::Options options, const std::string& chosen,
                   const Action<const std::string&>& picked);
};

}  // namespace Quelt::Creator
