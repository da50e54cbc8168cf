#pragma once
#include "base/Only.h"
#include "engine/interface/canvas/Group.h"

class TPSLoader;

// Switches between the menus of the home screen, and locks them while a room is joined.
class HomeUIDisabler final : public Component {
 public:
  enum Menu { LearningMode, TrainingMode, QueltSpace };
  static inline Only<HomeUIDisabler> Instance;  // the first one

  std::array<Ref<Group>, 3> cgl;   // the menus; two of them may be one
  std::vector<Ref<Group>> others;  // panels that give way to each of these
  Ref<Group> AllUis;
  Ref<TPSLoader> learningModetpsloader, trainingModetpsloader;

  void ShowLearningMode() { Show(LearningMode); }
  void ShowTrainingMode() { Show(TrainingMode); }
  void ShowQueltSpace() { Show(QueltSpace); }
  void disableMenus() { Unlock(false); }
  void enableMenus() { Unlock(true); }
  static void Lock() {  // where there is a home screen
    if (HomeUIDisabler* menus = Instance.Get()) menus->disableMenus();
  }
  void ReloadTpFromApi(TPSLoader* list);

  void OnCreate() override;

 private:
  void Show(Menu menu);
  void Unlock(bool usable);
};
