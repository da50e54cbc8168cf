#pragma once
#include <string>

#include "base/Json.h"
#include "service/net/Http.h"

// Why a request is turned down. Thrown: it undoes what the route had written.
struct Refusal {
  int status;
  std::string reason;          // a word for programs
  std::string error;           // a sentence for people
  Json more = Json::object();  // further members of the answer
};

namespace Reply {

HttpResponse Whole(const Json& answer);  // as it stands
HttpResponse Data(Json data);            // in the envelope that most answers share
HttpResponse Done();                     // the envelope alone
HttpResponse Refused(const Refusal& refusal);
HttpResponse SignedOut();
HttpResponse Page(int status, const std::string& body, const std::string& language = "en");  // for a browser

}  // namespace Reply

int64_t ToNumber(std::string_view text);                    // 0 when it is none
int64_t WholeOf(const Json& record, std::string_view key);  // ids, which clients write as text or as a number
