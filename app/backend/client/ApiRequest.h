#pragma once
#include "base/Cancel.h"
#include "rooms/web/WebRequest.h"

namespace Quelt::Creator {

// All that a request to the backend may have. Most need only a route and some JSON: see QueltCreatorApi::Get and Post.
struct ApiRequest {
  std::string method = "GET", route;
  std::vector<WebRequest::Part> parts = {};  // of a form; a part with a path is read from the disk while it is sent
  std::string json = {};                     // or this alone is the body
  std::string key = {};                      // under one key a thing is done once, however often it is asked for
  int seconds = 20;                          // for all of it; 0: as long as something moves
  Action<float> progress = {};               // 0 to 1
  Cancel cancel = {};
  std::optional<std::string> token = {};  // none: of who is signed in
  std::string base = {};                  // of another server; it ends without a slash
  std::string accept = "application/json";
};

}  // namespace Quelt::Creator
