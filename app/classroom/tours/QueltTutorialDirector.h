#pragma once
#include <set>
#include <string>

#include "base/Action.h"
#include "base/Only.h"
#include "base/Task.h"
#include "engine/scene/Component.h"

class Scene;
enum class SceneMode;

namespace Quelt::Tutorial {

// Decides when a tour starts: when somebody asks for it, and by itself for whoever is new. Tours start from the home
// screen.
class QueltTutorialDirector final : public Component {
 public:
  static constexpr double Patience = 60;  // seconds for the home screen to come up
  static void Boot();
  static void RequestHomeTour();
  static void RequestWorldTour();
  static void LeaveRoomThen(Action<> then);  // if they want to

  void OnEnable() override;

 private:
  void OnLoaded(Scene& scene, SceneMode mode);
  void ComeHome();
  Routine Home();
  static Task<> AskToLeave(Action<> then);
  static inline Only<QueltTutorialDirector> instance;
  std::set<std::string> offered_;  // people, by their ids
  Live<Action<>> onHome_;
};

}  // namespace Quelt::Tutorial
