#include <curl/curl.h>

#include <fstream>
#include <thread>

#include "base/data/Json.h"
#include "tests/bench/Bench.h"
#include "tests/support/rooms/Guest.h"
#include "tests/support/rooms/ServiceProcess.h"

// What somebody with a program of his own can do to the others.

namespace {

// So much memory, in megabytes, that no file backs.
double MemoryOf(pid_t process) {
  std::ifstream file("/proc/" + std::to_string(process) + "/status");
  for (std::string word; file >> word;) {
    double kilobytes = 0;
    if (word == "RssAnon:" && file >> kilobytes) return kilobytes / 1024;
  }
  return 0;
}

// Sends a request, a GET where there is no text, and reads no faster than `perSecond` bytes; 0: as fast as it can.
void Ask(const ServiceProcess& service, const std::string& token, const std::string& path, const std::string& json,
         std::string* answer = nullptr, long seconds = 20, curl_off_t perSecond = 0) {
  CURL* curl = curl_easy_init();
  const std::string url = service.address() + "/API/v1" + path, certificate = service.Certificate().string();
  curl_slist* headers = curl_slist_append(nullptr, "Content-Type: application/json");
  headers = curl_slist_append(headers, ("Authorization: Bearer " + token).c_str());
  curl_easy_setopt(curl, CURLOPT_URL, url.c_str());
  curl_easy_setopt(curl, CURLOPT_CAINFO, certificate.c_str());
  curl_easy_setopt(curl, CURLOPT_HTTPHEADER, headers);
  if (!json.empty()) {
    curl_easy_setopt(curl, CURLOPT_POSTFIELDS, json.data());
    curl_easy_setopt(curl, CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(json.size()));
  }
  curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
  curl_easy_setopt(curl, CURLOPT_TIMEOUT, seconds);
  if (perSecond) curl_easy_setopt(curl, CURLOPT_MAX_RECV_SPEED_LARGE, perSecond);
  curl_easy_setopt(curl, CURLOPT_WRITEDATA, answer);
  curl_easy_setopt(
      curl, CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t size, size_t count, std::string* to) {
        if (to) to->append(bytes, size * count);
        return size * count;
      });
  curl_easy_perform(curl);
  curl_slist_free_all(headers);
  curl_easy_cleanup(curl);
}

std::string Repeated(std::string_view text, size_t count) {
  std::string all;
  all.reserve(text.size() * count);
  for (size_t i = 0; i < count; ++i) all += text;
  return all;
}

}  // namespace

