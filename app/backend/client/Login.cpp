/*
 * Posts a sign-in or sign-up form as a part named "json" and sorts the answer into a user, a
 * refusal or a fault.
 */
#include "app/backend/client/Login.h"

#include "app/backend/client/ApiRequest.h"

// The token is given but empty; left out, it would be that of who is signed in.
Task<QueltCreatorApi::Answer> Login::Send(std::string route, const User& form) {
  return QueltCreatorApi::Ask(
      {.method = "POST", .route = std::move(route), .parts = {{"json", Record::Write(form), "", ""}}, .token = ""});
}

Task<Login> Login::Ask(std::string route, User form) {
  const QueltCreatorApi::Answer answer = co_await Send(std::move(route), form);
  if (answer->error.empty()) {
    Reading<User> user = Record::Read<User>(answer->body);
    if (user) co_return Login{std::move(*user)};
  } else if (answer->status != 400) {
    co_return Login{.error = {.error = answer->error}, .reason = TextOf(ReadJson(answer->body).OrDefault(), "reason")};
  }
  // Reached with status 400, or when an answer without an error held no User.
  Reading<UserError> wrong = Record::Read<UserError>(answer->body);
  if (wrong) co_return Login{.error = std::move(*wrong), .refused = true};
  if (answer->error.empty()) co_return Login{};
  co_return Login{.error = {.error = "failed to get response from server"}};
}
