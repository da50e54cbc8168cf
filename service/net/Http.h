#pragma once
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "service/net/Upload.h"

// Requests and answers as routes see them. Routes know nothing of sockets.

struct HttpRequest {
  std::string method;                                       // "GET"
  std::string path;                                         // decoded, without the query; as it was sent
  std::map<std::string, std::string, std::less<>> query;    // decoded
  std::map<std::string, std::string, std::less<>> headers;  // names in lower case
  std::string body;
  std::shared_ptr<Upload> upload;  // holds the body when it is large
  std::string from;                // the address of who asks
  bool encrypted = true;
  std::string site = {};     // "https://quelt.example.org", where people reach the service; empty: where this one asks
  bool fromBrowser = false;  // came in where pages for browsers are shown, and gets nothing else
  std::string_view Content() const { return upload ? upload->Bytes() : body; }
  std::string Header(std::string_view name) const {
    auto found = headers.find(name);
    return found == headers.end() ? std::string() : found->second;
  }
};

class LaterAnswer;

struct HttpResponse {
  int status = 200;
  std::string type = "application/json";
  std::vector<std::pair<std::string, std::string>> headers;
  std::string body;
  std::optional<std::filesystem::path> file;  // sent instead of the body, ranges included
  double after = 0;                           // seconds until it is sent: who asks too often waits
  std::shared_ptr<LaterAnswer> later = {};    // what is sent instead, once it is there
};

// An answer that waits for something, such as a person, without keeping a thread. From any thread.
class LaterAnswer {
 public:
  using Send = std::function<void(HttpResponse)>;
  void Give(HttpResponse response);  // the first one counts
  void Then(Send send);              // called once

 private:
  std::mutex lock_;
  std::optional<HttpResponse> given_;
  Send send_;
  bool over_ = false;
};
