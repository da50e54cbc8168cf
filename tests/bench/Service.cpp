#include "service/Service.h"

#include <curl/curl.h>

#include <barrier>
#include <thread>

#include "base/Log.h"
#include "base/data/Files.h"
#include "tests/bench/Bench.h"

namespace {

constexpr int Callers = 8, Batch = 30, SceneElements = 1000;

// A service with a scene, and what a program sends to it.
struct World {
  std::filesystem::path folder = Files::Temporary() + "/bench-service";
  std::unique_ptr<Backend> backend;
  std::string token, scene;

  World() {
    std::filesystem::remove_all(folder);
    backend = std::make_unique<Backend>(folder);
    token = TextOf(Ask("/users/register", {{"Nom", "Bench"},
                                           {"Prenom", "Ann"},
                                           {"Username", "bench"},
                                           {"Password", "bench"},
                                           {"Email", "bench@example.org"}}),
                   "token");
    std::string space = TextOf(Ask("/tps/add", {{"Titre", "Space"}, {"See", 1}}), "id");
    scene = TextOf(Ask("/scenes/add", {{"idTp", space}, {"Titre", "Scene"}}), "id");
  }
  ~World() {
    backend.reset();
    std::filesystem::remove_all(folder);
  }
  HttpResponse Send(const std::string& path, std::string body) const {
    return backend->Answer({.method = "POST",
                            .path = "/API/v1" + path,
                            .headers = {{"authorization", "Bearer " + token}, {"host", "localhost"}},
                            .body = std::move(body)});
  }
  Json Ask(const std::string& path, const Json& record) const {
    return ReadJson(Send(path, WriteJson(record)).body).OrDefault();
  }

