#pragma once
#include "app/space/elements/SceneMaker.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/engine/Stage.h"

// The whole program beside a service that misbehaves on request. Lena is signed in and has a space of her own, with the
// elements that a level says.
class OwnSpace {
 public:
  MoodyService service;
  Json scene;
  Stage stage;

  explicit OwnSpace(const TP& level);
  // Frames and the service go on until it holds, or for too long. Whatever is asked meanwhile is left to the test.
  bool Until(const std::function<bool()>& holds, double seconds = 30);
  bool Enter();  // until the space stands there, and she edits it
  bool GoHome();
  void ForgetRooms();  // so that only what was saved is left. While she is at home.
  TP Saved();
  void Save(const TP& level);  // as another program does
  void Delete(std::string id);
  static RuntimeMadeObject& Element(std::string_view id);
};
