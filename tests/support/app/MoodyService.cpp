#include "tests/support/app/MoodyService.h"

#include <unistd.h>

#include "app/entry/backend/Online.h"
#include "base/Files.h"
#include "base/Log.h"
#include "service/Backend.h"
#include "service/rooms/RoomServer.h"

namespace {

std::string RouteOf(const HttpRequest& request) {
  return request.path.starts_with(Routes::Base) ? request.path.substr(std::strlen(Routes::Base)) : request.path;
}

}  // namespace

MoodyService::MoodyService() {
  std::string folder = (std::filesystem::temp_directory_path() / "quelt-moody-XXXXXX").string();
  Expect(mkdtemp(folder.data()), "No folder for the service: " + folder);
  folder_ = folder;
  backend_ = std::make_unique<Backend>(folder_ / "data");
  Return();
  backend_->address = address_;
  Online::Use({address_});
}

MoodyService::~MoodyService() {
  Leave();
  backend_.reset();
  std::filesystem::remove_all(folder_);
}

void MoodyService::Return() {
  if (server_) return;
  leaving_ = false;
  rooms_ = std::make_unique<RoomServer>([this](std::string_view ticket) {
    Person holder = backend_->HolderOfTicket(ticket);
    return holder.id ? std::to_string(holder.id) : std::string();
  });
  rooms_->Open(folder_ / "data");
  server_ = std::make_unique<Server>([this](const HttpRequest& request) { return Hear(request); });
  rooms_->Serve(*server_);
  std::string wrong = server_->Open({.port = port_, .folder = folder_, .plain = true});
  Expect(wrong.empty(), "The service can't open: " + wrong);
  port_ = server_->port();
  address_ = "http://127.0.0.1:" + std::to_string(port_);
}

void MoodyService::Leave() {
  if (!server_) return;
  {
    std::lock_guard hold(lock_);
    leaving_ = true;
  }
  changed_.notify_all();
  server_->Close();
  rooms_->Close();
  server_.reset();
  rooms_.reset();
}

void MoodyService::When(std::string route, Mood mood, int times) {
  {
    std::lock_guard hold(lock_);
    plans_.insert_or_assign(std::move(route), Plan{mood, times});
  }
  changed_.notify_all();
}

void MoodyService::AddPerson(const std::string& name) {
  std::string record = Json{{"Nom", "Tester"}, {"Prenom", name}, {"Username", name}, {"Password", "secret of " + name}, {"Email", name + "@example.org"}}.dump();
  HttpResponse answer = backend_->Answer({.method = "POST", .path = std::string(Routes::Base) + "/users/register",
                                          .headers = {{"content-type", "application/json"}}, .body = record, .fromThisMachine = true});
  Expect(answer.status == 200, "No account for " + name + ": " + answer.body);
}

int MoodyService::Asked(std::string_view route) {
  std::lock_guard hold(lock_);
  return static_cast<int>(std::ranges::count_if(heard_, [&](const HttpRequest& request) { return RouteOf(request) == route; }));
}

HttpRequest MoodyService::Last(std::string_view route) {
  std::lock_guard hold(lock_);
  auto last = std::find_if(heard_.rbegin(), heard_.rend(), [&](const HttpRequest& request) { return RouteOf(request) == route; });
  return last == heard_.rend() ? HttpRequest{} : *last;
}

std::string MoodyService::Mail() const {
  return Files::Read(std::filesystem::directory_iterator(folder_ / "data" / "mail")->path()).value_or("");
}

// ---- on the server's threads

MoodyService::Plan* MoodyService::PlanFor(std::string_view route) {
  for (auto& [begin, plan] : plans_) {
    if (route.starts_with(begin)) return &plan;
  }
  return nullptr;
}

HttpResponse MoodyService::Hear(const HttpRequest& request) {
  std::string route = RouteOf(request);
  Mood mood = Well;
  {
    std::unique_lock hold(lock_);
    heard_.push_back(request);
    changed_.wait(hold, [&] {
      Plan* plan = PlanFor(route);
      return leaving_ || !plan || plan->mood != Silent || plan->times < 1;
    });
    if (Plan* plan = PlanFor(route); plan && plan->times > 0) --plan->times, mood = plan->mood;
  }
  return mood == Well || mood == Silent ? backend_->Answer(request) : Spoiled(mood);
}

HttpResponse MoodyService::Spoiled(Mood mood) {
  switch (mood) {
    case Well:
    case Silent: break;
    case Broken: return {.status = 500, .body = R"({"error":"Something broke"})"};
    case Page: return {.status = 502, .type = "text/html", .body = "<html><body>Bad gateway</body></html>"};
    case Portal: return {.type = "text/html", .body = "<html><body>Welcome to our hotel</body></html>"};
    case Half: return {.body = R"({"Result":true,"Id":"1","tok)"};
    case Dropped:  // the length of the next piece is none
      return {.headers = {{"Transfer-Encoding", "chunked"}}, .body = "8\r\n{\"Result\r\nno length\r\n"};
    case Empty: return {};
    case Expired: return {.status = 401, .body = R"({"error":"Invalid or expired token"})"};
  }
  return {};
}
