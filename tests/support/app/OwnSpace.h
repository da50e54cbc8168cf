#pragma once
#include "app/space/elements/scene/SceneMaker.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/engine/Stage.h"

// The whole program, in which somebody is signed in and at home. Lena has a space of her own.
class SpaceVisit {
 public:
  Json scene;
  Stage stage;

  explicit SpaceVisit(Json scene, const std::string& name = "lena");
  // Frames and the service go on until it holds, or for too long. Whatever is asked meanwhile is left to the test.
  bool Until(const std::function<bool()>& holds, double seconds = 30);
  bool Enter();  // until the space stands there, and she edits it
  bool GoHome();
  TP Saved();
  void Save(const TP& level);  // as another program does
  void Delete(std::string id);
  static RuntimeMadeObject& Element(std::string_view id);
  bool KeepAll();  // saves, and answers whether all of it is
  void Move(std::string_view id, Vector3 to);
};

struct HasService {  // before the program, which looks for it at its start
  MoodyService service;
};

// The same beside a service that misbehaves on request. The space holds the elements that a level says.
class OwnSpace : public HasService, public SpaceVisit {
 public:
  explicit OwnSpace(const TP& level);
  static TP Texts(int count);  // a level of so many
  void ForgetRooms();          // so that only what was saved is left. While she is at home.

 private:
  static Json Found(MoodyService& service);
};