// How long 99 of 100 answers take in one room while a learner in another sends what costs most.
MEASURE("rooms.hostile", "ms", Alone) {
  ServiceProcess service;
  auto enter = [&](Guests& guests, const char* name, const char* room) -> Guest& {
    Guest& guest = guests.Add(name);
    guest.Meet(room, room);
    guest.Connect(service.RoomAddress(), service.Ticket(guests.web, name));
    Expect(guests.Until([&] { return guest.In(); }), "Not in a room");
    return guest;
  };
  constexpr const char* Attacks[] = {"nothing", "removals", "tiny events", "large events", "values"};
  std::atomic<int> attack = -1;  // once he is ready
  std::atomic<bool> over = false;
  // On a thread of his own, since what he does to himself harms nobody.
  std::thread other([&] {
    Guests guests;
    guests.web.Trust(service.address(), service.Certificate());
    Guest& foe = enter(guests, "foe", "loud");
    enter(guests, "neighbour", "loud");
    for (int i = 0; i < 30'000; ++i) {
      foe.client->Raise(77, RoomTable{{"n", i}}, RoomClient::To::Others, RoomClient::Keep::Yes);
      if (i % 1000 == 0) guests.Run(0.02);
    }
    guests.Run(10);  // he may send as much as anybody again
    attack = 0;
    for (; !over; guests.Run(0.2)) {
      RoomTable changes;
      for (int i = 0; i < 300 && attack == 1; ++i) foe.client->ForgetEvents(77, RoomTable{{"n", -1}});
      for (int i = 0; i < 3000 && attack == 2; ++i) foe.client->Raise(77, true);
      if (attack == 3) foe.client->Raise(78, std::string(900'000, 'x'));
      for (int i = 0; i < 900 && attack == 4; ++i) changes["key" + std::to_string(i)] = std::string(900, 'x');
      if (attack == 4) foe.client->SetProperties(foe.client->me(), changes);
    }
  });
  Guests guests;
  guests.web.Trust(service.address(), service.Certificate());
  Guest& asker = enter(guests, "asker", "quiet");
  guests.Until([&] { return attack == 0; }, 60);
  std::vector<double> all;
  for (; attack < std::ssize(Attacks); ++attack) {
    std::vector<double> took;
    for (const double end = NetLoop::Now() + 3; NetLoop::Now() < end;) {
      const double asked = NetLoop::Now();
      const int heard = asker.echoes;
      Guest::SayEcho(*asker.client);
      if (!guests.Until([&] { return asker.echoes > heard; }, 20)) took.push_back(1e6);
      took.push_back((NetLoop::Now() - asked) * 1000);
    }
    std::ranges::sort(took);
    std::fprintf(stderr, "%s: half within %.0f ms, 99%% within %.0f ms\n", Attacks[attack], took[took.size() / 2],
                 took[took.size() * 99 / 100]);
    if (attack > 0) all.insert(all.end(), took.begin(), took.end());
  }
  over = true;
  other.join();
  std::ranges::sort(all);
  return all[all.size() * 99 / 100];
}

// The memory that one account can make the service take: by texts that become large trees, by answers that are large,
// many at once, or read by nobody, and by a room that newcomers don't read.
MEASURE("service.hostile", "MB", Alone) {
  ServiceProcess service;
  std::string answer;
  Ask(service, "", "/users/register",
      R"({"Nom":"Tester","Prenom":"Foe","Username":"foe","Password":"secret","Email":"foe@example.org"})", &answer);
  const std::string token = TextOf(ReadJson(answer).OrDefault(), "token");
  answer.clear();
  Ask(service, token, "/tps/add", R"({"Titre":"Space","See":1})", &answer);
  const std::string space = TextOf(ReadJson(answer).OrDefault(), "id");
  answer.clear();
  Ask(service, token, "/scenes/add", R"({"Titre":"Scene","idTp":)" + space + "}", &answer);
  const std::string scene = TextOf(ReadJson(answer).OrDefault(), "id");
  Expect(!scene.empty(), "No scene");
  std::string refs, quiz;
  for (int i = 0; i < 4; ++i) {
    answer.clear();
    Ask(service, token, "/Library/create/quizzes", R"({"content":{"q":")" + std::string(14 << 20, 'x') + "\"}}",
        &answer);
    quiz = TextOf(PartOf(ReadJson(answer).OrDefault(), "data"), "id");
    refs += "\"quizzes:" + quiz + "\",";
    Ask(service, token, "/scenes/saveObjects",
        R"({"Id":)" + scene + R"(,"Textes":[{"randomNumber":")" + std::to_string(i) + R"(","Text":")" +
            std::string(7 << 20, 'x') + "\"}]}");
  }
  refs = "{\"refs\":[" + Repeated(refs, 300) + "\"\"]}";

  const double before = MemoryOf(service.process());
  double most = before;
  std::atomic<bool> over = false;
  std::thread watcher([&] {
    while (!over) {
      most = std::max(most, MemoryOf(service.process()));
      std::this_thread::sleep_for(std::chrono::milliseconds(5));
    }
  });
  auto atOnce = [&](const char* what, int callers, const std::string& path, const std::string& json, long seconds = 20,
                    curl_off_t perSecond = 0) {
    std::vector<std::thread> all;
    for (int i = 0; i < callers; ++i)
      all.emplace_back([&] { Ask(service, token, path, json, nullptr, seconds, perSecond); });
    for (std::thread& one : all) one.join();
    std::fprintf(stderr, "%s: %.0f MB so far, above %.0f MB\n", what, most - before, before);
  };
  atOnce("lists in lists", 12, "/scenes/saveObjects", "{\"a\":[" + Repeated("[],", 5'000'000) + "0]}");
  atOnce("records in lists", 12, "/scenes/saveObjects", "{\"a\":[" + Repeated(R"({"":0},)", 500'000) + "0]}");
  atOnce("one document many times", 12, "/Library/batch", refs);
  atOnce("a large document", 40, "/Library/get/quizzes/" + quiz, "");
  atOnce("a large scene", 12, "/scenes/detailsScene/" + scene, R"({"limit":99999})");
  atOnce("the same, read slowly", 40, "/scenes/detailsScene/" + scene, R"({"limit":99999})", 8, 1000);
  over = true;
  watcher.join();
  return most - before;
}
