#pragma once
#include "base/data/Record.h"

// Which rooms this build meets others in, and whether one has to say who one is.
struct QueltPhotonEnvironments {
  enum Kind : int32_t { Development, Production };
  struct Profile {
    std::string appIdRealtime, appIdVoice;
    bool customAuth = true;
    FIELDS(appIdRealtime, appIdVoice, customAuth)
    bool IsComplete() const { return !appIdRealtime.empty() && !appIdVoice.empty(); }
  };
  Kind active = Development;
  Profile development, production;
  bool separateRoomsByCodeVersion = false;
  std::string sharedAppVersion = "net-0e80efd9";  // builds with the same one meet
  FIELDS(active, development, production, separateRoomsByCodeVersion, sharedAppVersion)

  const Profile& Get(Kind kind) const { return kind == Production ? production : development; }
  const Profile& Active() const { return Get(active); }
  static const QueltPhotonEnvironments* Load();  // none if the build has none
};
