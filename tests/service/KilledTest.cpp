/*
 * Starts the real service as a child process, lets four threads overwrite their parts of one scene
 * over HTTPS, and kills it once a set number of saves is confirmed. A second process on the same
 * folder then shows what survived. The last round of each writer is carried across the three
 * kills, and its batch must be found whole and no older than that round. A Caller copies the
 * address from a Process, whose constructor returns only after the first line of output has been
 * read.
 */
#include <curl/curl.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <map>
#include <thread>

#include "base/Text.h"
#include "tests/service/Visitor.h"

namespace {

// The service as people start it: a process of its own.
class Process {
 public:
  explicit Process(const std::filesystem::path& folder) {
    // The link leads to the running test program, so the service has to lie in the same directory.
    std::string program = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "quelt-service";
    std::string data = folder;
    const char* words[] = {program.c_str(), "--port", "0", "--data", data.c_str(), nullptr};
    int ends[2];
    // Both ends close on exec, so the child keeps only the duplicate that becomes its standard
    // output.
    EXPECT_EQ(pipe2(ends, O_CLOEXEC), 0);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    posix_spawn_file_actions_adddup2(&actions, ends[1], 1);
    EXPECT_EQ(posix_spawn(&id_, program.c_str(), &actions, nullptr, const_cast<char**>(words), environ), 0);
    posix_spawn_file_actions_destroy(&actions);
    // The parent has to give up its writing end, or the read below would wait forever if the child
    // died before finishing its line.
    close(ends[1]);
    // Its first line says where it listens.
    for (char c; read(ends[0], &c, 1) == 1 && c != '\n';) address += c;
    address.erase(0, address.find("https://"));
    close(ends[0]);
  }
  ~Process() { Kill(); }
  // SIGKILL gives the service no chance to tidy up. Waiting reaps the child, so it is really gone
  // when the next one opens the folder, and the cleared id keeps the destructor from signalling a
  // number that the system may have given to another process.
  void Kill() {
    if (id_ <= 0) return;
    kill(id_, SIGKILL);
    waitpid(id_, nullptr, 0);
    id_ = 0;
  }
  std::string address;

 private:
  pid_t id_ = 0;
};

// A connection to it; answers null when the line is cut.
class Caller {
 public:
  explicit Caller(const Process& process) : address_(process.address + "/API/v1"), curl_(curl_easy_init()) {}
  ~Caller() {
    curl_slist_free_all(headers_);
    curl_easy_cleanup(curl_);
  }
  void SignIn(const std::string& token) {
    headers_ = curl_slist_append(headers_, ("Authorization: Bearer " + token).c_str());
  }
  Json Post(const std::string& path, const Json& record) {
    std::string body = WriteJson(record), answer;
    // The type is appended once, as the list is kept for all posts and would otherwise grow with
    // each. curl holds only a pointer to the list, so it is freed no earlier than in the
    // destructor.
    if (!typed_) headers_ = curl_slist_append(headers_, "Content-Type: application/json");
    typed_ = true;
    curl_easy_setopt(curl_, CURLOPT_URL, (address_ + path).c_str());
    curl_easy_setopt(curl_, CURLOPT_SSL_VERIFYPEER, 0L);
    curl_easy_setopt(curl_, CURLOPT_SSL_VERIFYHOST, 0L);
    // Callers run in several threads at once, where curl must not use signals for its timeouts.
    curl_easy_setopt(curl_, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl_, CURLOPT_HTTPHEADER, headers_);
    curl_easy_setopt(curl_, CURLOPT_COPYPOSTFIELDS, body.c_str());
    curl_easy_setopt(curl_, CURLOPT_WRITEDATA, &answer);
    curl_easy_setopt(
        curl_, CURLOPT_WRITEFUNCTION, +[](char* bytes, size_t size, size_t count, void* into) {
          static_cast<std::string*>(into)->append(bytes, size * count);
          return size * count;
        });
    // A transfer cut off by the kill gives null, in which the writers find no success; that is how
    // their endless loops stop.
    return curl_easy_perform(curl_) == CURLE_OK ? ReadJson(answer).OrDefault() : Json();
  }

 private:
  std::string address_;
  CURL* curl_;
  curl_slist* headers_ = nullptr;
  bool typed_ = false;
};

}  // namespace

TEST(Killed, AmidWritesTheServiceKeepsWhatItAnsweredAndNothingHalf) {
  constexpr int Writers = 4, Size = 30;
  Place place;
  std::string token, scene;
  {
    Process process(place.folder);
    Caller ada(process);
    token = TextOf(ada.Post("/users/register", {{"Nom", "Tester"},
                                                {"Prenom", "Ada"},
                                                {"Username", "ada"},
                                                {"Password", "ada"},
                                                {"Email", "ada@example.org"}}),
                   "token");
    ASSERT_FALSE(token.empty());
    ada.SignIn(token);
    std::string space = TextOf(ada.Post("/tps/add", {{"Titre", "Harbour"}}), "id");
    scene = TextOf(ada.Post("/scenes/add", {{"idTp", space}, {"Titre", "Quay"}}), "id");
  }
  std::atomic<int> answered[Writers] = {};  // the last round of each writer that the service confirmed
  for (int enough : {20, 57, 101}) {
    Process process(place.folder);
    std::atomic<int> all = 0;
    std::vector<std::thread> writers;
    for (int writer = 0; writer < Writers; ++writer) {
      writers.emplace_back([&, writer] {
        Caller ada(process);
        ada.SignIn(token);
        for (int round = answered[writer] + 1;; ++round) {
          Json record{{"Id", scene}, {"Textes", Json::array()}};
          // Each writer has thirty numbers of its own: writer 2 uses 61 to 90. A later round
          // reuses the same numbers, so it must replace the earlier texts and not add to them.
          for (int i = 0; i < Size; ++i) {
            record["Textes"].push_back({{"Text", std::to_string(round)},
                                        {"Taille", std::string(500, 'x')},
                                        {"randomNumber", std::to_string(writer * Size + i + 1)}});
          }
          if (!FlagOf(ada.Post("/scenes/saveObjects", record), "success")) return;
          // Noted only after the answer arrived. A save that was cut off stays unconfirmed, even
          // if the service stored it.
          answered[writer] = round;
          // The atomic increment yields each value once, so a single thread calls Kill while the
          // others go on until their connection breaks.
          if (++all == enough) process.Kill();
        }
      });
    }
    for (auto& writer : writers) writer.join();
    ASSERT_GE(all, enough);

    Process again(place.folder);
    Caller ada(again);
    ada.SignIn(token);
    Json texts = PartOf(PartOf(ada.Post("/scenes/detailsScene/" + scene, {{"limit", 99999}}), "data"), "Textes");
    std::map<int, int> rounds[Writers];  // how many texts are of which
    for (const Json& text : texts) {
      // Turns the numbering round: 75 gives (75 - 1) / 30 = 2, so it belongs to writer 2.
      ++rounds[(IntOf(text, "randomNumber") - 1) / Size][IntOf(text, "Text")];
    }
    for (int writer = 0; writer < Writers; ++writer) {
      if (answered[writer] == 0 && rounds[writer].empty()) continue;  // it never came to its turn
      ASSERT_EQ(rounds[writer].size(), 1u) << "half a batch";
      auto [round, count] = *rounds[writer].begin();
      EXPECT_EQ(count, Size);
      // A newer round than the confirmed one is fine, since the service may have stored it and
      // died before answering. The next start counts on from what was found.
      EXPECT_GE(round, answered[writer]);
      answered[writer] = round;
    }
  }
}
