#pragma once
#include "base/Only.h"
#include "engine/scene/Component.h"

// Who is signed in, for the whole run.
class UserData final : public Component {
 public:
  static inline Only<UserData> Instance;

  bool isLoggedIn = false, isAdmin = false;
  bool isCurrentSceneOwner = false;  // or an administrator
  std::string username, token, id, image, avatarLink, refreshToken;
  int tutorialPc = -1, tutorialMobile = -1, tutorialVr = -1;  // -1: not known

  void ClearData();
  void OnCreate() override;
};
