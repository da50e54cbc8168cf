#pragma once
#include "service/routing/Routes.h"

// Answers to requests that carry an "Idempotency-Key". A program that got no answer asks again with the same key, and
// gets the first answer: nothing is done twice.
namespace Answers {

void Keep(Backend& backend);
std::optional<HttpResponse> Find(Database& database, const Call& call);
// Does what was asked, unless that was done before.
HttpResponse Once(Database& database, const Call& call, const std::function<HttpResponse(Database&)>& work);

}  // namespace Answers
