#pragma once
#include "base/Json.h"
#include "base/Task.h"

namespace Quelt::Creator {

struct ApiRequest;

// The one way to the backend. Each request is answered once, whatever came of it:
//
//   QueltCreatorApi::Reply reply = co_await QueltCreatorApi::Get("Library/usage/quizzes/" + id);
//   if (!reply.ok) ...  // reply.reason is a word that says why
class QueltCreatorApi {
 public:
  struct Reply {
    bool ok = false;
    int64_t status = 0;         // of HTTP; 0 when nobody answered
    Json data;                  // a null if there is none
    std::string reason, error;  // "offline", "not_ready", "failed", or the backend's own word; a sentence for people
    Json body;                  // all of it, when it was an object
    bool NotReady() const { return reason == "not_ready"; }  // the backend doesn't offer this yet
    // Nobody can say whether the backend did what was asked. To ask again may help.
    bool Lost() const;
  };
  static constexpr int Seconds = 20;

  static std::string Base();  // ends with a slash
  static std::string Token();
  static Task<Reply> Get(std::string route) { return Send(std::move(route), {}); }
  static Task<Reply> Post(std::string route, const Json& body) { return Send(std::move(route), WriteJson(body)); }
  // With a text of JSON it is posted. Under the same key the backend makes a thing only once, however often it is
  // asked.
  static Task<Reply> Send(std::string route, std::optional<std::string> json, std::string key = {});
  // The same, asked up to three times while it gets lost: for what does no harm when it is done twice.
  static Task<Reply> Insist(std::string route, std::optional<std::string> json = {}, std::string key = {});

  struct Raw {
    std::string url, body, error;
    int status = 0;
    bool connected = false, succeeded = false;
  };
  static Reply Read(const Raw& answer);  // on any thread
  // For large answers, whose tree shall never be on the main thread.
  using Answer = std::shared_ptr<const Raw>;
  static Task<Answer> Ask(std::string route, std::optional<std::string> json = {}, std::string key = {});
  static Task<Answer> Ask(ApiRequest request);
  // Adds something with its files. If the answer gets lost, also with the program's end, the same upload again adds no
  // second one. It ends when its sender signs out.
  static Task<Answer> Upload(ApiRequest request);
};

}  // namespace Quelt::Creator
