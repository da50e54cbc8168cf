#pragma once
#include "app/blocks/language/PageDocument.h"
#include "app/space/elements/scene/SceneMaker.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/ServiceProcess.h"

// Rooms without looks, for tests and measures. "HomeScene" has what joins rooms, "GeneralScene" what keeps people in
// them.
struct PlainWorld {
  using Until = std::function<bool(const std::function<bool()>& holds)>;  // lets time pass
  // The service's scenes are everybody's and nobody's, under any number; a page of blocks is kept as if saved there.
  static void AddPlaces(const ServiceProcess& service);
  static void KeepPage(const ServiceProcess& service, int scene, const UnifiedPageDocument& page);
  // Everybody may furnish these scenes, but only some may write their programs.
  static void LetWrite(const ServiceProcess& service, int scene, const std::string& name);
  static void LetOnlyPlay(const ServiceProcess& service, int scene, const std::string& name);
  // From now on, nobody but this one may furnish them: all others are learners.
  static void LetOnlyPlay(const ServiceProcess& service, const std::string& maker = "tester");
  static void LetHost(const ServiceProcess& service, const std::string& name);  // all scenes, from their next visit on
  static void AddScenes();
  // A new person, with the program's home screen open.
  static void SignIn(const std::string& name, const Until& until);
  static void Enter(int scene, const Until& until);
  static Ref<SceneMaker> Open(Stage& stage);  // the world in the room, still empty
};
