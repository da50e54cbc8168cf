#pragma once
#include "base/data/Record.h"

// An account, as it signs in and as the backend describes it.
struct User {
  bool Result = false;  // signed in
  std::optional<std::string> token, refreshToken, Id, Nom, Prenom;
  int isAdmin = 0;  // 1: yes
  std::optional<std::string> Image, Username, avatar, Password, Email;
  int Validate = 0;
  std::optional<std::string> error;
  std::optional<int> tutorial_pc, tutorial_mobile, tutorial_vr;
  std::optional<std::string> device;  // a key by which the backend knows this device again
  FIELDS(Result, token, refreshToken, Id, Nom, Prenom, isAdmin, Image, Username, avatar, Password, Email, Validate,
         error, UnlessNull(tutorial_pc), UnlessNull(tutorial_mobile), UnlessNull(tutorial_vr), UnlessNull(device))
};

// The mistakes in the fields of a form.
struct UserError {
  std::vector<std::string> Nom, Prenom, Username, Password, Email;
  std::string error;
  FIELDS(Nom, Prenom, Username, Password, Email, error)
};
