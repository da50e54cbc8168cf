#pragma once
#include "app/activity/counters/CounterVariable.h"
#include "app/lab/core/LabObject.h"
#include "engine/scene/Listed.h"

namespace Quelt::Interactables {

struct LabDeed;

// A number on a thing that learners count up and down. Linked to a variable of the scripts, it shows and changes that.
class LabCounter final : public Listed<LabCounter>, public ILabPart, public ILabReadout {
 public:
  static inline PerRun<Event<LabCounter&, int32_t>> Changed;  // on every device, within a quarter of a second

  int32_t Value() const;
  int32_t Min() const;
  int32_t Max() const;
  int32_t Step() const;
  void Add(int32_t steps);  // for who stands before it. What several add at once all counts
  // ---- for scripts
  void Set(int32_t value);
  void Change(int32_t by);

  static std::string Words(int32_t value, bool score);  // a score has at least three places: "007"
  LabObject* lab() const { return lab_.Get(); }

  static void Start();
  void OnCreate() override;
  void OnShown() override;
  void OnLab(LabObject& lab, const LabChange& change) override;
  void Readouts(std::vector<Reading>& into) override;

 private:
  static Json Count(LabDeed& deed);
  static void Watch();
  bool Linked() const { return variable_ && variable_->HasVariable(); }
  void Show();
  Ref<LabObject> lab_;
  Ref<Creator::CounterVariable> variable_;
  Ref<ElementText> display_;
  Color plain_{1, 1, 1, 1};
  Live<std::optional<int32_t>> last_;  // none: its values aren't known yet
};

}  // namespace Quelt::Interactables
