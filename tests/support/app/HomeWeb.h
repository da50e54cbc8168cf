#pragma once
#include <condition_variable>

#include "app/backend/records/Spaces.h"
#include "tests/support/app/SmallWeb.h"

// A backend that knows nothing but the lists of the home screen, with pictures that come with the program.
class HomeWeb {
 public:
  std::vector<SimpleTP> spaces;
  std::vector<TPScene> scenes;
  Json worlds = Json::array(), documents = Json::array();
  Json approval = Json::object();  // of every scene
  ~HomeWeb() { Hold(""); }
  void Hold(std::string route);  // keeps those who ask for it waiting, until it is another one
  int Asked(const std::string& route) { return web_.Asked(route); }  // how often: "GET /API/v1/queltSpaces"
  int broken = 0;            // so many of the next requests for lists are answered with an error
  std::string breaks;        // or only those to this route
  std::vector<Json> listed;  // what was asked of the list of spaces
  std::vector<Json> saved;   // what was sent to be kept
  std::string refuses;       // the title of what isn't kept, once

  SimpleTP& AddSpace(const std::string& title, const std::string& owner, const std::string& cover);
  TPScene& AddScene(const std::string& title, const std::string& cover);
  void AddWorld(const std::string& name, const std::string& cover, bool pc = true, bool mobile = true,
                bool headsets = true);
  void Furnish(int count, bool french = false);  // as a home that is lived in

  // Signs somebody in and opens the home screen.
  void Open(Stage& stage);
  static bool Until(Stage& stage, const std::function<bool()>& holds, double seconds = 30) {
    return stage.Until(holds, seconds);
  }
  void Settle(Stage& stage);  // until every card that is seen has its picture

 private:
  HttpResponse Answer(const HttpRequest& request);
  Json Page(const Json& query);
  std::mutex lock_;
  std::condition_variable released_;
  std::string held_;
  SmallWeb web_{[this](const HttpRequest& request) { return Answer(request); }};
};
