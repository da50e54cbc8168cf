#include "tests/support/rooms/Account.h"

#include <thread>

#include "rooms/web/WebRequest.h"

Json Account::Do(const std::string& route, const std::string& body, bool form) {
  auto request = Make<WebRequest>("POST", service_ + "/API/v1" + route);
  if (form) {
    request->SetForm({{"json", body}});
  } else {
    request->SetJson(body);
  }
  if (!token_.empty()) request->headers = {{"Authorization", "Bearer " + token_}};
  request->timeout = 30;
  Task<> done = request->Send(web_);
  while (!done.Done()) {
    web_.Pump();
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
  if (!request->error.empty()) throw std::runtime_error(route + ": " + request->error + " " + request->body);
  return Json::parse(request->body);
}

Json Account::Post(const std::string& route, const Json& record) { return Do(route, record.dump(), true); }

Account Account::Register(Web& web, const std::string& service, const std::string& name, const std::string& password) {
  Account account(web, service);
  account.token_ = account
                       .Post("/users/register", {{"Nom", "Guest"},
                                                 {"Prenom", name},
                                                 {"Email", name + "@example.org"},
                                                 {"Username", name},
                                                 {"Password", password}})
                       .at("token");
  return account;
}

Account Account::SignIn(Web& web, const std::string& service, const std::string& name, const std::string& password) {
  Account account(web, service);
  account.token_ = account.Post("/users/connect", {{"Username", name}, {"Password", password}}).at("token");
  return account;
}

std::string Account::Ticket() { return Do("/photon/ticket", R"({"platform":"linux"})", false).at("ticket"); }
