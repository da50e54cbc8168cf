#pragma once
#include <functional>

#include "base/Task.h"
#include "engine/scene/Component.h"

// Sits on the page of a form that counts only once its button is pressed. Who closes the page, leaves the room or ends
// the program while something is written there is asked first.
//
//   page.Add<UnsavedForm>([this](UnsavedForm& form) {
//     form.isChanged = [this] { return draft_ != before_; };
//     form.save = [this] { return Save(); };  // false: something is missing, and the form says what
//   });
//   if (co_await page.Get<UnsavedForm>()->MayClose()) Close();
class UnsavedForm final : public Component {
 public:
  std::function<bool()> isChanged;
  std::function<Task<bool>()> save;
  Task<bool> MayClose();  // nothing is written there, or it is saved, or the person lets it go

  static void Boot();
  void OnCreate() override;
  void OnDestroy() override;
};
