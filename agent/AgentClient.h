#pragma once
#include "base/data/Json.h"
#include "rooms/web/Web.h"

// An agent that calls tools of the service on this machine. What goes wrong is thrown, in words for people.
class AgentClient {
 public:
  // Without a key it makes one for mila, and ends it when it is done.
  AgentClient(const std::filesystem::path& service, std::string key);
  AgentClient(const AgentClient&) = delete;
  ~AgentClient();

  Json Tools();
  Json Use(const std::string& tool, const Json& arguments = Json::object());  // waits also for what takes longer

 private:
  Json Send(const std::string& method, const std::string& url, const Json& body, const std::string& key);
  Json Call(const std::string& method, const Json& with);
  void MakeKey();

  Web web_;
  std::string address_, tools_, key_;
  std::string signIn_, id_;  // of a key that ends with this
  int calls_ = 0;
};
