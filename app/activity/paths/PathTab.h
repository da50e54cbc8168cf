#pragma once
#include "app/activity/paths/QueltPath.h"
#include "app/interface/panels/CreatorUI.h"
#include "app/making/panels/FeatureTab.h"

namespace Quelt::Creator {

// Where a creator sets what a path is, and opens each of its stops.
class PathTab final : public FeatureTab<QueltPath> {
 public:
  PathTab() : FeatureTab(QueltPath::Kind, "paths.tab.path") {}
  bool OpensFirst(const RuntimeMadeObject&) const override { return true; }
  bool HidesPhysics(const RuntimeMadeObject&) const override { return true; }
  void Tick(RuntimeMadeObject& object) override;

  std::string Said(const RuntimeMadeObject& object) const override;
  static void OpenStop(QueltPath& path, int stop);  // -1: the path itself
  static float WalkTime(const QueltPath& path);     // seconds, with its waits
  static std::string Meta(const StopDef& stop);     // what is special about it

  // A field in which one chooses a motion, or none: put there by whoever has the motions.
  using MotionField = std::function<void(Node& row, const std::string& chosen, Action<const std::string&> pick)>;
  static inline PerRun<MotionField> motionField;
  static void AddMotion(Node& page, std::string_view labelKey, const std::optional<std::string>& chosen,
                        const Action<std::optional<std::string>>& pick);

 protected:
  void Show(Node& page, QueltPath& path) override;

 private:
  void ShowPath(Node& page);
  void ShowRow(Node& page, int stop);
  void AddTools(Node& page);
  void AddFacts(Node& page);
  void AddStops(Node& page);
  void AddStopRow(Node& list, int index);
  void AddTry(Node& page);
  void ShowStop(Node& page);
  void AddPlace(Node& page, const StopDef& stop);
  void AddFacing(Node& page, const StopDef& stop);
  void AddPace(Node& page, const StopDef& stop);
  void KeepPace();
  void AddStopTools(Node& page);
  template <class F>
  void Change(F change, bool rebuild = false);
  template <class F>
  void ChangeStop(F change, bool rebuild = false);
  void MoveStop(int to);

  Ref<QueltPath> open_;  // whose stop is shown
  int stop_ = -1;
  Ref<Label> length_, time_, count_;
  Ref<Slider> pace_;
  std::optional<float> wantedPace_;
};

}  // namespace Quelt::Creator
