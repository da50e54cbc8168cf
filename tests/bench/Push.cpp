/*
 * Measures the service with 5,000 people connected: the memory their lines take, how fast an
 * invitation reaches a friend's device, and how long everybody needs to recover after a restart.
 * Accounts and keys are written straight into the service's storage, then each person holds a
 * WebSocket line that dials again by itself when it closes. The lines report to shared counters
 * from their network loops, and the measuring thread waits on those. The last measure needs no
 * service: it times a full chat history arriving in one frame.
 */
#include <curl/curl.h>

#include <condition_variable>
#include <fstream>
#include <thread>

#include "app/Start.h"
#include "app/interface/kit/QueltUIFactory.h"
#include "app/together/chat/ChatManager.h"
#include "base/Log.h"
#include "rooms/RoomClient.h"
#include "rooms/web/Dial.h"
#include "service/accounts/Keys.h"
#include "service/routing/Backend.h"
#include "tests/bench/Bench.h"
#include "tests/support/engine/Stage.h"
#include "tests/support/rooms/ServiceProcess.h"

namespace {

constexpr int LineListeners = 5000;

// Thousands of people who are signed in and wait for news; each is a friend of the next.
class Waiting {
 public:
  // Four Webs share the lines between them. The people are added in order, so keys[i] belongs to
  // "person" + i; Line and the measures rely on that.
  Waiting() {
    for (int i = 0; i < 4; ++i)
      webs_.emplace_back(std::make_unique<Web>())->Trust(service.address(), service.Certificate());
    Backend backend(service.Certificate().parent_path());
    backend.storage.Write([&](Database& database) {
      for (int i = 0; i < LineListeners; ++i) {
        const std::string name = "person" + std::to_string(i);
        const int64_t id = database.Add(
            "INSERT INTO people (username, email, first, last, password) VALUES (?1, ?1 || '@example.org', ?1, '', '')",
            name);
        keys.push_back(Keys::Give(database, Keys::Kind::SignIn, id, 100'000));
        // Friendship is stored in both directions, between each person and the one added just
        // before.
        database.Run("INSERT INTO friends (person, friend) VALUES (?1, ?1 - 1), (?1 - 1, ?1)", id);
      }
    });
  }
  ~Waiting() {
    // The loops run callbacks that use the lines and this object's counters, so they are stopped
    // before the lines are let go.
    for (auto& web : webs_) web->loop().Stop();
    lines_.clear();
  }

  // Everybody comes, and comes back, as the program does.
  void Come() {
    for (int i = 0; i < LineListeners; ++i) {
      lines_.push_back(std::make_shared<Line>(*this, *webs_[static_cast<size_t>(i) % webs_.size()], i));
      lines_.back()->Dial();
      // Keeps the dialling in step with the service: at i = 127 it goes on only when 63 are
      // online, so no more than about 130 are on their way at once.
      if (i % 64 == 63) WaitFor(i - 64);
    }
    WaitFor(LineListeners);
  }
  void WaitFor(int lines) const {
    while (online < lines) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }

  ServiceProcess service;
  std::vector<std::string> keys;
  // Atomic, since the lines change it from their loops while the measuring thread polls it.
  std::atomic<int> online = 0;
  std::atomic<double> heardAt = 0;  // when somebody was last asked something
  std::mutex lock;
  std::condition_variable more;
  std::vector<int> back;  // whose lists are to be read; under the lock

 private:
  // Callbacks hold a shared pointer to their Line, so it lives until they have run. It must
  // therefore be made with make_shared before Dial is called.
  struct Line final : WebSocket::Listener, std::enable_shared_from_this<Line> {
    Line(Waiting& owner, Web& own, int who) : all(owner), web(own), person(who) {}
    void Dial() {
      Dial::Open(web, all.service.RoomAddress() + "/ws",
                 {{"Authorization", "Bearer " + all.keys[static_cast<size_t>(person)]}}, 1 << 18,
                 [self = shared_from_this()](Dial::Outcome outcome) {
                   if (!outcome.socket) return self->Later();
                   self->socket = std::move(outcome.socket);
                   self->socket->Join(self->web.loop(), *self);
                 });
    }
    void Later() {
      // Between 0.7 and 1.3 seconds: a remainder of 500 gives 1.0. The spread keeps thousands of
      // people from dialling in the same moment after a restart.
      web.loop().After(0.7 + 0.6 * (rand() % 1000) / 1000, [self = shared_from_this()] { self->Dial(); });
    }
    void OnText(std::string_view text) override {
      // A line counts as online only when the service says so, not when the socket opens. The
      // person is then queued for push.restart, whose readers fetch the lists.
      if (text.find("\"connected\"") != std::string_view::npos) {
        ++all.online;
        std::lock_guard hold(all.lock);
        all.back.push_back(person);
        all.more.notify_one();
      } else if (text.find("\"friend_invite\"") != std::string_view::npos) {
        all.heardAt = NetLoop::Now();
      }
    }
    void OnClosed(int, std::string_view) override {
      // Dialling again from here is what brings everybody back after the service was killed.
      --all.online;
      Later();
    }
    Waiting& all;
    Web& web;
    const int person;
    std::shared_ptr<WebSocket> socket;
  };
  std::vector<std::unique_ptr<Web>> webs_;
  std::vector<std::shared_ptr<Line>> lines_;
};

// One connection to the service's routes.
class PushCaller {
 public:
  explicit PushCaller(const ServiceProcess& service) : curl_(curl_easy_init()), base_(service.address() + "/API/v1/") {
    curl_easy_setopt(curl_, CURLOPT_SSL_VERIFYPEER, 0L);
    curl_easy_setopt(curl_, CURLOPT_SSL_VERIFYHOST, 0L);
    curl_easy_setopt(curl_, CURLOPT_NOSIGNAL, 1L);
    // Throws the answer's body away. It has to return the full size, or curl would take it for a
    // failed write; the plus turns the lambda into the plain function pointer that curl expects.
    curl_easy_setopt(
        curl_, CURLOPT_WRITEFUNCTION, +[](char*, size_t size, size_t count, void*) { return size * count; });
  }
  ~PushCaller() { curl_easy_cleanup(curl_); }
  // Sends a POST if there is a body and a GET otherwise, and is true only for status 200. The
  // method is set each time, because the handle remembers the one before.
  bool Ask(const std::string& key, const std::string& route, const char* json = nullptr) {
    const std::string url = base_ + route, who = "Authorization: Bearer " + key;
    curl_slist* headers = curl_slist_append(nullptr, who.c_str());
    curl_easy_setopt(curl_, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl_, CURLOPT_HTTPHEADER, headers);
    if (json)
      curl_easy_setopt(curl_, CURLOPT_COPYPOSTFIELDS, json);
    else
      curl_easy_setopt(curl_, CURLOPT_HTTPGET, 1L);
    long status = 0;
    if (curl_easy_perform(curl_) == CURLE_OK) curl_easy_getinfo(curl_, CURLINFO_RESPONSE_CODE, &status);
    // Curl doesn't copy the header list, so it is freed only after the request.
    curl_slist_free_all(headers);
    return status == 200;
  }

 private:
  CURL* curl_;
  const std::string base_;
};

// The second number in statm is the resident memory in pages: 25,600 pages of 4,096 bytes are 100
// MB. A file that can't be read gives 0.
double Megabytes(pid_t process) {
  std::ifstream file("/proc/" + std::to_string(process) + "/statm");
  double all = 0, resident = 0;
  file >> all >> resident;
  return resident * static_cast<double>(sysconf(_SC_PAGESIZE)) / (1 << 20);
}

}  // namespace

MEASURE("push.lines", "MB", Alone) {
  Waiting people;
  const double before = Megabytes(people.service.process());
  people.Come();
  // Gives the service time to settle after the last line has come, before its memory is read
  // again.
  std::this_thread::sleep_for(std::chrono::seconds(2));
  return Megabytes(people.service.process()) - before;
}

// With all of them idle: 99 of 100 requests reach the other device within so long.
MEASURE("push.event", "ms", Alone) {
  Waiting people;
  people.Come();
  PushCaller caller(people.service);
  std::vector<double> took;
  for (int i = 0; i < 300; ++i) {
    // Person 0 asks person 3, person 7 asks person 10, up to 2093 and 2096, so no pair comes
    // twice.
    const std::string whom = R"(json={"to":"person)" + std::to_string(i * 7 + 3) + "\"}";
    // Zero means that nothing was heard yet. It is set before the request, since the news can
    // arrive before the answer does.
    people.heardAt = 0;
    const double began = NetLoop::Now();
    Expect(caller.Ask(people.keys[static_cast<size_t>(i * 7)], "FriendInvitations/create", whom.c_str()), "Not asked");
    while (people.heardAt == 0) std::this_thread::yield();
    took.push_back(people.heardAt - began);
  }
  std::ranges::sort(took);
  // Of 300 sorted times this is index 297, so only two are slower.
  return took[took.size() * 99 / 100] * 1000;
}

// The service is killed and started: until everybody has their line and their lists again.
MEASURE("push.restart", "s", Alone) {
  Waiting people;
  people.Come();
  people.service.Kill();
  while (people.online > 0) std::this_thread::sleep_for(std::chrono::milliseconds(1));
  {
    std::lock_guard hold(people.lock);
    // Come has queued everybody once already; only those who return after the restart may count.
    people.back.clear();
  }
  const double began = NetLoop::Now();
  people.service.Start();
  std::atomic<int> read = 0;
  std::vector<std::thread> readers;
  for (int i = 0; i < 8; ++i) {
    readers.emplace_back([&] {
      PushCaller caller(people.service);
      while (true) {
        std::unique_lock hold(people.lock);
        // A reader wakes for a person to serve or for the end. An empty queue after that means
        // that all lists are read.
        people.more.wait(hold, [&] { return !people.back.empty() || read >= LineListeners; });
        if (people.back.empty()) return;
        const std::string key = people.keys[static_cast<size_t>(people.back.back())];
        people.back.pop_back();
        // The lock is released before the slow requests, so that other readers and the arriving
        // lines can go on.
        hold.unlock();
        for (const char* list : {"Friends/list", "FriendInvitations/pending", "FriendInvitations/sent",
                                 "SceneInvitations/pending", "SceneInvitations/sent"})
          Expect(caller.Ask(key, list), "Not read");
        // The last one wakes the readers that still wait, or join would never return.
        if (++read >= LineListeners) people.more.notify_all();
      }
    });
  }
  for (std::thread& reader : readers) reader.join();
  return NetLoop::Now() - began;
}

// What a room has said before one came, with the panel open: the most that it adds to a frame.
MEASURE("chat.join", "ms") {
  Stage stage(StartQuelt);
  Node& screen = stage.Add("Screen");
  screen.Add<Canvas>();
  ChatManager::Build(screen);
  auto& chat = stage.Add("Messages").Add<ChatPhotonManager>();
  ChatManager::Toggle();
  stage.Run(0.5);
  // An ordinary frame with the panel open, taken off at the end so that only the cost of the
  // messages is left.
  const double calm = Quickest(20, [&] { stage.Frame(); });
  uint64_t said = 0;
  const double busy = Quickest(8, [&] {
    RoomView& view = chat.node().Get<NetView>()->view();
    for (uint64_t i = 0; i < Chat::MostKept; ++i) {
      // The number in at goes on rising through all runs, so no message repeats an earlier one's.
      view.calls.Run(Chat::Call, {"Message " + std::to_string(i) + ", as long as most of them are", "Nora"},
                     {.at = 1000 + ++said, .view = &view});
    }
    stage.Frame();
  });
  return (busy - calm) * 1000;
}
