#pragma once
#include <atomic>
#include <condition_variable>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>

#include "base/data/Json.h"
#include "service/net/Http.h"
#include "tests/support/rooms/OwnPort.h"

class Backend;
class RoomServer;
class Server;

// The real service inside of a test, which misbehaves on request. Make it before the program: that finds it by itself.
//
//   MoodyService service;
//   Stage stage(StartQuelt);
//   service.When("/users/connect", MoodyService::Page);  // until told otherwise
//   service.When("/tps/list", MoodyService::Broken, 2);  // twice
//   service.Leave();                                     // nobody answers at all, rooms included
//   service.Return();                                    // at the same address
class MoodyService {
 public:
  enum Mood {
    Well,
    Silent,   // keeps people waiting until its mood changes, and answers then
    Broken,   // 500, with a JSON error
    Page,     // 502, with a page of HTML
    Portal,   // 200, with a page of HTML, as a hotel's network answers
    Half,     // does what was asked, but the answer ends in its middle
    Dropped,  // the same, and the line with it
    Empty,    // 200 and nothing
    Expired,  // 401: the sign-in is over
    Full,     // 507: so is its disk
  };

  MoodyService();
  ~MoodyService();
  void When(std::string route, Mood mood, int times = 1 << 30);  // the route, or how it begins
  void Leave();
  void Return();
  void ForgetRooms();  // while nobody answers
  const std::string& address() const { return address_; }

  // Somebody who can sign in, with the password "secret of " and the name.
  void AddPerson(const std::string& name);
  // A space of the last person with one scene, which is empty but needs so many files. Answers the scene as lists name
  // it, and the paths of its "files".
  Json AddSpace(const std::string& title, const std::string& scene, int files, const std::string& password = {});
  void AddFiles(int count);                  // pictures of the last person, in folders of a hundred
  void AddWorld(const std::string& name);    // a ready-made space
  void Stock();                              // with shapes, furniture and the rest of the catalogue
  std::atomic<bool> refusesTickets = false;  // to the rooms
  std::atomic<bool> letsOnlyPlay = false;    // in its rooms, whoever comes from now on
  std::atomic<int> losesEvery = 0;           // 3: every third answer gets lost on its way
  int Asked(std::string_view route);         // how often, from the start
  HttpRequest Last(std::string_view route);
  std::string Mail() const;  // the last letter

 private:
  struct Plan {
    Mood mood;
    int times;
  };
  HttpResponse Hear(const HttpRequest& request);
  Plan* PlanFor(std::string_view route);
  HttpResponse Spoiled(Mood mood, const HttpRequest& request);
  Json Ask(const std::string& route, const Json& record);

  std::filesystem::path folder_;
  std::unique_ptr<Backend> backend_;
  std::unique_ptr<RoomServer> rooms_;
  std::unique_ptr<Server> server_;
  std::string address_, token_;
  const OwnPort port_;

  std::mutex lock_;
  std::condition_variable changed_;
  std::map<std::string, Plan, std::greater<>> plans_;  // under the lock, as are the next; the longest route first
  std::vector<HttpRequest> heard_;
  bool leaving_ = false;
};
