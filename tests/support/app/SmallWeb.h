/*
 * Wraps a plain HTTP server around a function from the test. Each request goes through Hear, which
 * counts it under its method and path and then passes it to that function; Asked reads the counts.
 */
#pragma once
#include <unistd.h>

#include <mutex>

#include "base/Workers.h"
#include "service/net/Server.h"
#include "tests/support/engine/Stage.h"

// A web server on this machine that answers as the test says, and counts who asked.
class SmallWeb {
 public:
  explicit SmallWeb(Server::Answer answer, int port = 0) : answer_(std::move(answer)) {
    // The process number keeps test programs that run at the same time out of each other's
    // folders.
    folder_ = std::filesystem::temp_directory_path() / ("quelt-small-web-" + std::to_string(getpid()));
    std::filesystem::create_directories(folder_);
    std::string wrong = server_.Open({.port = port, .folder = folder_, .plain = true});
    Expect(wrong.empty(), "The small web can't open: " + wrong);
  }
  ~SmallWeb() {
    server_.Close();
    std::filesystem::remove_all(folder_);
  }
  std::string Link(const std::string& path) const {
    return "http://127.0.0.1:" + std::to_string(server_.port()) + path;
  }
  int port() const { return server_.port(); }
  int Asked(const std::string& what) {  // "GET /chair.glb"
    std::lock_guard lock(lock_);
    // What nobody has asked for gives 0.
    return asked_[what];
  }

  static bool Until(Stage& stage, const std::function<bool()>& holds, double seconds = 30, double frame = 1.0 / 60) {
    return stage.Until(holds, seconds, frame);
  }

 private:
  HttpResponse Hear(const HttpRequest& request) {
    {
      // Held only while counting: the answer may take long or call Asked itself, which would block
      // for good under this lock.
      std::lock_guard lock(lock_);
      ++asked_[request.method + " " + request.path];
    }
    return answer_(request);
  }
  Server::Answer answer_;
  std::mutex lock_;
  std::map<std::string, int> asked_;
  std::filesystem::path folder_;
  // Declared last, so it is destroyed first: its handler uses the answer, the lock and the counts
  // above.
  Server server_{[this](const HttpRequest& request) { return Hear(request); }};
};
