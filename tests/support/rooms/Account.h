#pragma once
#include "base/data/Json.h"
#include "rooms/web/Web.h"

// Somebody's account at a service, reached as the program reaches it. Waits for each answer.
class Account {
 public:
  static Account Register(Web& web, const std::string& service, const std::string& name, const std::string& password);
  static Account SignIn(Web& web, const std::string& service, const std::string& name, const std::string& password);
  std::string Ticket();  // for the rooms
  // Sends the record as the form field "json"; throws what went wrong.
  Json Post(const std::string& route, const Json& record);

 private:
  Account(Web& web, std::string service) : web_(web), service_(std::move(service)) {}
  Json Do(const std::string& route, const std::string& body, bool form);
  Web& web_;
  std::string service_, token_;
};
