#pragma once
#include "app/interface/panels/CreatorUI.h"
#include "app/lab/core/LabScene.h"
#include "app/lab/core/LabState.h"
#include "base/Only.h"

namespace Quelt::Interactables {

// Where the makers of a scene set the rules of its whole lab, keep it under names, and choose the substances that it
// offers. Each change counts at once.
//
//   LabSceneWindow::Open();
class LabSceneWindow final : public Component {
 public:
  static void Open();

 private:
  void Show();
  void Fill();
  void Follow();
  void FollowSubstances();
  template <class F>
  void Change(F change);
  void AddReadings(Node& page);
  void AddRules(Node& page);
  void AddSnapshots(Node& page);
  void AddSubstances(Node& page);
  void Toggle(const std::string& substance);
  void SaveSnapshot();
  void ListSnapshots();
  void ShowSnapshots(const std::vector<LabState::Snap>* snapshots);

  static inline Only<LabSceneWindow> instance_;
  Own<Creator::CreatorModal> modal_;
  LabSceneSettings shown_;
  size_t listed_ = 0;  // substances that were known when the list was built
  Ref<Node> snapshots_;
  std::optional<std::vector<LabState::Snap>> known_;  // the same, as they were last read
  std::string name_;                                  // of the next snapshot
};

}  // namespace Quelt::Interactables