  // A document as the toolbox saves it, with the properties of a lamp that can be switched.
  static Json Element(int number) {
    Json element{{"isUnityEnvironement", false},
                 {"Id", "0"},
                 {"idScene", "1"},
                 {"Titre", "Lamp"},
                 {"Description", ""},
                 {"Categorie", "0"},
                 {"Fichier", "quelt://here/files/aGVsbG8gd29ybGQgaGVsbG8g/lamp.glb"},
                 {"Type", "3D"},
                 {"Image", "quelt://here/files/aGVsbG8gd29ybGQgaGVsbG8g/lamp.png"}};
    for (const char* part : {"Position", "Scale", "Rotation"}) {
      for (const char* axis : {"X", "Y", "Z"}) element[std::string(part) + axis] = std::to_string(number * 0.25);
    }
    element.update(
        {{"Added", "1"},
         {"randomNumber", std::to_string(10'000'000 + number)},
         {"isRessource", 0},
         {"haveAnimation", false},
         {"mass", 1.5},
         {"grabbable", true},
         {"distanceGrabbable", false},
         {"gravity", true},
         {"kinematic", true},
         {"frozenPosition", false},
         {"frozenRotation", false},
         {"isTrigger", true},
         {"isMeshCollider", false},
         {"isMeshVisible", true},
         {"isActive", true},
         {"parent", ""},
         {"properties", R"({"control":{"kind":"switch","id":"lamp","on":true},"paint":{"colour":"#ffcc88"}})"}});
    return element;
  }
  std::string Save(int first, int count) const {
    Json record{{"Id", scene}, {"Documents", Json::array()}};
    for (int i = 0; i < count; ++i) record["Documents"].push_back(Element(first + i));
    return WriteJson(record);
  }
};

// How often a second all callers together get their work done.
template <class Work>
double PerSecond(int each, Work work) {
  std::barrier start(Callers + 1);
  std::vector<std::thread> callers;
  for (int caller = 0; caller < Callers; ++caller) {
    callers.emplace_back([&, caller] {
      start.arrive_and_wait();
      for (int i = 0; i < each; ++i) work(caller, i);
    });
  }
  start.arrive_and_wait();
  auto began = std::chrono::steady_clock::now();
  for (auto& caller : callers) caller.join();
  return Callers * each / std::chrono::duration<double>(std::chrono::steady_clock::now() - began).count();
}

// Somebody who signs in from an address of this machine, over one connection. Answers the status.
class Caller {
 public:
  Caller(int port, const char* from) : curl_(curl_easy_init()) {
    const std::string url = "http://127.0.0.1:" + std::to_string(port) + "/API/v1/users/connect";
    curl_easy_setopt(curl_, CURLOPT_URL, url.c_str());
    curl_easy_setopt(curl_, CURLOPT_INTERFACE, from);
    curl_easy_setopt(curl_, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(
        curl_, CURLOPT_WRITEFUNCTION, +[](char*, size_t size, size_t count, void*) { return size * count; });
  }
  ~Caller() { curl_easy_cleanup(curl_); }
  long SignIn(const std::string& name, const std::string& password) {
    const std::string form = "json=" + WriteJson({{"Username", name}, {"Password", password}});
    curl_easy_setopt(curl_, CURLOPT_COPYPOSTFIELDS, form.c_str());
    long status = 0;
    if (curl_easy_perform(curl_) == CURLE_OK) curl_easy_getinfo(curl_, CURLINFO_RESPONSE_CODE, &status);
    return status;
  }

 private:
  CURL* curl_;
};

}  // namespace

// Batches of 30 elements, by 8 callers at once, each on the disk before its answer.
MEASURE("service.save", "batches/s", Alone) {
  World world;
  std::vector<std::string> batches;
  for (int caller = 0; caller < Callers; ++caller) batches.push_back(world.Save(caller * Batch, Batch));
  return PerSecond(300, [&](int caller, int) {
    Expect(world.Send("/scenes/saveObjects", batches[static_cast<size_t>(caller)]).status == 200, "Not saved");
  });
}

// What people do in a room, 200 events at a time, by 8 callers at once.
MEASURE("sessions.write", "events/s") {
  constexpr int AtOnce = 200;
  World world;
  world.backend->guests = [](const std::string&) { return std::vector<int64_t>{1}; };
  const std::string session = TextOf(
      PartOf(world.Ask("/Sessions/open", {{"room", "scene-" + world.scene + "-a"}, {"sceneId", world.scene}}), "data"),
      "id");
  Expect(!session.empty(), "No session");
  return AtOnce * PerSecond(60, [&](int caller, int batch) {
           Json events = Json::array();
           for (int i = 0; i < AtOnce; ++i) {
             events.push_back({{"eid", std::to_string(caller) + "-" + std::to_string(batch) + "-" + std::to_string(i)},
                               {"at", "2026-01-01T10:00:00.000Z"},
                               {"sys", "quiz"},
                               {"type", "answer"},
                               {"ref", "q_a7c9e01b5d3f2468"},
                               {"ver", 3},
                               {"run", ""},
                               {"data", {{"question", 4}, {"right", true}, {"points", 2.5}}},
                               {"user", 1}});
           }
           const std::string body = WriteJson({{"events", std::move(events)}});
           Expect(world.Send("/Sessions/events/" + session, body).status == 200, "Not kept");
         });
}

// The whole of a scene of 1,000 elements as one page, which is how it is entered; 8 callers at once.
MEASURE("service.read", "pages/s", Alone) {
  World world;
  Expect(world.Send("/scenes/saveObjects", world.Save(0, SceneElements)).status == 200, "Not saved");
  return PerSecond(500, [&](int, int) {
    size_t size = world.Send("/scenes/detailsScene/" + world.scene, R"({"limit":99999,"page":1})").body.size();
    Expect(size > SceneElements * 500, "Not the whole scene");
  });
}

// How long 99 of 100 sign-ins take while somebody guesses passwords at full speed from an address of his own.
MEASURE("service.guess", "ms", Alone) {
  unsetenv("QUELT_PASSWORDS");  // they take as long as people's
  std::filesystem::path folder = Files::Temporary() + "/bench-guess";
  std::filesystem::remove_all(folder);
  std::vector<double> took;
  {
    Service service;
    std::string wrong = service.Open({.data = folder, .plain = true});
    Expect(wrong.empty(), wrong);
    constexpr int People = 4, Each = 60, Guessers = 24;
    Backend backend(folder);
    for (int person = 0; person < People; ++person) {
      const std::string name = "person" + std::to_string(person);
      const Json record{
          {"Nom", "Bench"}, {"Prenom", name}, {"Username", name}, {"Password", name}, {"Email", name + "@example.org"}};
      backend.Answer({.method = "POST", .path = "/API/v1/users/register", .body = WriteJson(record)});
    }
    std::atomic<bool> over = false;
    std::vector<std::thread> guessers, people;
    for (int guesser = 0; guesser < Guessers; ++guesser) {
      guessers.emplace_back([&, guesser] {
        Caller caller(service.port(), "127.0.0.9");
        for (int i = 0; !over; ++i) caller.SignIn("person" + std::to_string((i + guesser) % 100), std::to_string(i));
      });
    }
    std::mutex lock;
    for (int person = 0; person < People; ++person) {
      people.emplace_back([&, person] {
        const std::string name = "person" + std::to_string(person), from = "127.0.0.1" + std::to_string(person);
        Caller caller(service.port(), from.c_str());
        for (int i = 0; i < Each; ++i) {
          auto began = std::chrono::steady_clock::now();
          Expect(caller.SignIn(name, name) == 200, "Not signed in");
          std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - began;
          std::lock_guard hold(lock);
          took.push_back(time.count());
        }
      });
    }
    for (std::thread& person : people) person.join();
    over = true;
    for (std::thread& guesser : guessers) guesser.join();
  }
  std::filesystem::remove_all(folder);
  std::ranges::sort(took);
  return took[took.size() * 99 / 100];
}
