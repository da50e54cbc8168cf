#pragma once
#include "service/routing/Routes.h"

// What was answered to requests that carry an "Idempotency-Key". Who hears no answer asks again with the same key, and
// hears the first answer: nothing is done twice.
namespace Answers {

void Keep(Storage& storage);
std::optional<HttpResponse> Find(Database& database, const Call& call);
// Does what was asked, unless that was done before.
HttpResponse Once(Database& database, const Call& call, const std::function<HttpResponse(Database&)>& work);

}  // namespace Answers
