/*
 * Starts the program against a service of the test's own and signs in through the real login
 * request, so later requests find a token and an id in UserData.
 */
#pragma once
#include <gtest/gtest.h>

#include "app/Start.h"
#include "app/backend/client/Login.h"
#include "app/backend/session/UserData.h"
#include "tests/support/app/MoodyService.h"
#include "tests/support/app/SmallWeb.h"

// The program has just started, and Lena is signed in. Its service misbehaves on request.
struct SignedIn : testing::Test {
  MoodyService service;
  // Optional, so that the program starts only after the service knows lena. Declared after the
  // service, it also ends before it.
  std::optional<Stage> stage;

  SignedIn() {
    service.AddPerson("lena");
    stage.emplace(StartQuelt);
    SignIn("lena");
  }
  void SignIn(const std::string& name) {
    // The password follows from the name, as in "secret of lena", so SignIn works only for people
    // whom the service knows by that rule.
    auto login = Wait(Login::Ask("/users/connect", {.Username = name, .Password = "secret of " + name}));
    UserData::Instance->token = login.user->token.value_or("");
    UserData::Instance->id = login.user->Id.value_or("");
  }
  bool Until(const std::function<bool()>& holds, double seconds = 30) {
    return SmallWeb::Until(*stage, holds, seconds);
  }
  template <class T>
  T Wait(Task<T> task) {
    EXPECT_TRUE(Until([&] { return task.Done(); }));
    return task.Result();
  }
};
