#pragma once
#include "app/backend/client/QueltCreatorApi.h"
#include "app/backend/records/Accounts.h"

// What came of a form that somebody sent to sign in or up: who they are, or what is wrong with the form.
struct Login {
  std::optional<User> user;
  UserError error;       // without any text when the answer made no sense
  bool refused = false;  // by the backend, not by a fault on the way
  std::string reason;    // why it can't right now, as a word

  static Task<Login> Ask(std::string route, User form);
  // For the forms that nobody needs to be signed in for. No token goes along.
  static Task<QueltCreatorApi::Answer> Send(std::string route, const User& form);
};
